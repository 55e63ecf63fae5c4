// What a plane makes of a solid: its area tells whether all of it is there. Real bodies have cracks, holes, and parts in each other.

#include "clipping/SolidCut.h"
#include "foundation/QRTLeafContent.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>

namespace {

using QRTInternal::HalfSpace;
using QRTInternal::SolidCut;

/// Without normals: its triangles turn to the left as seen from outside.
class Mesh
{
public:
    // Corners are never shared: each triangle puts nine floats of its own into _points. An index
    // is the place of a corner's x in that array, not the number of the point, so the second
    // triangle gets 9, 12 and 15.
    void Add(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c)
    {
        for (const QRTMathPointf& p : {a, b, c}) {
            _triangles.push_back(static_cast<int>(_points.size()));
            _points.insert(_points.end(), {p.x, p.y, p.z});
        }
    }
    // Splits along the diagonal from a to c, so each side takes 18 floats and 6 indices; DropSide
    // counts on that.
    void AddSide(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c, const QRTMathPointf& d)
    {
        Add(a, b, c);
        Add(a, c, d);
    }
    // The order of the sides matters to DropSide: 0 and 1 are low and high z, 2 and 3 low and high
    // y, 4 and 5 low and high x.
    void AddBox(const QRTMathPointf& a, const QRTMathPointf& b, bool isCavity = false)
    {
        const auto add = [&](const auto& p, const auto& q, const auto& r, const auto& s) {
            // A cavity's sides run backwards, so that they face away from the material around it.
            // Its volume and its contours then count as negative.
            isCavity ? AddSide(s, r, q, p) : AddSide(p, q, r, s);
        };
        using P = QRTMathPointf;
        add(P(a.x, a.y, a.z), P(a.x, b.y, a.z), P(b.x, b.y, a.z), P(b.x, a.y, a.z));
        add(P(a.x, a.y, b.z), P(b.x, a.y, b.z), P(b.x, b.y, b.z), P(a.x, b.y, b.z));
        add(P(a.x, a.y, a.z), P(b.x, a.y, a.z), P(b.x, a.y, b.z), P(a.x, a.y, b.z));
        add(P(a.x, b.y, a.z), P(a.x, b.y, b.z), P(b.x, b.y, b.z), P(b.x, b.y, a.z));
        add(P(a.x, a.y, a.z), P(a.x, a.y, b.z), P(a.x, b.y, b.z), P(a.x, b.y, a.z));
        add(P(b.x, a.y, a.z), P(b.x, b.y, a.z), P(b.x, b.y, b.z), P(b.x, a.y, b.z));
    }
    // Indices simply go up by 3, so cutting the last six off leaves the right ones for the points
    // that remain. Later sides move down by one, so of several sides the highest has to go first.
    void DropSide(int side) ///< of a box that came first
    {
        const auto begin = _points.begin() + 18 * side;
        _points.erase(begin, begin + 18);
        _triangles.resize(_triangles.size() - 6);
    }
    // Has to be a shift or a rotation: a mirroring would turn all triangles inside out.
    void Move(const std::function<QRTMathPointf(const QRTMathPointf&)>& move)
    {
        for (std::size_t i = 0; i < _points.size(); i += 3) {
            const QRTMathPointf moved = move(QRTMathPointf(&_points[i]));
            std::copy_n(moved.Data(), 3, &_points[i]);
        }
    }
    // Sums the signed tetrahedra between the origin and each triangle. What lies outside the solid
    // cancels out only if the mesh is closed and its triangles face outwards.
    double GetVolume() const
    {
        double volume = 0;
        for (std::size_t i = 0; i < _points.size(); i += 9) {
            const auto get = [&](std::size_t corner) {
                return QRTMathVector(QRTMathVectorf(&_points[i + 3 * corner]));
            };
            volume += get(0) * (get(1) ^ get(2)) / 6;
        }
        return volume;
    }
    SolidCut Cut(const QRTMathPoint& point, QRTMathVector outwards) const
    {
        QRT3DFaceGP* const face =
            new QRT3DFaceGP(_points.data(), static_cast<int>(_points.size()), nullptr, 0, _triangles.data(),
                            static_cast<int>(_triangles.size()) / 3, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr,
                            0, QRTViz3DFaceVertexBuffer::CopyVertices);
        // Starts from the first corner, so the mesh must not be empty.
        QRTMathPoint low(QRTMathPointf(_points.data())), high = low;
        for (std::size_t i = 0; i < _points.size(); i += 3) {
            low = QRTMathPoint::GetMinimum(low, QRTMathPoint(QRTMathPointf(&_points[i])));
            high = QRTMathPoint::GetMaximum(high, QRTMathPoint(QRTMathPointf(&_points[i])));
        }
        const QRTLeafPiece piece{face, QRTDrawFace3D, 0, {}};
        SolidCut cut;
        QRTInternal::SolidCutter cutter;
        // The cutter gets a sphere around the bounding box: for the 4 by 3 by 2 box its centre is
        // (2, 1.5, 1) and its radius half the diagonal, about 2.69.
        cutter.Begin(HalfSpace::Behind(point, outwards), low + (high - low) / 2, (high - low).Length() / 2, {});
        cutter.Add(std::span(&piece, 1));
        cutter.Finish(cut);
        // Only after Finish, as the piece given to the cutter refers to the face.
        face->Release();
        return cut;
    }

private:
    std::vector<float> _points;
    std::vector<int> _triangles;
};

// Fans out each closed contour from its first point. The areas are signed along cut.outwards, so a
// hole, which turns the other way, is taken off; loose contours don't count.
double GetArea(const SolidCut& cut)
{
    double area = 0;
    if (cut.isTouched) // nothing of it went
        return area;
    cut.contours.closed.ForEach([&](std::span<const QRTMathPointf> contour) {
        for (std::size_t i = 2; i < contour.size(); ++i)
            area += (QRTMathVector(QRTMathVectorf(contour[i - 1] - contour[0])) ^
                     QRTMathVector(QRTMathVectorf(contour[i] - contour[0]))) *
                    cut.outwards / 2;
    });
    return area;
}

/// Each triangle has corners of its own, so far off.
Mesh MakeBall(float off, int sides = 24, int rings = 16)
{
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(7);
    std::uniform_real_distribution<float> between(-off, off);
    // Draws new offsets at each call, so corners that neighbours should share come apart by up to
    // twice off on each axis. The remainder makes the last side end at the angle where the first
    // begins.
    const auto get = [&](int side, int ring) {
        const float turn = 2 * std::numbers::pi_v<float> * static_cast<float>(side % sides) / static_cast<float>(sides),
                    height = std::numbers::pi_v<float> * static_cast<float>(ring) / static_cast<float>(rings);
        return QRTMathPointf(5 * std::sin(height) * std::cos(turn) + between(random),
                             5 * std::sin(height) * std::sin(turn) + between(random),
                             5 * std::cos(height) + between(random));
    };
    Mesh ball;
    // At the poles two corners of a side fall together, so without offsets one of its two
    // triangles has practically no area there.
    for (int side = 0; side < sides; ++side)
        for (int ring = 0; ring < rings; ++ring)
            ball.AddSide(get(side, ring), get(side, ring + 1), get(side + 1, ring + 1), get(side + 1, ring));
    return ball;
}

} // namespace

TEST(SolidCut, HasAllThatTheSolidFills)
{
    const QRTMathVector up(0, 0, 1);
    struct Case
    {
        const char* what;
        std::function<void(Mesh&)> make;
        QRTMathPoint point;
        QRTMathVector outwards;
        double area;
    } cases[] = {
        {"a box",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
         },
         {0, 0, 1},
         up,
         12},
        {"its other half",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
         },
         {0, 0, 1},
         -up,
         12},
        {"that lies in the plane",
         [](Mesh& m) {
             // The plane only meets the top and cuts nothing off, hence 0 and not 12.
             m.AddBox({0, 0, 0}, {4, 3, 2});
         },
         {0, 0, 2},
         up,
         0},
        {"with a cavity",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
             // The plane goes through the middle of the cavity: 12 - 1 = 11.
             m.AddBox({1, 1, 0.5f}, {2, 2, 1.5f}, true);
         },
         {0, 0, 1},
         up,
         11},
        {"a step at its shoulder, of two bodies",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
             // 12 for the shoulder, which lies in the plane itself, and 1 for the tower. Each body
             // counts for itself, even where they overlap.
             m.AddBox({1, 1, 0}, {2, 2, 4});
         },
         {0, 0, 2},
         up,
         13},
        {"far away",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
             // Floats near 65536 are 1/128 apart; the whole numbers used here stay exact.
             m.Move([](const QRTMathPointf& p) { return p + QRTMathVectorf(65536, 0, -32768); });
         },
         {65536, 0, -32767},
         up,
         12},
        {"without a window in one of its faces",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {20, 1, 10});
             // The two sides below leave a gap from x = 9 to 11, yet the full 20 by 1 is expected,
             // as if it were closed.
             m.DropSide(2);
             m.AddSide({0, 0, 0}, {9, 0, 0}, {9, 0, 10}, {0, 0, 10});
             m.AddSide({11, 0, 0}, {20, 0, 0}, {20, 0, 10}, {11, 0, 10});
         },
         {0, 0, 5},
         up,
         20},
        {"with other points on either side of an edge",
         [](Mesh& m) {
             m.AddBox({0, 0, 0}, {4, 3, 2});
             m.DropSide(1);
             m.AddSide({0, 0, 2}, {1.3f, 0.001f, 2.001f}, {1.3f, 2.999f, 2}, {0, 3, 2});
             m.AddSide({1.3f, 0.001f, 2.001f}, {4, 0, 2}, {4, 3, 2}, {1.3f, 2.999f, 2});
             // Turns the box about the x axis so that the plane runs right along the edge y = 0, z
             // = 2, as 0.6 * 2 = 1.2. From there it goes to y = 1.5, z = 0, a length of 2.5, and 4
             // * 2.5 = 10.
             m.Move([](const QRTMathPointf& p) {
                 return QRTMathPointf(p.x, p.y * 0.6f - p.z * 0.8f, p.y * 0.8f + p.z * 0.6f);
             });
         },
         {0, 0, 1.2},
         up,
         10},
    };
    for (const Case& c : cases) {
        Mesh mesh;
        c.make(mesh);
        EXPECT_NEAR(GetArea(mesh.Cut(c.point, c.outwards)), c.area, 1e-2) << c.what;
    }
    // About 77.65. The planes contain the axis through the poles, so a cut through the edges has
    // 32 corners and about 78.04; the tolerance of 1.5 covers such differences.
    constexpr double OfBall = 24 * 25 * 0.5 * 0.25881904510252; // a polygon with so many corners
    for (const float off : {0.f, 0.0003f})
        for (const double angle : {0., 0.1, 0.5, 1.}) // at first through its edges
            EXPECT_NEAR(GetArea(MakeBall(off).Cut({0, 0, 0}, {std::sin(angle), std::cos(angle), 0})), OfBall, 1.5)
                << off << " off, by a plane at " << angle;
}

TEST(SolidCut, GoesStraightFromCornerToCorner)
{
    constexpr int Count = 400;
    Mesh mesh;
    mesh.AddBox({0, 0, 0}, {4, 3, 2});
    // Side 3 goes first, since dropping 2 would move it down.
    for (const int side : {3, 2}) { // each as many strips
        mesh.DropSide(side);
        const auto y = static_cast<float>(side == 2 ? 0 : 3);
        for (int i = 0; i < Count; ++i) {
            const float from = 4.f * static_cast<float>(i) / Count, to = 4.f * static_cast<float>(i + 1) / Count;
            side == 2 ? mesh.AddSide({from, y, 0}, {to, y, 0}, {to, y, 2}, {from, y, 2})
                      : mesh.AddSide({from, y, 0}, {from, y, 2}, {to, y, 2}, {to, y, 0});
        }
    }
    const QRTMathVector askew(0.1, 0.2, 1);
    SolidCut cut = mesh.Cut({2, 1, 1}, askew);
    // The 400 strips on each long wall lie in one plane, so none of their joints may remain as a
    // corner.
    EXPECT_EQ(cut.contours.closed.points.size(), 4);
    // The plane stays between z = 0.4 and 1.4 inside the box, so it meets only the four walls.
    // Seen from above the cut is 4 by 3; its slope makes it larger by the length of askew, whose z
    // is 1.
    EXPECT_NEAR(GetArea(cut), 12 * askew.Length(), 1e-3);

    // A single wall encloses nothing: its cut is one open line with just its two ends.
    Mesh sheet;
    for (int i = 0; i < Count; ++i) {
        const float from = static_cast<float>(i) / Count, to = static_cast<float>(i + 1) / Count;
        sheet.AddSide({from, 0, 0}, {to, 0, 0}, {to, 0, 2}, {from, 0, 2});
    }
    cut = sheet.Cut({0, 0, 1}, askew);
    EXPECT_EQ(cut.contours.loose.points.size(), 2);
    EXPECT_TRUE(cut.contours.closed.points.empty());
}

TEST(SolidCut, TellsWhichPointsLieInTheSolid)
{
    Mesh mesh;
    mesh.AddBox({0, 0, 0}, {4, 3, 2});
    mesh.AddBox({1, 1, 0.5f}, {2, 2, 1.5f}, true);
    mesh.AddBox({3, 1, -1}, {6, 2, 3}); // overlaps it
    // In turn: in the box alone, in the cavity, where both bodies overlap, in the second body
    // alone, and twice outside of everything.
    const struct
    {
        double x, y;
        bool isHeld;
    } cases[] = {{0.5, 0.5, true}, {1.5, 1.5, false}, {3.5, 1.5, true},
                 {5, 1.5, true},   {5, 2.5, false},   {-1, 1, false}};
    // Looking from the other side must not change what is held.
    for (const double side : {1., -1.})
        for (const auto& [x, y, isHeld] : cases)
            EXPECT_EQ(mesh.Cut({0, 0, 1}, {0, 0, side}).Holds({x, y, 1}), isHeld) << x << ", " << y << " from " << side;
}

TEST(SolidCut, AddsUpToTheVolume)
{
    constexpr int Slices = 50;
    // Of unit length, so height is the true distance from the centre.
    const QRTMathVector outwards(0.48, 0.64, 0.6);
    for (const int sides : {24, 128}) { // large ones are looked at by boxes
        const Mesh ball = MakeBall(0, sides, sides / 2);
        double volume = 0;
        for (int i = 0; i < Slices; ++i) {
            // The middle of each slice, from -4.9 to 4.9, each 0.2 thick.
            const double height = -5 + 10 * (i + 0.5) / Slices;
            volume += GetArea(ball.Cut(QRTMathPoint() + outwards * height, outwards)) * 10 / Slices;
        }
        // Compared with the mesh's own volume and not the sphere's, so the coarseness of the ball
        // doesn't matter.
        EXPECT_NEAR(volume, ball.GetVolume(), 0.005 * volume) << sides;
    }
}
