/*
 * Turns the leaves of a list into draw calls for one stream. Draw lets Prepare bring layers and
 * frames up to date, then notes which groups may be highlighted. In order, all leaves go through
 * DrawCut as pieces, or one by one if that finds no room. Otherwise each layer is sorted, its rare
 * groups go through DrawCut and the others through DrawRanges, with a range for each group.
 * Sorting walks over the leaves twice, to count and to place them, and both walks must meet them
 * in the same order. The marks in _sorted.firstLevels and _isRare outlast a call, so whoever sets
 * them takes them back.
 */
#include "opengl/leaves/LeafListDrawer.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

static constexpr std::uint32_t NoLevel = ~0u;

/// Layers that hold what the list sees, and its frames on the card.
void LeafListDrawer::Prepare(LeafList& list, bool inOrder)
{
    const View& view = _painter.GetView();
    const auto layers = inOrder ? std::span(&list.inOrder, 1) : std::span(list.layers);
    // The right arrangement alone isn't enough: one layer for which HoldLevels fails has the whole
    // list arranged again.
    const bool holds =
        (inOrder ? list.isInOrder : list.isArranged) &&
        std::ranges::all_of(layers, [&](LeafLayer& layer) { return _arranger.HoldLevels(layer, list, view); });
    const auto isSent = [&](const LeafLayer& layer) { return layer.sentFrames == list.frameChanges; };
    // The usual case when the same is seen again: nothing is arranged and nothing is sent.
    if (holds && std::ranges::all_of(layers, isSent))
        return;
    if (list.painterRound == _painter.GetRound())
        _painter.Flush(); // it waits to be drawn as it was
    if (!holds && inOrder)
        _arranger.PutInOrder(list, view);
    else if (!holds) {
        _arranger.Arrange(list, view);
        for (LeafLayer& layer : list.layers)
            FindSeen(layer);
    }
    // The span is made anew, since Arrange may add or drop layers, and the one from above could
    // then point to memory that is gone.
    for (LeafLayer& layer : inOrder ? std::span(&list.inOrder, 1) : std::span(list.layers))
        if (!isSent(layer))
            SendFrames(list, layer);
}

/// Leaves that are gone keep their places in the layer, but what only they showed may have ended.
void LeafListDrawer::FindSeen(LeafLayer& layer)
{
    // It has no ranges to mark yet. Draw sorts it before it uses them.
    if (!layer.isSorted)
        return;
    // Equal counts mean that no leaf is gone, which spares the walk over the leaves.
    const bool areAllSeen = layer.seenLeaves == layer.leaves;
    for (LeafLayer::Range& range : layer.ranges)
        range.isSeen = areAllSeen;
    if (areAllSeen)
        return;
    _ranges.assign(_blocks.GetGroups().GetSize(), nullptr);
    for (LeafLayer::Range& range : layer.ranges)
        _ranges[range.group] = &range;
    // Counts the ranges without a seen leaf so far. With three ranges the walk ends after the row
    // in which the third one is found, and not after all rows.
    std::size_t missing = layer.ranges.size();
    for (std::uint32_t row = 0; row < layer.rows.size() && missing > 0; ++row)
        _blocks.ForEachLeaf(layer, row, [&](std::uint32_t, std::uint32_t, std::uint32_t group, const View::Four*) {
            // The pointer is taken out at the first leaf of a group, so each range counts once.
            // Groups without a range, such as rare ones, have null here from the start.
            if (LeafLayer::Range* const range = std::exchange(_ranges[group], nullptr)) {
                range->isSeen = true;
                --missing;
            }
        });
}

// Fills the table with one frame for each row, as leaves on the card name their frame by the row.
// Rows that are gone must keep an entry, or all later rows would move; theirs puts the leaves
// nowhere.
void LeafListDrawer::SendFrames(const LeafList& list, LeafLayer& layer) const
{
    if (auto* const room = static_cast<Frame*>(Map(layer, layer.frameTable, layer.rows.size() * sizeof(Frame)))) {
        std::ranges::transform(layer.rows, room, [&](const LeafLayer::Row& row) {
            return row.frame == LeafLayer::Gone ? Frame{{LeafBlocks::Nowhere}} : list.frames[row.frame];
        });
        CardRoom::Unmap();
        layer.frameTable.Show(GL_RGBA32F);
    }
    layer.sentFrames = list.frameChanges;
}

// What waits in the painter still uses these layers, so it is flushed before they are retired.
// Change then makes the next Prepare arrange the list from nothing.
void LeafListDrawer::Forget(LeafList& list)
{
    if (list.painterRound == _painter.GetRound())
        _painter.Flush();
    for (LeafLayer& layer : list.layers)
        _arranger.Retire(std::move(layer));
    list.layers.clear();
    list.inOrder.Empty();
    list.Change();
}

void LeafListDrawer::Draw(LeafList& list, std::uint32_t stream, bool inOrder, LeafDrawer& drawer)
{
    Prepare(list, inOrder);
    FindHighlighted(list, drawer);
    if (inOrder) {
        // Here every group is cut, rare or not, because pieces of different shapes have to keep
        // their order. Success also sets the flag again, so that Sort may call groups rare.
        _canCut = DrawCut(list.inOrder, stream, true, drawer);
        if (!_canCut)
            DrawOneByOne(list.inOrder, stream, drawer);
        list.inOrder.lastRound = _clock.round;
        return;
    }
    for (LeafLayer& layer : list.layers) {
        if (!layer.isSorted)
            Sort(layer);
        if (!layer.rare.empty() && !DrawCut(layer, stream, false, drawer)) {
            // The flag has to fall before sorting: Sort then calls no group rare, and DrawRanges
            // below also draws what DrawCut refused. DrawCut draws nothing before it returns
            // false, so nothing comes twice.
            _canCut = false;
            Sort(layer);
        }
        DrawRanges(layer, stream, drawer);
        layer.lastRound = _clock.round; // only now: what it has on the card may have been filled anew
    }
}

// Finds out which groups need the later pass for highlights. One frame that lends the highlight
// colour is enough to count all of them; otherwise the groups of highlighted leaves are collected
// from the blocks of the list.
void LeafListDrawer::FindHighlighted(const LeafList& list, const LeafDrawer& drawer)
{
    _highlighted.clear();
    const bool comeAgain = _painter.GetPasses().Draws(Pass::Drawn::HighlightedLines);
    _areAllHighlighted =
        comeAgain && std::ranges::any_of(list.frames, [highlight = drawer.GetHighlight()](const Frame& frame) {
            return frame.LendsColour(highlight);
        });
    if (!comeAgain || _areAllHighlighted || !_blocks.HasHighlighted())
        return;
    for (const SeenLeaves::Step& step : list.steps)
        for (const std::uint32_t leaf : _blocks.GetLooks(step.block).highlighted)
            _highlighted.push_back(_blocks.GetLooks(step.block).groups[leaf]);
    // MayBeHighlighted searches by halves and needs them ascending. A group with several such
    // leaves is in the list several times, which does no harm.
    std::ranges::sort(_highlighted);
}

bool LeafListDrawer::MayBeHighlighted(std::uint32_t group) const
{
    return _areAllHighlighted || std::ranges::binary_search(_highlighted, group);
}

// ---- leaves that share a shape

/// Those of each group, and of each level of detail in it.
void LeafListDrawer::CountLeaves(LeafLayer& layer)
{
    const LeafGroups& groups = _blocks.GetGroups();
    // Only new entries are filled with NoLevel. The old ones have it already, because Sort puts it
    // back at its end.
    _sorted.firstLevels.resize(std::max(_sorted.firstLevels.size(), groups.GetSize()), NoLevel);
    _sorted.groups.clear();
    _sorted.next.clear();
    _sorted.coarsest.clear();
    _sorted.finest.clear();
    std::uint32_t* const firstLevels = _sorted.firstLevels.data();
    _blocks.ForEachLeaf(
        layer, [&, firstLevels](std::uint32_t, std::uint32_t row, std::uint32_t group, const View::Four* place) {
            std::uint32_t level = firstLevels[group];
            if (level == NoLevel) {
                _sorted.groups.push_back(group);
                // A group gets its slots in `next` when its first leaf is met, one for each level
                // and side by side. With two slots taken, a group of three levels gets 2, 3 and 4.
                level = firstLevels[group] = static_cast<std::uint32_t>(_sorted.next.size());
                _sorted.next.resize(level + CountLevels(layer, group));
            }
            if (const QRTLeafLevels* const levels = place ? groups[group].GetLevels() : nullptr) {
                _sorted.coarsest.resize(_sorted.next.size());
                // A leaf is counted once, under the finest level it may show, though it may show
                // coarser ones too. How far those reach is kept for the whole slot, as the maximum
                // over its leaves.
                const LeafLevels::Span span = layer.levelFrames[row].Choose(*levels, *place);
                _sorted.finest.push_back(static_cast<std::uint8_t>(span.first));
                level += span.first;
                _sorted.coarsest[level] = std::max(_sorted.coarsest[level], span.last);
            }
            ++_sorted.next[level];
        });
    // Groups without levels may have added slots since the last resize, and Sort reads this by the
    // same index as `next`.
    _sorted.coarsest.resize(_sorted.next.size());
    std::ranges::sort(_sorted.groups); // whatever is seen first: of surfaces exactly on one another the same one wins
}

/// Tells what is rare, and puts all else together by groups.
void LeafListDrawer::Sort(LeafLayer& layer)
{
    const LeafGroups& groups = _blocks.GetGroups();
    // Comes before counting, so that leaves that are gone get no places.
    layer.ForgetGone();
    layer.isSorted = true;
    layer.ranges.clear();
    layer.levels.clear();
    layer.rare.clear();
    CountLeaves(layer);
    std::uint32_t sum = 0;
    for (const std::uint32_t group : _sorted.groups) {
        const std::size_t first = _sorted.firstLevels[group], count = CountLevels(layer, group);
        if (_canCut && groups.IsRare(group)) {
            layer.rare.push_back(group);
            // Marks all slots of the group, so that the second walk gives its leaves no place.
            // They are drawn as pieces instead.
            std::fill_n(&_sorted.next[first], count, NoLevel);
            continue;
        }
        LeafLayer::Range range{group, sum, 0, static_cast<std::uint32_t>(layer.levels.size())};
        for (std::size_t level = first; level < first + count; ++level) {
            if (count > 1)
                layer.levels.push_back({sum, _sorted.coarsest[level]});
            // The count in the slot is exchanged for the place of its first leaf. Counts of 3, 0
            // and 2 from place 10 on become 10, 13 and 13, and the sum ends at 15, so the range
            // has 5 leaves.
            sum += std::exchange(_sorted.next[level], sum);
        }
        range.count = sum - range.first;
        layer.ranges.push_back(range);
    }
    auto* const places = static_cast<LeafPlace*>(Map(layer, layer.places, sum * sizeof(LeafPlace)));
    if (places) {
        std::uint32_t* const next = _sorted.next.data();
        const std::uint32_t* const firstLevels = _sorted.firstLevels.data();
        const std::uint8_t* finest = _sorted.finest.data();
        _blocks.ForEachLeaf(layer, [=, &finest, &groups](std::uint32_t leaf, std::uint32_t row, std::uint32_t group,
                                                         const View::Four* place) {
            // Takes the level noted while counting, under the same condition as there. It is read
            // for leaves of rare groups too, before they are skipped; otherwise all later leaves
            // would get the level of another one.
            const std::uint32_t level = firstLevels[group] + (place && groups[group].GetLevels() ? *finest++ : 0);
            if (next[level] != NoLevel)
                places[next[level]++] = {leaf, row};
        });
        CardRoom::Unmap();
    } else {
        // Without room there are no places to draw from, so no range may stay.
        layer.ranges.clear();
    }
    // Only the groups that were met are reset, which costs less than clearing the entries of all
    // groups.
    for (const std::uint32_t group : _sorted.groups)
        _sorted.firstLevels[group] = NoLevel;
}

// A layer without level frames doesn't tell levels apart, so each of its groups takes a single
// slot, whatever levels it has.
std::size_t LeafListDrawer::CountLevels(const LeafLayer& layer, std::uint32_t group) const
{
    return layer.levelFrames.empty() ? 1 : _blocks.GetGroups()[group].CountLevels();
}

Places LeafListDrawer::GetPlaces(const LeafLayer& layer, std::uint32_t first, std::uint32_t count) const
{
    return {.instances = layer.places.GetBuffer(),
            .first = first,
            .count = count,
            .leaves = _blocks.GetStore().GetMatrices(),
            .frames = layer.frameTable.GetTexture(),
            .colours = _blocks.GetStore().GetColours(),
            .materials = _blocks.GetMaterials().GetTexture(),
            .areCut = _blocks.GetStore().GetCutLeaves()};
}

void LeafListDrawer::DrawRanges(const LeafLayer& layer, std::uint32_t stream, LeafDrawer& drawer)
{
    for (const LeafLayer::Range& range : layer.ranges) {
        if (!range.isSeen)
            continue;
        Places places = GetPlaces(layer, range.first, range.count);
        const std::size_t levelCount = CountLevels(layer, range.group);
        // Empty for a group with one slot, which DrawPieces takes as: the whole range for each
        // piece.
        const std::span levels = std::span(layer.levels).subspan(range.levels, levelCount > 1 ? levelCount : 0);
        DrawPieces(range.group, stream, places, levels, drawer);
    }
}

/// When the card turns out to be full. From now on what is drawn in order isn't listed.
void LeafListDrawer::DrawOneByOne(LeafLayer& layer, std::uint32_t stream, LeafDrawer& drawer)
{
    std::vector<LeafPlace> leaves;
    std::vector<std::uint32_t> groups;
    _blocks.ForEachLeaf(layer, [&](std::uint32_t leaf, std::uint32_t row, std::uint32_t group, const View::Four*) {
        leaves.push_back({leaf, row});
        groups.push_back(group);
    });
    // All leaves are sent at once, in their order, and each call below then picks a single one by
    // its index. They are gathered first because the size must be known here.
    auto* const room = static_cast<LeafPlace*>(Map(layer, layer.places, leaves.size() * sizeof(LeafPlace)));
    if (!room)
        return;
    std::ranges::copy(leaves, room);
    CardRoom::Unmap();
    for (std::uint32_t i = 0; i < leaves.size(); ++i) {
        Places places = GetPlaces(layer, i, 1);
        DrawPieces(groups[i], stream, places, {}, drawer);
    }
}

/// `levels` of the places; none: all may show all of them.
void LeafListDrawer::DrawPieces(std::uint32_t number, std::uint32_t stream, Places& places,
                                std::span<const LeafLayer::Level> levels, LeafDrawer& drawer)
{
    // Kept apart, since `places` is narrowed for each piece, and the next piece has to start from
    // the whole range again.
    const std::uint32_t first = places.first, end = first + places.count;
    const LeafGroups::Group& group = _blocks.GetGroups()[number];
    places.mayBeHighlighted = MayBeHighlighted(number);
    for (std::size_t i = 0; i < group.GetPieces().size(); ++i) {
        const QRTLeafPiece& piece = group.GetPieces()[i];
        if (piece.stream != stream)
            continue;
        places.level = group.levelRows.empty() ? 0 : group.levelRows[i];
        places.levels = places.level == 0 ? 0 : _blocks.GetLevels().GetTexture();
        if (places.level != 0 && !levels.empty()) {
            // Leaves lie by their finest level, so a piece needs one stretch of them. It starts at
            // the first slot that reaches the piece's first level and ends where leaves begin that
            // are too coarse for it. With slots at 10, 13 and 13 that reach to levels 1, 0 and 2,
            // and an end at 15, a piece of level 2 alone gets 13 and 14, and one of level 0 alone
            // gets 10 to 12. The stretch may hold leaves that don't show the piece now; the card
            // decides that.
            const auto from = std::ranges::find_if(
                levels, [&](const LeafLayer::Level& level) { return level.coarsest >= piece.firstLevel; });
            places.first = from == levels.end() ? end : from->first;
            // The count is unsigned, so the end is never put before the first place.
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
        if (_painter.GetStage().GetShape(shape).count == 0)
            continue;
        places.colour = group.GetColourPlace(i);
        const std::uint32_t colour = group.colours.empty() ? drawer.GetColour(piece, group.GetLent()) : 0;
        _painter.Draw(shape, drawer.GetLook(piece, group.GetLent(), _painter.GetStage().GetShape(shape)), places,
                      colour);
    }
}

// ---- pieces of rare shapes, or in their order

/// Lists the pieces when they are drawn first, or lie elsewhere now. False: there is no room for them.
bool LeafListDrawer::DrawCut(LeafLayer& layer, std::uint32_t stream, bool isAll, LeafDrawer& drawer)
{
    auto cut = std::ranges::find(layer.cut, stream, &LeafLayer::CutStream::stream);
    if (cut == layer.cut.end())
        cut = layer.cut.insert(cut, LeafLayer::CutStream{.stream = stream});
    if (!cut->isListed && !Cut(layer, *cut, isAll, drawer))
        return false;
    for (LeafLayer::CutStream::Part& part : cut->parts) {
        const LeafGroups::Kind& kind = _blocks.GetGroups().GetKind(part.kind);
        // Asked for at each draw, while the list of pieces stays as it is over many draws.
        part.pieces.list = cut->room.GetTexture();
        part.pieces.leaves = _blocks.GetStore().GetMatrices();
        part.pieces.frames = layer.frameTable.GetTexture();
        part.pieces.colours = _blocks.GetStore().GetColours();
        part.pieces.areCut = _blocks.GetStore().GetCutLeaves();
        part.pieces.materials = _blocks.GetMaterials().GetTexture();
        part.pieces.mayBeHighlighted = _areAllHighlighted || !_highlighted.empty();
        part.pieces.levels = layer.levelFrames.empty() ? 0 : _blocks.GetLevels().GetTexture();
        // Pieces of many shapes have no shape of their own. This one only carries what they have
        // in common, for the drawer to choose a look by.
        Shape like;
        like.mode = kind.pieces.mode;
        like.hasCoordinates = kind.hasCoordinates;
        like.hasStarts = kind.areEdges;
        like.isOutline = kind.areOutlines;
        _painter.Draw(part.pieces, drawer.GetLook(kind.like, kind.lent.inheritance ? &kind.lent : nullptr, like));
    }
    return true;
}

/// In their order, or by kind. False: there is no room for their shapes on the card.
bool LeafListDrawer::ListPieces(LeafLayer& layer, std::uint32_t stream, bool isAll, LeafDrawer& drawer)
{
    layer.ForgetGone();
    LeafGroups& groups = _blocks.GetGroups();
    LeafGroups::CutStream& known = groups.GetCut(stream);
    _listed.Clear();
    // Flags by group make the test for each leaf cheap. They are all false between calls, so
    // resizing is enough.
    _isRare.resize(std::max(_isRare.size(), groups.GetSize()));
    for (const std::uint32_t group : layer.rare)
        _isRare[group] = true;
    bool hasRoom = true;
    _blocks.ForEachLeaf(
        layer, [&](std::uint32_t leaf, std::uint32_t row, std::uint32_t group, const View::Four* place) {
            // The walk can't be ended from here, so after a failure the other leaves are just
            // passed over.
            if (!hasRoom || !(isAll || _isRare[group]))
                return;
            // A shape is cut once for a stream and then serves all leaves of its group, in other
            // layers too.
            if (!known.Has(group) && !groups.Cut(known, group, drawer)) {
                hasRoom = false;
                return;
            }
            const QRTLeafLevels* const levels = place ? groups[group].GetLevels() : nullptr;
            const LeafLevels::Span span = levels ? layer.levelFrames[row].Choose(*levels, *place) : LeafLevels::Span{};
            for (const Piece& piece : known[group]) {
                // In the pieces of a cut shape this field holds the row of their levels. In the
                // copy it moves to `kind`, as `leaf` has to name the leaf there.
                const std::uint32_t levelRow = piece.instance.leaf;
                if (levels && !_blocks.GetLevels().IsAtAny(levelRow, span))
                    continue;
                Piece& placed = _listed.Find(piece, isAll).emplace_back(piece);
                placed.kind = levelRow;
                placed.instance.leaf = leaf;
                placed.instance.frame = row;
            }
        });
    for (const std::uint32_t group : layer.rare)
        _isRare[group] = false;
    return hasRoom;
}

bool LeafListDrawer::Cut(LeafLayer& layer, LeafLayer::CutStream& cut, bool isAll, LeafDrawer& drawer)
{
    if (!ListPieces(layer, cut.stream, isAll, drawer))
        return false;
    const std::span<PieceLists::List> listed = _listed.Get();
    // Stable, so that apart from this the parts stay in the order in which they were listed.
    std::ranges::stable_partition(listed,
                                  [](const PieceLists::List& part) { return !part.areOutlines; }); // they cover edges
    cut.parts.clear();
    std::size_t sum = 0;
    for (PieceLists::List& part : listed) {
        Pieces pieces = _blocks.GetGroups().GetKind(part.kind).pieces;
        pieces.cornerCount = Piece::Balance(part.pieces, 0);
        // Parts lie one after another in a single buffer: with 100 and 40 pieces the first starts
        // at 0, the second at 100. The copy below must go through them in the same order.
        pieces.first = static_cast<std::uint32_t>(sum);
        pieces.count = static_cast<std::uint32_t>(part.pieces.size());
        cut.parts.push_back({part.kind, pieces});
        sum += part.pieces.size();
    }
    // Asked before anything is mapped. The stream stays unlisted then, and DrawCut tells Draw to
    // take the other way.
    if (!_painter.GetCalls().CanList(sum))
        return false;
    if (auto* to = static_cast<Piece*>(Map(layer, cut.room, sum * sizeof(Piece)))) {
        for (const PieceLists::List& part : listed)
            to = std::ranges::copy(part.pieces, to).out;
        CardRoom::Unmap();
        cut.room.Show(GL_RGBA32UI);
    } else {
        cut.parts.clear();
    }
    cut.isListed = true;
    return true;
}

} // namespace QRTInternal
