#pragma once

#include "clipping/CuttingPlanes.h"
#include "system/QRTMetaClass.h"

/// How a support is cut and shown.
class QRTSupportData
{
    QRTDeclareClass(QRTSupportData, QRTNoBase)
public:
    explicit QRTSupportData(int identifier) : _identifier(identifier) {}
    QRTSupportData(const QRTSupportData&) = default;
    QRTSupportData& operator=(const QRTSupportData&) = default;
    virtual ~QRTSupportData() = default;

    /// Answers how many planes there are. The arrays stay its own.
    virtual int GetClippingPlanes(float** points, float** normals, int* mode);
    /// Takes up to six planes.
    virtual void SetClippingPlanes(int count, const float* points, const float* normals, int mode);
    virtual int GetID() const { return _identifier; }
    virtual void SetID(int identifier) { _identifier = identifier; }
    virtual int GetLowlight() const { return _lowlight; }
    virtual void SetLowlight(int on) { _lowlight = on; }

private:
    int _identifier, _lowlight = 0;
    QRTInternal::CuttingPlanes _planes;
};
