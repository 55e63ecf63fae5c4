/*
 * An indicate event that also carries a 2D transformation, copied in by the constructor or by
 * SetTransformation.
 */
#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "viewers/QRTIndicateEvent.h"

/// Tells how the 2D indicator has moved something.
class QRTTransformationIndicate : public QRTIndicateEvent
{
    QRTDeclareClass(QRTTransformationIndicate, QRTIndicateEvent)
public:
    QRTTransformationIndicate() = default;
    explicit QRTTransformationIndicate(const QRTMathTransformation2D& transformation, unsigned long = 0)
        : _transformation(transformation)
    {}

    // Refers to the event's own copy, so it ends with the event and shows later changes.
    const QRTMathTransformation2D& GetTransformation() const { return _transformation; }
    virtual void SetTransformation(const QRTMathTransformation2D& transformation) { _transformation = transformation; }

private:
    QRTMathTransformation2D _transformation;
};
