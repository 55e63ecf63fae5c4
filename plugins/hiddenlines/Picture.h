#pragma once

#include "Parallel.h"
#include "Shape.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPoint.h"

namespace HiddenLines {

/// A shape at one place in the scene.
struct Part
{
    /// What is in force at this place goes before what the curve says.
    QRTGraphicAttributeSet GetLook(const Curve& curve) const;

    const Shape* shape;
    const QRT4x4Matrix& position;
    QRTGraphicAttributeSet inForce{};
    bool hasColor = false, hasThickness = false, hasLineType = false; // of all its lines
    std::uint32_t firstGlass = None;                                  // the triangles from here on hide nothing
    std::uint64_t cutOrder = 0; // above 0: it is cut. Where such parts overlap the lowest one lies on top
};

struct LineOwner
{
    std::uint32_t part, curve;
    auto operator<=>(const LineOwner&) const = default;
};

/// A line that is seen, or hidden, from its first point to the last one. Points count from an origin in the scene.
struct Run
{
    std::vector<QRTMathPointf> points;
    std::uint32_t curve; // of the shape
    TessFlag status;
    bool isHidden;
    QRTMathPointf start;             // of its dashes
    std::vector<LineOwner> others{}; // whose lines run there too, and come before it. Only one in a better colour shows
};

struct PictureOptions
{
    bool isPerspective, withHidden;
    QRTMathPointf origin; // of the lines
    double focus;         // how far one looks
    double sizeOfDots;    // smaller parts become one
    double reachOfThinLines;
    const Deadline& deadline;
};

/// The lines of each part. The answer does not depend on the number of threads. Past the deadline there is none.
std::vector<std::vector<Run>> DrawPicture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera,
                                          const PictureOptions& options);

} // namespace HiddenLines
