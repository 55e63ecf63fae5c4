#pragma once

#include "viewers/EditorLocks.h"
#include "viewers/QRTVizSelectionTrapManager.h"

/// The user draws a rectangle round what he wants to select, from where he presses the button to where he releases it.
class QRTVizRectangularSelectionTrap : public QRTVizSelectionTrapManager
{
    QRTDeclareClass(QRTVizRectangularSelectionTrap, QRTVizSelectionTrapManager)
public:
    int GetTrapStyle() const override { return 1; }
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

private:
    QRTInternal::EditorLocks _editors;
};
