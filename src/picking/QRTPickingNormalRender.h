#pragma once

#include "picking/QRTPickingRender.h"

/// Finds the surfaces under the cursor, with their normals.
class QRTPickingNormalRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingNormalRender, QRTPickingRender)
public:
    using QRTPickingRender::QRTPickingRender;
};
