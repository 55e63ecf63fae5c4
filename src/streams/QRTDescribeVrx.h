#pragma once

#include "system/QRTBaseUnknown.h"

class QRTColorMap;

/// What a host asks a scene file to hold, as bits.
enum QRTSettingVrx : std::int32_t {
    QRTVrxUsual = 7,             ///< what is shown
    QRTVrxShowAndNoShow = 8,     ///< hidden reps too
    QRTVrxWithCustomReps = 0x10, ///< files have them anyway
    QRTVrxLineic = 0x20,         ///< lines, points and axes alone: no bodies
    QRTVrxShowFree = 0x40,       ///< also what is shown in both spaces
    QRTVrxWithKLV = 0x100,
    QRTVrxWithoutKLV = 0x200
};
/// How a scene file is opened, as bits.
enum QRTVizVRXAccessMode : std::int32_t {
    QRTVrxRead = 1,
    QRTVrxWrite = 2,
    QRTVrxDirect = 16,
    QRTVrxInMemory = 32,
};
enum QRTVizTargetVRX : std::int32_t {}; ///< a version of seven digits

/// What a scene file says about itself, and the values that writer and reader share while a file is open.
class QRTDescribeVrx : public QRTBaseUnknown
{
    QRTDeclareClass(QRTDescribeVrx, QRTBaseUnknown)
    friend class QRTDmuAccess; // the read version has no setter

public:
    explicit QRTDescribeVrx(QRTSettingVrx setting = QRTVrxUsual); ///< 8 counts as 7 with the show/no-show flag

    int GetReadVersionNumber() const { return _readVersion; }

    // These hold for the whole process
    static int GetCurrentVersion(); ///< the format version (seven digits) that new streams start with
    static void SetCurrentVersion(int version);
    static QRTSettingVrx GetSetting();
    static void SetSetting(QRTSettingVrx setting);
    static int GetUnMarshalGMFull();
    static void SetUnMarshalGMFull(int full);
    static QRTColorMap* GetColorMap(); ///< null: none
    static void SetColorMap(QRTColorMap* map);
    static unsigned GetShowNoshowFlag();
    static void SetShowNoshowFlag(unsigned flag);

private:
    int _readVersion = 0;
};
