#include "opengl/LeafLists.h"

#include "support/QRTVisGPUStorageManager.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace QRTInternal {

namespace {

constexpr std::uint64_t Bit(std::uint32_t stream)
{
    return std::uint64_t{1} << stream;
}

std::uint64_t Mix(std::uint64_t hash, std::uint64_t value)
{
    constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
    return (hash ^ value) * Spread ^ (hash >> 29);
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
    for (const List& list : _lists) {
        glDeleteBuffers(1, &list.places);
        glDeleteTextures(1, &list.frames);
        glDeleteSync(list.isRead);
    }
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
    constexpr std::size_t MostGroups = 1 << 18;
    if (colours != _colours || _groups.size() > MostGroups) {
        _colours = colours;
        for (Block& block : _blocks)
            block.known = 0;
        for (Looks& looks : _looks)
            looks.groups.clear();
        _groups.clear();
        _groupNumbers.Clear();
        for (List& list : _lists)
            list.steps.clear();
    }
    constexpr std::uint32_t Often = 32;
    if (_pass % Often == 0)
        ForgetOldBlocks();
}

// ---- blocks

/// Blocks that nobody has asked for in some passes make room for others.
void LeafLists::ForgetOldBlocks()
{
    constexpr std::uint32_t Patience = 100;
    for (const List& list : _lists) // whose blocks nobody looks at while the same is seen
        for (const Step& step : list.steps)
            _blocks[step.block].lastPass = std::max(_blocks[step.block].lastPass, list.lastPass);
    const auto isOld = [this](const Block& block) { return _pass - block.lastPass > Patience; };
    if (std::ranges::none_of(_blocks, isOld))
        return;
    std::uint32_t kept = 0;
    _blockPlaces.Clear();
    for (std::uint32_t i = 0; i < _blocks.size(); ++i) {
        if (isOld(_blocks[i])) {
            _store.Remove(_blocks[i].first, _blocks[i].count);
            continue;
        }
        _blockPlaces[_blocks[i].number] = kept;
        _blocks[kept] = _blocks[i];
        std::swap(_looks[kept++], _looks[i]);
    }
    _blocks.resize(kept);
    _looks.resize(kept);
    for (List& list : _lists)
        list.steps.clear();
}

/// With the matrices of this version. NumberTable::None: there is no room, or another version waits to be drawn.
std::uint32_t LeafLists::FindBlock(const QRTLeafBlock& block)
{
    const std::uint32_t likely = _steps.empty() ? 0 : _steps.back().block + 1; // they come in the same order mostly
    const std::uint32_t place =
        likely < _blocks.size() && _blocks[likely].number == block.number ? likely : _blockPlaces.Find(block.number);
    if (place == NumberTable::None)
        return AddBlock(block);
    Block& known = _blocks[place];
    return known.version == block.version || UpdatePlaces(known, block) ? place : NumberTable::None;
}

std::uint32_t LeafLists::AddBlock(const QRTLeafBlock& block)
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
    _blocks.push_back({.number = block.number,
                       .version = block.version,
                       .first = first,
                       .count = block.GetCount(),
                       .lastPass = _pass});
    _looks.emplace_back();
    return place;
}

void LeafLists::SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end)
{
    _sent.clear();
    for (std::uint32_t i = leaf; i < end; ++i)
        _sent.push_back(GetPlace(block, i));
    _store.SetMatrices(first + leaf, _sent);
}

bool LeafLists::UpdatePlaces(Block& known, const QRTLeafBlock& block)
{
    if (known.lastRound == _round)
        return false;
    std::uint32_t first = 0, end = block.GetCount();
    if (known.version + 1 == block.version) {
        const auto [least, most] = std::ranges::minmax_element(block.changed);
        first = block.changed.empty() ? 0 : *least;
        end = block.changed.empty() ? 0 : *most + 1;
    }
    SendPlaces(known.first, block, first, end);
    known.version = block.version;
    return true;
}

/// How leaves look in a stream is asked for when it is drawn first.
void LeafLists::AddStream(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t stream, Drawer& drawer)
{
    Block& known = _blocks[place];
    known.known |= Bit(stream);
    known.possible &= ~Bit(stream);
    for (const QRTLeafBlock::Content& content : block.kinds->sharedContents)
        for (const QRTLeafPiece& piece : content.GetPieces(stream))
            if (!drawer.CanDraw(piece))
                return;
    known.possible |= Bit(stream);

    Looks& looks = _looks[place];
    if (looks.groups.empty())
        looks.groups = GetGroups(block);
    bool isChanged = false;
    for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf) {
        const Group& group = _groups[looks.groups[leaf]];
        for (std::size_t i = 0; i < group.colours.size(); ++i) {
            if (group.pieces[i].stream != stream || (i > 0 && group.colours[i] == group.colours[i - 1]))
                continue;
            looks.colours.resize(block.GetCount());
            looks.colours[leaf].bytes[group.colours[i]] = drawer.GetColour(group.pieces[i], block.GetLook(leaf));
            isChanged = true;
        }
    }
    if (isChanged)
        _store.SetColours(known.first, looks.colours);
}

std::vector<std::uint32_t> LeafLists::GetGroups(const QRTLeafBlock& block)
{
    constexpr std::uint32_t None = ~0u;
    const std::size_t contentCount = block.kinds->sharedContents.size();
    std::vector<std::uint32_t> known(2 * contentCount, None); // of leaves that are lent nothing, then colours alone
    std::vector<std::uint32_t> groups;
    groups.reserve(block.GetCount());
    for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf) {
        const QRTLeafBlock::Look* const lent = block.GetLook(leaf);
        std::uint32_t& alike = known[block.kinds->contents[leaf] + (lent ? contentCount : 0)];
        const bool isKnown = alike != None && !(lent && lent->inheritance & QRTLeafBlock::LentLines);
        const std::uint32_t group = isKnown ? alike : GetGroup(block.GetContent(leaf), lent);
        if (_groups[group].lent.inheritance == 0)
            alike = group;
        groups.push_back(group);
    }
    return groups;
}

std::uint32_t LeafLists::GetGroup(const QRTLeafBlock::Content& content, const QRTLeafBlock::Look* lent)
{
    Group group{content.pieces, {}, lent ? *lent : QRTLeafBlock::Look{0, {}}};
    if (group.lent.inheritance & QRTLeafBlock::LentColours) {
        std::uint32_t colour = 0;
        for (std::size_t i = 0; i < content.pieces.size(); ++i) {
            const QRTLeafPiece& piece = content.pieces[i];
            if (i > 0 && (piece.stream != content.pieces[i - 1].stream || piece.look != content.pieces[i - 1].look))
                ++colour;
            group.colours.push_back(colour);
        }
        if (colour < LeafColours::Count)
            group.lent.inheritance &= QRTLeafBlock::LentLines;
        else
            group.colours.clear();
    }
    if (!group.lent.inheritance)
        group.lent.attributes = {};

    std::uint64_t hash = Mix(group.lent.inheritance, group.lent.attributes.GetLookWord()) + group.colours.size();
    hash = Mix(hash, group.lent.attributes.GetColorWord());
    for (const QRTLeafPiece& piece : group.pieces)
        hash = Mix(Mix(hash, reinterpret_cast<std::uintptr_t>(piece.primitive)),
                   std::uint64_t{piece.look.GetLookWord()} << 32 | piece.look.GetColorWord());
    for (;; hash = Mix(hash, 1)) {
        std::uint32_t& number = _groupNumbers[hash];
        if (number == NumberTable::None) {
            number = static_cast<std::uint32_t>(_groups.size());
            _groups.push_back(std::move(group));
            return number;
        }
        if (_groups[number] == group)
            return number;
    }
}

// ---- lists

std::size_t LeafLists::Add(std::span<const QRTLeafRun> leaves, std::uint32_t stream, const Affine& toEye,
                           Drawer& drawer)
{
    if (_frames.empty() || !(_frames.back() == toEye))
        _frames.push_back(toEye);
    std::size_t taken = Follow(leaves, stream);
    while (taken < leaves.size() && AddRun(leaves[taken], stream, drawer))
        ++taken;
    return taken;
}

/// While the same comes as in a list that was drawn before, no block has to be looked at.
std::size_t LeafLists::Follow(std::span<const QRTLeafRun> leaves, std::uint32_t stream)
{
    if (!_steps.empty())
        return 0;
    std::size_t taken = 0;
    if (!_path.list) {
        std::uint64_t newest = 0;
        for (List& list : _lists)
            if (list.streams & Bit(stream) && list.lastRound > newest && !list.steps.empty() &&
                list.steps[0].number == leaves[0].number) {
                newest = list.lastRound;
                _path = {&list, 0, 0};
            }
        if (!_path.list)
            return 0;
    }
    while (taken < leaves.size() && IsNext(leaves[taken]))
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

bool LeafLists::IsNext(const QRTLeafRun& leaves)
{
    List& list = *_path.list;
    if (_path.step == list.steps.size())
        return false;
    Step& step = list.steps[_path.step];
    if (step.number != leaves.number || step.frame + 1 != _frames.size())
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
    if (step.version != leaves.version) {
        Block& known = _blocks[step.block];
        if (known.version != leaves.version)
            UpdatePlaces(known, *leaves.block);
        step.version = leaves.version;
    }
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
    const auto [list, step, leaves] = std::exchange(_path, {});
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
}

bool LeafLists::AddRun(const QRTLeafRun& leaves, std::uint32_t stream, Drawer& drawer)
{
    const std::uint32_t place = FindBlock(*leaves.block);
    if (place == NumberTable::None)
        return false;
    if (!(_blocks[place].known & Bit(stream)))
        AddStream(place, *leaves.block, stream, drawer);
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
            _steps.push_back({leaves.number, block, frame, first, end - first, true, leaves.version});
        return;
    }
    const std::uint32_t count = leaves.chosen.count;
    if (isSameBlock)
        _steps.back().count += count;
    else
        _steps.push_back(
            {leaves.number, block, frame, static_cast<std::uint32_t>(_chosen.size()), count, false, leaves.version});
    _chosen.insert(_chosen.end(), leaves.chosen.numbers, leaves.chosen.numbers + count);
}

/// Calls visit(leaf's number on the card, frame, group) for all that is asked for.
template <class Visit>
void LeafLists::ForEachLeaf(Visit visit) const
{
    for (const Step& step : _steps) {
        const std::uint32_t* const groups = _looks[step.block].groups.data();
        const std::uint32_t first = _blocks[step.block].first;
        if (step.isRun)
            for (std::uint32_t leaf = step.first; leaf < step.first + step.count; ++leaf)
                visit(first + leaf, step.frame, groups[leaf]);
        else
            for (std::uint32_t i = step.first; i < step.first + step.count; ++i)
                visit(first + _chosen[i], step.frame, groups[_chosen[i]]);
    }
}

/// The one that was drawn when the same was seen; else the one that has rested longest is filled anew.
LeafLists::List& LeafLists::GetList()
{
    for (List& list : _lists)
        if (list.steps == _steps && list.chosen == _chosen)
            return list;
    constexpr std::size_t MostLists = 8;
    if (_lists.size() < MostLists)
        _lists.emplace_back();
    List& oldest = *std::ranges::min_element(_lists, {}, &List::lastRound);
    Fill(oldest);
    return oldest;
}

void LeafLists::Fill(List& list)
{
    list.steps = _steps;
    list.chosen = _chosen;
    list.streams = ~std::uint64_t{0};
    for (const Step& step : list.steps)
        list.streams &= _blocks[step.block].known & _blocks[step.block].possible;
    list.ranges.clear();
    _next.assign(_groups.size(), 0);
    std::uint32_t* const next = _next.data();
    ForEachLeaf([next](std::uint32_t, std::uint32_t, std::uint32_t group) { ++next[group]; });
    std::uint32_t sum = 0;
    for (std::uint32_t group = 0; group < _next.size(); ++group)
        if (const std::uint32_t count = std::exchange(next[group], sum)) {
            list.ranges.push_back({group, sum, count});
            sum += count;
        }
    LeafPlace* const places = MapPlaces(list, sum);
    if (!places) {
        list.ranges.clear();
        list.steps.clear();
        return;
    }
    ForEachLeaf([places, next](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group) {
        places[next[group]++] = {leaf, frame};
    });
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
}

/// Room on the card. Nobody waits: while the card may still read what was there, it gets other memory.
LeafPlace* LeafLists::MapPlaces(List& list, std::size_t count)
{
    if (!list.places) {
        glGenBuffers(1, &list.places);
        glGenTextures(1, &list.frames);
    }
    glBindBuffer(GL_COPY_WRITE_BUFFER, list.places);
    if (list.capacity < count) {
        const std::size_t capacity = std::bit_ceil(count);
        _manager.DecreaseMemFree(static_cast<float>((capacity - list.capacity) * sizeof(LeafPlace)));
        list.capacity = capacity;
        glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(capacity * sizeof(LeafPlace)), nullptr,
                     GL_DYNAMIC_DRAW);
    }
    const bool isRead =
        list.lastRound < _firstRound && (!list.isRead || glClientWaitSync(list.isRead, 0, 0) != GL_TIMEOUT_EXPIRED);
    const GLbitfield access = GL_MAP_WRITE_BIT | (isRead ? GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT
                                                         : GL_MAP_INVALIDATE_BUFFER_BIT);
    return static_cast<LeafPlace*>(
        glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, static_cast<GLsizeiptr>(count * sizeof(LeafPlace)), access));
}

void LeafLists::Draw(std::uint32_t stream, Drawer& drawer)
{
    const bool isSame = _path.list && _path.step == _path.list->steps.size();
    if (!isSame)
        LeavePath();
    List& list = isSame ? *_path.list : GetList();
    _path = {};
    list.lastRound = _round++;
    list.lastPass = _pass;
    list.streams |= Bit(stream);
    _painter.SendMatrices(list.frames, _frames);
    for (const Range& range : list.ranges) {
        const Group& group = _groups[range.group];
        Places places{list.places, range.first, range.count, _store.GetMatrices(), list.frames, _store.GetColours()};
        for (std::size_t i = 0; i < group.pieces.size(); ++i) {
            if (group.pieces[i].stream != stream)
                continue;
            places.colour = group.colours.empty() ? Places::OneColour : static_cast<int>(group.colours[i]);
            _painter.SetPlaces(&places);
            drawer.Draw(group.pieces[i], group.lent.inheritance ? &group.lent : nullptr);
        }
    }
    _painter.SetPlaces(nullptr);
    _steps.clear();
    _chosen.clear();
    _frames.clear();
}

} // namespace QRTInternal
