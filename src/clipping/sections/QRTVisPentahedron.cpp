/*
 * Splits a prism with six corners into tetrahedra so that its cells meet those of its neighbours
 * triangle to triangle. DivideInTetrahedron looks up the diagonals that the sides have already;
 * DivideInTetrahedronWithNeighboursInfo chooses the free ones and makes three cells, or eight
 * round an added middle point. SetCells stores them, and the prism owns them until the next
 * division or its end. Create only looks for null vertices, while ComputeValidity tests the shape.
 */
#include "clipping/sections/QRTVisPentahedron.h"

#include "clipping/sections/CellPieces.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "mathematics/QRTMathError.h"
#include "mathematics/QRTMathPlane.h"

#include <algorithm>
#include <bit>
#include <limits>

using namespace QRTInternal;

namespace {

using Vertex = QRTVisPentahedron::Vertex;

/// Places of their corners among the vertices, in a row.
constexpr int Faces[5][4] = {{0, 1, 2, -1}, {0, 3, 4, 1}, {1, 2, 5, 4}, {0, 2, 5, 3}, {3, 4, 5, -1}};

/// The diagonal of the side between edges i and i + 1: up to the next edge, or down from it.
enum class Way { Free, Up, Down };

Way GetOther(Way way)
{
    return way == Way::Up ? Way::Down : Way::Up;
}

/// The nearest two of the second triangle's sides say which of its vertices stands beside this one.
int FindPartner(const Vertex* const first[3], const Vertex* const second[3], int i)
{
    // A sum below this counts as flat sides and ends the search. It begins with the vertex of the
    // same index, so that one wins even if a later one would fit better.
    constexpr double Flat = 2e-5;
    const QRTMathPoint& tip = first[i]->GetVertex();
    double least = std::numeric_limits<double>::max();
    int partner = i;
    for (int k = 0; k < 3 && least >= Flat; ++k) {
        const int tried = (i + k) % 3;
        const QRTMathPoint &end = second[tried]->GetVertex(), &one = second[(tried + 1) % 3]->GetVertex(),
                           &other = second[(tried + 2) % 3]->GetVertex();
        // If `end` stands beside `tip`, these are the planes of the two sides that meet there, and
        // each holds one more vertex of the second triangle. Which holds which isn't known, so
        // both pairings are measured and the smaller sum counts.
        const QRTMathPlane left(tip, first[(i + 1) % 3]->GetVertex(), end),
            right(tip, first[(i + 2) % 3]->GetVertex(), end);
        const double sum =
            std::min(left.DistanceTo(one) + right.DistanceTo(other), left.DistanceTo(other) + right.DistanceTo(one));
        if (sum < least) {
            least = sum;
            partner = tried;
        }
    }
    return partner;
}

} // namespace

QRTVisPentahedron* QRTVisPentahedron::Create(Vertex* const first[3], Vertex* const second[3])
{
    const auto isThere = [](const Vertex* vertex) { return vertex != nullptr; };
    const bool areThere = std::all_of(first, first + 3, isThere) && std::all_of(second, second + 3, isThere);
    return areThere ? new QRTVisPentahedron(first, second) : nullptr;
}

QRTVisPentahedron::QRTVisPentahedron(Vertex* const first[3], Vertex* const second[3])
    : _vertices{QRTRef(first[0]),  QRTRef(first[1]),  QRTRef(first[2]),
                QRTRef(second[0]), QRTRef(second[1]), QRTRef(second[2])}
{}

QRTVisPentahedron::~QRTVisPentahedron()
{
    SetCells(nullptr, 0);
}

// The handler stands round the whole body, so points on one line give 0 also when the planes in
// FindPartner are the ones that fail.
int QRTVisPentahedron::ComputeValidity(const Vertex* const first[3], const Vertex* const second[3])
try {
    for (int i = 0; i < 3; ++i)
        if (!first[i] || !second[i])
            return 0;
    const QRTMathPlane below(first[0]->GetVertex(), first[1]->GetVertex(), first[2]->GetVertex()),
        above(second[0]->GetVertex(), second[1]->GetVertex(), second[2]->GetVertex());
    int partners = 0;
    for (int i = 0; i < 3; ++i) {
        if (below.DistanceTo(second[i]->GetVertex()) == 0 || above.DistanceTo(first[i]->GetVertex()) == 0)
            return 0;
        partners |= 1 << FindPartner(first, second, i);
    }
    // Every vertex of the first triangle needs a partner of its own. Partners 0, 1 and 1 set the
    // bits 0b011, which are two, so the answer is 0.
    return std::popcount(static_cast<unsigned>(partners)) == 3;
} catch (const QRTMathInputError&) { // points on one line
    return 0;
}

double QRTVisPentahedron::GetVolume() const
{
    // The same division that a prism gets when no side has a diagonal given: 1-3, 1-5 and 2-3. The
    // volume comes from the vertices alone, so it can be asked before the prism has cells.
    constexpr int Parts[3][4] = {{1, 3, 4, 5}, {0, 1, 2, 3}, {1, 2, 5, 3}};
    double volume = 0;
    for (const auto& [a, b, c, d] : Parts) {
        const auto part = QRTRef<QRTVisTetrahedron>::Take(
            QRTVisTetrahedron::Create(_vertices[a].Get(), _vertices[b].Get(), _vertices[c].Get(), _vertices[d].Get()));
        if (!part)
            return 0;
        volume += part->GetVolume();
    }
    return volume;
}

// --- Its faces -------------------------------------------------------------------------------------------------------

int QRTVisPentahedron::BelongToPolyhedron(const Vertex* vertex) const
{
    const auto found = std::ranges::find(_vertices, vertex, &QRTRef<Vertex>::Get);
    return found == _vertices.end() ? 0 : static_cast<int>(found - _vertices.begin()) + 1;
}

HRESULT QRTVisPentahedron::GetPoint(int base, int rank, Vertex*& vertex) const
{
    if (base < 1 || base > 2 || rank < 1 || rank > 3)
        return E_FAIL;
    vertex = _vertices[3 * (base - 1) + rank - 1].Get();
    return S_OK;
}

HRESULT QRTVisPentahedron::GetPointsFromFace(int face, Vertex* points[4]) const
{
    if (face < 0 || face > 4)
        return E_FAIL;
    for (int i = 0; i < 4; ++i)
        points[i] = Faces[face][i] < 0 ? nullptr : _vertices[Faces[face][i]].Get();
    return S_OK;
}

// The order of the points doesn't matter, and three corners of a side are enough: vertices 0, 3
// and 4 with a null give face 1. A failure leaves `face` at 0, which is also a valid face, so the
// result must be looked at.
HRESULT QRTVisPentahedron::GetFaceFromPoints(const Vertex* const points[4], int& face) const
{
    face = 0;
    for (int i = 0; i < 4; ++i)
        if ((!points[i] && i < 3) || std::count(points, points + i, points[i]) > 0)
            return E_FAIL;
    for (const int tried : {1, 2, 3, 0, 4}) {
        Vertex* corners[4];
        GetPointsFromFace(tried, corners);
        const auto isCorner = [&](const Vertex* point) {
            return !point || std::count(corners, corners + 4, point) > 0;
        };
        if (std::all_of(points, points + 4, isCorner)) {
            face = tried;
            return S_OK;
        }
    }
    return E_FAIL;
}

HRESULT QRTVisPentahedron::GetSubdivisionTetrahedraFromFace(int face, Vertex* first[3], QRTVisTetrahedron*& ofFirst,
                                                            Vertex* second[3], QRTVisTetrahedron*& ofSecond) const
{
    std::fill_n(first, 3, nullptr);
    std::fill_n(second, 3, nullptr);
    ofFirst = ofSecond = nullptr;
    Vertex* c[4];
    if (GetPointsFromFace(face, c) != S_OK)
        return E_FAIL;
    std::vector<QRTVisTetrahedron*> cells;
    std::ranges::copy_if(_cells, std::back_inserter(cells), [](const QRTVisTetrahedron* cell) { return cell; });
    const auto find = [&](const CellFace& triangle, Vertex* found[3], QRTVisTetrahedron*& cell) {
        cell = FindCellAt(triangle, cells);
        if (cell)
            std::ranges::copy(triangle, found);
        return cell != nullptr;
    };
    if (!c[3])
        return find({c[0], c[1], c[2]}, first, ofFirst) ? S_OK : E_FAIL;
    // The first line tries the diagonal from c[0] to c[2], the second that from c[1] to c[3]. For
    // face 1 with the corners 0, 3, 4 and 1 these are 0-4 and 3-1.
    const bool areFound = (find({c[0], c[1], c[2]}, first, ofFirst) && find({c[0], c[2], c[3]}, second, ofSecond)) ||
                          (find({c[0], c[1], c[3]}, first, ofFirst) && find({c[1], c[2], c[3]}, second, ofSecond));
    return areFound ? S_OK : E_FAIL;
}

// --- Its cells -------------------------------------------------------------------------------------------------------

void QRTVisPentahedron::SetCells(const std::array<Vertex*, 4>* cells, int count)
{
    // The references that Create gave are the prism's own, so old cells must be released before
    // their places are overwritten. The destructor comes here with no new cells just for that.
    for (QRTVisTetrahedron* const cell : _cells)
        if (cell)
            cell->Release();
    _cells = {};
    for (int i = 0; i < count; ++i)
        _cells[i] = QRTVisTetrahedron::Create(cells[i].data());
    const std::vector<QRTVisTetrahedron*> own = GetCells(*this);
    Join(own, own);
}

// A side with nothing beyond it, or whose neighbour isn't divided yet, keeps E_FAIL and so counts
// as free. Without a parent all three are free.
HRESULT QRTVisPentahedron::DivideInTetrahedron(const QRTVisTetrahedron* parent, const std::uint8_t faceLinks[5])
{
    HRESULT results[] = {E_FAIL, E_FAIL, E_FAIL};
    Vertex* ends[3][2] = {};
    for (int side = 0; side < 3 && parent; ++side) {
        // What lies on the other side: a neighbour of the parent, or the other pieces of it.
        const int link = faceLinks[side + 1];
        const QRTVisTetrahedron* const beside =
            link == QRTVisTetrahedron::InsideParent ? parent : parent->GetAdjacentTetrahedronFromFace(link);
        QRTVisPolyhedron* pieces[3];
        if (!beside || beside->GetNewSubdivision(pieces) != S_OK)
            continue;
        std::vector<QRTVisTetrahedron*> cells;
        for (QRTVisPolyhedron* const piece : pieces)
            if (piece && piece != this)
                std::ranges::copy(GetCells(*piece), std::back_inserter(cells));
        Vertex* c[4];
        GetPointsFromFace(side + 1, c);
        // One triangle is enough to show the diagonal. On the side 0, 3, 4, 1 a cut of 0 looks for
        // 0-3-1 or 3-4-1 and gives 3-1; a cut of 1 looks for 3-4-0 or 4-1-0 and gives 4-0.
        for (const int cut : {0, 1}) // the corner before the diagonal
            if (FindCellAt({c[cut], c[cut + 1], c[(cut + 3) % 4]}, cells) ||
                FindCellAt({c[cut + 1], c[cut + 2], c[(cut + 3) % 4]}, cells)) {
                results[side] = S_OK;
                ends[side][0] = c[cut + 1];
                ends[side][1] = c[(cut + 3) % 4];
            }
    }
    return DivideInTetrahedronWithNeighboursInfo(results[0], results[1], results[2], ends[0][0], ends[0][1], ends[1][0],
                                                 ends[1][1], ends[2][0], ends[2][1]);
}

HRESULT QRTVisPentahedron::DivideInTetrahedronWithNeighboursInfo(HRESULT first, HRESULT second, HRESULT third,
                                                                 const Vertex* a1, const Vertex* b1, const Vertex* a2,
                                                                 const Vertex* b2, const Vertex* a3, const Vertex* b3)
{
    const HRESULT results[] = {first, second, third};
    const Vertex* const ends[3][2] = {{a1, b1}, {a2, b2}, {a3, b3}};
    Way ways[3];
    int given = -1;
    for (int i = 0; i < 3; ++i) {
        const int next = (i + 1) % 3;
        const auto joins = [&](const QRTRef<Vertex>& from, const QRTRef<Vertex>& to) {
            return (from == ends[i][0] && to == ends[i][1]) || (from == ends[i][1] && to == ends[i][0]);
        };
        ways[i] = results[i] < 0 ? Way::Free : joins(_vertices[i], _vertices[3 + next]) ? Way::Up : Way::Down;
        // Ends that join neither diagonal of the side are refused here, before SetCells has
        // touched the old division.
        if (ways[i] == Way::Down && !joins(_vertices[next], _vertices[3 + i]))
            return E_FAIL;
        given = ways[i] == Way::Free ? given : i;
    }

    // Free sides never make all three run the same way round.
    using enum Way;
    // Row 0 is for no given side, rows 1 to 3 for side 0, 1 or 2 alone. The two free sides then
    // run opposite ways, whatever the given one does. A single free side turns against the side
    // before it: Up, Free, Up becomes Up, Down, Up.
    constexpr Way Usual[4][3] = {{Down, Up, Up}, {Free, Down, Up}, {Down, Free, Up}, {Up, Down, Free}};
    const auto countFree = std::ranges::count(ways, Free);
    for (int i = 0; i < 3; ++i)
        if (ways[i] == Free)
            ways[i] = countFree == 1 ? GetOther(ways[(i + 2) % 3]) : Usual[given + 1][i];

    const std::array<Vertex*, 3> a{_vertices[0].Get(), _vertices[1].Get(), _vertices[2].Get()},
        b{_vertices[3].Get(), _vertices[4].Get(), _vertices[5].Get()};
    // When the diagonals run round, each corner has one, so none can be cut off as a single cell.
    // From the middle each side gives two cells and each triangle one: 3 * 2 + 2 = 8.
    if (ways[0] == ways[1] && ways[1] == ways[2]) {
        QRTMathVector sum;
        for (const QRTRef<Vertex>& vertex : _vertices)
            sum += QRTMathVector(vertex->GetVertex());
        const auto middle = QRTMake<Vertex>(QRTMathPoint() + sum * (1.0 / 6));
        std::array<Vertex*, 4> cells[8];
        for (int i = 0; i < 3; ++i) {
            // The diagonal joins a[low] with b[high], and both cells of the side contain it. Side
            // 0 going Down has low 1 and high 0, thus vertices 1 and 3.
            const int next = (i + 1) % 3, low = ways[i] == Up ? i : next, high = ways[i] == Up ? next : i;
            cells[2 * i] = {middle.Get(), a[low], b[high], a[high]};
            cells[2 * i + 1] = {middle.Get(), a[low], b[high], b[low]};
        }
        cells[6] = {middle.Get(), a[0], a[1], a[2]};
        cells[7] = {middle.Get(), b[0], b[1], b[2]};
        SetCells(cells, 8);
        return S_OK;
    }
    // One corner of each triangle has no diagonal: both are cut off, and a cell stays between them.
    int lonely = 0, lonelyAbove = 0;
    // As the ways differ, they turn from Up to Down once and back once, so both corners are found.
    // For Down, Up, Up they are 0 below and 1 above, and the cells become 0-3-1-2, 4-1-3-5 and
    // 1-2-3-5.
    for (int i = 0; i < 3; ++i) {
        const Way before = ways[(i + 2) % 3], behind = ways[i];
        if (before == Up && behind == Down)
            lonely = i;
        if (before == Down && behind == Up)
            lonelyAbove = i;
    }
    const auto getOthers = [](const std::array<Vertex*, 3>& triangle, int i) {
        return std::pair(triangle[i == 0 ? 1 : 0], triangle[i == 2 ? 1 : 2]);
    };
    const auto [aLeft, aRight] = getOthers(a, lonely);
    const auto [bLeft, bRight] = getOthers(b, lonelyAbove);
    const std::array<Vertex*, 4> cells[] = {{a[lonely], b[lonely], aLeft, aRight},
                                            {b[lonelyAbove], a[lonelyAbove], bLeft, bRight},
                                            {aLeft, aRight, bLeft, bRight}};
    SetCells(cells, 3);
    return S_OK;
}
