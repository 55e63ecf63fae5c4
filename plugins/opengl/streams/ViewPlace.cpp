/*
 * Works out the matrices that take points of a scene to the pixels of a view, from a viewpoint in
 * space or in a plane. See fills sceneToEye and projection; CutToShown and Move then change that
 * projection, so they come after it, in either order. Shrink touches the two rectangles alone.
 * Large offsets are subtracted before anything is scaled, which keeps far coordinates exact.
 */
#include "opengl/streams/ViewPlace.h"

#include "geometry/QRT4x4Matrix.h"
#include "opengl/gl/GL.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ViewCenter.h"

#include <algorithm>

namespace QRTInternal {

static WayToEye GetWayToEye(const QRT3DViewpoint& view)
{
    WayToEye way{Affine::FromRows(view.GetInverseMatrix().GetMatrix())};
    const QRTMathPointf center = GetViewCenter(view);
    if (center == QRTMathPointf())
        return way;
    // The difference is taken before it is narrowed to float. With a centre at x = 1000000 and the
    // eye at 999990, a column that starts with 1, 0, 0 gets 10 as its last entry instead of a huge
    // number.
    const QRTMathVector fromEye = QRTMathPoint(center) - view.GetExactOrigin();
    std::copy_n(center.Data(), 3, way.center.begin());
    for (auto& column : way.fromCenter.columns)
        column[3] = static_cast<float>(column[0] * fromEye.x + column[1] * fromEye.y + column[2] * fromEye.z);
    return way;
}

// The size of whole must be set by now, for the projection is made for it.
void ViewPlace::See(const QRT3DViewpoint& view, float pixelRatio)
{
    QRT4x4Matrix matrix;
    view.ComputeProjectionMatrix(static_cast<float>(whole.width), static_cast<float>(whole.height), pixelRatio, matrix);
    std::copy_n(matrix.GetMatrix(), 16, projection.begin());
    sceneToEye = GetWayToEye(view);
}

/// The eye is in the middle of what the view shows: where coordinates are large, the differences that count come first. They are taken
/// from there, as exactly as near the origin.
void ViewPlace::See(const QRT2DViewpoint& view, const PixelRectangle& part, float width, float height,
                    float pixelsPerMillimetre, float pixelRatio)
{
    const auto toModel = [&](float pixelX, float pixelY) {
        return view.GetExactPoint(pixelX, pixelY, width, height, pixelsPerMillimetre, pixelRatio);
    };
    const auto halfWidth = static_cast<float>(part.width) / 2, halfHeight = static_cast<float>(part.height) / 2;
    const float x = static_cast<float>(part.x) + halfWidth;
    const float y = height - (static_cast<float>(part.y) + halfHeight); // pixel rows count from the top
    const QRTMathPoint2D middle = toModel(x, y);
    // What float rounds off the middle is kept in rest and goes into the last row of the
    // projection.
    const QRTMathPoint2Df eye(middle);
    const QRTMathVector2Df right(toModel(x + halfWidth, y) - middle), up(toModel(x, y - halfHeight) - middle),
        rest(middle - QRTMathPoint2D(eye));
    sceneToEye.fromCenter.columns[0][3] = -eye.x;
    sceneToEye.fromCenter.columns[1][3] = -eye.y;
    projection = {};
    projection[15] = 1;
    // The projection is the inverse of the matrix of right and up, so that each of them ends at 1.
    // With right = (50, 0) and up = (0, 25) the area is 1250, and the scales are 25 / 1250 = 0.02
    // and 50 / 1250 = 0.04.
    const float area = right.x * up.y - right.y * up.x;
    // A part without width or height has no inverse: all points fall on its middle then.
    if (area == 0)
        return;
    projection[0] = up.y / area;
    projection[4] = -up.x / area;
    projection[1] = -right.y / area;
    projection[5] = right.x / area;
    for (std::size_t axis = 0; axis < 2; ++axis)
        projection[12 + axis] = -(projection[axis] * rest.x + projection[4 + axis] * rest.y);
}

/// Then the projection covers what is shown and a little around it: markers and texts may reach in from there.
void ViewPlace::CutToShown()
{
    constexpr int Around = 16, Step = 1024; // line types go on across the steps
    GLint most[2];
    glGetIntegerv(GL_MAX_VIEWPORT_DIMS, most);
    const auto cut = [&](std::size_t axis, int& start, int& size, int shownStart, int shownSize) {
        if (size <= most[axis])
            return;
        const int first = shownStart - start;
        // Of 20000 pixels with 5000 to 7000 shown, 4096 to 7016 are left.
        int from = std::max(first - Around, 0) / Step * Step, to = std::min(first + shownSize + Around, size);
        // If margin and step make it too large, exactly what is shown is taken.
        if (to - from > most[axis]) {
            from = first;
            to = first + shownSize;
        }
        const double length = std::max(to - from, 1), scale = size / length, middle = (size - 2.0 * from) / length - 1;
        for (std::size_t row = 0; row < projection.size(); row += 4)
            projection[row + axis] = static_cast<float>(projection[row + axis] * scale + projection[row + 3] * middle);
        start += from;
        size = static_cast<int>(length);
    };
    cut(0, whole.x, whole.width, shown.x, shown.width);
    cut(1, whole.y, whole.height, shown.y, shown.height);
}

// Clip space is two units wide, hence the 2; the factor w makes the shift the same at all
// distances. Calls add up in the projection, while shift keeps the last one.
void ViewPlace::Move(const std::array<float, 2>& pixels)
{
    shift = pixels;
    const float size[] = {static_cast<float>(whole.width), static_cast<float>(whole.height)};
    for (std::size_t row = 0; row < projection.size(); row += 4)
        for (std::size_t axis = 0; axis < 2; ++axis)
            projection[row + axis] += 2 * shift[axis] / size[axis] * projection[row + 3];
}

// Starts round down and ends round up, so nothing is lost at the rim: with pixels of 4, the places
// 10 to 20 become 2 to 5.
void ViewPlace::Shrink(int pixel)
{
    const auto up = [pixel](int place) { return (place + pixel - 1) / pixel; };
    for (PixelRectangle* const part : {&whole, &shown}) {
        const int x = part->x / pixel, y = part->y / pixel;
        *part = {x, y, up(part->x + part->width) - x, up(part->y + part->height) - y};
    }
}

} // namespace QRTInternal
