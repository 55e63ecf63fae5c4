#pragma once

#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizPrimitive.h"

#include <cstdint>

class QRTViz3DFace;
class QRTVizVertexBuffer;

/// A polyline along a tessellated surface: indices into the vertices of a buffer, which the owner of the edge pairs with
/// it. Indices are what they are in a face (QRTViz3DFace.h): places, or numbers in an edge that is "packed".
///
/// An edge takes 32 bytes with what the heap adds. Two indices stand in it, as straight edges have, and up to four of 8
/// bits; more take a block of their own, at most 134,217,727.
class QRTViz3DEdge : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    QRTViz3DEdge() = default;
    /// Without `copy` the edge takes the array over, which was made by new[].
    QRTViz3DEdge(const void* indices, unsigned count, unsigned indexType, unsigned char packed, unsigned copy,
                 unsigned char allowInline, unsigned char fromArrayPool);
    /// Of places of 32 bits. The edge takes the array over without `copy`, if it is to keep that type.
    QRTViz3DEdge(const unsigned* indices, unsigned count, unsigned indexType, unsigned copy);
    QRTViz3DEdge(const QRTViz3DEdge& other);
    QRTViz3DEdge& operator=(const QRTViz3DEdge& other);
    ~QRTViz3DEdge() override;

    /// Room in an empty edge, for the caller to fill. Returns the bytes of the block: 0 when the indices stand in the edge.
    virtual unsigned Allocate(unsigned count, void*& indices, void*& tangents, unsigned indexType,
                              unsigned char packed);
    virtual unsigned Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed);
    /// Three floats a point, for edges that know their curve; others answer E_NOTIMPL. With `makeNew` they come in a new
    /// array, else in the caller's or the edge's own. `isNew`: the caller calls delete[].
    virtual HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer* buffer,
                                    int makeNew);
    virtual HRESULT ConvertIndicesTo(unsigned indexType, int check); ///< E_FAIL: checked, and one would not fit
    virtual void Unpack();                                           ///< numbers become places
    virtual HRESULT GetAdjacentFaces(QRTViz3DFace*& first, QRTViz3DFace*& second); ///< E_NOTIMPL
    /// Other indices, copied, in the form that the edge has. Without any it is empty, and E_FAIL says so.
    virtual HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType);

    void Get(void*& indices, unsigned& count, unsigned& indexType, int unpack);
    unsigned GetIndexType() const { return _store.indexType; }
    int IsPacked() const { return _store.packed; }
    unsigned GetSize() const { return _store.count; } ///< the number of indices
    unsigned CompressIndices();                       ///< to the narrowest type, which is returned

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Draw(QRTRender& render) override;
    int DetailCulling(QRTRender* render) override;
    bool FitsInto(const QRTVizVertexBuffer& buffer) const override;
    bool HasStreamRecord() const override { return true; }
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void Empty() override;

protected:
    /// The indices, in the edge itself or in an array.
    struct Store
    {
        union
        {
            void* array = nullptr;
            std::uint32_t inlineIndices[2];
        };
        std::uint32_t count : 27 = 0;
        std::uint32_t fromArrayPool : 1 = 0;
        std::uint32_t isInline : 1 = 0;
        std::uint32_t indexType : 2 = 2;
        std::uint32_t packed : 1 = 0;

        void* Make(unsigned count, unsigned indexType, bool allowInline); ///< in an empty store, to be filled
        void Release();
        void* GetData() { return isInline ? inlineIndices : array; }
        QRTInternal::PackedIndices GetIndices() const;
        static bool FitsInline(unsigned count, unsigned indexType);
        std::size_t GetBytes() const;
    };
    const Store& GetStore() const { return _store; }
    virtual unsigned GetMaxIndex() const; ///< as it is stored

private:
    friend class QRTViz3DEdgeIndicesIterator;

    QRTInternal::PackedIndices GetIndices() const { return _store.GetIndices(); }
    void Replace(Store store); ///< gives the former one up

    Store _store;
};
