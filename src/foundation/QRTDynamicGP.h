#pragma once

#include "foundation/QRTGraphicPrimitive.h"

class QRTViewpoint;
class QRTViewport;

/// A primitive whose geometry depends on the view: it is worked out anew for every frame.
class QRTDynamicGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRTDynamicGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;
    void Draw(QRTRender& render) override;

    /// Draws through the immediate operations of the render. Without a view both pointers are null.
    virtual void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) = 0;
};
