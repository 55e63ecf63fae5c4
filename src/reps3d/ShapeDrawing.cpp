/*
 * Decides what of a shape reaches the render. DrawShape lets a primitive draw only after tests of
 * the view mode and the box. ShowFaces chooses how a highlighted part shows its faces: the first
 * case that fits wins. MakeFlatFace builds a new primitive of one strip.
 */
#include "reps3d/ShapeDrawing.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRepRender.h"
#include "mathematics/QRTMathDirection.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "reps3d/QRT3DRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"

#include <algorithm>

namespace QRTInternal {

thread_local bool ShapeVisit::_isOpen = false;

bool IsCutToBox(const QRTRender& render)
{
    constexpr int BoxPlanes = 6;
    const QRTSupport* const support = render.GetSupport();
    return support && support->GetBoxNbPlane() == BoxPlanes && render.IsAKindOf(QRTRepRender::MetaObject());
}

FacesOfPath ShowFaces(const QRTRender& render, const QRTRepPath& path, bool needsWires)
{
    // Comes before the test for furtive paths, so these are filled as well where the path asks for
    // it.
    if (path.GetPSOFaceZ() && !render.IsAPickingRender() && !render.ViewMode(WithoutHidden | HidingFaces))
        return FacesOfPath::Filled;
    if (path.GetFurtive() || ShowsLinesAlone(render))
        return FacesOfPath::None;
    if (QRTGetNoZBufferSelectionMode() || render.IsAPickingRender())
        return FacesOfPath::AsInScene;
    return needsWires ? FacesOfPath::Wires : FacesOfPath::None;
}

void DrawShape(QRTRender& render, const QRT3DRep& rep, QRTGraphicPrimitive* primitive)
{
    // The tests run from left to right: DetailCulling is asked only in a view cut to a box, and
    // only for a rep that isn't wholly inside.
    if (!primitive || !render.ViewMode(AnyForm) ||
        (IsCutToBox(render) && !render.IsInside(rep.GetBoundingElement()) && !primitive->DetailCulling(&render)))
        return;
    primitive->Draw(render);
}

QRT3DPlanarFaceGP* MakeFlatFace(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    // Strip counts floats and not corners: corner 2 begins at 6.
    constexpr int Strip[] = {0, 3, 6, 9}, Four = 4;
    constexpr char Copied = 1 | 4;
    float vertices[12];
    float* place = vertices;
    // In this order the four corners make a strip of two triangles that share the side from corner
    // + a to corner + b.
    for (const QRTMathPointf& vertex : {corner, corner + a, corner + b, corner + a + b})
        place = std::copy_n(vertex.Data(), 3, place);
    const QRTMathDirectionf normal(a ^ b);
    return new QRT3DPlanarFaceGP(vertices, 12, normal.Data(), nullptr, 0, Strip, 1, &Four, nullptr, 0, nullptr, nullptr,
                                 0, Copied);
}

} // namespace QRTInternal
