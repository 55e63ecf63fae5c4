#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathLine.h"
#include "navigation/QRTViewpointEditor.h"
#include "system/QRTRef.h"

#include <memory>
#include <optional>

class QRT3DBagRep;
class QRT3DCustomRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRTCollisionRender;
class QRTDeviceEvent;
class QRTFlyGlider;
class QRTPickPath;
class QRTViewpointDefinitionIndicator;
struct CameraFrame;

/// Moves a 3D camera by mouse and keys: it turns, pans, zooms, rolls, tilts, flies and walks. Derived editors choose which gesture
/// does what.
class QRT3DViewpointEditor : public QRTViewpointEditor
{
    QRTDeclareClass(QRT3DViewpointEditor, QRTViewpointEditor)
    friend class QRTSpaceExamine; // turns about the same target

public:
    QRT3DViewpointEditor(const QRTString& name, QRT3DViewpoint& viewpoint);
    ~QRT3DViewpointEditor() override;

    void Activate(QRTNotification* event) override;
    void HandleKeyboardEvent(const QRTNotification* event, QRTVizViewer* viewer) override;
    void BreakOff() override;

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

    // Handlers, for the tables of derived editors. Keys: Page Up goes forward by 0.41 of the focus distance, Page Down back
    // by 0.29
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
    void LockHorizontal(); ///< the eye stays in the plane that the camera stands upright on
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
    // These are of the flight under way: each begins with what the settings say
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
    static bool UsesGlider(); ///< the way of flying, decided with the first editor of the process
    int GetWay() const;       ///< without a glider: 1 forward, -1 backward, 0 it stands
    void InverseSpeed(unsigned time);

    QRT3DViewpoint* const _viewpoint3D;

private:
    struct Flight; // all that only flying and walking know
    struct HorizonLock
    {
        bool isOn = false;
        QRTMathDirectionf up, formerGravity;
        QRTMathPointf eye;
    };
    struct Ball // round the rotation centre: a turning drag grips it
    {
        float radius = 0;
        int side = 0;          // of the two places where the cursor's ray meets it: -1 the nearer one
        bool isMissed = false; // the drag began beside it, and rolls
        float gravitySign = 0; // -1: the camera stands on its head
        QRTMathPointf grip;
        QRT3DBagRep* cross = nullptr; // at the grip; a child of the focus rep
        QRTVizCursor::QRTVizStyle savedCursor = QRTVizCursor::Arrow;
    };

    // The rotation centre
    bool HasUsualCenter() const; ///< in the middle of the view, and straight ahead
    bool GetRotationCenterPixel(QRTMathPoint2Df& pixel) const;
    QRTMathVectorf GetWayToCenter() const; ///< from the eye
    QRTMathPoint GetExactCenter() const;
    QRTMathDirectionf GetDirectionToCenter() const;
    void BringTargetToCenter();

    // Steps of moves
    void MoveCamera(const CameraFrame& camera);
    void AimAt(const QRTMathPointf& target);
    void PutAtCenter(const QRTMathPointf& target);
    void Approach(const QRTMathPointf& target, float part);
    void KeepHeight();
    void KeepHeightAndTarget(const QRTMathPointf& target);
    void Roll(const QRTMouseEvent& event);
    void TurnUpright(const QRTMouseEvent& event);

    // The ball
    void CorrectStretch(QRTMouseEvent& event) const;
    float GetBallRadius() const;
    bool GripBall(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter);
    bool FindOnBall(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter, QRTMathVectorf& fromCenter) const;
    QRTMathVectorf GetGrip(const QRTMathPoint2Df& pixel, const QRTMathVectorf& toCenter) const;
    static QRTMathVectorf GetRotation(const QRTMathVectorf& from, const QRTMathVectorf& to);
    QRT3DRep* UpdateBall();
    QRT3DBagRep* MakeCross(const QRTMathPointf& center) const;
    QRT3DRep* MakeAxis(const QRTMathLine& axis) const;

    // Flight
    float GetFirstVelocity(const QRTMouseEvent& event);
    void RemoveFlightTarget();
    void StepThrust(const QRTNotification& event);
    void StepGlider();
    void MoveGlider(unsigned milliseconds);
    void KeepGliderLevel();
    struct Encounter;
    Encounter CollisionPick(const QRTMathVectorf& along, float length, const QRTMathPointf& origin);
    void Correct(const QRTMathVectorf& move, float factor);
    void CorrectByPicks(const QRTMathPointf& next, float factor, const Encounter& ground);
    void CorrectBySphere(const QRTMathPointf& next, unsigned elapsed, float factor, const Encounter& ground);
    bool MeetScene(QRTCollisionRender& body, QRTMathVectorf& push);
    Encounter FindFoothold(float height, float reach);
    Encounter FindSidesOfJoint(float height);
    QRTMathVectorf FollowGround(Encounter ground, float length, float factor);

    // Target and markers
    bool FindTarget(float x, float y, QRTMathPointf& point) const;
    QRT3DCustomRep* MakeMarker() const;
    QRTRef<QRTPickPath> MakePath(QRT3DRep& rep, int furtive) const;
    void AddToView(QRT3DRep& rep, int furtive);
    void RemoveFromView(QRT3DRep& rep, int furtive);

    std::unique_ptr<Flight> _flight;
    QRTViewpointDefinitionIndicator* _definition = nullptr; // while the user places a camera
    HorizonLock _horizon;
    Ball _ball;
    std::optional<QRTMathLine> _rotateAxis;
    float _centerX = 0.5f, _centerY = 0.5f; // of rotation, in parts of the view
    QRTMathPointf _target;                  // the last one chosen
    QRT3DRep *_focusRep = nullptr, *_targetRep = nullptr;
    int _isFocusRepFurtive = 0;
    QRTRef<QRTPickPath> _focusPath;
};
