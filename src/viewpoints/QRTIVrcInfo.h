#pragma once

#include "system/QRTBaseUnknown.h"

/// The application's component "QRTVrcInfo", which knows its virtual-reality system. There may be none.
class QRTIVrcInfo : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIVrcInfo, QRTBaseUnknown)
public:
    virtual unsigned char IsAvailable(int) = 0;           ///< asked with 0
    virtual HRESULT SetStereoMode(int mode) = 0;          ///< asked with 2, before a cluster draws in stereo
    virtual HRESULT GetEyeDistance(double* distance) = 0; ///< what it is now
};
