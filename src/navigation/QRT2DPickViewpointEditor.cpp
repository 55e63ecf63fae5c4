#include "navigation/QRT2DPickViewpointEditor.h"

void QRT2DPickViewpointEditor::Center(QRTMouseEvent&) {}
