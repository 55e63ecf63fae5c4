/*
 * Keeps one state for the whole process and tells it again on every set, even an unchanged one.
 */
#include "viewers/QRTVue.h"

#include "viewers/QRTInteractivityNotification.h"
#include "viewers/QRTNotificationDispatcher.h"

namespace {

QRTNotificationDispatcher* dispatcher = nullptr;
QRTVueInteractiveState interactiveState = QRTVueIdle;

} // namespace

QRTNotificationDispatcher* QRTVue::GetDispatcher()
{
    if (!dispatcher)
        dispatcher = new QRTNotificationDispatcher;
    return dispatcher;
}

QRTVueInteractiveState QRTVue::GetInteractiveState()
{
    return interactiveState;
}

void QRTVue::SetInteractiveState(QRTVueInteractiveState state)
{
    interactiveState = state;
    // Nobody has asked for the dispatcher yet, so nobody can have subscribed to it; the state is
    // kept all the same.
    if (!dispatcher)
        return;
    QRTInteractivityNotification notification(state);
    dispatcher->Dispatch(notification);
}
