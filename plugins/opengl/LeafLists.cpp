/*
 * Draws what is seen from lists of leaves that stay sorted from one pass to the next. BeginPass
 * fences what was drawn, ages the lists and drops blocks that are gone. Draw then takes the list
 * that the trail followed or has GetList find one, lets Replace patch the few steps that differ,
 * and draws the list and, beside it, its late steps. Steps name blocks by their place in _blocks,
 * so whoever moves blocks has to renumber the lists. The clock counts a pass for each BeginPass
 * and a round for each Draw.
 */
#include "opengl/LeafLists.h"

#include "card/QRTVisGPUStorageManager.h"
#include "opengl/CardGeometry.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void LeafLists::BeginPass(std::uint64_t colours, const void* window)
{
    // This has to come before firstRound moves on. If the last pass began with round 5 and drew
    // three times, lists with rounds 5, 6 and 7 get a fence, one from round 4 does not, and 8
    // becomes the next firstRound.
    for (LeafList& list : _lists) // what the last pass drew
        for (LeafList* const drawn : {&list, list.lateList.get()})
            if (drawn && drawn->lastRound >= _clock.firstRound)
                drawn->Fence();
    _clock.firstRound = _clock.round;
    ++_clock.pass;
    EnterWindow(window);
    ForgetOldShapes();
    // The lists go together with the blocks, as their steps would name places that no longer
    // exist.
    if (colours != _colours) {
        _colours = colours;
        _blocks.Clear();
        for (LeafList& list : _lists)
            list.Clear();
    }
    _blocks.NoteEnded();
    constexpr std::uint32_t Often = 32;
    // The pass has been counted already, so a list from the pass before has the age 1. Patience 0
    // therefore spares no list with an ended block, while 2 spares those of the last two passes.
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
        // A cut stays listed only if it holds nothing but rare groups and the changed group isn't
        // rare in this list. A group beyond the end of `rare` counts as not rare, so an empty
        // `rare` leaves such a cut alone.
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
    // Counted before the rotation, after which `known` points at another window. Entering C in A,
    // B, C gives C, A, B: the current window stands first, and the last one is that which was left
    // longest ago and has to go when a ninth comes.
    ++known->passes;
    std::rotate(_windows.begin(), known, known + 1);
    _trail.SetWindow(window);
}

/// What a window showed last is there when it draws again, however long others draw.
bool LeafLists::IsOfRestingWindow(const LeafList& list) const
{
    // Age is measured in the window's own passes, so those of other windows don't count. A list
    // drawn in its window's pass 10 rests until that window begins pass 14. Lists of the current
    // window, which stands first, never rest.
    constexpr std::uint32_t OfOneFrame = 4; // some draw reflections and shadows too
    const auto known = std::ranges::find(_windows, list.window, &Window::window);
    return known != _windows.end() && known != _windows.begin() && known->passes - list.windowPass < OfOneFrame;
}

/// Blocks of scenes that are gone make room for others. Where little is gone, lists that were drawn in the last `patience`
/// passes are kept: the next ones begin like them.
void LeafLists::ForgetOldBlocks(std::uint32_t patience)
{
    // Resting protects a list from old age only: one with an ended block goes as soon as its age
    // exceeds the patience.
    std::erase_if(_lists, [&](const LeafList& list) {
        constexpr std::uint32_t Long = 100;
        const std::uint32_t age = _clock.pass - list.lastPass;
        return (age > Long && !IsOfRestingWindow(list)) ||
               (age > patience && std::ranges::any_of(list.steps, [this](const SeenLeaves::Step& step) {
                    return _blocks[step.block].hasEnded;
                }));
    });
    _blocks.MarkUsed(_lists);
    // Gives the new place for each former one, or None for a block that was dropped. An empty
    // answer means that no place changed.
    const std::vector<std::uint32_t> places = _blocks.ForgetOld(patience);
    if (places.empty())
        return;
    for (LeafList& list : _lists) {
        for (SeenLeaves::Step& step : list.steps)
            step.block = places[step.block];
        if (std::ranges::find(list.steps, LeafBlocks::None, &SeenLeaves::Step::block) != list.steps.end())
            list.Clear();
        for (std::uint32_t& block : list.hiddenBlocks)
            block = places[block];
        if (std::ranges::count(list.hiddenBlocks, LeafBlocks::None) > 0)
            list.Unsort();
        // The late list holds copies of steps with the former places, so it is built again from
        // the renumbered ones.
        if (!list.late.empty())
            MakeLateList(list);
    }
}

/// The one that was drawn when the same was seen; else the one that has rested longest begins anew.
LeafList& LeafLists::GetList(SeenLeaves& seen)
{
    const auto takeFrames = [&](LeafList& list) {
        // Compared before the new frames are stored: if they are equal, those on the card stay
        // valid.
        list.areFramesSent &= list.frames == seen.frames;
        ++list.frameChanges;
        list.frames = seen.frames;
        list.bags = std::move(seen.bags);
        for (KeptBag& bag : list.bags)
            bag.frameChanges = 0;
    };
    // Frames aren't compared, so a list whose leaves only moved keeps its sorting and just takes
    // the new frames.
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
    // `oldest` is looked at only when at least eight lists don't rest, so it points at one then.
    // In pass 20, an oldest list from pass 19 leads to a new list, while one from pass 18 is taken
    // over. Only with 256 lists can one drawn in this very pass be reused, and then the painter
    // has to be flushed first.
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
    // Begins with all bits and keeps those that every block allows: 0110 and 0011 leave 0010.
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

/// A few blocks came in place of others: the list stays as it is sorted, and these are drawn beside it.
void LeafLists::Replace(LeafList& list, std::span<const LeafTrail::Replacement> replacements)
{
    if (list.painterRound == _painter.GetRound())
        _painter.Flush(); // it may wait to be drawn with those that go
    for (const auto& [number, step] : replacements) {
        const std::uint32_t former = std::exchange(list.steps[number], step).block;
        // Former blocks aren't taken back out of these two: levels stay noted and streams only get
        // fewer, until GetList fills the list anew.
        list.hasLevels |= !_blocks.GetLooks(step.block).places.empty();
        list.streams &= _blocks[step.block].possible;
        // `late` is kept in ascending order without duplicates. A step that was replaced before is
        // skipped, because its former block was never in the sorted part and needs no hiding.
        const auto place = std::ranges::lower_bound(list.late, number);
        if (place != list.late.end() && *place == number)
            continue;
        list.late.insert(place, number);
        if (std::ranges::count(list.hiddenBlocks, former) == 0)
            list.hiddenBlocks.push_back(former);
    }
    std::erase_if(list.bags,
                  [&](const KeptBag& bag) { return LeafTrail::IsReplaced(bag, replacements, _clock.round); });
    std::vector<bool> areHidden(_blocks.GetSize());
    for (const std::uint32_t block : list.hiddenBlocks)
        areHidden[block] = true;
    // Blocks are hidden as a whole. If one of them is still shown by another step, perhaps in
    // another frame, hiding it would lose those leaves, so the list is sorted anew.
    std::size_t all = 0, late = 0;
    bool areAllGone = true;
    for (const SeenLeaves::Step& step : list.steps) {
        all += step.count;
        areAllGone &= !areHidden[step.block];
    }
    for (const std::uint32_t number : list.late)
        late += list.steps[number].count;
    // Of 160000 leaves up to 10000 may be late; of 40000 a sixteenth would be 2500, so 4096 holds.
    constexpr std::size_t Few = 4096, OneIn = 16;
    if (!list.isSorted || !areAllGone || late > std::max(Few, all / OneIn)) {
        list.Unsort();
        return;
    }
    for (const std::uint32_t block : list.hiddenBlocks)
        _blocks.Hide(block);
    MakeLateList(list);
}

// Copies the late steps into a list of their own and numbers their frames by position: late steps
// 2, 5 and 7 get frames 0, 1 and 2. Draw collects the frames in the same order. The frames are
// emptied so that Draw finds them different and has them sent.
void LeafLists::MakeLateList(LeafList& list) const
{
    if (!list.lateList)
        list.lateList = std::make_unique<LeafList>();
    LeafList& late = *list.lateList;
    late.steps.clear();
    late.hasLevels = false;
    for (const std::uint32_t number : list.late) {
        late.steps.push_back(list.steps[number]);
        late.steps.back().frame = static_cast<std::uint32_t>(late.steps.size() - 1);
        late.hasLevels |= !_blocks.GetLooks(late.steps.back().block).places.empty();
    }
    late.frames.clear();
    late.levelFrames.clear();
    late.Unsort();
}

/// Else all of it has to be sorted anew.
bool LeafLists::HoldsLate(const LeafList& list, std::uint32_t stream, bool inOrder) const
{
    // Two lists drawn one after the other can't keep a common order. Whether blocks are hidden is
    // asked at each draw, since that state belongs to the block and not to this list.
    return !inOrder && list.isSorted && list.HasPieces(stream) &&
           std::ranges::all_of(list.hiddenBlocks, [this](std::uint32_t block) { return _blocks[block].isHidden; });
}

void LeafLists::Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    // True for the first Draw of a pass only: exchange answers the pass of the Draw before and
    // stores the current one.
    _blocks.GetMaterials().Update(drawer, std::exchange(_materialPass, _clock.pass) != _clock.pass);
    _blocks.GetLevels().Update();
    if (std::exchange(_regroupings, _blocks.GetRegroupings()) != _blocks.GetRegroupings())
        for (LeafList& list : _lists)
            list.Unsort();
    std::vector<LeafTrail::Replacement> replacements;
    LeafList* const same = _trail.GetSame(replacements);
    LeafList& list = same ? *same : GetList(_trail.GetSeen());
    if (!replacements.empty())
        Replace(list, replacements);
    _drawer.Prepare(list);
    if (!list.late.empty() && !HoldsLate(list, stream, inOrder))
        list.Unsort();
    const auto draw = [&](LeafList& drawn) {
        _drawer.Draw(drawn, stream, inOrder, drawer);
        drawn.painterRound = _painter.GetRound();
        drawn.lastRound = _clock.round; // only now: what it has on the card may have been filled anew
        drawn.lastPass = _clock.pass;
    };
    draw(list);
    if (!list.late.empty()) {
        LeafList& late = *list.lateList;
        std::vector<Frame> frames;
        for (const std::uint32_t number : list.late)
            frames.push_back(list.frames[list.steps[number].frame]);
        if (frames != late.frames) {
            late.frames = std::move(frames);
            late.areFramesSent = false;
            ++late.frameChanges;
        }
        _drawer.Prepare(late);
        draw(late);
    }
    // Raised after both lists are drawn, so that a list and its late one carry the same round and
    // are fenced together.
    ++_clock.round;
    // Needs a BeginPass before the first Draw, as that puts the current window in front.
    list.window = _windows[0].window;
    list.windowPass = _windows[0].passes;
    // Stream 3 sets the bit 8; the streams have to stay below 64.
    list.streams |= std::uint64_t{1} << stream;
    Finish();
}

} // namespace QRTInternal
