#include "viewers/QRTViz3DViewer.h"

#include "geometry/QRT3DBoundingSphere.h"
#include "viewpoints/QRT3DViewpoint.h"

/// What it shows of itself, and how the user moves in it.
struct QRTViz3DViewer::Scene
{
    QRTMathDirectionf vertical{0, 0, 1}, north{1, 0, 0};
    int axisIsPickable = 0;
};

QRTViz3DViewer::QRTViz3DViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTVizViewer(name, width, height, style), _scene(new Scene)
{
    SetMainViewpoint(_main3DViewpoint);
}

QRTViz3DViewer::~QRTViz3DViewer() = default;

void QRTViz3DViewer::SetMainViewpoint(QRTViewpoint* viewpoint)
{
    QRTVizViewer::SetMainViewpoint(viewpoint);
}

void QRTViz3DViewer::Create(CWnd* parent)
{
    QRTVizViewer::Create(parent);
}

void QRTViz3DViewer::RestoreLastMainViewpoint()
{
    QRTVizViewer::RestoreLastMainViewpoint();
}

void QRTViz3DViewer::ActivateScalePlane(int, float, float, float, int, float, float) {}

int QRTViz3DViewer::IsScalePlaneActivated() const
{
    return 0;
}

void QRTViz3DViewer::ReframeOn(const QRT3DBoundingSphere&) {}
void QRTViz3DViewer::StartViewpointManipulation(ViewpointManipulationType) {}
void QRTViz3DViewer::StopViewpointManipulation() {}
void QRTViz3DViewer::SetReferenceAxis(int) {}

int QRTViz3DViewer::IsReferenceAxis() const
{
    return 0;
}

void QRTViz3DViewer::SetNavigationStyle(int) {}

int QRTViz3DViewer::GetNavigationStyle() const
{
    return 0;
}

void QRTViz3DViewer::SetDefault2DViewpointEditor(QRT2DViewpointEditor*) {}

void QRTViz3DViewer::SetGround(const QRTMathDirectionf& vertical, const QRTMathDirectionf& north)
{
    _scene->vertical = vertical;
    _scene->north = north;
}

QRTMathDirectionf QRTViz3DViewer::GetVertical() const
{
    return _scene->vertical;
}

const QRTMathDirectionf& QRTViz3DViewer::GetNorth() const
{
    return _scene->north;
}

QRT3DBoundingSphere QRTViz3DViewer::GetGlobalBoundingSphere() const
{
    return _main3DViewpoint->GetBoundingSphere();
}

QRTVRImmersionManager* QRTViz3DViewer::GetVRImmersionManager() const
{
    return nullptr;
}

QRTViewpointEditor* QRTViz3DViewer::GetManipulatedViewpointEditor() const
{
    return nullptr;
}

void QRTViz3DViewer::ChangeFlySpeed(int) {}
void QRTViz3DViewer::SetFogMode(int) {}

int QRTViz3DViewer::IsFogOn() const
{
    return 0;
}

void QRTViz3DViewer::AddClippingPlane(int, const float*, const float*, int) {}
void QRTViz3DViewer::RemoveClippingPlane() {}
void QRTViz3DViewer::AddCullingBox(int, const float*, const float*) {}
void QRTViz3DViewer::RemoveCullingBox() {}

void QRTViz3DViewer::SetAxisPickable(int on)
{
    _scene->axisIsPickable = on;
}

int QRTViz3DViewer::IsAxisPickable() const
{
    return _scene->axisIsPickable;
}

void QRTViz3DViewer::SetCurrentScaleDisplay(int) {}
void QRTViz3DViewer::RefreshCurrentScaleTextRep() {}

void QRTViz3DViewer::PreviousViewpoint(QRTCommand*, QRTNotification*, void*)
{
    DisplayPreviousViewpoint();
}

void QRTViz3DViewer::NextViewpoint(QRTCommand*, QRTNotification*, void*)
{
    DisplayNextViewpoint();
}

void QRTViz3DViewer::EndManipulate(QRTCommand*, QRTNotification*, void*) {}
void QRTViz3DViewer::ViewpointChanged(const char*, void*, QRTNotification*, void*, int) {}
