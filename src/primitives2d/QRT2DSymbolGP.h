#pragma once

#include "foundation/QRTDynamicGP.h"
#include "looks/QRTRenderTypes.h"
#include "mathematics/QRTMathPoint.h"

/// A shape around a point of a drawing.
class QRT2DSymbolGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DSymbolGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    /// Whether the size is in millimetres of the screen, or in units of the drawing.
    enum Mode : std::int32_t { Millimetres, ModelUnits };

    QRT2DSymbolGP() = default; ///< a circle of size 0
    QRT2DSymbolGP(const float* position, float size, QRTSymbolType symbol, int mode)
        : _mode(mode), _position(position), _size(size), _symbol(symbol)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;

    bool IsOfModel() const { return _mode != Millimetres; } ///< true: the size is in units of the drawing
    bool HasStraightLines() const;                          ///< true: it has no arcs
    const QRTMathPoint2Df& GetPosition() const { return _position; }
    void DrawAtOrigin(QRTRender& render) const { DrawShape(render, {}, _size); } ///< a unit for each of its size

protected:
    virtual void DrawShape(QRTRender& render, const QRTMathPoint2Df& position, float size) const;

    std::int32_t _mode = ModelUnits;
    QRTMathPoint2Df _position;
    float _size = 0;
    QRTSymbolType _symbol = QRTSymbolCircle;
};
