#pragma once

#include "clipping/QRTSectionTree.h"

#include <algorithm>
#include <span>

class QRT3DBoundingSphere;
class QRT4x4Matrix;
class QRTRep;
struct QRTLeafPiece;

namespace QRTInternal {

struct HalfSpace;

/// What lies so little beyond a cut still belongs to what it leaves. Where pixels are fine it is less: the model may be in metres.
inline double GetReachOverCut(double usual, double pixel)
{
    constexpr double UsualPixel = 0.1;
    return usual * std::min(pixel / UsualPixel, 1.);
}

/// Whether a cut takes away all of a body that reaches up to its plane. Parts that meet there touch it with a face, and what lies
/// in the plane belongs to the one that stays. The matrix carries the body to where the cut is told.
bool LiesBeyond(const HalfSpace& kept, const QRT4x4Matrix& toCut, std::span<const QRTLeafPiece> pieces);
bool LiesBeyond(const HalfSpace& kept, const QRT4x4Matrix& toCut, const QRTRep& leaf,
                const QRT3DBoundingSphere& sphere);
/// For a cut of several planes, which may have corners: whether all of the body goes, or all of it stays.
bool EndsIn(QRTSectionTree::Answer answer, const QRTSectionTree& cut, const QRT4x4Matrix& toCut, const QRTRep& leaf,
            const QRT3DBoundingSphere& sphere);

} // namespace QRTInternal
