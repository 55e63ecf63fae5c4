/*
 * Passes the steps of a manipulation to a viewpoint editor and then to the base class, whose
 * answer is what each step returns. Preactivation activates the editor and its end deactivates it,
 * while the three steps of a drag have calls of their own. The editor gets the whole event on
 * activation, but later only the device input inside it.
 */
#include "navigation/QRTViewpointIndicator.h"

#include "input/QRTDeviceEvent.h"
#include "input/QRTViewerEvent.h"
#include "navigation/QRTViewpointEditor.h"

namespace {

/// What editors are told of a step: the input itself.
QRTDeviceEvent* GetInput(QRTNotification* event)
{
    // The cast below is static, so the class has to be checked first. A null event or one of
    // another class gives null, and the editor is then called with that null.
    if (!event || !event->IsAKindOf(QRTViewerEvent::MetaObject()))
        return nullptr;
    return static_cast<QRTViewerEvent*>(event)->GetDeviceEvent();
}

} // namespace

QRTViewpointIndicator::QRTViewpointIndicator(QRTCommand* father, const QRTString& name, QRTViewpoint& viewpoint,
                                             QRTViewpointEditor& editor)
    : QRTIndicator(father, name, &viewpoint), _editor(editor)
{}

MInfo QRTViewpointIndicator::Preactivate(QRTNotification* event, QRTManipulator* origin)
{
    _editor.Activate(event);
    return QRTIndicator::Preactivate(event, origin);
}

MInfo QRTViewpointIndicator::EndPreactivate(QRTNotification* event, QRTManipulator* origin)
{
    _editor.EndActivate(GetInput(event));
    return QRTIndicator::EndPreactivate(event, origin);
}

MInfo QRTViewpointIndicator::Activate(QRTNotification* event, QRTManipulator* origin)
{
    // The editor is told in Preactivate already, so this step goes to the base class alone.
    return QRTIndicator::Activate(event, origin);
}

MInfo QRTViewpointIndicator::EndActivate(QRTNotification* event, QRTManipulator* origin)
{
    return QRTIndicator::EndActivate(event, origin);
}

MInfo QRTViewpointIndicator::BeginManipulate(QRTNotification* event, QRTManipulator* origin)
{
    _editor.BeginManipulate(GetInput(event));
    return QRTIndicator::BeginManipulate(event, origin);
}

MInfo QRTViewpointIndicator::Manipulate(QRTNotification* event, QRTManipulator* origin)
{
    _editor.Manipulate(GetInput(event));
    return QRTIndicator::Manipulate(event, origin);
}

MInfo QRTViewpointIndicator::EndManipulate(QRTNotification* event, QRTManipulator* origin)
{
    _editor.EndManipulate(GetInput(event));
    return QRTIndicator::EndManipulate(event, origin);
}
