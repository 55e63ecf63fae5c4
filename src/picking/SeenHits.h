#pragma once

#include <functional>

class QRTPickPathList;
class QRTSupport;

namespace QRTInternal {

/// What a click looked for in a window, and found.
struct Click
{
    const QRTSupport& window;
    float x, y;                                                          ///< the cursor
    bool isBesideCursor;                                                 ///< also the surfaces do not lie under it
    std::function<void(float x, float y, QRTPickPathList& hits)> pickAt; ///< adds what lies on the line of sight there
};

/// Lines and small parts are hit beside the cursor too, and a face that hides them there may lie deeper under the cursor: that
/// of a thin sheet seen at a slant. So of sorted hits the best one that is seen moves to the front: first a line right under the
/// cursor, then what stands before the part there, then that part. False: nothing is seen.
bool PutSeenFirst(QRTPickPathList& hits, const Click& click);

/// Where edges of several parts lie in one place, the first hit becomes that whose line is drawn there.
void PutShownLineFirst(QRTPickPathList& hits, const Click& click);

/// Parts without a manipulator let the hand through. Behind such a first hit comes the one that would be first without them.
void PutHeldNext(QRTPickPathList& hits, const Click& click);

} // namespace QRTInternal
