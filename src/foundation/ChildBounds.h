#pragma once

#include "basics/list.h"

#include <algorithm>
#include <cstdint>
#include <unordered_map>
#include <vector>

class QRTRep;

namespace QRTInternal {

/// The bounds of many children, so that a change of one of them is measured without the others.
///
/// Each child has a slot that it keeps; sixteen slots share a bound above them, sixteen of these the next one, and so on
/// to the single one at the top. Whoever changes, comes or goes is noted by its address alone, which may be dead by the
/// time the bounds are asked for.
///
///     level 0   c c c c c c c c c c c c c c c c   c c c …
///     level 1   └────────────── b ────────────┘   b …
///     level 2   └──────────────────── all ─────────────── …
template <class Rep>
class ChildBounds
{
public:
    using Bounds = typename Rep::BoundsOfRep;

    static constexpr int WideFrom = 64; ///< fewer children are measured one by one

    void Note(const QRTRep* child)
    {
        if (_changed.size() < _slots.size() + WideFrom)
            _changed.push_back(child);
        else
            _mustRebuild = true; // more was noted than a new start costs
    }

    /// The union of the children's bounds, as `measure` gives them. Most bags are measured once, and need no more.
    template <class Measure>
    static Bounds MeasureOnce(const ::list<QRTRep>& children, Measure measure)
    {
        ChildBounds bounds;
        bounds.MeasureAll(children, measure);
        return bounds._levels.back().front();
    }

    /// The same; what was noted since the last time is all that is measured.
    template <class Measure>
    const Bounds& Update(const ::list<QRTRep>& children, int space, Measure measure)
    {
        if (_mustRebuild || space != _space || _levels.empty())
            Rebuild(children, measure);
        else
            UpdateChanged(children, measure);
        _space = space;
        _changed.clear();
        return _levels.back().front();
    }

private:
    static constexpr std::size_t Fan = 16;

    template <class Measure>
    void Rebuild(const ::list<QRTRep>& children, Measure measure)
    {
        MeasureAll(children, measure);
        _slots.clear();
        _slots.reserve(static_cast<std::size_t>(children.Size()));
        _free.clear();
        for (QRTRep* child : children)
            _slots.emplace(child, static_cast<std::uint32_t>(_slots.size()));
        _mustRebuild = false;
    }

    template <class Measure>
    void MeasureAll(const ::list<QRTRep>& children, Measure measure)
    {
        _levels.assign(1, {});
        _levels[0].reserve(static_cast<std::size_t>(children.Size()));
        for (QRTRep* child : children)
            _levels[0].push_back(measure(*child));
        for (std::size_t level = 0; _levels[level].size() > 1 || level == 0; ++level) {
            _levels.emplace_back((_levels[level].size() + Fan - 1) / Fan);
            if (_levels.back().empty())
                _levels.back().emplace_back();
            for (std::size_t group = 0; group < _levels.back().size(); ++group)
                UniteGroup(level + 1, group);
        }
    }

    template <class Measure>
    void UpdateChanged(const ::list<QRTRep>& children, Measure measure)
    {
        std::vector<std::size_t> touched;
        for (const QRTRep* child : _changed) {
            const auto known = _slots.find(child);
            if (children.Contains(child)) {
                const std::uint32_t slot = known != _slots.end() ? known->second : NewSlot(child);
                _levels[0][slot] = measure(*const_cast<QRTRep*>(child));
                touched.push_back(slot / Fan);
            } else if (known != _slots.end()) {
                _levels[0][known->second] = Bounds();
                touched.push_back(known->second / Fan);
                _free.push_back(known->second);
                _slots.erase(known);
            }
        }
        for (std::size_t level = 1; level < _levels.size(); ++level) {
            std::sort(touched.begin(), touched.end());
            touched.erase(std::unique(touched.begin(), touched.end()), touched.end());
            for (std::size_t& group : touched) {
                UniteGroup(level, group);
                group /= Fan;
            }
        }
    }

    /// A slot beyond the last one makes the levels above it longer, or needs one more level.
    std::uint32_t NewSlot(const QRTRep* child)
    {
        std::uint32_t slot;
        if (!_free.empty()) {
            slot = _free.back();
            _free.pop_back();
        } else {
            slot = static_cast<std::uint32_t>(_levels[0].size());
            std::size_t place = slot;
            for (std::size_t level = 0; level < _levels.size(); ++level, place /= Fan)
                if (place == _levels[level].size())
                    _levels[level].emplace_back();
            if (_levels.back().size() > 1) {
                _levels.emplace_back(1);
                UniteGroup(_levels.size() - 1, 0);
            }
        }
        _slots.emplace(child, slot);
        return slot;
    }

    void UniteGroup(std::size_t level, std::size_t group)
    {
        const std::vector<Bounds>& below = _levels[level - 1];
        Bounds all;
        const std::size_t end = std::min(below.size(), (group + 1) * Fan);
        for (std::size_t i = group * Fan; i < end; ++i)
            all += below[i];
        _levels[level][group] = all;
    }

    std::unordered_map<const QRTRep*, std::uint32_t> _slots;
    std::vector<std::uint32_t> _free;
    std::vector<std::vector<Bounds>> _levels; // the last one holds a single bound
    std::vector<const QRTRep*> _changed;
    int _space = 0;
    bool _mustRebuild = false;
};

} // namespace QRTInternal
