/*
 * Keeps the stream options in atomics shared by the whole process, so a value set through one
 * object is seen by all; each access is atomic by itself, but two of them are not one step.
 */
#include "streams/QRTDescribeVrx.h"

#include "streams/StreamVersions.h"

#include <atomic>

namespace {

std::atomic<int> currentVersion = QRTStreamVersion::Current, unmarshalsFully = 1;
std::atomic<QRTSettingVrx> currentSetting = QRTVrxUsual;
std::atomic<QRTColorMap*> colorMap = nullptr;
std::atomic<unsigned> showNoshowFlag = 0;

} // namespace

// QRTVrxShowAndNoShow is split into the flag 1 and the setting QRTVrxUsual. Other settings leave
// the flag as it was, so an earlier 1 lasts until SetShowNoshowFlag changes it.
QRTDescribeVrx::QRTDescribeVrx(QRTSettingVrx setting)
{
    if (setting == QRTVrxShowAndNoShow)
        showNoshowFlag = 1;
    currentSetting = setting == QRTVrxShowAndNoShow ? QRTVrxUsual : setting;
}

int QRTDescribeVrx::GetCurrentVersion()
{
    return currentVersion;
}

void QRTDescribeVrx::SetCurrentVersion(int version)
{
    currentVersion = version;
}

QRTSettingVrx QRTDescribeVrx::GetSetting()
{
    return currentSetting;
}

// Stores the value as given, without the constructor's split.
void QRTDescribeVrx::SetSetting(QRTSettingVrx setting)
{
    currentSetting = setting;
}

int QRTDescribeVrx::GetUnMarshalGMFull()
{
    return unmarshalsFully;
}

void QRTDescribeVrx::SetUnMarshalGMFull(int full)
{
    unmarshalsFully = full;
}

QRTColorMap* QRTDescribeVrx::GetColorMap()
{
    return colorMap;
}

void QRTDescribeVrx::SetColorMap(QRTColorMap* map)
{
    colorMap = map;
}

unsigned QRTDescribeVrx::GetShowNoshowFlag()
{
    return showNoshowFlag;
}

void QRTDescribeVrx::SetShowNoshowFlag(unsigned flag)
{
    showNoshowFlag = flag;
}
