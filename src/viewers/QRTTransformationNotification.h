#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTNotification.h"

/// A manipulator has moved something.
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
    void SetBasicNotification(QRTNotification* notification) { _basic = notification; } ///< what led to this one

    void SetRotation(const QRTMathLine& axis, const double& angle);
    int IsRotation(QRTMathLine& axis, double& angle) const; ///< 0: the angle turns nothing. Both are answered always

private:
    QRTMathTransformation _transformation;
    QRTNotification* _basic = nullptr;
    QRTMathLine _axis;
    double _angle = 0;
};
