#pragma once

#include "system/QRTNotification.h"

enum QRTVueInteractiveState : std::int32_t;

/// Tells that the user has begun or ended his work in the views.
class QRTInteractivityNotification : public QRTNotification
{
    QRTDeclareClass(QRTInteractivityNotification, QRTNotification)
public:
    explicit QRTInteractivityNotification(QRTVueInteractiveState state) : _state(state) {}

    QRTVueInteractiveState GetState() const { return _state; }

private:
    QRTVueInteractiveState _state;
};
