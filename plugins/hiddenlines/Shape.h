#pragma once

#include "Box.h"

#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace HiddenLines {

constexpr std::uint32_t None = QRTInternal::EdgeTable::Missing;

/// Lines that are shown alike and chained with each other. The first two stand in each shape.
struct Curve
{
    enum Known : std::uint32_t { Silhouette, FreeSides };

    QRTGraphicAttributeSet look;
    TessFlag status = QRTTessOrdinary;
    bool isLine = false;      // which a part drew itself, in a colour of its own
    bool isCutBorder = false; // of a face that closes the part where it is cut
    bool isShown = true;
    bool hasEnds = false;
    std::array<QRTMathVectorf, 2> ends{}; // of an edge, also where it is cut
};

/// What the engine knows of a rep, worked out once however often it stands in the scene.
struct Shape
{
    /// One piece of a line. Those of the silhouette are only seen where one triangle faces the eye and the other doesn't.
    struct Side
    {
        std::uint32_t from, to;
        std::array<std::uint32_t, 2> triangles; // None: open there
        std::uint32_t curve : 31;
        std::uint32_t isTwisted : 1 = 0; // the triangles are turned against each other
    };
    using Triangle = std::array<std::uint32_t, 3>;
    /// How far the surface may lie from a triangle: on the side that its normal names, and on the other one.
    struct Sag
    {
        float GetLargest() const { return std::max(above, below); }
        float GetMiddle() const { return (above - below) / 2; }

        float above = 0, below = 0;
        bool isRolled = false; // see Facet
    };
    /// What the face of a triangle tells of it.
    struct Facet
    {
        bool isSkin : 1;           // it belongs to no solid
        bool isFlat : 1 = false;   // by its normals
        bool isRolled : 1 = false; // the same: as a sheet can be, to a cylinder or a cone
    };
    /// Triangles that lie together, with the sides that begin there. Where all of it is hidden nobody looks further.
    struct Cluster
    {
        Box box;
        std::uint32_t triangles, sides; // the first ones; the next cluster tells where they end
    };

    std::vector<QRTMathVectorf> points;  // all different
    Box box;                             // of them all
    std::vector<Triangle> triangles;     // the opaque ones first
    std::uint32_t firstGlass = 0;        // from this one on they hide nothing, unless the scene says otherwise
    std::vector<Facet> facets;           // of triangles
    std::vector<QRTMathVectorf> normals; // of length 1, or 0 where a triangle has no direction
    std::vector<Sag> sags;               // of triangles
    float largestSag = 0;
    std::vector<QRTMathVectorf> toAxis; // of points, where the surface is round. 0: elsewhere
    std::vector<std::uint8_t> borders;  // a bit for each side on which a cut or a label ends. Empty: there is neither
    std::vector<Side> sides;
    std::vector<Cluster> clusters; // the last one is empty
    static constexpr std::size_t ClustersInRoom = 64;
    std::vector<Box> rooms; // of so many clusters that follow each other
    std::vector<Curve> curves;
    bool isClosed = false;    // nobody sees its triangles from behind, if they are opaque …
    bool isInsideOut = false; // … which is where their normals point
    bool hasPicture = false;  // where it is open, too, it may be a label
    bool hasClearPixels = false;
    bool isConvex = false; // closed, and nothing of it hides a line between its fronts

    bool IsEmpty() const { return triangles.empty() && sides.empty(); }
    bool IsLabel() const { return hasPicture && !isClosed; }            ///< perhaps
    bool IsOpaqueLabel() const { return IsLabel() && !hasClearPixels; } ///< … and covers what it lies on
    float GetSag(const Side& side) const;
    /// Whether the surface lies on both sides of one of them.
    bool IsSaddle(const std::array<std::uint32_t, 2>& triangles) const
    {
        return std::ranges::any_of(triangles,
                                   [this](std::uint32_t t) { return sags[t].above > 0 && sags[t].below > 0; });
    }
    std::uint32_t GetApex(std::uint32_t triangle, const Side& side) const ///< the corner beside it
    {
        return GetApex(triangles[triangle], side.from, side.to);
    }
    static std::uint32_t GetApex(const Triangle& triangle, std::uint32_t from, std::uint32_t to)
    {
        return *std::ranges::find_if(triangle.begin(), triangle.end() - 1,
                                     [=](std::uint32_t corner) { return corner != from && corner != to; });
    }
    bool Touch(std::uint32_t triangle, std::uint32_t other) const ///< they share a point
    {
        return std::ranges::find_first_of(triangles[triangle], triangles[other]) != triangles[triangle].end();
    }
    /// Those that touch one of them, and they themselves.
    std::vector<std::uint32_t> GetTrianglesAround(const std::array<std::uint32_t, 2>& of) const;
    std::vector<std::uint32_t> GetTrianglesIn(const Box& box) const; ///< whose own boxes touch it
    /// Whether a point lies on the far side of the wall that a triangle belongs to. `around`: the triangles to look at.
    bool IsNearerToOtherSide(const QRTMathVector& point, std::uint32_t triangle,
                             std::span<const std::uint32_t> around) const;
};

class ShapeBuilder
{
public:
    ShapeBuilder() { SetLook({}); }
    explicit ShapeBuilder(std::vector<Curve> curves) { _shape.curves = std::move(curves); }
    void SetLook(const QRTGraphicAttributeSet& look); ///< of its silhouette and of open borders
    void ShowPicture(bool hasClearPixels)
    {
        _shape.hasPicture = true;
        _shape.hasClearPixels = hasClearPixels;
    }

    std::uint32_t AddPoint(const QRTMathVectorf& point); ///< the number of this position
    const QRTMathVectorf& GetPoint(std::uint32_t number) const { return _shape.points[number]; }
    void BeginFace(bool isGlass, bool isSkin = false) ///< the triangles that follow
    {
        _isGlass = isGlass;
        _isSkin = isSkin;
    }
    void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
    /// Those in the corners of the triangle that was added last.
    void SetNormals(const Shape::Triangle& triangle, const std::array<QRTMathVectorf, 3>& normals);
    std::uint32_t AddCurve(const QRTGraphicAttributeSet& look, bool isCutBorder = false);
    /// It is always drawn; a corner only where the surface turns there.
    void AddSegment(std::uint32_t from, std::uint32_t to, std::uint32_t curve, bool isCorner = false);
    void SetEnds(std::uint32_t curve, std::uint32_t first, std::uint32_t last); ///< points
    void DrawSharpSides(std::uint32_t curve) { _ofSharpSides = curve; } ///< as edges; else they are only silhouettes
    void HideOutline();                                                 ///< silhouette, open borders and sharp sides
    Shape Finish();

private:
    struct Segment
    {
        std::uint32_t low, high, curve;
        bool isTurned, isCorner;

        std::uint32_t GetFrom() const { return isTurned ? high : low; }
        std::uint32_t GetTo() const { return isTurned ? low : high; }
    };
    struct Bend // of the surface, in a side
    {
        Shape::Side side;
        float turn; // how far the normals part, next to the angle. 0: it is flat there
    };

    void AddTriangle(const Shape::Triangle& triangle, bool isGlass, Shape::Facet facet);
    bool IsRolled(const Shape::Triangle& triangle, const std::array<QRTMathVectorf, 3>& normals) const;
    QRTMathVector GetCross(const Shape::Triangle& triangle) const; ///< along the normal, twice as long as it is large
    void SortTriangles();
    void SortTriangles(std::size_t begin, std::size_t end);
    QRTInternal::EdgeTable GetEdges() const { return {_numbers.GetAll(), _shape.triangles}; }
    void Split(std::span<const QRTInternal::EdgeTable::Stop> stops);
    void Join(std::span<const std::uint32_t> joined);
    bool TurnAlike(const QRTInternal::EdgeTable& table);
    void FindNormals();
    void AddSides(const QRTInternal::EdgeTable& table);
    bool IsFlat(const QRTInternal::EdgeTable::Edge& edge) const;
    void MakeClusters();
    void AddFold(const Shape::Side& side);
    float GetLength(const Shape::Side& side) const;
    float GetRadius(const Bend& bend) const;
    void FindSags();
    void FindAxes();
    void ForgetAxesOfHoles();
    bool IsMitre(const Shape::Side& side) const;
    void ForgetKinks();
    void Measure();
    void FindBorders();
    bool IsConvex() const;

    Shape _shape;
    std::vector<float> _sizes; // of the cross products
    std::vector<Bend> _bends;
    std::vector<bool> _isAxisAhead;                   // of points: it lies where their normals lead
    std::vector<std::array<std::uint32_t, 2>> _kinks; // sides, once for each triangle that is flat up to there
    QRTInternal::PointNumbers _numbers;
    std::vector<Segment> _segments;
    std::uint32_t _ofSharpSides = Curve::Silhouette;
    bool _isGlass = false, _isSkin = false;
};

} // namespace HiddenLines
