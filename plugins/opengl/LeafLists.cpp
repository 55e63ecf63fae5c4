#include "opengl/LeafLists.h"

#include "support/QRTVisGPUStorageManager.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int LentLines = 0x10 | 0x40; // thickness and type

std::uint64_t Mix(std::uint64_t hash, std::uint64_t value)
{
    constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
    return (hash ^ value) * Spread ^ (hash >> 29);
}

bool IsSame(const QRTLeafPiece& a, const QRTLeafPiece& b)
{
    return a.primitive == b.primitive && a.opcode == b.opcode && a.look == b.look;
}

} // namespace

LeafLists::~LeafLists()
{
    for (const List& list : _lists) {
        glDeleteBuffers(1, &list.instances);
        glDeleteTextures(1, &list.frames);
    }
}

void LeafLists::BeginPass(std::uint64_t colours)
{
    ++_pass;
    constexpr std::size_t MostGroups = 1 << 18;
    if (colours != _colours || _groups.size() > MostGroups) {
        _colours = colours;
        for (Block& block : _blocks)
            block.streams.clear();
        _groups.clear();
        _groupNumbers.clear();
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
    constexpr std::uint32_t Patience = 64;
    const auto isOld = [this](const Block& block) { return _pass - block.lastPass > Patience; };
    if (std::ranges::none_of(_blocks, isOld))
        return;
    for (const Block& block : _blocks)
        if (isOld(block))
            _store.Remove(block.first, block.count);
    std::erase_if(_blocks, isOld);
    _blockPlaces.Clear();
    for (std::uint32_t i = 0; i < _blocks.size(); ++i)
        _blockPlaces[_blocks[i].number] = i;
    for (List& list : _lists)
        list.steps.clear();
}

std::uint32_t LeafLists::FindBlock(const QRTLeafBlock& block)
{
    std::uint32_t& place = _blockPlaces[block.number];
    if (place == NumberTable::None) {
        const auto growth = static_cast<float>(_store.GetGrowth(block.GetCount()));
        if (growth > 0 && _manager.CheckMemFree(growth) < growth)
            return NumberTable::None;
        std::vector<Affine> matrices;
        matrices.reserve(block.GetCount());
        for (const QRT4x4Matrix& matrix : block.matrices)
            matrices.push_back(Affine::FromRows(matrix.GetMatrix()));
        const std::uint32_t first = _store.Add(matrices);
        if (first == LeafStore::None)
            return NumberTable::None;
        _manager.DecreaseMemFree(growth);
        place = static_cast<std::uint32_t>(_blocks.size());
        _blocks.push_back({block.number, first, block.GetCount(), _pass, {}});
    }
    return place;
}

const LeafLists::Stream& LeafLists::GetStream(Block& known, const QRTLeafBlock& block, std::uint32_t stream,
                                              Drawer& drawer)
{
    for (const Stream& s : known.streams)
        if (s.number == stream)
            return s;
    Stream& s = known.streams.emplace_back(Stream{stream, {}, {}, true});
    s.ends.reserve(block.GetCount());
    s.entries.reserve(block.GetCount());
    constexpr std::uint32_t None = ~0u;
    std::vector<std::uint32_t> alike(block.sharedContents.size(), None); // the last leaf with this content
    for (std::uint32_t leaf = 0; leaf < block.GetCount() && s.isPossible; ++leaf) {
        std::uint32_t& other = alike[block.contents[leaf]];
        if (other != None && block.looks[leaf] == block.looks[other])
            for (std::uint32_t i = other > 0 ? s.ends[other - 1] : 0; i < s.ends[other]; ++i)
                s.entries.push_back(Entry(s.entries[i]));
        else
            s.isPossible = AddEntries(s, block, leaf, drawer);
        s.ends.push_back(static_cast<std::uint32_t>(s.entries.size()));
        other = leaf;
    }
    return s;
}

/// One for each run of pieces that look alike.
bool LeafLists::AddEntries(Stream& stream, const QRTLeafBlock& block, std::uint32_t leaf, Drawer& drawer)
{
    const QRTLeafBlock::Content& content = block.sharedContents[block.contents[leaf]];
    const QRTLeafBlock::Look* const lent =
        block.looks[leaf] == QRTLeafBlock::NoLook ? nullptr : &block.sharedLooks[block.looks[leaf]];
    std::uint32_t begin = 0;
    for (const QRTLeafBlock::Content::Run& run : content.runs) {
        const std::uint32_t first = std::exchange(begin, run.end);
        if (run.stream != stream.number)
            continue;
        for (std::uint32_t i = first, next; i < run.end; i = next) {
            for (next = i; next < run.end && content.pieces[next].look == content.pieces[i].look; ++next)
                if (!drawer.CanDraw(content.pieces[next]))
                    return false;
            stream.entries.push_back({GetGroup({&content.pieces[i], &content.pieces[next]}, lent),
                                      drawer.GetColour(content.pieces[i], lent)});
        }
    }
    return true;
}

std::uint32_t LeafLists::GetGroup(std::span<const QRTLeafPiece> pieces, const QRTLeafBlock::Look* lent)
{
    QRTLeafBlock::Look lines{lent ? lent->inheritance & LentLines : 0, {}};
    if (lines.inheritance)
        lines.attributes = lent->attributes;
    std::uint64_t hash = Mix(lines.inheritance, lines.attributes.GetLookWord());
    for (const QRTLeafPiece& piece : pieces)
        hash = Mix(Mix(hash, reinterpret_cast<std::uintptr_t>(piece.primitive)),
                   std::uint64_t{piece.look.GetLookWord()} << 32 | piece.look.GetColorWord());
    const auto [first, last] = _groupNumbers.equal_range(hash);
    for (auto known = first; known != last; ++known) {
        const Group& group = _groups[known->second];
        if (group.lent.inheritance == lines.inheritance && group.lent.attributes == lines.attributes &&
            std::ranges::equal(group.pieces, pieces, IsSame))
            return known->second;
    }
    const auto number = static_cast<std::uint32_t>(_groups.size());
    _groups.push_back({{pieces.begin(), pieces.end()}, lines});
    _groupNumbers.emplace(hash, number);
    return number;
}

// ---- lists

bool LeafLists::Add(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen, std::uint32_t stream,
                    const Affine& toEye, Drawer& drawer)
{
    const std::uint32_t place = FindBlock(block);
    if (place == NumberTable::None)
        return false;
    Block& known = _blocks[place];
    known.lastPass = _pass;
    if (!GetStream(known, block, stream, drawer).isPossible)
        return false;
    if (_frames.empty() || !(_frames.back() == toEye))
        _frames.push_back(toEye);
    if (chosen.size() < block.GetCount()) // else all, though each was asked about
        _chosen.insert(_chosen.end(), chosen.begin(), chosen.end());
    _steps.push_back({place, known.first, static_cast<std::uint32_t>(_frames.size() - 1),
                      static_cast<std::uint32_t>(_chosen.size()), stream, block.number});
    return true;
}

/// Calls visit(leaf's number on the card, frame, entry) for all that is asked for.
template <class Visit>
void LeafLists::ForEachEntry(Visit visit) const
{
    std::uint32_t chosen = 0;
    for (const Step& step : _steps) {
        const Block& block = _blocks[step.block];
        const Stream& stream =
            *std::ranges::find_if(block.streams, [&](const Stream& s) { return s.number == step.stream; });
        const auto visitLeaf = [&](std::uint32_t leaf) {
            for (std::uint32_t i = leaf > 0 ? stream.ends[leaf - 1] : 0; i < stream.ends[leaf]; ++i)
                visit(step.first + leaf, step.frame, stream.entries[i]);
        };
        if (chosen == step.chosenEnd)
            for (std::uint32_t leaf = 0; leaf < block.count; ++leaf)
                visitLeaf(leaf);
        for (; chosen < step.chosenEnd; ++chosen)
            visitLeaf(_chosen[chosen]);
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
    List& oldest = *std::ranges::min_element(_lists, {}, &List::lastDrawn);
    Fill(oldest);
    return oldest;
}

void LeafLists::Fill(List& list)
{
    list.steps = _steps;
    list.chosen = _chosen;
    list.ranges.clear();
    std::vector<std::uint32_t> places(_groups.size());
    ForEachEntry([&](std::uint32_t, std::uint32_t, const Entry& entry) { ++places[entry.group]; });
    std::uint32_t sum = 0;
    for (std::uint32_t group = 0; group < places.size(); ++group)
        if (const std::uint32_t count = std::exchange(places[group], sum)) {
            list.ranges.push_back({group, sum, count});
            sum += count;
        }
    Instance* const instances = MapInstances(list, sum);
    if (!instances) {
        list.ranges.clear();
        return;
    }
    ForEachEntry([&](std::uint32_t leaf, std::uint32_t frame, const Entry& entry) {
        instances[places[entry.group]++] = {leaf, frame, entry.colour};
    });
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
}

/// Room on the card. What was there the card has read: other lists have been drawn for some frames since.
Instance* LeafLists::MapInstances(List& list, std::size_t count)
{
    if (!list.instances) {
        glGenBuffers(1, &list.instances);
        glGenTextures(1, &list.frames);
    }
    glBindBuffer(GL_COPY_WRITE_BUFFER, list.instances);
    if (list.capacity < count) {
        list.capacity = std::bit_ceil(count);
        glBufferData(GL_COPY_WRITE_BUFFER, static_cast<GLsizeiptr>(list.capacity * sizeof(Instance)), nullptr,
                     GL_DYNAMIC_DRAW);
    }
    constexpr GLbitfield Access = GL_MAP_WRITE_BIT | GL_MAP_INVALIDATE_RANGE_BIT | GL_MAP_UNSYNCHRONIZED_BIT;
    return static_cast<Instance*>(
        glMapBufferRange(GL_COPY_WRITE_BUFFER, 0, static_cast<GLsizeiptr>(count * sizeof(Instance)), Access));
}

void LeafLists::Draw(Drawer& drawer)
{
    List& list = GetList();
    list.lastDrawn = ++_drawn;
    _painter.SendMatrices(list.frames, _frames);
    for (const Range& range : list.ranges) {
        const Places places{list.instances, range.first, range.count, _store.GetTexture(), list.frames};
        _painter.SetPlaces(&places);
        const Group& group = _groups[range.group];
        for (const QRTLeafPiece& piece : group.pieces)
            drawer.Draw(piece, group.lent.inheritance ? &group.lent : nullptr);
    }
    _painter.SetPlaces(nullptr);
    _steps.clear();
    _chosen.clear();
    _frames.clear();
}

} // namespace QRTInternal
