#pragma once

#include "basics/QRTVizArrayPool.h"

#include <cstdint>

class QRTGraphicAttributeSet;
class QRTStreamer;
class QRTVizPrimitive;
class QRTVizVertexBuffer;

/// The kinds of primitives in a set. Their look depends on it.
enum QRTVizGeomType : std::int32_t {
    QRTVizBorderEdges,
    QRTVizDarkEdges,
    QRTVizBlendedEdges, ///< edges in the colour of the faces
    QRTVizPoints,
    QRTVizPoints2,
    QRTVizPoints3,
    QRTVizCurves, ///< only clicks find them, as they do the points that follow here
    QRTVizCurves2,
    QRTVizWires,  ///< edges that every view shows
    QRTVizOthers, ///< others, which are drawn one by one
    QRTVizFaces,
    QRTVizEdges,
    QRTVizNoGeomType,
};

/// Primitives of one kind for a QRTVizVertexBufferRep, up to 33,554,431. In a QRTVizSimplePrimitiveSet they all have one look, in a
/// QRTVizExtendedPrimitiveSet each has its own. A set takes 48 bytes, with what the heap adds, and 8 for each primitive.
class QRTVizPrimitiveSet : public QRTVizPooled
{
    friend class QRTDmuAccess;

public:
    QRTVizPrimitiveSet() = default;
    /// The set takes over the array, and also the primitives, unless SetAllocMode(0) is called.
    QRTVizPrimitiveSet(unsigned count, QRTVizPrimitive** primitives, QRTVizGeomType type, unsigned char fromArrayPool);
    QRTVizPrimitiveSet(const QRTVizPrimitiveSet& other); ///< copies the primitives, unless they belong to somebody else
    QRTVizPrimitiveSet& operator=(const QRTVizPrimitiveSet& other);
    virtual ~QRTVizPrimitiveSet();

    /// Ends the set, once no frame reads it any more.
    void Destroy();

    QRTVizGeomType GetGeomType() const { return static_cast<QRTVizGeomType>(_geomType); }
    unsigned GetNumberOfPrimitives() const { return _count; }
    QRTVizPrimitive* GetPrimitive(unsigned i) const { return i < _count && _primitives ? _primitives[i] : nullptr; }
    int GetAllocMode() const { return _ownsPrimitives; } ///< 1: the set owns its primitives
    void SetAllocMode(int owned) { _ownsPrimitives = owned & 1; }

    virtual void Stream(QRTStreamer& streamer, int withTag);
    virtual void UnStream(QRTStreamer& streamer); ///< reads a new set, whose tag has been read before

    /// Call it where a set meets its buffer. A set from a file loses the primitives that name vertices which the buffer doesn't
    /// have.
    void CheckAgainst(const QRTVizVertexBuffer& buffer);

    /// The look of all primitives; null: each has its own.
    virtual const QRTGraphicAttributeSet* GetGraphicAttributeSet() const;
    virtual const QRTGraphicAttributeSet* GetGraphicAttributeSet(unsigned i) const;
    virtual int WithGAS() const; ///< 1: each primitive has its own look

protected:
    enum StreamTag : unsigned char { SimpleTag = 1, ExtendedTag };

    /// False: files know no such primitive, and leave it out together with its look.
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
