#pragma once

#include "mathematics/QRTMathTransformation.h"
#include "system/QRTWatched.h"
#include "viewers/QRTManipulator.h"
#include "viewers/QRTTransformationNotification.h"

#include <array>
#include <optional>

class QRT3DBagRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRTDeviceEvent;
class QRTGraphicAttributeSet;
class QRTPickPath;
class QRTViewerEvent;

/// Lets the user move or turn a part with the mouse. The point under the cursor follows the hand along a line, in
/// a plane or on a sphere. Each step is told to the father as a transformation, and your program moves the part by
/// it. The product of the steps is the whole motion; viewers/QRTVueNotification.h declares what tells them. A part
/// that is taken near an edge, or near a side of a face's triangles, is held by that, which comes to the cursor.
///
///     int Desk::AnalyseNotification(QRTCommand* sender, QRTNotification* told) // of its father, who may hear others, too
///     {
///         if (sender == hand && told->IsAKindOf(QRTManipulator::GetQRTManipulate())) {
///             auto& step = *static_cast<QRTVueNotification*>(told)->GetDataNotification();
///             part->SetMatrix(place *= QRT4x4Matrix(static_cast<QRTTransformationNotification&>(step).GetTransformation()));
///             viewer->Draw();
///         }
///         return 1;
///     }
///
/// Steps, lines, planes and points are in the coordinates of the world. Below placed groups, whose
/// matrices make up `groups`, the part moves by `groups * step * inverse`, with the inverse of them.
class QRT3DManipulator : public QRTManipulator
{
    QRTDeclareClass(QRT3DManipulator, QRTManipulator)
public:
    enum ManipulationStyle : std::int32_t {
        AlongDirection = 1, ///< moves along the translation direction, hardly where one looks along it
        InPlane,            ///< moves in the translation plane
        Drag,               ///< moves in the plane, and turns as a thing that is pulled over a table does
        AroundLine,         ///< turns about the rotation line; a door that is pulled opens towards the viewer
        AroundPoint,        ///< turns about the rotation point, as a ball does under the hand
        FacingPlane         ///< moves in the plane of the frame that the view looks at most squarely
    };

    QRT3DManipulator(QRTCommand* father, const QRTString& name, QRT3DRep* rep, ManipulationStyle main,
                     ManipulationStyle alternate); ///< the second style works while the middle button is held too
    ~QRT3DManipulator() override;

    MInfo Preactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo MoveOver(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Move(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndPreactivate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo BeginManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Manipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo EndManipulate(QRTNotification* event, QRTManipulator* origin) override;
    MInfo Context(QRTNotification* event, QRTManipulator* origin) override;
    /// The step, counted once more, from the notification that tells it. Its name is known by its address.
    void* SendCommandSpecificObject(const char* name, QRTNotification* notification) override;

    // The translation direction and the rotation line are one axis: a later direction turns the line too, a later point moves it
    virtual void SetRotationPoint(const QRTMathPoint& point);
    virtual void SetTranslationDirection(const QRTMathDirection& direction);
    virtual void SetRotationLine(const QRTMathLine& line);
    virtual void SetTranslationPlane(const QRTMathPlane& plane);
    virtual QRTMathAxis GetPosition() const;
    virtual void SetPosition(const QRTMathAxis& position);

protected:
    virtual MInfo MouseManipulate(QRTDeviceEvent* event, ManipulationStyle style);

    void ConnectReferencesAxis(ManipulationStyle style); ///< chooses the plane of the styles that move in one
    void Feedback(int on);                               ///< arrows at the contact point; only in a feedback mode
    QRTMathPoint GetPickPoint(QRTViewerEvent* event) const;
    QRTMathVector ComputeTranslationJump(const QRTMathVector&, const QRT3DViewpoint&) const { return {}; }

    // Where the line of sight under the cursor meets a line, a plane (0: nowhere) and a sphere. The side tells which of
    // the two points of the sphere: +1 the far one, -1 the near one.
    void GetLineIntersection(QRTDeviceEvent* event, const QRTMathDirection& direction, const QRTMathPoint& origin,
                             QRTMathPoint& result) const;
    int GetPlaneIntersection(QRTDeviceEvent* event, const QRTMathDirection& normal, const QRTMathPoint& origin,
                             QRTMathPoint& result) const;
    void GetSphereIntersection(QRTDeviceEvent* event, const QRTMathPoint& centre, double radius, int side,
                               QRTMathPoint& result) const;

private:
    using Motion = std::optional<QRTMathTransformation>; // none: the step is refused

    void Hover(QRTNotification* event, bool isNew);
    void Touch(QRTViewerEvent& event);
    void ChooseStyle(std::uint32_t combination);
    QRTMathDirection GetSightTo(const QRTMathPoint& point) const;
    QRTMathLine GetLineOfSight(QRTDeviceEvent* event) const;
    bool IsSeenEdgeOn(const QRTMathDirection& normal) const;
    QRTMathPoint2Df GetPixelOf(const QRTMathPoint& point) const;
    bool IsInSight(const QRTMathPoint& point) const;
    Motion ComputeMotion(QRTDeviceEvent* event, ManipulationStyle style);
    Motion MoveAlongDirection(QRTDeviceEvent* event) const;
    Motion MoveInPlane(QRTDeviceEvent* event) const;
    Motion DragOverPlane(QRTDeviceEvent* event) const;
    QRTMathPoint GetCirclePoint(const QRTMathLine& sight, const QRTMathPoint& foot) const;
    Motion TurnAroundLine(QRTDeviceEvent* event);
    Motion TurnAroundPoint(QRTDeviceEvent* event);
    void RemoveFeedback();
    QRTGraphicAttributeSet GetFeedbackLook() const;
    void AddFeedbackArrows(const QRTGraphicAttributeSet& look);
    void AddRotationFeedback(const QRTGraphicAttributeSet& look);
    void TraceStep(const char* step) const;
    void TraceMotion() const;

    const ManipulationStyle _mainStyle, _alternateStyle;
    ManipulationStyle _style{};
    std::uint32_t _lastCombination = 0;
    int _sphereSide = 1;

    QRTMathDirection _planeDirections[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}; // two in the plane, and its normal
    std::array<int, 3> _order = {0, 1, 2};                                    // in which the style takes them
    QRTMathDirection _axisDirection;
    QRTMathPoint _centre;

    QRTMathAxis _position, _previousPosition;
    QRTMathPoint _contact; // the point that the hand holds
    QRTMathPoint _taken;   // where it was taken
    QRTTransformationNotification _step;
    QRTWatched<QRTVizViewer> _eventViewer;
    QRTWatched<QRT3DViewpoint> _viewpoint3D; // of the picked part

    QRT3DBagRep* _feedback = nullptr; // own
    QRTRef<QRTPickPath> _feedbackPath;
};
