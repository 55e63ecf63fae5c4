#pragma once

#include "picking/QRTPickingRender.h"

#include <cmath>
#include <limits>

/// Chooses one piece of a line or of markers that belong together. These are one hit, however many segments they have: the piece
/// which the window meets nearest to its middle. Where another piece lies behind it as seen from the eye, as on the far side of a
/// symmetrical part, the one in front is taken.
class QRTPickingRender::NearestPiece
{
public:
    /// `areEdges`: the pieces belong to faces, and are gone where a cut takes these.
    explicit NearestPiece(QRTPickingRender& render, bool areEdges = false)
        : _render(render), _areEdges(areEdges), _formerDepth(render._path.GetDeep())
    {}

    void PickSegment(const float* a, const float* b, int number = 0)
    {
        if (!_render.PickLine3D(a, b, DimensionOfLine, nullptr, number))
            return;
        if (_areEdges && _render.IsGoneWithFaces(_render._path.GetIntersection())) {
            _render._path.SetDeep(_formerDepth);
            return;
        }
        Take(_render.FindNearestToRay(a, b));
    }
    void PickMarker(const float* point, int number = 0)
    {
        if (_render.PickPoint3D(point, DimensionOfPoint, nullptr, number))
            Take(_render._path.GetIntersection());
    }

    /// Makes the chosen piece the next hit. False: the window meets none.
    bool Load() const
    {
        if (_distance == Nowhere)
            return false;
        QRTPickPath& hit = _render._path;
        hit.SetIntersection(_point);
        hit.SetDirection(_direction);
        hit.SetDeep(_depth);
        hit.SetId(_number);
        hit.SetPassing(_nearest);
        return true;
    }

private:
    void Take(const QRTMathPointf& nearest)
    {
        const QRTPickPath& hit = _render._path;
        const float distance = _render.GetDistanceFromRay(nearest);
        if (IsBetter(hit, distance)) {
            _distance = distance;
            _point = hit.GetIntersection();
            _direction = hit.GetNormal();
            _depth = hit.GetDeep();
            _number = hit.GetId();
            _nearest = nearest;
        }
        _render._path.SetDeep(_formerDepth); // the next one may lie deeper
    }

    bool IsBetter(const QRTPickPath& hit, float distance) const
    {
        constexpr float Behind = 4; // pixels
        if (_distance != Nowhere) {
            const float pixel = _render.GetPixelFromModelRatio(_point),
                        ahead = (_point - hit.GetIntersection()) * _render._ray / _render._ray.Length();
            if (std::abs(distance - _distance) < pixel && std::abs(ahead) > Behind * pixel)
                return ahead > 0;
        }
        return distance < _distance;
    }

    static constexpr float Nowhere = std::numeric_limits<float>::max();

    QRTPickingRender& _render;
    const bool _areEdges;
    const float _formerDepth;
    float _distance = Nowhere, _depth = 1;
    QRTMathPointf _point, _nearest;
    QRTMathDirectionf _direction;
    int _number = 0;
};
