#include "opengl/QRTGLRender.h"

#include "clipping/QRTVisClippingPlanes.h"
#include "opengl/card/ShaderTexts.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

namespace QRTInternal {

/// They may change between two streams of a view.
void QRTGLRender::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    QRTDrawRender::SetClippingPlanes(count, points, normals, mode);
    SetClippingMode(1);
}

/// Planes that belong to the whole frame of the main 3D view, in the scene.
void QRTGLRender::SetClippingMode(int mode)
{
    if (!_drawing)
        return;
    PassDrawing::Planes planes;
    if (mode && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint())
        for (int i = 0; i < _clippingPlaneCount; ++i)
            planes.push_back(_drawing->GetSceneToEye().TurnPlane(_clippingPoints + 3 * i, _clippingNormals + 3 * i));
    _drawing->SetFramePlanes(std::move(planes));
}

void QRTGLRender::DrawClippingPlanes(float* record)
{
    const QRTVisClippingPlanes given = QRTVisClippingPlanes::Of(record);
    PassDrawing::Planes planes;
    for (int i = 0; i < std::clamp(given.count, 0, given.Most); ++i)
        planes.push_back(GetToEye().TurnPlane(given.points[i], given.normals[i]));
    _drawing->SetFilterPlanes(std::move(planes));
}

/// The content comes once more, to close the solids that were cut. They stay open.
void QRTGLRender::DrawClippingPlanesPass2(float*)
{
    _drawing->SetSilent(true);
}

void QRTGLRender::EndDrawClippingPlanes(float*)
{
    _drawing->SetSilent(false);
    _drawing->SetFilterPlanes({});
}

/// The number of points comes first; above 0 the border is drawn too.
void QRTGLRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes)
{
    const int count = static_cast<int>(std::abs(polygon[0]));
    if (polygon[0] > 0) {
        SetCurrentAttribute(attributes);
        ImmediateDraw2DLine(polygon + 1, count, 2, QRTTessOrdinary);
    }
    _drawing->PushFence(GetToEye().Inverse(), polygon + 1, count);
}

void QRTGLRender::EndDrawScissor()
{
    _drawing->PopFence();
}

} // namespace QRTInternal
