#pragma once

#include "system/QRTBaseUnknown.h"
#include "system/QRTUnicodeString.h"

/// What of a camera counts when it is applied to a viewpoint.
enum QRTCameraType : std::int32_t {
    QRTPerspectiveCamera, ///< the view angle
    QRTParallelCamera,    ///< the zoom
    QRTViewpointCamera,   ///< either, as the viewpoint's projection wants it
    QRT2DCamera
};

/// A view with a name, which stands for itself: it knows no viewpoint, viewer or scene.
class QRTVizCamera : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizCamera, QRTBaseUnknown)
public:
    virtual QRTUnicodeString& GetName() { return _name; }
    virtual void SetName(const QRTUnicodeString& name) { _name = name; }
    virtual QRTCameraType GetType() { return _type; }
    virtual int GetReframe() const { return _reframes; } ///< 1: who applies it reframes the view on the scene
    virtual void SetReframe(int on) { _reframes = on; }

protected:
    QRTVizCamera(QRTUnicodeString name, QRTCameraType type) : _type(type), _name(std::move(name)) {}

    QRTCameraType _type;

private:
    QRTUnicodeString _name;
    std::int32_t _reframes = 0;
};
