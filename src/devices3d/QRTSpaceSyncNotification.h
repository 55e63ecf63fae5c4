#pragma once

#include "system/QRTNotification.h"

/// Tells that the functions of a 3D mouse have changed, so that dialogs which show them follow.
class QRTSpaceSyncNotification : public QRTNotification
{
    QRTDeclareClass(QRTSpaceSyncNotification, QRTNotification)
public:
    int button = 0; ///< that was assigned; 0: the list of functions
};
