#pragma once

/// Bits of a view mode bring others along and exclude others. `complete`: `mode` with `extra`, brought into order; else the
/// bits of `extra` that `mode` leaves possible.
int QRTVizGetValidViewerViewMode(int mode, int complete, int extra);
/// The same for a mode that a filter lays over reps: 0 is none, and the bit that shows nothing of them stays.
int QRTVizGetValidRepFilterViewMode(int mode, int complete, int extra);

/// Bits of the viewer's mode that can't be had together with another one: those before which it gives way wholly, and those
/// that fall away themselves.
void QRTVizGetIncompatibleAndRemovedViewModes(int mode, int viewerMode, int& incompatible, int& removed);

/// How the mode of a filter and that of the viewer get on.
struct QRTVizViewModesFeedback
{
    enum Answer : int { Agree, MayBeAdded, Exclude, FilterIsInvalid, ViewerIsInvalid, NothingToAdd };
    int status = Agree;
    int mode = 0; ///< the viewer's bits that are meant, or the valid form of the invalid one
};
QRTVizViewModesFeedback QRTVizValidateRepFilterViewerViewMode(int filterMode, int viewerMode);
