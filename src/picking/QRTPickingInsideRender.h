#pragma once

#include "picking/QRTPickingRender.h"

/// Finds the reps that lie in the window as a whole.
class QRTPickingInsideRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingInsideRender, QRTPickingRender)
public:
    using QRTPickingRender::QRTPickingRender;
};
