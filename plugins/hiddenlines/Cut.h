#pragma once

#include "Shape.h"

#include "clipping/QRTSectionTree.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPlane.h"

#include <memory>
#include <vector>

class QRTVisHLRClippingVolume;
template <class T>
class QRTVizPtrList;

namespace HiddenLines {

/// What several volumes leave, in the scene. Where they cut along the same plane no line shows between them: so all make one tree.
QRTSectionTree GetTree(const QRTVizPtrList<QRTVisHLRClippingVolume>& volumes);

/// Those of a face that closes a solid where a plane cuts it, holes among them.
struct CutContours
{
    QRTMathPlane plane; ///< in the scene. Its normal points into the solid
    std::vector<std::int32_t> sizes;
    std::vector<QRTMathVectorf> points; // of the shape
};

/// What the cut leaves of a shape. Closed bodies stay closed: they get a face where they are cut, and lines round it. So do solids
/// whose faces have gaps between them. `contours`: gets those of its cut faces, or null.
std::shared_ptr<const Shape> Cut(const std::shared_ptr<const Shape>& shape, const QRT4x4Matrix& position,
                                 const QRTSectionTree& cut, bool isSolid, std::vector<CutContours>* contours);

} // namespace HiddenLines
