#pragma once

#include "navigation/QRT3DViewpointEditor.h"

enum class QRTBasic3DViewpointEditorMode : std::int32_t {
    Rotate,
    AxisRotate,
    Zoom,
    ZoomArea,
    ViewpointDefinition,
    Pan,
    Tilt,
    NoNavigation,
    Examine,
    PanZoom,
    TurnAround,
    Walk,
    Fly,
    DirectFly,
    DirectWalk
};

/// The editor of 3D viewers: a mode binds gestures to moves.
class QRTBasic3DViewpointEditor : public QRT3DViewpointEditor
{
    QRTDeclareClass(QRTBasic3DViewpointEditor, QRT3DViewpointEditor)
public:
    QRTBasic3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint, QRTBasic3DViewpointEditorMode mode);

    void Activate(QRTNotification* event) override;
    void BeginManipulate(QRTNotification* event) override;
    void EndManipulate(QRTNotification* event) override;
    void SpaceMove(QRTMathVectorf& translation, QRTMathVectorf& rotation) override;

    virtual void SetMode(QRTBasic3DViewpointEditorMode mode);
    virtual QRTBasic3DViewpointEditorMode GetMode() const;
    virtual void Seek(QRTMouseEvent& event); ///< approaches what lies under the cursor
    virtual void StepBack(QRTMouseEvent& event);
    virtual void ToggleSpeed(QRTMouseEvent& event);
    virtual void DoNothing(QRTMouseEvent& event);
    virtual void StartThisTilt(QRTMouseEvent& event);
    virtual void StartAnimation(QRTMouseEvent& event);
    virtual void StartZoomArea(QRTMouseEvent& event);
    virtual void DriveZoomArea(QRTMouseEvent& event);
    virtual void StopZoomArea(QRTMouseEvent& event);
    virtual void StartDirectFly(QRTMouseEvent& event);
    virtual void StopDirectFly(QRTMouseEvent& event);

    void SetHeadTrackingMode(int mode);
    int GetHeadTrackingMode() const;
    void SetHandTrackingMode(int mode);
    int GetHandTrackingMode() const;

private:
    QRTBasic3DViewpointEditorMode _mode;
};
