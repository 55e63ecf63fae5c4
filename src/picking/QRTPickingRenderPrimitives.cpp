/*
 * Breaks each primitive down to triangles, segments or points, tests them against the picking ray
 * or window, and adds a pick path for what is met. Surfaces pass through PickTextured, which drops
 * triangles gone with solids or clear in their picture; lines and edges go through a NearestPiece,
 * which gathers candidates until Load tells whether there was one. Indexed forms read
 * _currentVertexBuffer, so it has to be set before they are drawn. Hits are added after the pieces
 * of a primitive have been tested, unless the flags in _subSubElements ask for finer ones.
 */
#include "foundation/QRTDynamicGP.h"
#include "looks/ClearPictures.h"
#include "looks/QRTGraphicMaterial.h"
#include "picking/NearestPiece.h"
#include "picking/RayTest.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DIndexedLineGPIterator.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/WallNormals.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ScaleInView.h"

#include <algorithm>
#include <cmath>
#include <vector>

using namespace QRTInternal;

// Each primitive as the points, segments and triangles that are tested.

namespace {

/// The compact form of a stored primitive, for the length of a visit.
template <class Compact, class Primitive, class Use>
void WithCompact(Primitive& primitive, Use use)
{
    // GetVizPrimitive tells through isCreated whether the compact form was made for this call;
    // such a one is deleted after use, so `use` must not keep the pointer. A null result is passed
    // on, and the draw methods called here test for it.
    int isCreated = 0;
    auto* const compact = static_cast<Compact*>(primitive.GetVizPrimitive(isCreated));
    use(compact);
    if (isCreated)
        delete compact;
}

} // namespace

// --- Surfaces --------------------------------------------------------------------------------------------------------

void QRTPickingRender::Draw3DFace(QRT3DFaceGP& face)
{
    // Has to come first: the compact face holds indices, and DrawQRTViz3DFace looks them up in the
    // current buffer.
    SetCurrentVertexBuffer(face.GetVertexBuffer());
    WithCompact<QRTViz3DFace>(face, [this](QRTViz3DFace* compact) { DrawQRTViz3DFace(compact); });
}

void QRTPickingRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DFace(face);
}

/// One hit a face, unless each triangle, fan and strip is to be one. Only what a ray meets gets the whole test, and nothing that
/// lies behind the hit that the face has already: where parts are small, all their triangles lie in the window.
void QRTPickingRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    if (!vertices || !face || !_viewport3D)
        return;
    AddWallsOf(*face);
    // Corners come as places in the array of floats, not as vertex numbers, so the limit is
    // counted in floats too.
    const unsigned end = FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices();
    const WallNormals normals(*face, *_currentVertexBuffer);
    const float* const textures = _currentVertexBuffer->GetTextures();
    const unsigned dimension = _currentVertexBuffer->GetNumberOfTextureCoordinates();
    // Dividing by FloatsOfVertex gives back the vertex number: vertex 7 with two coordinates each
    // has its texture at float 14. With fewer than two coordinates, or where they are lacking, the
    // corner gets none.
    const auto at = [&](unsigned i) {
        const float* const texture = textures && dimension >= 2 ? textures + i / FloatsOfVertex * dimension : nullptr;
        return Corner{vertices + i, texture && !LacksCoordinates(texture) ? texture : nullptr};
    };
    const bool isEachHit = _subSubElements & EachTriangle;
    int hitElement = 0; // 0: none yet
    const auto pick = [&](unsigned i, unsigned j, unsigned k, int number) {
        // A hit waits until the walk reaches another element, and is added before that one is
        // tested. If triangles numbered 3, 3 and 4 are met, the two of 3 make one hit, added when
        // 4 comes; that of 4 is added after the walk.
        if (isEachHit && hitElement && hitElement != number) {
            AddPickPath();
            hitElement = 0;
        }
        // The range is tested first, since all that follows reads the vertices. A triangle with an
        // index past the end is skipped and the walk goes on; pick answers true just where a hit
        // was found and the first one is enough.
        if (std::max({i, j, k}) >= end ||
            (hitElement && !isEachHit && IsBehindHit(vertices + i, vertices + j, vertices + k)) ||
            !PickTextured(at(i), at(j), at(k), nullptr, normals.GetOutwards(i, j, k).Data(), number))
            return false;
        hitElement = number;
        return _stopsAfterFirst != 0;
    };
    // The direction of the ray goes along only where one hit stands for the whole face and the
    // search continues after it. If each element counts, one behind another is wanted as well.
    const QRTMathVectorf* const sight = isEachHit || _stopsAfterFirst ? nullptr : &_ray;
    // Where surfaces beside the cursor count, triangles are chosen by the whole window, otherwise
    // by the rays alone.
    if (_findsBeside)
        ForEachTriangleNear(*face, *_currentVertexBuffer, *_viewport3D, pick, sight);
    else
        ForEachTriangleNear(*face, *_currentVertexBuffer, GetRays(), pick, sight);
    if (hitElement)
        AddPickPath();
}

/// One looks through it where its picture is clear.
bool QRTPickingRender::PickTextured(const Corner& a, const Corner& b, const Corner& c, const float* normal,
                                    const float* outwards, int element)
{
    // The order matters: the picture is looked up only for a triangle that meets the ray and is
    // not gone with a solid, and PickTriangle3D comes last so that a triangle one sees through
    // never becomes a hit.
    const TriangleOnRay triangle(a.place, b.place, c.place);
    float depth;
    return MeetsRay(triangle, depth) && !IsGoneWithSolid(triangle, outwards) &&
           !(_looksThroughPictures && IsClear(a, b, c)) && PickTriangle3D(a.place, b.place, c.place, normal, element);
}

/// Where it lies on the picture, as that is drawn: by its own coordinates, or by planes that stand with the scene or the eye.
QRTMathPoint2Df QRTPickingRender::GetPlaceOnPicture(const Corner& corner, const QRTGraphicMaterial& material) const
{
    // With the mapping of the primitive the corner must have a texture, which IsClear makes sure
    // of before it calls. Otherwise the place is taken to the world, and for mapping in the eye on
    // by the inverse matrix of the viewpoint.
    const QRTMappingFunction mapping = material.GetMappingFunction();
    if (mapping == QRTMappingOfPrimitive)
        return QRTMathPoint2Df(corner.texture);
    QRTMathPointf place(corner.place);
    _path.GetMatrix().multiply(place);
    if (mapping == QRTMappingInEye && _worldViewpoint)
        _worldViewpoint->GetInverseMatrix().multiply(place);
    // Each coordinate is a linear function of the place. A plane of (0.5, 0, 0) with offset 0.25
    // gives 1.75 for a place with x = 3.
    const auto measure = [&](QRTComposanteName component) {
        float x, y, z, offset;
        material.GetPlanar(component, x, y, z, offset);
        return x * place.x + y * place.y + z * place.z + offset;
    };
    return {measure(QRTComponentS), measure(QRTComponentT)};
}

/// Nothing of its picture shows under the cursor, or in the window where surfaces beside it count too.
bool QRTPickingRender::IsClear(const Corner& a, const Corner& b, const Corner& c)
{
    const TriangleOnRay triangle(a.place, b.place, c.place);
    float depth;
    const QRTGraphicMaterial* const material = MeetsRay(triangle, depth) ? FindClearPicture(_way.reps) : nullptr;
    // Without a clear picture, or without the coordinates it needs, the triangle counts as opaque
    // and can be picked.
    if (!material || (!a.texture && material->GetMappingFunction() == QRTMappingOfPrimitive))
        return false;
    float alongAB, alongAC;
    triangle.GetPlace(_near, _ray, GetDeterminant(triangle.normal), alongAB, alongAC);
    // Clamping in this order keeps the point in the triangle: 0.7 and 0.6 become 0.7 and 0.3. AB
    // has to go first, or the upper limit for AC could fall below zero, which std::clamp does not
    // allow.
    alongAB = std::clamp(alongAB, 0.f, 1.f); // it may lie beside the ray
    alongAC = std::clamp(alongAC, 0.f, 1 - alongAB);
    const QRTMathPoint2Df first = GetPlaceOnPicture(a, *material);
    const QRTMathVector2Df ab = GetPlaceOnPicture(b, *material) - first, ac = GetPlaceOnPicture(c, *material) - first;
    const QRTMathPoint2Df at = first + ab * alongAB + ac * alongAC;

    // How fast coordinates change on the surface
    const float pixel = GetPixelFromModelRatio(triangle.a + triangle.ab * alongAB + triangle.ac * alongAC),
                side = pixel * (_findsBeside ? std::max(_window.halfWidth + _window.halfHeight, 1.f) : 1);
    // Length of the gradient of a coordinate that grows by inAB along AB and by inAC along AC,
    // times the side; the normal must be as long as the cross product of AB and AC. For AB = (2,
    // 0, 0), AC = (0, 4, 0), inAB = 1 and inAC = 0 it is 4 / 8 = 0.5 for each unit, as one in two
    // units should be.
    const auto getSize = [&](float inAB, float inAC) {
        return side * (triangle.ac * inAB - triangle.ab * inAC).Length() / triangle.normal.Length();
    };
    constexpr float LeastSeen = 0.1f;
    return GetOpacity(*material, at, {getSize(ab.x, ac.x), getSize(ab.y, ac.y)}) < LeastSeen;
}

/// All that may meet a surface.
std::vector<RaySegment> QRTPickingRender::GetRays()
{
    // The ray of the cursor comes first, then those of the corners, so the list is never empty.
    std::vector<RaySegment> rays{{_near, _far}};
    for (const Ray& ray : GetCornerRays())
        rays.push_back({ray.near, ray.far});
    return rays;
}

void QRTPickingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    float *points = nullptr, *normals = nullptr;
    float axis[3], capNormal[3];
    int count = 0;
    cylinder.Get(&points, &count, &normals, axis, capNormal);
    if (!points || count <= 0)
        return;
    AddWallsOf(cylinder);
    // The cylinder gives one circle and its axis. The second circle is the first moved by the axis
    // and follows it in the same array, as AddRoundHit expects of rings: with 8 points it starts
    // at float 24.
    std::vector<float> rings(points, points + 3 * count);
    for (int i = 0; i < 3 * count; ++i)
        rings.push_back(points[i] + axis[i % 3]);
    // Taken after the vector has stopped growing, since push_back may move its memory.
    const float* const opposite = rings.data() + 3 * count;
    // capNormal belongs to the cap at the far end of the axis, so the first cap faces the other
    // way.
    const float firstNormal[] = {-capNormal[0], -capNormal[1], -capNormal[2]};
    float* textures = nullptr;
    cylinder.GetTextureCoordinates(&textures);
    // Texture coordinates come in four blocks of `count` triples: first cap, opposite cap, then
    // the tube's first and opposite ring. With 8 points the last block starts at float 72.
    const auto getRing = [&](const float* circle, int place) { // among the texture coordinates
        return Ring{circle, textures ? textures + 3 * std::ptrdiff_t{place} * count : nullptr};
    };
    // The |= does not stop at a hit, so the tube and the other cap are still tested; one of them
    // may lie nearer.
    bool isHit = PickCap(getRing(points, 0), count, firstNormal, firstNormal);
    isHit |= PickTube(getRing(points, 2), getRing(opposite, 3), count);
    isHit |= PickCap(getRing(opposite, 1), count, capNormal, capNormal);
    AddRoundHit(isHit, rings.data(), 2, count);
}

void QRTPickingRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    float *spine = nullptr, *sections = nullptr, *startNormal = nullptr, *endNormal = nullptr, inverseRadius = 0;
    int ringCount = 0, size = 0;
    pipe.Get(&spine, &ringCount, &sections, &size, &startNormal, &endNormal, &inverseRadius);
    if (!sections || ringCount < 1 || size < 1)
        return;
    AddWallsOf(pipe);
    float* textures = nullptr;
    pipe.GetTextureCoordinates(&textures); // in between the ends two rings take turns
    const auto getRing = [&](int ring, std::ptrdiff_t texture, int step = 1) {
        return Ring{sections + 3 * std::ptrdiff_t{ring} * size, textures ? textures + 3 * texture : nullptr, step};
    };
    bool isHit = PickCap(getRing(0, 0), size, nullptr, startNormal);
    for (int ring = 1; ring < ringCount; ++ring) {
        // The first cap takes `size` triples, then each stretch between two rings takes twice as
        // many, with the two rings interleaved, hence the step of 2. With 3 rings of 8 points the
        // stretches start at triples 8 and 24, and the last cap at 40.
        const std::ptrdiff_t pairs = (2 * std::ptrdiff_t{ring} - 1) * size;
        isHit |= PickTube(getRing(ring - 1, pairs, 2), getRing(ring, pairs + 1, 2), size);
    }
    // A single ring has been tested as the start cap already.
    if (ringCount > 1)
        isHit |= PickCap(getRing(ringCount - 1, (2 * std::ptrdiff_t{ringCount} - 1) * size), size, nullptr, endNormal);
    AddRoundHit(isHit, sections, ringCount, size);
}

bool QRTPickingRender::PickCap(const Ring& ring, int count, const float* normal, const float* outwards)
{
    bool isHit = false;
    // A fan around point 0: five points give three triangles, and fewer than three give none.
    for (int i = 2; i < count; ++i)
        isHit |= PickTextured(ring.Get(0), ring.Get(i - 1), ring.Get(i), normal, outwards, 0);
    return isHit;
}

/// Its triangles turn as those of solids do, whichever way the rings run.
bool QRTPickingRender::PickTube(const Ring& ring, const Ring& next, int count)
{
    const QRTMathPointf first(ring.Get(0).place);
    QRTMathVectorf area;
    // The sum of the cross products points along the ring's axis, to the side from which it runs
    // counterclockwise. For the unit square (0,0), (1,0), (1,1), (0,1) it is 2 along z; with the
    // next ring at z = 1 the product is positive and the ring runs forwards.
    for (int i = 2; i < count; ++i)
        area += (QRTMathPointf(ring.Get(i - 1).place) - first) ^ (QRTMathPointf(ring.Get(i).place) - first);
    const bool runsForwards = area * (QRTMathPointf(next.Get(0).place) - first) > 0;

    bool isHit = false;
    for (int i = 0; i < count; ++i) {
        // The remainder closes the ring: of four points, 3 is followed by 0. Swapping `from` and
        // `to` turns both triangles of a side, so that their normals point out of the tube.
        const int after = (i + 1) % count, from = runsForwards ? i : after, to = runsForwards ? after : i;
        isHit |= PickTextured(ring.Get(from), ring.Get(to), next.Get(from), nullptr, nullptr, 0);
        isHit |= PickTextured(ring.Get(to), next.Get(to), next.Get(from), nullptr, nullptr, 0);
    }
    return isHit;
}

/// Where no ray has met it, its sides may lie in the window: other shapes have edges there.
void QRTPickingRender::AddRoundHit(bool isMet, const float* rings, int ringCount, int size)
{
    if (!isMet) {
        // Under a clear picture the sides are no substitute, or one could pick by its outline what
        // one looks through.
        if (!_findsLinesOfShapes || (_looksThroughPictures && FindClearPicture(_way.reps)))
            return;
        NearestPiece nearest(*this);
        const std::ptrdiff_t next = 3 * std::ptrdiff_t{size};
        // Joins each point to its counterpart on the next ring: three rings of 8 give 16 segments,
        // and a single ring gives none.
        for (const float* point = rings; point != rings + (ringCount - 1) * next; point += 3)
            nearest.PickSegment(point, point + next);
        if (!nearest.Load())
            return;
    }
    // Set just while the hit is added, because the path goes on to serve the primitives that
    // follow.
    _path.SetRound(true);
    AddPickPath();
    _path.SetRound(false);
}

// --- Edges and lines -------------------------------------------------------------------------------------------------

void QRTPickingRender::Draw3DEdge(QRT3DEdgeGP& edge)
{
    SetCurrentVertexBuffer(edge.GetVertexBuffer());
    WithCompact<QRTViz3DEdge>(edge, [this](QRTViz3DEdge* compact) { DrawQRTViz3DEdge(compact); });
}

/// One hit an edge.
void QRTPickingRender::DrawQRTViz3DEdge(QRTViz3DEdge* edge)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    // Everything below reads vertices without a further check, and index 0 is read at once, so
    // empty edges and those that do not fit the buffer have to leave here.
    if (!vertices || !edge || !_viewport3D || !edge->GetSize() || !edge->FitsInto(*_currentVertexBuffer))
        return;
    QRTViz3DEdgeIndicesIterator indices(*edge);
    // Makes indices places in the array of floats, which is why they are added to `vertices`
    // unmultiplied.
    indices.SetVerticesIndicesAsPosInArray(1);
    const unsigned count = edge->GetSize();
    QRTMathPointf low(vertices + indices.GetIndex(0)), high = low;
    for (unsigned i = 1; i < count; ++i) {
        const QRTMathPointf point(vertices + indices.GetIndex(i));
        low = QRTMathPointf::GetMinimum(low, point);
        high = QRTMathPointf::GetMaximum(high, point);
    }
    const QRTMathVectorf half = (high - low) * 0.5f;
    // The sum of the half sides is never less than the half diagonal, so it serves as a radius
    // without a square root: 3, 4 and 0 give 7 where 5 would do. An edge may be tested in vain but
    // is not lost.
    if (_viewport3D->IsOutside((low + half).Data(), half.x + half.y + half.z))
        return;
    constexpr bool AreEdges = true;
    NearestPiece nearest(*this, AreEdges);
    for (unsigned i = count - 1; i > 0; --i)
        nearest.PickSegment(vertices + indices.GetIndex(i), vertices + indices.GetIndex(i - 1));
    if (nearest.Load())
        AddLineHit();
}

void QRTPickingRender::DrawQRTViz3DLine(QRTViz3DLine* line)
{
    if (!line)
        return;
    float* points = nullptr;
    unsigned count = 0, kind = 0;
    line->Get(&points, &count, &kind);
    ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), QRTTessOrdinary);
}

/// Of separate segments each may be a hit; a connected line is one.
template <class GetPoint>
void QRTPickingRender::PickSegments(int count, int kind, GetPoint getPoint)
{
    // Kind 0 stands for separate segments. Each gets a NearestPiece of its own here, so that a
    // nearer segment does not displace the others; the shared one below keeps a single hit for the
    // line.
    if (kind == 0 && _subSubElements & EachSegment) {
        ForEachSegment(count, kind, [&](int i, int j, int number) {
            NearestPiece segment(*this);
            segment.PickSegment(getPoint(i), getPoint(j), number);
            if (segment.Load())
                AddLineHit();
            return false;
        });
        return;
    }
    NearestPiece nearest(*this);
    ForEachSegment(count, kind, [&](int i, int j, int number) {
        nearest.PickSegment(getPoint(i), getPoint(j), number);
        return false;
    });
    if (nearest.Load())
        AddLineHit();
}

void QRTPickingRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag)
{
    if (points)
        PickSegments(count, kind, [points](int i) { return points + 3 * i; });
}

void QRTPickingRender::Draw3DIndexedLine(QRT3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned vertexCount = 0;
    line.GetVertices(vertices, vertexCount);
    QRT3DIndexedLineGPIterator indices(line);
    if (!vertices)
        return;
    // Vertices lie FloatsOfVertex apart here, not three as in plain lines. An index past the last
    // vertex gives null rather than a place outside the array.
    const auto getPoint = [&](int i) -> const float* {
        const unsigned vertex = indices.GetIndex(i);
        return vertex < vertexCount ? vertices + FloatsOfVertex * vertex : nullptr;
    };
    PickSegments(static_cast<int>(indices.GetNbIndices()), line.GetLineType(), getPoint);
}

void QRTPickingRender::DrawQRTViz3DMarker(QRTViz3DMarker* marker)
{
    if (!marker)
        return;
    float* points = nullptr;
    int count = 0;
    QRTSymbolType symbol{};
    marker->Get(&points, &count, &symbol);
    ImmediateDraw3DMarker(points, count, symbol);
}

void QRTPickingRender::DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker* marker)
{
    if (!marker || !_currentVertexBuffer || !marker->FitsInto(*_currentVertexBuffer))
        return;
    unsigned index = 0;
    QRTSymbolType symbol{};
    marker->Get(index, &symbol);
    // A single point is passed, so the step of three floats used there does not matter although
    // vertices lie further apart.
    ImmediateDraw3DMarker(_currentVertexBuffer->GetVertices() + std::size_t{FloatsOfVertex} * index, 1, symbol);
}

void QRTPickingRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType)
{
    if (!points)
        return;
    NearestPiece nearest(*this);
    // Markers are numbered from 1. If each is to be a hit it is added at once and `nearest` stays
    // empty; otherwise the loop only gathers, and one hit is added after it.
    for (int i = 0; i < count; ++i) {
        const float* const point = points + 3 * i;
        if (!(_subSubElements & EachMarker))
            nearest.PickMarker(point, i + 1);
        else if (PickPoint3D(point, DimensionOfPoint, nullptr, i + 1))
            AddMarkerHit();
    }
    if (nearest.Load())
        AddMarkerHit();
}

// --- What depends on the view ----------------------------------------------------------------------------------------

/// In a part of the window sizes are those of that part.
template <class Primitive>
void QRTPickingRender::PickDynamic(Primitive& primitive)
{
    QRTViewpoint* const view = _viewpoint3D ? Get3DViewpoint() : _viewpoint;
    if (!view)
        return;
    const float formerWidth = _width, formerHeight = _height, formerScale = _scaleFactor;
    // Has to precede the change of size below, as it works with the width and height of before.
    _scaleFactor = GetScaleInView(*view, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    int x, y, width, height;
    view->GetGLViewport(x, y, width, height);
    // An empty viewport leaves the size as it was.
    if (width > 0 && height > 0)
        SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    // The primitive draws itself by calling back into this render. ImmediateDrawTriangle merely
    // notes that a triangle was met, and the one hit is added once the drawing is done.
    primitive.ImmediateDraw(*this, view, _viewport);
    if (_isTriangleHit)
        AddPickPath();
    // What is drawn next relies on the former scale and size, so both are put back.
    _scaleFactor = formerScale;
    SetWidthAndHeight(formerWidth, formerHeight);
}

void QRTPickingRender::ImmediateDrawTriangle(float* a, float* b, float* c)
{
    // Goes straight to PickTriangle3D, so neither solids nor clear pictures are considered for
    // these triangles.
    if (PickTriangle3D(a, b, c, nullptr, 0))
        _isTriangleHit = true;
}

void QRTPickingRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    PickDynamic(primitive);
}

void QRTPickingRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    PickDynamic(primitive);
}
