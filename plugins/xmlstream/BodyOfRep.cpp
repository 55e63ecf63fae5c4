/*
 * Turns what a 3D rep draws into a surfacic body, by letting the rep draw itself into a render
 * that records geometry. MakeBodyOf sets up a view and walks the rep with a Keeper: faces and
 * markers go into the body as they come, while lines wait until the walk is over, because Corners
 * can tie a line to faces only once these are there. A second Keeper, which walks the rep without
 * the edges mode, tells which lines are drawn either way. Where something drawn depends on the
 * view, another walk from a different viewpoint is compared with the first by a sum over the
 * placed coordinates, and a difference clears isWhole.
 */
#include "xmlstream/BodyOfRep.h"

#include "foundation/QRTDynamicGP.h"
#include "geometry/QRT4x4Matrix.h"
#include "geometry/TurnNormal.h"
#include "looks/ViewModes.h"
#include "outlines/PointNumbers.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DIndexedLineGPIterator.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "renders/DynamicLock.h"
#include "renders/UnculledRender.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "tessellation/OrdinaryCopy.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "xmlstream/Mesh.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <utility>
#include <vector>

namespace QRTInternal {

namespace {

/// Where the vertices of a body's faces are.
class Corners
{
public:
    // Indexes the faces that the body has at this moment; a face added later isn't found. The
    // reference to the body must stay valid as long as this object is used.
    explicit Corners(QRTSurfacicRep& body) : _body(body)
    {
        for (int face = 0; face < body.GeomNumberOfFaces(); ++face) {
            const SurfaceLists lists(*body.GeomFace(face));
            // A place is the offset of a point's first float, so the third vertex is at 6. An
            // incomplete point at the end of the list is passed over.
            for (int place = 0; place + 3 <= lists.vertexFloats; place += 3) {
                const std::uint32_t point = _points.Find(QRTMathPointf(lists.vertices + place));
                // Find may have given the point a new number, so the list is brought to the count
                // of points before it is indexed with that number.
                _places.resize(_points.GetAll().size());
                // The first place in a face wins: a point stored at 0 and again at 9, say with
                // another normal, stays at 0.
                _places[point].try_emplace(face, place);
            }
        }
    }

    /// Along the first face that has all these points, and the next one. Null: none has.
    QRT3DEdgeGP* MakeEdge(const std::vector<float>& points) const
    {
        // The points must hold at least one whole point, as the first one is looked up without a
        // test.
        QRT3DFaceGP* faces[2] = {};
        std::vector<int> places;
        // A face with all the points also has the first of them, so only the faces of that point
        // are tried, in ascending order of their numbers.
        for (const auto& [face, unused] : Find(points.data())) {
            std::vector<int> found = GetPlaces(face, points);
            if (found.empty())
                continue;
            // The index is 0 while no face is found and 1 afterwards, so the second match lands
            // beside the first.
            faces[faces[0] != nullptr] = _body.GeomFace(face);
            // This leaves the loop before the places are overwritten: they must remain offsets
            // into the vertices of the first face, which the edge is built on.
            if (faces[1])
                break;
            places = std::move(found);
        }
        return faces[0] ? new QRT3DEdgeGP(faces[0], faces[1], places.data(), static_cast<int>(places.size())) : nullptr;
    }

private:
    using PlacesInFaces = std::map<int, int>; // among the floats of each face

    const PlacesInFaces& Find(const float* point) const
    {
        // Gives the unknown point something that outlives the call, as the result is a reference.
        static const PlacesInFaces none;
        const std::uint32_t number = _points.FindKnown(QRTMathPointf(point));
        return number == PointNumbers::NoNumber ? none : _places[number];
    }
    std::vector<int> GetPlaces(int face, const std::vector<float>& points) const
    {
        // The offsets of the points in this face, in the order of the points. A single point that
        // the face lacks makes the result empty, which MakeEdge takes as no match.
        std::vector<int> places;
        for (std::size_t i = 0; i < points.size(); i += 3) {
            const PlacesInFaces& here = Find(&points[i]);
            const auto place = here.find(face);
            if (place == here.end())
                return {};
            places.push_back(place->second);
        }
        return places;
    }

    QRTSurfacicRep& _body;
    PointNumbers _points;
    std::vector<PlacesInFaces> _places; // of each point
};

/// Draws nothing, but keeps all that is drawn with it.
class Keeper final : public UnculledRender
{
public:
    using QRTRepRender::DrawPrimitiveSet;
    using QRTRepRender::PushMatrix;
    using QRTRepRender::SetCurrentAttribute;

    Keeper(const QRTSupport& support, QRTSurfacicRep& body, int viewMode) : UnculledRender(support), _body(body)
    {
        constexpr QRTVizSemanticLevel AsItIs = -1;
        SetSemanticLevel(AsItIs);
        // All mode bits are cleared first, so that only those in viewMode are on, whatever the
        // base class began with.
        SetViewMode(~0, 0);
        SetViewMode(viewMode, 1);
    }

    // The look of what comes next
    int IsDrawable(const QRTGraphicAttributeSet& look) override { return Keep(look); }
    // The overloads that take a look in 3D go through Keep: asking whether something is drawable
    // also sets the look for the primitives that follow. The answer is 1 whatever the sphere or
    // size, so nothing is culled.
    int IsDrawable(const QRTGraphicAttributeSet& look, QRTGraphicMaterial*) override { return Keep(look); }
    int IsDrawable(const QRTGraphicAttributeSet& look, const QRTRep&, QRTGraphicMaterial*) override
    {
        return Keep(look);
    }
    int IsDrawable(const QRTGraphicAttributeSet& look, int) override { return Keep(look); }
    int IsDrawable(const QRTGraphicAttributeSet& look, int, int) override { return Keep(look); }
    int IsDrawable(const QRTGraphicAttributeSet& look, const QRT3DBoundingSphere&, const QRTRep&,
                   QRTGraphicMaterial*) override
    {
        return Keep(look);
    }
    int IsDrawable(const QRTGraphicAttributeSet& look, const float*, float, int) override { return Keep(look); }
    void SetCurrentAttribute(const QRTGraphicAttributeSet& look) override { Keep(look); }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsInside(const QRT3DBoundingSphere&) override { return 1; }

    // Places
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override
    {
        // Each entry already contains the ones below it, so Place and AddSurface need only the
        // top, and a pop brings the outer placement back.
        _matrices.push_back(_matrices.empty() ? matrix : matrix * _matrices.back());
        return this;
    }
    QRTRender* PushMatrix(const QRT3x3Matrix&) override
    {
        _isWhole = false; // it is a drawing
        return nullptr;
    }
    void PopMatrix(QRTRender*) override { _matrices.pop_back(); }

    // Surfaces
    void Draw3DFace(QRT3DFaceGP& face) override { AddSurface(face); }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override { AddSurface(face, true); }
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int) override { AddSurface(cylinder); }
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override { AddSurface(pipe); }
    void DrawQRTViz3DFace(QRTViz3DFace* face) override
    {
        // A compact face has its vertices in the current vertex buffer, so without one there is
        // nothing to read.
        if (!face || !_currentVertexBuffer)
            return;
        // An ordinary face is wrapped around the compact one so that both kinds take the same way
        // through AddSurface. That builds a new face from the mesh, so the wrapper can be released
        // straight after.
        auto* const stored = new QRT3DFaceGP;
        stored->SetVizPrimitive(face, 1);
        stored->SetVertexBuffer(_currentVertexBuffer);
        AddSurface(*stored);
        stored->Release();
    }
    void ImmediateDrawTriangle(float* a, float* b, float* c) override
    {
        std::vector<float> points;
        for (const float* const corner : {a, b, c})
            points.insert(points.end(), corner, corner + 3);
        AddFace(std::move(points), {}, {0, 3, 6});
    }

    // Lines and marks
    void Draw3DEdge(QRT3DEdgeGP& edge) override
    {
        QRT3DBoundingGP *first, *second;
        float* vertices = nullptr;
        int *indices = nullptr, count = 0;
        Number(edge);
        edge.Get(&first, &second, &vertices, &indices, &count);
        // Without vertices the list of places is empty, and AddLine then drops the line without
        // touching the null pointer.
        AddLine(vertices, std::vector<int>(indices, indices + (vertices ? count : 0)), QRT3DLineGP::Polyline);
    }
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override
    {
        if (!edge || !_currentVertexBuffer)
            return;
        void* indices;
        unsigned count, type;
        edge->Get(indices, count, type, 0);
        const PackedIndices list(indices, type, count);
        std::vector<int> places;
        // AddLine expects offsets in floats. Packed indices count vertices and are multiplied by
        // the floats of a vertex; the others are offsets already.
        for (unsigned i = 0; i < count; ++i)
            places.push_back(static_cast<int>((edge->IsPacked() ? FloatsOfVertex : 1) * list.Get(i)));
        AddLine(_currentVertexBuffer->GetVertices(), places, QRT3DLineGP::Polyline);
    }
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override
    {
        float* vertices = nullptr;
        unsigned vertexCount = 0;
        Number(line);
        line.GetVertices(vertices, vertexCount);
        QRT3DIndexedLineGPIterator indices(line);
        // Asks for positions in the array of floats rather than numbers of vertices, as AddLine
        // adds them to the vertex pointer directly.
        indices.SetVerticesIndicesAsPosInArray(1);
        std::vector<int> places;
        for (unsigned i = 0; i < indices.GetNbIndices(); ++i)
            places.push_back(static_cast<int>(indices.GetIndex(i)));
        AddLine(vertices, places, line.GetLineType());
    }
    void Draw3DLine(QRT3DLineGP& line) override
    {
        // The number is taken before the base class goes on, so that it is in force for whatever
        // that draws through this render.
        Number(line);
        QRTRender::Draw3DLine(line);
    }
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) override
    {
        std::vector<int> places;
        // The points follow each other without gaps, so point 2 begins at float 6.
        for (int i = 0; i < count; ++i)
            places.push_back(3 * i);
        AddLine(points, places, kind);
    }
    void DrawQRTViz3DLine(QRTViz3DLine* line) override
    {
        float* points = nullptr;
        unsigned count = 0, kind = 0;
        line->Get(&points, &count, &kind);
        ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(kind), QRTTessOrdinary);
    }
    void Draw3DMarker(QRT3DMarkerGP& marker) override
    {
        Number(marker);
        QRTRender::Draw3DMarker(marker);
    }
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override
    {
        if (!points || count < 1)
            return;
        const std::vector<float> placed = Place(points, count);
        auto* const marker = new QRT3DMarkerGP(placed.data(), count, symbol, 1);
        marker->SetGeometricModelId(_number);
        _body.AddGeomElt(QRTGeomPoints, marker, new QRTGraphicAttributeSet(_look));
    }
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override
    {
        float* points = nullptr;
        int count = 0;
        QRTSymbolType symbol;
        marker->Get(&points, &count, &symbol);
        ImmediateDraw3DMarker(points, count, symbol);
    }

    /// The look of the body's edges is also that of its outlines, unless these are the usual ones.
    void AddInstance(QRTRep*) override
    {
        // The look is the one kept last. If that isn't of the line type, the body's edge look
        // stays as it is.
        if (_look.GetType() == QRTGraphicAttributeSet::LineType && _look != _body.GetLineLook(true))
            _body.SetGeomEdgesAttribut(_look);
    }

    // What bodies don't hold
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, int) override { return LeaveOut(); }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override
    {
        return LeaveOut();
    }
    void ImmediateDraw3DAnnotationText(const float*, const QRTUnicodeString&, QRTAnchorPoint, float, int) override
    {
        _isWhole = false;
    }
    void ImmediateDraw3DImagePixel(const float*, const QRTPixelImage*, int, int, int) override { _isWhole = false; }
    void DrawLightSource(QRT3DLightSourceGP&) override { _isWhole = false; }
    void ImmediateDrawVoxelTree(QRTVizVoxelGP*, int, int, float) override { _isWhole = false; }

    bool HasLines() const { return !_lines.empty(); }
    /// Puts the lines into the body: as edges where those who show none lack them.
    void AddLines(const Keeper& withoutEdges)
    {
        // Lines count as the same when their placed points are equal; kind, number and look play
        // no part. What is also drawn without the edges mode is a line in its own right and must
        // not become an edge.
        const std::set<Line> always(withoutEdges._lines.begin(), withoutEdges._lines.end());
        const Corners corners(_body);
        std::vector<std::pair<QRT3DEdgeGP*, QRTGraphicAttributeSet>> edges;
        for (const Line& line : _lines) {
            std::vector<float> points = line.points;
            // An edge has no closed kind, so the first point is repeated at the end: four corners,
            // 12 floats, become five points, 15 floats. This is done on a copy, since a line that
            // finds no face keeps its own points and its closed kind.
            if (line.kind == QRT3DLineGP::ClosedPolyline)
                points.insert(points.end(), line.points.begin(), line.points.begin() + 3);
            // Segments are separate pieces, which one running edge can't stand for, except when
            // there is just one: two points, 6 floats.
            const bool isEdge = !always.contains(line) && (line.kind != QRT3DLineGP::Segments || points.size() == 6);
            // Null also where no face has all the points; the line is then added as a plain line
            // below, so it isn't lost.
            if (QRT3DEdgeGP* const edge = isEdge ? corners.MakeEdge(points) : nullptr) {
                edge->SetGeometricModelId(line.number);
                edges.emplace_back(edge, line.look);
                continue;
            }
            auto* const placed =
                new QRT3DLineGP(line.points.data(), static_cast<int>(line.points.size() / 3), 1, line.kind);
            placed->SetGeometricModelId(line.number);
            _body.AddGeomElt(QRTGeomLines, placed, new QRTGraphicAttributeSet(line.look));
        }
        // Whether one look can serve for all edges. With no edges the predicate isn't called, so
        // front() isn't reached on an empty list.
        const bool haveOneLook = std::ranges::all_of(edges, [&](const auto& edge) {
            const QRTGraphicAttributeSet &look = edge.second, &first = edges.front().second;
            return look.GetLookWord() == first.GetLookWord() && look.GetColorWord() == first.GetColorWord();
        });
        // Edges that agree in look go in as the body's own edges, with a look set once for the
        // body. As soon as two differ, each is added as a border edge with its own look instead.
        for (const auto& [edge, look] : edges) {
            if (!haveOneLook) {
                _body.AddGeomElt(QRTGeomBorderEdges, edge, new QRTGraphicAttributeSet(look));
                continue;
            }
            _body.AddGeomEdge(edge);
            _body.SetGeomEdgesAttribut(look);
        }
    }

    bool IsWhole() const { return _isWhole; }
    bool DependsOnView() const { return _dependsOnView; } ///< perhaps
    double GetSum() const { return _sum; }                ///< changes where anything is drawn elsewhere

    // What draws itself
    void DrawDynamicGP(QRTDynamicGP& primitive) override
    {
        Number(primitive);
        DrawItself(primitive);
    }
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override { DrawItself(primitive); }
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override { DrawPrimitiveSet(set, _viewpoint3D, _viewport3D); }

private:
    // Unlike Keep, this leaves the look and number alone and answers 0, so the caller is told not
    // to draw.
    int LeaveOut()
    {
        _isWhole = false;
        return 0;
    }
    // The number goes back to 0 with each new look, so that a primitive that brings none doesn't
    // inherit that of the one before.
    int Keep(const QRTGraphicAttributeSet& look)
    {
        _look = look;
        _number = 0;
        return 1;
    }
    void Number(const QRTGraphicPrimitive& source) { _number = source.GetGeometricModelId(); }
    // The primitive draws back into this render, so its output is recorded like everything else.
    // The flag only says that a second view is worth comparing; the output may turn out the same.
    template <class Primitive>
    void DrawItself(Primitive& primitive)
    {
        _dependsOnView = true;
        const std::lock_guard lock(GetDynamicLock());
        primitive.ImmediateDraw(*this, _viewpoint3D, _viewport3D);
    }

    // Gives the points as the top matrix places them, or unchanged if there is none, and adds them
    // to the sum, which is why that is mutable. The count must not be negative: the cast to
    // unsigned would make it huge.
    std::vector<float> Place(const float* points, int count) const
    {
        std::vector<float> placed(points, points + 3 * std::size_t{static_cast<unsigned>(count)});
        for (std::size_t i = 0; i < placed.size() && !_matrices.empty(); i += 3) {
            const QRTMathPointf point = _matrices.back() * QRTMathPointf(&placed[i]);
            std::copy_n(point.Data(), 3, &placed[i]);
        }
        // The weights 1, 2 and 3 for x, y and z make an exchange of axes show: (1, 2, 3) adds 1 +
        // 8 + 27 = 36, but (2, 1, 3) adds 4 + 2 + 27 = 33.
        for (std::size_t i = 0; i < placed.size(); ++i)
            _sum += placed[i] * placed[i] * (1 + i % 3); // squares: the sides of an arrow's head make up for each other
        return placed;
    }

    void AddSurface(QRT3DBoundingGP& surface, bool isFlat = false)
    {
        Number(surface);
        Mesh mesh(surface);
        std::vector<int> triangles;
        // The mesh counts points, while faces are made from offsets in floats: index 2 becomes 6.
        for (const unsigned i : mesh.indices)
            triangles.push_back(static_cast<int>(3 * i));
        // Normals are directions, which a translation must not move, so they go through TurnNormal
        // instead of Place. They don't enter the sum either.
        for (std::size_t i = 0; i + 3 <= mesh.normals.size() && !_matrices.empty(); i += 3) {
            const QRTMathVectorf normal = TurnNormal(QRTMathVectorf(&mesh.normals[i]), _matrices.back());
            std::copy_n(normal.Data(), 3, &mesh.normals[i]);
        }
        AddFace(Place(mesh.points.data(), static_cast<int>(mesh.points.size() / 3)), mesh.normals, triangles, isFlat);
    }
    void AddFace(const std::vector<float>& points, const std::vector<float>& normals, const std::vector<int>& triangles,
                 bool isFlat = false)
    {
        if (triangles.empty())
            return;
        QRT3DFaceGP* const face = MakeFace(points, normals, triangles, isFlat);
        face->SetGeometricModelId(_number);
        _body.AddGeomFace(face, new QRTGraphicAttributeSet(_look));
    }
    void AddLine(const float* vertices, const std::vector<int>& places, int kind)
    {
        std::vector<float> points;
        // Picks the points out in drawing order, so a vertex that is used twice is there twice and
        // the result no longer needs the source array.
        for (const int place : places)
            points.insert(points.end(), vertices + place, vertices + place + 3);
        if (places.size() < 2)
            return;
        const auto count = static_cast<int>(places.size());
        // The points are placed now, while the matrix of the present rep is still on the stack;
        // when AddLines runs, it has been popped. Number and look are copied for the same reason.
        _lines.push_back({Place(points.data(), count), kind, _number, _look});
    }

    struct Line
    {
        std::vector<float> points;
        int kind;
        unsigned number;
        QRTGraphicAttributeSet look;

        // Orders lines for the set in AddLines, by their points alone.
        bool operator<(const Line& other) const { return points < other.points; }
    };

    QRTSurfacicRep& _body;
    std::vector<Line> _lines;
    bool _isWhole = true, _dependsOnView = false;
    mutable double _sum = 0;
    QRTGraphicAttributeSet _look;
    unsigned _number = 0;                // of the primitive that is drawn
    std::vector<QRT4x4Matrix> _matrices; // from the present rep to where the walk began
};

// Lets std::unique_ptr give up a body through Destroy instead of delete.
struct DestroyBody
{
    void operator()(QRTSurfacicRep* body) const { body->Destroy(); }
};

} // namespace

/// What depends on the view is drawn as from a distance at which all of the rep is seen, and once more from farther away and
/// aside: what differs then turns to the viewer, or keeps its size on the screen.
QRTSurfacicRep* MakeBodyOf(QRTRep& rep, bool& isWhole)
{
    constexpr int Size = 1000;
    isWhole = true;
    // With null for a rep that isn't 3D, isWhole stays true: nothing was left out of a body, there
    // just is none.
    if (!rep.IsA3DRep())
        return nullptr;
    // The copy is handled by calling this function again, which goes on below once
    // MakeOrdinaryCopy answers null. The copy is destroyed only after its body has been made.
    if (QRTRep* const finer = MakeOrdinaryCopy(rep)) { // here nobody refines it later
        QRTSurfacicRep* const made = MakeBodyOf(*finer, isWhole);
        finer->Destroy();
        return made;
    }
    const QRT3DBoundingSphere& bounds = static_cast<QRT3DRep&>(rep).GetBoundingElement();
    // Keeps a tiny or pointlike rep from giving a view without extent. With the centre 999 away
    // from the origin, the radius is at least 0.001 * 1000 = 1.
    const float least = 1e-3f * (1 + bounds.GetCenter().DistanceTo({})); // a pixel there is more than a step of floats
    // Bounds without a finite part have no usable radius, so 1 stands in.
    const float radius = bounds.HasFinitePart() ? std::max(bounds.GetRadius(), least) : 1;
    const QRTSupport support(Size, Size, nullptr);
    std::unique_ptr<QRTSurfacicRep, DestroyBody> found;
    double sum = 0;
    // For a radius of 10 the eye is 40 and then 80 away from the centre. What keeps its size on
    // the screen covers twice the length in space the second time, so its points and the sum
    // change.
    for (const float distance : {4 * radius, 8 * radius}) {
        // The first view looks straight along -z, the second slightly aside. Both aim at the
        // centre, as the eye is set back from it along the sight.
        const QRTMathDirectionf sight(QRTMathVectorf(found ? 0.1f : 0, 0, -1));
        const auto view =
            QRTMake<QRT3DViewpoint>(bounds.GetCenter() - sight * distance, sight, QRTMathDirectionf(0, 1, 0), radius,
                                    2 * distance, QRTPerspectiveProjection, distance);
        std::unique_ptr<QRTSurfacicRep, DestroyBody> body(QRTSurfacicRep::CreateRep());
        const auto draw = [&](Keeper& keeper) {
            keeper.BeginDraw(*view);
            rep.DrawShading(keeper, 1);
            keeper.EndDraw(*view);
        };
        Keeper keeper(support, *body, QRTViewMode::Shading | QRTViewMode::Edges);
        draw(keeper);
        // Lines and edge looks matter only for the body of the first pass, which is the one
        // returned. The second pass just supplies a sum, and its body is destroyed at the end of
        // the round.
        if (!found) {
            // Declared before the Keeper that refers to it, so that it is destroyed after it.
            const std::unique_ptr<QRTSurfacicRep, DestroyBody> outlined(QRTSurfacicRep::CreateRep());
            Keeper withoutEdges(support, *outlined, QRTViewMode::Shading | QRTViewMode::Outlines);
            draw(withoutEdges);
            if (keeper.HasLines())
                keeper.AddLines(withoutEdges);
            // Without edges of its own, the body takes over the edge look that the walk with
            // outlines left on the other body.
            if (body->GeomNumberOfEdges() == 0)
                body->SetGeomEdgesAttribut(*outlined->GeomEdgeAttributes());
        }
        // The sums can be compared exactly: drawing that doesn't depend on the view adds the same
        // terms in the same order both times. Once false, isWhole stays false.
        isWhole &= keeper.IsWhole() && (!found || keeper.GetSum() == sum);
        sum = keeper.GetSum();
        if (!found)
            found = std::move(body);
        // A second view is needed only if something drew itself, and is pointless when isWhole is
        // already false.
        if (!isWhole || !keeper.DependsOnView())
            break;
    }
    found->SetBoundingElement(bounds);
    // A body without elements is destroyed here and null returned. One that isn't whole is still
    // returned with what could be kept, so callers must look at isWhole as well.
    return found->GetElementCount() > 0 ? found.release() : nullptr;
}

} // namespace QRTInternal
