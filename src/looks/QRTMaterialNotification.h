#pragma once

#include "system/QRTNotification.h"

#include <cstdint>

class QRTEventSubscriber;

enum QRTMaterialNotificationType : std::int32_t { QRTPropertiesChanged, QRTMappingChanged };

/// Tells that a material, its texture or its mapping has changed.
class QRTMaterialNotification : public QRTNotification
{
    QRTDeclareClass(QRTMaterialNotification, QRTNotification)
public:
    explicit QRTMaterialNotification(QRTMaterialNotificationType type) : _type(type) {}
    QRTMaterialNotificationType GetMaterialNotificationType() const { return _type; }

    /// Tells all who listen to the sender.
    static void Send(QRTEventSubscriber& sender, QRTMaterialNotificationType type);

private:
    const QRTMaterialNotificationType _type;
};
