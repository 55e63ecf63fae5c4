#pragma once

#include "foundation/QRTVizBaseIUnknown.h"

class QRTFrameData;
class QRTGraphicWindow;
class QRTPassContainer;
class QRTSupport;
class QRTViewpoint;

/// Decides which passes draw a support, and in which order.
class QRTSupportAlgoFactory : public QRTVizBaseIUnknown
{
public:
    static QRTSupportAlgoFactory& Get(); ///< the one of the process

    virtual void CreateSupportAlgo(QRTSupport* support); ///< hands it the tree of passes that its settings ask for
    void InitAlgoData(QRTSupport* support, QRTFrameData* frame); ///< before the frame begins

private:
    static HRESULT
    UpdatePathOfHighlight(QRTViewpoint* viewpoint); ///< E_FAIL: a path has gone, and isn't drawn any more
    void CreateForSlaves(QRTGraphicWindow& master);
    static void AddCulling(QRTPassContainer& root, QRTSupport& support);
    static void AddDrawing(QRTPassContainer& root, QRTSupport& support, bool isShownByItself);
};
