/*
 * Keeps a polygon as a vector of points and passes it to the cutting, filling and cleaning
 * functions of QRTInternal. Methods of an object work on the stored points, while the static ones
 * work on plain arrays of the caller. Both ways of filling hand their triangles to AppendTriangle
 * one by one, so they come behind those that the caller already has.
 */
#include "clipping/QRTVisPolygon3D.h"

#include "clipping/PolygonCuts.h"
#include "mathematics/QRTMathPlane.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

namespace {

HRESULT Append(const std::vector<Triangle>& filled, QRTMathPoint*& triangles, int& count)
{
    for (const Triangle& triangle : filled)
        QRTVisPolygon3D::AppendTriangle(triangle[0], triangle[1], triangle[2], triangles, count);
    return S_OK;
}

// The result is written back in place, so cleanUp must not leave more points than it was given.
// The array keeps its length, and only count falls.
void CleanUp(QRTMathPoint* points, int& count, void (*cleanUp)(Polygon&))
{
    Polygon polygon(points, points + count);
    cleanUp(polygon);
    std::copy(polygon.begin(), polygon.end(), points);
    count = static_cast<int>(polygon.size());
}

} // namespace

void QRTVisPolygon3D::SetPoints(const QRTMathPoint* points, int count)
{
    // The old points go even where the new ones are refused.
    _points.clear();
    if (points && count >= 3)
        _points.assign(points, points + count);
}

void QRTVisPolygon3D::InsertPoint(const QRTMathPoint& point, int place)
{
    if (0 <= place && place <= GetCount())
        _points.insert(_points.begin() + place, point);
}

HRESULT QRTVisPolygon3D::ClipByPlane(const QRTMathPlane&, float a, float b, float c, float d, int& isCut)
{
    if (_points.size() < 2)
        return E_FAIL;
    isCut = Clip(_points, {{a, b, c}, d});
    return S_OK;
}

HRESULT QRTVisPolygon3D::TriangulateByEars(QRTMathPoint*& triangles, int& count) const
{
    return _points.size() < 3 ? E_FAIL : Append(FillByEars(_points), triangles, count);
}

HRESULT QRTVisPolygon3D::TriangulateAsFan(QRTMathPoint*& triangles, int& count) const
{
    return _points.size() < 3 ? E_FAIL : Append(FillAsFan(_points), triangles, count);
}

void QRTVisPolygon3D::AppendTriangle(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c,
                                     QRTMathPoint*& triangles, int& count)
{
    // With count 2 the new array has 9 points, of which 6 are copied from the old one. The old
    // array must come from new[] or be null with count 0, since it is deleted here. The corners
    // are copied before that, so they may lie in it.
    auto* const longer = new QRTMathPoint[3 * (std::size_t(count) + 1)];
    std::copy_n(triangles, 3 * std::size_t(count), longer);
    const QRTMathPoint added[] = {a, b, c};
    std::copy_n(added, 3, longer + 3 * std::size_t(count));
    delete[] std::exchange(triangles, longer);
    ++count;
}

void QRTVisPolygon3D::IsEar(const QRTMathPoint* points, int count, int i, int& isEar)
{
    isEar = points && count >= 3 && QRTInternal::IsEar(Polygon(points, points + count), i);
}

bool QRTVisPolygon3D::IsCornerNonDegenerate(const QRTMathPoint* points, int count, int i)
{
    return HasCorner(Polygon(points, points + count), i);
}

void QRTVisPolygon3D::RemoveDuplicatePoints(QRTMathPoint* points, int& count)
{
    if (points && count >= 3)
        CleanUp(points, count, RemoveDuplicates);
}

void QRTVisPolygon3D::RemoveCollinearPoints(QRTMathPoint* points, int& count)
{
    // A triangle is left alone, as it has no point to spare.
    if (points && count >= 4)
        CleanUp(points, count, RemoveCollinear);
}
