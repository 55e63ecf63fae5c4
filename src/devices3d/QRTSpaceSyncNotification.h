#pragma once

#include "system/QRTNotification.h"

class QRTSpaceSyncNotification : public QRTNotification
{
    QRTDeclareClass(QRTSpaceSyncNotification, QRTNotification)
public:
    int button = 0; ///< that was assigned; 0: the list of functions
};
