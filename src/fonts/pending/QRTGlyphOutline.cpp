// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTGlyphOutline.h"

#include <algorithm>

void QRTGlyphOutline::ComputeBoundingBox(int box[4]) const
{
    std::fill_n(box, 4, 0);
    for (const Point& point : Points) {
        const bool isFirst = &point == &Points.front();
        box[0] = isFirst ? point.y : std::max<int>(box[0], point.y);
        box[1] = isFirst ? point.y : std::min<int>(box[1], point.y);
        box[2] = isFirst ? point.x : std::max<int>(box[2], point.x);
        box[3] = isFirst ? point.x : std::min<int>(box[3], point.x);
    }
}
