/*
 * Declares the editor that maps navigation modes to movement by mouse, keys and 3D mouse. SetMode
 * chooses the handlers for the gestures in advance, while SpaceMove looks at the mode anew on each
 * call. What outlives a call is mainly the mode, the rectangle being framed, and the examination
 * or drift that a 3D mouse has under way.
 */
#pragma once

#include "navigation/QRT3DViewpointEditor.h"

class QRTSpaceExamine;
class ZoomArea;

/// The 3D mouse moves views in the modes PanZoom, TurnAround, Walk and Fly; in the others it only runs functions.
enum class QRTBasic3DViewpointEditorMode : std::int32_t {
    // The order counts: Activate takes the modes up to Tilt as those with one drag to announce.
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
    // Lasts for one gesture; SetMode stores Fly in its place, and Walk for DirectWalk.
    DirectFly,
    DirectWalk
};

/// The editor of 3D viewers: a mode binds gestures to moves.
class QRTBasic3DViewpointEditor : public QRT3DViewpointEditor
{
    QRTDeclareClass(QRTBasic3DViewpointEditor, QRT3DViewpointEditor)
public:
    QRTBasic3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint, QRTBasic3DViewpointEditorMode mode);
    ~QRTBasic3DViewpointEditor() override;

    void Activate(QRTNotification* event) override;
    void BeginManipulate(QRTNotification* event) override;
    void EndManipulate(QRTNotification* event) override;
    void BreakOff() override;
    // Zeroes the parts of the rotation that the mode does not allow, in the caller's own vector.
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
    // Whatever a mode leaves out stays null, so a list with one entry binds a start handler alone.
    struct MouseHandlers
    {
        void (QRTBasic3DViewpointEditor::*start)(QRTMouseEvent&);
        void (QRTBasic3DViewpointEditor::*drive)(QRTMouseEvent&) = nullptr;
        void (QRTBasic3DViewpointEditor::*stop)(QRTMouseEvent&) = nullptr;
        void (QRTBasic3DViewpointEditor::*key)(QRTKeyboardEvent&) = nullptr;
    };

    void Bind(ActionPlace place, const MouseHandlers& handlers, int message, QRTVizCursor::QRTVizStyle cursor);
    void BindExamine();
    void BindFlight(int message);
    void BindDirectFlight(int message);
    void StartSpaceMove();
    void EndSpaceMove();
    void EndSpaceExamine();
    void EndSpaceFlight();
    void SpaceExamine(const QRTMathVectorf& translation, const QRTMathVectorf& rotation);
    void SpaceFly(const QRTMathVectorf& translation, const QRTMathVectorf& rotation);

    QRTBasic3DViewpointEditorMode _mode;
    // Set from StartZoomArea until StopZoomArea or BreakOff, and empty otherwise.
    std::unique_ptr<ZoomArea> _zoomArea;
    QRTRef<QRTSpaceExamine> _spaceExamine;
    // Guards StartSpaceMove and EndSpaceMove, so that a run of events starts and stops the
    // animation once.
    bool _isSpaceMoving = false;
    QRTMathVectorf _spaceDrift{1, 0, 0}; // what the 3D mouse last added to the glider's
    int _headTracking = 0, _handTracking = 0;
};
