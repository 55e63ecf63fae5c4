#pragma once

#include "primitives3d/SolidTurn.h"
#include "primitives3d/compact/QRTVizPrimitive.h"

#include <atomic>
#include <cstdint>

class QRTViz3DEdge;
class QRTVizVertexBuffer;

/// A face in little memory: triangles, strips and fans over the vertices of a buffer. The rep that owns the face knows which buffer
/// that is. All vertices may share one normal.
///
/// Indices have 8, 16 or 32 bits, which are the index types 0, 1 and 2. An index is a **place**: that of a vertex's x among the
/// floats of the buffer, which is three times the number of the vertex. Only a "packed" face keeps numbers, as files do, and Unpack
/// makes places of them. QRTViz3DFaceTrianglesIterator reads and writes indices of both kinds, as numbers unless you ask for
/// places.
///
/// All of it is one block of 4-byte words and indices; what is absent takes no room:
///
///     flags · normal · triangles · strips · fans · place of the fans · strip lengths · fan lengths · indices
///
/// So a triangle takes 3 bytes in small faces, 6 in larger ones, and 12 in very large ones. In a strip it takes a third of that.
class QRTViz3DFace : public QRTVizPrimitive
{
    friend class QRTDmuAccess;

public:
    using QRTVizPrimitive::Draw;
    using QRTVizPrimitive::IsAKindOf;

    QRTViz3DFace() = default;
    QRTViz3DFace(const void* triangles, unsigned triangleCount, const void* strips, unsigned stripCount,
                 const unsigned* stripLengths, const void* fans, unsigned fanCount, const unsigned* fanLengths,
                 unsigned indexType, const float* normal, unsigned char packed); ///< copies the lists and the normal
    QRTViz3DFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips, unsigned stripCount,
                 const unsigned* stripLengths, const unsigned* fans, unsigned fanCount, const unsigned* fanLengths,
                 const float* normal); ///< copies lists of places with 32 bits
    QRTViz3DFace(const QRTViz3DFace& other);
    QRTViz3DFace& operator=(const QRTViz3DFace& other);
    ~QRTViz3DFace() override;

    /// Makes room in an empty face. The caller fills in the normal, the lengths and the indices. Answers how many bytes that takes.
    unsigned Allocate(unsigned triangleCount, void*& triangles, unsigned stripCount, unsigned stripIndexCount,
                      unsigned*& stripLengths, void*& strips, unsigned fanCount, unsigned fanIndexCount,
                      unsigned*& fanLengths, void*& fans, unsigned char withNormal, float*& normal, unsigned indexType,
                      unsigned char packed, unsigned char fromPool);

    /// The lists of the face. Those that it doesn't have are null, with a count of 0. With `unpack` they hold places.
    void Get(void*& triangles, unsigned& triangleCount, void*& strips, unsigned& stripCount, unsigned*& stripLengths,
             void*& fans, unsigned& fanCount, unsigned*& fanLengths, unsigned& indexType, int unpack);
    /// The lists as places with 32 bits, which the face keeps from now on.
    void Get(unsigned*& triangles, unsigned& triangleCount, unsigned*& strips, unsigned& stripCount,
             unsigned*& stripLengths, unsigned*& fans, unsigned& fanCount, unsigned*& fanLengths, float*& normal);
    float* GetNormal() const;  ///< the normal of all vertices; null: each has its own
    unsigned GetNVert() const; ///< how many indices there are
    unsigned GetIndexType() const;
    int IsPacked() const { return Has(Packed); }

    // These functions answer numbers of vertices, or 0 where there are no indices
    unsigned GetMaxIndex() const;
    unsigned GetMinIndex() const;
    void GetIndicesRange(unsigned& min, unsigned& max) const;

    /// E_FAIL: with `check`, an index is too large for this type.
    HRESULT ConvertIndicesTo(unsigned indexType, int check);
    unsigned CompressIndices(); ///< takes the smallest type that fits, and answers it
    void Unpack();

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

    /// The edges round the face. Only faces that can be refined know them.
    virtual HRESULT GetBorderEdges(unsigned& count, QRTViz3DEdge**& edges);

    // Of the solid whose last face it is: see GetSolidTurn
    QRTInternal::SolidTurn GetTurnOfSolid() const { return _turnOfSolid.load(std::memory_order_relaxed); }
    void SetTurnOfSolid(QRTInternal::SolidTurn turn) { _turnOfSolid.store(turn, std::memory_order_relaxed); }

    struct Area
    {
        float size = -1; ///< below 0: nobody asked yet
        std::uint32_t changeCount = 0;
    };
    Area GetArea() const { return _area.load(std::memory_order_relaxed); } ///< see FindWalls
    void SetArea(Area area) { _area.store(area, std::memory_order_relaxed); }

private:
    friend class QRTViz3DFaceTrianglesIterator;

    enum Flags : std::uint32_t {
        NoFlags = 0,
        Triangles = 0x001,
        Strips = 0x002,
        Fans = 0x004,
        Normal = 0x008,
        Indices8 = 0x010,
        Indices16 = 0x020,
        Packed = 0x040,
        Indices32 = 0x080,
        Pooled = 0x100, // the block comes from the array pool
    };
    struct Size;
    struct Lists;

    bool Has(std::uint32_t flags) const { return _block && (*_block & flags); }
    Lists GetLists() const;
    Lists BuildBuffer(const Size& size, std::uint32_t flags);
    void ForgetMeasures(); ///< after a change of its lists
    void Release();
    void StreamAsTriangles(QRTStreamer& streamer) const;

    std::uint32_t* _block = nullptr;
    std::atomic<QRTInternal::SolidTurn> _turnOfSolid = QRTInternal::SolidTurn();
    std::atomic<Area> _area = Area();
};
