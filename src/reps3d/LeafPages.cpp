/*
 * Splits the children of a wide bag into runs of neighbours, with one packer for each run, and
 * fits the runs to a changed list. The runs follow each other without gaps from child 0 on, so a
 * search by first child finds the page of a place. When the list changes, pages whose children are
 * the same at either end stay, and only those between them are replaced.
 */
#include "reps3d/LeafPages.h"

#include "reps3d/QRT3DBagRep.h"

#include <algorithm>
#include <iterator>

QRTLeafPacker* QRTLeafPacker::Pages::Find(int place) const
{
    if (place < 0)
        return nullptr;
    // The page before the first one that begins after the place holds it: with pages from 0, 256
    // and 512, place 300 finds 512 and steps back to 256. There must be at least one page.
    const auto next = std::ranges::upper_bound(packers, static_cast<std::uint32_t>(place), {},
                                               [](const auto& page) { return page->_range.first; });
    return std::prev(next)->get();
}

/// What is the same at the beginning and at the end keeps its pages.
void QRTLeafPacker::Pages::Follow(std::span<QRTRep* const> now, const QRTLeafForm& form)
{
    const std::span<QRTRep* const> known = children;
    const auto isSame = [&](const QRTLeafPacker& page, std::size_t before, std::size_t first) {
        return std::ranges::equal(known.subspan(before, page._range.count), now.subspan(first, page._range.count));
    };
    std::size_t begin = 0, first = 0; // the first page that goes, and the first child without one
    for (; begin < packers.size() && first + packers[begin]->_range.count <= now.size() &&
           isSame(*packers[begin], first, first);
         ++begin)
        first += packers[begin]->_range.count;
    std::size_t end = packers.size(), last = now.size(), lastKnown = known.size();
    // The rest must be large enough for the whole page, or a child could be claimed from both
    // ends.
    for (; end > begin && last - first >= packers[end - 1]->_range.count; --end) {
        const std::size_t count = packers[end - 1]->_range.count;
        if (!isSame(*packers[end - 1], lastKnown - count, last - count))
            break;
        last -= count;
        lastKnown -= count;
    }
    if (begin > 0 && first < last && last - first + packers[begin - 1]->_range.count <= Size)
        first -= packers[--begin]->_range.count; // so that pages are filled before new ones begin

    std::vector<std::unique_ptr<QRTLeafPacker>> cut;
    // With pages of 256, 256 and 88, a child inserted at 300 leaves the first and last page alone,
    // and the 257 children between them become pages of 256 and 1.
    for (std::size_t i = first; i < last; i += Size)
        cut.emplace_back(new QRTLeafPacker(form, Range{0, static_cast<std::uint32_t>(std::min(Size, last - i))}));
    packers.reserve(packers.size() + cut.size()); // whoever has no memory for it keeps what was known
    children.reserve(now.size());
    packers.erase(packers.begin() + static_cast<std::ptrdiff_t>(begin),
                  packers.begin() + static_cast<std::ptrdiff_t>(end));
    packers.insert(packers.begin() + static_cast<std::ptrdiff_t>(begin), std::move_iterator(cut.begin()),
                   std::move_iterator(cut.end()));
    std::uint32_t place = 0;
    for (const std::unique_ptr<QRTLeafPacker>& page : packers) {
        // Packers for other forms of the same page cover the same children, so they have to move
        // with it.
        for (QRTLeafPacker* inAnyForm = page.get(); inAnyForm; inAnyForm = inAnyForm->_next.get())
            inAnyForm->_range.first = place;
        place += page->_range.count;
    }
    children.resize(now.size());
    std::copy(now.begin() + static_cast<std::ptrdiff_t>(first), now.end(),
              children.begin() + static_cast<std::ptrdiff_t>(first));
}
