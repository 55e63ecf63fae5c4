#include "streams/QRTDescribeVrx.h"

#include <atomic>

namespace {

std::atomic<int> currentVersion = 1101910;

}

int QRTDescribeVrx::GetCurrentVersion()
{
    return currentVersion;
}

void QRTDescribeVrx::SetCurrentVersion(int version)
{
    currentVersion = version;
}
