#include "outlines/KnownOutlines.h"

#include <utility>

namespace QRTInternal {

KnownOutlines& KnownOutlines::Get()
{
    static KnownOutlines known;
    return known;
}

bool KnownOutlines::Find(std::uint64_t key, Outline& outline) const
{
    const std::lock_guard guard(_lock);
    const auto found = _outlines.find(key);
    if (found != _outlines.end())
        outline = found->second;
    return found != _outlines.end();
}

/// Those of former views go with all others once they are too many.
void KnownOutlines::Add(std::uint64_t key, Outline outline)
{
    constexpr std::size_t MostLines = 1'000'000, // some 50 MB
        LinesOfEntry = 3;                        // take as much as its place in the table
    const std::size_t lineCount = outline.outwards.size() + LinesOfEntry;
    const std::lock_guard guard(_lock);
    if (_lineCount + lineCount > MostLines) {
        _outlines.clear();
        _lineCount = 0;
    }
    if (_outlines.try_emplace(key, std::move(outline)).second)
        _lineCount += lineCount;
}

std::size_t KnownOutlines::GetCount() const
{
    const std::lock_guard guard(_lock);
    return _outlines.size();
}

} // namespace QRTInternal
