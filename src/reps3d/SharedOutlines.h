#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <unordered_map>

class QRT3DBoundingGP;

namespace QRTInternal {

class DrawnLines;

/// The outlines that bodies keep. Those of one shape share theirs, also where each has faces of its own.
class SharedOutlines
{
public:
    static SharedOutlines& Get(); ///< the process's
    /// Made where nobody has it. Null: the shape has none.
    std::shared_ptr<DrawnLines> Find(std::span<QRT3DBoundingGP* const> surfaces, bool withSharpEdges);

private:
    std::mutex _lock;
    std::unordered_map<std::uint64_t, std::weak_ptr<DrawnLines>> _outlines; // by shape
    std::size_t _mostOutlines = 0; // before one looks for those that nobody has any more
};

} // namespace QRTInternal
