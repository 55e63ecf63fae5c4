#include "primitives2d/QRT2DSymbolGP.h"

#include "primitives2d/QRT2DArrowSymbolGP.h"

void QRT2DSymbolGP::Stream(QRTStreamer&, int) {}
void QRT2DSymbolGP::UnStream(QRTStreamer&) {}
void QRT2DSymbolGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}
void QRT2DArrowSymbolGP::Stream(QRTStreamer&, int) {}
void QRT2DArrowSymbolGP::UnStream(QRTStreamer&) {}
void QRT2DArrowSymbolGP::ImmediateDraw(QRTRender&, const QRTViewpoint*, const QRTViewport*) {}

void QRT2DArrowSymbolGP::Get(float** position, float** direction, float* size, float* angle, QRTSymbolType* symbol,
                             int* mode)
{
    *position = _position.Data();
    *direction = _direction.Data();
    *size = _size;
    *angle = _angle;
    *symbol = _symbol;
    *mode = _mode;
}
