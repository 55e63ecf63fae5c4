#pragma once

#include "viewers/QRTVueNotification.h"

class QRTDlgWindow;

/// Base of what manipulators tell their father, a class for each step.
class QRTManipulatorNotification : public QRTVueNotification
{
    QRTDeclareClass(QRTManipulatorNotification, QRTVueNotification)
public:
    using QRTVueNotification::QRTVueNotification;
};

#define QRT_MANIPULATOR_NOTIFICATION(Name, Base)                                                                       \
    class Name : public Base                                                                                           \
    {                                                                                                                  \
        QRTDeclareClass(Name, Base)                                                                                    \
    public:                                                                                                            \
        using Base::Base;                                                                                              \
    };
QRT_MANIPULATOR_NOTIFICATION(QRTPreactivate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTMove, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTMoveOver, QRTMove)
QRT_MANIPULATOR_NOTIFICATION(QRTEndPreactivate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTActivate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTDrillActivate, QRTActivate)
QRT_MANIPULATOR_NOTIFICATION(QRTEndActivate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTBeginManipulate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTManipulate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTEndManipulate, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTEndEdit, QRTManipulatorNotification)
QRT_MANIPULATOR_NOTIFICATION(QRTEndContext, QRTManipulatorNotification)
#undef QRT_MANIPULATOR_NOTIFICATION

/// A double click.
class QRTEdit : public QRTManipulatorNotification
{
    QRTDeclareClass(QRTEdit, QRTManipulatorNotification)
public:
    QRTEdit(QRTNotification* wrapped, QRTDlgWindow* window) : QRTManipulatorNotification(wrapped), _window(window) {}

    QRTDlgWindow* GetPopupFatherWindow() const { return _window; } ///< the dialog layer's; may be null

private:
    QRTDlgWindow* _window;
};
