#include "support/l_QRTSupport.h"

#include <atomic>

namespace {

std::atomic<unsigned> movingCount = 0; // one for each mark of each support

} // namespace

l_QRTSupport::~l_QRTSupport()
{
    Stop(_isManipulated);
    Stop(_isViewpointManipulated);
    if (_viewpointAnimations > 0)
        --movingCount;
}

void l_QRTSupport::Start(bool& mark)
{
    if (!mark)
        ++movingCount;
    mark = true;
}

void l_QRTSupport::Stop(bool& mark)
{
    if (mark)
        --movingCount;
    mark = false;
}

void l_QRTSupport::StartViewpointAnimation()
{
    if (_viewpointAnimations++ == 0)
        ++movingCount;
}

void l_QRTSupport::StopViewpointAnimation()
{
    if (_viewpointAnimations > 0 && --_viewpointAnimations == 0)
        --movingCount;
}

unsigned l_QRTSupport::IsDynamicMode()
{
    return movingCount;
}
