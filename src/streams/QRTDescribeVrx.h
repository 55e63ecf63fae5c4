#pragma once

#include "system/QRTBaseUnknown.h"

/// What a scene file says about itself, and the values that writer and reader share while a file is open.
class QRTDescribeVrx : public QRTBaseUnknown
{
    QRTDeclareClass(QRTDescribeVrx, QRTBaseUnknown)
public:
    /// The format version (seven digits) that new streams start with.
    static int GetCurrentVersion();
    static void SetCurrentVersion(int version);
};
