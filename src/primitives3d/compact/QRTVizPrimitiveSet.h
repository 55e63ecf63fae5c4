#pragma once

#include "basics/QRTVizArrayPool.h"

#include <cstdint>

class QRTGraphicAttributeSet;
class QRTStreamer;
class QRTVizPrimitive;
class QRTVizVertexBuffer;

/// What the primitives of a set are. A rep that draws from a vertex buffer chooses their look by it.
enum QRTVizGeomType : std::int32_t {
    QRTVizBorderEdges,
    QRTVizDarkEdges,
    QRTVizBlendedEdges, ///< with the colour of the faces
    QRTVizPoints,
    QRTVizPoints2,
    QRTVizPoints3,
    QRTVizCurves, ///< only for renders that pick, like the points that come after them
    QRTVizCurves2,
    QRTVizWires,  ///< edges that are shown always
    QRTVizOthers, ///< drawn one by one
    QRTVizFaces,
    QRTVizEdges,
    QRTVizNoGeomType,
};

/// Packed primitives of one kind, for a rep that draws them from one vertex buffer: at most 33,554,431. A set takes 48
/// bytes with what the heap adds, and 8 a primitive. QRTVizSimplePrimitiveSet has one look for all of them,
/// QRTVizExtendedPrimitiveSet one for each.
class QRTVizPrimitiveSet : public QRTVizPooled
{
    friend class QRTDmuAccess;

public:
    QRTVizPrimitiveSet() = default;
    /// The array becomes the set's, and so do the primitives unless SetAllocMode says otherwise.
    QRTVizPrimitiveSet(unsigned count, QRTVizPrimitive** primitives, QRTVizGeomType type, unsigned char fromArrayPool);
    QRTVizPrimitiveSet(const QRTVizPrimitiveSet& other); ///< with duplicates of primitives that the other one owns
    QRTVizPrimitiveSet& operator=(const QRTVizPrimitiveSet& other);
    virtual ~QRTVizPrimitiveSet();

    /// Now, or after the frames that may still read it.
    void Destroy();

    QRTVizGeomType GetGeomType() const { return static_cast<QRTVizGeomType>(_geomType); }
    unsigned GetNumberOfPrimitives() const { return _count; }
    QRTVizPrimitive* GetPrimitive(unsigned i) const { return i < _count && _primitives ? _primitives[i] : nullptr; }
    int GetAllocMode() const { return _ownsPrimitives; } ///< 1: the primitives end with the set
    void SetAllocMode(int owned) { _ownsPrimitives = owned & 1; }

    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer); ///< into a new set; the tag is read already

    /// Asked by whoever brings a set and its buffer together. A set that was read loses, once, the primitives that name
    /// vertices which the buffer does not have.
    void CheckAgainst(const QRTVizVertexBuffer& buffer);

    virtual const QRTGraphicAttributeSet* GetGraphicAttributeSet() const; ///< of all of them; null: each has its own
    virtual const QRTGraphicAttributeSet* GetGraphicAttributeSet(unsigned i) const;
    virtual int WithGAS() const; ///< 1: each primitive has a look of its own

protected:
    enum StreamTag : unsigned char { SimpleTag = 1, ExtendedTag };

    /// Entries without a primitive that streams know are left out of a record, and their looks with them.
    bool IsStreamed(unsigned i) const;

    /// For arrays that belong to the set, with one element a primitive.
    template <class T>
    void FreeArray(T* array) const
    {
        if (_fromArrayPool)
            QRTVizArrayPool::FreeArray(std::size_t{_count} * sizeof(T), array);
        else
            delete[] array;
    }

private:
    static constexpr unsigned LargestCount = (1u << 25) - 1;

    void Copy(const QRTVizPrimitiveSet& other);
    void Clear();

    QRTVizPrimitive** _primitives = nullptr;
    std::int32_t _geomType : 5 = QRTVizNoGeomType;
    std::uint32_t _ownsPrimitives : 1 = 1;
    std::uint32_t _fromArrayPool : 1 = 0;
    std::uint32_t _count : 25 = 0;
    bool _isUnchecked = false;
};
