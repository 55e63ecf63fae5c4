/*
 * Fills the buffer's texture coordinates by letting a mapping operator compute them from vertices,
 * normals and UV. Coordinates already there are overwritten in place, even in an array that the
 * buffer only reads.
 */
#include "looks/QRTMappingOperator.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"

/// Into the coordinates that are there, or into new ones, if the buffer owns what it holds.
HRESULT QRTViz3DFaceVertexBuffer::ComputeTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object,
                                                  const float* normal)
{
    const bool areNew = !HasTextures() || _marks.textureDimension != QRTInternal::TextureDimension;
    // SetTextures would refuse KeepTextures on such a buffer, and nobody would free the new array.
    if (areNew && !_marks.ownsArrays)
        return E_FAIL;
    float* const target = areNew ? NewArray(Textures) : GetTextures();
    if (!target)
        return E_FAIL;
    const int vertexCount = static_cast<int>(_vertexCount);
    const int normalCount = normal ? 1 : static_cast<int>(_normalCount);
    const float* const normals = normal ? normal : GetNormals();
    const int uvCount = static_cast<int>(GetNumberOfUV());
    if (object)
        mapping.ComputeTextureCoordinates(GetVertices(), vertexCount, normals, normalCount, GetUV(), uvCount, target,
                                          object);
    else
        mapping.ComputeTextureCoordinates(GetVertices(), vertexCount, normals, normalCount, GetUV(), uvCount, target);
    ResetStorage();
    // KeepTextures hands the new array over without a copy. In the other case the pointer stays
    // the same and only the contents have changed.
    return areNew ? SetTextures(target, QRTInternal::TextureDimension, KeepTextures) : S_OK;
}
