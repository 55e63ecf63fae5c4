#pragma once

#include "system/QRTNotification.h"

/// What a viewer tells its listeners, around the notification of the step that led to it.
class QRTVueNotification : public QRTNotification
{
    QRTDeclareClass(QRTVueNotification, QRTNotification)
public:
    explicit QRTVueNotification(QRTNotification* wrapped) : _wrapped(wrapped) {}

    QRTNotification* GetDataNotification() const { return _wrapped; }

private:
    QRTNotification* _wrapped; // the sender's
};
