#pragma once

#include "picking/QRTPickingRender.h"

/// Finds the reps of which some part lies in the window.
class QRTPickingNoOutsideRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingNoOutsideRender, QRTPickingRender)
public:
    using QRTPickingRender::QRTPickingRender;
};
