#include "opengl/leaves/LeafLists.h"

#include "card/QRTVisGPUStorageManager.h"
#include "looks/ColorEntries.h"
#include "opengl/meshes/CardGeometry.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

/// Since the last pass the same attributes got other colours. What follows the background need not concern any leaf.
bool LeafLists::HaveColoursChanged(const ColourMap& before) const
{
    for (std::size_t i = 0; i < before.size(); ++i) {
        const bool followsBackground = i == QRTColorEntry::Background || i == QRTColorEntry::Foreground;
        if (before[i] != _colours[i] && (_shownColours[i] || !followsBackground))
            return true;
    }
    return false;
}

void LeafLists::BeginPass(const ColourMap& colours, const void* window, int kind, bool isOfLight)
{
    for (LeafList& list : _lists) // what the last pass drew
        list.ForEachLayer([this](LeafLayer& layer) {
            if (layer.lastRound >= _clock.firstRound)
                layer.Fence();
        });
    _clock.firstRound = _clock.round;
    ++_clock.pass;
    EnterWindow(window, kind, isOfLight);
    ForgetOldShapes();
    if (HaveColoursChanged(std::exchange(_colours, colours))) {
        _blocks.Clear();
        for (LeafList& list : _lists) {
            _drawer.Forget(list);
            list.Clear();
        }
    }
    _blocks.NoteEnded();
    constexpr std::uint32_t Often = 32;
    if (_blocks.NeedRoom())
        ForgetOldBlocks(0);
    else if (_clock.pass % Often == 0)
        ForgetOldBlocks(2);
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
            list.ForEachLayer([&](LeafLayer& layer) {
                const bool hasAny = group == LeafGroups::All || &layer == &list.inOrder ||
                                    std::ranges::binary_search(layer.rare, group);
                for (LeafLayer::CutStream& cut : layer.cut)
                    cut.isListed &= !hasAny;
            });
        if (group == LeafGroups::All)
            return; // nothing is listed any more
    }
}

void LeafLists::EnterWindow(const void* window, int passKind, bool isOfLight)
{
    constexpr std::size_t Most = 32;
    auto known = std::ranges::find_if(
        _windows, [&](const Window& one) { return one.window == window && one.passKind == passKind; });
    if (known == _windows.end()) {
        if (_windows.size() == Most)
            _windows.pop_back();
        known = _windows.insert(_windows.end(), Window{window, passKind});
    }
    ++known->passes;
    std::rotate(_windows.begin(), known, known + 1);
    _trail.SetWindow(window, isOfLight);
}

/// What a window showed last is there when it draws again, however long others draw. So is what its last shadow or reflection
/// showed, though thousands of frames may need none.
bool LeafLists::IsOfLastFrame(const LeafList& list) const
{
    constexpr std::uint32_t OfOneFrame = 4;
    const auto known = std::ranges::find_if(_windows, [&](const Window& window) { return window.Shows(list); });
    return known != _windows.end() && known->passes - list.windowPass < OfOneFrame;
}

/// Blocks of scenes that are gone make room for others. Lists that lost a little stay: the next ones are like them.
void LeafLists::ForgetOldBlocks(std::uint32_t patience)
{
    std::erase_if(_lists, [&](const LeafList& list) {
        constexpr std::uint32_t Long = 100;
        const std::uint32_t age = _clock.pass - list.lastPass;
        const auto hasEnded = [this](const SeenLeaves::Step& step) { return _blocks[step.block].hasEnded; };
        return (age > Long && !IsOfLastFrame(list)) ||
               (age > patience && 2 * std::ranges::count_if(list.steps, hasEnded) > std::ssize(list.steps));
    });
    for (LeafList& list : _lists)
        if (list.inOrder.lastRound < _lastForgotten) { // glass that nobody has seen since
            list.inOrder = {};
            list.isInOrder = false;
        }
    _lastForgotten = _clock.round;
    _drawer.ForgetRooms();
    _blocks.MarkUsed(_lists);
    const std::vector<std::uint32_t> places = _blocks.ForgetOld(patience);
    if (places.empty())
        return;
    for (LeafList& list : _lists) {
        for (SeenLeaves::Step& step : list.steps)
            step.block = places[step.block];
        if (std::erase_if(list.steps, [](const SeenLeaves::Step& step) { return step.block == LeafBlocks::None; }) >
            0) {
            list.bags.clear();
            list.Change();
        }
        list.ForEachLayer([&](LeafLayer& layer) {
            for (LeafLayer::Row& row : layer.rows)
                for (std::uint32_t i = row.firstStep; i < row.endStep && !row.isOld; ++i) {
                    std::uint32_t& block = layer.steps[i].block;
                    block = places[block];
                    row.isOld = block == LeafBlocks::None;
                }
        });
    }
}

/// One that this window showed in its last frame, and that holds much of the same. The picture and its helpers share a list as
/// long as they show the same: whoever comes first when that changes takes it along.
LeafList* LeafLists::FindLike(const SeenLeaves& seen)
{
    std::vector<std::uint8_t> isSeen(_blocks.GetSize());
    for (const SeenLeaves::Step& step : seen.steps)
        isSeen[step.block] = true;
    const Window& now = _windows[0];
    LeafList* shared = nullptr;
    for (LeafList& list : _lists) {
        const bool hasServed = list.window == now.window && list.servedKinds >> now.passKind & 1;
        if (!(now.Shows(list) || (hasServed && !shared)) || list.lastPass == _clock.pass)
            continue;
        const auto common =
            std::ranges::count_if(list.steps, [&](const SeenLeaves::Step& step) { return isSeen[step.block] != 0; });
        if (common == 0 || 2 * common < std::ssize(list.steps) || 2 * common < std::ssize(seen.steps))
            continue;
        if (now.Shows(list))
            return &list;
        shared = &list;
    }
    return shared;
}

void LeafLists::SetSteps(LeafList& list, const SeenLeaves& seen) const
{
    list.steps = seen.steps;
    list.chosen = seen.chosen;
    list.servedKinds = 0;
    list.streams = ~std::uint64_t{0};
    for (const SeenLeaves::Step& step : list.steps)
        list.streams &= _blocks[step.block].possible;
    list.Change();
}

/// The one that was drawn when the same was seen; else one that changes a little, or the one that has rested longest begins
/// anew.
LeafList& LeafLists::GetList(SeenLeaves& seen)
{
    const auto takeFrames = [&](LeafList& list) -> LeafList& {
        if (list.frames != seen.frames) {
            list.frames = seen.frames;
            ++list.frameChanges;
        }
        list.bags = std::move(seen.bags);
        for (KeptBag& bag : list.bags) // those inside of a bag that was skipped may stand elsewhere now
            bag.frameChanges = bag.round == _clock.round ? list.frameChanges : 0;
        return list;
    };
    for (LeafList& list : _lists)
        if (list.isOfLight == _trail.IsOfLight() && list.steps == seen.steps && list.chosen == seen.chosen)
            return takeFrames(list);
    if (LeafList* const like = FindLike(seen)) {
        SetSteps(*like, seen);
        return takeFrames(*like);
    }
    constexpr std::size_t UsualLists = 8, MostLists = 4096; // a stream that others interrupt takes several
    std::size_t count = 0;
    auto oldest = _lists.end();
    for (auto list = _lists.begin(); list != _lists.end(); ++list) {
        if (!_windows[0].Shows(*list) && IsOfLastFrame(*list))
            continue;
        ++count;
        if (oldest == _lists.end() || list->lastRound < oldest->lastRound)
            oldest = list;
    }
    if (count < UsualLists || (count < MostLists && oldest->lastPass + 1 >= _clock.pass)) {
        _lists.emplace_back();
        oldest = _lists.end() - 1;
    }
    _drawer.Forget(*oldest);
    SetSteps(*oldest, seen);
    return takeFrames(*oldest);
}

/// A few blocks came in place of others.
void LeafLists::Replace(LeafList& list, std::span<const LeafTrail::Replacement> replacements) const
{
    for (const auto& [number, step] : replacements) {
        list.steps[number] = step;
        list.streams &= _blocks[step.block].possible;
    }
    std::erase_if(list.bags,
                  [&](const KeptBag& bag) { return LeafTrail::IsReplaced(bag, replacements, _clock.round); });
    list.Change();
}

void LeafLists::Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    _blocks.GetMaterials().Update(drawer, std::exchange(_materialPass, _clock.pass) != _clock.pass);
    _blocks.GetLevels().Update();
    if (std::exchange(_regroupings, _blocks.GetChanges().regroupings) != _blocks.GetChanges().regroupings)
        for (LeafList& list : _lists)
            _drawer.Forget(list);
    std::vector<LeafTrail::Replacement> replacements;
    LeafList* const same = _trail.GetSame(replacements);
    LeafList& list = same ? *same : GetList(_trail.GetSeen());
    if (!replacements.empty())
        Replace(list, replacements);
    _drawer.Draw(list, stream, inOrder, drawer);
    list.painterRound = _painter.GetRound();
    list.lastRound = _clock.round++;
    list.lastPass = _clock.pass;
    list.window = _windows[0].window;
    list.windowPass = _windows[0].passes;
    list.passKind = _windows[0].passKind;
    list.isOfLight = _trail.IsOfLight();
    list.servedKinds |= 1u << list.passKind;
    list.streams |= std::uint64_t{1} << stream;
    Finish();
}

} // namespace QRTInternal
