#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "system/QRTResult.h"
#include "tessellation/ArcHeight.h"
#include "tessellation/FloatArrays.h"

#include <memory>
#include <vector>

namespace QRTInternal {

/// A side, and how much of it goes along the curve or surface at each of its ends. From both ends it has the same middle,
/// to the last bit.
class Chord
{
public:
    /// The height of an arc, in that which the refinement measures at the ends of its chord.
    static constexpr float DeviationOfSag = 4;

    static Chord OfCurve(const QRTMathPointf& first, const QRTMathPointf& last, QRTMathVector tangentAtFirst,
                         QRTMathVector tangentAtLast)
    {
        const QRTMathVector way(last - first);
        FillTangentsAtCorners(way, tangentAtFirst, tangentAtLast);
        const auto along = [&](const QRTMathVector& tangent) {
            return tangent.SquaredLength() > 0 ? way * tangent * tangent : way;
        };
        return {first, last, along(tangentAtFirst), along(tangentAtLast),
                GetCosineOfTurn(way, tangentAtFirst, tangentAtLast)};
    }
    static Chord OfSurface(const QRTMathPointf& first, const QRTMathPointf& last, const QRTMathVectorf& normalAtFirst,
                           const QRTMathVectorf& normalAtLast)
    {
        const QRTMathVector way(last - first), atFirst(normalAtFirst), atLast(normalAtLast);
        return {first, last, way - way * atFirst * atFirst, way - way * atLast * atLast, atFirst * atLast};
    }

    bool IsOffBy(float sag) const
    {
        const double most = double{sag} * DeviationOfSag;
        return (_way - _alongFirst).SquaredLength() > most * most || (_way - _alongLast).SquaredLength() > most * most;
    }
    /// Of the curve that the views show, too.
    QRTMathPointf GetMiddle() const
    {
        return QRTMathPointf(_middle + (_alongFirst - _alongLast) * (GetStretchOfArc(_cosine) / 8));
    }
    QRTMathVector GetTangent() const
    {
        QRTMathVector tangent = 2 * _way - (_alongFirst + _alongLast) / 3;
        tangent.Normalize();
        return tangent;
    }

private:
    Chord(const QRTMathPointf& first, const QRTMathPointf& last, const QRTMathVector& alongFirst,
          const QRTMathVector& alongLast, double cosine)
        : _middle((double{first.x} + last.x) / 2, (double{first.y} + last.y) / 2, (double{first.z} + last.z) / 2),
          _way(last - first),
          _alongFirst(alongFirst),
          _alongLast(alongLast),
          _cosine(cosine)
    {}

    QRTMathPoint _middle; // of the straight side
    QRTMathVector _way, _alongFirst, _alongLast;
    double _cosine; // of the turn from one end to the other
};

/// Of an edge or a line, for each point. Empty: it doesn't know its curve.
template <class Compute>
std::vector<QRTMathVector> GetTangents(unsigned pointCount, Compute compute)
{
    std::vector<float> room(Dimension * pointCount);
    float* tangents = room.data();
    unsigned count = pointCount, isNew = 0;
    const HRESULT result = compute(tangents, count, isNew);
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    std::vector<QRTMathVector> found;
    for (std::size_t i = 0; SUCCEEDED(result) && count == pointCount && i < count; ++i)
        found.push_back(VectorAt(tangents + Dimension * i));
    return found;
}

} // namespace QRTInternal
