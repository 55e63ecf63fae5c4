#pragma once

#include "picking/QRTPickingRender.h"

#include <limits>

/// A line is one hit however many segments it has: that of the segment that the window meets nearest to its middle.
class QRTPickingRender::NearestSegment
{
public:
    explicit NearestSegment(QRTPickingRender& render) : _render(render), _formerDepth(render._path.GetDeep()) {}

    void Pick(const float* a, const float* b, int number = 0)
    {
        if (!_render.PickLine3D(a, b, DimensionOfLine, nullptr, number))
            return;
        const QRTPickPath& hit = _render._path;
        const float distance = _render.GetDistanceFromRay(hit.GetIntersection());
        if (distance < _distance) {
            _distance = distance;
            _point = hit.GetIntersection();
            _direction = hit.GetNormal();
            _depth = hit.GetDeep();
            _number = hit.GetId();
        }
        _render._path.SetDeep(_formerDepth); // the next one may lie deeper
    }

    /// False: the window meets none.
    bool Load() const
    {
        if (_distance == Nowhere)
            return false;
        QRTPickPath& hit = _render._path;
        hit.SetIntersection(_point);
        hit.SetDirection(_direction);
        hit.SetDeep(_depth);
        hit.SetId(_number);
        return true;
    }

private:
    static constexpr float Nowhere = std::numeric_limits<float>::max();

    QRTPickingRender& _render;
    const float _formerDepth;
    float _distance = Nowhere, _depth = 1;
    QRTMathPointf _point;
    QRTMathDirectionf _direction;
    int _number = 0;
};
