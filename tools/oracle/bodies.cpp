/*
 * Builds a fixed table of test solids from flat outlines given as numbers. Small helpers make
 * boxes, arcs and gears as lists of points. Extrude, Turn or Sweep then make triangles of these,
 * and Move puts the parts of a body in place. The table holds only names and functions, so
 * geometry is made anew whenever a caller runs an entry's make. Nothing is shared between entries
 * but these helpers.
 */
#include "bodies.h"

#include "solids.h"

#include <cmath>
#include <numbers>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

// The points start at the corner and run counterclockwise. A negative width, as the hinge uses,
// puts the box to the left of the corner and reverses that order.
Outline MakeBox(float width, float height, QRTMathPoint2Df corner = {})
{
    return {corner, {corner.x + width, corner.y}, {corner.x + width, corner.y + height}, {corner.x, corner.y + height}};
}

/// An arc of a circle, for outlines that are turned.
Outline MakeArc(QRTMathPoint2Df center, float radius, float from, float to, int steps = 24)
{
    Outline arc;
    // Both ends belong to the arc, so this gives steps + 1 points. Steps must be above zero, since
    // the angle is divided by it.
    for (int i = 0; i <= steps; ++i) {
        // Angles are in degrees. From -90 to 90 in 24 steps is 7.5 each, so i = 12 gives 0. Where
        // from is larger than to, the arc runs clockwise.
        const float angle = (from + (to - from) * static_cast<float>(i) / static_cast<float>(steps)) * Pi / 180;
        arc.push_back({center.x + radius * std::cos(angle), center.y + radius * std::sin(angle)});
    }
    return arc;
}

// Joins two pieces end to end and keeps every point, so the last of one and the first of the next
// become neighbours in the outline.
Outline operator+(Outline first, const Outline& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

Outline MakeGear(int teeth, float radius, float height)
{
    Outline gear;
    // Four points make a tooth: two outside, then two at the root. With 24 teeth that is 96
    // points, 3.75 degrees apart. The loop stops before the full turn, which would repeat the
    // first point.
    for (int i = 0; i < 4 * teeth; ++i) {
        const float angle = 2 * Pi * static_cast<float>(i) / static_cast<float>(4 * teeth);
        const float far = i % 4 < 2 ? radius + height : radius;
        gear.push_back({far * std::cos(angle), far * std::sin(angle)});
    }
    return gear;
}

// Works on its own copy, so one solid can be placed several times, as the rollers are.
Triangles Move(Triangles triangles, float x, float y, float z)
{
    for (QRTMathPointf& point : triangles)
        point += QRTMathVectorf(x, y, z);
    return triangles;
}

Triangles MakeHelix()
{
    std::vector<QRTMathPointf> path;
    // Four turns of 24 steps, rising by 1 at each step. Turns are thus 24 apart, which leaves
    // about 14 between wires that are 10 thick.
    for (int i = 0; i <= 4 * 24; ++i) {
        const float angle = 2 * Pi * static_cast<float>(i) / 24;
        path.push_back({30 * std::cos(angle), 30 * std::sin(angle), static_cast<float>(i)});
    }
    return Sweep(MakeCircle(5, {}, 16), path);
}

} // namespace

const std::vector<Body>& GetBodies()
{
    // Built at the first call and kept until the program ends, so the returned reference stays
    // valid. The lambdas must capture nothing, as make is a plain function pointer. Names also
    // select bodies on the command line and become part of picture names: after a renaming, kept
    // pictures are no longer found and all their pixels count as changed.
    static const std::vector<Body> bodies = {
        {"cube", [] { return Solids{Extrude(MakeBox(60, 60), 60)}; }},
        {"wedge",
         [] {
             return Solids{Extrude({{0, 0}, {100, 0}, {0, 20}}, 50)};
         }},
        {"plate with holes",
         [] {
             return Solids{Extrude(MakeBox(100, 70), 8,
                                   {MakeCircle(10, {25, 35}), MakeCircle(15, {65, 35}), MakeBox(6, 40, {88, 15})})};
         }},
        {"thin sheet",
         [] {
             return Solids{Extrude(MakeBox(100, 70), 0.5f, {MakeCircle(20, {50, 35})})};
         }},
        {"grille",
         [] {
             std::vector<Outline> holes;
             // The remainder gives the column and the whole division the row. Holes of 8 at a
             // pitch of 12 leave bars of 4; the last ends at 2 + 84 + 8 = 94, so the rim is 2 wide
             // on each side.
             for (int i = 0; i < 64; ++i)
                 holes.push_back(
                     MakeBox(8, 8, {2 + 12 * static_cast<float>(i % 8), 2 + 12 * static_cast<float>(i / 8)}));
             return Solids{Extrude(MakeBox(96, 96), 6, holes)};
         }},
        {"girder",
         [] {
             return Solids{Extrude({{0, 0},
                                    {40, 0},
                                    {40, 5},
                                    {22, 5},
                                    {22, 35},
                                    {40, 35},
                                    {40, 40},
                                    {0, 40},
                                    {0, 35},
                                    {18, 35},
                                    {18, 5},
                                    {0, 5}},
                                   100)};
         }},
        {"stairs",
         [] {
             return Solids{Extrude({{0, 0},
                                    {100, 0},
                                    {100, 50},
                                    {80, 50},
                                    {80, 40},
                                    {60, 40},
                                    {60, 30},
                                    {40, 30},
                                    {40, 20},
                                    {20, 20},
                                    {20, 10},
                                    {0, 10}},
                                   40)};
         }},
        {"gear", [] { return Solids{Extrude(MakeGear(24, 45, 7), 15, {MakeCircle(12)})}; }},
        {"cylinder",
         [] {
             return Solids{Turn({{0, 0}, {25, 0}, {25, 80}, {0, 80}})};
         }},
        {"cone",
         [] {
             return Solids{Turn({{0, 0}, {40, 0}, {0, 90}})};
         }},
        {"ball",
         [] {
             return Solids{Turn(MakeArc({0, 0}, 45, -90, 90))};
         }},
        {"ring",
         [] {
             return Solids{Turn(MakeCircle(12, {40, 0}, 24))};
         }},
        {"saddle",
         [] {
             // The arc runs clockwise through 180 degrees, so that the outline goes upwards. There
             // its radius is smallest, 75 - 55 = 20, against about 52 at both ends.
             return Solids{Turn(Outline{{0, -50}} + MakeArc({75, 0}, 55, 245, 115) + Outline{{0, 50}})};
         }},
        {"dome on a foot",
         [] {
             return Solids{Turn(Outline{{0, 0}, {45, 0}, {45, 10}} + MakeArc({0, 10}, 38, 0, 90))};
         }},
        {"stepped shaft",
         [] {
             return Solids{Turn(
                 {{0, 0}, {15, 0}, {15, 20}, {25, 20}, {25, 30}, {18, 35}, {18, 70}, {10, 70}, {10, 100}, {0, 100}})};
         }},
        {"cup",
         [] {
             // Up the outside and back down the inside, which leaves a wall and a floor 1 thick.
             return Solids{Turn({{0, 0}, {35, 0}, {40, 70}, {39, 70}, {34, 1}, {0, 1}})};
         }},
        {"pipe",
         [] {
             return Solids{Sweep(MakeCircle(6), {{0, 0, 0}, {0, 0, 60}, {70, 0, 60}, {70, 50, 60}})};
         }},
        {"open pipe",
         [] {
             return Solids{Sweep(MakeCircle(15), {{0, 0, 0}, {90, 0, 0}}, {MakeCircle(13)})};
         }},
        {"spring", [] { return Solids{MakeHelix()}; }},
        {"fence",
         [] {
             // All bars go into one list and so form a single solid, unlike the rings of the hose
             // below.
             Triangles bars;
             for (int i = 0; i < 20; ++i) {
                 const Triangles bar =
                     Move(Turn({{0, 0}, {0.8f, 0}, {0.8f, 60}, {0, 60}}, 12), 5 * static_cast<float>(i), 0, 0);
                 bars.insert(bars.end(), bar.begin(), bar.end());
             }
             return Solids{bars};
         }},
        {"boxes that touch",
         [] {
             // The second box shares the plane x = 50 with the first; the third lies on both, from
             // x = 30 to 70.
             return Solids{Extrude(MakeBox(50, 50), 30), Move(Extrude(MakeBox(50, 50), 30), 50, 0, 0),
                           Move(Extrude(MakeBox(40, 40), 20), 30, 5, 30)};
         }},
        {"rollers on a table",
         [] {
             const Triangles roller = Sweep(MakeCircle(10), {{0, 0, 0}, {0, 60, 0}});
             return Solids{Extrude(MakeBox(100, 60), -5), Move(roller, 20, 0, 10), Move(roller, 40, 0, 10),
                           Move(roller, 75, 0, 10)};
         }},
        {"bolt in a plate",
         [] {
             // The shaft has the radius of the hole, and the head begins at 12, where the plate
             // ends.
             return Solids{Extrude(MakeBox(80, 80, {-40, -40}), 12, {MakeCircle(10)}),
                           Turn({{0, -20}, {10, -20}, {10, 12}, {0, 12}}),
                           Move(Extrude(MakeCircle(18, {}, 6), 12), 0, 0, 12)};
         }},
        {"hose with rings",
         [] {
             Solids solids = {Sweep(MakeCircle(14), {{0, 0, 0}, {0, 90, 0}}, {MakeCircle(12)})};
             for (int i = 0; i < 3; ++i)
                 solids.push_back(
                     Sweep(MakeCircle(17),
                           {{0, 15 + 25.f * static_cast<float>(i), 0}, {0, 20 + 25.f * static_cast<float>(i), 0}},
                           {MakeCircle(14)}));
             return solids;
         }},
        {"threaded hole",
         [] {
             Outline half = {{45, 0}, {45, 30}};
             // Runs from 14 down to 0, because the outline comes from the top edge at 30: (10,
             // 30), (11, 29), (10, 28) and so on to (11, 1). The point added afterwards closes the
             // thread at 0.
             for (int i = 15; i-- > 0;)
                 half = half + Outline{{10, 2 * static_cast<float>(i) + 2}, {11, 2 * static_cast<float>(i) + 1}};
             return Solids{Turn(half + Outline{{10, 0}})};
         }},
        {"ball bearing",
         [] {
             // The rings leave a gap from 24 to 40, which balls of radius 8 centred at 32 just
             // fill.
             Solids solids = {Turn({{40, -8}, {48, -8}, {48, 8}, {40, 8}}),
                              Turn({{15, -8}, {24, -8}, {24, 8}, {15, 8}})};
             for (int i = 0; i < 10; ++i) {
                 const float angle = 2 * Pi * static_cast<float>(i) / 10;
                 solids.push_back(
                     Move(Turn(MakeArc({0, 0}, 8, -90, 90, 12), 24), 32 * std::cos(angle), 32 * std::sin(angle), 0));
             }
             return solids;
         }},
        {"hinge",
         [] {
             const Triangles leaf = Extrude(MakeBox(60, 3), 80), pin = Sweep(MakeCircle(5), {{0, 0, 0}, {0, 0, 80}});
             return Solids{leaf, pin, Move(Extrude(MakeBox(-60, 3), 80), 0, -3, 0)};
         }},
        {"cabinet",
         [] {
             // The doors lie against the front at y = 0 with 2 between them. The handle starts at
             // y = -1, on the face of the left door.
             return Solids{Extrude(MakeBox(60, 40), 90), Move(Extrude(MakeBox(28, 1), 80), 1, -1, 5),
                           Move(Extrude(MakeBox(28, 1), 80), 31, -1, 5),
                           Move(Sweep(MakeCircle(1), {{0, 0, 0}, {0, -4, 0}, {0, -4, 15}, {0, 0, 15}}), 26, -1, 40)};
         }},
        {"label on a box",
         [] {
             return Solids{Extrude(MakeBox(90, 60), 40), Move(Extrude(MakeBox(40, 20), 0.1f), 20, 20, 40)};
         }},
    };
    return bodies;
}
