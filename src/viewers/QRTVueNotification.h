#pragma once

#include "system/QRTNotification.h"

class QRTPickPath;
class QRTViewerEvent;

/// What a viewer or manipulator tells its father. GetDataNotification tells more about the step.
class QRTVueNotification : public QRTNotification
{
    QRTDeclareClass(QRTVueNotification, QRTNotification)
public:
    explicit QRTVueNotification(QRTNotification* wrapped) : _wrapped(wrapped) {}

    QRTNotification* GetDataNotification() const { return _wrapped; }
    void Accept() { _isAccepted = 1; }
    void Refuse() { _isAccepted = 0; }

    // What was hit. Where the step has no hit, the path is null
    QRTPickPath* GetPickPath() const;
    void InitElementList();
    int MoveToNextElement();

private:
    QRTViewerEvent* GetViewerEvent() const;

    QRTNotification* _wrapped; // the sender's
    int _isAccepted = 1;
};
