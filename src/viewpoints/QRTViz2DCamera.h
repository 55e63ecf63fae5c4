#pragma once

#include "mathematics/QRTMathPoint.h"
#include "viewpoints/QRTVizCamera.h"

/// A view of a 2D scene with a name.
class QRTViz2DCamera : public QRTVizCamera
{
    QRTDeclareClass(QRTViz2DCamera, QRTVizCamera)
public:
    explicit QRTViz2DCamera(QRTUnicodeString name) : QRTVizCamera(std::move(name), QRT2DCamera) {}
    QRTViz2DCamera(QRTUnicodeString name, const QRTMathPoint2D& origin, double scale)
        : QRTVizCamera(std::move(name), QRT2DCamera), _origin(origin), _scale(scale)
    {}

    virtual QRTMathPoint2D GetOrigin() { return _origin; }
    virtual void SetOrigin(const QRTMathPoint2D& origin) { _origin = origin; }
    virtual double GetScale() { return _scale; }
    virtual void SetScale(double scale) { _scale = scale; }

    /// The part of the scene's box that the view shows when the camera is applied with a reframe. 0, 1, 0, 1 is the whole box.
    virtual void Get2DBoundingBox(float& xMin, float& xMax, float& yMin, float& yMax);
    virtual void Set2DBoundingBox(float xMin, float xMax, float yMin, float yMax) { _box = {xMin, xMax, yMin, yMax}; }

private:
    struct Box
    {
        float xMin = 0, xMax = 1, yMin = 0, yMax = 1;
    };

    QRTMathPoint2D _origin;
    double _scale = 1;
    Box _box;
};

inline void QRTViz2DCamera::Get2DBoundingBox(float& xMin, float& xMax, float& yMin, float& yMax)
{
    xMin = _box.xMin;
    xMax = _box.xMax;
    yMin = _box.yMin;
    yMax = _box.yMax;
}
