#include "opengl/LeafLists.h"

#include "card/QRTVisGPUStorageManager.h"
#include "opengl/CardGeometry.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void LeafLists::BeginPass(std::uint64_t colours)
{
    for (LeafList& list : _lists) // what the last pass drew
        if (list.lastRound >= _clock.firstRound)
            list.Fence();
    _clock.firstRound = _clock.round;
    ++_clock.pass;
    ForgetOldShapes();
    if (colours != _colours) {
        _colours = colours;
        _blocks.Clear();
        for (LeafList& list : _lists)
            list.Clear();
    }
    constexpr std::uint32_t Often = 32;
    if (_clock.pass % Often == 0) {
        _blocks.NoteEnded();
        ForgetOldBlocks();
    }
}

/// Lists that show something that left the card, or has to be filled anew, are made again.
void LeafLists::ForgetOldShapes()
{
    std::vector<QRTVisGPUStorageChange> changes;
    _lastChange = QRTVisGPUStorageManager::sGetChanges(_lastChange, changes);
    if (!changes.empty())
        _drawer.TryToCut();
    for (const auto& [number, space] : changes) {
        const std::uint32_t group = _blocks.GetGroups().Forget(CardGeometry::GetKey(number, space));
        if (group == LeafGroups::None)
            continue;
        for (LeafList& list : _lists)
            for (LeafList::CutStream& cut : list.cut)
                cut.isListed &=
                    group != LeafGroups::All && !cut.isAll && !(group < list.rare.size() && list.rare[group]);
        if (group == LeafGroups::All)
            return; // nothing is listed any more
    }
}

/// Blocks that nobody has asked for in some passes make room for others; those of scenes that are gone do so at once. Lists
/// that were drawn just now are kept in any case: the next ones begin like them.
void LeafLists::ForgetOldBlocks()
{
    std::erase_if(_lists, [&](const LeafList& list) {
        const std::uint32_t age = _clock.pass - list.lastPass;
        return age > LeafClock::Patience ||
               (age > LeafClock::PatienceWithEnded &&
                std::ranges::any_of(list.steps, [this](const auto& step) { return _blocks[step.block].hasEnded; }));
    });
    _blocks.MarkUsed(_lists);
    const std::vector<std::uint32_t> places = _blocks.ForgetOld();
    if (places.empty())
        return;
    for (LeafList& list : _lists) {
        for (SeenLeaves::Step& step : list.steps)
            step.block = places[step.block];
        if (std::ranges::find(list.steps, LeafBlocks::None, &SeenLeaves::Step::block) != list.steps.end())
            list.Clear();
    }
}

/// The one that was drawn when the same was seen; else the one that has rested longest begins anew.
LeafList& LeafLists::GetList(SeenLeaves& seen)
{
    const auto takeFrames = [&](LeafList& list) {
        list.areFramesSent &= list.frames == seen.frames;
        ++list.frameChanges;
        list.frames = seen.frames;
        list.bags = std::move(seen.bags);
        for (KeptBag& bag : list.bags)
            bag.frameChanges = 0;
    };
    for (LeafList& list : _lists)
        if (list.steps == seen.steps && list.chosen == seen.chosen) {
            takeFrames(list);
            return list;
        }
    constexpr std::size_t UsualLists = 8, MostLists = 256; // a stream that others interrupt takes several
    auto oldest = std::ranges::min_element(_lists, {}, &LeafList::lastRound);
    if (_lists.size() < UsualLists || (_lists.size() < MostLists && oldest->lastPass + 1 >= _clock.pass)) {
        _lists.emplace_back();
        oldest = _lists.end() - 1;
    } else if (oldest->lastPass == _clock.pass) {
        _painter.Flush(); // it may still wait to be drawn
    }
    LeafList& list = *oldest;
    list.steps = seen.steps;
    list.chosen = seen.chosen;
    takeFrames(list);
    list.streams = ~std::uint64_t{0};
    list.hasLevels = false;
    list.levelFrames.clear();
    for (const SeenLeaves::Step& step : list.steps) {
        list.streams &= _blocks[step.block].possible;
        list.hasLevels |= !_blocks.GetLooks(step.block).places.empty();
    }
    list.Unsort();
    return list;
}

void LeafLists::Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    _blocks.GetMaterials().Update(drawer, std::exchange(_materialPass, _clock.pass) != _clock.pass);
    _blocks.GetLevels().Update();
    if (std::exchange(_regroupings, _blocks.GetRegroupings()) != _blocks.GetRegroupings())
        for (LeafList& list : _lists)
            list.Unsort();
    LeafList* const same = _trail.GetSame();
    LeafList& list = same ? *same : GetList(_trail.GetSeen());
    _drawer.Prepare(list);
    list.painterRound = _painter.GetRound();
    list.lastRound = _clock.round++;
    list.lastPass = _clock.pass;
    list.streams |= std::uint64_t{1} << stream;
    _drawer.Draw(list, stream, inOrder, drawer);
    Finish();
}

} // namespace QRTInternal
