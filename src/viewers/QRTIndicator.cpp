#include "viewers/QRTIndicator.h"

#include "viewers/QRTIndicateEvent.h"
#include "viewers/QRTVizSelectionTrapManager.h"
#include "viewpoints/QRTViewpoint.h"

QRTIndicator::QRTIndicator(QRTCommand* father, const QRTString& name, QRTViewpoint* viewpoint,
                           QRTVizBaseManipulatorMediator* mediator)
    : QRTManipulator(father, name, nullptr, mediator ? mediator : CreateMediator("QRTIndicatorMediator")),
      _viewpoint(viewpoint),
      _indicateEvent(new QRTIndicateEvent)
{
    _preactivationCursor = QRTVizCursor::Arrow;
    if (_viewpoint)
        _viewpoint->AddRef();
}

QRTIndicator::~QRTIndicator()
{
    _indicateEvent->Release();
    if (_viewpoint)
        _viewpoint->Release();
}

MInfo QRTIndicator::Preactivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Preactivate(event, origin);
}

MInfo QRTIndicator::MoveOver(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::MoveOver(event, origin);
}

MInfo QRTIndicator::Move(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Move(event, origin);
}

MInfo QRTIndicator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndPreactivate(event, origin);
}

MInfo QRTIndicator::Activate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Activate(event, origin);
}

MInfo QRTIndicator::EndActivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndActivate(event, origin);
}

MInfo QRTIndicator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::BeginManipulate(event, origin);
}

MInfo QRTIndicator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Manipulate(event, origin);
}

MInfo QRTIndicator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndManipulate(event, origin);
}

MInfo QRTIndicator::Edit(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Edit(event, origin);
}

MInfo QRTIndicator::EndEdit(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndEdit(event, origin);
}

MInfo QRTIndicator::Context(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::Context(event, origin);
}

MInfo QRTIndicator::EndContext(QRTNotification* event, QRTManipulator* origin)
{
    return QRTManipulator::EndContext(event, origin);
}

void QRTIndicator::UpdateIndicateEvent(const QRTViewerEvent& event)
{
    *_indicateEvent = QRTIndicateEvent({}, {}, _viewpoint, &event);
}

QRTIndicateEvent* QRTIndicator::GetIndicateEvent(const QRTViewerEvent& event)
{
    UpdateIndicateEvent(event);
    return _indicateEvent;
}

void QRTIndicator::SetMultiSelBehavior(int) {}

void QRTIndicator::SetTrapStyle(unsigned) {}

unsigned QRTIndicator::GetTrapStyle() const
{
    return _trap ? _trap->GetTrapStyle() : 0;
}

void QRTIndicator::EndOfTrapDefinitionCB(const char*, void*, QRTNotification*, void*, int) {}
