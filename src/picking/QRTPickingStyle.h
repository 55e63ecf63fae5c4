#pragma once

#include <cstdint>

/// What a pick looks for in its window: the first five and the normal one what lies there, the others what does not.
enum QRTPickingStyle : std::int32_t {
    /// Lines, points and small parts in it, and surfaces under its middle; where there are none, also surfaces beside that.
    /// What one sees comes first, also through pictures on surfaces where they are clear, but for pictures that surfaces
    /// reflect. A click on what a mirror shows hits the mirror.
    QRTPickSimple,
    QRTPickInside,            ///< reps that lie in it as a whole, and of which nothing is cut away; of bags each leaf
    QRTPickNotOutside,        ///< reps of which some part lies in it; flat faces that fill it as a whole don't count
    QRTPickWithoutBackground, ///< of a viewer: simple, without the empty path at the end
    QRTPickInsidePolygon,     ///< reps that lie in a polygon as a whole, and in the window: it ends at the border
    QRTPickNormal,  ///< surfaces under the cursor, with their normals; most come again at a depth of 1. And lines in it
    QRTPickOutside, ///< reps of which no part lies in it
    QRTPickNotInside, ///< reps of which some part lies outside
    QRTPickFacesInTrap,
};

/// What counts first among hits that have a depth.
enum QRTPickPriority : std::int32_t { QRTPickByDepth, QRTPickByDimension };
