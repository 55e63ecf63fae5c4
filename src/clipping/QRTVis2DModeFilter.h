#pragma once

#include "clipping/QRTVisFilter.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPlane.h"

/// Tells in which plane the user works, and how all other parts are shown meanwhile. Lines and points can lie in that plane. A part
/// whose faces are shown never does.
class QRTVis2DModeFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVis2DModeFilter, Mode2D)

public:
    static QRTVis2DModeFilter* Create(const QRTMathPlane& plane, QRTVis2DModeType type);

    const QRTMathPlane& GetPlane() const;
    void SetPlane(const QRTMathPlane& plane);
    QRTVis2DModeType Get2DModeType() const;
    void Set2DModeType(QRTVis2DModeType type);

private:
    QRTVis2DModeFilter() = default;
    void Set(const QRTMathPlane& plane, QRTVis2DModeType type);
};
