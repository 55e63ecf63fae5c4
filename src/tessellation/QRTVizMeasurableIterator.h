#pragma once

#include "tessellation/QRTVisMeasurableGP.h"

class QRTUVGeometry;

/// What can be measured on one primitive of a body that can be refined. Made by the plug-in `QRTVizIterators`.
class QRTVizMeasurableIterator
{
public:
    virtual ~QRTVizMeasurableIterator() = default;
    virtual QRTVisMeasurableType GetType() const = 0; ///< of its exact shape
    virtual QRTUVGeometry* GetGeometry() const = 0;   ///< one more reference; null: it has none
    virtual unsigned GetNumberOfPoints() const = 0;
    virtual HRESULT GetPoint(unsigned i, float* point) const = 0; ///< E_FAIL: there is none
};
