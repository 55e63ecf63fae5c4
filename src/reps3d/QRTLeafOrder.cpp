/*
 * Sorts the children of a bag's pages along a space-filling curve and builds spheres over them
 * from the bottom up, for ForEachSeen to descend. Make reads the leaves and the others of each
 * page's block; children too large for a sphere go to `_everywhere` and are reported without a
 * test. An order remembers number and version of each block, so QRTLeafOrders::Get can return it,
 * compare it or make it anew, whichever is the cheapest that will do.
 */
#include "reps3d/QRTLeafOrder.h"

#include "foundation/WorkSlice.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"

#include <algorithm>
#include <cmath>

namespace {

// A child is one number: page 2, place 5 gives 0x20005. Places within a page must therefore stay
// below 65536, or they would run into the page.
constexpr int PageShift = 16;
constexpr std::uint32_t PlaceMask = (1u << PageShift) - 1;

struct Item
{
    QRTMathPointf center;
    float radius;
    std::uint32_t child, key = 0;
};

/// Where a point lies along a curve that fills the box of all.
void SetKeys(std::vector<Item>& items)
{
    // Ten bits for each axis, so that three of them fit into a key of 32 bits.
    constexpr float Cells = 1024;
    QRTMathPointf low = items[0].center, high = low;
    for (const Item& item : items) {
        low = QRTMathPointf::GetMinimum(low, item.center);
        high = QRTMathPointf::GetMaximum(high, item.center);
    }
    const QRTMathVectorf size = high - low;
    // Moves the bits two places apart to make room for the other axes: 3 (binary 11) becomes 9
    // (binary 1001). With x = 3, y = 1, z = 0 the key is 9 | 2 = 11.
    const auto spread = [](float part) {
        auto value = static_cast<std::uint32_t>(std::clamp(part, 0.f, 1.f) * (Cells - 1));
        value = (value | value << 16) & 0x030000FF;
        value = (value | value << 8) & 0x0300F00F;
        value = (value | value << 4) & 0x030C30C3;
        return (value | value << 2) & 0x09249249;
    };
    // One scale for all axes keeps the cells cubic. The tiny minimum avoids a division by zero
    // where all centers coincide.
    const float largest = std::max({size.x, size.y, size.z, 1e-30f});
    for (Item& item : items) {
        const QRTMathVectorf place = (item.center - low) / largest;
        item.key = spread(place.x) | spread(place.y) << 1 | spread(place.z) << 2;
    }
}

} // namespace

QRTLeafOrder::Page QRTLeafOrder::GetPage(const QRT3DBagRep& bag, QRTLeafPacker& packer)
{
    const QRTLeafBlock& block = packer.GetBlock(bag);
    return {&packer, block.number, block.version};
}

bool QRTLeafOrder::IsFor(const QRT3DBagRep& bag, std::span<QRTLeafPacker* const> pages) const
{
    return std::ranges::equal(_pages, pages,
                              [&](const Page& known, QRTLeafPacker* packer) { return known == GetPage(bag, *packer); });
}

std::uint32_t QRTLeafOrder::GetPlace(std::uint32_t child) const
{
    return _pages[child >> PageShift].packer->GetFirstChild() + (child & PlaceMask);
}

void QRTLeafOrder::Make(const QRT3DBagRep& bag, std::span<QRTLeafPacker* const> pages)
{
    *this = {};
    std::vector<Item> items;
    for (QRTLeafPacker* const packer : pages) {
        const auto page = static_cast<std::uint32_t>(_pages.size()) << PageShift;
        _pages.push_back(GetPage(bag, *packer));
        const QRTLeafBlock& block = packer->GetBlock(bag);
        const auto add = [&](const QRTSphereArray& spheres, std::uint32_t number, std::uint32_t place) {
            // A negative radius leaves the child out of the order altogether.
            const float radius = spheres.GetRadius(number);
            if (radius >= QRTFourSpheres::Everywhere)
                _everywhere.push_back(page | place);
            else if (radius >= 0)
                items.push_back({spheres.GetCenter(number), radius, page | place});
        };
        for (std::uint32_t leaf = 0; leaf < block.count; ++leaf)
            add(block.spheres, leaf, block.kinds->places[leaf]);
        const QRTSphereArray& others = packer->GetPickSpheres().GetOfOthers(bag, block, packer->GetFirstChild());
        for (std::uint32_t other = 0; other < block.others.size(); ++other)
            add(others, other, block.others[other].place);
    }
    if (items.empty())
        return;

    // From here on the sphere with number i belongs to `_children[i]`; Visit relies on that.
    SetKeys(items);
    std::ranges::sort(items, {}, &Item::key);
    QRTSphereArray spheres(items.size());
    for (std::size_t i = 0; i < items.size(); ++i) {
        spheres.Set(i, items[i].center, items[i].radius);
        _children.push_back(items[i].child);
    }
    _levels.push_back(std::move(spheres));
    AddGroups(items.size());
}

/// Round the middle of the eight.
void QRTLeafOrder::AddGroups(std::size_t count)
{
    // 200 children get 25 groups, and these get 4, where it ends. With 16 or fewer there are no
    // groups at all.
    while (count > FewSpheres) {
        const QRTSphereArray& below = _levels.back();
        const std::size_t groupCount = (count + GroupSize - 1) / GroupSize;
        QRTSphereArray groups(groupCount);
        for (std::size_t group = 0; group < groupCount; ++group) {
            const std::size_t first = group * GroupSize, end = std::min(first + GroupSize, count);
            QRTMathPointf low = below.GetCenter(first), high = low;
            for (std::size_t i = first; i < end; ++i) {
                low = QRTMathPointf::GetMinimum(low, below.GetCenter(i));
                high = QRTMathPointf::GetMaximum(high, below.GetCenter(i));
            }
            const QRTMathPointf middle = low + (high - low) * 0.5f;
            float radius = 0;
            // A group must enclose its spheres entirely, not just their centers: Visit never looks
            // below a group that isn't seen.
            for (std::size_t i = first; i < end; ++i)
                radius = std::max(radius, middle.DistanceTo(below.GetCenter(i)) + below.GetRadius(i));
            constexpr float Rounding = 1.00001f;
            groups.Set(group, middle, radius * Rounding);
        }
        // Whole groups are tested, so that the last one is filled with nothing.
        _levels.back().Resize(groupCount * GroupSize);
        _levels.push_back(std::move(groups));
        count = groupCount;
    }
}

const QRTLeafOrder* QRTLeafOrders::Get(const QRT3DBagRep& bag, std::size_t number,
                                       std::span<QRTLeafPacker* const> pages, std::uint32_t editCount)
{
    // Growing may move the entries, so an order returned earlier is not to be used after a call
    // with a higher number.
    if (_entries.size() <= number)
        _entries.resize(number + 1);
    Entry& entry = _entries[number];
    if (entry.isKnown && entry.editCount == editCount)
        return &entry.order;
    // The count covers the whole bag. If only other pages have changed, this order still holds and
    // just takes over the new count.
    if (!entry.isKnown || !entry.order.IsFor(bag, pages)) {
        // Until there is time to make it, later calls needn't compare the pages again.
        entry.isKnown = false;
        if (!QRTInternal::WorkSlice::HasTime())
            return nullptr; // the pages answer too, only slower
        entry.order.Make(bag, pages);
    }
    entry.editCount = editCount;
    entry.isKnown = true;
    return &entry.order;
}
