/*
 * Lets bodies of equal shape share one outline. Find turns the triangles into a 64-bit key and
 * looks it up in a map of weak pointers, so that the bodies own the outlines and the map keeps
 * none alive. Where no living one is known, it makes one and enters it. The lock guards the map
 * and its limit, but isn't held while an outline is made.
 */
#include "reps3d/SharedOutlines.h"

#include "primitives3d/PrimitivePieces.h"
#include "reps3d/DrawnLines.h"

#include <bit>

namespace QRTInternal {

/// Of the corners of all triangles, and of which of these form a strip or fan. Buffers may hold many bodies: they don't count.
static std::uint64_t GetKey(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges)
{
    constexpr std::uint64_t Mix = 0x9E3779B97F4A7C15;
    const auto bits = [](float value) -> std::uint64_t { return std::bit_cast<std::uint32_t>(value); };
    // The flag is the seed, so one shape has separate entries with and without sharp edges.
    std::uint64_t key = withSharpEdges;
    for (const QRT3DBoundingGP* const surface : surfaces)
        ForEachTriangle(*surface, [&](const float* a, const float* b, const float* c, int number) {
            for (const float* const corner : {a, b, c}) {
                const std::uint64_t ofTwo = (bits(corner[0]) | bits(corner[1]) << 32) * Mix;
                const std::uint64_t ofCorner = (ofTwo ^ ofTwo >> 32 ^ bits(corner[2])) * Mix;
                key = (key ^ key >> 32 ^ ofCorner) * Mix;
            }
            key += static_cast<std::uint64_t>(number);
            return false;
        });
    return key;
}

SharedOutlines& SharedOutlines::Get()
{
    static SharedOutlines shared;
    return shared;
}

std::shared_ptr<DrawnLines> SharedOutlines::Find(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges)
{
    const std::uint64_t key = GetKey(surfaces, withSharpEdges);
    {
        const std::lock_guard guard(_lock);
        const auto known = _outlines.find(key);
        if (auto outline = known == _outlines.end() ? nullptr : known->second.lock())
            return outline;
    }
    DrawnLines* const lines = DrawnLines::MakeOutline(surfaces, withSharpEdges);
    if (!lines)
        return nullptr;
    // The last owner calls Release in place of delete.
    const std::shared_ptr<DrawnLines> made(lines, [](DrawnLines* ended) { ended->Release(); });
    // Another thread may have entered the same shape meanwhile. The later entry then replaces the
    // earlier, whose owners keep theirs.
    const std::lock_guard guard(_lock);
    // Sweeps at sizes that double, so that few insertions pay for one: if all stay in use, the
    // limit goes from 0 to 1, 3 and 7.
    if (_outlines.size() >= _mostOutlines) {
        std::erase_if(_outlines, [](const auto& entry) { return entry.second.expired(); });
        _mostOutlines = 2 * _outlines.size() + 1;
    }
    _outlines[key] = made;
    return made;
}

} // namespace QRTInternal
