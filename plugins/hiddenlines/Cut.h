#pragma once

#include "Shape.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPlane.h"

#include <array>
#include <vector>

class QRT3DBoundingSphere;
class QRTVisHLRClippingVolume;
struct QRTSectionTree;
template <class T>
class QRTVizPtrList;

namespace HiddenLines {

/// A plane in the scene; what lies in front of it stays.
struct CutPlane
{
    QRTMathPlane plane;
    bool isSeam = false; // what lies behind it stays too, in another room: nobody sees the cut
    /// Two points of each line along a seam in which the cut faces of both rooms meet.
    std::vector<std::array<QRTMathPoint, 2>> corners = {};
};

/// The cosine of what two cut faces turn where one sees them as one round face.
constexpr double SmoothTurn = 0.98;

/// Convex, between its planes.
using Room = std::vector<CutPlane>;

/// What several volumes leave: rooms side by side.
std::vector<Room> GetRooms(const QRTVizPtrList<QRTVisHLRClippingVolume>& volumes);
std::vector<Room> GetRooms(const QRTSectionTree& tree, const QRT3DBoundingSphere& cut); ///< round all that is cut

/// Those of a face that closes a solid where a plane cuts it, holes among them.
struct CutContours
{
    QRTMathPlane plane;
    std::vector<std::int32_t> sizes;
    std::vector<QRTMathVectorf> points; // of the shape
};

/// What of a shape lies in the room. Closed bodies stay closed: they get a face where they are cut, and lines round it. So do solids
/// whose faces have gaps between them. `contours`: gets those of its cut faces, or null.
Shape Cut(const Shape& shape, const QRT4x4Matrix& position, const Room& room, bool isSolid,
          std::vector<CutContours>* contours);

} // namespace HiddenLines
