#pragma once

#include <cstdint>

/// What a pick looks for. Its window is a rectangle of the picture, such as the few pixels round the cursor.
enum QRTPickingStyle : std::int32_t {
    /// For clicks. Finds lines, points and small parts in the window, and surfaces under its middle. Where no surface lies there,
    /// it finds those beside it. The part that one sees comes first, also where one sees it through clear pixels of a picture on a
    /// surface. A click on a reflection finds the mirror.
    QRTPickSimple,
    QRTPickInside, ///< parts that lie in the window as a whole, and aren't cut by a section
    /// Parts that reach into the window. A flat face that fills all of the window doesn't count.
    QRTPickNotOutside,
    QRTPickWithoutBackground, ///< as QRTPickSimple, but viewers add no empty path at the end of the list
    QRTPickInsidePolygon,     ///< parts that lie in a polygon as a whole, and in the window
    /// Surfaces under the cursor with their normals, most of them a second time at a depth of 1, and lines in the window.
    QRTPickNormal,
    QRTPickOutside,     ///< parts that lie outside of the window as a whole
    QRTPickNotInside,   ///< parts that reach out of the window
    QRTPickFacesInTrap, ///< single faces of which a vertex lies in the window
};

/// Which hit comes first in the list: the nearest one, or points before lines and lines before surfaces.
enum QRTPickPriority : std::int32_t { QRTPickByDepth, QRTPickByDimension };
