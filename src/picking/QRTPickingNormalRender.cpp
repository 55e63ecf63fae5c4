/*
 * Gathers the meetings of the line of sight with the triangles of faces, cylinders and pipes. The
 * draw methods hand their triangles to PickSurface, which lends each one its vertex normals
 * through _normals and calls PickTriangle3D. That finds the depth, drops what is cut away or was
 * already met in this rep, and writes the place into the path. Who adds the hit depends on the
 * normals: PickTriangle3D for blended ones, PickSurface for the rest.
 */
#include "picking/QRTPickingNormalRender.h"

#include "picking/QRTPickPathList.h"
#include "picking/RayTest.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace QRTInternal;

QRTPickingNormalRender::QRTPickingNormalRender(const QRTSupport& support, float x, float y, float halfWidth,
                                               float halfHeight, QRTPickPathList& list)
    : QRTPickingRender(support, x, y, halfWidth, halfHeight, list)
{
    constexpr int Everything = 100000000;
    // At its limit the list would make AddPickPath turn hits down or push others out, and here
    // each meeting counts.
    list.SetMaxPickLimit(Everything);
}

std::unique_ptr<QRTPickingRender> QRTPickingNormalRender::MakeChild() const
{
    return std::unique_ptr<QRTPickingRender>(new QRTPickingNormalRender(*this));
}

int QRTPickingNormalRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    // Places are compared within one rep; a face of the next rep at the same depth is a hit of its
    // own.
    _places.clear();
    return QRTPickingRender::DrawRepresentation(rep, inside, state);
}

void QRTPickingNormalRender::TakeStyle(const QRTPickingRender& parent)
{
    // The cast is unchecked: it relies on the parent being of this class, as it is for a child
    // from MakeChild. With the places copied, a child doesn't count again what its parent has met.
    _places = static_cast<const QRTPickingNormalRender&>(parent)._places;
}

// The indices count floats, not vertices: vertex 2 begins at 6. A triangle that reaches past the
// vertices is skipped; one that reaches past the normals is tested without them.
template <class ForEachTriangle>
void QRTPickingNormalRender::PickSurface(ForEachTriangle forEachTriangle, const float* vertices, unsigned vertexFloats,
                                         const float* normals, unsigned normalFloats, const float* normal)
{
    bool isHit = false;
    forEachTriangle([&](unsigned i, unsigned j, unsigned k, int number) {
        const unsigned last = std::max({i, j, k});
        if (last >= vertexFloats)
            return false;
        const bool hasNormals = normals && last < normalFloats;
        _normals[0] = hasNormals ? normals + i : nullptr;
        _normals[1] = hasNormals ? normals + j : nullptr;
        _normals[2] = hasNormals ? normals + k : nullptr;
        if (!PickTriangle3D(vertices + i, vertices + j, vertices + k, normal, number))
            return false;
        // With a flat normal the path just keeps the nearest triangle until the one AddPickPath at
        // the end. With vertex normals PickTriangle3D has added its hits already, and the call at
        // the end brings the surface once more. With neither, each triangle is added here.
        if (hasNormals || normal)
            isHit = true;
        else
            AddPickPath();
        return _stopsAfterFirst != 0;
    });
    // The pointers lead into the caller's arrays, and a triangle tested by another way must not be
    // given them.
    std::fill(std::begin(_normals), std::end(_normals), nullptr);
    if (isHit)
        AddPickPath();
}

void QRTPickingNormalRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const QRTVizVertexBuffer* const buffer = _currentVertexBuffer;
    if (!buffer || !face || !buffer->GetVertices())
        return;
    AddWallsOf(*face);
    const RaySegment ray{_near, _far};
    PickSurface([&](auto use) { ForEachTriangleNear(*face, *buffer, std::span(&ray, 1), use); }, buffer->GetVertices(),
                FloatsOfVertex * buffer->GetNumberOfVertices(), buffer->GetNormals(),
                FloatsOfVertex * buffer->GetNumberOfNormals(), face->GetNormal());
}

void QRTPickingNormalRender::PickShape(QRT3DBoundingGP& shape)
{
    AddWallsOf(shape);
    const SurfaceLists lists(shape);
    // Without normals the shape gives no hit at all, unlike a face, which can fall back on its own
    // normal or its corners.
    if (lists.vertices && lists.normals)
        PickSurface([&](auto use) { GetTriangleLists(lists).ForEach(use); }, lists.vertices, lists.vertexFloats,
                    lists.normals, lists.normalFloats, nullptr);
}

void QRTPickingNormalRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    PickShape(cylinder);
}

void QRTPickingNormalRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    PickShape(pipe);
}

/// Triangles that share a side or a corner are all met there, each on the same way into the body or out of it. `outwards`: of
/// that; null: as its corners turn.
bool QRTPickingNormalRender::IsNewPlace(const TriangleOnRay& triangle, Place place, const float* outwards)
{
    const bool contradicts = outwards && triangle.normal * QRTMathVectorf(outwards) > 0;
    // Say the triangle's normal goes along the ray. If `outwards` agrees with it, both sides are
    // true and the ray leaves; if `outwards` points the other way, they differ and it enters. A
    // zero `outwards` counts as no contradiction.
    place.isLeaving = (triangle.normal * _ray > 0) == contradicts;
    // Depths 0.5 and 0.5000001 with a rounding of 0.0000001 each are one place. An entry and an
    // exit at the same depth stay two, so a very thin wall keeps both sides.
    const bool isKnown = std::ranges::any_of(_places, [&](const Place& other) {
        return place.isLeaving == other.isLeaving &&
               std::abs(place.depth - other.depth) <= place.rounding + other.rounding;
    });
    if (!isKnown)
        _places.push_back(place);
    return !isKnown;
}

int QRTPickingNormalRender::PickTriangle3D(const float* a, const float* b, const float* c, const float* normal,
                                           int element)
{
    if (!_viewport3D)
        return 0;
    const TriangleOnRay triangle(a, b, c);
    const float determinant = GetDeterminant(triangle.normal);
    if (determinant == 0 || !triangle.IsMet(_near, _ray, determinant))
        return 0;
    Place place;
    place.depth = triangle.GetExactDepth(_near, _ray, place.rounding);
    // Written as a negation so that a depth that isn't a number is refused as well.
    if (!(0 <= place.depth && place.depth <= 1))
        return 0;
    const auto depth = static_cast<float>(place.depth);
    const QRTMathPointf at = _near + _ray * depth;
    QRTMathVectorf outwards; // 0 where nothing tells them
    for (const float* const ofCorner : _normals)
        if (const float* const own = ofCorner ? ofCorner : normal)
            outwards += QRTMathVectorf(own);
    // IsNewPlace comes last because it remembers the place: a point that is cut away must not hide
    // a visible one at the same depth.
    if (IsRemoved(at) || IsGoneWithSolid(triangle, outwards.Data()) || !IsNewPlace(triangle, place, outwards.Data()))
        return 0;
    if (normal) {
        const QRTMathDirectionf direction{QRTMathVectorf(normal)};
        if (!PickEdges(a, b, c, at, direction, element, depth))
            SetPickPath(at, direction, depth, DimensionOfSurface, element);
        return 1;
    }

    // Lets a deeper triangle of the same element replace the one in the path, which SetPickPath
    // would otherwise refuse.
    _acceptsSameElement = 1;
    if (_normals[0]) {
        float alongAB, alongAC;
        triangle.GetPlace(_near, _ray, determinant, alongAB, alongAC);
        // The weights add up to 1: a quarter along AB and a quarter along AC give 0.5, 0.25 and
        // 0.25.
        const QRTMathVectorf blended = QRTMathVectorf(_normals[0]) * (1 - alongAB - alongAC) +
                                       QRTMathVectorf(_normals[1]) * alongAB + QRTMathVectorf(_normals[2]) * alongAC;
        SetPickPath(at, QRTMathDirectionf(blended), depth, DimensionOfSurface, element);
        AddPickPath();
    } else {
        SetPickPath(at, QRTMathDirectionf(triangle.ab ^ triangle.ac), depth, DimensionOfSurface, element);
    }
    _acceptsSameElement = 0;
    return 1;
}

/// Texts and pictures part no clearance that is measured along a line.
void QRTPickingNormalRender::PickRectangle(const Corners& corners)
{
    if (!_findsAllFaces)
        QRTPickingRender::PickRectangle(corners);
}
