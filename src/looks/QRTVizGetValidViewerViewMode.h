#pragma once

/// Some bits of a view mode need others, and some exclude each other. With `complete` this answers a valid mode that has `mode` and
/// `extra`. Without it, it answers those bits of `extra` that are possible together with `mode`.
int QRTVizGetValidViewerViewMode(int mode, int complete, int extra);
/// Does this for the view mode that a filter gives to reps. 0 stands for no mode, and the bit that hides the reps stays.
int QRTVizGetValidRepFilterViewMode(int mode, int complete, int extra);

/// Compares another mode with that of the viewer. `incompatible` gets the bits of the viewer for which the other mode isn't
/// possible, `removed` those that the other mode ends.
void QRTVizGetIncompatibleAndRemovedViewModes(int mode, int viewerMode, int& incompatible, int& removed);

/// Tells whether the mode of a filter is possible together with that of the viewer.
struct QRTVizViewModesFeedback
{
    enum Answer : int { Agree, MayBeAdded, Exclude, FilterIsInvalid, ViewerIsInvalid, NothingToAdd };
    int status = Agree;
    int mode = 0; ///< the bits of the viewer that are concerned, or a valid mode in place of an invalid one
};
QRTVizViewModesFeedback QRTVizValidateRepFilterViewerViewMode(int filterMode, int viewerMode);
