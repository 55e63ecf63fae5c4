#pragma once

#include "clipping/PolygonCuts.h"
#include "opengl/shaders/View.h"

#include <array>
#include <span>
#include <vector>

namespace QRTInternal {

View::Four Turn(const View::Four& plane); ///< its other side
bool AreSame(const View::Four& a, const View::Four& b);

HalfSpace GetBelow(const View::Four& plane);
/// The space in front of what the view shows, beside it and behind it, each with what is shown on its other side.
std::vector<HalfSpace> GetFrustum(const float projection[16]);

/// Planes round what shows in a part of the picture: all else lies on their positive sides.
std::array<View::Four, 4> GetBeside(const View& view, const PixelRectangle& part);

/// Where a plane of the cuts ends what they keep, as far as the view shows it: a convex polygon in the eye's frame.
struct CutFace
{
    Polygon corners;
    bool isGoneAbove; ///< what lies on the plane's positive side; else what lies on the other one
};

/// One of those planes, with all its faces.
struct CutFaces
{
    View::Four plane;
    std::vector<CutFace> faces;
    std::vector<CutFace> ofOthers; ///< which cuts round the one that is being closed close themselves

    bool Touch(const View::Four& other) const;        ///< some corner lies in it
    PixelRectangle FindPlace(const View& view) const; ///< in the picture
    /// The narrowest strip that holds them, between two planes: for places there the result, as a plane, measures -1 to 1.
    View::Four FindStrip() const;
};
std::vector<CutFaces> FindFaces(std::span<const CutPlane> planes, std::span<const CutNode> cuts,
                                const float projection[16]);

} // namespace QRTInternal
