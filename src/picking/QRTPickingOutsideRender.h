#pragma once

#include "picking/QRTPickingRender.h"

/// Finds the reps of which no part lies in the window.
class QRTPickingOutsideRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingOutsideRender, QRTPickingRender)
public:
    using QRTPickingRender::QRTPickingRender;
};
