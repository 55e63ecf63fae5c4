/*
 * Numbers the letters of all fonts in the order they are first entered, and keeps each outline at
 * the index that is its number.
 */
#include "fonts/LetterTable.h"

#include "fonts/QRTFont.h"

#include <mutex>

namespace QRTInternal {

LetterTable& LetterTable::Get()
{
    static LetterTable* const table = new LetterTable; // drawing threads may outlive static objects
    return *table;
}

std::uint32_t LetterTable::Enter(QRTFont& font, char16_t code, bool asStrokes)
{
    // The font's lock comes before the table's; taking them the other way round elsewhere could
    // deadlock.
    const std::lock_guard fontLock(font.GetTextLock());
    const std::lock_guard lock(_mutex);
    const auto [place, isNew] =
        _numbers.try_emplace({&font, code, asStrokes}, static_cast<std::uint32_t>(_outlines.size()));
    if (isNew) {
        constexpr float Origin[] = {0, 0}, FontUnits[] = {1, 0, 0, 1};
        font.AppendLetter(code, Origin, FontUnits, _outlines.emplace_back());
    }
    return place->second;
}

void LetterTable::Forget(const QRTFont& font)
{
    const std::lock_guard lock(_mutex);
    // The outlines stay, so numbers already given out remain valid and aren't used again.
    std::erase_if(_numbers, [&](const auto& known) { return std::get<0>(known.first) == &font; });
}

std::uint32_t LetterTable::GetCount() const
{
    const std::lock_guard lock(_mutex);
    return static_cast<std::uint32_t>(_outlines.size());
}

const QRT2DGeomTextPolylineList& LetterTable::GetOutline(std::uint32_t number) const
{
    const std::lock_guard lock(_mutex);
    // The reference outlives the lock, because a deque that grows at its end doesn't move its
    // elements.
    return _outlines[number];
}

} // namespace QRTInternal
