#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"

/// There are no mapping operators yet.
HRESULT QRTViz3DFaceVertexBuffer::ComputeTextures(const QRTMappingOperator&, const QRTBaseUnknown*, const float*)
{
    return E_FAIL;
}
