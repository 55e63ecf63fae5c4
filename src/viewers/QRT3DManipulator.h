#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTTransformationNotification.h"

#include <memory>

class QRT3DBagRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRTDeviceEvent;
class QRTPickPath;
class QRTViewerEvent;

/// Moves and turns a frame with the mouse. The point under the cursor follows the hand along a line, in a plane or on a
/// sphere; what that does to the frame is told step by step, and the application moves its part by it. The product of
/// the steps is the whole motion.
class QRT3DManipulator : public QRTManipulator
{
    QRTDeclareClass(QRT3DManipulator, QRTManipulator)
public:
    enum ManipulationStyle : std::int32_t {
        AlongDirection = 1, ///< moves along the translation direction
        InPlane,            ///< moves in the translation plane
        Drag,               ///< moves in the plane, and turns as a thing that is pulled over a table does
        AroundLine,         ///< turns about the rotation line
        AroundPoint,        ///< turns about the rotation point, as a ball does under the hand
        FacingPlane         ///< moves in the plane of the frame that the view looks at most squarely
    };

    QRT3DManipulator(QRTCommand* father, const QRTString& name, QRT3DRep* rep, ManipulationStyle main,
                     ManipulationStyle alternate); ///< the alternate one with a second button
    ~QRT3DManipulator() override;

    MInfo Preactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo MoveOver(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Move(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Context(QRTNotification* event, QRTManipulator* origin) override;
    /// The step, counted once more, from the notification that tells it. Its name is known by its address.
    void* SendCommandSpecificObject(const char* name, QRTNotification* notification) override;

    virtual void SetRotationPoint(const QRTMathPoint& point);
    virtual void SetTranslationDirection(const QRTMathDirection& direction);
    virtual void SetRotationLine(const QRTMathLine& line);
    virtual void SetTranslationPlane(const QRTMathPlane& plane);
    virtual QRTMathAxis GetPosition() const;
    virtual void SetPosition(const QRTMathAxis& position);

protected:
    virtual MInfo MouseManipulate(QRTDeviceEvent* event, ManipulationStyle style);
};
