/*
 * Destroys what the cache has gathered, each kind in the way it was allocated; materials are
 * shared, so they only lose one reference.
 */
#include "frames/QRTCacheOfDestroyedElements.h"

#include "clipping/l_QRTVisFilter.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/compact/QRTVizPrimitive.h"
#include "primitives3d/compact/QRTVizPrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <cstdlib>

QRTCacheOfDestroyedElements::~QRTCacheOfDestroyedElements()
{
    const auto deleteAll = [](const auto& elements) {
        for (auto* element : elements)
            delete element;
    };
    deleteAll(_primitives);
    for (QRTGraphicMaterial* material : _materials)
        material->Release();
    deleteAll(_vizPrimitives);
    deleteAll(_primitiveSets);
    deleteAll(_vertexBuffers);
    // The two lists of floats are kept apart because free and delete[] can't stand in for each
    // other.
    for (float* values : _mallocedFloats)
        std::free(values);
    for (float* values : _newedFloats)
        delete[] values;
    deleteAll(_filters);
}
