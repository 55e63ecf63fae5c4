#pragma once

#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRTOldBoundingElement.h"

/// The bounds of a rep, for application code that still speaks of the scene graph of an earlier generation.
class QRTOld3DBoundingSphere : public QRTOldBoundingElement
{
    QRTDeclareClass(QRTOld3DBoundingSphere, QRTOldBoundingElement)
public:
    QRTOld3DBoundingSphere() { _element = QRTRef<QRTBoundingElement>::Take(new QRT3DBoundingSphere); }
};
