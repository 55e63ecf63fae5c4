/*
 * Shows with arrows, at the point that the hand holds, how the current style lets the part move.
 * Feedback removes the former drawing, then fills a new bag from the style, the axis or plane and
 * the contact point as they are at that moment, so a later change of these shows only after
 * another call. The bag and a pick path to it go to the viewer of the event, and RemoveFeedback
 * takes both back before it destroys the bag.
 */
#include "picking/QRTPickPath.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "viewers/QRT3DManipulator.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <numbers>

namespace {

constexpr int ArrowLength = 15, ArrowHead = 3; // millimetres on the screen

void AddShape(QRT3DBagRep& bag, QRTGraphicPrimitive* shape, const QRTGraphicAttributeSet& look,
              const QRT3DBoundingSphere& sphere)
{
    auto* const rep = new QRT3DCustomRep(shape, look);
    rep->SetBoundingElement(sphere);
    bag.AddChild(*rep);
}

void AddArrow(QRT3DBagRep& bag, const QRTMathPoint& at, const QRTMathVector& direction, int length,
              const QRTGraphicAttributeSet& look)
{
    const QRTMathPointf origin(at);
    // The arrow has a fixed size on the screen, so its sphere has radius 0 in the model and a
    // margin of 15, which is enough for the short arrows of the arc, too.
    AddShape(bag, new QRT3DFixedArrowGP(origin, QRTMathDirectionf(direction), length, ArrowHead, 0), look,
             QRT3DBoundingSphere(origin, 0, ArrowLength));
}

void AddArrowsBothWays(QRT3DBagRep& bag, const QRTMathPoint& at, const QRTMathVector& direction,
                       const QRTGraphicAttributeSet& look)
{
    AddArrow(bag, at, direction, ArrowLength, look);
    AddArrow(bag, at, -direction, ArrowLength, look);
}

} // namespace

void QRT3DManipulator::Feedback(int on)
{
    enum FeedbackMode { NoFeedback };
    if (_feedbackMode == NoFeedback)
        return;
    // Comes before `on` is tested: Feedback(0) thus only erases, and a second Feedback(1) replaces
    // the drawing instead of adding one.
    RemoveFeedback();
    if (!on || !_viewpoint3D)
        return;
    _feedback = new QRT3DBagRep;
    _feedback->SetPickMode(1);
    const QRTGraphicAttributeSet look = GetFeedbackLook();
    // AroundPoint has no single direction to show, so its bag stays empty.
    if (_style == AroundLine)
        AddRotationFeedback(look);
    else if (_style != AroundPoint)
        AddFeedbackArrows(look);
    // Without a viewer the bag is kept undrawn until RemoveFeedback destroys it.
    if (!_eventViewer)
        return;
    constexpr int DepthIsDrawnOver = 2;
    _feedbackPath = QRTMake<QRTPickPath>(_feedback);
    _feedbackPath->SetFurtive(1);
    _feedbackPath->SetZBuffer(DepthIsDrawnOver);
    _eventViewer->DrawElement(*_feedbackPath); // first: it is seen at the depths of the last picture
    _eventViewer->AddRepFurtive(_feedback);
}

void QRT3DManipulator::RemoveFeedback()
{
    if (!_feedback)
        return;
    if (_eventViewer) {
        if (_feedbackPath)
            _eventViewer->UndrawElement(*_feedbackPath);
        _eventViewer->RemoveRepFurtive(_feedback);
    }
    _feedbackPath = nullptr;
    // Last, as the viewer must have let go of the bag; the member is already null while Destroy
    // runs.
    std::exchange(_feedback, nullptr)->Destroy();
}

/// The colour of handles, turned so that it stands out from the background.
QRTGraphicAttributeSet QRT3DManipulator::GetFeedbackLook() const
{
    constexpr int ModeWithoutType = 2;
    unsigned handles[3];
    QRTGetHandlesRGB(&handles[0], &handles[1], &handles[2]);
    float background[3] = {};
    if (_eventViewer)
        _eventViewer->GetBackgroundColor(&background[0], &background[1], &background[2]);
    // Exclusive or: a handle channel of 255 becomes 0 over a background of 1.0 (255), and 127 over
    // 0.5 (128). Without a viewer the background counts as 0, which leaves the colour as it is.
    const auto getChannel = [&](int i) { return int(handles[i]) ^ int(background[i] * 255 + 0.5f); };

    QRTGraphicAttributeSet look;
    look.SetType(_feedbackMode != ModeWithoutType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(getChannel(0), getChannel(1), getChannel(2), 255);
    return look;
}

void QRT3DManipulator::AddFeedbackArrows(const QRTGraphicAttributeSet& look)
{
    if (_style == AlongDirection) {
        AddArrowsBothWays(*_feedback, _contact, _axisDirection, look);
        return;
    }
    AddArrowsBothWays(*_feedback, _contact, _planeDirections[_order[0]], look);
    AddArrowsBothWays(*_feedback, _contact, _planeDirections[_order[1]], look);
}

/// The axis, and an arc through the contact point with an arrow at each end.
void QRT3DManipulator::AddRotationFeedback(const QRTGraphicAttributeSet& look)
{
    AddArrowsBothWays(*_feedback, _centre, _axisDirection, look);

    const QRTMathLine axis(_centre, _axisDirection);
    const QRTMathPoint foot = axis.EvalPoint(axis.Project(_contact));
    const QRTMathVector lever = _contact - foot;
    const double radius = lever.Length();
    // A contact point on the axis gives no direction for the arc, and lever / radius would divide
    // by about zero; the arrows of the axis remain.
    if (radius <= QRTGetDefaultTolerance().length)
        return;
    constexpr float HalfArc = std::numbers::pi_v<float> / 4;
    AddShape(*_feedback,
             new QRT3DArcCircleGP(QRTMathPointf(foot), QRTMathVectorf(_axisDirection), float(radius),
                                  QRTMathVectorf(lever / radius), -HalfArc, HalfArc, 0),
             look, QRT3DBoundingSphere(QRTMathPointf(foot), float(radius), 0));

    // Square to the lever and as long. With the axis along z and a lever of (2, 0, 0) this is (0,
    // 2, 0); the first arrow then starts at foot + (1.41, 1.41, 0) and points along (-1.41, 1.41,
    // 0), the tangent there.
    const QRTMathVector along = _axisDirection ^ lever;
    const double c = std::numbers::sqrt2 / 2; // cosine and sine of half the arc
    AddArrow(*_feedback, foot + lever * c + along * c, along * c - lever * c, ArrowHead, look);
    AddArrow(*_feedback, foot + lever * c - along * c, -along * c - lever * c, ArrowHead, look);
}
