#pragma once

#include "foundation/QRTGraphicPrimitive.h"

class QRTViewpoint;
class QRTViewport;

/// Base of primitives whose shape depends on the view, such as texts that face the reader. They are computed anew for each frame.
class QRTDynamicGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRTDynamicGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;
    void Draw(QRTRender& render) override;

    /// Draws by the functions of the render whose names begin with ImmediateDraw. Where there is no view, both pointers are null.
    virtual void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) = 0;
};
