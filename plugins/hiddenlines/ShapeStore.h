#pragma once

#include "Fingerprint.h"
#include "Parallel.h"
#include "Picture.h"

#include <deque>
#include <memory>
#include <mutex>
#include <unordered_map>

class QRTRep;

namespace HiddenLines {

/// The lines of each instance of a picture.
using Lines = std::vector<std::vector<Run>>;

/// The shapes of reps, from one picture to the next: who turns a view waits for the lines alone. They are worked out anew
/// when a rep changes. Of the last pictures it has the lines too, for those who change colours alone.
class ShapeStore
{
public:
    /// The one of all views; it ends with the last of them.
    static std::shared_ptr<ShapeStore> Get();

    /// Of these reps, in their order. Past the deadline some are missing.
    std::vector<std::shared_ptr<const Shape>> GetShapes(std::span<QRTRep* const> reps,
                                                        std::span<const Fingerprints> fingerprints,
                                                        std::span<const float> pixels, int viewMode,
                                                        const Deadline& deadline);

    // By the fingerprint of their places, which isn't 0. Null: they aren't known
    std::shared_ptr<const Lines> GetLines(std::uint64_t places);
    void Keep(std::uint64_t places, std::shared_ptr<const Lines> lines); ///< unless there are too many

private:
    struct Entry
    {
        std::shared_ptr<const Shape> shape;
        Fingerprints fingerprints;
        unsigned lastUse = 0; // number of a picture
    };

    void Forget();

    std::mutex _lock;
    std::unordered_map<QRTRep*, Entry> _entries;
    unsigned _pictureCount = 0;

    std::mutex _lockOfLines;
    std::deque<std::pair<std::uint64_t, std::shared_ptr<const Lines>>> _lines; // the latest one first
};

} // namespace HiddenLines
