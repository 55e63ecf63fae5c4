#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTWatched.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTTransformation2DNotification.h"

class QRT2DRep;
class QRTDeviceEvent;
class QRTMouseEvent;
class QRTViewerEvent;
class QRTViewpoint;

/// Lets the user move and turn a part of a drawing with the mouse, as QRT3DManipulator does in space. It tells each step to its
/// father.
class QRT2DManipulator : public QRTManipulator
{
    QRTDeclareClass(QRT2DManipulator, QRTManipulator)
public:
    enum ManipulationStyle : std::int32_t { AlongDirection = 1, Freely, AroundPoint };

    /// It works in the alternate style while the middle button is held too.
    QRT2DManipulator(QRTCommand* father, const QRTString& name, QRT2DRep* rep, ManipulationStyle main,
                     ManipulationStyle alternate);

    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;
    /// Gets the step out of the notification that tells it. The caller gets a reference. Pass the name that the class declares, not
    /// a copy of the text.
    void* SendCommandSpecificObject(const char* name, QRTNotification* notification) override;

    virtual void SetTranslationDirection(const QRTMathDirection2D& direction);
    virtual void SetRotationPoint(const QRTMathPoint2D& point);
    virtual QRTMathAxis2D GetPosition() const;
    virtual void SetPosition(const QRTMathAxis2D& position); ///< also moves the point about which it turns

    void SetStyle(ManipulationStyle main, ManipulationStyle alternate);

protected:
    QRTMathPoint2D GetIntersection(QRTDeviceEvent* event) const; ///< the point of the drawing under the cursor
    MInfo MouseManipulate(QRTDeviceEvent* event, ManipulationStyle style);

private:
    QRTMouseEvent* TakeMouseEvent(QRTViewerEvent& event);

    QRTWatched<QRTVizViewer> _eventViewer;
    QRTWatched<QRTViewpoint> _viewpoint; // of the picked part
    ManipulationStyle _mainStyle, _alternateStyle, _style;
    std::uint32_t _lastCombination = 0;
    QRTMathPoint2D _contact, _rotationPoint;
    QRTMathDirection2D _translationDirection;
    QRTMathAxis2D _position, _previousPosition;
    QRTTransformation2DNotification _step;
};
