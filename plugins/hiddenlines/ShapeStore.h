#pragma once

#include "Parallel.h"
#include "Shape.h"

#include <memory>
#include <mutex>
#include <unordered_map>

class QRTRep;

namespace HiddenLines {

/// The shapes of reps, from one picture to the next: who turns a view waits for the lines alone. They are worked out anew
/// when a rep changes.
class ShapeStore
{
public:
    /// The one of all views; it ends with the last of them.
    static std::shared_ptr<ShapeStore> Get();

    /// Of these reps, in their order. Past the deadline some are missing.
    std::vector<std::shared_ptr<const Shape>> GetShapes(std::span<QRTRep* const> reps,
                                                        std::span<const std::uint64_t> fingerprints,
                                                        std::span<const float> pixels, int viewMode,
                                                        const Deadline& deadline);

private:
    struct Entry
    {
        std::shared_ptr<const Shape> shape;
        std::uint64_t fingerprint = 0;
        unsigned lastUse = 0; // number of a picture
    };

    void Forget();

    std::mutex _lock;
    std::unordered_map<QRTRep*, Entry> _entries;
    unsigned _pictureCount = 0;
};

} // namespace HiddenLines
