#pragma once

// The names of the mathematics layer, declared without a definition: for headers that only mention them.
// Names that end in f hold floats and compute in float, all others hold doubles.

template <class T>
class QRTPoint2;
template <class T>
class QRTPoint3;
template <class T>
class QRTVector2;
template <class T>
class QRTVector3;
template <class T>
class QRTDirection2;
template <class T>
class QRTDirection3;

using QRTMathPoint = QRTPoint3<double>;
using QRTMathPointf = QRTPoint3<float>;
using QRTMathPoint2D = QRTPoint2<double>;
using QRTMathPoint2Df = QRTPoint2<float>;

using QRTMathVector = QRTVector3<double>;
using QRTMathVectorf = QRTVector3<float>;
using QRTMathVector2D = QRTVector2<double>;
using QRTMathVector2Df = QRTVector2<float>;

using QRTMathDirection = QRTDirection3<double>;
using QRTMathDirectionf = QRTDirection3<float>;
using QRTMathDirection2D = QRTDirection2<double>;
using QRTMathDirection2Df = QRTDirection2<float>;

class QRTMathLine;
class QRTMathLine2D;
class QRTMathPlane;
class QRTMathAxis;
class QRTMathAxis2D;
struct QRTMathBox;
class QRTMath2x2Matrix;
class QRTMath3x3Matrix;
class QRTMathTransformation;
class QRTMathTransformation2D;
class QRTMathInputError;
struct QRTTolerance;
