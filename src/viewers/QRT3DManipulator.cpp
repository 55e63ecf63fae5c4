#include "viewers/QRT3DManipulator.h"

#include "foundation/QRTRep.h"
#include "reps3d/QRT3DRep.h"

QRT3DManipulator::QRT3DManipulator(QRTCommand* father, const QRTString& name, QRT3DRep* rep, ManipulationStyle main,
                                   ManipulationStyle alternate)
    : QRTManipulator(father, name, rep, CreateMediator("QRT3DManipulatorMediator"))
{
    (void)main;
    (void)alternate;
}

QRT3DManipulator::~QRT3DManipulator() = default;

MInfo QRT3DManipulator::Preactivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Preactivate(event, origin);
}

MInfo QRT3DManipulator::MoveOver(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::MoveOver(event, origin);
}

MInfo QRT3DManipulator::Move(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Move(event, origin);
}

MInfo QRT3DManipulator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndPreactivate(event, origin);
}

MInfo QRT3DManipulator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::BeginManipulate(event, origin);
}

MInfo QRT3DManipulator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Manipulate(event, origin);
}

MInfo QRT3DManipulator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndManipulate(event, origin);
}

MInfo QRT3DManipulator::Context(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Context(event, origin);
}

void* QRT3DManipulator::SendCommandSpecificObject(const char* name, QRTNotification* notification)
{
    return QRTManipulator::SendCommandSpecificObject(name, notification);
}

void QRT3DManipulator::SetRotationPoint(const QRTMathPoint&) {}
void QRT3DManipulator::SetTranslationDirection(const QRTMathDirection&) {}
void QRT3DManipulator::SetRotationLine(const QRTMathLine&) {}
void QRT3DManipulator::SetTranslationPlane(const QRTMathPlane&) {}

QRTMathAxis QRT3DManipulator::GetPosition() const
{
    return {};
}

void QRT3DManipulator::SetPosition(const QRTMathAxis&) {}

MInfo QRT3DManipulator::MouseManipulate(QRTDeviceEvent*, ManipulationStyle)
{
    return 0;
}
