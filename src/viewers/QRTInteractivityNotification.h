#pragma once

#include "system/QRTNotification.h"

enum QRTVueInteractiveState : std::int32_t;

/// The view service has changed its interactive state.
class QRTInteractivityNotification : public QRTNotification
{
    QRTDeclareClass(QRTInteractivityNotification, QRTNotification)
public:
    explicit QRTInteractivityNotification(QRTVueInteractiveState state) : _state(state) {}

    QRTVueInteractiveState GetState() const { return _state; }

private:
    QRTVueInteractiveState _state;
};
