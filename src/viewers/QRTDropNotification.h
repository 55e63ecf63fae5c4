#pragma once

#include "viewers/QRTVueNotification.h"

/// What the steps of a drop have in common: the notification of the host's drag and drop.
class QRTDropNotification : public QRTVueNotification
{
public:
    QRTDropNotification(QRTNotification* wrapped, QRTNotification* drag) : QRTVueNotification(wrapped), _drag(drag) {}

    QRTNotification* GetBasicDragNotification() const { return _drag; }

private:
    QRTNotification* _drag; // the host's
};

/// Something is dragged over the manipulator's rep …
class QRTBeginPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTBeginPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// … moves over it …
class QRTPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// … leaves it …
class QRTEndPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTEndPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

/// … or is let go there.
class QRTDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};
