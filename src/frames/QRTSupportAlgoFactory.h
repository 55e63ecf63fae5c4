#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "system/QRTResult.h"

class QRTFrameData;
class QRTGraphicWindow;
class QRTPassContainer;
class QRTSupport;
class QRTViewpoint;

/// Decides which passes draw a support, and in which order.
class QRTSupportAlgoFactory : public QRTVizBaseIUnknown
{
public:
    static QRTSupportAlgoFactory& Get(); ///< the usual one
    /// So many threads share the culling where a support has no number of its own; 0: one thread culls.
    explicit QRTSupportAlgoFactory(short cullingThreads = 0) : _cullingThreads(cullingThreads) {}

    virtual void CreateSupportAlgo(QRTSupport* support); ///< hands it the tree of passes that its settings ask for
    void InitAlgoData(QRTSupport* support, QRTFrameData* frame); ///< before the frame begins

private:
    void CreateForSlaves(QRTGraphicWindow& master);
    static HRESULT
    UpdatePathOfHighlight(QRTViewpoint* viewpoint); ///< E_FAIL: a path has gone, and isn't drawn any more

    const short _cullingThreads;
};
