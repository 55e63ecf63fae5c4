// The record:
//
//   kind                  a byte: 1 one look for all, 2 a look for each
//   geometry type         compact, like the next one
//   primitive count
//   primitives            each with its tag
//   looks                 two words for all of them, or for each

#include "primitives3d/compact/QRTVizPrimitiveSet.h"

#include "basics/EndAfterFrames.h"
#include "looks/ColorEntries.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFixedPlan.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "streams/QRTStreamer.h"

#include <algorithm>
#include <utility>

namespace {

/// Null: a set does not read such a record.
QRTVizPrimitive* NewPrimitive(unsigned char tag)
{
    switch (tag) {
    case QRTVizPrimitive::FaceTag:
        return new QRTViz3DFace;
    case QRTVizPrimitive::EdgeTag:
        return new QRTViz3DEdge;
    case QRTVizPrimitive::LineTag:
        return new QRTViz3DLine;
    case QRTVizPrimitive::MarkerTag:
        return new QRTViz3DMarker;
    case QRTVizPrimitive::FixedPlanTag:
        return new QRTViz3DFixedPlan;
    default:
        return nullptr;
    }
}

void WriteLook(QRTStreamer& streamer, const QRTGraphicAttributeSet& attribute)
{
    streamer.WriteULong(attribute.GetLookWord());
    streamer.WriteULong(attribute.GetColorWord());
}

QRTGraphicAttributeSet ReadLook(QRTStreamer& streamer)
{
    unsigned look, color;
    streamer.ReadULong(look);
    streamer.ReadULong(color);
    return {look, color};
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVizPrimitiveSet::QRTVizPrimitiveSet(unsigned count, QRTVizPrimitive** primitives, QRTVizGeomType type,
                                       unsigned char fromArrayPool)
    : _primitives(primitives), _geomType(type), _fromArrayPool(fromArrayPool != 0), _count(count)
{}

// The members start from their defaults here, so Copy finds nothing to free. _fromArrayPool stays
// 0, because the copied array comes from new, whatever the source used.
QRTVizPrimitiveSet::QRTVizPrimitiveSet(const QRTVizPrimitiveSet& other) : QRTVizPooled(other)
{
    Copy(other);
}

QRTVizPrimitiveSet& QRTVizPrimitiveSet::operator=(const QRTVizPrimitiveSet& other)
{
    if (this != &other) {
        Clear();
        Copy(other);
    }
    return *this;
}

QRTVizPrimitiveSet::~QRTVizPrimitiveSet()
{
    Clear();
}

// Expects a set that is new or has been cleared: an array still held in _primitives would be
// overwritten without being freed.
void QRTVizPrimitiveSet::Copy(const QRTVizPrimitiveSet& other)
{
    _geomType = other._geomType;
    _ownsPrimitives = other._ownsPrimitives;
    _isUnchecked = other._isUnchecked;
    if (!other._primitives)
        return;
    _primitives = new QRTVizPrimitive*[other._count];
    _count = other._count;
    // An owning copy gets duplicates, so that each set can destroy its own primitives. Otherwise
    // both sets point to the same ones, which Clear leaves alone. Null slots stay null, which
    // keeps every primitive at its index.
    std::transform(other._primitives, other._primitives + _count, _primitives, [this](QRTVizPrimitive* primitive) {
        return primitive && _ownsPrimitives ? primitive->Duplicate() : primitive;
    });
}

void QRTVizPrimitiveSet::Clear()
{
    if (_primitives && _ownsPrimitives)
        for (unsigned i = 0; i < _count; ++i)
            if (_primitives[i])
                _primitives[i]->Destroy();
    // Has to come before the resets below, as FreeArray looks at _fromArrayPool to choose the way
    // and at _count for the size: 10 primitives with pointers of 8 bytes make 80 bytes for the
    // pool.
    FreeArray(_primitives);
    _primitives = nullptr;
    _fromArrayPool = 0;
    _count = 0;
}

void QRTVizPrimitiveSet::Destroy()
{
    if (!QRTInternal::EndAfterFrames(this))
        delete this;
}

// --- Looks -----------------------------------------------------------------------------------------------------------

const QRTGraphicAttributeSet* QRTVizPrimitiveSet::GetGraphicAttributeSet() const
{
    return nullptr;
}

const QRTGraphicAttributeSet* QRTVizPrimitiveSet::GetGraphicAttributeSet(unsigned) const
{
    return nullptr;
}

int QRTVizPrimitiveSet::WithGAS() const
{
    return _geomType == QRTVizCurves2 || _geomType == QRTVizWires || _geomType == QRTVizOthers;
}

// --- Stream ----------------------------------------------------------------------------------------------------------

bool QRTVizPrimitiveSet::IsStreamed(unsigned i) const
{
    const QRTVizPrimitive* const primitive = GetPrimitive(i);
    return primitive && primitive->HasStreamRecord();
}

void QRTVizPrimitiveSet::Stream(QRTStreamer& streamer, int)
{
    // The count goes in front of the primitives, so those to be written are counted in a pass of
    // their own. Of 5 primitives, one null and one without a record, 3 are announced.
    unsigned count = 0;
    for (unsigned i = 0; i < _count; ++i)
        count += IsStreamed(i);
    streamer.WriteUInt(static_cast<unsigned>(_geomType));
    streamer.WriteUInt(count);
    for (unsigned i = 0; i < _count; ++i)
        if (IsStreamed(i))
            _primitives[i]->Stream(streamer, 1);
}

void QRTVizPrimitiveSet::UnStream(QRTStreamer& streamer)
{
    Clear();
    unsigned type, count;
    streamer.ReadUInt(type);
    streamer.ReadUInt(count);
    _geomType = static_cast<std::int32_t>(type);
    // Both checks come before the allocation, so a damaged count can't ask for a huge array.
    // LargestCount, 33,554,431, is also the most that the 25 bits of _count hold. After a failure
    // the set has no primitives.
    if (count > LargestCount || !streamer.HasBytes(count)) { // a tag each at least
        streamer.SetCorrupted();
        return;
    }
    // The slots start as null and the count is set at once, so the set can be cleared even if
    // reading a primitive throws.
    _primitives = new QRTVizPrimitive* [count] {};
    _count = count;
    _isUnchecked = true;
    for (unsigned i = 0; i < count; ++i) {
        unsigned char tag;
        streamer.ReadUChar(tag);
        // A set of QRTVizFaces takes nothing but faces: an edge tag in it yields null, which marks
        // the stream as corrupted and leaves the slot empty.
        const bool isExpected = tag == QRTVizPrimitive::FaceTag || GetGeomType() != QRTVizFaces; // reps rely on it
        _primitives[i] = isExpected ? NewPrimitive(tag) : nullptr;
        if (_primitives[i])
            _primitives[i]->UnStream(streamer);
        else
            streamer.SetCorrupted();
    }
}

void QRTVizPrimitiveSet::CheckAgainst(const QRTVizVertexBuffer& buffer)
{
    // The exchange clears the flag, so only the first call after UnStream does the work and later
    // ones return at once.
    if (!std::exchange(_isUnchecked, false))
        return;
    for (unsigned i = 0; i < _count; ++i)
        if (_primitives[i] && !_primitives[i]->FitsInto(buffer)) {
            // The slot becomes null and isn't removed, so the indices of the other primitives, and
            // of their looks, don't shift.
            _primitives[i]->Destroy();
            _primitives[i] = nullptr;
        }
}

// --- One look for all ------------------------------------------------------------------------------------------------

QRTVizSimplePrimitiveSet::QRTVizSimplePrimitiveSet(unsigned count, QRTVizPrimitive** primitives,
                                                   const QRTGraphicAttributeSet* attribute, QRTVizGeomType type,
                                                   unsigned char fromArrayPool)
    : QRTVizPrimitiveSet(count, primitives, type, fromArrayPool)
{
    if (attribute)
        _attribute = *attribute;
    else
        ComputeAttribute();
}

// Runs in the body of the constructor, when the base class already knows the kind. The three kinds
// of points get PlainType, all others LineType; the remaining values are the same for both.
void QRTVizSimplePrimitiveSet::ComputeAttribute()
{
    constexpr unsigned UsualThickness = 2, UsualLineType = 1;
    const QRTVizGeomType type = GetGeomType();
    const bool arePoints = type == QRTVizPoints || type == QRTVizPoints2 || type == QRTVizPoints3;
    _attribute.SetType(arePoints ? QRTGraphicAttributeSet::PlainType : QRTGraphicAttributeSet::LineType);
    _attribute.SetThickness(UsualThickness);
    _attribute.SetLineType(UsualLineType);
    _attribute.SetColor(QRTColorEntry::Black);
    _attribute.SetColorRGBA(255);
}

void QRTVizSimplePrimitiveSet::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(SimpleTag);
    QRTVizPrimitiveSet::Stream(streamer, 0);
    WriteLook(streamer, _attribute);
}

void QRTVizSimplePrimitiveSet::UnStream(QRTStreamer& streamer)
{
    QRTVizPrimitiveSet::UnStream(streamer);
    _attribute = ReadLook(streamer);
}

// --- A look for each -------------------------------------------------------------------------------------------------

QRTVizExtendedPrimitiveSet::QRTVizExtendedPrimitiveSet(unsigned count, QRTVizPrimitive** primitives,
                                                       QRTGraphicAttributeSet* attributes, QRTVizGeomType type,
                                                       unsigned char fromArrayPool)
    : QRTVizPrimitiveSet(count, primitives, type, fromArrayPool), _attributes(attributes)
{}

QRTVizExtendedPrimitiveSet::QRTVizExtendedPrimitiveSet(const QRTVizExtendedPrimitiveSet& other)
    : QRTVizPrimitiveSet(other)
{
    CopyAttributes(other);
}

QRTVizExtendedPrimitiveSet& QRTVizExtendedPrimitiveSet::operator=(const QRTVizExtendedPrimitiveSet& other)
{
    if (this != &other) {
        // The old looks go first, while _count and _fromArrayPool still describe them: the
        // assignment of the base class resets both.
        FreeArray(_attributes);
        QRTVizPrimitiveSet::operator=(other);
        CopyAttributes(other);
    }
    return *this;
}

QRTVizExtendedPrimitiveSet::~QRTVizExtendedPrimitiveSet()
{
    // Runs before the destructor of the base class, whose Clear resets the count and the pool flag
    // that FreeArray needs.
    FreeArray(_attributes);
}

// Has to follow the copy of the base class, since GetNumberOfPrimitives gives the length. The
// former array must have been freed already.
void QRTVizExtendedPrimitiveSet::CopyAttributes(const QRTVizExtendedPrimitiveSet& other)
{
    _attributes = nullptr;
    if (!other._attributes)
        return;
    _attributes = new QRTGraphicAttributeSet[GetNumberOfPrimitives()];
    std::copy_n(other._attributes, GetNumberOfPrimitives(), _attributes);
}

const QRTGraphicAttributeSet* QRTVizExtendedPrimitiveSet::GetGraphicAttributeSet(unsigned i) const
{
    return _attributes && i < GetNumberOfPrimitives() ? _attributes + i : nullptr;
}

void QRTVizExtendedPrimitiveSet::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag)
        streamer.WriteUChar(ExtendedTag);
    QRTVizPrimitiveSet::Stream(streamer, 0);
    // Looks are left out for the same primitives as in the base class, so the third look read
    // belongs to the third primitive read. A set without looks writes a default one for each,
    // which keeps the record complete.
    for (unsigned i = 0; i < GetNumberOfPrimitives(); ++i)
        if (IsStreamed(i))
            WriteLook(streamer, _attributes ? _attributes[i] : QRTGraphicAttributeSet());
}

void QRTVizExtendedPrimitiveSet::UnStream(QRTStreamer& streamer)
{
    // As in the assignment, this can't wait until the base class has cleared the count.
    FreeArray(_attributes);
    _attributes = nullptr;
    QRTVizPrimitiveSet::UnStream(streamer);
    _attributes = new QRTGraphicAttributeSet[GetNumberOfPrimitives()];
    // Each look needs 8 bytes. Where fewer are left, the loop stops and the remaining looks keep
    // their defaults. After a rejected count there are 0 primitives, and nothing is read here.
    for (unsigned i = 0; i < GetNumberOfPrimitives() && streamer.HasBytes(2 * sizeof(unsigned)); ++i)
        _attributes[i] = ReadLook(streamer);
}
