#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "system/RunsOutOfMemory.h"

#include <list>
#include <mutex>

class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTVizPrimitive;
class QRTVizPrimitiveSet;
class QRTVizVertexBuffer;
class l_QRTVisFilter;

/// What was given up while frames may still read it. Every frame under way holds a reference; the last one that ends
/// destroys all of it, kind by kind in the order below. What is added belongs to the cache, and is added once. Its lists need
/// no large blocks: scenes end where memory does, too.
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
    void Add(std::list<T*>& elements, T* element)
    {
        const std::scoped_lock guard(_lock);
        QRTInternal::RunsOutOfMemory(
            [&] { elements.push_back(element); }); // else it is never freed: frames may read it
    }

    std::mutex _lock;
    std::list<QRTGraphicPrimitive*> _primitives;
    std::list<QRTGraphicMaterial*> _materials;
    std::list<QRTVizPrimitive*> _vizPrimitives;
    std::list<QRTVizPrimitiveSet*> _primitiveSets;
    std::list<QRTVizVertexBuffer*> _vertexBuffers;
    std::list<float*> _mallocedFloats, _newedFloats;
    std::list<l_QRTVisFilter*> _filters;
};
