#pragma once

/// Bits of a view mode bring others along and exclude others. `complete`: `mode` with `extra`, brought into order; else the
/// bits of `extra` that `mode` leaves possible.
int QRTVizGetValidViewerViewMode(int mode, int complete, int extra);
/// The same for a mode that a filter lays over reps: 0 is none, and the bit that shows nothing of them stays.
int QRTVizGetValidRepFilterViewMode(int mode, int complete, int extra);
