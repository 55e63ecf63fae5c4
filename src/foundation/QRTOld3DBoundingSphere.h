/*
 * Lets a bounding sphere be used through the older element type, which holds it in `_element`.
 */
#pragma once

#include "foundation/QRT3DBoundingSphere.h"
#include "foundation/QRTOldBoundingElement.h"

class QRTOld3DBoundingSphere : public QRTOldBoundingElement
{
    QRTDeclareClass(QRTOld3DBoundingSphere, QRTOldBoundingElement)
public:
    QRTOld3DBoundingSphere() { _element = QRTRef<QRTBoundingElement>::Take(new QRT3DBoundingSphere); }
};
