/*
 * Gives primitives their shared base: a reference count, a model id, an optional decoration of
 * bytes, and the reading and writing of these in a stream. The decoration pointer has three
 * states: null for none, the address of `unknownDecoration` for one whose content is unknown, or
 * an owned block that starts with its size. Setting, copying, dropping and streaming all have to
 * tell these apart. `Stream`, `UnStream` and `Skip` must agree on the same fields, versions and
 * order, or whatever follows in the stream is misread.
 */
#include "foundation/QRTGraphicPrimitive.h"

#include "basics/EndAfterFrames.h"
#include "basics/QRTVizMetaClass.h"
#include "foundation/QRTDynamicGP.h"
#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "threads/QRTMemoryPools.h"

#include <algorithm>
#include <cstring>

namespace {

// Written in place of a size to mark an unknown decoration. A real size must therefore stay below
// it, which is why the largest is 0xFFFE, or 65,534 bytes.
constexpr std::uint16_t UnknownInStream = 0xFFFF;
constexpr int LargestDecoration = 0xFFFE;
constexpr std::uint8_t NoRecord = 255;

// Only the address counts. It does not come from `new` and has no size in front, so it must be
// neither deleted nor passed to `SizeOfDecoration`.
char unknownDecoration;

std::uint16_t SizeOfDecoration(const char* decoration)
{
    std::uint16_t size;
    std::memcpy(&size, decoration, sizeof size);
    return size;
}

// The block holds two bytes of size, then the data: a size of 5 takes 7 bytes, with the data from
// offset 2 on. The sum is computed as `std::size_t`, so the largest size does not wrap round. The
// caller still has to fill in the data.
char* NewDecoration(std::uint16_t size)
{
    char* const decoration = new char[sizeof size + size];
    std::memcpy(decoration, &size, sizeof size);
    return decoration;
}

void SkipBytes(QRTStreamer& streamer, int count)
{
    if (streamer.HasBytes(count))
        streamer.Advance(count);
}

} // namespace

void* QRTGraphicPrimitive::operator new(std::size_t size)
{
    return QRTInternal::NeedBlock(QRTSpecializedNew(size));
}

void* QRTGraphicPrimitive::operator new(std::size_t size, void* pool, void* hint, int kind)
{
    return QRTInternal::NeedBlock(QRTSpecializedNew(size, pool, hint, kind));
}

void QRTGraphicPrimitive::operator delete(void* block)
{
    QRTSpecializedDelete(block);
}

// The counterpart of the `new` with three extra arguments. The language calls it only when a
// constructor throws after that `new`.
void QRTGraphicPrimitive::operator delete(void* block, void*, void*, int)
{
    QRTSpecializedDelete(block);
}

QRTGraphicPrimitive::QRTGraphicPrimitive(const QRTGraphicPrimitive& other)
    : QRTBaseUnknown(other), _geometricModelId(other._geometricModelId)
{
    CopyDecoration(other);
}

QRTGraphicPrimitive& QRTGraphicPrimitive::operator=(const QRTGraphicPrimitive& other)
{
    // Without this test, assigning a primitive to itself would drop the decoration before it could
    // be copied.
    if (this != &other) {
        _geometricModelId = other._geometricModelId;
        DropDecoration();
        CopyDecoration(other);
    }
    return *this;
}

QRTGraphicPrimitive::~QRTGraphicPrimitive()
{
    DropDecoration();
}

// --- Kind ------------------------------------------------------------------------------------------------------------

int QRTGraphicPrimitive::IsAKindOf(const QRTVizMetaClassList& kinds) const
{
    return MetaClass().IsAKindOf(kinds);
}

int QRTGraphicPrimitive::IsAKindOf(const QRTVizMetaClass& kind) const
{
    return MetaClass().IsAKindOf(kind);
}

const QRTVizMetaClass& QRTGraphicPrimitive::MetaClass() const
{
    return QRTVizMetaPrimitive;
}

const char* QRTGraphicPrimitive::VizIsA() const
{
    return "QRTGraphicPrimitive";
}

void QRTGraphicPrimitive::ComputeTextureCoordinates(const QRTMappingOperator&) {}
void QRTGraphicPrimitive::Empty() {}
void QRTGraphicPrimitive::ResetDLs() {}
void QRTGraphicPrimitive::SetVizPrimitive(QRTVizPrimitive*, int) {}

// The default lets the primitive be drawn and does not look at the render, which may be null here.
int QRTGraphicPrimitive::DetailCulling(QRTRender*)
{
    return 1;
}

QRTVizPrimitive* QRTGraphicPrimitive::GetVizPrimitive(int& created)
{
    // Tells the caller that there is nothing to end.
    created = 0;
    return nullptr;
}

// --- Life ------------------------------------------------------------------------------------------------------------

std::uint32_t QRTGraphicPrimitive::AddRef()
{
    return ++_references;
}

std::uint32_t QRTGraphicPrimitive::Release()
{
    // The count goes down by one but not below 0; when another thread changes it in between, the
    // exchange fails, reloads `count` and tries again. From 2 the answer is 1. From 1 this call
    // alone ends the primitive and answers 0. From 0 nothing happens. The answer comes from the
    // local `count`, as the object may be gone by then.
    std::uint32_t count = _references;
    while (count && !_references.compare_exchange_weak(count, count - 1)) {
    }
    if (count == 1)
        Destroy(this);
    return count ? count - 1 : 0;
}

void QRTGraphicPrimitive::Destroy(QRTGraphicPrimitive* primitive)
{
    // Either the helper takes over the primitive or it is deleted at once; doing both would end it
    // twice. The reference count is not looked at here.
    if (!QRTInternal::EndAfterFrames(primitive))
        delete primitive;
}

// --- Decoration ------------------------------------------------------------------------------------------------------

void QRTGraphicPrimitive::CopyDecoration(const QRTGraphicPrimitive& other)
{
    // Overwrites the pointer without freeing it, so the primitive must hold no block of its own
    // when this is called. Null and the unknown marker are taken over as they are; real bytes get
    // a block of their own, since each primitive deletes its own.
    _decoration = other._decoration;
    if (!_decoration || _decoration == &unknownDecoration)
        return;
    const std::uint16_t size = SizeOfDecoration(other._decoration);
    _decoration = NewDecoration(size);
    std::copy_n(other._decoration + sizeof size, size, _decoration + sizeof size);
}

void QRTGraphicPrimitive::DropDecoration()
{
    // The marker is static storage and must not reach `delete[]`; null may. Clearing the pointer
    // afterwards lets the function be called again without effect.
    if (_decoration != &unknownDecoration)
        delete[] _decoration;
    _decoration = nullptr;
}

const char* QRTGraphicPrimitive::GetUnknownDecoration()
{
    return &unknownDecoration;
}

void QRTGraphicPrimitive::SetDecoration(const char* data, int size)
{
    // The marker is recognised by its address, and `size` is ignored for it.
    if (data == &unknownDecoration) {
        DropDecoration();
        _decoration = &unknownDecoration;
    } else if (0 <= size && size <= LargestDecoration && (data || size == 0)) {
        // The new block is filled before the old one goes, so a failed allocation leaves the
        // former decoration in place. A size of 0 still makes a block, and `IsDecoration` then
        // answers 1.
        char* const decoration = NewDecoration(size);
        std::copy_n(data, size, decoration + sizeof(std::uint16_t));
        DropDecoration();
        _decoration = decoration;
    }
}

HRESULT QRTGraphicPrimitive::GetDecoration(char*& data, int& size) const
{
    data = nullptr;
    size = 0;
    if (!_decoration)
        return E_FAIL;
    // Success with null and 0 stands for an unknown decoration as well as for an empty one.
    if (_decoration == &unknownDecoration)
        return S_OK;
    size = SizeOfDecoration(_decoration);
    if (size > 0) {
        data = new char[size];
        std::copy_n(_decoration + sizeof(std::uint16_t), size, data);
    }
    return S_OK;
}

// --- Stream ----------------------------------------------------------------------------------------------------------

void QRTGraphicPrimitive::Stream(QRTStreamer& streamer, int withTag)
{
    if (withTag) {
        // With a tag this single byte is all that is written; no fields follow it.
        streamer.WriteUChar(NoRecord);
        return;
    }
    const int version = streamer.GetCurrentVersion();
    // The newer format is tested first, because its versions would pass the second test too.
    // Streams older than both carry no id.
    if (version >= QRTStreamVersion::PlainModelIds)
        streamer.WriteLong(_geometricModelId);
    else if (version >= QRTStreamVersion::ModelIds)
        streamer.WriteInt(_geometricModelId);
    if (version < QRTStreamVersion::Decorations)
        return;
    if (!_decoration || _decoration == &unknownDecoration) {
        // 0 stands for no decoration. An empty one also writes 0 below, and so reads back as none.
        streamer.WriteUShort(_decoration ? UnknownInStream : 0);
        return;
    }
    const std::uint16_t size = SizeOfDecoration(_decoration);
    streamer.WriteUShort(size);
    streamer.WriteChar(_decoration + sizeof size, size);
}

/// 0: the stream is older than these numbers.
static int ReadModelId(QRTStreamer& streamer)
{
    int id = 0;
    if (streamer.GetCurrentVersion() >= QRTStreamVersion::PlainModelIds)
        streamer.ReadLong(id);
    else if (streamer.GetCurrentVersion() >= QRTStreamVersion::ModelIds)
        streamer.ReadInt(id);
    return id;
}

/// A size of 1 stands for an unknown decoration too: its one byte means nothing.
void QRTGraphicPrimitive::UnStream(QRTStreamer& streamer)
{
    const int version = streamer.GetCurrentVersion();
    const int id = ReadModelId(streamer);
    // An older stream has no id to offer, so the present one stays instead of becoming 0.
    if (version >= QRTStreamVersion::ModelIds)
        _geometricModelId = id;
    if (version < QRTStreamVersion::Decorations)
        return;

    // The former decoration goes even if the stream turns out to hold none.
    DropDecoration();
    std::uint16_t size = 0;
    streamer.ReadUShort(size);
    if (size == 1)
        SkipBytes(streamer, 1);
    if (size == 1 || size == UnknownInStream) {
        _decoration = &unknownDecoration;
    } else if (size > 0 && !streamer.IsCorrupted()) {
        _decoration = NewDecoration(size);
        streamer.ReadChar(_decoration + sizeof size, size);
        // A read that failed may have left part of the block unfilled, so the whole decoration is
        // dropped.
        if (streamer.IsCorrupted())
            DropDecoration();
    }
}

void QRTGraphicPrimitive::Skip(QRTStreamer& streamer)
{
    // The id is read just to move the stream past it.
    ReadModelId(streamer);
    if (streamer.GetCurrentVersion() < QRTStreamVersion::Decorations)
        return;
    std::uint16_t size = 0;
    streamer.ReadUShort(size);
    // No bytes follow the marker, whereas a size of 5 is followed by 5 bytes to pass over.
    if (size != UnknownInStream)
        SkipBytes(streamer, size);
}

// --- Dynamic primitives ----------------------------------------------------------------------------------------------

void QRTDynamicGP::Draw(QRTRender& render)
{
    render.DrawDynamicGP(*this);
}
