#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "input/QRTDevice.h"

/// Lets the 3D mouse move a viewer's view and run functions on it. Of all viewers only the current one hears it, or, while
/// none is, the one that last had other input.
class QRTSpaceDevice : public QRTDevice
{
    QRTDeclareClass(QRTSpaceDevice, QRTDevice)
public:
    using QRTDevice::QRTDevice;
    QRTSpaceDevice(const QRTSpaceDevice&) = delete;
    QRTSpaceDevice& operator=(const QRTSpaceDevice&) = delete;
    ~QRTSpaceDevice() override;

    int InterpretDeviceEvent(QRTNotification* event, void*) override;
    void SetViewpointEditor(QRTViewpointEditor* editor) override; ///< the former one ends its move
    void OnCurrentViewerChange() override;
    void OnOtherInput(); ///< of mouse or keyboard, in its viewer

    /// Translation x y z, then quaternion x y z w, where w isn't negative.
    static void QRT4x4MatrixToQuaternion(const QRT4x4Matrix& matrix, double* seven);
    static void QRT4x4MatrixToQuaternion(const QRT4x4Matrix& matrix, QRTMathVectorf& translation, double* four);
    static int QuaternionToRotation(double* four, QRTMathVectorf& axis, double& angle); ///< 0: there is none

private:
    bool IsMeant() const;
    void StopMove();
    void Move(const QRT4x4Matrix& motion);

    bool _isMoving = false;
    std::uint64_t _lastMove = 0; // of a 2D view, in milliseconds
};
