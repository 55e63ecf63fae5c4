#pragma once

#include "basics/QRTVizBaseIUnknown.h"

#include <mutex>
#include <vector>

class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTVizPrimitive;
class QRTVizPrimitiveSet;
class QRTVizVertexBuffer;
class l_QRTVisFilter;

/// What was given up while frames may still read it. Every frame under way holds a reference; the last one that ends
/// destroys all of it, kind by kind in the order below. What is added belongs to the cache, and is added once.
class QRTCacheOfDestroyedElements : public QRTVizBaseIUnknown
{
public:
    QRTCacheOfDestroyedElements() = default;
    QRTCacheOfDestroyedElements(const QRTCacheOfDestroyedElements&) = delete;
    QRTCacheOfDestroyedElements& operator=(const QRTCacheOfDestroyedElements&) = delete;
    ~QRTCacheOfDestroyedElements() override;

    void AddGP(QRTGraphicPrimitive* primitive) { Add(_primitives, primitive); }
    void AddMaterial(QRTGraphicMaterial* material) { Add(_materials, material); } ///< gives up one reference
    void AddVizPrimitive(QRTVizPrimitive* primitive) { Add(_vizPrimitives, primitive); }
    void AddPrimitiveSet(QRTVizPrimitiveSet* set) { Add(_primitiveSets, set); }
    void AddVertexBuffer(QRTVizVertexBuffer* buffer) { Add(_vertexBuffers, buffer); }
    void AddMallocedFloat(float* values) { Add(_mallocedFloats, values); }
    void AddNewedFloat(float* values) { Add(_newedFloats, values); }
    void AddFilter(l_QRTVisFilter* filter) { Add(_filters, filter); }

private:
    template <class T>
    void Add(std::vector<T*>& elements, T* element)
    {
        const std::scoped_lock guard(_lock);
        elements.push_back(element);
    }

    std::mutex _lock;
    std::vector<QRTGraphicPrimitive*> _primitives;
    std::vector<QRTGraphicMaterial*> _materials;
    std::vector<QRTVizPrimitive*> _vizPrimitives;
    std::vector<QRTVizPrimitiveSet*> _primitiveSets;
    std::vector<QRTVizVertexBuffer*> _vertexBuffers;
    std::vector<float*> _mallocedFloats, _newedFloats;
    std::vector<l_QRTVisFilter*> _filters;
};
