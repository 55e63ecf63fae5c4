#pragma once

struct QRTSheetPage;

/// A page in a frame: bags that are smaller than this vanish.
struct QRTSheetRun
{
    const QRTSheetPage* page;
    float smallest, millimetre; ///< in the model, where the page stands
};
