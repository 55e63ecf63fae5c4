#pragma once

#include "system/QRTError.h"

/// Thrown where the input has no answer: a plane from three points on one line or from two parallel vectors, and an axis
/// whose image is flat or not finite. Nothing else here throws.
class QRTMathInputError : public QRTError
{
    QRTDeclareError(QRTMathInputError, QRTError)
};
