#include "opengl/shaders/View.h"

namespace QRTInternal {

/// What stands near the centre needs none of its own. Other frames have it where this one maps to the centre of the next, or
/// nearly so: the rest is part of the way.
WayToEye GoFromCenter(const Affine& own, const WayToEye& next)
{
    constexpr double Near = 1.0 / 64; // of the centre's distance, squared
    double shift[3], distance = 0, fromOrigin = 0, scale = 0;
    for (int i = 0; i < 3; ++i) {
        shift[i] = double{own.columns[i][3]} - next.center[i];
        distance += shift[i] * shift[i];
        fromOrigin += double{next.center[i]} * next.center[i];
        scale += double{own.columns[i][0]} * own.columns[i][0];
    }
    WayToEye way;
    if (distance > Near * fromOrigin && scale > 0)
        for (int k = 0; k < 3; ++k) {
            double place = 0;
            for (int i = 0; i < 3; ++i)
                place -= own.columns[i][k] * shift[i];
            way.center[k] = static_cast<float>(place / scale);
        }
    Affine toNext = own;
    for (int i = 0; i < 3; ++i) {
        double rest = shift[i];
        for (int k = 0; k < 3; ++k)
            rest += double{own.columns[i][k]} * way.center[k];
        toNext.columns[i][3] = static_cast<float>(rest);
    }
    way.fromCenter = toNext * next.fromCenter;
    return way;
}

} // namespace QRTInternal
