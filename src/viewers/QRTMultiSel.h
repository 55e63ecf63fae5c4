#pragma once

#include "picking/QRTPickPathList.h"
#include "viewers/QRTVueNotification.h"

/// The parts that the user has selected with a rectangle or another trap. An empty path at the end of the list stands for the
/// background.
class QRTMultiSelEvent : public QRTNotification
{
    QRTDeclareClass(QRTMultiSelEvent, QRTNotification)
public:
    QRTMultiSelEvent() = default;

    QRTPickPathList& GetContainedObject() { return _list; }

private:
    QRTPickPathList _list;
};

/// Tells the father of a viewer that the user has selected parts with a trap. GetDataNotification is the QRTMultiSelEvent.
class QRTMultiSel : public QRTVueNotification
{
    QRTDeclareClass(QRTMultiSel, QRTVueNotification)
public:
    using QRTVueNotification::QRTVueNotification;
};
