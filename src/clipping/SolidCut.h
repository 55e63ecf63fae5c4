#pragma once

#include "clipping/ContourMaker.h"
#include "clipping/PolygonCuts.h"
#include "primitives3d/SolidTurn.h"

#include <array>
#include <span>
#include <vector>

class QRT3DBoundingGP;
class QRTViz3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

class WallNormals;

/// Where a plane ends a solid. Its contours have the solid on their left, as seen from what went. Their points are told from the
/// origin, so that few digits are lost.
struct SolidCut
{
    QRTMathPoint origin;
    QRTMathVector outwards; ///< the plane's normal, towards what went
    Contours contours;
    /// Of contours: a wall of the solid lies in them, and ends it there by itself. Empty: none is.
    std::vector<bool> areWalls;
    bool isTouched = false; ///< … but nothing of it went: the plane cuts none

    bool Holds(const QRTMathPoint& inPlane) const; ///< whether it lies in the solid
};

/// A plane that may cut a solid. Heights are told from the solid's middle, so that few digits are lost.
struct SolidPlane
{
    SolidPlane() = default;
    /// The solid lies in a sphere round `middle`, but for the rounding of places.
    SolidPlane(const HalfSpace& kept, const QRTMathPoint& middle, double radius, double rounding = 0);

    float GetHeight(const float* vertex) const
    {
        return up * QRTMathVectorf(vertex[0] - origin.x, vertex[1] - origin.y, vertex[2] - origin.z) + offset;
    }

    QRTMathPointf origin;
    QRTMathVectorf up; ///< to what stays
    float offset = 0;
    float hair = 0; ///< within which a point lies in the plane
};

/// Cuts solids by planes, in the frame of each. Triangles are read where faces hold them, and each that passes through the plane
/// gives a line. What lies in the plane goes with the removed side, so a solid that only touches it has no cut there, and where one
/// ends in it all of its step is closed. One for each thread: it keeps nothing but memory.
class SolidCutter
{
public:
    /// See SolidPlane.
    void Begin(const HalfSpace& kept, const QRTMathPoint& middle, double radius, const SolidTurn& turn,
               double rounding = 0);
    void Add(std::span<const QRTLeafPiece> pieces); ///< their walls
    void Add(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer);
    void Add(const QRT3DBoundingGP& shape); ///< a cylinder or pipe
    void Add(std::span<const QRTMathVectorf> points, std::span<const std::array<std::uint32_t, 3>> triangles);
    void Finish(SolidCut& cut);

private:
    struct Facet // that passes through the plane, or nearly so, and turns to the left as seen from outside
    {
        QRTMathPointf corners[3];
        float heights[3];
    };

    template <class ForEachTriangle>
    void AddTriangles(ForEachTriangle forEachTriangle, const float* vertices, unsigned floatCount,
                      const WallNormals& normals);
    void MeasureVertices(const float* vertices, unsigned floatCount, unsigned cornerCount);
    void TakeTurn(const SolidTurn& turn);
    int Cut(float lift, Contours& contours);
    bool EndsAtWall(std::span<const QRTMathPointf> contour) const;

    SolidPlane _plane;
    float _reach = 0, _lowest = 0;
    QRTMathVector _outwards;
    bool _asksNormals = false, _isInwards = false; // else its triangles tell the outside
    const float* _vertices = nullptr;              // of which faces came last …
    std::size_t _cornersOfVertices = 0;            // … and how many of their corners
    std::vector<float> _heights;                   // of these vertices; empty: few of them were asked for
    std::vector<Facet> _facets;
    std::vector<std::array<QRTMathPointf, 3>> _walls; // that lie in the plane, and look to what went
    ContourMaker _maker;
    Contours _other;
};

} // namespace QRTInternal
