#pragma once

#include "viewers/QRTVizSelectionTrapManager.h"

/// The user draws a curve round what he wants to select, while he holds the button.
class QRTVizFreeHandSelectionTrap : public QRTVizSelectionTrapManager
{
    QRTDeclareClass(QRTVizFreeHandSelectionTrap, QRTVizSelectionTrapManager)
public:
    int GetTrapStyle() const override { return 3; }
    int Preactivate(QRTViewerEvent*) override { return 0; }
    int EndPreactivate(QRTViewerEvent*) override { return 0; }
    int BeginManipulate(QRTViewerEvent* event) override;
    int Manipulate(QRTViewerEvent* event) override;
    int EndManipulate(QRTViewerEvent* event) override;
    int Move(QRTViewerEvent*) override { return 0; }
    int MoveOver(QRTViewerEvent*) override { return 0; }
    int Edit(QRTViewerEvent*) override { return 0; }
    int EndEdit(QRTViewerEvent*) override { return 0; }

protected:
    void DrawOutline() override;
};
