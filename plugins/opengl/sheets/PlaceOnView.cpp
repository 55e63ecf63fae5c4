/*
 * Projects a sphere or a set of corners from the eye's frame to the picture and returns the pixels
 * that enclose it. A sphere is first replaced by the eight corners of a box, then both ways share
 * the same projection. Where projecting can't give a bound, the answer is the whole picture, so
 * the result may be too large.
 */
#include "opengl/sheets/PlaceOnView.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace QRTInternal {

PlaceOnView::PlaceOnView(const View& view, const Affine& toEye) : _view(view), _toEye(toEye), _whole(view.GetPlace())
{
    // A radius times this length is the box's half width along the axis: factors 0, 3 and 4 give
    // 5, so radius 2 reaches 10 to either side.
    for (int axis = 0; axis < 3; ++axis)
        _reach[axis] = std::hypot(toEye.columns[axis][0], toEye.columns[axis][1], toEye.columns[axis][2]);
}

PixelRectangle PlaceOnView::Find(const QRTMathPointf& center, float radius) const
{
    const std::array<float, 3> middle = _toEye(center.x, center.y, center.z);
    std::array<std::array<float, 3>, 8> corners; // of a box around it
    // Each bit of the number picks a side of one axis: corner 5, binary 101, is plus, minus, plus.
    for (int corner = 0; corner < 8; ++corner)
        for (int axis = 0; axis < 3; ++axis)
            corners[corner][axis] = middle[axis] + (corner >> axis & 1 ? radius : -radius) * _reach[axis];
    return Find(corners);
}

PixelRectangle PlaceOnView::Find(std::span<const std::array<float, 3>> corners) const
{
    if (corners.empty())
        return {};
    float low[2] = {std::numeric_limits<float>::max(), std::numeric_limits<float>::max()};
    float high[2] = {std::numeric_limits<float>::lowest(), std::numeric_limits<float>::lowest()};
    for (const std::array<float, 3>& point : corners) {
        float clip[4];
        for (int column = 0; column < 4; ++column)
            clip[column] = point[0] * _view.projection[column] + point[1] * _view.projection[4 + column] +
                           point[2] * _view.projection[8 + column] + _view.projection[12 + column];
        // Written as a negation so that a NaN ends here too.
        if (!(clip[3] > 0)) // beside or behind the eye
            return _whole;
        for (int axis = 0; axis < 2; ++axis) {
            const float pixel = (clip[axis] / clip[3] * 0.5f + 0.5f) * _view.size[axis];
            if (!std::isfinite(pixel))
                return _whole;
            low[axis] = std::min(low[axis], pixel);
            high[axis] = std::max(high[axis], pixel);
        }
    }
    int from[2], to[2];
    for (int axis = 0; axis < 2; ++axis) {
        // Rounding outwards keeps pixels that are touched in part: 10.2 to 12.7 becomes 10 to 13,
        // three pixels. Clamping first keeps the casts in range and gives what lies beside the
        // picture no width.
        from[axis] = static_cast<int>(std::floor(std::clamp(low[axis], 0.f, _view.size[axis])));
        to[axis] = static_cast<int>(std::ceil(std::clamp(high[axis], 0.f, _view.size[axis])));
    }
    return {_whole.x + from[0], _whole.y + from[1], to[0] - from[0], to[1] - from[1]};
}

} // namespace QRTInternal
