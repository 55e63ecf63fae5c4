/*
 * Reads, rewrites and streams an array of indices whose width is known only at run time. With
 * turns the bare pointer and the type into a typed span, and the methods pass it their work as a
 * lambda that is compiled for each width. The memory belongs to the caller: nothing here
 * allocates, frees or checks a position against the count.
 */
#include "primitives3d/compact/PackedIndices.h"

#include "streams/QRTStreamer.h"

#include <algorithm>
#include <span>

namespace QRTInternal {

namespace {

/// Calls `use` with the indices as what they are.
template <class Use>
auto With(void* data, std::uint32_t type, std::size_t count, Use use)
{
    // All branches must return the same type, or the deduced return type does not compile. That is
    // why the lambdas widen their results to 32 bits.
    switch (type) {
    case Index8:
        return use(std::span(static_cast<std::uint8_t*>(data), count));
    case Index16:
        return use(std::span(static_cast<std::uint16_t*>(data), count));
    default:
        return use(std::span(static_cast<std::uint32_t*>(data), count));
    }
}

} // namespace

std::uint32_t PackedIndices::Get(std::size_t i) const
{
    return With(_data, _type, _count, [i](auto indices) { return std::uint32_t{indices[i]}; });
}

void PackedIndices::Set(std::size_t i, std::uint32_t value)
{
    With(_data, _type, _count, [=]<class Index>(std::span<Index> indices) { indices[i] = static_cast<Index>(value); });
}

std::uint32_t PackedIndices::GetLargest() const
{
    return With(_data, _type, _count, [](auto indices) {
        // Without indices there is no element to dereference, hence the 0.
        return indices.empty() ? 0 : std::uint32_t{*std::max_element(indices.begin(), indices.end())};
    });
}

std::uint32_t PackedIndices::GetSmallest() const
{
    return With(_data, _type, _count, [](auto indices) {
        return indices.empty() ? 0 : std::uint32_t{*std::min_element(indices.begin(), indices.end())};
    });
}

/// A place between two vertices names none.
bool PackedIndices::AreWithin(std::uint32_t vertexCount, bool arePlaces) const
{
    if (!arePlaces)
        return _count == 0 || GetLargest() < vertexCount;
    // With 2 vertices, place 3 passes, 6 is past the end, and 4 fails because it is no multiple of
    // 3.
    return With(_data, _type, _count, [vertexCount](auto indices) {
        return std::ranges::all_of(indices, [vertexCount](std::uint32_t place) {
            return place % FloatsOfVertex == 0 && place / FloatsOfVertex < vertexCount;
        });
    });
}

void PackedIndices::CopyTo(void* data, std::uint32_t type) const
{
    // The outer call picks the width of the source, the inner one that of the target, which needs
    // room for as many indices.
    With(_data, _type, _count, [=](auto from) {
        With(data, type, from.size(), [from]<class Index>(std::span<Index> to) {
            std::transform(from.begin(), from.end(), to.begin(), [](auto index) { return static_cast<Index>(index); });
        });
    });
}

void PackedIndices::MakePlaces()
{
    // Works in place and cannot widen: in 8 bits 85 becomes 255, but 86 would wrap to 2.
    With(_data, _type, _count, []<class Index>(std::span<Index> indices) {
        for (Index& index : indices)
            index = static_cast<Index>(index * FloatsOfVertex);
    });
}

void PackedIndices::Stream(QRTStreamer& streamer, bool arePlaces) const
{
    With(_data, _type, _count, [&]<class Index>(std::span<Index> indices) {
        std::uint32_t numbers[1024];
        while (!indices.empty()) {
            // Goes out in pieces that fit the buffer on the stack: 2500 indices as 1024, 1024 and
            // 452.
            const auto next = indices.first(std::min(indices.size(), std::size(numbers)));
            if (arePlaces)
                std::transform(next.begin(), next.end(), numbers, [](Index place) { return place / FloatsOfVertex; });
            else
                std::copy(next.begin(), next.end(), numbers);
            streamer.packc(numbers, static_cast<int>(next.size()));
            indices = indices.subspan(next.size());
        }
    });
}

void PackedIndices::UnStream(QRTStreamer& streamer, bool asPlaces)
{
    With(_data, _type, _count, [&](auto indices) {
        streamer.unpackc(indices.data(), static_cast<int>(indices.size()), asPlaces ? FloatsOfVertex : 1);
    });
}

} // namespace QRTInternal
