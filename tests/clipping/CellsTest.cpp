// The cells of a section's partition as a host divides them itself, and the polygons and triangles round them.

#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "clipping/sections/QRTVisPentahedron.h"
#include "clipping/sections/QRTVisPlanarPolygon3D.h"
#include "clipping/sections/QRTVisPolygon2D.h"
#include "clipping/sections/QRTVisPolyhedronVertex.h"
#include "clipping/sections/QRTVisTetrahedron.h"
#include "mathematics/QRTMathPlane.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace {

using Point = QRTVisPolyhedronVertex;
using Cell = QRTRef<QRTVisTetrahedron>;
using Prism = QRTRef<QRTVisPentahedron>;

// Stands in a list of links for a face that lies on none of its parent's faces, because the cut
// made it.
constexpr std::uint8_t Inside = QRTVisTetrahedron::InsideParent;
// The two vertices of each edge, the smaller number first. IntersectWithPlane counts edges from 1,
// so edge e is Edges[e - 1]: edge 4 joins vertices 1 and 2.
constexpr int Edges[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};

Cell MakeCell(const std::array<Point*, 4>& vertices)
{
    return Cell::Take(QRTVisTetrahedron::Create(vertices.data()));
}

Prism MakePrism(const std::array<Point*, 3>& first, const std::array<Point*, 3>& second)
{
    return Prism::Take(QRTVisPentahedron::Create(first.data(), second.data()));
}

/// A box that planes divide, one after the other.
class Partition
{
public:
    static constexpr double Half = 10;

    // The bits of a corner's number choose its place: 4 is for x, 2 for y and 1 for z, so corner 5
    // is (10, -10, 10). One cell in the middle, with corners 0, 3, 5 and 6, and four round it fill
    // the box: the middle takes a third of its volume, the others a sixth each.
    Partition()
    {
        for (int i = 0; i < 8; ++i)
            points.push_back(
                QRTMake<Point>(QRTMathPoint(i & 4 ? Half : -Half, i & 2 ? Half : -Half, i & 1 ? Half : -Half)));
        for (const std::array<int, 4>& c :
             {std::array{0, 3, 5, 6}, {1, 0, 3, 5}, {2, 0, 3, 6}, {4, 0, 5, 6}, {7, 3, 5, 6}})
            cells.push_back(MakeCell({points[c[0]].Get(), points[c[1]].Get(), points[c[2]].Get(), points[c[3]].Get()}));
        // Each outer cell names the corner of the box first, so its face 0, opposite that vertex,
        // is the one it shares with the middle cell. Both sides must be linked, or the pieces
        // couldn't find each other later.
        for (int i = 1; i < 5; ++i) {
            cells[0]->SetAdjacentTetrahedron(FindFace(*cells[0], *cells[i]), cells[i].Get());
            cells[i]->SetAdjacentTetrahedron(0, cells[0].Get());
        }
    }

    /// Each cell by itself: whole planes leave no doubt.
    void Cut(const QRTMathPlane& plane, int section)
    {
        // A cell that hasn't been through this answers IntersectWithPlane with CutFailed, as a
        // test below checks.
        for (const Cell& cell : cells)
            cell->InitForSubdivision();
        std::vector<Cell> next;
        for (const Cell& cell : cells) {
            cell->SetTested();
            Point* cuts[4];
            int edges[4], onPlane[4];
            // No clipping geometry is passed, so the plane reaches everywhere and Divide needs no
            // case for cells beside a section.
            const int code = cell->IntersectWithPlane(nullptr, plane, 0, section, cuts, edges, onPlane);
            ++codes[code];
            Divide(*cell, code, cuts, edges, onPlane, next);
            // The points come back with a reference for the caller. They are let go only after
            // Divide has built the pieces from them; places without a cut are null.
            for (Point* const cut : cuts)
                if (cut)
                    cut->Release();
        }
        // This waits until all cells are divided, since the piece beyond a face may come from
        // another cell of the same round.
        for (const Cell& cell : cells)
            EXPECT_EQ(cell->ComputeNeighbourForChildren(), S_OK);
        // A cell that wasn't cut is in both lists. The parents of the round before are dropped
        // here.
        former = std::exchange(cells, std::move(next)); // whose pieces these are
    }

    // The eight corners of the box; points that cuts add aren't put here.
    std::vector<QRTRef<Point>> points;
    std::vector<Cell> cells, former;
    std::map<int, int> codes; ///< how often cells were met so

private:
    // Face i lies opposite vertex i, so the shared face is the one opposite the vertex that the
    // other cell lacks. Between {0, 3, 5, 6} and {2, 0, 3, 6} that is corner 5, which gives face
    // 2. -1 means that no vertex is lacking.
    static int FindFace(const QRTVisTetrahedron& cell, const QRTVisTetrahedron& beside)
    {
        for (int i = 0; i < 4; ++i)
            if (!beside.IsAdjacentToVertex(cell.GetVertices()[i]))
                return i;
        return -1;
    }
    // links[i] is the number of the parent's face on which face i of the piece lies, or Inside.
    // Wrong links would show as faces astray in the test of the partition.
    void Add(QRTVisTetrahedron& parent, const Cell& piece, const std::array<std::uint8_t, 4>& links,
             std::vector<Cell>& next)
    {
        // This ends only Add: the piece is missing from the next round, and Divide goes on with
        // the others.
        ASSERT_TRUE(piece);
        EXPECT_EQ(parent.SetNewSubdivision(piece.Get(), links.data()), S_OK);
        next.push_back(piece);
    }
    // A prism has five links: 0 is its first triangle, 1 to 3 are its sides and 4 is its second
    // triangle. Side i lies between corners i - 1 and i % 3 of both triangles. Callers must
    // already have given the prism to the parent; this only divides it into tetrahedra and passes
    // those on.
    void Add(QRTVisTetrahedron& parent, const Prism& piece, const std::array<std::uint8_t, 5>& links,
             std::vector<Cell>& next)
    {
        EXPECT_EQ(piece->DivideInTetrahedron(&parent, links.data()), S_OK);
        double volume = 0;
        // There is room for eight tetrahedra, and unused places are null.
        for (int i = 0; i < 8; ++i)
            if (QRTVisTetrahedron* const cell = piece->GetNewSubdivision()[i]) {
                next.emplace_back(cell);
                volume += cell->GetVolume();
            }
        // Tetrahedra that overlap or leave a gap would change the sum.
        EXPECT_NEAR(volume, piece->GetVolume(), 1e-6 * Half);
    }
    void Divide(QRTVisTetrahedron& cell, int code, Point* const cuts[4], const int edges[4], const int onPlane[4],
                std::vector<Cell>& next)
    {
        const std::span v(cell.GetVertices(), 4);
        const auto link = [](int face) { return static_cast<std::uint8_t>(face); };
        switch (code) {
        case QRTVisTetrahedron::NotCut:
        case QRTVisTetrahedron::LiesInSection:
            // The cell goes on as it is, without becoming its own parent.
            next.emplace_back(&cell);
            break;
        case QRTVisTetrahedron::OneEdgeTwoVertices: {
            // The plane runs through vertices c and d and cuts the edge between the other two.
            // Only ends is a pointer here; c and d are plain numbers.
            const int *const ends = Edges[edges[0] - 1], c = onPlane[0], d = onPlane[1];
            // Both pieces keep c, d and the cut, and each takes one end of the edge. Their face 2,
            // opposite the cut, lies on the parent's face opposite the end they don't have, hence
            // 1 - k. Their face 3 is the section between them.
            for (const int k : {0, 1})
                Add(cell, MakeCell({v[c], v[d], cuts[0], v[ends[k]]}), {link(c), link(d), link(ends[1 - k]), Inside},
                    next);
            break;
        }
        case QRTVisTetrahedron::ThreeEdges: {
            // Finds the vertex that all three cut edges share, the one alone on its side of the
            // plane. The loop stops only because there is such a vertex. Edges 1, 4 and 5, for
            // example, are {0, 1}, {1, 2} and {1, 3}, so tip is 1.
            int tip = 0;
            while (std::count_if(edges, edges + 3,
                                 [&](int e) { return Edges[e - 1][0] == tip || Edges[e - 1][1] == tip; }) < 3)
                ++tip;
            int others[3];
            // The sum of an edge's two ends less the tip is the other end. For edges 1, 4 and 5
            // with tip 1 that gives 0, 2 and 3, in the same order as the cuts, on which the links
            // below rely.
            for (int i = 0; i < 3; ++i)
                others[i] = Edges[edges[i] - 1][0] + Edges[edges[i] - 1][1] - tip;
            const auto [a, b, c] = others;
            // Face 0, opposite the tip, is the section. The face opposite cuts[0] holds the tip
            // and the other two cuts, so it lies on the parent's face a, and likewise for b and c.
            Add(cell, MakeCell({v[tip], cuts[0], cuts[1], cuts[2]}), {Inside, link(a), link(b), link(c)}, next);
            const Prism prism = MakePrism({cuts[0], cuts[1], cuts[2]}, {v[a], v[b], v[c]});
            // The first triangle is the section and the last is the parent's whole face opposite
            // the tip. The side between corners 0 and 1 runs along a and b, so it lies on face c;
            // the next two follow in the same way.
            const std::array<std::uint8_t, 5> links{Inside, link(c), link(a), link(b), link(tip)};
            EXPECT_EQ(cell.SetNewSubdivision(prism.Get(), links.data()), S_OK);
            Add(cell, prism, links, next);
            break;
        }
        case QRTVisTetrahedron::FourEdges: {
            int side[2] = {0, 0}; // the vertices on that of vertex 0
            // Edges 1, 2 and 3 join vertex 0 with vertices 1, 2 and 3. The one that isn't cut
            // leads to the vertex on the same side: with edges 2, 3, 4 and 5 cut, 1 is missing, so
            // the sides are {0, 1} and {2, 3}.
            for (int i = 1; i < 4; ++i)
                if (std::count(edges, edges + 4, i) == 0)
                    side[1] = i;
            std::vector<int> other;
            for (int i = 1; i < 4; ++i)
                if (i != side[1])
                    other.push_back(i);
            // The cut on the edge between two vertices, in whichever order they are given. The sum
            // alone isn't enough: {0, 3} and {1, 2} both make 3, so the smaller end is compared
            // too. It must be one of the four cut edges, which holds for a vertex from each side.
            const auto at = [&](int a, int b) {
                const auto isIt = [&](int e) {
                    return Edges[e - 1][0] + Edges[e - 1][1] == a + b && (Edges[e - 1][0] == std::min(a, b));
                };
                return cuts[std::find_if(edges, edges + 4, isIt) - edges];
            };
            const int a = side[0], b = side[1], c = other[0], d = other[1];
            // Each prism runs along the uncut edge of its side, from a to b or from c to d, with
            // the two cuts next to each end. They share the section, a face with four corners: the
            // cuts on ac, ad, bd and bc.
            const Prism first = MakePrism({v[a], at(a, c), at(a, d)}, {v[b], at(b, c), at(b, d)}),
                        second = MakePrism({v[c], at(a, c), at(b, c)}, {v[d], at(a, d), at(b, d)});
            // The third link is the side between corners 1 and 2, where all four points are cuts,
            // so it is Inside. The triangle at a holds no part of b and lies on face b, and the
            // one at b lies on face a.
            const std::array<std::uint8_t, 5> ofFirst{link(b), link(d), Inside, link(c), link(a)},
                ofSecond{link(d), link(b), Inside, link(a), link(c)};
            // The parent knows both prisms before either is divided; each of them needs its own
            // links.
            EXPECT_EQ(cell.SetNewSubdivision(first.Get(), ofFirst.data()), S_OK);
            EXPECT_EQ(cell.SetNewSubdivision(second.Get(), ofSecond.data()), S_OK);
            Add(cell, first, ofFirst, next);
            Add(cell, second, ofSecond, next);
            break;
        }
        default:
            // With whole planes any other answer is a failure. The cell then adds nothing to the
            // next round, so the volume falls short as well.
            ADD_FAILURE() << "code " << code;
        }
    }
};

} // namespace

/// In any order: the pieces fill the box without gaps, and each knows those beside it.
TEST(Cells, StayWholeWhilePlanesDivideThem)
{
    // A fixed seed gives the same planes on each run with the same library. Their points stay
    // within 6 of the middle while the box reaches to 10, so each plane passes through it.
    std::mt19937 random(5);
    std::uniform_real_distribution<double> place(-6, 6), way(-1, 1);
    Partition partition;
    for (int section = 0; section < 4; ++section) {
        // Inside braces the numbers are drawn from left to right; as plain arguments their order
        // would be open.
        partition.Cut({{place(random), place(random), place(random)}, {way(random), way(random), way(random)}},
                      section);
        double volume = 0;
        int outside = 0, astray = 0;
        for (const Cell& cell : partition.cells) {
            volume += cell->GetVolume();
            for (int face = 0; face < 4; ++face) {
                Point* corners[3];
                // The three corners of the face opposite vertex number face.
                cell->GetOthersVertices(face, corners);
                const QRTVisTetrahedron* const beside = cell->GetAdjacentTetrahedronFromFace(face);
                int there = -1;
                outside += !beside;
                // The neighbour must have a face with the same three corners, and beyond that face
                // must be this cell again. The first call sets there, so the two questions can't
                // change places.
                astray += beside && (beside->GetFaceNumFromVertices(corners, there) != S_OK ||
                                     beside->GetAdjacentTetrahedronFromFace(there) != cell.Get());
            }
        }
        // The box has sides of 20, thus a volume of 8000 however often it is divided.
        EXPECT_NEAR(volume, std::pow(2 * Partition::Half, 3), 1e-6);
        EXPECT_EQ(astray, 0) << section;
        // At first the four outer cells have three faces each without a neighbour, 12 in all. Cuts
        // can only divide these into more.
        EXPECT_GE(outside, 12);
    }
    // Makes sure that the planes really led through both kinds of division that make prisms;
    // otherwise the checks above would say little.
    EXPECT_GT(partition.codes[QRTVisTetrahedron::ThreeEdges], 9);
    EXPECT_GT(partition.codes[QRTVisTetrahedron::FourEdges], 9);
}

/// Whatever diagonals its neighbours have.
TEST(Cells, FillAPrismAlongEveryDiagonal)
{
    std::vector<QRTRef<Point>> p;
    // Points come in pairs, at height 0 and then 5, so even numbers are the lower triangle and odd
    // ones the upper. The triangle has an area of 3 * 4 / 2 = 6, and the prism a volume of 30.
    for (const auto& [x, y] : {std::pair{0, 0}, {3, 0}, {0, 4}})
        for (const double z : {0.0, 5.0})
            p.push_back(QRTMake<Point>(QRTMathPoint(x, y, z)));
    const std::array<Point*, 3> low{p[0].Get(), p[2].Get(), p[4].Get()}, high{p[1].Get(), p[3].Get(), p[5].Get()};
    EXPECT_TRUE(QRTVisPentahedron::ComputeValidity(low.data(), high.data()));
    // The same triangle twice encloses no space.
    EXPECT_FALSE(QRTVisPentahedron::ComputeValidity(low.data(), low.data()));
    // Marks a side whose neighbour prescribes no diagonal.
    constexpr int Free = 2;
    for (int code = 0; code < 27; ++code) {
        // The three digits of the code in base 3, one for each side. Code 5, for example, gives 2,
        // 1, 0: the first side is free and the others have opposite diagonals.
        const int ways[] = {code % 3, code / 3 % 3, code / 9};
        const Point* ends[3][2];
        HRESULT given[3];
        // Side i lies between corners i and next. Way 0 runs from next below to i above, the
        // others from i below to next above. For a free side the ends are filled in too, but
        // E_FAIL says that they don't count.
        for (int i = 0; i < 3; ++i) {
            const int next = (i + 1) % 3;
            ends[i][0] = low[ways[i] ? i : next];
            ends[i][1] = high[ways[i] ? next : i];
            given[i] = ways[i] == Free ? E_FAIL : S_OK;
        }
        const Prism prism = MakePrism(low, high);
        ASSERT_EQ(prism->DivideInTetrahedronWithNeighboursInfo(given[0], given[1], given[2], ends[0][0], ends[0][1],
                                                               ends[1][0], ends[1][1], ends[2][0], ends[2][1]),
                  S_OK);
        double volume = 0;
        int count = 0;
        for (int i = 0; i < 8; ++i)
            if (const QRTVisTetrahedron* const cell = prism->GetNewSubdivision()[i]) {
                volume += cell->GetVolume();
                ++count;
            }
        EXPECT_NEAR(volume, 30, 1e-9) << code;
        // When all three diagonals turn the same way, no two of them meet at a corner, and three
        // tetrahedra can't fill the prism. Its surface then has 2 + 3 * 2 = 8 triangles, and a
        // point inside makes one tetrahedron with each. In all other cases three are enough.
        const bool runsRound = ways[0] == ways[1] && ways[1] == ways[2] && ways[0] != Free;
        EXPECT_EQ(count, runsRound ? 8 : 3) << code;
        for (int face = 0; face < 5; ++face) {
            Point *first[3], *second[3], *corners[4];
            QRTVisTetrahedron *one, *other;
            int same = -1;
            ASSERT_EQ(prism->GetSubdivisionTetrahedraFromFace(face, first, one, second, other), S_OK);
            // The corners of a face must lead back to its number; same starts at -1 so that an
            // answer not given is noticed.
            ASSERT_EQ(prism->GetPointsFromFace(face, corners), S_OK);
            EXPECT_EQ(prism->GetFaceFromPoints(corners, same), S_OK);
            EXPECT_EQ(same, face);
            // Faces 0 and 4 are the triangles and have no diagonal. On a side, the two triangles
            // meet along the diagonal, so both must have each of its ends.
            if (const bool isSide = face > 0 && face < 4; isSide && ways[face - 1] != Free) {
                const std::set<const Point*> a(first, first + 3), b(second, second + 3);
                for (const Point* const end : ends[face - 1])
                    EXPECT_TRUE(a.contains(end) && b.contains(end)) << code << ", face " << face;
            }
        }
    }
}

/// Where a section has ended the cells stay in one piece.
TEST(Cells, AreCutOnlyWhereASectionReachesThem)
{
    const auto angle = QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 0, 1}, 1));
    // The line comes down along x = 0 to the origin and turns there along y = 0. Section 0 is its
    // first part, which has ended where y is below 0.
    const float line[] = {0, 100, 0, 0, 0, 0, 100, 0, 0};
    angle->SetPolygon(3, line);
    QRTMathPlane plane;
    QRTMathVector towardsRemoved;
    ASSERT_EQ(angle->GetSectionPlane(0, plane, towardsRemoved), S_OK);
    const auto makeAt = [&](const QRTMathVector& middle) {
        std::vector<QRTRef<Point>> points;
        // The corners reach at most 3 from the middle, with x on both sides of 0. Round x = 0 the
        // plane passes through the cell, while at -20 the whole cell is on one side.
        for (const QRTMathVector& way : {QRTMathVector(3, 2, 1), {-2, 1, 3}, {1, -3, -2}, {-1, 3, -3}})
            points.push_back(QRTMake<Point>(QRTMathPoint() + middle + way));
        // The vector of points ends with this call, so the cell has to hold them itself.
        return MakeCell({points[0].Get(), points[1].Get(), points[2].Get(), points[3].Get()});
    };
    struct Case
    {
        const char* what;
        QRTMathVector middle;
        bool isCut;
        int code;
    } cases[] = {
        {"in the wall", {0, 50, 0}, true, 0},
        {"where it has ended", {0, -50, 0}, false, QRTVisTetrahedron::BesideSection},
        {"on its kept side", {-20, 50, 0}, false, QRTVisTetrahedron::NotCut},
    };
    for (const Case& c : cases) {
        const Cell cell = makeAt(c.middle);
        Point* cuts[4];
        // computed starts with a value that can't be right, so the 0 expected below must come from
        // the call.
        int edges[4], onPlane[4], computed = 9;
        EXPECT_EQ(cell->IntersectWithPlane(angle.Get(), plane, 0, 0, cuts, edges, onPlane),
                  QRTVisTetrahedron::CutFailed)
            << "nothing has begun";
        cell->InitForSubdivision();
        const int code = cell->IntersectWithPlane(angle.Get(), plane, 0, 0, cuts, edges, onPlane);
        if (c.isCut)
            EXPECT_TRUE(code == QRTVisTetrahedron::ThreeEdges || code == QRTVisTetrahedron::FourEdges)
                << c.what << code;
        else
            EXPECT_EQ(code, c.code) << c.what;
        for (Point* const cut : cuts)
            if (cut)
                cut->Release();
        // Asked again about the same cell, this takes the points that the first call found. It
        // doesn't tell a section that has ended from one that misses the cell: both are NotCut.
        EXPECT_EQ(
            cell->IntersectWithPlaneForLimitrophTetrahedron(angle.Get(), plane, 0, 0, cuts, edges, onPlane, computed),
            c.isCut ? code : QRTVisTetrahedron::NotCut);
        EXPECT_EQ(computed, 0) << "the points are known: " << c.what;
        for (Point* const cut : cuts)
            if (cut)
                cut->Release();
    }
}

TEST(Cells, KeepTheirStateAndWhatTheirFacesLieOn)
{
    std::vector<QRTRef<Point>> p;
    // The first four are corners of a cube and make a regular tetrahedron with all edges of length
    // √8. The fifth is only 0.0001 from the first.
    for (const QRTMathPoint& place : {QRTMathPoint(1, 1, 1), {1, -1, -1}, {-1, 1, -1}, {-1, -1, 1}, {1, 1, 1.0001}})
        p.push_back(QRTMake<Point>(place));
    const Cell cell = MakeCell({p[0].Get(), p[1].Get(), p[2].Get(), p[3].Get()});
    int edges[6];
    EXPECT_EQ(cell->ComputeValidity(edges), 1);
    // A 0 marks an edge than which none is shorter.
    EXPECT_EQ(std::count(edges, edges + 6, 0), 6) << "all are the shortest";
    // Vertex 3 now almost meets vertex 0. The edge between them, {0, 3}, has index 2 and is the
    // only shortest one.
    cell->ReplacePoint(p[3].Get(), p[4].Get());
    EXPECT_FALSE(cell->IsValid());
    EXPECT_EQ(cell->ComputeValidity(edges), 0);
    EXPECT_EQ(std::count(edges, edges + 6, 0), 1);
    EXPECT_EQ(edges[2], 0);
    // This sets the mark without looking at the shape, which is as flat as before.
    cell->SetValid();
    EXPECT_TRUE(cell->IsValid());
    cell->SetInvalidAndRemoved();
    // A cell that was removed stays so, even when it is marked valid again.
    cell->SetValid();
    EXPECT_TRUE(cell->IsRemoved());

    QRTRawCollint geometries, sections;
    int state = 7;
    cell->SetAdded();
    cell->SetTested();
    // Before InitForFullZoneComputing the cell has nowhere to note these, so it answers -1 and
    // takes no sections for its faces.
    EXPECT_EQ(cell->IsAdded(), -1);
    EXPECT_EQ(cell->IsTested(), -1);
    EXPECT_EQ(cell->AddGeomAndSectionNumToFace(0, 1, 2), E_FAIL);
    cell->InitForFullZoneComputing();
    cell->SetAdded();
    EXPECT_EQ(cell->IsAdded(), 1);
    cell->AddGeomAndSectionNumToFace(1, 4, 5);
    cell->AddGeomAndSectionNumToFace(3, 6, 7);
    geometries.Append(8);
    // Refused because the lists differ in length: one geometry, but no section yet.
    EXPECT_EQ(cell->SetGeomAndSectionNumToFaceAsDone(std::array{p[0].Get(), p[2].Get(), p[4].Get()}.data(), geometries,
                                                     sections),
              E_FAIL);
    sections.Append(9);
    // The corners of face 1, opposite vertex 1, in another order than above; the face is found all
    // the same.
    const Point* const face[] = {p[4].Get(), p[0].Get(), p[2].Get()};
    EXPECT_EQ(cell->SetGeomAndSectionNumToFaceAsDone(face, geometries, sections), S_OK);
    cell->GetGeomAndSectionNumToFaceAsDone(1, state);
    EXPECT_EQ(state, QRTVisTetrahedron::FaceOnSections);
    EXPECT_EQ(cell->GetGeomAndSectionNumForFace(1, geometries, sections), S_OK);
    EXPECT_EQ(std::vector(geometries.begin(), geometries.end()), std::vector{8}) << "in place of the former";
    // Face 3 still has its own pair, and the list no longer holds the 9 from face 1.
    cell->GetGeomAndSectionNumForFace(3, geometries, sections);
    EXPECT_EQ(std::vector(sections.begin(), sections.end()), std::vector{7});
}

// --- Polygons --------------------------------------------------------------------------------------------------------

namespace {

template <class Vertex, class Place>
std::vector<QRTRef<const Vertex>> MakeVertices(const std::vector<Place>& places)
{
    // The references keep the vertices alive while polygons are given plain pointers to them.
    std::vector<QRTRef<const Vertex>> vertices;
    for (const Place& place : places)
        vertices.push_back(QRTRef<const Vertex>::Take(new Vertex(place)));
    return vertices;
}

/// The numbers of their vertices.
template <class Triangle, class Vertices>
std::vector<std::array<int, 3>> GetNumbers(const ::list<Triangle>& triangles, const Vertices& vertices)
{
    std::vector<std::array<int, 3>> numbers;
    for (const Triangle* const triangle : triangles) {
        // Vertices are compared by identity, not by place. One that isn't in the list gets the
        // number after the last, so a new vertex at an old place would be noticed.
        const auto find = [&](int i) {
            const auto isIt = [&](const auto& vertex) { return vertex == triangle->GetVertex(i); };
            return static_cast<int>(std::ranges::find_if(vertices, isIt) - vertices.begin());
        };
        numbers.push_back({find(0), find(1), find(2)});
    }
    return numbers;
}

} // namespace

TEST(SectionPolygons, AreFilledBetweenTheirOwnVertices)
{
    using Numbers = std::vector<std::array<int, 3>>;
    struct Case
    {
        const char* what;
        std::vector<QRTMathPoint2D> places;
        std::vector<int> outline;
        Numbers right;
    } cases[] = {
        {"a convex one", {{0, 0}, {4, 0}, {4, 4}, {0, 4}}, {0, 1, 2, 3}, {{0, 1, 2}, {0, 2, 3}}},
        {"with a notch", {{0, 0}, {2, 1}, {4, 0}, {2, 3}}, {0, 1, 2, 3}, {{1, 2, 3}, {0, 1, 3}}},
        {"with a point on a side", {{0, 0}, {2, 0}, {4, 0}, {0, 4}}, {0, 1, 2, 3}, {{0, 2, 3}}},
        {"a spike", {{0, 0}, {2, 0}, {4, 4}}, {0, 1, 0, 2}, {}},
    };
    // The notch at vertex 1 allows only the diagonal from 1 to 3. A point on a side adds no
    // triangle, and the spike goes from 0 to 1, back, and on to 2 and back, so it encloses
    // nothing.
    for (const Case& c : cases) {
        const auto screen = MakeVertices<QRTVisTriangle2DVertex>(c.places);
        std::vector<QRTMathPoint> places;
        // The same outline at one height, so polygons in space must give the same triangles as
        // those on the screen.
        for (const QRTMathPoint2D& place : c.places)
            places.emplace_back(place.x, place.y, 7);
        const auto space = MakeVertices<Point>(places);
        std::vector<const QRTVisTriangle2DVertex*> flat;
        std::vector<const Point*> solid;
        for (const int i : c.outline) {
            flat.push_back(screen[i].Get());
            solid.push_back(space[i].Get());
        }
        const int count = static_cast<int>(flat.size());
        QRTVisPolygon2D onScreen(flat.data(), count);
        QRTVisPlanarPolygon3D inSpace(solid.data(), count);
        ::list<QRTVisTriangle2D> triangles, again;
        ::list<QRTVisTriangle3D> triangles3D;
        EXPECT_EQ(onScreen.Triangulate(triangles), S_OK) << c.what;
        EXPECT_EQ(GetNumbers(triangles, screen), c.right) << c.what;
        EXPECT_EQ(inSpace.Triangulate(triangles3D), S_OK) << c.what;
        EXPECT_EQ(GetNumbers(triangles3D, space), c.right) << c.what;
        if (triangles.Size() > 0) {
            EXPECT_EQ(onScreen.Triangulate(again), S_OK);
            // The second call gives the very same objects, not equal ones.
            EXPECT_EQ(again[0], triangles[0]) << "it holds them";
        }
        onScreen.Reset();
        EXPECT_EQ(onScreen.Triangulate(again), E_FAIL) << "nothing is left";
    }
}

TEST(SectionPolygons, GrowByTrianglesThatTouchThem)
{
    const auto points = MakeVertices<Point>(
        std::vector<QRTMathPoint>{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {2, 1e-4, 0}, {9, 9, 0}, {9, 8, 0}});
    const auto make = [&](int a, int b, int c) {
        auto triangle = QRTMake<QRTVisTriangle3D>(points[a].Get(), points[b].Get(), points[c].Get());
        // The length is twice the area, as of a cross product: each half of the square has 4 * 4 /
        // 2 = 8.
        triangle->SetFullNormal({0, 0, 16});
        return triangle;
    };
    QRTVisMergingPolygon3D polygon;
    int merged = 0;
    ::list<QRTVisTriangle3D> triangles;
    // The first triangle starts the polygon and the third joins it along the side from 0 to 2. The
    // other two touch it at one corner only, which isn't enough.
    for (const auto& [triangle, right] :
         {std::pair{make(0, 1, 2), 1}, {make(2, 5, 6), 0}, {make(2, 3, 0), 1}, {make(5, 6, 1), 0}}) {
        polygon.AddTriangle(triangle.Get(), merged);
        EXPECT_EQ(merged, right);
    }
    EXPECT_EQ(polygon.GetVertices().size(), 4);
    EXPECT_EQ(polygon.Triangulate(triangles), S_OK);
    ASSERT_EQ(triangles.Size(), 2);
    EXPECT_EQ(triangles[1]->GetFullNormal(), QRTMathVector(0, 0, 16));

    // Rounding has moved a point off the line between two sections, on which it stands.
    const auto corner = QRTRef<QRTVisClippingGeom>::Take(
        QRTVisClippingTrihedron::Create({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
    // Notes for these three points that they lie on sections 0 and 1 of geometry 0. The vertices
    // were created without const, so the cast is allowed.
    for (const int i : {0, 1, 4})
        for (const int section : {0, 1})
            const_cast<Point&>(*points[i]).AddGeomAndSectionNum(0, section);
    for (const bool isKnown : {false, true}) {
        // isKnown serves as the length of the span: 0 or 1 geometry.
        QRTVisMergingPolygon3D knowing(std::span(&corner, isKnown));
        knowing.AddTriangle(make(0, 4, 2).Get(), merged);
        knowing.AddTriangle(make(4, 1, 2).Get(), merged);
        int changed = 0;
        knowing.Simplify(changed);
        // Point 4 is 0.0001 off the side from 0 to 1. Only a polygon that knows the geometry may
        // drop it.
        EXPECT_EQ(changed, isKnown);
    }

    // On the screen the outline never touches itself: five triangles round a hole make an open ring.
    std::vector<QRTMathPoint2D> ring;
    // Even numbers are on the inner circle and odd ones on the outer. Three steps of 2.1 are about
    // one full turn, so the strip of six triangles would close.
    for (int i = 0; i < 3; ++i)
        for (const double radius : {1.0, 3.0})
            ring.emplace_back(radius * std::cos(2.1 * i), radius * std::sin(2.1 * i));
    const auto pixels = MakeVertices<QRTVisTriangle2DVertex>(ring);
    QRTVisMergingPolygon2D open;
    for (int i = 0; i < 6; ++i) {
        const auto piece =
            QRTMake<QRTVisTriangle2D>(pixels[i].Get(), pixels[(i + 1) % 6].Get(), pixels[(i + 2) % 6].Get());
        open.AddTriangle(piece.Get(), merged);
        // Triangle 4 shares the side from 4 to 5, but its third corner, 0, is already on the
        // outline, which would then touch itself. Triangle 5 fails in the same way at corner 5.
        EXPECT_EQ(merged, i < 4) << i;
    }
}

TEST(SectionPolygons, ShareThePointsWhereAPlaneCutsThem)
{
    const auto points = MakeVertices<Point>(std::vector<QRTMathPoint>{{0, 0, -1}, {0, 0, 1}, {1, 0, 1}, {-1, 0, 1}});
    const QRTMathPlane plane;
    // Kept across the calls, so that the second polygon finds the point already made on the side
    // from 0 to 1 instead of making its own.
    std::vector<QRTVisPlanarPolygon3D::EdgeCut> cuts;
    const Point *first[2], *second[2];
    int crossing = 0;
    const Point* const one[] = {points[0].Get(), points[1].Get(), points[2].Get()};
    const Point* const other[] = {points[1].Get(), points[0].Get(), points[3].Get()};
    QRTVisPlanarPolygon3D right(one, 3), left(other, 3), chain(other, 3);
    // The numbers stand for the plane z = 0, and what is below it stays. Of the first polygon that
    // is vertex 0 and the middles of the two sides that lead up from it.
    right.ClipPolygonByPlane(plane, 0, 0, 1, 0, cuts, crossing, first);
    ASSERT_EQ(right.GetVertices().size(), 3);
    EXPECT_EQ(right.GetVertices()[1]->GetVertex(), QRTMathPoint(0, 0, 0));
    EXPECT_EQ(right.GetVertices()[2]->GetVertex(), QRTMathPoint(0.5, 0, 0));
    EXPECT_EQ(crossing, 1);
    left.ClipPolygonByPlane(plane, 0, 0, 1, 0, cuts, crossing, second);
    EXPECT_EQ(second[0], first[0]) << "on the side that both have";
    // An open line with its middle point below: that point and a cut on each side of it remain.
    chain.ClipPolylineByPlane(plane, 0, 0, 1, 0, cuts, crossing, second);
    EXPECT_EQ(chain.GetVertices().size(), 3);
    // z + 2 is at least 1 for all that is left, so nothing stays and nothing is crossed.
    chain.ClipPolylineByPlane(plane, 0, 0, 1, 2, cuts, crossing, second);
    EXPECT_EQ(chain.GetVertices().size(), 0);
    EXPECT_EQ(crossing, 0);
}

TEST(SectionPolygons, TrianglesOfTheScreenKnowTheirSections)
{
    const auto p = MakeVertices<QRTVisTriangle2DVertex>(
        std::vector<QRTMathPoint2D>{{0, 0}, {10, 0}, {0, 10}, {5, 0}, {11, 5}, {5, 5}, {6, 6}});
    const auto triangle = QRTMake<QRTVisTriangle2D>(p[0].Get(), p[1].Get(), p[2].Get()),
               needle = QRTMake<QRTVisTriangle2D>(p[0].Get(), p[3].Get(), p[1].Get());
    EXPECT_TRUE(triangle->IsValid());
    EXPECT_FALSE(needle->IsValid());
    EXPECT_FALSE(QRTMake<QRTVisTriangle2D>(p[0].Get(), p[1].Get(), nullptr)->IsValid());
    // Corners and points on a side count as inside: (5, 5) lies just on the long side, while (6,
    // 6) is beyond it.
    for (const auto& [i, right] : {std::pair{0, 1}, {3, 1}, {4, 0}, {5, 1}, {6, 0}}) {
        int inside = 9;
        EXPECT_EQ(triangle->IsVertexInside(p[i].Get(), inside), S_OK);
        EXPECT_EQ(inside, right) << i;
    }
    int count = 0, isFront = 0;
    needle->SetGeomAndSectionNum(1, 2, 0);
    triangle->SetGeomAndSectionNum(1, 2, 1);
    // The third number differs, 0 against 1, and isn't compared.
    EXPECT_TRUE(triangle->IsGeomAndSectionNumIdentical(needle.Get()));
    needle->SetGeomAndSectionNum(3, 4, 0);
    triangle->AddGeomAndSectionNum(needle.Get());
    // Adding its own list doubles it, from two pairs to the four counted below; it must not run on
    // while the list grows.
    triangle->AddGeomAndSectionNum(triangle.Get());
    // Only the first pair is taken over, so 1 follows 3 and nothing more.
    needle->AddFirstGeomAndSectionNum(triangle.Get());
    QRTRawCollint geometries, sections, fronts;
    needle->GetGeomAndSectionNum(geometries, sections, fronts);
    EXPECT_EQ(std::vector(geometries.begin(), geometries.end()), (std::vector{3, 1}));
    triangle->GetGeomAndSectionNumCount(count);
    EXPECT_EQ(count, 4);
    // Setting this also empties the list of sections.
    triangle->SetFrontClippingAtt(-1);
    triangle->GetFrontClippingAtt(isFront);
    triangle->GetGeomAndSectionNumCount(count);
    EXPECT_EQ(isFront, -1);
    EXPECT_EQ(count, 0);
}
