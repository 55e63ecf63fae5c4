#include "viewers/QRT2DManipulator.h"

#include "foundation/QRT2DRep.h"

QRT2DManipulator::QRT2DManipulator(QRTCommand* father, const QRTString& name, QRT2DRep* rep, ManipulationStyle main,
                                   ManipulationStyle alternate)
    : QRTManipulator(father, name, rep, CreateMediator("QRT2DManipulatorMediator")),
      _mainStyle(main),
      _alternateStyle(alternate),
      _style(main)
{}

MInfo QRT2DManipulator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::BeginManipulate(event, origin);
}

MInfo QRT2DManipulator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Manipulate(event, origin);
}

MInfo QRT2DManipulator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndManipulate(event, origin);
}

void* QRT2DManipulator::SendCommandSpecificObject(const char* name, QRTNotification* notification)
{
    return QRTManipulator::SendCommandSpecificObject(name, notification);
}

void QRT2DManipulator::SetTranslationDirection(const QRTMathDirection2D& direction)
{
    _translationDirection = direction;
}

void QRT2DManipulator::SetRotationPoint(const QRTMathPoint2D& point)
{
    _rotationPoint = point;
}

QRTMathAxis2D QRT2DManipulator::GetPosition() const
{
    return _position;
}

void QRT2DManipulator::SetPosition(const QRTMathAxis2D& position)
{
    _rotationPoint = QRTMathTransformation2D(_position, position) * _rotationPoint;
    _position = position;
}

void QRT2DManipulator::SetStyle(ManipulationStyle main, ManipulationStyle alternate)
{
    _mainStyle = main;
    _alternateStyle = alternate;
}

QRTMathPoint2D QRT2DManipulator::GetIntersection(QRTDeviceEvent*) const
{
    return {};
}

MInfo QRT2DManipulator::MouseManipulate(QRTDeviceEvent*, ManipulationStyle)
{
    return 0;
}
