/*
 * Fits a surface to the edge between two triangles, from the normals at its ends and the places of
 * both middles, and returns its bends only where they make a saddle.
 */
#include "outlines/SaddleEdge.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

std::optional<SaddleEdge> SaddleEdge::Find(const Pair& ends, Pair atEnds, const Pair& normals, const Pair& middles)
{
    constexpr float Flat = 1e-4f, Least = 0.02f;
    const QRTMathVectorf bend = normals[1] - normals[0], edge = ends[1] - ends[0];
    const float turn = bend.Length(), half = edge.Length() / 2;
    if (!(turn > Flat) || !(half > 0))
        return {};
    QRTMathVectorf normal = normals[0] + normals[1], way = normals[0] ^ normals[1];
    const QRTMathVectorf aside = bend * (1 / turn);
    normal.Normalize();
    way.Normalize();
    for (QRTMathVectorf& atEnd : atEnds)
        if (atEnd * normal < 0)
            atEnd = -atEnd;
    // One unknown end mirrors the other about the mean normal. With both unknown, change becomes
    // 0, and so the test at the end finds no saddle.
    for (const int i : {0, 1})
        if (atEnds[i] == QRTMathVectorf())
            atEnds[i] = atEnds[1 - i] == QRTMathVectorf() ? normal : normal * 2.f - atEnds[1 - i];
    const QRTMathVectorf change = (atEnds[1] - atEnds[0]) * 0.5f;
    SaddleEdge found{change * way, change * aside, turn, 0, 0, 0};

    // Triangles are as steep as a surface of these curvatures is between their corners
    for (const int i : {0, 1}) {
        // Three times the way from the edge's middle to the triangle's leads to the third corner,
        // here in halves of the edge.
        const QRTMathVectorf apex = (middles[i] - (ends[0] + ends[1]) * 0.5f) * (3 / half);
        const float x = apex * way, height = apex * aside, side = i == 0 ? -1.f : 1.f;
        found.across -= side * (found.along * (x * x - 1) / (2 * height) + found.twist * x);
        found.width += side * height / 2;
    }
    found.step = found.leastStep = Deepest * half * std::max(2.f, found.width);
    const float straight = found.across / found.width, largest = std::max(std::abs(found.along), std::abs(straight));
    // Bends of 1 and -1 without twist give 1 and pass; 1 and 1 give -1 and fail.
    const bool isSaddle = found.twist * found.twist - found.along * straight > Least * Least * largest * largest;
    return isSaddle && found.width > 0 && std::isfinite(found.across) ? std::optional(found) : std::nullopt;
}

} // namespace QRTInternal
