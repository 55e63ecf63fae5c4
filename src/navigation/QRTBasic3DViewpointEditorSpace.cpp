/*
 * Turns the deflection of a 3D mouse into camera movement. SpaceMove gets both vectors, ends
 * whatever no longer fits the mode, the locks or the deflection, and hands the rest to
 * SpaceExamine or SpaceFly. These create their helper when there is none and feed it with the
 * events that follow. StartSpaceMove and EndSpaceMove bracket the whole movement and keep the
 * animation and the timer in step with it.
 */
#include "mathematics/QRTTolerance.h"
#include "navigation/QRTBasic3DViewpointEditor.h"
#include "navigation/QRTFlyGlider.h"
#include "navigation/QRTSpaceExamine.h"
#include "navigation/ZoomArea.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

// What a 3D mouse does: it examines the model, or flies and walks through it, for as long as it is deflected.

using Mode = QRTBasic3DViewpointEditorMode;

void QRTBasic3DViewpointEditor::SpaceMove(QRTMathVectorf& translation, QRTMathVectorf& rotation)
{
    const bool isLocked = GetTransformationsEventsLocks() & (LockZoom | LockRotation | LockTranslation);
    // A lock does not return here during a movement, which still has to be ended below.
    if (isLocked && !_isSpaceMoving)
        return;
    const QRTTolerance& tolerance = QRTGetDefaultTolerance();
    const bool flies = _mode == Mode::Walk || _mode == Mode::Fly;
    const bool examines = _mode == Mode::PanZoom || _mode == Mode::TurnAround;
    // Deflections up to ten times the tolerance count as rest; one vector above it is enough to
    // move.
    const bool isDeflected = translation.Length() > 10 * tolerance.length || rotation.Length() > 10 * tolerance.angle;
    const bool isMoving = isDeflected && !isLocked; // what was under way when the lock came ends
    if (!isMoving || !flies)
        EndSpaceFlight();
    if (!isMoving || !examines)
        EndSpaceExamine();
    if (!isMoving)
        return EndSpaceMove();

    StartSpaceMove();
    if (_mode == Mode::PanZoom)
        rotation = {};
    // Walking turns about y alone, so SpaceFly gets nothing to pull or bank with.
    if (_mode == Mode::Walk)
        rotation.x = rotation.z = 0;
    if (examines)
        SpaceExamine(translation, rotation);
    else if (flies)
        SpaceFly(translation, rotation);
}

void QRTBasic3DViewpointEditor::StartSpaceMove()
{
    if (_isSpaceMoving)
        return;
    _isSpaceMoving = true;
    _viewpoint3D->StartAnimation(this);
    if (!_vizViewer || !QRTGetMinimumSpaceFPSMode())
        return;
    QRTSetSpaceNavigationInProgress(1);
    if (QRTSupport* const support = _vizViewer->GetSupport())
        support->UseTimer(1);
}

void QRTBasic3DViewpointEditor::EndSpaceMove()
{
    if (!_isSpaceMoving)
        return;
    if (_vizViewer && QRTGetMinimumSpaceFPSMode()) {
        if (QRTSupport* const support = _vizViewer->GetSupport())
            support->UseTimer(0);
        QRTSetSpaceNavigationInProgress(0);
    }
    _viewpoint3D->StopAnimation(this);
    _isSpaceMoving = false;
}

void QRTBasic3DViewpointEditor::EndSpaceExamine()
{
    if (_spaceExamine)
        _spaceExamine->EndSpaceExamine();
    _spaceExamine = {};
}

void QRTBasic3DViewpointEditor::EndSpaceFlight()
{
    if (!GetFlyGlider())
        return;
    EndFly();
    CleanFly();
}

void QRTBasic3DViewpointEditor::SpaceExamine(const QRTMathVectorf& translation, const QRTMathVectorf& rotation)
{
    const bool isNew = !_spaceExamine;
    if (isNew)
        _spaceExamine = QRTMake<QRTSpaceExamine>(_viewpoint3D, _vizViewer, this);
    // Data first, so that a new examination starts with the present deflection.
    _spaceExamine->SetData(translation, rotation);
    if (isNew)
        _spaceExamine->StartSpaceExamine();
}

void QRTBasic3DViewpointEditor::SpaceFly(const QRTMathVectorf& translation, const QRTMathVectorf& rotation)
{
    QRTFlyGlider* glider = GetFlyGlider();
    if (!glider) {
        // The first event just starts the flight; turning and drifting begin with the next one. A
        // new glider holds no share of drift from here yet, so _spaceDrift is cleared.
        glider = InitFly(1);
        if (glider)
            glider->SetVelocity(-translation.z);
        _spaceDrift = {};
        StartFly();
        return;
    }
    constexpr float TurnSpeed = 0.1f, PartOfDepth = 0.002f;
    glider->Turn(TurnSpeed * rotation.y);
    glider->Pull(TurnSpeed * rotation.x);
    glider->Bank(TurnSpeed * rotation.z);
    // Speed follows the depth of the view: planes at 1 and 1001 give 0.002 * 1000 = 2 per unit of
    // deflection.
    const float speed = PartOfDepth * (_viewpoint3D->GetFarPlane() - _viewpoint3D->GetNearPlane());
    glider->SetVelocity(-speed * translation.z);
    const QRTMathVectorf drift =
        _viewpoint3D->GetMatrix() * QRTMathVectorf(speed * translation.x, speed * translation.y, 0);
    // Swaps the share added last time for the new one and leaves the rest of the drift alone: 5
    // with an old share of 2 and a new one of 3 becomes 6.
    glider->SetDriftSpeed(glider->GetDriftSpeed() - _spaceDrift + drift);
    _spaceDrift = drift;
}

void QRTBasic3DViewpointEditor::SetHeadTrackingMode(int mode)
{
    _headTracking = mode;
}

int QRTBasic3DViewpointEditor::GetHeadTrackingMode() const
{
    return _headTracking;
}

void QRTBasic3DViewpointEditor::SetHandTrackingMode(int mode)
{
    _handTracking = mode;
}

int QRTBasic3DViewpointEditor::GetHandTrackingMode() const
{
    return _handTracking;
}
