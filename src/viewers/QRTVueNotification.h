#pragma once

#include "system/QRTNotification.h"

class QRTPickPath;
class QRTViewerEvent;

/// What a viewer tells its listeners, around the notification of the step that led to it.
class QRTVueNotification : public QRTNotification
{
    QRTDeclareClass(QRTVueNotification, QRTNotification)
public:
    explicit QRTVueNotification(QRTNotification* wrapped) : _wrapped(wrapped) {}

    QRTNotification* GetDataNotification() const { return _wrapped; }
    void Accept() { _isAccepted = 1; }
    void Refuse() { _isAccepted = 0; }

    // Of the wrapped viewer event; else null, nothing, 0
    QRTPickPath* GetPickPath() const;
    void InitElementList();
    int MoveToNextElement();

private:
    QRTViewerEvent* GetViewerEvent() const;

    QRTNotification* _wrapped; // the sender's
    int _isAccepted = 1;
};
