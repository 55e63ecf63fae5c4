#pragma once

#include "viewers/QRTManipulatorNotification.h"

class QRTDlgContextualMenu;

/// Tells the father of a manipulator that the user asks for a contextual menu.
class QRTContext : public QRTManipulatorNotification
{
    QRTDeclareClass(QRTContext, QRTManipulatorNotification)
public:
    QRTContext(QRTNotification* wrapped, QRTDlgContextualMenu* menu) : QRTManipulatorNotification(wrapped), _menu(menu)
    {}

    QRTDlgContextualMenu* GetContextualMenu() const { return _menu; } ///< the menu to fill; may be null

private:
    QRTDlgContextualMenu* _menu;
};
