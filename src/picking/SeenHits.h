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
    bool doFacesHide;                                                    ///< what lies behind them
    std::function<void(float x, float y, QRTPickPathList& hits)> pickAt; ///< adds what lies on the line of sight there
};

/// Lines and small parts are hit beside the cursor too, and a face that hides them there may lie deeper under the cursor: that
/// of a thin sheet seen at a slant. So of sorted hits the best one that is seen moves to the front: first a line right under the
/// cursor, then what stands before the part there, then that part. Where it has no manipulator it lets the hand through: behind it
/// comes the best one that has. False: nothing is seen.
bool PutMeantFirst(QRTPickPathList& hits, const Click& click);

} // namespace QRTInternal
