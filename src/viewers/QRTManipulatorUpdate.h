/*
 * Carries, by plain pointers that it doesn't own, which manipulator and device took part in a step
 * and which step it was.
 */
#pragma once

#include <cstdint>

class QRTDevice;
class QRTManipulator;

// The order isn't that of a gesture: QRTUpdateBeginManipulate is 4 and QRTUpdateActivate 5, though
// activation comes first.
enum QRTManipulatorUpdateType : std::int32_t {
    QRTUpdatePreactivate,
    QRTUpdateMoveOver,
    QRTUpdateMove,
    QRTUpdateEndPreactivate,
    QRTUpdateBeginManipulate,
    QRTUpdateActivate,
    QRTUpdateContext
};

/// What a viewer tells after it has taken a manipulator through a step.
class QRTManipulatorUpdate
{
public:
    QRTManipulatorUpdate(QRTManipulator* manipulator, QRTDevice* device, QRTManipulatorUpdateType type)
        : _manipulator(manipulator), _device(device), _type(type)
    {}
    virtual ~QRTManipulatorUpdate() = default;

    QRTManipulator* GetManipulator() const { return _manipulator; }
    QRTDevice* GetDevice() const { return _device; }
    QRTManipulatorUpdateType GetType() const { return _type; }

private:
    QRTManipulator* _manipulator;
    QRTDevice* _device;
    QRTManipulatorUpdateType _type;
};
