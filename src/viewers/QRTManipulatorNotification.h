/*
 * Defines what the father command receives for the steps of a manipulator. The classes differ by
 * type alone, apart from QRTEdit, which also carries a window, and they take over the constructors
 * of their base, which wrap the event behind the step. Receivers tell them apart by class, so the
 * derivations count.
 */
#pragma once

#include "viewers/QRTVueNotification.h"

class QRTDlgWindow;

/// Base of what a manipulator tells its father. Each step of the hand has a class of its own, such as QRTActivate for a click.
class QRTManipulatorNotification : public QRTVueNotification
{
    QRTDeclareClass(QRTManipulatorNotification, QRTVueNotification)
public:
    using QRTVueNotification::QRTVueNotification;
};

// Declares a class with nothing but its type and the constructors of its base. It serves this list
// alone and is undefined after it.
#define QRT_MANIPULATOR_NOTIFICATION(Name, Base)                                                                       \
    class Name : public Base                                                                                           \
    {                                                                                                                  \
        QRTDeclareClass(Name, Base)                                                                                    \
    public:                                                                                                            \
        using Base::Base;                                                                                              \
    };
// Two classes derive from a sibling: a test for QRTMove also meets QRTMoveOver, and one for
// QRTActivate also meets QRTDrillActivate. Whoever treats them differently has to ask for the
// derived one first.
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

/// Tells of a double click.
class QRTEdit : public QRTManipulatorNotification
{
    QRTDeclareClass(QRTEdit, QRTManipulatorNotification)
public:
    QRTEdit(QRTNotification* wrapped, QRTDlgWindow* window) : QRTManipulatorNotification(wrapped), _window(window) {}

    /// The window in which a dialog should open; may be null.
    QRTDlgWindow* GetPopupFatherWindow() const { return _window; }

private:
    // Just kept and handed out, not ended here. QRTManipulator::Edit passes null.
    QRTDlgWindow* _window;
};
