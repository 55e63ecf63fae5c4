#pragma once

#include "viewers/QRTVueNotification.h"

/// Base of what a manipulator tells while something is dragged over its rep. It has the notification of the host's drag and drop.
class QRTDropNotification : public QRTVueNotification
{
public:
    QRTDropNotification(QRTNotification* wrapped, QRTNotification* drag) : QRTVueNotification(wrapped), _drag(drag) {}

    QRTNotification* GetBasicDragNotification() const { return _drag; }

private:
    QRTNotification* _drag; // the host's
};

/// Tells that something is dragged onto the rep of the manipulator.
class QRTBeginPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTBeginPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// Tells that what is dragged moves over the rep.
class QRTPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// Tells that what is dragged leaves the rep.
class QRTEndPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTEndPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// Tells that something is dropped on the rep.
class QRTDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};
