#pragma once

#include "viewers/QRTManipulator.h"

/// A manipulator of the view itself. Kinds named QRT2DIndicator and QRT3DIndicator serve 2D and 3D viewpoints.
class QRTIndicator : public QRTManipulator
{
    QRTDeclareClass(QRTIndicator, QRTManipulator)
public:
    using QRTManipulator::QRTManipulator;
};
