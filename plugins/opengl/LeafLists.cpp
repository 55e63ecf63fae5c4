#include "opengl/LeafLists.h"

#include "card/QRTVisGPUStorageManager.h"
#include "opengl/CardGeometry.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void LeafLists::BeginPass(std::uint64_t colours, const void* window)
{
    for (LeafList& list : _lists) // what the last pass drew
        if (list.lastRound >= _clock.firstRound)
            list.Fence();
    _clock.firstRound = _clock.round;
    ++_clock.pass;
    EnterWindow(window);
    ForgetOldShapes();
    if (colours != _colours) {
        _colours = colours;
        _blocks.Clear();
        for (LeafList& list : _lists)
            list.Clear();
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
            for (LeafList::CutStream& cut : list.cut)
                cut.isListed &=
                    group != LeafGroups::All && !cut.isAll && !(group < list.rare.size() && list.rare[group]);
        if (group == LeafGroups::All)
            return; // nothing is listed any more
    }
}

void LeafLists::EnterWindow(const void* window)
{
    constexpr std::size_t Most = 8;
    auto known = std::ranges::find(_windows, window, &Window::window);
    if (known == _windows.end()) {
        if (_windows.size() == Most)
            _windows.pop_back();
        known = _windows.insert(_windows.end(), Window{window});
    }
    ++known->passes;
    std::rotate(_windows.begin(), known, known + 1);
}

/// What a window showed last is there when it draws again, however long others draw.
bool LeafLists::IsOfRestingWindow(const LeafList& list) const
{
    constexpr std::uint32_t OfOneFrame = 4; // some draw reflections and shadows too
    const auto known = std::ranges::find(_windows, list.window, &Window::window);
    return known != _windows.end() && known != _windows.begin() && known->passes - list.windowPass < OfOneFrame;
}

/// Blocks of scenes that are gone make room for others. Where little is gone, lists that were drawn in the last `patience`
/// passes are kept: the next ones begin like them.
void LeafLists::ForgetOldBlocks(std::uint32_t patience)
{
    std::erase_if(_lists, [&](const LeafList& list) {
        constexpr std::uint32_t Long = 100;
        const std::uint32_t age = _clock.pass - list.lastPass;
        return (age > Long && !IsOfRestingWindow(list)) ||
               (age > patience && std::ranges::any_of(list.steps, [this](const SeenLeaves::Step& step) {
                    return _blocks[step.block].hasEnded;
                }));
    });
    _blocks.MarkUsed(_lists);
    const std::vector<std::uint32_t> places = _blocks.ForgetOld(patience);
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
    std::size_t count = 0;
    auto oldest = _lists.end();
    for (auto list = _lists.begin(); list != _lists.end(); ++list) {
        if (IsOfRestingWindow(*list))
            continue;
        ++count;
        if (oldest == _lists.end() || list->lastRound < oldest->lastRound)
            oldest = list;
    }
    if (count < UsualLists || (count < MostLists && oldest->lastPass + 1 >= _clock.pass)) {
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
    list.window = _windows[0].window;
    list.windowPass = _windows[0].passes;
    list.streams |= std::uint64_t{1} << stream;
    _drawer.Draw(list, stream, inOrder, drawer);
    Finish();
}

} // namespace QRTInternal
