/*
 * Sorts leaves into groups whose pieces and lent line looks are alike, and counts the leaves of
 * each group. A leaf finds its group by the address of its content where that is known; otherwise
 * a candidate is built, hashed and compared with the groups in the number table. When the last
 * leaf leaves, the number is freed for another group. Groups that are better drawn by pieces get
 * these from Cut, stream by stream, after GetCut has made room for their runs. Forget drops such
 * pieces once something that they show is gone from the card.
 */
#include "opengl/leaves/LeafGroups.h"

#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/SolidTurn.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace QRTInternal {

static std::uint64_t Mix(std::uint64_t hash, std::uint64_t value)
{
    // A step with the value 1 also leads on after a collision, so Find and Leave have to take the
    // same steps.
    constexpr std::uint64_t Spread = 0x9e3779b97f4a7c15;
    return (hash ^ value) * Spread ^ (hash >> 29);
}

void LeafGroups::LeaveLevels(const Group& group)
{
    for (const std::uint32_t row : group.levelRows)
        _levels.Leave(row);
}

void LeafGroups::Clear()
{
    // The rows lie in a table that is shared, so they go back before the groups that list them are
    // cleared. _entries goes on counting, which keeps entries unique.
    for (const Group& group : _groups)
        LeaveLevels(group);
    _groups.clear();
    _extents.clear();
    _free.clear();
    _numbers.Clear();
    _ofContents.Clear();
    _known.clear();
    _oldNumbers = 0;
    _kinds.clear();
    _cut.clear();
    _users.clear();
}

std::vector<std::uint32_t> LeafGroups::Find(const QRTLeafBlock& block, const LeafDrawer& drawer)
{
    // Enter counts one leaf for each number given here, so the caller owes Leave the same numbers,
    // repeated ones included.
    std::vector<std::uint32_t> groups;
    groups.reserve(block.GetCount());
    for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf)
        groups.push_back(Enter(block, leaf, drawer));
    return groups;
}

/// A single leaf. Most have a content that is known, and their bags lend colours at most.
std::uint32_t LeafGroups::Enter(const QRTLeafBlock& block, std::uint32_t leaf, const LeafDrawer& drawer)
{
    const Content& content = block.kinds->sharedContents[block.kinds->contents[leaf]];
    const QRTLeafBlock::Look* const lent = block.GetLook(leaf);
    const auto address = reinterpret_cast<std::uintptr_t>(content.get());
    const bool isUsual = !lent || !(lent->inheritance & QRTInheritance::Lines);
    const std::uint32_t place = isUsual ? _ofContents.Find(address) : None;
    const Known* const known = place == None ? nullptr : &_known[place];
    // The number may have passed to another group since, which the entry reveals: a freed group
    // has 0 and a new one gets the next count. Where colours are too many, the lent look belongs
    // to the group, so a leaf that is lent something takes the long way.
    if (known && known->entry == _groups[known->group].entry && !(lent && _groups[known->group].colours.empty())) {
        ++_extents[known->group].leaves;
        return known->group;
    }
    const std::uint32_t group = Find(content, lent, drawer);
    // Only a group that holds no lent look fits the other leaves of this content, whose bags may
    // lend other colours.
    if (isUsual && _groups[group].lent.inheritance == 0) {
        if (_known.size() >= _mostKnown)
            ForgetOldContents();
        // The address is a sound key while _known holds the content, since no other content can
        // lie there meanwhile. An outdated place is written over.
        std::uint32_t& number = _ofContents[address];
        if (number == None) {
            number = static_cast<std::uint32_t>(_known.size());
            _known.emplace_back();
        }
        _known[number] = {content, group, _groups[group].entry};
    }
    ++_extents[group].leaves;
    return group;
}

/// Bags that are packed anew bring new contents, which share the groups of those before.
void LeafGroups::ForgetOldContents()
{
    constexpr std::size_t Few = 256;
    // A count of 1 means that nobody but this list holds the content. Erasing moves the others, so
    // their places are entered anew.
    std::erase_if(_known, [](const Known& known) { return known.content.use_count() == 1; });
    _ofContents.Clear();
    for (std::size_t i = 0; i < _known.size(); ++i)
        _ofContents[reinterpret_cast<std::uintptr_t>(_known[i].content.get())] = static_cast<std::uint32_t>(i);
    // With 1000 left the next search comes at 2256, which spreads its cost over many new contents.
    _mostKnown = 2 * _known.size() + Few;
}

LeafColours LeafGroups::GetColours(const Group& group, const QRTLeafBlock::Look* lent, LeafDrawer& drawer)
{
    LeafColours colours = {};
    // Neighbours with the same number are asked for once: the numbers 0, 0, 1, 0 ask for pieces 0,
    // 2 and 3, the last of which writes byte 0 again.
    for (std::size_t k = 0; k < group.colours.size(); ++k)
        if (k == 0 || group.colours[k] != group.colours[k - 1])
            colours.bytes[group.colours[k]] = drawer.GetColour(group.GetPieces()[k], lent);
    if (const QRTLeafPiece* const wall =
            group.colours.empty() && group.content ? group.content->walls.largest : nullptr)
        colours.bytes[0] = drawer.GetColour(*wall, lent); // pieces bring their own
    colours.material = drawer.GetOwner(lent);
    return colours;
}

/// What differs between looks that lend their lines the same.
static QRTLeafBlock::Look GetLentToLines(const QRTLeafBlock::Look& look)
{
    const QRTGraphicAttributeSet usual;
    QRTLeafBlock::Look lines{look.inheritance & QRTInheritance::Lines, look.attributes};
    if (!lines.inheritance)
        return {};
    // What isn't lent to lines gets its usual value, so that bags which lend different colours but
    // the same thickness compare equal and share a group.
    QRTGraphicAttributeSet& a = lines.attributes;
    a.SetColorRGBA(usual.GetColorWord());
    a.SetColor(usual.GetColor());
    a.SetPriority(usual.GetPriority());
    a.SetType(usual.GetType());
    a.SetPickMode(0);
    a.SetHighlightMode(0);
    a.SetShowFreeMode(0);
    a.SetTransparentMode(0);
    if (!(lines.inheritance & QRTInheritance::LineWidth))
        a.SetThickness(usual.GetThickness());
    if (!(lines.inheritance & QRTInheritance::LineType))
        a.SetLineType(usual.GetLineType());
    return lines;
}

std::uint32_t LeafGroups::Find(const Content& content, const QRTLeafBlock::Look* lent, const LeafDrawer& drawer)
{
    Group group{content, {}, lent ? *lent : QRTLeafBlock::Look(), {}};
    group.entry = ++_entries;
    // The place beyond Count lets the count reach Count + 1, which tells that the colours are too
    // many; after that none is stored.
    const QRTLeafPiece* coloured[LeafColours::Count + 1]; // one of each colour
    std::uint32_t count = 0;
    for (const QRTLeafPiece& piece : content->pieces) {
        std::uint32_t colour = 0;
        while (colour < count && (piece.stream != coloured[colour]->stream || piece.look != coloured[colour]->look))
            ++colour;
        if (colour == count && count <= LeafColours::Count)
            coloured[count++] = &piece;
        group.colours.push_back(colour);
    }
    if (const QRTLeafPiece* const wall = content->walls.largest;
        wall && count <= LeafColours::Count) { // its colour comes first
        // The wall's number and 0 change places: with the wall at 2, the numbers 0, 1, 2, 1 become
        // 2, 1, 0, 1. The wall has to lie in the content's own pieces for this difference of
        // pointers.
        const std::uint32_t ofSolid = group.colours[static_cast<std::size_t>(wall - content->pieces.data())];
        for (std::uint32_t& colour : group.colours)
            colour = colour == ofSolid ? 0 : colour == 0 ? ofSolid : colour;
    }
    // With few colours the leaves bring their own bytes, and only what is lent to lines divides
    // groups. With too many, the group keeps the whole lent look.
    if (count <= LeafColours::Count)
        group.lent = GetLentToLines(group.lent);
    else
        group.colours.clear();

    // A hash that an unlike group has taken leads on to the next one. Emptied groups are like no
    // other, so their old numbers in the table are merely passed.
    for (std::uint64_t hash = GetHash(group);; hash = Mix(hash, 1)) {
        std::uint32_t& number = _numbers[hash];
        if (number != NumberTable::Absent) {
            if (_groups[number].IsLike(group))
                return number;
            continue;
        }
        Extent extent;
        for (const QRTLeafPiece& piece : group.GetPieces()) {
            // There is one bit for each stream, so the numbers of streams have to stay below 64.
            if (!drawer.CanDraw(piece))
                group.impossible |= std::uint64_t{1} << piece.stream;
            // NotCut is the largest value, so one such piece outweighs the corners of the others.
            extent.corners = std::max(extent.corners, static_cast<std::uint32_t>(drawer.CountCorners(piece)));
            constexpr unsigned Solid = 1;
            const bool isLent = group.lent.inheritance & QRTInheritance::LineType;
            // Lines that are transparent or not solid make the group rare however many leaves
            // share it, see IsRare. A type that the bag lends goes before the piece's own.
            extent.isOfLines |=
                piece.opcode != QRTDrawFace3D && (piece.stream == QRTTransparent ||
                                                  (isLent ? group.lent.attributes : piece.look).GetLineType() != Solid);
        }
        group.isInwards = IsSolidInwards(group.GetPieces());
        // Rows are taken only now that no like group was found. They follow the order of the
        // pieces and belong to the group until LeaveLevels.
        if (group.GetLevels())
            for (const QRTLeafPiece& piece : group.GetPieces())
                group.levelRows.push_back(_levels.Enter(*group.GetLevels(), piece));
        // The group starts without leaves, and Enter counts the first one afterwards.
        if (_free.empty()) {
            number = static_cast<std::uint32_t>(_groups.size());
            _groups.push_back(std::move(group));
            _extents.push_back(extent);
        } else {
            number = _free.back();
            _free.pop_back();
            _groups[number] = std::move(group);
            _extents[number] = extent;
        }
        return number;
    }
}

std::uint64_t LeafGroups::GetHash(const Group& group)
{
    // This uses only what a group keeps, so that Leave can work it out again. Equal hashes of
    // unlike groups just cost another step, as IsLike decides.
    std::uint64_t hash = Mix(group.lent.inheritance, group.lent.attributes.GetLookWord()) + group.colours.size();
    hash = Mix(hash, group.lent.attributes.GetColorWord());
    if (const QRTLeafLevels* const levels = group.GetLevels())
        hash = Mix(hash, std::bit_cast<std::uint32_t>(levels->sags.back()));
    for (const QRTLeafPiece& piece : group.GetPieces())
        hash = Mix(Mix(hash, reinterpret_cast<std::uintptr_t>(piece.primitive) + piece.isWire + piece.stream),
                   std::uint64_t{piece.look.GetLookWord()} << 32 | piece.look.GetColorWord());
    return hash;
}

void LeafGroups::Leave(std::span<const std::uint32_t> groups)
{
    for (const std::uint32_t group : groups)
        if (--_extents[group].leaves == 0) {
            // The emptied group no longer lists its rows, so they go back first. Its cut pieces go
            // too, or the next group with this number would show them.
            LeaveLevels(_groups[group]);
            _groups[group] = {};
            _free.push_back(group);
            DropCut(group);
            ++_oldNumbers;
        }
    // Numbers of freed groups stay in the table for a while: with 10 groups, the sixth one that is
    // freed has the table filled anew.
    if (_oldNumbers <= _groups.size() / 2)
        return;
    _numbers.Clear();
    // Without the contents that _known holds, their addresses mean nothing, so both are cleared
    // together.
    _ofContents.Clear();
    _known.clear();
    _oldNumbers = 0;
    for (std::uint32_t group = 0; group < _groups.size(); ++group) {
        std::uint64_t hash = GetHash(_groups[group]);
        // These are the steps of Find; with others, like leaves would miss their group.
        while (_extents[group].leaves > 0 && _numbers.Find(hash) != NumberTable::Absent)
            hash = Mix(hash, 1);
        if (_extents[group].leaves > 0)
            _numbers[hash] = group;
    }
}

// ---- cut pieces

std::uint32_t LeafGroups::Forget(std::uint32_t kept)
{
    // The user is taken out of the table, so the same key answers None until something is cut with
    // it again. Keys beyond the table have had no user.
    const std::uint32_t group = kept == 0 ? All : kept < _users.size() ? std::exchange(_users[kept], None) : None;
    // The table doesn't tell which groups share a key, so where there are several, everything that
    // was cut goes.
    if (group == All) {
        _cut.clear();
        _users.clear();
    } else if (group != None) {
        DropCut(group);
    }
    return group;
}

void LeafGroups::DropCut(std::uint32_t group)
{
    for (CutStream& cut : _cut)
        cut.Drop(group);
}

/// Once half of the pieces are of no use, the others move together.
void LeafGroups::CutStream::Drop(std::uint32_t group)
{
    if (group >= _runs.size() || _runs[group].first == None)
        return;
    _dropped += std::exchange(_runs[group], {}).count;
    // Of 100 pieces, 30 dropped ones stay where they are; with 25 more, the other 45 move
    // together. That ends the spans handed out before.
    if (2 * _dropped <= _pieces.size())
        return;
    std::vector<Piece> kept;
    kept.reserve(_pieces.size() - _dropped);
    for (Run& run : _runs) {
        if (run.first == None)
            continue;
        const auto first = _pieces.begin() + run.first;
        // Before the insertion, the size is where the run will start; its old start is already in
        // the iterator.
        run.first = static_cast<std::uint32_t>(kept.size());
        kept.insert(kept.end(), first, first + run.count);
    }
    _pieces = std::move(kept);
    _dropped = 0;
}

LeafGroups::CutStream& LeafGroups::GetCut(std::uint32_t stream)
{
    auto cut = std::ranges::find(_cut, stream, &CutStream::_stream);
    if (cut == _cut.end()) {
        _cut.emplace_back();
        cut = _cut.end() - 1;
        cut->_stream = stream;
    }
    // Cut writes to the run of its group, so this has to come after the groups have entered.
    // Adding a stream may move the others, which ends references given before.
    cut->_runs.resize(_groups.size());
    return *cut;
}

bool LeafGroups::Cut(CutStream& cut, std::uint32_t number, LeafDrawer& drawer)
{
    const Group& group = _groups[number];
    const Stage::OneByOne oneByOne(_painter.GetStage());
    // The run is written last, so when room is short the list is just cut back to here. The group
    // must not have a run yet, or its old pieces would stay without being counted as dropped.
    const std::size_t before = cut._pieces.size();
    for (std::size_t i = 0; i < group.GetPieces().size(); ++i) {
        const QRTLeafPiece& piece = group.GetPieces()[i];
        if (piece.stream != cut._stream)
            continue;
        const Shape shape = _painter.GetStage().GetShape(drawer.GetShape(piece));
        // A group whose shapes are all empty still gets a run, of length 0, and so counts as cut.
        if (shape.count == 0)
            continue;
        if (!shape.pointPage || !shape.cornerPage || !_painter.GetCalls().CanCut(shape)) {
            cut._pieces.resize(before);
            return false;
        }
        for (const std::uint32_t kept : shape.kept) {
            if (kept == 0)
                continue;
            // The table at least doubles: 16 places and key 17 give 32, while 8 places and key 20
            // give 21.
            if (kept >= _users.size())
                _users.resize(std::max<std::size_t>(kept + 1, 2 * _users.size()), None);
            // Group 5 stays the only user however often it comes; once group 7 shows the same, the
            // entry becomes All and remains so.
            _users[kept] = _users[kept] == None || _users[kept] == number ? number : All;
        }
        const std::size_t first = cut._pieces.size();
        // Row 0 fits every level of detail. A colour is given here only where the group has no
        // numbers for the leaves' own.
        Piece::Cut(shape,
                   {group.levelRows.empty() ? 0 : group.levelRows[i], 0,
                    group.colours.empty() ? drawer.GetColour(piece, group.GetLent()) : 0},
                   group.GetColourPlace(i), cut._pieces);
        const std::uint32_t kind = FindKind(piece, group.lent, shape);
        for (std::size_t k = first; k < cut._pieces.size(); ++k)
            cut._pieces[k].kind = kind;
    }
    cut._runs[number] = {static_cast<std::uint32_t>(before), static_cast<std::uint32_t>(cut._pieces.size() - before)};
    return true;
}

bool LeafGroups::IsEdge(const QRTLeafPiece& piece, const Shape& shape)
{
    return piece.opcode == QRTDrawEdge3D || shape.hasStarts;
}

/// Surfaces of simple leaves differ in their colours, in whether they belong to a solid, and in the lines that cuts leave on
/// them; lines in their thickness and type. Views of wires fill those that are highlighted.
std::uint32_t LeafGroups::FindKind(const QRTLeafPiece& piece, const QRTLeafBlock::Look& lent, const Shape& shape)
{
    const auto& thickness = lent.inheritance & QRTInheritance::LineWidth ? lent.attributes : piece.look;
    const auto& type = lent.inheritance & QRTInheritance::LineType ? lent.attributes : piece.look;
    // Thickness 3 and type 2 give 3 * 65536 + 2, so the type has to fit into 16 bits.
    const std::uint32_t lineLook = thickness.GetThickness() << 16 | type.GetLineType();
    const bool areEdges = IsEdge(piece, shape);
    const auto fits = [&](const Kind& kind) {
        return kind.pieces.mode == shape.mode && kind.pieces.pointPage == shape.pointPage &&
               kind.pieces.cornerPage == shape.cornerPage && kind.hasCoordinates == shape.hasCoordinates &&
               kind.like.isWire == piece.isWire && kind.lineLook == lineLook &&
               (shape.mode == GL_LINES ? kind.areEdges == areEdges && kind.areOutlines == shape.isOutline
                                       : kind.like.look.GetType() == piece.look.GetType() &&
                                             (kind.like.stream > QRTTransparent) == (piece.stream > QRTTransparent));
    };
    const auto known = std::ranges::find_if(_kinds.rbegin(), _kinds.rend(), fits); // the newest pages are the likeliest
    // The search ran backwards: of 5 kinds, the newest gives 5 - 0 - 1 = 4 and the oldest 5 - 4 -
    // 1 = 0.
    if (known != _kinds.rend())
        return static_cast<std::uint32_t>(_kinds.rend() - known - 1);
    Pieces pieces;
    pieces.mode = shape.mode;
    pieces.pointPage = shape.pointPage;
    pieces.cornerPage = shape.cornerPage;
    // Cut pieces hold these numbers, so kinds are only appended until Clear.
    _kinds.push_back({pieces, shape.hasCoordinates, areEdges, shape.isOutline, lineLook, piece, lent});
    return static_cast<std::uint32_t>(_kinds.size() - 1);
}

} // namespace QRTInternal
