/*
 * Draws lists of leaves in few calls: those that share a shape go as ranges of places, while rare
 * shapes, and all that must keep its order, go as lists of pieces. Prepare has to come first,
 * since it sends the frames and chooses the levels of detail that sorting reads. Draw then sorts
 * or lists what isn't yet, and hands it to the painter. The result stays in the list until Unsort
 * drops it, while counters and listed pieces are scratch that the next list overwrites. When
 * pieces find no room, `_canCut` turns false and whole shapes are drawn instead.
 */
#include "opengl/LeafListDrawer.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace QRTInternal {

void LeafListDrawer::Prepare(LeafList& list)
{
    if (!list.areFramesSent) {
        if (list.painterRound == _painter.GetRound())
            _painter.Flush(); // it waits to be drawn where its leaves stood
        SendFrames(list);
    }
    // CountLeaves looks up `levelFrames` by the number of a frame, so a list with levels must have
    // passed here before it is sorted.
    if (list.hasLevels && HaveLevelsMoved(list))
        ChooseLevels(list);
}

void LeafListDrawer::SendFrames(LeafList& list) const
{
    const std::size_t size = list.frames.size() * sizeof(Frame);
    if (void* const room = Map(list, list.frameTable, size)) {
        std::memcpy(room, list.frames.data(), size);
        CardRoom::Unmap();
        list.frameTable.Show(GL_RGBA32F);
    }
    list.areFramesSent = true;
}

bool LeafListDrawer::HaveLevelsMoved(LeafList& list) const
{
    // The sizes also differ when levels were never chosen, for then `levelFrames` is still empty.
    if (list.levelFrames.size() != list.frames.size() || list.resizes != _blocks.GetResizes())
        return true;
    const View& view = _painter.GetView();
    // The quick way out, when neither frames, rule nor drift have changed. Otherwise each frame is
    // asked whether its choice still holds.
    if (list.lastHeld == list.frameChanges && list.lastRule == view.levelRule && list.drift == _blocks.GetDrift())
        return false;
    // Measured from the last choice and not from the last look, so that small steps add up: chosen
    // at 5, a drift of 5.2 and then 5.4 is tested as 0.2 and 0.4. The difference is taken in
    // double, before precision is lost.
    const auto drift = static_cast<float>(_blocks.GetDrift() - list.drift);
    for (std::size_t i = 0; i < list.frames.size(); ++i)
        if (!list.levelFrames[i].HoldsFor(list.frames[i], view, drift))
            return true;
    // Noted only when all frames hold, so that the next call can leave early. The drift stays that
    // of the choice.
    list.lastHeld = list.frameChanges;
    list.lastRule = view.levelRule;
    return false;
}

/// Leaves will be sorted anew, by the levels that they may show from here.
void LeafListDrawer::ChooseLevels(LeafList& list)
{
    // What this round has drawn from the list still waits with its old places and pieces. It has
    // to go out before they are sorted anew.
    if (list.painterRound == _painter.GetRound())
        _painter.Flush();
    list.levelFrames.assign(list.frames.size(), {});
    // First the bounds of all blocks are gathered in their frames, and only then does each frame
    // look at the view. Blocks without places add nothing.
    for (const SeenLeaves::Step& step : list.steps)
        if (!_blocks.GetLooks(step.block).places.empty())
            list.levelFrames[step.frame].Add(_blocks.GetLooks(step.block).around);
    for (std::size_t i = 0; i < list.frames.size(); ++i)
        list.levelFrames[i].Look(list.frames[i], _painter.GetView());
    list.drift = _blocks.GetDrift();
    list.resizes = _blocks.GetResizes();
    list.Unsort();
}

void LeafListDrawer::Draw(LeafList& list, std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    // One list of pieces holds all leaves in their order. If it finds no room, each leaf is drawn
    // by a call of its own, which keeps the order too.
    if (inOrder) {
        _canCut = DrawCut(list, stream, true, drawer);
        if (!_canCut)
            DrawOneByOne(list, stream, drawer);
        return;
    }
    if (!list.isSorted)
        Sort(list);
    // Without room for the pieces of rare groups, sorting again with `_canCut` off puts these
    // groups among the ranges, so that DrawRanges draws them with the others.
    if (!list.rare.empty() && !DrawCut(list, stream, false, drawer)) {
        _canCut = false;
        Sort(list);
    }
    DrawRanges(list, stream, drawer);
}

// ---- leaves that share a shape

/// Those of each group, and of each level of detail in it.
void LeafListDrawer::CountLeaves(const LeafList& list)
{
    const LeafGroups& groups = _blocks.GetGroups();
    std::uint32_t levelCount = 0;
    // Levels of all groups are numbered in one row, with its end as the last entry: groups with 1,
    // 3 and 1 levels start at 0, 1 and 4, and the row ends at 5.
    _firstLevels.clear();
    for (std::uint32_t group = 0; group < groups.GetSize(); ++group) {
        _firstLevels.push_back(levelCount);
        levelCount += list.hasLevels ? static_cast<std::uint32_t>(groups[group].CountLevels()) : 1;
    }
    _firstLevels.push_back(levelCount);
    _next.assign(levelCount, 0);
    _coarsest.assign(list.hasLevels ? levelCount : 0, 0);
    _finest.clear();
    std::uint32_t* const next = _next.data();
    const std::uint32_t* const firstLevels = _firstLevels.data();
    _blocks.ForEachLeaf(list, [=, this, &list, &groups](std::uint32_t, std::uint32_t frame, std::uint32_t group,
                                                        const View::Four* place) {
        std::uint32_t level = firstLevels[group];
        // A leaf without a place, or in a group without levels, counts for the first level of its
        // group and leaves no entry in `_finest`.
        if (const QRTLeafLevels* const levels = place ? groups[group].GetLevels() : nullptr) {
            const LeafLevels::Span span = list.levelFrames[frame].Choose(*levels, *place);
            // Kept in the order of the walk, one byte for each leaf that has a choice. Sort walks
            // the same way and reads them back instead of choosing again.
            _finest.push_back(static_cast<std::uint8_t>(span.first));
            level += span.first;
            // The coarsest of any leaf that stands here, so DrawPieces can skip levels where no
            // leaf reaches a piece.
            _coarsest[level] = std::max(_coarsest[level], span.last);
        }
        ++next[level];
    });
}

/// Tells what is rare, and puts all else together by groups.
void LeafListDrawer::Sort(LeafList& list)
{
    const LeafGroups& groups = _blocks.GetGroups();
    list.isSorted = true;
    list.ranges.clear();
    list.levels.clear();
    list.rare.clear();
    CountLeaves(list);
    std::uint32_t* const next = _next.data();
    const std::uint32_t* const firstLevels = _firstLevels.data();
    std::uint32_t sum = 0;
    for (std::uint32_t group = 0; group < groups.GetSize(); ++group) {
        const std::span<std::uint32_t> counts(next + firstLevels[group], next + firstLevels[group + 1]);
        if (std::ranges::all_of(counts, [](std::uint32_t count) { return count == 0; }))
            continue;
        // Rare groups get no range and no places; DrawCut lists their pieces. `rare` gets its size
        // with the first of them, so an empty one means that there are none.
        if (_canCut && groups.IsRare(group)) {
            list.rare.resize(groups.GetSize());
            list.rare[group] = 1;
            continue;
        }
        LeafList::Range range{group, sum, 0, static_cast<std::uint32_t>(list.levels.size())};
        for (std::uint32_t& count : counts) {
            // Groups with a single level get no entries here, and DrawRanges gives them an empty
            // span to match.
            if (counts.size() > 1)
                list.levels.push_back({sum, _coarsest[static_cast<std::size_t>(&count - next)]});
            // Turns each count into the place where its leaves start. With a sum of 10, the counts
            // 2, 0 and 3 become 10, 12 and 12, and the sum 15; the range then has 5 leaves from 10
            // on.
            sum += std::exchange(count, sum);
        }
        range.count = sum - range.first;
        list.ranges.push_back(range);
    }
    auto* const places = static_cast<LeafPlace*>(Map(list, list.places, sum * sizeof(LeafPlace)));
    // The places were never written, so no range may point at them.
    if (!places) {
        list.ranges.clear();
        return;
    }
    const std::uint8_t* const rare = list.rare.empty() ? nullptr : list.rare.data();
    const std::uint8_t* finest = _finest.data();
    _blocks.ForEachLeaf(list, [=, &finest, &groups](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group,
                                                    const View::Four* place) {
        // The byte is taken for leaves of rare groups as well, though they get no place:
        // CountLeaves stored one for them, and all later leaves would read the wrong one.
        const std::uint32_t level = firstLevels[group] + (place && groups[group].GetLevels() ? *finest++ : 0);
        // Each start moves on as its places are filled, so leaves of one level keep the order of
        // the walk.
        if (!rare || !rare[group])
            places[next[level]++] = {leaf, frame};
    });
    CardRoom::Unmap();
}

Places LeafListDrawer::GetPlaces(const LeafList& list, std::uint32_t first, std::uint32_t count) const
{
    return {.instances = list.places.GetBuffer(),
            .first = first,
            .count = count,
            .leaves = _blocks.GetStore().GetMatrices(),
            .frames = list.frameTable.GetTexture(),
            .colours = _blocks.GetStore().GetColours(),
            .materials = _blocks.GetMaterials().GetTexture()};
}

void LeafListDrawer::DrawRanges(const LeafList& list, std::uint32_t stream, LeafDrawer& drawer)
{
    for (const LeafList::Range& range : list.ranges) {
        Places places = GetPlaces(list, range.first, range.count);
        // Only groups with several levels have entries in `levels`. For the others the span is
        // empty, and DrawPieces takes the whole range.
        const std::size_t levelCount = list.hasLevels ? _blocks.GetGroups()[range.group].CountLevels() : 1;
        const std::span levels = std::span(list.levels).subspan(range.levels, levelCount > 1 ? levelCount : 0);
        DrawPieces(range.group, stream, places, levels, drawer);
    }
}

/// When the card turns out to be full. From now on what is drawn in order isn't listed.
void LeafListDrawer::DrawOneByOne(LeafList& list, std::uint32_t stream, LeafDrawer& drawer)
{
    // Gathered before the room is mapped, since its size is known only after the walk.
    std::vector<LeafPlace> leaves;
    std::vector<std::uint32_t> groups;
    _blocks.ForEachLeaf(list, [&](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group, const View::Four*) {
        leaves.push_back({leaf, frame});
        groups.push_back(group);
    });
    // The places are overwritten in the order of the walk, so ranges from an earlier sorting no
    // longer fit them.
    list.isSorted = false;
    auto* const room = static_cast<LeafPlace*>(Map(list, list.places, leaves.size() * sizeof(LeafPlace)));
    if (!room)
        return;
    std::ranges::copy(leaves, room);
    CardRoom::Unmap();
    // All pieces of a leaf are drawn before the next leaf, as order demands.
    for (std::uint32_t i = 0; i < leaves.size(); ++i) {
        Places places = GetPlaces(list, i, 1);
        DrawPieces(groups[i], stream, places, {}, drawer);
    }
}

/// `levels` of the places; none: all may show all of them.
void LeafListDrawer::DrawPieces(std::uint32_t number, std::uint32_t stream, Places& places,
                                std::span<const LeafList::Level> levels, LeafDrawer& drawer)
{
    // Kept apart, since `places` is narrowed anew for each piece.
    const std::uint32_t first = places.first, end = first + places.count;
    const LeafGroups::Group& group = _blocks.GetGroups()[number];
    for (std::size_t i = 0; i < group.GetPieces().size(); ++i) {
        const QRTLeafPiece& piece = group.GetPieces()[i];
        if (piece.stream != stream)
            continue;
        places.level = group.levelRows.empty() ? 0 : group.levelRows[i];
        places.levels = places.level == 0 ? 0 : _blocks.GetLevels().GetTexture();
        if (places.level != 0 && !levels.empty()) {
            // Leaves stand by their finest level, so those that may show a piece lie in one
            // stretch: from the first level whose coarsest reaches the piece to the start of its
            // `endLevel`. With starts 10, 12, 12, end 15 and coarsest 0, 0, 2, a piece of the
            // levels 1 to 2, with `endLevel` 3, gets 3 places from 12 on. One of level 0 alone
            // gets the 2 from 10 on. The maximum keeps the unsigned difference from wrapping.
            const auto from = std::ranges::find_if(
                levels, [&](const LeafList::Level& level) { return level.coarsest >= piece.firstLevel; });
            places.first = from == levels.end() ? end : from->first;
            places.count =
                (piece.endLevel < levels.size() ? std::max(levels[piece.endLevel].first, places.first) : end) -
                places.first;
        } else {
            places.first = first;
            places.count = end - first;
        }
        // Asked before GetShape, so the drawer isn't troubled for pieces that no leaf shows.
        if (places.count == 0)
            continue;
        const std::uint32_t shape = drawer.GetShape(piece);
        if (_painter.GetStage().GetShape(shape).count == 0)
            continue;
        places.colour = group.GetColourPlace(i);
        // The drawer is asked for a colour only when the group has none of its own.
        const std::uint32_t colour = group.colours.empty() ? drawer.GetColour(piece, group.GetLent()) : 0;
        _painter.Draw(shape, drawer.GetLook(piece, group.GetLent(), _painter.GetStage().GetShape(shape)), places,
                      colour);
    }
}

// ---- pieces of rare shapes, or in their order

/// Lists the pieces when they are drawn first, or lie elsewhere now. False: there is no room for them.
bool LeafListDrawer::DrawCut(LeafList& list, std::uint32_t stream, bool isAll, LeafDrawer& drawer)
{
    auto cut = std::ranges::find(list.cut, stream, &LeafList::CutStream::stream);
    if (cut == list.cut.end())
        cut = list.cut.insert(cut, LeafList::CutStream{.stream = stream});
    // Pieces stay listed from one draw to the next, until Unsort clears the mark.
    if (!cut->isListed && !Cut(list, *cut, isAll, drawer))
        return false;
    for (LeafList::CutStream::Part& part : cut->parts) {
        const LeafGroups::Kind& kind = _blocks.GetGroups().GetKind(part.kind);
        // Buffers are looked up at each draw and not when the pieces are listed, because the store
        // may have others by now.
        part.pieces.list = cut->room.GetTexture();
        part.pieces.leaves = _blocks.GetStore().GetMatrices();
        part.pieces.frames = list.frameTable.GetTexture();
        part.pieces.colours = _blocks.GetStore().GetColours();
        part.pieces.materials = _blocks.GetMaterials().GetTexture();
        part.pieces.levels = list.hasLevels ? _blocks.GetLevels().GetTexture() : 0;
        Shape like;
        like.mode = kind.pieces.mode;
        like.hasCoordinates = kind.hasCoordinates;
        like.isOutline = kind.hasOutlines;
        _painter.Draw(part.pieces, drawer.GetLook(kind.like, kind.lent.inheritance ? &kind.lent : nullptr, like));
    }
    return true;
}

/// In their order, or by kind. False: there is no room for their shapes on the card.
bool LeafListDrawer::ListPieces(const LeafList& list, std::uint32_t stream, bool isAll, LeafDrawer& drawer)
{
    LeafGroups& groups = _blocks.GetGroups();
    LeafGroups::CutStream& known = groups.GetCut(stream);
    // Only the first `_listedCount` entries of `_listed` count; those behind keep their memory for
    // later lists.
    std::size_t last = 0;
    _listedCount = 0;
    const auto getListed = [&](std::uint32_t kind) -> std::vector<Piece>& {
        if (last < _listedCount && _listed[last].kind == kind)
            return _listed[last].pieces;
        last = _listedCount;
        // In order, a new part starts whenever the kind changes: A, A, B, A gives three parts.
        // Otherwise an earlier part of the same kind is sought, and the same pieces give two.
        for (std::size_t i = 0; i < _listedCount && !isAll; ++i)
            if (_listed[i].kind == kind)
                last = i;
        if (last == _listed.size())
            _listed.emplace_back();
        if (last == _listedCount) {
            _listed[_listedCount++].pieces.clear();
            _listed[last].kind = kind;
        }
        return _listed[last].pieces;
    };
    bool hasRoom = true;
    _blocks.ForEachLeaf(
        list, [&](std::uint32_t leaf, std::uint32_t frame, std::uint32_t group, const View::Four* place) {
            // The walk itself goes on after a failure, so the remaining leaves are passed over
            // here.
            if (!hasRoom || !(isAll || list.rare[group]))
                return;
            // Each group is cut once for a stream; further leaves and lists copy the pieces that
            // are known.
            if (!known.Has(group) && !groups.Cut(known, group, drawer)) {
                hasRoom = false;
                return;
            }
            const QRTLeafLevels* const levels = place ? groups[group].GetLevels() : nullptr;
            const LeafLevels::Span span = levels ? list.levelFrames[frame].Choose(*levels, *place) : LeafLevels::Span{};
            for (const Piece& piece : known[group]) {
                // In known pieces this field holds the row of the level. It is read before the
                // number of the leaf takes its place in the copy.
                const std::uint32_t row = piece.instance.leaf;
                if (levels && !_blocks.GetLevels().IsAtAny(row, span))
                    continue;
                Piece& placed = getListed(piece.kind).emplace_back(piece);
                // The kind has done its work by choosing the part, so its field carries the row
                // from here on.
                placed.kind = row;
                placed.instance.leaf = leaf;
                placed.instance.frame = frame;
            }
        });
    return hasRoom;
}

bool LeafListDrawer::Cut(const LeafList& list, LeafList::CutStream& cut, bool isAll, LeafDrawer& drawer)
{
    if (!ListPieces(list, cut.stream, isAll, drawer))
        return false;
    const std::span<Listed> listed = std::span(_listed).first(_listedCount);
    cut.parts.clear();
    std::size_t sum = 0;
    for (Listed& part : listed) {
        Pieces pieces = _blocks.GetGroups().GetKind(part.kind).pieces;
        pieces.cornerCount = Piece::Balance(part.pieces, 0);
        // Parts lie one behind the other in the room: with 4, 2 and 5 pieces they start at 0, 4
        // and 6. The copy below has to follow the same order.
        pieces.first = static_cast<std::uint32_t>(sum);
        pieces.count = static_cast<std::uint32_t>(part.pieces.size());
        cut.parts.push_back({part.kind, pieces});
        sum += part.pieces.size();
    }
    if (!_painter.GetCalls().CanList(sum))
        return false;
    if (auto* to = static_cast<Piece*>(Map(list, cut.room, sum * sizeof(Piece)))) {
        for (const Listed& part : listed)
            to = std::ranges::copy(part.pieces, to).out;
        CardRoom::Unmap();
        cut.room.Show(GL_RGBA32UI);
    } else {
        // The room wasn't filled, so no part may be left for DrawCut to draw from it.
        cut.parts.clear();
    }
    cut.isListed = true;
    cut.isAll = isAll;
    return true;
}

} // namespace QRTInternal
