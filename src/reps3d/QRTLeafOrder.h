#pragma once

#include "geometry/QRTFourSpheres.h"

#include <cstdint>
#include <span>
#include <vector>

class QRT3DBagRep;
class QRTLeafPacker;

/// The children of some pages in the order of where they lie, with spheres round each eight of them, round eight of those, and
/// so on. So a pick looks at few, however the children are strewn.
///
///     all  ○ ○ ○      until these are few
///          ┴───────
///          ○○○○○○○○ …
///          ┴────────
///          the children, neighbours in space side by side
class QRTLeafOrder
{
public:
    static constexpr std::size_t MostPages = 64;

    /// True: nothing has changed there since it was made.
    bool IsFor(const QRT3DBagRep& bag, std::span<QRTLeafPacker* const> pages) const;
    void Make(const QRT3DBagRep& bag, std::span<QRTLeafPacker* const> pages);

    /// Calls test(spheres, first, end, use), which must call `use` with the number of each sphere that is seen, among the fours
    /// from `first` to `end`. For each child that is seen it then calls use(place).
    template <class Test, class Use>
    void ForEachSeen(Test test, Use use) const
    {
        for (const std::uint32_t child : _everywhere)
            use(GetPlace(child));
        if (!_levels.empty())
            Visit(_levels.size() - 1, 0, _levels.back().GetFours().size(), test, use);
    }

private:
    static constexpr std::size_t GroupSize = 8, FewSpheres = 16;
    struct Page
    {
        QRTLeafPacker* packer;
        std::uint64_t number;
        std::uint32_t version;

        bool operator==(const Page&) const = default;
    };

    static Page GetPage(const QRT3DBagRep& bag, QRTLeafPacker& packer);
    std::uint32_t GetPlace(std::uint32_t child) const;
    void AddGroups(std::size_t count);

    template <class Test, class Use>
    void Visit(std::size_t level, std::size_t first, std::size_t end, Test test, Use use) const
    {
        test(_levels[level], first, end, [&](std::uint32_t number) {
            if (level == 0)
                use(GetPlace(_children[number]));
            else
                Visit(level - 1, number * GroupSize / 4, (number + 1) * GroupSize / 4, test, use);
        });
    }

    std::vector<Page> _pages;
    std::vector<std::uint32_t> _children;   // the page in the upper half, the place in it in the lower one
    std::vector<std::uint32_t> _everywhere; // children of which only a visit can tell where they are
    std::vector<QRTSphereArray> _levels;    // the spheres of the children come first
};

/// The orders of a bag: one for each few pages, so that a change costs little.
class QRTLeafOrders
{
public:
    /// Null: there was no time to make it now.
    const QRTLeafOrder* Get(const QRT3DBagRep& bag, std::size_t number, std::span<QRTLeafPacker* const> pages,
                            std::uint32_t editCount);

private:
    struct Entry
    {
        QRTLeafOrder order;
        std::uint32_t editCount = 0; // of the bag's packer when it was looked through
        bool isKnown = false;
    };
    std::vector<Entry> _entries;
};
