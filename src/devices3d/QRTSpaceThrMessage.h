#pragma once

#include "devices3d/QRTTypeSpaceEvent_s.h"
#include "threads/QRTThrMessageQueue.h"

/// A copy of an event for another thread.
class QRTSpaceThrMessage : public QRTThrMessage
{
    QRTDeclareClass(QRTSpaceThrMessage, QRTThrMessage)
public:
    QRTTypeSpaceEvent_s event{};
};
QRTThrMessage* QRTThrMsgCreateQRTSpaceThrMessage(); ///< an empty one
