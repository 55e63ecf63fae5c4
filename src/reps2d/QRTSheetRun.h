#pragma once

struct QRTSheetPage;

/// A page as a frame draws it. Bags that are smaller than this there vanish.
struct QRTSheetRun
{
    const QRTSheetPage* page;
    float smallest, millimetre; ///< lengths in the model, where the page stands
};
