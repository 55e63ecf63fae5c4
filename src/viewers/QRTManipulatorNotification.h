#pragma once

#include "viewers/QRTVueNotification.h"

/// Base of what manipulators tell their listeners.
class QRTManipulatorNotification : public QRTVueNotification
{
    QRTDeclareClass(QRTManipulatorNotification, QRTVueNotification)
public:
    explicit QRTManipulatorNotification(QRTNotification* wrapped) : QRTVueNotification(wrapped) {}
};
