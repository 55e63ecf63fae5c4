#pragma once

#include "viewers/QRTManipulatorNotification.h"

class QRTDlgContextualMenu;

/// Sent by a manipulator when the user asks for its contextual menu.
class QRTContext : public QRTManipulatorNotification
{
    QRTDeclareClass(QRTContext, QRTManipulatorNotification)
public:
    QRTContext(QRTNotification* wrapped, QRTDlgContextualMenu* menu) : QRTManipulatorNotification(wrapped), _menu(menu)
    {}

    QRTDlgContextualMenu* GetContextualMenu() const { return _menu; } ///< the dialog layer's; may be null

private:
    QRTDlgContextualMenu* _menu;
};
