#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathLine.h"
#include "navigation/QRTViewpointEditor.h"

#include <memory>

class QRT3DBagRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRTFlyGlider;

/// The moves of a 3D camera: turn, pan, zoom, roll, tilt, fly and walk, by mouse and keyboard. Which gesture brings which
/// of them is the choice of the derived editor.
class QRT3DViewpointEditor : public QRTViewpointEditor
{
    QRTDeclareClass(QRT3DViewpointEditor, QRTViewpointEditor)
public:
    QRT3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint);
    ~QRT3DViewpointEditor() override;

    void Activate(QRTNotification* event) override;
    void HandleKeyboardEvent(const QRTNotification* event, QRTVizViewer* viewer) override;

    // Moves in the camera's frame: x to the right, y upwards, z against the sight
    virtual void SpaceMove(QRTMathVectorf&, QRTMathVectorf&) {}
    virtual void StartFly(QRTMouseEvent& event);
    virtual void ShowFocusPoint(QRT3DRep* rep, int furtive); ///< takes the rep over
    virtual void HideFocusPoint();
    virtual void ShowTarget(QRTMouseEvent& event);
    virtual void HideTarget(QRTMouseEvent& event);
    virtual void Jump(const QRTMathVectorf& translation, const QRTMathVectorf& rotation);       ///< about the eye
    virtual void JumpAround(const QRTMathVectorf& translation, const QRTMathVectorf& rotation); ///< about the target
    virtual void UpdateSpeed(unsigned time);
    virtual void UpdateAnimation(unsigned time);
    virtual void ComputeNextStep(const char*, void*, QRTNotification*, void*, int);

    // Handlers, for the tables of derived editors
    virtual void StartAndDisplayTarget(QRTMouseEvent& event);
    virtual void StopAndHideTarget(QRTMouseEvent& event);
    virtual void StopAndPickTarget(QRTMouseEvent& event);
    virtual void StopAndHideAndPickTarget(QRTMouseEvent& event);
    virtual void StartViewpointDefinition(QRTMouseEvent& event);
    virtual void DriveViewpointDefinition(QRTMouseEvent& event);
    virtual void StopViewpointDefinition(QRTMouseEvent& event);
    virtual void DriveZoomAndTurn(QRTMouseEvent& event);
    virtual void KeyZoomAndTurn(QRTKeyboardEvent& event);
    virtual void KeyboardTranslate(QRTKeyboardEvent& event);
    virtual void KeyZoom(QRTKeyboardEvent& event);
    virtual void DriveZoom(QRTMouseEvent& event);
    virtual void DriveRoll(QRTMouseEvent& event);
    virtual void StopRoll(QRTMouseEvent& event);
    virtual void KeyRoll(QRTKeyboardEvent& event);
    virtual void DriveTilt(QRTMouseEvent& event);
    virtual void KeyTilt(QRTKeyboardEvent& event);
    virtual void MouseTranslate(QRTMouseEvent& event);
    virtual void DriveFly(QRTMouseEvent& event);
    virtual void UpdateFlyRep();
    virtual void KeyFly(QRTKeyboardEvent& event);
    virtual void Focus(QRTMouseEvent& event);
    virtual void InitializeThrust();
    virtual void ChangeThrust(int step, unsigned time);
    virtual void StopFly(QRTMouseEvent& event);
    virtual void ComputeDirection(QRTMouseEvent& event, int keepsLevel);
    virtual void StartRotate(QRTMouseEvent& event);
    virtual void DriveRotate(QRTMouseEvent& event);
    virtual void StopRotate(QRTMouseEvent& event);
    virtual void KeyRotate(QRTKeyboardEvent& event);
    virtual void DriveAxisRotate(QRTMouseEvent& event);

    /// About the target, by angles about the camera's right and up directions; gravity keeps the view upright.
    static void RotateAround(QRT3DViewpoint& viewpoint, const QRTMathVectorf& rotation,
                             const QRTMathDirectionf& gravity);
    QRTMathPointf GetRotationCenter() const;
    void GetRotationCenterPixelCoordinates(int& x, int& y) const;
    void SetRotationCenterDirection(float x, float y); ///< in parts of the view
    void SetRotateAxis(QRTMathLine axis);
    void LockHorizontal(); ///< the eye stays at its height
    void UnlockHorizontal();
    int IsHorizontalLocked() const;
    QRTMathDirectionf GetLastGravity() const;
    int GetMousePosition(QRTMouseEvent& event, QRTMathPoint2Df& position) const;
    void JumpBackwardOf(float part); ///< of the focus distance
    void SetTargetOnPickedObject(QRTMouseEvent& event, float part);
    void SetTargetOnFrontObject();

    // Flying and walking
    QRTFlyGlider* InitFly(int withRep);
    void StartFly();
    void EndFly();
    void CleanFly();
    QRTFlyGlider* GetFlyGlider() const;
    void GetSpeeds(QRTMathVectorf& translation, QRTMathVectorf& rotation) const;
    float GetSpeed(); ///< measured when it is 0
    void ChangeSpeed(float factor);
    int IsFallMode() const;
    void SetFallMode(int on);
    float GetSightHeight() const;
    void SetSightHeight(float height);
    float GetSphereRadius() const; ///< of the body that meets obstacles
    void SetSphereRadius(float radius);
    int GetCollisionDetectiontype() const;
    void SetCollisionDetectiontype(int type); ///< 1 ray picks, 2 a render that collides

    static float _mouseRotCoef, _frontExpCoef; ///< radians, and exponent, for each pixel

protected:
    void InverseSpeed(unsigned time);

    QRT3DViewpoint* const _viewpoint3D;

private:
    struct Flight; // all that only flying and walking know

    std::unique_ptr<Flight> _flight;
};
