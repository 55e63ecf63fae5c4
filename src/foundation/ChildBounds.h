#pragma once

#include "basics/LocateNext.h"
#include "foundation/TightSphere.h"
#include "system/RunsOutOfMemory.h"

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <vector>

class QRTRep;

namespace QRTInternal {

/// The bounds of many children, so that a change of one of them is measured without the others.
///
/// Neighbours in the list share a group; sixteen groups share the next one above, and so on to the single one at the top.
/// Each knows how many children it holds, so that a child is found by its position, and nothing is kept of the child itself.
///
///     children  c c c c c c c c   c c c c c c c   c c c …
///     level 0   └────── 8 ─────┘   └──── 7 ────┘   └─ …
///     level 1   └──────────────────── 121 ──────────── …
///
/// Whoever changes is noted by its address alone, which may be dead by the time the bounds are asked for.
template <class Rep>
class ChildBounds
{
public:
    using Bounds = typename Rep::BoundsOfRep;

    static constexpr int WideFrom = 64;       ///< fewer children are measured one by one
    static constexpr int VeryWideFrom = 4096; ///< to measure so many once more takes long

    /// The child came to this position, the first or the last one, or left it.
    void Enter(int position, const QRTRep* child)
    {
        if (_mustRebuild || _levels.empty())
            return;
        std::size_t group = position == 0 ? 0 : _levels[0].size() - 1;
        const bool isFull = _levels[0][group].count >= Width;
        if (isFull && position == 0)
            _mustRebuild = true;
        WhileMemoryLasts([&] {
            if (isFull && position != 0)
                group = AddGroup();
            Count(group, 1, reinterpret_cast<std::uintptr_t>(child));
        });
    }
    void Leave(int position, const QRTRep* child)
    {
        if (!_mustRebuild && !_levels.empty())
            WhileMemoryLasts([&] {
                Count(Find(static_cast<std::uint32_t>(position)), -1, 0 - reinterpret_cast<std::uintptr_t>(child));
            });
    }
    void Note(const QRTRep* child)
    {
        if (_mustRebuild || (!_changed.empty() && _changed.back() == child))
            return;
        constexpr std::size_t Many = 4; // of so many one: a new start costs no more than to find each
        if (_levels.empty() || Many * _changed.size() > _levels.back()[0].count)
            _mustRebuild = true;
        else
            WhileMemoryLasts([&] { _changed.push_back(child); });
    }

    /// The union of the children's bounds, as `measure` gives them. Only what was noted since the last time is measured.
    template <class Measure>
    const Bounds& Update(const QRTList<QRTRep>& children, int space, Measure measure)
    {
        const bool isKnown = !_mustRebuild && space == _space && !_levels.empty() &&
                             _levels.back()[0].count == static_cast<std::uint32_t>(children.Size());
        _mustRebuild = true; // unless memory lasts to the end
        if (!isKnown || !UpdateChanged(children, measure))
            MeasureAll(children, measure);
        _space = space;
        _changed.clear();
        _touched.clear();
        _mustRebuild = false;
        Bounds& all = _levels.back()[0].bounds;
        if constexpr (HasSpheres)
            all = GetTight(all, children);
        return all;
    }
    const auto& GetBox() const { return _levels.back()[0].box; } ///< round their spheres, as they were then

private:
    static constexpr std::size_t Fan = 16, Width = 8; // groups in a group, children in the lowest ones
    static constexpr std::size_t Some = 128; // groups: a look at each costs nothing, and they follow the whole's shape
    static constexpr bool HasSpheres = std::is_same_v<Bounds, QRT3DBoundingSphere>;

    /// Children come and go without it too: then all are measured the next time.
    template <class Work>
    void WhileMemoryLasts(Work work)
    {
        if (RunsOutOfMemory(work))
            _mustRebuild = true;
    }

    struct NoBox
    {};
    struct Group
    {
        Bounds bounds;
        /// Neighbours in the list may lie at opposite ends, and a sphere round them reaches far beyond.
        [[no_unique_address]] std::conditional_t<HasSpheres, BoxOfSpheres, NoBox> box;
        std::uint32_t count = 0;      // of children
        std::uintptr_t addresses = 0; // their sum, by which one sees that they are still the same
    };

    Bounds GetTight(const Bounds& all, const QRTList<QRTRep>& children) const
    {
        if (_levels[0].size() < Some)
            return GetTightSphere(all, [&](auto use) {
                for (const QRTRep* child : children)
                    if (!_space || !child->IsHidden())
                        use(static_cast<const Rep&>(*child).GetBoundingElement());
            });
        std::size_t level = _levels.size() - 1;
        while (_levels[level].size() < Some)
            --level;
        return GetTightSphere(all, _levels.back()[0].box, [&groups = _levels[level]](const QRTMathPointf& middle) {
            float farthest = 0;
            for (const Group& group : groups)
                if (!group.box.IsEmpty())
                    farthest = std::max(
                        farthest, std::min(group.box.GetFarthestFrom(middle),
                                           middle.DistanceTo(group.bounds.GetCenter()) + group.bounds.GetRadius()));
            return farthest;
        });
    }

    template <class Measure>
    void MeasureAll(const QRTList<QRTRep>& children, Measure measure)
    {
        const std::size_t count = static_cast<std::size_t>(children.Size());
        _levels.assign(1, std::vector<Group>(std::max<std::size_t>(1, (count + Width - 1) / Width)));
        auto child = children.begin();
        for (Group& group : _levels[0])
            for (; group.count < Width && child != children.end(); ++child)
                Add(group, **child, measure);
        while (_levels.back().size() > 1) {
            _levels.emplace_back((_levels.back().size() + Fan - 1) / Fan);
            for (std::size_t group = 0; group < _levels.back().size(); ++group)
                Unite(_levels.size() - 1, group);
        }
    }

    /// False: the list was put in another order.
    template <class Measure>
    bool UpdateChanged(const QRTList<QRTRep>& children, Measure measure)
    {
        int position = -1;
        for (const QRTRep* child : _changed)
            if ((position = LocateNext(children, child, position)) >= 0)
                _touched.push_back(Find(static_cast<std::uint32_t>(position)));
        for (std::size_t level = 0; level < _levels.size(); ++level) {
            std::ranges::sort(_touched);
            const auto same = std::ranges::unique(_touched);
            _touched.erase(same.begin(), same.end());
            for (std::size_t& group : _touched) {
                if (level > 0)
                    Unite(level, group);
                else if (!MeasureGroup(children, group, measure))
                    return false;
                group /= Fan;
            }
        }
        return true;
    }

    template <class Measure>
    bool MeasureGroup(const QRTList<QRTRep>& children, std::size_t number, Measure measure)
    {
        int position = 0;
        for (std::size_t level = 0, group = number; level < _levels.size(); ++level, group /= Fan)
            for (std::size_t before = group / Fan * Fan; before < group; ++before)
                position += static_cast<int>(_levels[level][before].count);
        const Group known = _levels[0][number];
        Group group;
        while (group.count < known.count)
            Add(group, *children[position++], measure);
        _levels[0][number] = group;
        return group.addresses == known.addresses;
    }

    template <class Measure>
    static void Add(Group& group, QRTRep& child, Measure measure)
    {
        const Bounds& bounds = measure(child);
        group.bounds += bounds;
        if constexpr (HasSpheres)
            group.box += bounds;
        group.addresses += reinterpret_cast<std::uintptr_t>(&child);
        ++group.count;
    }

    void Unite(std::size_t level, std::size_t group)
    {
        const std::vector<Group>& below = _levels[level - 1];
        Group all;
        for (std::size_t i = group * Fan; i < std::min(below.size(), (group + 1) * Fan); ++i) {
            all.bounds += below[i].bounds;
            if constexpr (HasSpheres)
                all.box += below[i].box;
            all.count += below[i].count;
        }
        _levels[level][group] = all;
    }

    /// The lowest group that holds the child at this position.
    std::size_t Find(std::uint32_t position) const
    {
        std::size_t group = 0;
        for (std::size_t level = _levels.size(); level-- > 0;) {
            const std::vector<Group>& groups = _levels[level];
            for (; group + 1 < groups.size() && position >= groups[group].count; ++group)
                position -= groups[group].count;
            group *= level > 0 ? Fan : 1;
        }
        return group;
    }

    void Count(std::size_t group, int difference, std::uintptr_t addresses)
    {
        _levels[0][group].addresses += addresses;
        if (_touched.empty() || _touched.back() != group)
            _touched.push_back(group);
        constexpr std::size_t Often = 4; // some were noted again and again, and nobody asks
        _mustRebuild |= _touched.size() > Often * _levels[0].size();
        for (std::vector<Group>& level : _levels) {
            level[group].count += static_cast<std::uint32_t>(difference);
            group /= Fan;
        }
    }

    /// A lowest one behind the last. The levels above it get longer, or there is one more.
    std::size_t AddGroup()
    {
        const std::size_t number = _levels[0].size();
        std::size_t group = number;
        for (std::vector<Group>& level : _levels) {
            if (group == level.size())
                level.emplace_back();
            group /= Fan;
        }
        if (_levels.back().size() > 1) {
            _levels.emplace_back(1);
            Unite(_levels.size() - 1, 0);
        }
        constexpr std::size_t Often = 4; // others got empty
        _mustRebuild |= number * Width > Often * (_levels.back()[0].count + WideFrom);
        return number;
    }

    std::vector<std::vector<Group>> _levels; // the last one holds a single group
    std::vector<const QRTRep*> _changed;
    std::vector<std::size_t> _touched; // groups that children entered or left
    int _space = 0;
    bool _mustRebuild = false;
};

} // namespace QRTInternal
