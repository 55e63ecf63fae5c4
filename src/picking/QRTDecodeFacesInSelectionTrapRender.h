#pragma once

#include "picking/QRTPickingNoOutsideRender.h"

/// Finds the faces of which some part lies in the window.
class QRTDecodeFacesInSelectionTrapRender : public QRTPickingNoOutsideRender
{
    QRTDeclareClass(QRTDecodeFacesInSelectionTrapRender, QRTPickingNoOutsideRender)
public:
    using QRTPickingNoOutsideRender::QRTPickingNoOutsideRender;
};
