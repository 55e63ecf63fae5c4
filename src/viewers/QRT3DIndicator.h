#pragma once

#include "viewers/QRTIndicator.h"

class QRT3DViewpoint;

/// Handles the mouse over empty space in a 3D view.
class QRT3DIndicator : public QRTIndicator
{
    QRTDeclareClass(QRT3DIndicator, QRTIndicator)
public:
    QRT3DIndicator(QRTCommand* father, const QRTString& name, QRT3DViewpoint& viewpoint);
};
