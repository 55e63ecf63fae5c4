#pragma once

#include <cstddef>
#include <cstdint>

class QRTStreamer;

namespace QRTInternal {

/// The width of an index: 8, 16 or 32 bits.
enum IndexType : std::uint32_t { Index8, Index16, Index32 };

constexpr std::uint32_t BytesOfIndex(std::uint32_t type)
{
    return 1u << type;
}
constexpr std::uint32_t NarrowestIndexType(std::uint32_t largest)
{
    return largest < 1u << 8 ? Index8 : largest < 1u << 16 ? Index16 : Index32;
}

inline constexpr std::uint32_t FloatsOfVertex = 3;

/// The width that places take when the largest vertex number is this one.
constexpr std::uint32_t GetTypeOfPlaces(std::uint32_t largestNumber)
{
    return largestNumber > 0xFFFFFFFF / FloatsOfVertex ? Index32 : NarrowestIndexType(FloatsOfVertex * largestNumber);
}

/// The indices of a packed face or edge, wherever they stand. This is the one place that knows their two forms:
///
///     number   of a vertex: 0, 1, 2, …                      in streams, and in primitives that are "packed"
///     place    of its x among the floats of the vertices:   in all other primitives, and for callers that ask for it
///              0, 3, 6, …
class PackedIndices
{
public:
    PackedIndices(void* data, std::uint32_t type, std::size_t count) : _data(data), _count(count), _type(type) {}

    void* GetData() const { return _data; }
    const void* GetAddress(std::size_t i) const { return static_cast<std::byte*>(_data) + i * BytesOfIndex(_type); }
    std::uint32_t GetType() const { return _type; }
    std::uint32_t Get(std::size_t i) const;
    void Set(std::size_t i, std::uint32_t value); ///< keeps the low bits of what is too wide

    std::uint32_t GetLargest() const; ///< 0 without indices
    std::uint32_t GetSmallest() const;
    bool AreWithin(std::uint32_t vertexCount, bool arePlaces) const; ///< all name one of so many vertices

    void CopyTo(void* data, std::uint32_t type) const; ///< keeps the low bits of what is too wide
    void MakePlaces();                                 ///< of numbers; they must fit

    void Stream(QRTStreamer& streamer, bool arePlaces) const;
    void UnStream(QRTStreamer& streamer, bool asPlaces);

private:
    void* _data;
    std::size_t _count;
    std::uint32_t _type;
};

/// How a caller wants to see the indices of a primitive: as numbers, or as places.
class IndexForm
{
public:
    std::uint32_t FromStored(std::uint32_t index, bool isPlace) const
    {
        return isPlace == _asPlaces ? index : _asPlaces ? index * FloatsOfVertex : index / FloatsOfVertex;
    }
    std::uint32_t ToStored(std::uint32_t value, bool isPlace) const
    {
        return isPlace == _asPlaces ? value : _asPlaces ? value / FloatsOfVertex : value * FloatsOfVertex;
    }
    bool AsPlaces() const { return _asPlaces; }
    void SetAsPlaces(bool on) { _asPlaces = on; }

private:
    bool _asPlaces = false;
};

} // namespace QRTInternal
