#pragma once

#include "system/QRTRef.h"
#include "system/QRTResult.h"
#include "viewpoints/QRT3DViewport.h"

#include <vector>

class QRT3DBoundingSphere;
class QRT3DFaceGP;
class QRT3DViewpoint;
class QRTRefinementEngine;
class QRTRender;
class QRTVizUV3DEdge;
class QRTVizUV3DFace;
class QRTVizUV3DRep;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// Asks the render to refine what has these bounds and deviates so much from its shape, if that is seen from where the eye
/// is; else not to. E_FAIL: it has no 3D view.
HRESULT ActivateRefinement(QRTRender& render, int inside, const QRT3DBoundingSphere& bounds, float deviation);

/// The same for a body. What covers computed lines has their vertices.
HRESULT ActivateRefinement(QRTRender& render, int inside, const QRTVizUV3DRep& body);

/// A face as the render's view then shows it. Null: just as it is.
QRTRef<QRT3DFaceGP> MakeShownSurface(QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                     const QRT3DBoundingSphere& bounds, float deviation);

/// Both ends of each side of an edge, which are sides of such faces too. None: just as it is.
std::vector<float> GetShownSides(QRTVizUV3DEdge& edge, QRTVizVertexBuffer* buffer, const QRTRender& render,
                                 const QRT3DBoundingSphere& bounds, float deviation);

/// Cuts elements for a view in which all pixels are so long, wherever they lie: so the lines of bodies are computed.
class EvenRefinement
{
public:
    /// How long a pixel is where a body comes nearest to the eye, in the units of these lengths. In parallel views all depths
    /// are 1.
    static float GetPixel(double sizeOfDots, bool isPerspective, float depth, float radius);
    /// What to take for its shape in a view in which a pixel has this length. It is a power of two, so that the shape stays
    /// while one zooms little by little, and larger where there would be too many triangles. 0: nobody sees more than it has.
    static float GetPixelOfShape(const QRTVizUV3DRep& body, float pixel);

    EvenRefinement(float deviation, float pixel);
    ~EvenRefinement();

    QRTRefinementEngine* operator->() const { return _engine.Get(); }

private:
    const QRTRef<QRT3DViewpoint> _viewpoint;
    QRT3DViewport _everywhere;
    const QRTRef<QRTRefinementEngine> _engine;
};

} // namespace QRTInternal
