/*
 * Reads what was hit out of the wrapped notification, each time through one checked cast. Where
 * that is no viewer event, the path is null, the list isn't set up and a move to the next element
 * answers 0.
 */
#include "viewers/QRTVueNotification.h"

#include "input/QRTViewerEvent.h"

QRTViewerEvent* QRTVueNotification::GetViewerEvent() const
{
    return _wrapped && _wrapped->IsAKindOf(QRTViewerEvent::MetaObject()) ? static_cast<QRTViewerEvent*>(_wrapped)
                                                                         : nullptr;
}

QRTPickPath* QRTVueNotification::GetPickPath() const
{
    const QRTViewerEvent* const event = GetViewerEvent();
    return event ? event->GetPickPath() : nullptr;
}

void QRTVueNotification::InitElementList()
{
    if (QRTViewerEvent* const event = GetViewerEvent())
        event->InitPickPathList();
}

int QRTVueNotification::MoveToNextElement()
{
    QRTViewerEvent* const event = GetViewerEvent();
    return event ? event->MoveToNextPickPath() : 0;
}
