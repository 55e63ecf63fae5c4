#pragma once

#include "picking/QRTPickPathList.h"
#include "viewers/QRTVueNotification.h"

/// What the user has selected with a trap. An empty path at the end of the list stands for the background.
class QRTMultiSelEvent : public QRTNotification
{
    QRTDeclareClass(QRTMultiSelEvent, QRTNotification)
public:
    QRTMultiSelEvent() = default;

    QRTPickPathList& GetContainedObject() { return _list; }

private:
    QRTPickPathList _list;
};

/// Tells of such a selection: it wraps the QRTMultiSelEvent.
class QRTMultiSel : public QRTVueNotification
{
    QRTDeclareClass(QRTMultiSel, QRTVueNotification)
public:
    using QRTVueNotification::QRTVueNotification;
};
