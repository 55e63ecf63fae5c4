/*
 * Notes the leaves that are asked for as steps, each with a block, a frame and a range or choice
 * of leaves. As long as the same comes as in a list drawn before, _path walks along that list; at
 * the first difference LeavePath copies the walked part into _seen, and the notes go on there.
 * Bags that come again can skip their steps through AddAgain, or are noted between it and EndBag.
 * GetSame answers the list that matched to its end, or null when the notes are in _seen.
 */
#include "opengl/leaves/LeafTrail.h"

#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace QRTInternal {

// What Follow couldn't match is added run by run. The frame is entered again for that, as Follow
// enters none if it finds no path; otherwise EnterFrame sees that it is the last one already.
std::size_t LeafTrail::Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
                           LeafDrawer& drawer)
{
    _stream = stream;
    std::size_t taken = Follow(leaves, stream, frame, drawer);
    if (taken < leaves.size())
        EnterFrame(frame);
    while (taken < leaves.size() && AddRun(leaves[taken], stream, drawer))
        ++taken;
    return taken;
}

/// Leaves under the same matrices share a frame. That of a list that is followed takes the place of the former one.
void LeafTrail::EnterFrame(const Frame& frame)
{
    if (!_path.list) {
        if (_seen.frames.empty() || _seen.frames.back() != frame)
            _seen.frames.push_back(frame);
        return;
    }
    LeafList& list = *_path.list;
    if (_path.frames > 0 && list.frames[_path.frames - 1] == frame)
        return;
    if (_path.frames == list.frames.size()) {
        LeavePath();
        _seen.frames.push_back(frame);
        return;
    }
    // Overwriting keeps the list usable when only the frames moved; frameChanges tells kept bags
    // that theirs may be out of date.
    Frame& known = list.frames[_path.frames++];
    if (known == frame)
        return;
    known = frame;
    ++list.frameChanges;
}

/// The newest list for the stream that begins so.
template <class Begins>
bool LeafTrail::FindPath(std::uint32_t stream, Begins begins)
{
    // Once steps are noted in _seen no list is followed any more, and a path under way is kept
    // without asking begins again.
    if (!_seen.steps.empty())
        return false;
    if (_path.list)
        return true;
    // A stream is a bit of a 64-bit mask, so its number has to stay below 64.
    std::uint64_t newest = 0;
    for (LeafList& list : _lists)
        if (list.isOfLight == _isOfLight && list.streams & (std::uint64_t{1} << stream) && list.lastRound > newest &&
            !list.steps.empty() && begins(list)) {
            newest = list.lastRound;
            _path = {&list, 0, 0, 0};
        }
    return _path.list;
}

/// While the same comes as in a list that was drawn before, no block has to be looked at.
std::size_t LeafTrail::Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
                              LeafDrawer& drawer)
{
    const auto beginsSo = [&](const LeafList& list) { return list.steps[0].number == leaves[0].number; };
    const auto mayBeginSo = [&](const LeafList& list) {
        return list.window == _window && CanReplace(list.steps[0], leaves[0]);
    };
    if (!FindPath(stream, beginsSo) && !FindPath(stream, mayBeginSo))
        return 0;
    EnterFrame(frame);
    std::size_t taken = 0;
    while (_path.list && taken < leaves.size() && IsNext(leaves[taken], drawer))
        ++taken;
    if (taken < leaves.size())
        LeavePath();
    return taken;
}

/// The leaves as they are in the list. Absent ones at the ends belong to them, so that a block comes in the same parts
/// whatever is visited by itself.
static std::pair<std::uint32_t, std::uint32_t> GetRange(const QRTLeafRun& leaves)
{
    const QRTLeafBlock& block = *leaves.block;
    std::uint32_t first = leaves.chosen.first, end = first + leaves.chosen.count;
    if (leaves.isWhole)
        return {0, leaves.chosen.count};
    // With leaves 3 and 4 absent, the parts 0 to 2 and 5 to 9 of a block of 10 give the ranges 0
    // to 5 and 5 to 10, ends excluded. Absent ones go to the part before them, and those at the
    // start of the block to the first part.
    while (first < end && block.IsAbsent(first))
        ++first;
    std::uint32_t before = first;
    while (before > 0 && block.IsAbsent(before - 1))
        --before;
    while (end < block.count && block.IsAbsent(end))
        ++end;
    return {before == 0 ? 0 : first, end};
}

// Compares a run with the next step and moves the path on if they agree. Several runs may use up
// one step, with _path.leaves counting what came of it so far; on false the path stays where it
// was.
bool LeafTrail::IsNext(const QRTLeafRun& leaves, LeafDrawer& drawer)
{
    LeafList& list = *_path.list;
    if (_path.step == list.steps.size())
        return false;
    SeenLeaves::Step& step = list.steps[_path.step];
    if (step.frame + 1 != _path.frames)
        return false;
    if (step.number != leaves.number) {
        // Only a few blocks may differ before the path is left: 1 of 4 steps, 5 of 40, 64 of 1000.
        constexpr std::size_t Most = 64, OneIn = 8;
        if (_path.leaves > 0 || _replacements.size() >= std::clamp<std::size_t>(list.steps.size() / OneIn, 1, Most) ||
            !CanReplace(step, leaves))
            return false;
        const std::uint32_t place = _blocks.Take(leaves, _stream, step.block + 1, drawer);
        if (place == LeafBlocks::None)
            return false;
        // The list itself stays as it is; GetSame hands the replacements over if the rest matches
        // too.
        _replacements.push_back({static_cast<std::uint32_t>(_path.step++),
                                 {leaves.number, place, step.frame, 0, leaves.block->count, true}});
        return true;
    }
    std::uint32_t count = leaves.chosen.count;
    if (step.isRun) {
        if (leaves.chosen.numbers && !leaves.isWhole)
            return false;
        // A run must go on exactly where the last part ended: after 0 to 40 of a step of 100
        // leaves, the next range starts at 40 and ends at 100 at most.
        const auto [first, end] = GetRange(leaves);
        if (step.first + _path.leaves != first || end > step.first + step.count)
            return false;
        count = end - first;
    } else if (!leaves.chosen.numbers || leaves.isWhole || _path.leaves + count > step.count ||
               !std::equal(leaves.chosen.numbers, leaves.chosen.numbers + count,
                           &list.chosen[step.first + _path.leaves])) {
        return false;
    }
    // Comes last, so that a block is only updated here when its leaves match.
    if (!_blocks.BringUpToDate(step.block, leaves, drawer))
        return false;
    _path.leaves += count;
    if (_path.leaves == step.count) {
        ++_path.step;
        _path.leaves = 0;
    }
    return true;
}

/// A whole block for another one.
bool LeafTrail::CanReplace(const SeenLeaves::Step& step, const QRTLeafRun& leaves) const
{
    // Both have to cover their blocks from end to end, because a replacement step starts at 0 and
    // counts the whole new block.
    return step.isRun && step.first == 0 && step.count == _blocks[step.block].count &&
           (leaves.isWhole || !leaves.chosen.numbers) && GetRange(leaves) == std::pair(0u, leaves.block->count);
}

static bool HoldsAny(std::span<const LeafTrail::Replacement> replacements, const KeptBag& bag)
{
    return std::ranges::any_of(replacements, [&](const LeafTrail::Replacement& replacement) {
        return bag.firstStep <= replacement.number && replacement.number < bag.endStep;
    });
}

/// The list keeps the steps that would have been replaced, and no bag that came with others in their place.
void LeafTrail::DropUnfinished(LeafList& list, std::span<const Replacement> replacements) const
{
    std::erase_if(list.bags,
                  [&](const KeptBag& bag) { return bag.round == _blocks.GetRound() && HoldsAny(replacements, bag); });
}

/// Something else came: what was the same is noted after all.
void LeafTrail::LeavePath()
{
    const auto [list, step, leaves, frames] = std::exchange(_path, {});
    if (!list)
        return;
    _seen.steps.assign(list->steps.begin(), list->steps.begin() + static_cast<std::ptrdiff_t>(step));
    // A step that was used in part is cut to what came: 40 of 100 leaves give a step of 40.
    if (leaves > 0) {
        _seen.steps.push_back(list->steps[step]);
        _seen.steps.back().count = leaves;
    }
    const std::vector<Replacement> replacements = std::exchange(_replacements, {});
    for (const Replacement& replacement : replacements)
        _seen.steps[replacement.number] = replacement.step;
    // For a step that isn't a run, first points into chosen. These steps follow each other there,
    // so the numbers are needed up to the end of the last one, which may have been cut above.
    const auto last = std::ranges::find(_seen.steps.rbegin(), _seen.steps.rend(), false, &SeenLeaves::Step::isRun);
    if (last != _seen.steps.rend())
        _seen.chosen.assign(list->chosen.begin(), list->chosen.begin() + last->first + last->count);
    _seen.frames.assign(list->frames.begin(), list->frames.begin() + static_cast<std::ptrdiff_t>(frames));
    // Only bags that ended on the way are copied. Those noted in this round came with the
    // replacements and still hold here; DropUnfinished takes them from the list, so it has to wait
    // for the copy.
    std::ranges::copy_if(list->bags, std::back_inserter(_seen.bags), [&](const KeptBag& bag) {
        return bag.endStep <= step && bag.endFrame <= frames && !IsReplaced(bag, replacements, _blocks.GetRound());
    });
    DropUnfinished(*list, replacements);
}

bool LeafTrail::AddRun(const QRTLeafRun& leaves, std::uint32_t stream, LeafDrawer& drawer)
{
    // They come in the same order mostly.
    const std::uint32_t likely = _seen.steps.empty() ? 0 : _seen.steps.back().block + 1;
    const std::uint32_t place = _blocks.Take(leaves, stream, likely, drawer);
    if (place == LeafBlocks::None)
        return false;
    AddStep(leaves, place);
    return true;
}

/// Leaves between which others were visited come in parts: they become one step again.
void LeafTrail::AddStep(const QRTLeafRun& leaves, std::uint32_t block)
{
    const auto frame = static_cast<std::uint32_t>(_seen.frames.size() - 1);
    const bool isRun = !leaves.chosen.numbers || leaves.isWhole;
    const bool isSameBlock = !_seen.steps.empty() && _seen.steps.back().block == block &&
                             _seen.steps.back().frame == frame && _seen.steps.back().isRun == isRun;
    if (isRun) {
        const auto [first, end] = GetRange(leaves);
        // 0 to 40 and then 40 to 100 make one step of 100; a gap begins a new one.
        if (isSameBlock && _seen.steps.back().first + _seen.steps.back().count == first)
            _seen.steps.back().count += end - first;
        else
            _seen.steps.push_back({leaves.number, block, frame, first, end - first, true});
        return;
    }
    const std::uint32_t count = leaves.chosen.count;
    // The numbers of the last step are the tail of chosen, so more for the same block can simply
    // be appended.
    if (isSameBlock)
        _seen.steps.back().count += count;
    else
        _seen.steps.push_back(
            {leaves.number, block, frame, static_cast<std::uint32_t>(_seen.chosen.size()), count, false});
    _seen.chosen.insert(_seen.chosen.end(), leaves.chosen.numbers, leaves.chosen.numbers + count);
}

// ---- whole bags

bool LeafTrail::AddAgain(const QRTWholeBag& bag, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer)
{
    // True skips all steps and frames of the bag at once and opens nothing; after false the leaves
    // have to come by themselves, and EndBag takes off the entry pushed here.
    _stream = stream;
    const auto find = [&](LeafList& list, std::size_t step) {
        auto kept = std::ranges::lower_bound(list.bags, step, {}, &KeptBag::firstStep);
        while (kept != list.bags.end() && kept->firstStep == step &&
               !(kept->number == bag.GetNumber() && kept->streams & (std::uint64_t{1} << stream)))
            ++kept;
        return kept != list.bags.end() && kept->firstStep == step ? &*kept : nullptr;
    };
    if (FindPath(stream, [&](LeafList& list) { return find(list, 0) != nullptr; }) && _path.leaves == 0) {
        KeptBag* const kept = find(*_path.list, _path.step);
        if (kept && kept->HasNodes() && BringUpToDate(*kept, bag, drawer) && PlaceFrames(*kept, frame)) {
            _path.step = kept->endStep;
            _path.frames = kept->endFrame;
            return true;
        }
    }
    _openBags.push_back({bag.GetNumber(), CountSteps(), CountFrames(), _path.leaves, frame});
    return false;
}

/// Its leaves on the card have the versions that the bag wants. False: they can't now.
bool LeafTrail::BringUpToDate(KeptBag& kept, const QRTWholeBag& bag, LeafDrawer& drawer)
{
    if (kept.version == bag.GetVersion() && kept.updates == _blocks.GetChanges().CountUpdates())
        return true;
    const auto update = [&](std::span<const QRTLeafRun> leaves) {
        return std::ranges::all_of(leaves, [&](const QRTLeafRun& run) {
            const std::uint32_t place = _blocks.Find(run.number);
            return place != LeafBlocks::None && _blocks.BringUpToDate(place, run, drawer);
        });
    };
    // What was updated since, by the bag's other streams mostly, is what changed in the bag.
    const std::span<const QRTLeafRun> changed = bag.GetChanged();
    // What changed is enough for a bag kept one version behind, say 4 when the bag is at 5. From 4
    // to 7, all leaves are gone through.
    const bool isNext = kept.version + 1 == bag.GetVersion();
    bool isUpToDate = isNext && _blocks.GetChanges().CountUpdates(kept.updates) == 0 && update(changed);
    // Updates made in between must turn out to be those of the changed runs, or all leaves follow.
    if (isNext && !isUpToDate && _blocks.GetChanges().CountUpdates(kept.updates) <= changed.size())
        isUpToDate = update(changed) && _blocks.GetChanges().AreUpdatesSince(kept.updates, changed);
    if (!isUpToDate) {
        std::vector<QRTLeafRun> all;
        bag.AddAllLeaves(all);
        isUpToDate = update(all);
    }
    if (!isUpToDate)
        return false;
    // The updates are counted after those made above, so that these don't look new next time.
    kept.version = bag.GetVersion();
    kept.updates = _blocks.GetChanges().CountUpdates();
    return true;
}

/// The frames follow the bag's own one through its matrices, multiplied as renders do it.
bool LeafTrail::PlaceFrames(KeptBag& kept, const Frame& frame)
{
    LeafList& list = *_path.list;
    // The bag's first frame may be the one entered last, shared with the steps before. With 3
    // frames entered, firstFrame has to be 2 if it is shared and 3 if it isn't.
    const bool sharesFirst = kept.firstFrame < _path.frames;
    if (kept.firstFrame + sharesFirst != _path.frames)
        return false;
    if (!(kept.frame == frame && kept.frameChanges == list.frameChanges)) {
        kept.PlaceNodes(frame.toEye, _places);
        for (std::size_t i = 0; i < kept.nodeOfFrames.size(); ++i) {
            const Frame now = kept.GetFrame(i, frame, _places);
            Frame& known = list.frames[kept.firstFrame + i];
            if (known == now)
                continue;
            // Steps before the bag use the shared frame too, so it can't be moved for the bag.
            if (i == 0 && sharesFirst)
                return false;
            known = now;
            ++list.frameChanges;
        }
        kept.frame = frame;
        kept.frameChanges = list.frameChanges;
    }
    if (sharesFirst)
        return true;
    // One that is the same as the last one before it would be shared now.
    return _path.frames == 0 || !(list.frames[_path.frames - 1] == list.frames[kept.firstFrame]);
}

void LeafTrail::EndBag(const QRTWholeBag& bag, bool isComplete)
{
    if (_openBags.empty())
        return;
    const OpenBag open = _openBags.back();
    _openBags.pop_back();
    // A bag is kept only if it begins and ends between steps and adds at least one. Forget zeroes
    // the numbers of open bags so that they fail the comparison here.
    if (!isComplete || open.number != bag.GetNumber() || open.leaves > 0 || _path.leaves > 0 ||
        CountSteps() == open.step)
        return;
    SeenLeaves& seen = _path.list ? *_path.list : _seen;
    KeptBag kept{.number = open.number,
                 .streams = std::uint64_t{1} << _stream,
                 .version = bag.GetVersion(),
                 .round = _blocks.GetRound(),
                 .updates = _blocks.GetChanges().CountUpdates(),
                 .firstStep = open.step,
                 .endStep = CountSteps(),
                 .firstFrame = seen.steps[open.step].frame,
                 .endFrame = CountFrames(),
                 .nodes = {},
                 .nodeOfFrames = {},
                 .frame = open.frame,
                 .frameChanges = _path.list ? _path.list->frameChanges : 0};
    // A bag that holds another comes first: steps 0 to 10 stand before 0 to 4.
    const auto isBefore = [](const KeptBag& a, const KeptBag& b) {
        return a.firstStep < b.firstStep || (a.firstStep == b.firstStep && a.endStep > b.endStep);
    };
    const auto same = std::ranges::equal_range(seen.bags, kept, isBefore); // bags that hold nothing but each other
    const auto known = std::ranges::find(same, kept.number, &KeptBag::number);
    const bool addsOthers = HoldsAny(_replacements, kept); // than in the streams before
    const bool comesAgain = known != same.end() && known->streams & kept.streams;
    // Nodes are only looked for when a bag comes again in a stream: the first time it is just
    // noted, the second time FindNodes is called, and from the third on AddAgain can skip it.
    if (known != same.end() && !addsOthers && known->StandsAs(kept) && (known->HasNodes() || !comesAgain)) {
        known->streams |= kept.streams;
        known->round = kept.round;
        known->updates = kept.updates;
        return;
    }
    if (comesAgain && !kept.FindNodes(bag, _stream, seen.frames))
        return;
    if (known != same.end()) {
        // With replaced blocks the steps no longer stand for what the other streams brought, so
        // their bits are dropped.
        if (!addsOthers)
            kept.streams |= known->streams;
        *known = std::move(kept);
        return;
    }
    constexpr std::size_t Most = 8; // the last ones may be gone
    // The newest goes to the front. With 8 there, erase answers the place behind the seventh, and
    // 7 back from that is the front again.
    const auto place = same.size() < Most ? same.begin() : seen.bags.erase(same.end() - 1) - (Most - 1);
    seen.bags.insert(place, std::move(kept));
}

LeafList* LeafTrail::GetSame(std::vector<Replacement>& replacements)
{
    if (_path.list && _path.step == _path.list->steps.size() && _path.frames == _path.list->frames.size()) {
        replacements = std::exchange(_replacements, {});
        return std::exchange(_path, {}).list;
    }
    LeavePath();
    return nullptr;
}

bool LeafTrail::IsReplaced(const KeptBag& bag, std::span<const Replacement> replacements, std::uint64_t round)
{
    return bag.round != round && HoldsAny(replacements, bag);
}

void LeafTrail::Forget()
{
    // Has to come before the replacements are cleared, as they tell which bags to drop.
    if (_path.list)
        DropUnfinished(*_path.list, _replacements);
    _path = {};
    _replacements.clear();
    _seen.Clear();
    for (OpenBag& open : _openBags) // what came before is drawn: they begin in no list
        open.number = 0;
}

} // namespace QRTInternal
