#pragma once

#include "mathematics/QRTMathDirection.h"
#include "viewpoints/QRTVizCamera.h"

/// A view of a 3D scene with a name: where the eye stands, where it looks, and how wide it sees in both projections.
class QRTViz3DCamera : public QRTVizCamera
{
    QRTDeclareClass(QRTViz3DCamera, QRTVizCamera)
public:
    explicit QRTViz3DCamera(QRTUnicodeString name);
    QRTViz3DCamera(QRTUnicodeString name, QRTMathPoint origin, QRTMathDirection direction, QRTMathDirection zenith);

    virtual void SetType(QRTCameraType type); ///< from perspective to parallel and back it sees as much as before
    virtual QRTMathPoint GetOrigin() { return _origin; }
    virtual QRTMathDirection GetDirection() { return _direction; }
    virtual QRTMathDirection GetZenith() { return _zenith; }
    virtual QRTMathPoint GetTarget() { return _origin + _direction * _targetDistance; }
    virtual void SetOrigin(QRTMathPoint origin) { _origin = origin; } ///< moves the eye, and the target with it

    // The direction that you set stays as it is, and the other one is turned so that it is square to it
    virtual void SetDirection(QRTMathDirection direction);
    virtual void SetZenith(QRTMathDirection zenith);

    virtual void SetTarget(QRTMathPoint target); ///< the eye stays where it is
    virtual double GetViewAngle() { return _viewAngle; }
    virtual void SetViewAngle(double degrees) { _viewAngle = degrees; }
    virtual double GetZoom() { return _zoom; }
    virtual void SetZoom(double zoom) { _zoom = zoom; }

private:
    static QRTMathDirection VerifyDirection(const QRTMathDirection& kept, const QRTMathDirection& other);

    QRTMathPoint _origin;
    QRTMathDirection _direction, _zenith = QRTMathDirection::Stored(0, 0, 1);
    double _targetDistance = 4.2;
    double _viewAngle = 13.5; // in degrees
    double _zoom = 1;
};
