#pragma once

#include "mathematics/QRTMathVector.h"

#include <vector>

class QRTSurfacicRep;

// Bodies: those of a modeller, those of a mesh, and simple ones to begin with. Take solids.h and solids.cpp into your program:
//
//     MakeBody(faces, edges, steel);                                                               // of a modeller
//     MakeBody(triangles, steel);                                                                  // of a mesh
//     MakeBody(Turn({{5, 0}, {30, 0}, {30, 8}, {5, 8}}), steel);                                   // a disc with a hole
//     MakeBody(Extrude({{0, 0}, {90, 0}, {90, 60}, {0, 60}}, 4, {MakeCircle(10, {45, 30})}), steel); // so is this plate
//     MakeBody(Sweep(MakeCircle(21), {{0, 0, 0}, {0, 0, 900}, {1500, 0, 900}}), steel);            // a handrail

struct Color
{
    int red, green, blue;
    int alpha = 255; ///< less: one sees through
};

/// The corners of a closed outline, in either direction. The last one may be the first one again.
using Outline = std::vector<QRTMathPoint2Df>;

/// Three points each, counter-clockwise as seen from outside. Several solids may stand in one list.
using Triangles = std::vector<QRTMathPointf>;

Outline MakeCircle(float radius, QRTMathPoint2Df center = {}, int steps = 48);

/// A flat polygon of any shape, counter-clockwise as seen from outside. Points of a hole come after a way there, and the same way
/// leads back.
Triangles Fill(const std::vector<QRTMathPointf>& polygon);

/// Turned round z: x is the radius, y the height.
Triangles Turn(Outline outline, int steps = 72);

/// From the plane of x and y up to this height, or down where it is below 0. Holes lie within the outline, and don't meet.
Triangles Extrude(const Outline& outline, float height, const std::vector<Outline>& holes = {});

/// Drawn along a path, with mitres at its corners. The outline is as one sees it who looks back from the path's end: its x points
/// to the left of the way, its y up, or along y where the path begins vertically. It stays upright where the path falls and turns
/// (steep ways apart): flat sides are a little twisted near such corners. A path in a plane that ends where it began makes a
/// closed frame.
Triangles Sweep(const Outline& outline, std::vector<QRTMathPointf> path, const std::vector<Outline>& holes = {});

/// A body with a face for each smooth surface, and with edges where triangles meet at more than `sharp` degrees.
QRTSurfacicRep* MakeBody(const Triangles& triangles, Color color, float sharp = 25);

/// A face as a modeller divides it into triangles.
struct Face
{
    std::vector<QRTMathPointf> points;
    std::vector<QRTMathVectorf> normals; ///< one for each point, out of the body; without any the triangles tell them
    std::vector<int> triangles;          ///< three places in `points` each, counter-clockwise as seen from outside
};

/// An edge as a modeller divides it: points of a face that it bounds.
using Edge = std::vector<QRTMathPointf>;

/// A modeller's body. Faces and edges keep their order, so the number that a click tells is that of the modeller's list.
QRTSurfacicRep* MakeBody(const std::vector<Face>& faces, const std::vector<Edge>& edges, Color color);
