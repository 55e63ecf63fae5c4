/*
 * Holds a cell with four corners that planes of sections can cut into smaller tetrahedra and
 * prisms. Face i lies opposite vertex i, and neighbours are stored by face. For cutting,
 * InitForSubdivision comes first; then the plane is intersected, the points found are shared with
 * the cells round each cut edge, pieces are added, the cell is marked as tested, and
 * ComputeNeighbourForChildren links across the old faces. A second, separate state records which
 * sections lie on the faces while full zones are computed. Both states exist after their Init
 * call; without them most of their methods fail or do nothing.
 */
#include "clipping/sections/QRTVisTetrahedron.h"

#include "clipping/QRTVisClippingGeom.h"
#include "clipping/sections/CellPieces.h"
#include "clipping/sections/QRTVisPentahedron.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "mathematics/QRTMathLine.h"
#include "mathematics/QRTMathPlane.h"
#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

using namespace QRTInternal;

namespace {

// The position of a pair is the number of the edge. It indexes the cut points of a subdivision;
// callers get it plus one.
constexpr int Edges[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};

bool Touches(int edge, int vertex)
{
    return Edges[edge][0] == vertex || Edges[edge][1] == vertex;
}

} // namespace

// What is known while the cell is being cut. It owns references to the cut points and pieces, and
// a new InitForSubdivision drops them.
struct QRTVisTetrahedron::Subdivision
{
    struct Piece
    {
        QRTRef<QRTVisPolyhedron> body;
        std::vector<int> faces; // of the parent, on which it lies
    };
    bool isTested = false;
    std::array<QRTRef<Vertex>, 6> points; // where edges are cut
    std::array<Piece, 3> pieces;
};

// Sections by face, kept while full zones are computed. One face can have several entries in the
// list, but has one state.
struct QRTVisTetrahedron::FullZone
{
    struct OnSection
    {
        int face, geometry, section;
    };
    bool isAdded = false;
    std::array<int, 4> states{};
    std::vector<OnSection> sections;
};

QRTVisTetrahedron* QRTVisTetrahedron::Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d)
{
    Vertex* const vertices[] = {a, b, c, d};
    return Create(vertices);
}

QRTVisTetrahedron* QRTVisTetrahedron::Create(Vertex* const vertices[4])
{
    // Addresses are compared, not places: the same vertex twice is refused, while two vertices at
    // one place give a tetrahedron in the state Invalid.
    for (int i = 0; i < 4; ++i)
        if (!vertices[i] || std::count(vertices, vertices + i, vertices[i]) > 0)
            return nullptr;
    return new QRTVisTetrahedron(vertices);
}

QRTVisTetrahedron::QRTVisTetrahedron(Vertex* const vertices[4]) : _state(ComputeValidity(vertices) ? Valid : Invalid)
{
    // The tetrahedron holds one reference for each corner, which the destructor gives back.
    std::copy_n(vertices, 4, _vertices.begin());
    for (const Vertex* vertex : _vertices)
        vertex->AddRef();
}

QRTVisTetrahedron::~QRTVisTetrahedron()
{
    for (const Vertex* vertex : _vertices)
        vertex->Release();
}

// Compared with squared distances, so vertices must be at least 0.0002 apart.
static constexpr double LeastSquare = 4e-8; // of the way between two vertices

int QRTVisTetrahedron::ComputeValidity(const Vertex* const vertices[4])
{
    // Null has to be ruled out before the distances are taken. Beyond that, the lengths of the six
    // edges decide; the volume isn't looked at.
    if (std::count(vertices, vertices + 4, nullptr) > 0)
        return 0;
    return std::ranges::all_of(Edges, [&](const auto& ends) {
        return vertices[ends[0]]->GetVertex().SquaredDistanceTo(vertices[ends[1]]->GetVertex()) >= LeastSquare;
    });
}

int QRTVisTetrahedron::ComputeValidity(int edges[6]) const
{
    double squares[6];
    for (int i = 0; i < 6; ++i)
        squares[i] = _vertices[Edges[i][0]]->GetVertex().SquaredDistanceTo(_vertices[Edges[i][1]]->GetVertex());
    const double shortest = *std::ranges::min_element(squares);
    const bool isValid = shortest >= LeastSquare;
    // In both cases 0 marks the short edges. For a valid cell these are the ones as short as the
    // shortest: squares 1, 4, 4, 9, 9, 9 give 0, 1, 1, 1, 1, 1. For an invalid one they are those
    // below the limit.
    for (int i = 0; i < 6; ++i)
        edges[i] = isValid ? squares[i] > shortest : squares[i] >= LeastSquare;
    return isValid;
}

double QRTVisTetrahedron::GetVolume() const
{
    const QRTMathPoint& tip = _vertices[0]->GetVertex();
    const auto getEdge = [&](int i) { return _vertices[i]->GetVertex() - tip; };
    // A sixth of the triple product of the edges from vertex 0; the absolute value makes the order
    // of the corners irrelevant. Edges of 1, 2 and 3 along the axes give 6 / 6 = 1.
    return std::abs((getEdge(1) ^ getEdge(2)) * getEdge(3)) / 6;
}

int QRTVisTetrahedron::BelongToPolyhedron(const Vertex* vertex) const
{
    const auto found = std::ranges::find(_vertices, vertex);
    // The answer is a bit, not a yes: vertex 2 gives 4, a stranger 0. Other methods join these
    // bits with "|" to describe edges and faces.
    return found == _vertices.end() ? 0 : 1 << (found - _vertices.begin());
}

QRTVisTetrahedron::Vertex* QRTVisTetrahedron::GetVertex(int i, HRESULT& result) const
{
    result = 0 <= i && i < 4 ? S_OK : E_FAIL;
    return result == S_OK ? _vertices[i] : nullptr;
}

HRESULT QRTVisTetrahedron::GetOthersVertices(int face, Vertex* others[3]) const
{
    if (face < 0 || face > 3)
        return E_FAIL;
    // The corners come in rising order of their numbers, without a reference added for the caller.
    for (int i = 0; i < 4; ++i)
        if (i != face)
            *others++ = _vertices[i];
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetOthersVertices(const Vertex* vertex, Vertex* others[3]) const
{
    // For a vertex that isn't a corner the search ends at 4, which the other method refuses as a
    // face.
    return GetOthersVertices(static_cast<int>(std::ranges::find(_vertices, vertex) - _vertices.begin()), others);
}

HRESULT QRTVisTetrahedron::GetFaceNumFromVertices(const Vertex* a, const Vertex* b, const Vertex* c, int& face) const
{
    face = -1;
    constexpr unsigned All = 15;
    const int first = BelongToPolyhedron(a), second = BelongToPolyhedron(b), third = BelongToPolyhedron(c);
    // The three must be different corners, or more than one bit would be left over below.
    if (!first || !second || !third || first == second || second == third || third == first)
        return E_FAIL;
    // The bit that is left belongs to the opposite vertex, and that is the number of the face:
    // corners 0, 1 and 3 give 1 | 2 | 8 = 11, then 15 - 11 = 4, so face 2.
    face = std::countr_zero(All - static_cast<unsigned>(first | second | third));
    return S_OK;
}

int QRTVisTetrahedron::IsAdjacentToEdge(const Vertex* from, const Vertex* to) const
{
    return from != to && IsAdjacentToVertex(from) && IsAdjacentToVertex(to);
}

void QRTVisTetrahedron::ReplacePoint(const Vertex* former, Vertex* next)
{
    if (!former || !next || former == next)
        return;
    for (Vertex*& vertex : _vertices) {
        if (vertex != former)
            continue;
        // The new corner gets its reference before the old one loses its own. The old vertex may
        // be destroyed by this; from then on its address is compared, not its content.
        next->AddRef();
        vertex->Release();
        vertex = next;
    }
    // The edges have changed, so validity is found anew, but a removed cell stays removed. If the
    // new vertex was a corner already, one edge has length 0 and the cell becomes Invalid.
    if (_state != Removed)
        _state = ComputeValidity(_vertices.data()) ? Valid : Invalid;
}

HRESULT QRTVisTetrahedron::GetAdjacentTetrahedron(int face, QRTVisTetrahedron*& neighbour) const
{
    if (face < 0 || face > 3)
        return E_FAIL;
    neighbour = _neighbours[face];
    return S_OK;
}

HRESULT QRTVisTetrahedron::SetAdjacentTetrahedron(int face, QRTVisTetrahedron* neighbour)
{
    if (face < 0 || face > 3)
        return E_FAIL;
    // Sets one direction; the link back from the neighbour takes a call of its own.
    _neighbours[face] = neighbour;
    return S_OK;
}

QRTVisTetrahedron* QRTVisTetrahedron::GetAdjacentTetrahedronFromFace(int face) const
{
    // Null can mean a free face or a wrong number; GetAdjacentTetrahedron tells them apart.
    return 0 <= face && face < 4 ? _neighbours[face] : nullptr;
}

QRTVisTetrahedron* QRTVisTetrahedron::GetAdjacentTetrahedronFromOppositeVertex(const Vertex* vertex) const
{
    const auto found = std::ranges::find(_vertices, vertex);
    return found == _vertices.end() ? nullptr : _neighbours[found - _vertices.begin()];
}

void QRTVisTetrahedron::ReplaceAdjacentTetrahedron(const QRTVisTetrahedron* former, QRTVisTetrahedron* next)
{
    // A null former must be refused, or every free face would get the new neighbour. A null next
    // is allowed and frees the faces.
    if (former)
        std::ranges::replace(_neighbours, former, next);
}

unsigned QRTVisTetrahedron::GetNumberOfNeighbour() const
{
    return static_cast<unsigned>(4 - std::ranges::count(_neighbours, nullptr));
}

HRESULT QRTVisTetrahedron::SetZoneNum(int zone)
{
    _zone = zone;
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetZoneNum(int& zone) const
{
    zone = _zone;
    return S_OK;
}

// --- Cutting ---------------------------------------------------------------------------------------------------------

void QRTVisTetrahedron::InitForSubdivision()
{
    _subdivision = std::make_unique<Subdivision>();
}

int QRTVisTetrahedron::IsTested() const
{
    // There are three answers: -1 before InitForSubdivision, then 0 or 1. Compare with a number,
    // since -1 counts as true.
    return _subdivision ? _subdivision->isTested : -1;
}

void QRTVisTetrahedron::SetTested()
{
    if (_subdivision)
        _subdivision->isTested = true;
}

void QRTVisTetrahedron::UnsetTested()
{
    if (_subdivision)
        _subdivision->isTested = false;
}

/// A section that cuts, and what was found of it.
struct QRTVisTetrahedron::Cut
{
    // The lower arrays belong to the caller and have four places each. The counts say how far they
    // are filled.
    const QRTVisClippingGeom* geom;
    const QRTMathPlane& plane;
    int geometry, section;
    Vertex** points;
    int *edges, *onPlane;
    int pointCount = 0, vertexCount = 0;

    bool Has(const Vertex& vertex) const { return vertex.IsInsideSection(geometry, section); }
    void Take(Vertex& point, int edge)
    {
        // The caller gets a reference of its own to each point and has to release it, whatever
        // code Intersect returns.
        point.AddRef();
        points[pointCount] = &point;
        // Edges are given from 1 to 6, so that 0 can mean an empty place.
        edges[pointCount++] = edge + 1;
    }
    void TakeVertex(int i)
    {
        // Three edges meet in a vertex and each may report it, so repeats are dropped. There are
        // four vertices, hence the array can't overflow.
        if (std::count(onPlane, onPlane + vertexCount, i) == 0)
            onPlane[vertexCount++] = i;
    }
};

int QRTVisTetrahedron::IntersectWithPlane(const QRTVisClippingGeom* geom, const QRTMathPlane& plane, int geometry,
                                          int section, Vertex* points[4], int edges[4], int onPlane[4])
{
    Cut cut{geom, plane, geometry, section, points, edges, onPlane};
    return Intersect(cut, nullptr);
}

int QRTVisTetrahedron::IntersectWithPlaneForLimitrophTetrahedron(const QRTVisClippingGeom* geom,
                                                                 const QRTMathPlane& plane, int geometry, int section,
                                                                 Vertex* points[4], int edges[4], int onPlane[4],
                                                                 int& computed)
{
    // Stays 0 if the points of the neighbours suffice, and becomes 1 once the cell's own edges
    // must be examined.
    computed = 0;
    Cut cut{geom, plane, geometry, section, points, edges, onPlane};
    return Intersect(cut, &computed);
}

/// Points and vertices that a plane can meet.
static int GetShape(int points, int vertices)
{
    using enum QRTVisTetrahedron::PlaneCut;
    struct Shape
    {
        int points, vertices, code;
    };
    // The section through a cell is a triangle or a quadrilateral, and a triangle may have one or
    // two of its corners at vertices of the cell.
    constexpr Shape Shapes[] = {
        {3, 0, ThreeEdges}, {4, 0, FourEdges}, {2, 1, TwoEdgesOneVertex}, {1, 2, OneEdgeTwoVertices}};
    for (const Shape& shape : Shapes)
        if (shape.points == points && shape.vertices == vertices)
            return shape.code;
    // Without a point inside an edge the plane merely touches a vertex, an edge or a face, so
    // nothing is cut. Other mixtures, such as two points and no vertex, can't be used.
    return points == 0 ? NotCut : CutFailed;
}

/// With `computed` the cell lies beside a section: points of its neighbours come first.
int QRTVisTetrahedron::Intersect(Cut& cut, int* computed)
{
    // Done before the first return, so that points and edges are defined whatever the answer.
    std::fill_n(cut.points, 4, nullptr);
    std::fill_n(cut.edges, 4, 0);
    if (!_subdivision)
        return CutFailed;
    if (cut.geom) {
        constexpr double On = 0.01, Beyond = 1;
        double d[4] = {};
        // If the section itself misses the cell, the values d decide: all above 1 or all below -1
        // means far from it, otherwise the cell lies beside it. With computed the search goes on
        // even then.
        if (!cut.geom->IsTetrahedronIntersectingSection(cut.section, this, d[0], d[1], d[2], d[3])) {
            const auto [least, most] = std::ranges::minmax(d);
            if (least > Beyond || most < -Beyond)
                return NotCut;
            if (!computed)
                return BesideSection;
        }
        // The mark is stored in the vertex, so cells that share the vertex see it too and treat it
        // the same way.
        for (int i = 0; i < 4; ++i)
            if (std::abs(d[i]) < On)
                _vertices[i]->AddGeomAndSectionNum(cut.geometry, cut.section);
    }
    // No edge can be cut if the four corners lie on the section.
    if (std::ranges::all_of(_vertices, [&](const Vertex* vertex) { return cut.Has(*vertex); }))
        return LiesInSection;

    // Points that neighbours have put on common edges are taken over first, so that both cells use
    // the same vertex and no gap opens between them.
    int known = 0;
    for (int i = 0; i < 6; ++i) {
        if (!_subdivision->points[i])
            continue;
        // A plane crosses at most four edges of a tetrahedron, and the arrays have no fifth place.
        // The check must come before the point is taken.
        if (++known > 4)
            return CutFailed;
        cut.Take(*_subdivision->points[i], i);
    }
    if (computed) {
        // No point gives NotCut, four points give FourEdges; neither needs a closer look.
        if (known == 0 || known == 4)
            return GetShape(known, 0);
        // With one to three points the shape may follow from the edges on which they lie. If it
        // doesn't, the remaining edges are cut below.
        if (const int code = FindShape(cut); code != CutFailed)
            return code;
        *computed = 1;
    }

    for (int i = 0; i < 6; ++i)
        if (!_subdivision->points[i] && !CutEdge(cut, i))
            return CutFailed;
    // The plane may cross the cell outside the section. This is asked before sharing, so that new
    // points of such a cut don't reach the neighbours.
    if (!computed && cut.vertexCount == 0 && cut.geom &&
        !cut.geom->AreIntersectionPointsInsideSection(cut.section, cut.points))
        return BesideSection;
    for (int i = 0; i < cut.pointCount; ++i)
        Share(cut.edges[i] - 1, *cut.points[i]);
    // Cutting the edges can mark further vertices, so the cell may turn out to lie in the section
    // after all.
    return cut.vertexCount == 4 ? static_cast<int>(LiesInSection) : GetShape(cut.pointCount, cut.vertexCount);
}

/// What one to three points say alone: the plane goes on through vertices, or round one of them. CutFailed: they don't.
int QRTVisTetrahedron::FindShape(Cut& cut)
{
    const std::span edges(cut.edges, cut.pointCount);
    for (int i = 0; i < 4; ++i) {
        const auto count = std::ranges::count_if(edges, [&](int edge) { return Touches(edge - 1, i); });
        // Three points on the edges of one vertex cut off that corner.
        if (count == 3)
            return ThreeEdges;
        // A vertex whose edges have no point must lie on the plane itself. With a point on edge
        // 0-1 vertices 2 and 3 are taken: one edge, two vertices. With points on 0-1 and 0-2 it is
        // vertex 3. The limit of three keeps a vertex from being added to three points.
        if (count == 0 && cut.pointCount + cut.vertexCount < 3)
            cut.TakeVertex(i);
    }
    // Three points that don't surround a corner lack a fourth. Two points on opposite edges, such
    // as 0-1 and 2-3, fail as well, through GetShape(2, 0).
    return cut.pointCount == 3 ? CutFailed : GetShape(cut.pointCount, cut.vertexCount);
}

/// A vertex that lies on the section counts as the place where it is met, also when the plane passes a little beside it. False:
/// there are more points than a plane can have.
bool QRTVisTetrahedron::CutEdge(Cut& cut, int edge) const
{
    const int from = Edges[edge][0], to = Edges[edge][1];
    Vertex &a = *_vertices[from], &b = *_vertices[to];
    constexpr double Short = 0.01, AtEnd = 1e-13;
    // An edge shorter than 0.01 isn't intersected; its ends count if they are already marked.
    const bool isLong = a.GetVertex().SquaredDistanceTo(b.GetVertex()) >= Short * Short;
    const QRTMathLine line(a.GetVertex(), b.GetVertex());
    double t = 0.5;
    // There is nothing to compute if both ends lie on the section. The place t runs from 0 at the
    // first end to 1 at the second.
    const int answer =
        isLong && !(cut.Has(a) && cut.Has(b)) ? cut.plane.Intersect(line, QRTGetDefaultTolerance().length, t) : 0;
    constexpr int Point = 1, WholeLine = 2;
    // An edge that lies in the plane marks both ends, a hit at an end marks that one. The marks
    // must be set before the vertices are taken below.
    if (answer == WholeLine || (answer == Point && std::abs(t) < AtEnd))
        a.AddGeomAndSectionNum(cut.geometry, cut.section);
    if (answer == WholeLine || (answer == Point && std::abs(t - 1) < AtEnd))
        b.AddGeomAndSectionNum(cut.geometry, cut.section);
    if (cut.Has(a))
        cut.TakeVertex(from);
    if (cut.Has(b))
        cut.TakeVertex(to);
    // A marked end already stands for the place where the edge is met, so no second point is made
    // close to it. Hits beyond the ends don't count.
    if (cut.Has(a) || cut.Has(b) || answer != Point || t <= 0 || t >= 1)
        return true;
    if (cut.pointCount == 4)
        return false;
    const auto point = QRTMake<Vertex>(line.EvalPoint(t));
    // Sections that contain both ends contain the whole edge, so the new point inherits them. This
    // call replaces the list and must therefore come before the new section is added.
    point->SetCommunGeomAndSectionNum(&a, &b);
    point->AddGeomAndSectionNum(cut.geometry, cut.section);
    // The local reference ends with this method; the one added here keeps the point alive.
    cut.Take(*point, edge);
    return true;
}

/// All cells round an edge get the same point.
void QRTVisTetrahedron::Share(int edge, Vertex& point)
{
    if (!_subdivision->points[edge])
        _subdivision->points[edge] = QRTRef(&point);
    const Vertex *const from = _vertices[Edges[edge][0]], *const to = _vertices[Edges[edge][1]];
    // Goes from cell to cell round the edge. A cell that already has a point there isn't entered,
    // which ends the recursion when it comes back to its start. Cells without a subdivision are
    // passed over.
    for (QRTVisTetrahedron* const next : _neighbours) {
        if (!next || !next->_subdivision || !next->IsAdjacentToEdge(from, to))
            continue;
        // The neighbour numbers its vertices differently, so its edge is found by bits: if the
        // ends are its vertices 1 and 3, that is 2 | 8 = 10, which fits the pair {1, 3}, edge 4.
        const int ends = next->BelongToPolyhedron(from) | next->BelongToPolyhedron(to);
        const auto isIt = [&](const auto& there) { return (1 << there[0] | 1 << there[1]) == ends; };
        const auto there = static_cast<int>(std::ranges::find_if(Edges, isIt) - Edges);
        if (!next->_subdivision->points[there])
            next->Share(there, point);
    }
}

// --- Pieces ----------------------------------------------------------------------------------------------------------

HRESULT QRTVisTetrahedron::SetNewSubdivision(QRTVisTetrahedron* piece, const std::uint8_t faceLinks[4])
{
    // A cell can be divided into up to three tetrahedra, but a prism must be among the first two
    // pieces.
    return AddPiece(piece, {faceLinks, 4}, 3);
}

HRESULT QRTVisTetrahedron::SetNewSubdivision(QRTVisPentahedron* piece, const std::uint8_t faceLinks[5])
{
    return AddPiece(piece, {faceLinks, 5}, 2);
}

HRESULT QRTVisTetrahedron::AddPiece(QRTVisPolyhedron* piece, std::span<const std::uint8_t> faceLinks, int most)
{
    if (!_subdivision || !piece)
        return E_FAIL;
    const auto end = _subdivision->pieces.begin() + most;
    // The piece goes to the first free place, so the order of the calls counts: a tetrahedron must
    // be added before the prism, or GetSubdivisionType won't recognise the pair.
    const auto slot = std::find_if(_subdivision->pieces.begin(), end, [](const auto& other) { return !other.body; });
    if (slot == end)
        return E_FAIL;
    slot->body = QRTRef(piece);
    slot->faces.assign(faceLinks.begin(), faceLinks.end());
    // Links of faces inside the parent are dropped. What is left are faces of the parent; the
    // positions no longer match the faces of the piece.
    std::erase(slot->faces, InsideParent);
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetNewSubdivision(QRTVisPolyhedron* pieces[3]) const
{
    // A division has at least two pieces. The third place is null if there are just two, and no
    // references are added for the caller.
    if (!pieces || !_subdivision || !_subdivision->pieces[0].body || !_subdivision->pieces[1].body)
        return E_FAIL;
    std::ranges::transform(_subdivision->pieces, pieces, [](const auto& piece) { return piece.body.Get(); });
    return S_OK;
}

QRTVisTetrahedronSubdivisionType QRTVisTetrahedron::GetSubdivisionType() const
{
    if (IsTested() != 1 || !_subdivision->pieces[0].body)
        return QRTNotDivided;
    // A tetrahedron counts 4, a prism 6 and an empty place 0. One tetrahedron followed by a prism
    // gives 4, 6, 0.
    int corners[3]; // of each piece
    std::ranges::transform(_subdivision->pieces, corners,
                           [](const auto& piece) { return piece.body ? piece.body->GetNumberOfVertices() : 0; });
    struct Kind
    {
        int corners[3];
        QRTVisTetrahedronSubdivisionType type;
    };
    constexpr Kind Kinds[] = {{{4, 4, 0}, QRTTwoTetrahedra},
                              {{4, 4, 4}, QRTThreeTetrahedra},
                              {{4, 6, 0}, QRTTetrahedronAndPrism},
                              {{6, 6, 0}, QRTTwoPrisms}};
    for (const Kind& kind : Kinds)
        if (std::ranges::equal(kind.corners, corners))
            return kind.type;
    return QRTDividedOtherwise;
}

HRESULT QRTVisTetrahedron::ComputeNeighbourForChildren()
{
    const QRTVisTetrahedronSubdivisionType type = GetSubdivisionType();
    // A cell that isn't tested yet also has the type QRTNotDivided, so the test has to be asked
    // for separately.
    if (IsTested() != 1 || type == QRTDividedOtherwise)
        return E_FAIL;
    const auto join = [&](QRTVisPolyhedron& piece, int face) {
        QRTVisTetrahedron* const beside = _neighbours[face];
        // A free face counts as met. So does a neighbour that takes part but isn't tested yet,
        // since its pieces aren't settled; the link then has to come from a later call on its
        // side. A neighbour without a subdivision, which answers -1, goes to Join.
        return !beside || beside->IsTested() == 0 || Join(GetCells(piece), GetCells(*beside));
    };
    // "&=" evaluates its right side in any case, so the remaining faces are still joined after one
    // has failed.
    bool haveMet = true;
    if (type == QRTNotDivided)
        for (int face = 0; face < 4; ++face)
            haveMet &= join(*this, face);
    else
        for (const Subdivision::Piece& piece : _subdivision->pieces)
            for (const int face : piece.faces)
                haveMet &= join(*piece.body, face);
    return haveMet ? S_OK : E_FAIL;
}

// --- Zones -----------------------------------------------------------------------------------------------------------

void QRTVisTetrahedron::InitForFullZoneComputing()
{
    _fullZone = std::make_unique<FullZone>();
}

void QRTVisTetrahedron::EmptyForFullZoneComputing()
{
    _fullZone.reset();
}

int QRTVisTetrahedron::IsAdded() const
{
    // As with IsTested, -1 means that the state doesn't exist, before InitForFullZoneComputing or
    // after EmptyForFullZoneComputing.
    return _fullZone ? _fullZone->isAdded : -1;
}

void QRTVisTetrahedron::SetAdded()
{
    if (_fullZone)
        _fullZone->isAdded = true;
}

HRESULT QRTVisTetrahedron::AddGeomAndSectionNumToFace(int face, int geometry, int section)
{
    if (!_fullZone || face < 0 || face > 3)
        return E_FAIL;
    // Appended without a search for equal entries.
    _fullZone->sections.push_back({face, geometry, section});
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetGeomAndSectionNumForFace(int face, QRTRawCollint& geometries,
                                                       QRTRawCollint& sections) const
{
    if (!_fullZone)
        return E_FAIL;
    // The caller's lists are replaced. Equal positions in both belong together, and a face without
    // sections leaves them empty, which is a success.
    geometries.RemoveAll();
    sections.RemoveAll();
    for (const FullZone::OnSection& on : _fullZone->sections) {
        if (on.face != face)
            continue;
        geometries.Append(on.geometry);
        sections.Append(on.section);
    }
    return S_OK;
}

HRESULT QRTVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(const Vertex* const vertices[3],
                                                            const QRTRawCollint& geometries,
                                                            const QRTRawCollint& sections)
{
    int face = 0;
    // The lists are read in pairs and must have the same length. This is checked before anything
    // is changed.
    if (!_fullZone || geometries.Size() != sections.Size() || GetFaceNumFromVertices(vertices, face) != S_OK)
        return E_FAIL;
    // Former entries of this face go first, so a second call replaces them instead of adding to
    // them.
    std::erase_if(_fullZone->sections, [&](const FullZone::OnSection& on) { return on.face == face; });
    // These collections count from 1.
    for (int i = 1; i <= geometries.Size(); ++i)
        AddGeomAndSectionNumToFace(face, geometries[i], sections[i]);
    // Empty lists are an answer too: the face is then recorded as free.
    SetGeomAndSectionNumToFaceAsDone(face, geometries.Size() > 0 ? FaceOnSections : FaceFree);
    return S_OK;
}

void QRTVisTetrahedron::SetGeomAndSectionNumToFaceAsDone(int face, int state)
{
    if (_fullZone && 0 <= face && face < 4)
        _fullZone->states[face] = state;
}

void QRTVisTetrahedron::GetGeomAndSectionNumToFaceAsDone(int face, int& state) const
{
    // Without the state, or for a wrong face, the variable keeps its value, so set it before the
    // call.
    if (_fullZone && 0 <= face && face < 4)
        state = _fullZone->states[face];
}
