#pragma once

#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTVizPrimitive.h"

#include <cstdint>

class QRTViz3DFace;
class QRTVizVertexBuffer;

/// An edge in little memory: a polyline through vertices of a buffer. The rep that owns the edge knows which buffer that is.
/// QRTViz3DFace.h tells what indices are: places, or numbers in a "packed" edge.
///
/// An edge takes 32 bytes, with what the heap adds. These hold two indices, or four with 8 bits each. More of them take a further
/// block. An edge has up to 134,217,727 indices.
class QRTViz3DEdge : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    QRTViz3DEdge() = default;
    /// With `copy` 0 the edge takes over the array, which must come from new[].
    QRTViz3DEdge(const void* indices, unsigned count, unsigned indexType, unsigned char packed, unsigned copy,
                 unsigned char allowInline, unsigned char fromArrayPool);
    /// Takes places with 32 bits. With `copy` 0 the edge takes over the array where it keeps that type.
    QRTViz3DEdge(const unsigned* indices, unsigned count, unsigned indexType, unsigned copy);
    QRTViz3DEdge(const QRTViz3DEdge& other);
    QRTViz3DEdge& operator=(const QRTViz3DEdge& other);
    ~QRTViz3DEdge() override;

    /// Makes room in an empty edge, which the caller fills. Answers the size of the block in bytes, or 0 where the edge itself has
    /// room enough.
    virtual unsigned Allocate(unsigned count, void*& indices, void*& tangents, unsigned indexType,
                              unsigned char packed);
    virtual unsigned Allocate(unsigned count, void*& indices, unsigned indexType, unsigned char packed);
    /// Finds the tangent of each point, with three floats. Edges that don't know their curve answer E_NOTIMPL. With `makeNew` the
    /// tangents stand in a new array, otherwise in that of the caller or of the edge. Where `isNew` is 1, the caller ends the array
    /// by delete[].
    virtual HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer* buffer,
                                    int makeNew);
    /// E_FAIL: with `check`, an index is too large for this type.
    virtual HRESULT ConvertIndicesTo(unsigned indexType, int check);
    virtual void Unpack(); ///< makes places of numbers
    /// E_NOTIMPL: it doesn't know its faces.
    virtual HRESULT GetAdjacentFaces(QRTViz3DFace*& first, QRTViz3DFace*& second);
    /// Replaces the indices by copies of these, which must be places or numbers as the present ones are. E_FAIL: there are none,
    /// and the edge is empty.
    virtual HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType);

    void Get(void*& indices, unsigned& count, unsigned& indexType, int unpack);
    unsigned GetIndexType() const { return _store.indexType; }
    int IsPacked() const { return _store.packed; }
    unsigned GetSize() const { return _store.count; } ///< how many indices there are
    unsigned CompressIndices();                       ///< takes the smallest type that fits, and answers it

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
