#pragma once

#include "navigation/QRT2DViewpointEditor.h"

/// Centres the view on what lies under the cursor rather than on the cursor.
class QRT2DPickViewpointEditor : public QRT2DViewpointEditor
{
public:
    using QRT2DViewpointEditor::QRT2DViewpointEditor;

    void Center(QRTMouseEvent& event) override;
};
