#pragma once

#include "mathematics/QRTMathPlane.h"
#include "viewers/QRTVizViewer.h"

class QRT2DBoundingBox;

/// Shows a drawing. The host has to hand mouse and keys of the window to its devices; QRTViz2DWebViewer does that by itself. The
/// drawing may lie on a plane in space, to show 3D parts with it.
class QRTViz2DViewer : public QRTVizViewer
{
    QRTDeclareClass(QRTViz2DViewer, QRTVizViewer)
public:
    QRTViz2DViewer(const QRTString& name, int width, int height, std::uint32_t style = 0);
    ~QRTViz2DViewer() override;

    void ReframeAllViewpoints() override;
    void Create(CWnd* parent) override;
    void RestoreLastMainViewpoint() override;
    virtual void ReframeOn(float xMin, float xMax, float yMin, float yMax);
    virtual void GetViewport(float& xMin, float& xMax, float& yMin, float& yMax) const;
    virtual QRT2DBoundingBox GetGlobal2DBoundingBox() const;
    virtual QRTMathPoint2Df GetPixelCoordinates(const QRTMathPoint2Df& point) const;
    virtual QRTMathPoint2Df GetModelCoordinates(const QRTMathPoint2Df& pixel) const;
    void SetPlane(const QRTMathPlane& plane); ///< its 3D view looks at this plane from now on

protected:
    virtual void ViewpointChanged(const char*, void*, QRTNotification*, void* change, int);

private:
    void Update3DMainViewpoint(const char*, void*, QRTNotification*, void*, int);

    QRT2DViewpointEditor* _editor = nullptr;
    std::unique_ptr<const QRTMathPlane> _plane; // null: none was set
};
