#pragma once

#include "system/QRTRef.h"
#include "system/QRTResult.h"
#include "viewpoints/QRT3DViewport.h"

#include <vector>

class QRT3DBoundingSphere;
class QRT3DViewpoint;
class QRTRefinementEngine;
class QRTRender;
class QRTVizUV3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// Asks the render to refine what has these bounds and deviates so much from its shape, if that is seen from where the eye
/// is; else not to. E_FAIL: it has no 3D view.
HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation);

/// A face as the render's view then shows it, nine floats a triangle. Empty: just as it is.
std::vector<float> GetShownTriangles(QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                     const QRT3DBoundingSphere& bounds, float deviation);

/// Cuts elements for a view in which all pixels are so long, wherever they lie.
class EvenRefinement
{
public:
    static bool IsSeen(float deviation, float pixel); ///< else there is nothing to cut
    EvenRefinement(float deviation, float pixel);
    ~EvenRefinement();

    QRTRefinementEngine* operator->() const { return _engine.Get(); }

private:
    const QRTRef<QRT3DViewpoint> _viewpoint;
    QRT3DViewport _everywhere;
    const QRTRef<QRTRefinementEngine> _engine;
};

} // namespace QRTInternal
