#include "viewers/QRTViz2DViewer.h"

#include "viewpoints/QRT2DViewpoint.h"

QRTViz2DViewer::QRTViz2DViewer(const QRTString& name, int width, int height, std::uint32_t style)
    : QRTVizViewer(name, width, height, style)
{
    SetMainViewpoint(_main2DViewpoint);
}

QRTViz2DViewer::~QRTViz2DViewer() = default;

void QRTViz2DViewer::ReframeAllViewpoints() {}

void QRTViz2DViewer::Create(CWnd* parent)
{
    QRTVizViewer::Create(parent);
}

void QRTViz2DViewer::RestoreLastMainViewpoint()
{
    QRTVizViewer::RestoreLastMainViewpoint();
}

void QRTViz2DViewer::ReframeOn(float, float, float, float) {}
void QRTViz2DViewer::GetViewport(float&, float&, float&, float&) const {}

QRT2DBoundingBox QRTViz2DViewer::GetGlobal2DBoundingBox() const
{
    return _main2DViewpoint->GetBoundingBox();
}

QRTMathPoint2Df QRTViz2DViewer::GetPixelCoordinates(const QRTMathPoint2Df& point) const
{
    return point;
}

QRTMathPoint2Df QRTViz2DViewer::GetModelCoordinates(const QRTMathPoint2Df& pixel) const
{
    return pixel;
}

void QRTViz2DViewer::SetPlane(const QRTMathPlane&) {}
void QRTViz2DViewer::ViewpointChanged(const char*, void*, QRTNotification*, void*, int) {}
