/*
 * Hands out shapes and finished lines of earlier pictures, so that only what changed is worked out
 * again. GetShapes counts pictures, lets equal reps share one shape, builds the outdated ones in
 * parallel and then calls Forget, which relies on that count. Lines are kept apart from this, in a
 * short list under a lock of their own, so a search there needn't wait while shapes are built.
 */
#include "ShapeStore.h"

#include "RepShape.h"

namespace HiddenLines {

std::shared_ptr<ShapeStore> ShapeStore::Get()
{
    static std::mutex lock;
    static std::weak_ptr<ShapeStore> shared;
    const std::lock_guard guard(lock);
    std::shared_ptr<ShapeStore> store = shared.lock();
    // The weak pointer keeps no store alive; under the lock, two first callers get the same one.
    if (!store)
        shared = store = std::make_shared<ShapeStore>();
    return store;
}

/// An entry is never asked for its rep, which may have ended: a new rep at the same place has its own fingerprint.
std::vector<std::shared_ptr<const Shape>> ShapeStore::GetShapes(std::span<QRTRep* const> reps,
                                                                std::span<const Fingerprints> fingerprints,
                                                                std::span<const float> pixels, int viewMode,
                                                                const Deadline& deadline)
{
    const std::lock_guard guard(_lock);
    ++_pictureCount;
    std::vector<Entry*> entries;
    std::unordered_map<std::uint64_t, std::size_t> firsts; // by their places
    std::vector<std::size_t> originals;                    // copies share the shape of the first one
    for (std::size_t i = 0; i < reps.size(); ++i) {
        // Growth of the map moves no entries, so these pointers hold until Forget erases some.
        entries.push_back(&_entries[reps[i]]);
        const bool mayBeRefined = pixels[i] > 0; // fingerprints know nothing of curves
        const std::size_t first = mayBeRefined ? i : firsts.try_emplace(fingerprints[i].places, i).first->second;
        originals.push_back(fingerprints[first] == fingerprints[i] ? first : i);
    }
    std::vector<std::shared_ptr<const Shape>> shapes(reps.size());
    ForAll(reps.size(), [&](std::size_t i) {
        if (IsOver(deadline) || originals[i] != i)
            return;
        Entry& entry = *entries[i];
        if (!entry.shape || entry.fingerprints != fingerprints[i])
            entry = {std::make_shared<const Shape>(MakeShape(*reps[i], viewMode, pixels[i])), fingerprints[i]};
        entry.lastUse = _pictureCount;
        shapes[i] = entry.shape;
    });
    // Only now are the originals done. Past the deadline a copy may get null, as its original
    // does.
    for (std::size_t i = 0; i < reps.size(); ++i)
        if (originals[i] != i) {
            *entries[i] = *entries[originals[i]];
            shapes[i] = shapes[originals[i]];
        }
    Forget();
    return shapes;
}

/// What pictures no longer show, and what is too much to keep.
void ShapeStore::Forget()
{
    constexpr unsigned Pictures = 8;
    constexpr std::size_t MostTriangles = 16'000'000; // some 60 bytes each
    std::size_t triangles = 0;
    std::erase_if(_entries, [&](const auto& entry) {
        // Left by operator[] when the deadline came before the shape.
        if (!entry.second.shape)
            return true;
        triangles += entry.second.shape->triangles.size();
        // Last used in picture 10, an entry goes in picture 18. Once the sum is too large, all
        // that follow go too; callers still own their shapes.
        return _pictureCount - entry.second.lastUse >= Pictures || triangles > MostTriangles;
    });
}

std::shared_ptr<const Lines> ShapeStore::GetLines(std::uint64_t places)
{
    const std::lock_guard guard(_lockOfLines);
    const auto found = std::ranges::find(_lines, places, [](const auto& known) { return known.first; });
    if (found == _lines.end())
        return nullptr;
    // From A B C D, finding C makes C A B D: the one unused for longest stays last, where Keep
    // drops it.
    std::rotate(_lines.begin(), found, found + 1);
    return _lines.front().second;
}

/// Windows would wait for the colours of more.
void ShapeStore::Keep(std::uint64_t places, std::shared_ptr<const Lines> lines)
{
    constexpr std::size_t MostRuns = 200'000, Pictures = 4;
    // Instances count even without runs: 3 with 10 runs each make 33.
    std::size_t count = lines->size();
    for (const std::vector<Run>& runs : *lines)
        count += runs.size();
    if (count > MostRuns)
        return;
    const std::lock_guard guard(_lockOfLines);
    _lines.emplace_front(places, std::move(lines));
    if (_lines.size() > Pictures)
        _lines.pop_back();
}

} // namespace HiddenLines
