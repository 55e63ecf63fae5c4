#include "opengl/LeafLists.h"

#include "card/QRTVisGPUStorageManager.h"
#include "looks/QRTDisplayListEntry.h"
#include "opengl/CardGeometry.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <iterator>
#include <utility>

namespace QRTInternal {

namespace {

constexpr std::uint64_t Bit(std::uint32_t stream)
{
    return std::uint64_t{1} << stream;
}

/// Where the card draws a leaf. One that is absent shrinks to a point beyond all views.
Affine GetPlace(const QRTLeafBlock& block, std::uint32_t leaf)
{
    if (!block.IsAbsent(leaf))
        return Affine::FromRows(block.matrices[leaf].GetMatrix());
    constexpr float Far = 1e18f;
    return {{{0, 0, 0, Far}, {0, 0, 0, Far}, {0, 0, 0, Far}}};
}

} // namespace

LeafLists::~LeafLists()
{
    for (const List& list : _lists)
        LeaveCard(list);
}

void LeafLists::LeaveCard(const List& list)
{
    for (const CutList& cut : list.cut) {
        glDeleteBuffers(1, &cut.room.buffer);
        glDeleteTextures(1, &cut.texture);
    }
    glDeleteBuffers(1, &list.places.buffer);
    glDeleteBuffers(1, &list.frameRoom.buffer);
    glDeleteTextures(1, &list.frameTable);
    glDeleteSync(list.isRead);
}

void LeafLists::BeginPass(std::uint64_t colours)
{
    for (List& list : _lists) // what the last pass drew
        if (list.lastRound >= _firstRound) {
            glDeleteSync(list.isRead);
            list.isRead = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
        }
    _firstRound = _round;
    ++_pass;
    ForgetOldShapes();
    if (colours != _colours) {
        _colours = colours;
        while (!_blocks.empty())
            DropBlock(_blocks.size() - 1);
        _blockPlaces.Clear();
        _groups.Clear();
        for (List& list : _lists) {
            list.steps.clear();
            list.bags.clear();
        }
    }
    constexpr std::uint32_t Often = 32;
    if (_pass % Often == 0) {
        NoteEndedBlocks();
        ForgetOldBlocks();
    }
}

/// Lists that show something that left the card, or has to be filled anew, are made again.
void LeafLists::ForgetOldShapes()
{
    std::vector<QRTVisGPUStorageChange> changes;
    _lastChange = QRTVisGPUStorageManager::sGetChanges(_lastChange, changes);
    _canCut |= !changes.empty();
    for (const auto& [number, space] : changes) {
        const std::uint32_t group = _groups.Forget(CardGeometry::GetKey(number, space));
        if (group == LeafGroups::None)
            continue;
        for (List& list : _lists)
            for (CutList& cut : list.cut)
                cut.isListed &=
                    group != LeafGroups::All && !cut.isAll && !(group < list.rare.size() && list.rare[group]);
        if (group == LeafGroups::All)
            return; // nothing is listed any more
    }
}

// ---- blocks

void LeafLists::NoteEndedBlocks()
{
    std::vector<std::uint64_t> ended;
    _lastEnded = QRTLeafBlock::GetEnded(_lastEnded, ended);
    for (const std::uint64_t number : ended)
        if (const std::uint32_t place = _blockPlaces.Find(number); place != NumberTable::None)
            _blocks[place].hasEnded = true;
}

/// Blocks that nobody has asked for in some passes make room for others; those of scenes that are gone do so at once. Lists
/// that were drawn just now are kept in any case: the next ones begin like them.
void LeafLists::ForgetOldBlocks()
{
    constexpr std::uint32_t Patience = 100, PatienceWithEnded = 2;
    const auto getPatience = [](const Block& block) { return block.hasEnded ? PatienceWithEnded : Patience; };
    std::erase_if(_lists, [&](const List& list) {
        const std::uint32_t age = _pass - list.lastPass;
        const bool isOld =
            age > Patience || (age > PatienceWithEnded && std::ranges::any_of(list.steps, [this](const Step& step) {
                                   return _blocks[step.block].hasEnded;
                               }));
        if (isOld)
            LeaveCard(list);
        return isOld;
    });
    for (const List& list : _lists) // whose blocks nobody looks at while the same is seen
        for (const Step& step : list.steps)
            _blocks[step.block].lastPass = std::max(_blocks[step.block].lastPass, list.lastPass);
    const auto isOld = [&](const Block& block) { return _pass - block.lastPass > getPatience(block); };
    if (std::ranges::none_of(_blocks, isOld))
        return;
    constexpr std::uint32_t Gone = ~0u;
    std::uint32_t kept = 0;
    std::vector<std::uint32_t> places(_blocks.size(), Gone);
    _blockPlaces.Clear();
    for (std::uint32_t i = 0; i < _blocks.size(); ++i) {
        if (isOld(_blocks[i])) {
            LeaveBlock(i);
            continue;
        }
        places[i] = kept;
        _blockPlaces[_blocks[i].number] = kept;
        _blocks[kept] = _blocks[i];
        std::swap(_looks[kept++], _looks[i]);
    }
    _blocks.resize(kept);
    _looks.resize(kept);
    for (List& list : _lists) {
        for (Step& step : list.steps)
            step.block = places[step.block];
        if (std::ranges::find(list.steps, Gone, &Step::block) != list.steps.end()) {
            list.steps.clear();
            list.bags.clear();
        }
    }
}

void LeafLists::LeaveBlock(std::size_t place)
{
    _store.Remove(_blocks[place].first, _blocks[place].count);
    _groups.Leave(_looks[place].groups);
    for (const std::uint32_t material : _looks[place].materials)
        _materials.Leave(material);
}

void LeafLists::DropBlock(std::size_t place)
{
    LeaveBlock(place);
    _blocks.pop_back();
    _looks.pop_back();
}

/// In this version. NumberTable::None: there is no room, or another version waits to be drawn.
std::uint32_t LeafLists::FindBlock(const QRTLeafBlock& block, LeafDrawer& drawer)
{
    const std::uint32_t likely = _steps.empty() ? 0 : _steps.back().block + 1; // they come in the same order mostly
    const std::uint32_t place =
        likely < _blocks.size() && _blocks[likely].number == block.number ? likely : _blockPlaces.Find(block.number);
    if (place == NumberTable::None)
        return AddBlock(block, drawer);
    return _blocks[place].version == block.version || UpdateBlock(place, block, drawer) ? place : NumberTable::None;
}

std::uint32_t LeafLists::AddBlock(const QRTLeafBlock& block, LeafDrawer& drawer)
{
    const auto growth = static_cast<float>(_store.GetGrowth(block.GetCount()));
    if (growth > 0 && _manager.CheckMemFree(growth) < growth)
        return NumberTable::None;
    const std::uint32_t first = _store.Add(block.GetCount());
    if (first == LeafStore::None)
        return NumberTable::None;
    SendPlaces(first, block, 0, block.GetCount());
    _manager.DecreaseMemFree(growth);
    const auto place = static_cast<std::uint32_t>(_blocks.size());
    _blockPlaces[block.number] = place;
    std::uint64_t impossible = 0;
    for (const auto& content : block.kinds->sharedContents)
        for (const QRTLeafPiece& piece : content->pieces)
            if (!drawer.CanDraw(piece))
                impossible |= Bit(piece.stream);
    _blocks.push_back({.number = block.number,
                       .possible = ~impossible,
                       .version = block.version,
                       .first = first,
                       .count = block.GetCount(),
                       .lastPass = _pass});
    _looks.emplace_back().groups = _groups.Find(block, drawer);
    SendColours(place, block, 0, block.GetCount(), drawer);
    PlaceLevels(place, block, 0, block.GetCount());
    return place;
}

/// Lists hold on while leaves move a little. What one of them moved is less than what all moved most, summed up.
void LeafLists::PlaceLevels(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end)
{
    if (!block.kinds->hasLevels)
        return;
    Looks& looks = _looks[place];
    const bool isNew = looks.places.empty();
    looks.places.resize(block.GetCount());
    looks.around = {block.bounds.center.x, block.bounds.center.y, block.bounds.center.z, block.bounds.outerRadius};
    float moved = 0;
    bool isResized = false;
    for (; leaf < end; ++leaf) {
        const QRTLeafLevels* const levels = block.GetContent(leaf).levels.get();
        if (!levels)
            continue;
        const View::Four now = LevelFrame::GetPlace(*levels, block.matrices[leaf]);
        View::Four& known = looks.places[leaf];
        moved = std::max(moved, std::hypot(now[0] - known[0], now[1] - known[1], now[2] - known[2]));
        isResized |= now[3] != known[3];
        known = now;
    }
    if (isNew)
        return;
    _drift += moved;
    _resizes += isResized;
}

void LeafLists::SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end)
{
    _sent.clear();
    for (std::uint32_t i = leaf; i < end; ++i)
        _sent.push_back(GetPlace(block, i));
    _store.SetMatrices(first + leaf, _sent);
}

/// Of all streams at once, and the materials.
void LeafLists::SendColours(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end,
                            LeafDrawer& drawer)
{
    Looks& looks = _looks[place];
    if (!block.materials.empty())
        looks.materials.resize(block.GetCount());
    _sentColours.clear();
    for (std::uint32_t i = leaf; i < end; ++i) {
        LeafColours& colours = _sentColours.emplace_back();
        const LeafGroups::Group& group = _groups[looks.groups[i]];
        for (std::size_t k = 0; k < group.colours.size(); ++k)
            if (k == 0 || group.colours[k] != group.colours[k - 1])
                colours.bytes[group.colours[k]] = drawer.GetColour(group.GetPieces()[k], block.GetLook(i));
        const QRTLeafBlock::Look* const lent = block.GetLook(i);
        colours.material = LeafColours::GetOwner(lent ? lent->inheritance : 0);
        if (looks.materials.empty())
            continue;
        const std::uint32_t former = std::exchange(looks.materials[i], _materials.Enter(block.GetMaterial(i)));
        colours.material |= looks.materials[i];
        _materials.Leave(former);
    }
    _store.SetColours(_blocks[place].first + leaf, _sentColours);
}

/// Leaves with more colours than the card keeps of each are grouped by them.
void LeafLists::ChangeGroup(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, LeafDrawer& drawer)
{
    std::uint32_t& group = _looks[place].groups[leaf];
    if (!_groups[group].colours.empty() || _groups[group].GetPieces().empty())
        return;
    const std::uint32_t former = std::exchange(group, _groups.Enter(block, leaf, drawer));
    _groups.Leave({&former, 1});
    if (group == former)
        return;
    for (List& list : _lists) {
        list.isSorted = false;
        for (CutList& cut : list.cut)
            cut.isListed = false;
    }
}

/// False: another version waits to be drawn.
bool LeafLists::UpdateBlock(std::uint32_t place, const QRTLeafBlock& block, LeafDrawer& drawer)
{
    Block& known = _blocks[place];
    if (known.lastRound == _round)
        return false;
    if (known.version + 1 != block.version) {
        SendPlaces(known.first, block, 0, block.GetCount());
        PlaceLevels(place, block, 0, block.GetCount());
        for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf)
            ChangeGroup(place, block, leaf, drawer);
        SendColours(place, block, 0, block.GetCount(), drawer);
    } else {
        if (!block.moved.empty()) {
            const auto [first, last] = std::ranges::minmax_element(block.moved);
            SendPlaces(known.first, block, *first, *last + 1);
            PlaceLevels(place, block, *first, *last + 1);
        }
        for (const std::uint32_t leaf : block.recoloured) {
            ChangeGroup(place, block, leaf, drawer);
            SendColours(place, block, leaf, leaf + 1, drawer);
        }
    }
    known.version = block.version;
    constexpr std::size_t Most = 4096;
    if (_updates.size() == Most)
        _updates.clear();
    _updates.push_back({block.number, block.version});
    ++_updateCount;
    return true;
}

// ---- lists

std::size_t LeafLists::Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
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
void LeafLists::EnterFrame(const Frame& frame)
{
    if (!_path.list) {
        if (_frames.empty() || _frames.back() != frame)
            _frames.push_back(frame);
        return;
    }
    List& list = *_path.list;
    if (_path.frames > 0 && list.frames[_path.frames - 1] == frame)
        return;
    if (_path.frames == list.frames.size()) {
        LeavePath();
        _frames.push_back(frame);
        return;
    }
    Frame& known = list.frames[_path.frames++];
    if (known == frame)
        return;
    known = frame;
    list.areFramesSent = false;
    ++list.frameChanges;
}

/// The newest list for the stream that begins so.
template <class Begins>
bool LeafLists::FindPath(std::uint32_t stream, Begins begins)
{
    if (!_steps.empty())
        return false;
    if (_path.list)
        return true;
    std::uint64_t newest = 0;
    for (List& list : _lists)
        if (list.streams & Bit(stream) && list.lastRound > newest && !list.steps.empty() && begins(list)) {
            newest = list.lastRound;
            _path = {&list, 0, 0, 0};
        }
    return _path.list;
}

/// While the same comes as in a list that was drawn before, no block has to be looked at.
std::size_t LeafLists::Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Frame& frame,
                              LeafDrawer& drawer)
{
    if (!FindPath(stream, [&](const List& list) { return list.steps[0].number == leaves[0].number; }))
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
    while (first < end && block.IsAbsent(first))
        ++first;
    std::uint32_t before = first;
    while (before > 0 && block.IsAbsent(before - 1))
        --before;
    while (end < block.count && block.IsAbsent(end))
        ++end;
    return {before == 0 ? 0 : first, end};
}

bool LeafLists::IsNext(const QRTLeafRun& leaves, LeafDrawer& drawer)
{
    List& list = *_path.list;
    if (_path.step == list.steps.size())
        return false;
    Step& step = list.steps[_path.step];
    if (step.number != leaves.number || step.frame + 1 != _path.frames)
        return false;
    std::uint32_t count = leaves.chosen.count;
    if (step.isRun) {
        if (leaves.chosen.numbers && !leaves.isWhole)
            return false;
        const auto [first, end] = GetRange(leaves);
        if (step.first + _path.leaves != first || end > step.first + step.count)
            return false;
        count = end - first;
    } else if (!leaves.chosen.numbers || leaves.isWhole || _path.leaves + count > step.count ||
               !std::equal(leaves.chosen.numbers, leaves.chosen.numbers + count,
                           &list.chosen[step.first + _path.leaves])) {
        return false;
    }
    if (_blocks[step.block].version != leaves.version && !UpdateBlock(step.block, *leaves.block, drawer))
        return false;
    _path.leaves += count;
    if (_path.leaves == step.count) {
        ++_path.step;
        _path.leaves = 0;
    }
    return true;
}

/// Something else came: what was the same is noted after all.
void LeafLists::LeavePath()
{
    const auto [list, step, leaves, frames] = std::exchange(_path, {});
    if (!list)
        return;
    _steps.assign(list->steps.begin(), list->steps.begin() + static_cast<std::ptrdiff_t>(step));
    if (leaves > 0) {
        _steps.push_back(list->steps[step]);
        _steps.back().count = leaves;
    }
    const auto last = std::ranges::find(_steps.rbegin(), _steps.rend(), false, &Step::isRun);
    if (last != _steps.rend())
        _chosen.assign(list->chosen.begin(), list->chosen.begin() + last->first + last->count);
    _frames.assign(list->frames.begin(), list->frames.begin() + static_cast<std::ptrdiff_t>(frames));
    std::ranges::copy_if(list->bags, std::back_inserter(_bags),
                         [&](const KeptBag& bag) { return bag.endStep <= step && bag.endFrame <= frames; });
}

bool LeafLists::AddRun(const QRTLeafRun& leaves, std::uint32_t stream, LeafDrawer& drawer)
{
    const std::uint32_t place = FindBlock(*leaves.block, drawer);
    if (place == NumberTable::None)
        return false;
    Block& known = _blocks[place];
    known.lastPass = _pass;
    if (!(known.possible & Bit(stream)))
        return false;
    known.lastRound = _round;
    AddStep(leaves, place);
    return true;
}

/// Leaves between which others were visited come in parts: they become one step again.
void LeafLists::AddStep(const QRTLeafRun& leaves, std::uint32_t block)
{
    const auto frame = static_cast<std::uint32_t>(_frames.size() - 1);
    const bool isRun = !leaves.chosen.numbers || leaves.isWhole;
    const bool isSameBlock =
        !_steps.empty() && _steps.back().block == block && _steps.back().frame == frame && _steps.back().isRun == isRun;
    if (isRun) {
        const auto [first, end] = GetRange(leaves);
        if (isSameBlock && _steps.back().first + _steps.back().count == first)
            _steps.back().count += end - first;
        else
            _steps.push_back({leaves.number, block, frame, first, end - first, true});
        return;
    }
    const std::uint32_t count = leaves.chosen.count;
    if (isSameBlock)
        _steps.back().count += count;
    else
        _steps.push_back({leaves.number, block, frame, static_cast<std::uint32_t>(_chosen.size()), count, false});
    _chosen.insert(_chosen.end(), leaves.chosen.numbers, leaves.chosen.numbers + count);
}

// ---- whole bags

bool LeafLists::AddAgain(const QRTWholeBag& bag, std::uint32_t stream, const Frame& frame, LeafDrawer& drawer)
{
    _stream = stream;
    const auto find = [&](List& list, std::size_t step) {
        auto kept = std::ranges::lower_bound(list.bags, step, {}, &KeptBag::firstStep);
        while (kept != list.bags.end() && kept->firstStep == step &&
               !(kept->number == bag.GetNumber() && kept->streams & Bit(stream)))
            ++kept;
        return kept != list.bags.end() && kept->firstStep == step ? &*kept : nullptr;
    };
    if (FindPath(stream, [&](List& list) { return find(list, 0) != nullptr; }) && _path.leaves == 0) {
        KeptBag* const kept = find(*_path.list, _path.step);
        if (kept && BringUpToDate(*kept, bag, drawer) && PlaceFrames(*kept, frame)) {
            _path.step = kept->endStep;
            _path.frames = kept->endFrame;
            return true;
        }
    }
    _openBags.push_back({bag.GetNumber(), CountSteps(), CountFrames(), _path.leaves, frame});
    return false;
}

/// Its leaves on the card have the versions that the bag wants. False: they can't now.
bool LeafLists::BringUpToDate(KeptBag& kept, const QRTWholeBag& bag, LeafDrawer& drawer)
{
    if (kept.version == bag.GetVersion() && kept.updates == _updateCount)
        return true;
    const auto update = [&](std::span<const QRTLeafRun> leaves) {
        return std::ranges::all_of(leaves, [&](const QRTLeafRun& run) {
            const std::uint32_t place = _blockPlaces.Find(run.number);
            return place != NumberTable::None &&
                   (_blocks[place].version == run.version || UpdateBlock(place, *run.block, drawer));
        });
    };
    // What was updated since, by the bag's other streams mostly, is what changed in the bag.
    const std::span<const QRTLeafRun> changed = bag.GetChanged();
    const std::uint64_t since = _updateCount - kept.updates;
    const bool isNext = kept.version + 1 == bag.GetVersion();
    bool isUpToDate = isNext && since == 0 && update(changed);
    if (isNext && !isUpToDate && since <= changed.size() && since <= _updates.size())
        isUpToDate =
            update(changed) && _updateCount - kept.updates == changed.size() && _updates.size() >= changed.size() &&
            std::equal(changed.begin(), changed.end(), _updates.end() - static_cast<std::ptrdiff_t>(changed.size()),
                       [](const QRTLeafRun& run, const Update& u) {
                           return run.number == u.number && run.version == u.version;
                       });
    if (!isUpToDate) {
        std::vector<QRTLeafRun> all;
        bag.AddAllLeaves(all);
        isUpToDate = update(all);
    }
    if (!isUpToDate)
        return false;
    kept.version = bag.GetVersion();
    kept.updates = _updateCount;
    return true;
}

/// The frames follow the bag's own one through its matrices, multiplied as renders do it.
bool LeafLists::PlaceFrames(KeptBag& kept, const Frame& frame)
{
    List& list = *_path.list;
    const bool sharesFirst = kept.firstFrame < _path.frames;
    if (kept.firstFrame + sharesFirst != _path.frames)
        return false;
    if (!(kept.frame == frame && kept.frameChanges == list.frameChanges)) {
        _nodes.clear();
        for (const KeptBag::Node& node : kept.nodes)
            _nodes.push_back(node.own * (node.parent == KeptBag::None ? frame.toEye : _nodes[node.parent]));
        for (std::size_t i = 0; i < kept.nodeOfFrames.size(); ++i) {
            const std::uint32_t node = kept.nodeOfFrames[i];
            const Frame now{node == KeptBag::None ? frame.toEye : _nodes[node], frame.colour};
            Frame& known = list.frames[kept.firstFrame + i];
            if (known == now)
                continue;
            if (i == 0 && sharesFirst)
                return false;
            known = now;
            list.areFramesSent = false;
            ++list.frameChanges;
        }
        kept.frame = frame;
        kept.frameChanges = list.frameChanges;
    }
    if (sharesFirst)
        return true;
    // One that is the same as the last one before it would be shared now.
    return _path.frames == 0 || kept.nodeOfFrames.empty() ||
           !(list.frames[_path.frames - 1] == list.frames[kept.firstFrame]);
}

/// In the order in which they are played; `used` are those in which leaves stand.
void LeafLists::AddNodes(KeptBag& kept, const QRTWholeBag& bag, int stream, std::uint32_t parent,
                         std::vector<std::uint32_t>& used)
{
    const QRTWholeBag::Stream& entries = bag.GetStream(static_cast<std::uint32_t>(stream));
    std::uint32_t node = parent;
    for (std::size_t i = 0; i < entries.types.size(); ++i)
        switch (entries.types[i]) {
        case QRTPushMatrix4: // they don't nest within a bag
            node = static_cast<std::uint32_t>(kept.nodes.size());
            kept.nodes.push_back(
                {Affine::FromRows(reinterpret_cast<const QRT4x4Matrix*>(entries.values[i])->GetMatrix()), parent});
            break;
        case QRTPopMatrix:
            node = parent;
            break;
        case QRTBagAsAWhole:
            AddNodes(kept, *bag.GetParts()[entries.values[i]], stream, node, used);
            break;
        default:
            used.push_back(node);
            break;
        }
}

void LeafLists::EndBag(const QRTWholeBag& bag, bool isComplete)
{
    if (_openBags.empty())
        return;
    const OpenBag open = _openBags.back();
    _openBags.pop_back();
    if (!isComplete || open.number != bag.GetNumber() || open.leaves > 0 || _path.leaves > 0 ||
        CountSteps() == open.step)
        return;
    const std::vector<Step>& steps = _path.list ? _path.list->steps : _steps;
    std::vector<Frame>& frames = _path.list ? _path.list->frames : _frames;
    KeptBag kept{.number = open.number,
                 .streams = Bit(_stream),
                 .version = bag.GetVersion(),
                 .updates = _updateCount,
                 .firstStep = open.step,
                 .endStep = CountSteps(),
                 .firstFrame = steps[open.step].frame,
                 .endFrame = CountFrames(),
                 .nodes = {},
                 .nodeOfFrames = {},
                 .frame = open.frame,
                 .frameChanges = _path.list ? _path.list->frameChanges : 0};
    std::vector<std::uint32_t> used;
    AddNodes(kept, bag, static_cast<int>(_stream), KeptBag::None, used);
    std::vector<Affine> places;
    for (const KeptBag::Node& node : kept.nodes)
        places.push_back(node.own * (node.parent == KeptBag::None ? open.frame.toEye : places[node.parent]));
    Frame last;
    for (const std::uint32_t node : used) {
        const Frame frame{node == KeptBag::None ? open.frame.toEye : places[node], open.frame.colour};
        if (!kept.nodeOfFrames.empty() && frame == last)
            continue;
        const std::size_t place = kept.firstFrame + kept.nodeOfFrames.size();
        if (place >= kept.endFrame || !(frames[place] == frame))
            return; // some of it was drawn in another way
        kept.nodeOfFrames.push_back(node);
        last = frame;
    }
    if (kept.firstFrame + kept.nodeOfFrames.size() != kept.endFrame)
        return;
    std::vector<KeptBag>& bags = _path.list ? _path.list->bags : _bags;
    const auto isBefore = [](const KeptBag& a, const KeptBag& b) {
        return a.firstStep < b.firstStep || (a.firstStep == b.firstStep && a.endStep > b.endStep);
    };
    const auto same = std::ranges::equal_range(bags, kept, isBefore); // bags that hold nothing but each other
    const auto known = std::ranges::find(same, kept.number, &KeptBag::number);
    if (known != same.end()) {
        kept.streams |= known->streams;
        *known = std::move(kept);
        return;
    }
    constexpr std::size_t Most = 8; // the last ones may be gone
    const auto place = same.size() < Most ? same.begin() : bags.erase(same.end() - 1) - (Most - 1);
    bags.insert(place, std::move(kept));
}

/// Calls visit(leaf's number on the card, frame, group, where it stands for its levels or null) for all of a list.
template <class Visit>
void LeafLists::ForEachLeaf(const List& list, Visit visit) const
{
    for (const Step& step : list.steps) {
        const std::uint32_t* const groups = _looks[step.block].groups.data();
        const std::uint32_t first = _blocks[step.block].first;
        const std::vector<View::Four>& places = _looks[step.block].places;
        const auto visitLeaf = [&](std::uint32_t leaf) {
            visit(first + leaf, step.frame, groups[leaf], places.empty() ? nullptr : &places[leaf]);
        };
        if (step.isRun)
            for (std::uint32_t leaf = step.first; leaf < step.first + step.count; ++leaf)
                visitLeaf(leaf);
        else
            for (std::uint32_t i = step.first; i < step.first + step.count; ++i)
                visitLeaf(list.chosen[i]);
    }
}

/// What the next Draw is asked for.
LeafLists::List& LeafLists::TakeList(std::uint32_t stream)
{
    const bool isSame =
        _path.list && _path.step == _path.list->steps.size() && _path.frames == _path.list->frames.size();
    if (!isSame)
        LeavePath();
    List& list = isSame ? *_path.list : GetList();
    _path = {};
    if (!list.areFramesSent) {
        if (list.painterRound == _painter.GetRound())
            _painter.Flush(); // it waits to be drawn where its leaves stood
        SendFrames(list);
    }
    if (list.hasLevels && HaveLevelsMoved(list))
        ChooseLevels(list);
    list.painterRound = _painter.GetRound();
    list.lastRound = _round++;
    list.lastPass = _pass;
    list.streams |= Bit(stream);
    return list;
}

bool LeafLists::HaveLevelsMoved(List& list) const
{
    if (list.levelFrames.size() != list.frames.size() || list.resizes != _resizes)
        return true;
    const View& view = _painter.GetView();
    if (list.lastHeld == list.frameChanges && list.lastRule == view.levelRule && list.drift == _drift)
        return false;
    const auto drift = static_cast<float>(_drift - list.drift);
    for (std::size_t i = 0; i < list.frames.size(); ++i)
        if (!list.levelFrames[i].HoldsFor(list.frames[i], view, drift))
            return true;
    list.lastHeld = list.frameChanges;
    list.lastRule = view.levelRule;
    return false;
}

/// Leaves will be sorted anew, by the levels that they may show from here.
void LeafLists::ChooseLevels(List& list)
{
    if (list.painterRound == _painter.GetRound())
        _painter.Flush();
    list.levelFrames.assign(list.frames.size(), {});
    for (const Step& step : list.steps)
        if (!_looks[step.block].places.empty())
            list.levelFrames[step.frame].Add(_looks[step.block].around);
    for (std::size_t i = 0; i < list.frames.size(); ++i)
        list.levelFrames[i].Look(list.frames[i], _painter.GetView());
    list.drift = _drift;
    list.resizes = _resizes;
    list.isSorted = false;
    for (CutList& cut : list.cut)
        cut.isListed = false;
}

void LeafLists::SendFrames(List& list)
{
    if (!list.frameTable)
        glGenTextures(1, &list.frameTable);
    const std::size_t size = list.frames.size() * sizeof(Frame);
    if (void* const room = Map(list, list.frameRoom, size)) {
        std::memcpy(room, list.frames.data(), size);
        glUnmapBuffer(GL_COPY_WRITE_BUFFER);
        Painter::Show(list.frameTable, GL_RGBA32F, list.frameRoom.buffer);
    }
    list.areFramesSent = true;
}

/// The one that was drawn when the same was seen; else the one that has rested longest begins anew.
LeafLists::List& LeafLists::GetList()
{
    const auto takeFrames = [this](List& list) {
        list.areFramesSent &= list.frames == _frames;
        ++list.frameChanges;
        list.frames = _frames;
        list.bags = std::move(_bags);
        for (KeptBag& bag : list.bags)
            bag.frameChanges = 0;
    };
    for (List& list : _lists)
        if (list.steps == _steps && list.chosen == _chosen) {
            takeFrames(list);
            return list;
        }
    constexpr std::size_t UsualLists = 8, MostLists = 256; // a stream that others interrupt takes several
    auto oldest = std::ranges::min_element(_lists, {}, &List::lastRound);
    if (_lists.size() < UsualLists || (_lists.size() < MostLists && oldest->lastPass + 1 >= _pass)) {
        _lists.emplace_back();
        oldest = _lists.end() - 1;
    } else if (oldest->lastPass == _pass) {
        _painter.Flush(); // it may still wait to be drawn
    }
    List& list = *oldest;
    list.steps = _steps;
    list.chosen = _chosen;
    takeFrames(list);
    list.streams = ~std::uint64_t{0};
    list.hasLevels = false;
    list.levelFrames.clear();
    for (const Step& step : list.steps) {
        list.streams &= _blocks[step.block].possible;
        list.hasLevels |= !_looks[step.block].places.empty();
    }
    list.isSorted = false;
    for (CutList& cut : list.cut)
        cut.isListed = false;
    return list;
}

void LeafLists::Finish()
{
    _path = {};
    _steps.clear();
    _chosen.clear();
    _frames.clear();
    _bags.clear();
    for (OpenBag& open : _openBags) // what came before is drawn: they begin in no list
        open.number = 0;
}

/// Room on the card, bound to be copied to. Nobody waits: while the card may still read what was there, it gets other
/// memory.
void* LeafLists::Map(const List& list, Room& room, std::size_t size)
{
    if (!room.buffer)
        glGenBuffers(1, &room.buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, room.buffer);
    if (room.capacity < size) {
        const std::size_t capacity = std::bit_ceil(size);
        _manager.DecreaseMemFree(static_cast<float>(capacity - room.capacity));
        room.capacity = capacity;
        glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity), nullptr, GL_DYNAMIC_DRAW);
    }
    const bool isRead =
        list.lastRound < _firstRound && (!list.isRead || glClientWaitSync(list.isRead, 0, 0) != GL_TIMEOUT_EXPIRED);
    const GLbitfield access = GL_MAP_WRITE_BIT | (isRead ? GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT
                                                         : GL_MAP_INVALIDATE_BUFFER_BIT);
    return size == 0 ? nullptr : glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, static_cast<GLsizeiptr>(size), access);
}

/// Tells what is rare, and puts all else together by groups.
void LeafLists::Sort(List& list)
{
    list.isSorted = true;
    list.ranges.clear();
    list.levels.clear();
    list.rare.clear();
    std::uint32_t levelCount = 0;
    _firstLevels.clear();
    for (std::uint32_t group = 0; group < _groups.GetSize(); ++group) {
        _firstLevels.push_back(levelCount);
        levelCount += list.hasLevels ? static_cast<std::uint32_t>(_groups[group].CountLevels()) : 1;
    }
    _firstLevels.push_back(levelCount);
    _next.assign(levelCount, 0);
    _coarsest.assign(list.hasLevels ? levelCount : 0, 0);
    _finest.clear();
    std::uint32_t* const next = _next.data();
    const std::uint32_t* const firstLevels = _firstLevels.data();
    ForEachLeaf(list,
                [=, this, &list](std::uint32_t, std::uint32_t frame, std::uint32_t group, const View::Four* place) {
                    std::uint32_t level = firstLevels[group];
                    if (const QRTLeafLevels* const levels = place ? _groups[group].GetLevels() : nullptr) {
                        const LeafLevels::Span span = list.levelFrames[frame].Choose(*levels, *place);
                        _finest.push_back(static_cast<std::uint8_t>(span.first));
                        level += span.first;
                        _coarsest[level] = std::max(_coarsest[level], span.last);
                    }
                    ++next[level];
                });
    std::uint32_t sum = 0;
    for (std::uint32_t group = 0; group < _groups.GetSize(); ++group) {
        const std::span<std::uint32_t> counts(next + firstLevels[group], next + firstLevels[group + 1]);
        if (std::ranges::all_of(counts, [](std::uint32_t count) { return count == 0; }))
            continue;
        if (_canCut && _groups.IsRare(group)) {
            list.rare.resize(_groups.GetSize());
            list.rare[group] = 1;
            continue;
        }
        Range range{group, sum, 0, static_cast<std::uint32_t>(list.levels.size())};
        for (std::uint32_t& count : counts) {
            if (counts.size() > 1)
                list.levels.push_back({sum, _coarsest[static_cast<std::size_t>(&count - next)]});
            sum += std::exchange(count, sum);
        }
        range.count = sum - range.first;
        list.ranges.push_back(range);
    }
    auto* const places = static_cast<LeafPlace*>(Map(list, list.places, sum * sizeof(LeafPlace)));
    if (!places) {
        list.ranges.clear();
        return;
    }
    const std::uint8_t* const rare = list.rare.empty() ? nullptr : list.rare.data();
    const std::uint8_t* finest = _finest.data();
    ForEachLeaf(list, [=, this, &finest](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group,
                                         const View::Four* place) {
        const std::uint32_t level = firstLevels[group] + (place && _groups[group].GetLevels() ? *finest++ : 0);
        if (!rare || !rare[group])
            places[next[level]++] = {leaf, frame};
    });
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
}

void LeafLists::Draw(std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    _materials.Update(drawer, std::exchange(_materialPass, _pass) != _pass);
    _levels.Update();
    List& list = TakeList(stream);
    if (inOrder) {
        _canCut = DrawCut(list, stream, true, drawer);
        if (!_canCut)
            DrawOneByOne(list, stream, drawer);
    } else {
        if (!list.isSorted)
            Sort(list);
        if (!list.rare.empty() && !DrawCut(list, stream, false, drawer)) {
            _canCut = false;
            Sort(list);
        }
        DrawRanges(list, stream, drawer);
    }
    Finish();
}

/// When the card turns out to be full. From now on what is drawn in order isn't listed.
void LeafLists::DrawOneByOne(List& list, std::uint32_t stream, LeafDrawer& drawer)
{
    std::vector<LeafPlace> leaves;
    std::vector<std::uint32_t> groups;
    ForEachLeaf(list, [&](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group, const View::Four*) {
        leaves.push_back({leaf, frame});
        groups.push_back(group);
    });
    list.isSorted = false;
    auto* const room = static_cast<LeafPlace*>(Map(list, list.places, leaves.size() * sizeof(LeafPlace)));
    if (!room)
        return;
    std::ranges::copy(leaves, room);
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    for (std::uint32_t i = 0; i < leaves.size(); ++i) {
        Places places{list.places.buffer,     i, 1, _store.GetMatrices(), list.frameTable, _store.GetColours(),
                      _materials.GetTexture()};
        DrawPieces(groups[i], stream, places, {}, drawer);
    }
}

void LeafLists::DrawRanges(const List& list, std::uint32_t stream, LeafDrawer& drawer)
{
    for (const Range& range : list.ranges) {
        Places places{list.places.buffer,     range.first,     range.count,
                      _store.GetMatrices(),   list.frameTable, _store.GetColours(),
                      _materials.GetTexture()};
        const std::size_t levelCount = list.hasLevels ? _groups[range.group].CountLevels() : 1;
        const std::span levels = std::span(list.levels).subspan(range.levels, levelCount > 1 ? levelCount : 0);
        DrawPieces(range.group, stream, places, levels, drawer);
    }
}

/// `levels` of the places; none: all may show all of them.
void LeafLists::DrawPieces(std::uint32_t number, std::uint32_t stream, Places& places, std::span<const Level> levels,
                           LeafDrawer& drawer)
{
    const std::uint32_t first = places.first, end = first + places.count;
    const LeafGroups::Group& group = _groups[number];
    for (std::size_t i = 0; i < group.GetPieces().size(); ++i) {
        const QRTLeafPiece& piece = group.GetPieces()[i];
        if (piece.stream != stream)
            continue;
        places.level = group.levelRows.empty() ? 0 : group.levelRows[i];
        places.levels = places.level == 0 ? 0 : _levels.GetTexture();
        if (places.level != 0 && !levels.empty()) {
            const auto from =
                std::ranges::find_if(levels, [&](const Level& level) { return level.coarsest >= piece.firstLevel; });
            places.first = from == levels.end() ? end : from->first;
            places.count =
                (piece.endLevel < levels.size() ? std::max(levels[piece.endLevel].first, places.first) : end) -
                places.first;
        } else {
            places.first = first;
            places.count = end - first;
        }
        if (places.count == 0)
            continue;
        const std::uint32_t shape = drawer.GetShape(piece);
        if (_painter.GetShape(shape).count == 0)
            continue;
        const bool isOwn = group.colours.empty();
        places.colour = isOwn ? Places::OneColour : static_cast<int>(group.colours[i]);
        const std::uint32_t colour = isOwn ? drawer.GetColour(piece, group.GetLent()) : 0;
        _painter.Draw(shape, drawer.GetLook(piece, group.GetLent(), _painter.GetShape(shape)), places, colour);
    }
}

/// Lists the pieces when they are drawn first, or lie elsewhere now. False: there is no room for them.
bool LeafLists::DrawCut(List& list, std::uint32_t stream, bool isAll, LeafDrawer& drawer)
{
    auto cut = std::ranges::find(list.cut, stream, &CutList::stream);
    if (cut == list.cut.end())
        cut = list.cut.insert(cut, CutList{.stream = stream});
    if (!cut->isListed && !Cut(list, *cut, isAll, drawer))
        return false;
    for (CutList::Part& part : cut->parts) {
        const LeafGroups::Kind& kind = _groups.GetKind(part.kind);
        part.pieces.leaves = _store.GetMatrices();
        part.pieces.frames = list.frameTable;
        part.pieces.colours = _store.GetColours();
        part.pieces.materials = _materials.GetTexture();
        part.pieces.levels = list.hasLevels ? _levels.GetTexture() : 0;
        Shape like;
        like.mode = kind.pieces.mode;
        like.hasCoordinates = kind.hasCoordinates;
        like.isOutline = kind.isOutline;
        _painter.Draw(part.pieces, drawer.GetLook(kind.like, kind.lent.inheritance ? &kind.lent : nullptr, like));
    }
    return true;
}

/// In their order, or by kind.
bool LeafLists::Cut(const List& list, CutList& cut, bool isAll, LeafDrawer& drawer)
{
    LeafGroups::CutStream& known = _groups.GetCut(cut.stream);
    std::size_t count = 0, last = 0;
    const auto getListed = [&](std::uint32_t kind) -> std::vector<Piece>& {
        if (last < count && _listed[last].kind == kind)
            return _listed[last].pieces;
        last = count;
        for (std::size_t i = 0; i < count && !isAll; ++i)
            if (_listed[i].kind == kind)
                last = i;
        if (last == _listed.size())
            _listed.emplace_back();
        if (last == count) {
            _listed[count++].pieces.clear();
            _listed[last].kind = kind;
        }
        return _listed[last].pieces;
    };
    bool hasRoom = true;
    ForEachLeaf(list, [&](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group, const View::Four* place) {
        if (!hasRoom || !(isAll || list.rare[group]))
            return;
        if (!known.Has(group) && !_groups.Cut(known, group, drawer)) {
            hasRoom = false;
            return;
        }
        const QRTLeafLevels* const levels = place ? _groups[group].GetLevels() : nullptr;
        const LeafLevels::Span span = levels ? list.levelFrames[frame].Choose(*levels, *place) : LeafLevels::Span{};
        for (const Piece& piece : known[group]) {
            const std::uint32_t row = piece.instance.leaf;
            if (levels && !_levels.IsAtAny(row, span))
                continue;
            Piece& placed = getListed(piece.kind).emplace_back(piece);
            placed.kind = row;
            placed.instance.leaf = leaf;
            placed.instance.frame = frame;
        }
    });
    if (!hasRoom)
        return false;

    cut.parts.clear();
    std::size_t sum = 0;
    for (Listed& listed : std::span(_listed).first(count)) {
        Pieces pieces = _groups.GetKind(listed.kind).pieces;
        pieces.cornerCount = Painter::Balance(listed.pieces, 0);
        pieces.first = static_cast<std::uint32_t>(sum);
        pieces.count = static_cast<std::uint32_t>(listed.pieces.size());
        cut.parts.push_back({listed.kind, pieces});
        sum += listed.pieces.size();
    }
    if (!_painter.CanList(sum))
        return false;
    if (auto* to = static_cast<Piece*>(Map(list, cut.room, sum * sizeof(Piece)))) {
        for (const Listed& listed : std::span(_listed).first(count))
            to = std::ranges::copy(listed.pieces, to).out;
        glUnmapBuffer(GL_COPY_WRITE_BUFFER);
        if (!cut.texture)
            glGenTextures(1, &cut.texture);
        Painter::Show(cut.texture, GL_RGBA32UI, cut.room.buffer);
        for (CutList::Part& part : cut.parts)
            part.pieces.list = cut.texture;
    } else {
        cut.parts.clear();
    }
    cut.isListed = true;
    cut.isAll = isAll;
    return true;
}

} // namespace QRTInternal
