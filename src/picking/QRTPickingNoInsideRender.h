#pragma once

#include "picking/QRTPickingRender.h"

/// Finds the reps of which some part lies outside of the window.
class QRTPickingNoInsideRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingNoInsideRender, QRTPickingRender)
public:
    using QRTPickingRender::QRTPickingRender;
};
