#pragma once

#include "foundation/QRTRender.h"
#include "foundation/QRTRep.h"
#include "renders/DynamicLock.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <mutex>
#include <vector>

namespace QRTInternal {

/// Of a rep that knows nothing of hidden lines: a line in its colour.
inline QRTGraphicAttributeSet GetLookOfOutline(const QRTRep& rep)
{
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    look.SetColor(rep.GetGraphicAttributeSet().GetColor());
    look.SetColorRGBA(rep.GetGraphicAttributeSet().GetColorWord());
    return look;
}

/// The triangles that a primitive draws by itself. In views without hidden lines they show their outline.
class SelfDrawnShape : public QRTRender
{
public:
    /// Without a viewport it isn't told from where it is seen.
    template <class Primitive>
    SelfDrawnShape(const QRTRender& render, Primitive& primitive, const QRTViewport* viewport)
        : SelfDrawnShape(*render.GetSupport(), primitive, viewport ? render.Get3DViewpoint() : nullptr, viewport)
    {}
    template <class Primitive>
    SelfDrawnShape(const QRTSupport& support, Primitive& primitive, const QRTViewpoint* viewpoint,
                   const QRTViewport* viewport)
        : QRTRender(support)
    {
        const std::lock_guard guard(GetDynamicLock());
        primitive.ImmediateDraw(*this, viewpoint, viewport);
    }

    bool IsEmpty() const { return _points.empty(); }
    const std::vector<float>& GetPoints() const { return _points; } ///< nine floats a triangle

private:
    void ImmediateDrawTriangle(float* a, float* b, float* c) override
    {
        for (const float* const corner : {a, b, c})
            _points.insert(_points.end(), corner, corner + 3);
    }

    std::vector<float> _points;
};

} // namespace QRTInternal
