#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTNotification.h"

/// Tells how a manipulator has moved something in a drawing.
class QRTTransformation2DNotification : public QRTNotification
{
    QRTDeclareClass(QRTTransformation2DNotification, QRTNotification)
public:
    QRTTransformation2DNotification() = default;
    explicit QRTTransformation2DNotification(const QRTMathTransformation2D& transformation, unsigned long = 0)
        : _transformation(transformation)
    {}

    QRTMathTransformation2D GetTransformation() const { return _transformation; }
    virtual void SetTransformation(const QRTMathTransformation2D& transformation) { _transformation = transformation; }
    QRTNotification* GetBasicNotification() const { return _basic; }
    /// Sets the notification that led to this one.
    void SetBasicNotification(QRTNotification* notification) { _basic = notification; }

private:
    QRTMathTransformation2D _transformation;
    QRTNotification* _basic = nullptr;
};
