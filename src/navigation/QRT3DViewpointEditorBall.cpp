#include "geometry/QRTGeometricPredicates.h"
#include "looks/ColorEntries.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"
#include "navigation/CameraFrame.h"
#include "navigation/ViewpointFlight.h"
#include "picking/QRTPickPath.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "settings/QRTVisualizationSettings.h"

#include <cmath>

// What a turning drag shows: the rim of the ball that it grips, and a small cross at the grip.

namespace {

QRTGraphicAttributeSet GetLook(unsigned lineType)
{
    QRTGraphicAttributeSet look;
    look.SetColor(QRTColorEntry::Background);
    look.SetLineType(lineType);
    look.SetHighlightMode(1);
    return look;
}

/// Holds the rep, and stands where it is put.
QRT3DBagRep* MakePlace(const QRTMathPointf& place, QRT3DCustomRep* rep, float radius)
{
    rep->SetIn3DBackground(0);
    rep->SetBoundingElement(QRT3DBoundingSphere({}, radius, 0));
    QRT3DBagRep* const bag = QRT3DBagRep::CreateRep();
    bag->SetMatrix(QRT4x4Matrix(QRTMathVectorf(place)));
    bag->AddChild(*rep);
    return bag;
}

/// An arc on the ball, through the grip at its middle.
QRT3DLineGP* MakeArc(float radius, const QRTMathDirectionf& along, const QRTMathDirectionf& inwards)
{
    constexpr int Count = 16;
    constexpr float Length = 0.4f; // radians
    QRTMathVectorf points[Count];
    for (int i = 0; i < Count; ++i) {
        const float angle = Length * (static_cast<float>(i) / (Count - 1) - 0.5f);
        points[i] = (along * std::sin(angle) + inwards * (1 - std::cos(angle))) * radius;
    }
    return new QRT3DLineGP(points[0].Data(), Count, 1, QRT3DLineGP::Polyline);
}

} // namespace

QRT3DBagRep* QRT3DViewpointEditor::MakeCross(const QRTMathPointf& center) const
{
    const QRTMathDirectionf inwards(center - _ball.grip);
    const QRTMathDirectionf& sight = _viewpoint3D->GetSightDirection();
    const bool isInMiddle = Special_angle(inwards, sight, QRTGetDefaultTolerance().angle) == 1;
    const QRTMathDirectionf first(isInMiddle ? QRTMathVectorf(_viewpoint3D->GetRightDirection()) : inwards ^ sight);
    const QRTMathDirectionf second(inwards ^ first);
    constexpr unsigned Solid = 1;
    QRT3DCustomRep* const cross = QRT3DCustomRep::CreateRep(MakeArc(_ball.radius, first, inwards), GetLook(Solid));
    cross->AddGP(MakeArc(_ball.radius, second, inwards), GetLook(Solid));
    return MakePlace(_ball.grip, cross, _ball.radius / 4);
}

/// Null when the user wants no ball. The cross is handed on from one to the next.
QRT3DRep* QRT3DViewpointEditor::UpdateBall()
{
    if (QRTGetRotationSphereMode() == 1 || !(_ball.radius > 0))
        return nullptr;
    const QRT3DViewpoint& view = *_viewpoint3D;
    const QRTMathPointf center = GetRotationCenter();
    if (!_ball.cross)
        _ball.cross = MakeCross(center);

    // Seen from near, the rim of a ball lies in front of its centre
    const bool isNear = view.GetProjectionType() == QRTPerspectiveProjection;
    const float forward = isNear ? _ball.radius / view.GetFocusDistance() : 0;
    const float height = _ball.radius * std::sqrt(1 - forward * forward);
    const float width = view.IsStretched() ? height * view.GetRatioWH() : height;
    constexpr unsigned Dashed = 3;
    constexpr int IsFine = 1; // round in models of any size
    auto* const rim = new QRT3DArcEllipseGP({}, view.GetSightDirection(), width, height, view.GetRightDirection(), 0,
                                            static_cast<float>(QRT2PI), IsFine);
    QRT3DCustomRep* const outline = QRT3DCustomRep::CreateRep(rim, GetLook(Dashed));

    QRT3DBagRep* const ball = QRT3DBagRep::CreateRep();
    ball->AddChild(*_ball.cross);
    ball->AddChild(
        *MakePlace(center - view.GetSightDirection() * (forward * _ball.radius), outline, std::max(width, height)));
    return ball;
}

QRT3DRep* QRT3DViewpointEditor::MakeAxis(const QRTMathLine& axis) const
{
    constexpr double HalfLength = 10000;
    constexpr unsigned AxisLineType = 4;
    const QRTMathVector half = axis.GetDirection() * HalfLength;
    QRT3DLineRep* const line =
        QRT3DLineRep::CreateRep(QRTMathPointf(axis.GetOrigin() - half), QRTMathPointf(axis.GetOrigin() + half));
    line->SetGraphicAttributeSet(GetLook(AxisLineType));
    return line;
}
