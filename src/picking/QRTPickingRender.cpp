#include "picking/QRTPickingRender.h"

QRTPickingRender::QRTPickingRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                                   QRTPickPathList& list)
    : QRTRepRender(support), _list(list), _window{x, halfWidth, y, halfHeight}
{
    _isPicking = 1;
}

QRTPickingRender::~QRTPickingRender() = default;
