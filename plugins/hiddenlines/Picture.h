#pragma once

#include "Shape.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPoint.h"

namespace HiddenLines {

/// A shape at one place in the scene.
struct Part
{
    const Shape* shape;
    QRT4x4Matrix position;
};

/// A line that is seen, or hidden, from its first point to the last one. Points stand in the scene.
struct Run
{
    std::vector<QRTMathPointf> points;
    std::uint32_t curve; // of the shape
    bool isHidden;
};

/// The lines of each part. The answer does not depend on the number of threads.
std::vector<std::vector<Run>> DrawPicture(std::span<const Part> parts, const QRT4x4Matrix& sceneToCamera,
                                          bool isPerspective, bool withHidden);

} // namespace HiddenLines
