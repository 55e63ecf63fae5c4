#pragma once

#include "primitives3d/compact/QRTVizPrimitive.h"

class QRTViewpoint;
class QRTViewport;

/// A packed primitive that is computed anew whenever it is drawn.
class QRTVizDynamicPrimitive : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    void Draw(QRTRender& render) override;
    virtual void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) = 0;
};
