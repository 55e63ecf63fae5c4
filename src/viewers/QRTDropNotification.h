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

class QRTBeginPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTBeginPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

class QRTPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

class QRTEndPreDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTEndPreDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};

class QRTDrop : public QRTDropNotification
{
    QRTDeclareClass(QRTDrop, QRTVueNotification)
public:
    using QRTDropNotification::QRTDropNotification;
};
