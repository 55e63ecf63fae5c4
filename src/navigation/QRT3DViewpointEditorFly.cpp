#include "command/QRTRecord.h"
#include "navigation/ViewpointFlight.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <cstdlib>

bool QRT3DViewpointEditor::UsesGlider()
{
    static const bool usesGlider =
        (QRTRecord::RecordMod() != 1 && QRTRecord::RecordMod() != 2) || std::getenv("QRTNewFly");
    return usesGlider;
}

int QRT3DViewpointEditor::GetWay() const
{
    return _flight->way;
}

void QRT3DViewpointEditor::StartFly(QRTMouseEvent&) {}

void QRT3DViewpointEditor::UpdateSpeed(unsigned) {}

void QRT3DViewpointEditor::UpdateAnimation(unsigned) {}

void QRT3DViewpointEditor::ComputeNextStep(const char*, void*, QRTNotification*, void*, int) {}

void QRT3DViewpointEditor::StartViewpointDefinition(QRTMouseEvent&) {}

void QRT3DViewpointEditor::DriveViewpointDefinition(QRTMouseEvent&) {}

void QRT3DViewpointEditor::StopViewpointDefinition(QRTMouseEvent&) {}

void QRT3DViewpointEditor::DriveFly(QRTMouseEvent&) {}

void QRT3DViewpointEditor::UpdateFlyRep() {}

void QRT3DViewpointEditor::KeyFly(QRTKeyboardEvent&) {}

void QRT3DViewpointEditor::InitializeThrust() {}

void QRT3DViewpointEditor::ChangeThrust(int, unsigned) {}

void QRT3DViewpointEditor::StopFly(QRTMouseEvent&) {}

void QRT3DViewpointEditor::ComputeDirection(QRTMouseEvent&, int) {}

QRTFlyGlider* QRT3DViewpointEditor::InitFly(int)
{
    return nullptr;
}

void QRT3DViewpointEditor::StartFly() {}

void QRT3DViewpointEditor::EndFly() {}

void QRT3DViewpointEditor::CleanFly() {}

QRTFlyGlider* QRT3DViewpointEditor::GetFlyGlider() const
{
    return nullptr;
}

void QRT3DViewpointEditor::GetSpeeds(QRTMathVectorf&, QRTMathVectorf&) const {}

float QRT3DViewpointEditor::GetSpeed()
{
    return 0;
}

void QRT3DViewpointEditor::ChangeSpeed(float) {}

int QRT3DViewpointEditor::IsFallMode() const
{
    return 0;
}

void QRT3DViewpointEditor::SetFallMode(int) {}

float QRT3DViewpointEditor::GetSightHeight() const
{
    return 0;
}

void QRT3DViewpointEditor::SetSightHeight(float) {}

float QRT3DViewpointEditor::GetSphereRadius() const
{
    return 0;
}

void QRT3DViewpointEditor::SetSphereRadius(float) {}

int QRT3DViewpointEditor::GetCollisionDetectiontype() const
{
    return 0;
}

void QRT3DViewpointEditor::SetCollisionDetectiontype(int) {}

void QRT3DViewpointEditor::InverseSpeed(unsigned) {}
