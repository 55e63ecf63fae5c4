#include "opengl/QRTGLRender.h"

#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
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
    _drawing->OpenCut(QRTSectionTree::Of(QRTVisClippingPlanes::Of(record)), GetToEye());
}

/// The content comes once more, to close the solids that were cut.
void QRTGLRender::DrawClippingPlanesPass2(float*)
{
    _drawing->BeginClosing();
}

void QRTGLRender::EndDrawClippingPlanes(float*)
{
    _drawing->CloseCut();
}

void QRTGLRender::DrawClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    QRTDrawRender::DrawClippingSections(filter);
    _drawing->OpenCut(filter->GetTree(), GetToEye());
}

void QRTGLRender::DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter*)
{
    _drawing->BeginClosing();
}

void QRTGLRender::EndDrawClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    QRTDrawRender::EndDrawClippingSections(filter);
    _drawing->CloseCut();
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
