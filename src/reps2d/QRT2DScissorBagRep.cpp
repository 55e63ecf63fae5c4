/*
 * Keeps a polygon in one malloc block and cuts the children to it while the fence is active.
 * Changes replace the block instead of writing into it, and the old one is freed once frames are
 * done with it.
 */
#include "reps2d/QRT2DScissorBagRep.h"

#include "basics/EndAfterFrames.h"
#include "foundation/QRTRender.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

QRT2DScissorBagRep::QRT2DScissorBagRep(int count, const float* points, int borderVisible)
{
    MakePolygon(count, points, borderVisible);
}

QRT2DScissorBagRep::QRT2DScissorBagRep(const QRT2DScissorBagRep& other) : QRT2DBagRep(), _isActive(other._isActive)
{
    if (other._polygon)
        MakePolygon(static_cast<int>(std::abs(other._polygon[0])), other._polygon + 1, other._polygon[0] > 0);
}

QRT2DScissorBagRep::~QRT2DScissorBagRep()
{
    DropPolygon(_polygon);
}

// Four points with a hidden border take 9 floats: -4, then 8 coordinates. Overwrites the pointer,
// so the caller must have put the former block aside.
void QRT2DScissorBagRep::MakePolygon(int count, const float* points, int borderVisible)
{
    if (count < 1)
        return;
    const std::size_t size = 2 * std::size_t(count);
    _polygon = static_cast<float*>(std::malloc((1 + size) * sizeof(float)));
    if (!_polygon)
        return;
    _polygon[0] = static_cast<float>(borderVisible ? count : -count);
    std::copy_n(points, size, _polygon + 1);
}

void QRT2DScissorBagRep::DropPolygon(float* polygon)
{
    // Frees at once only if FreeAfterFrames doesn't take the block over.
    if (polygon && !QRTInternal::FreeAfterFrames(polygon))
        std::free(polygon);
}

/// A frame may be reading the polygon, so it is replaced.
void QRT2DScissorBagRep::SetBorderVisible(int visible)
{
    if (_polygon && (_polygon[0] > 0) != (visible != 0))
        SetPolygon(static_cast<int>(std::abs(_polygon[0])), _polygon + 1, visible);
}

void QRT2DScissorBagRep::SetPolygon(int count, const float* points, int borderVisible)
{
    // The points may lie in the former block, as they do for SetBorderVisible, so it is dropped
    // only after they are copied.
    float* const former = std::exchange(_polygon, nullptr);
    MakePolygon(count, points, borderVisible);
    DropPolygon(former);
    LookChanged();
}

void QRT2DScissorBagRep::ActivateScissor(int on)
{
    _isActive = on;
    LookChanged();
}

void QRT2DScissorBagRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    // Decided once, so that the start and the end of the scissor match.
    const bool isFenced = _isActive && _polygon;
    if (isFenced)
        render.DrawScissor(_polygon, GetGraphicAttributeSet());
    QRT2DBagRep::DrawPath(render, inside, path);
    if (isFenced)
        render.EndDrawScissor();
}

QRT2DBoundingBox QRT2DScissorBagRep::GetShowBoundingElement()
{
    return IsInvalid() ? QRT2DBagRep::GetShowBoundingElement() : _bounds;
}
