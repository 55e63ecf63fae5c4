#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTNotification.h"

/// Tells how a manipulator has moved something.
class QRTTransformationNotification : public QRTNotification
{
    QRTDeclareClass(QRTTransformationNotification, QRTNotification)
public:
    QRTTransformationNotification() = default;
    explicit QRTTransformationNotification(const QRTMathTransformation& transformation, unsigned long = 0)
        : _transformation(transformation)
    {}

    virtual const QRTMathTransformation& GetTransformation() const { return _transformation; }
    virtual void SetTransformation(const QRTMathTransformation& transformation) { _transformation = transformation; }
    QRTNotification* GetBasicNotification() const { return _basic; }
    /// Sets the notification that led to this one.
    void SetBasicNotification(QRTNotification* notification) { _basic = notification; }

    void SetRotation(const QRTMathLine& axis, const double& angle);
    /// 1: it turns something, about this axis and by this angle.
    int IsRotation(QRTMathLine& axis, double& angle) const;

private:
    QRTMathTransformation _transformation;
    QRTNotification* _basic = nullptr;
    QRTMathLine _axis;
    double _angle = 0;
};
