#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTUnicodeString.h"

/// What a viewpoint takes of a camera.
enum QRTCameraType : std::int32_t {
    QRTPerspectiveCamera, ///< the angle of view
    QRTParallelCamera,    ///< the zoom
    QRTViewpointCamera,   ///< the angle of view or the zoom, as its own projection needs
    QRT2DCamera
};

/// A view with a name, to which one can return. It belongs to no viewer and no scene.
class QRTVizCamera : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizCamera, QRTBaseUnknown)
public:
    virtual QRTUnicodeString& GetName() { return _name; }
    virtual void SetName(const QRTUnicodeString& name) { _name = name; }
    virtual QRTCameraType GetType() { return _type; }
    /// 1: the view also shows the whole scene when the camera is applied.
    virtual int GetReframe() const { return _reframes; }
    virtual void SetReframe(int on) { _reframes = on; }

protected:
    QRTVizCamera(QRTUnicodeString name, QRTCameraType type) : _type(type), _name(std::move(name)) {}

    QRTCameraType _type;

private:
    QRTUnicodeString _name;
    std::int32_t _reframes = 0;
};
