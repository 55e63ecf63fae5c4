#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathVector.h"

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace HiddenLines {

constexpr std::uint32_t None = 0x7FFFFFFF;

/// Lines that are shown alike and chained with each other. The first two stand in each shape.
struct Curve
{
    enum Known : std::uint32_t { Silhouette, FreeSides };

    QRTGraphicAttributeSet look;
    TessFlag status = QRTTessOrdinary;
};

/// What the engine knows of a rep, worked out once however often it stands in the scene.
struct Shape
{
    /// One piece of a line. Those of the silhouette are only seen where one triangle faces the eye and the other doesn't.
    struct Side
    {
        std::uint32_t from, to, curve;
        std::array<std::uint32_t, 2> triangles; // None: open there
        bool isTwisted = false;                 // they are turned against each other
    };
    using Triangle = std::array<std::uint32_t, 3>;

    std::vector<QRTMathVectorf> points; // all different
    QRTMathVectorf low, high;           // their box
    std::vector<Triangle> triangles;
    std::vector<float> sags; // how far the surface may lie from each triangle
    float largestSag = 0;
    std::vector<Side> sides;
    std::vector<Curve> curves;
    bool isClosed = false;    // nobody sees its triangles from behind …
    bool isInsideOut = false; // … which is where their normals point

    float GetSag(const Side& side) const;
    QRTMathVector GetNormal(std::uint32_t triangle) const; ///< twice as long as it is large
};

class ShapeBuilder
{
public:
    explicit ShapeBuilder(const QRTGraphicAttributeSet& look); ///< of its silhouette and of open borders
    explicit ShapeBuilder(std::vector<Curve> curves) { _shape.curves = std::move(curves); }

    std::uint32_t AddPoint(const QRTMathVectorf& point); ///< the number of this position
    const QRTMathVectorf& GetPoint(std::uint32_t number) const { return _shape.points[number]; }
    void AddTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
    std::uint32_t AddCurve(const QRTGraphicAttributeSet& look);
    void AddSegment(std::uint32_t from, std::uint32_t to, std::uint32_t curve); ///< that is always drawn
    void DrawSharpSides(std::uint32_t curve) { _ofSharpSides = curve; } ///< as edges; else they are only silhouettes
    Shape Finish();

private:
    struct Segment
    {
        std::uint32_t low, high, curve;
        bool isTurned;
    };
    struct Use // of a side by a triangle
    {
        std::uint32_t high, triangle : 31, isTurned : 1;
    };

    void Grow();
    std::uint32_t* FindPlace(const QRTMathVectorf& point);
    void AddSides(std::uint32_t low, std::span<const Use> uses, std::span<const Segment> segments);
    void MeasureSag(const Shape::Side& side);
    void Measure();

    Shape _shape;
    std::vector<std::uint32_t> _table; // of positions
    std::vector<Segment> _segments;
    std::uint32_t _ofSharpSides = Curve::Silhouette;
};

} // namespace HiddenLines
