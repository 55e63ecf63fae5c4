/*
 * Mirrors blocks of leaves on the card and keeps that copy in step with their versions. Take is
 * the way in: it finds a block by number, adds or updates it, and notes when it was asked for.
 * _blocks and _looks run in parallel, both indexed by a block's place, and _places leads from
 * number to place. The places hold until ForgetOld closes gaps, so whoever stores them must
 * translate them by its answer. Matrices and colours pass through _sent, which each sending
 * refills.
 */
#include "opengl/leaves/LeafBlocks.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

namespace QRTInternal {

/// Where the card draws a leaf.
static Affine GetPlace(const QRTLeafBlock& block, std::uint32_t leaf)
{
    return block.IsAbsent(leaf) ? LeafBlocks::Nowhere : Affine::FromRows(block.matrices[leaf].GetMatrix());
}

std::uint32_t LeafBlocks::Take(const QRTLeafRun& leaves, std::uint32_t stream, std::uint32_t likely, LeafDrawer& drawer)
{
    // The guess is checked by number, since places shift when blocks are forgotten. A wrong guess
    // costs just a lookup.
    std::uint32_t place =
        likely < _blocks.size() && _blocks[likely].number == leaves.number ? likely : Find(leaves.number);
    if (place == None)
        place = Add(*leaves.block, drawer);
    else if (_blocks[place].version != leaves.version && !Update(place, *leaves.block, drawer))
        return None;
    if (place == None)
        return None;
    Block& known = _blocks[place];
    // Noted even if the stream is refused below, so the block counts as wanted and isn't forgotten
    // as resting.
    known.lastPass = _clock.pass;
    // One bit for each stream: with possible = 0b101, stream 1 gives 0b10 & 1 = 0 and is refused,
    // while stream 2 gives 1.
    if (!(known.possible >> stream & 1))
        return None;
    // From here on Update refuses another version until the round changes, as this one is about to
    // be drawn.
    known.lastRound = _clock.round;
    return place;
}

std::uint32_t LeafBlocks::Add(const QRTLeafBlock& block, LeafDrawer& drawer)
{
    const std::uint32_t first = _store.Add(block.GetCount());
    // The flag makes NeedRoom true, and lets the next FindOldest keep nothing that rests.
    if (first == LeafStore::None) {
        _isFull = true;
        return None;
    }
    // Takes the start on the card rather than a place, because the block isn't in _blocks yet.
    SendPlaces(first, block, 0, block.GetCount());
    _counts.all += block.GetCount();
    const auto place = static_cast<std::uint32_t>(_blocks.size());
    _places[block.number] = place;
    std::vector<std::uint32_t> groups = _groups.Find(block, drawer);
    std::uint64_t impossible = 0;
    // A stream that one group rules out is ruled out for the whole block: 0b001 and 0b100 together
    // leave all bits but 0b101.
    for (const std::uint32_t group : groups)
        impossible |= _groups[group].impossible;
    _blocks.push_back({.number = block.number,
                       .possible = ~impossible,
                       .version = block.version,
                       .first = first,
                       .count = block.GetCount(),
                       .lastPass = _clock.pass});
    // Must stand before SendColours, which looks up each leaf's group here.
    _looks.emplace_back().groups = std::move(groups);
    SendColours(place, block, 0, block.GetCount(), drawer);
    PlaceLevels(place, block, 0, block.GetCount());
    return place;
}

void LeafBlocks::SendPlaces(std::uint32_t first, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end)
{
    _sent.places.clear();
    for (std::uint32_t i = leaf; i < end; ++i)
        _sent.places.push_back(GetPlace(block, i));
    _store.SetMatrices(first + leaf, _sent.places);
}

void LeafBlocks::TellCut(const QRTLeafRun& leaves, std::span<const std::uint32_t> cut)
{
    if (cut.empty() && !_cutBlocks.contains(leaves.number)) // most aren't, and lie far apart in memory
        return;
    const std::uint32_t place = Find(leaves.number);
    if (place == None)
        return;
    // One flag for each leaf: a cut of 1 and 3 in a block of four becomes 0, 1, 0, 1. An empty cut
    // gives zeros, which wipe the former flags on the card.
    std::vector<std::uint32_t> areCut(_blocks[place].count);
    for (const std::uint32_t leaf : cut)
        areCut[leaf] = 1;
    if (areCut != _looks[place].areCut)
        _store.SetCutLeaves(_blocks[place].first, areCut);
    if (cut.empty()) {
        // Zeros were sent if needed; from now on an empty vector stands for no cut, and the early
        // return above applies again.
        areCut.clear();
        _cutBlocks.erase(leaves.number);
    } else {
        _cutBlocks.insert(leaves.number);
    }
    _looks[place].areCut = std::move(areCut);
}

/// Of all streams at once, and the materials.
void LeafBlocks::SendColours(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end,
                             LeafDrawer& drawer)
{
    Looks& looks = _looks[place];
    if (!block.materials.empty())
        looks.materials.resize(block.GetCount());
    _sent.colours.clear();
    for (std::uint32_t i = leaf; i < end; ++i) {
        const QRTLeafBlock::Look* const lent = block.GetLook(i);
        const std::uint32_t group = looks.groups[i];
        LeafColours& colours = _sent.colours.emplace_back(lent ? LeafGroups::GetColours(_groups[group], lent, drawer)
                                                               : _groups.GetUsualColours(group, drawer));
        if (looks.materials.empty())
            continue;
        // The new material is entered before the former is left, so one that stays the same isn't
        // given up in between. After the first resize the former is 0.
        const std::uint32_t former = std::exchange(looks.materials[i], _materials.Enter(block.GetMaterial(i)));
        // Added by or, so that bits already set in this field survive.
        colours.material |= looks.materials[i];
        _materials.Leave(former);
    }
    _store.SetColours(_blocks[place].first + leaf, _sent.colours);
    // Reads _sent.colours, so it has to come before anything refills them.
    NoteHighlighted(looks, leaf, end, drawer);
}

/// Among those whose colours are sent now.
void LeafBlocks::NoteHighlighted(Looks& looks, std::uint32_t leaf, std::uint32_t end, const LeafDrawer& drawer)
{
    const std::uint32_t highlight = drawer.GetHighlight();
    const auto hasIt = [=](std::uint32_t colour) { return View::IsSame(colour, highlight); };
    std::vector<std::uint32_t>& known = looks.highlighted;
    // The block's whole count is taken off here and added again at the end, whatever changes in
    // between.
    _counts.highlighted -= known.size();
    // Cutting out the range and inserting at the gap keeps the order ascending: from {2, 5, 9}
    // with leaves 4 to 6 sent, 5 goes, and if 4 and 6 match the result is {2, 4, 6, 9}.
    auto place = known.erase(std::ranges::lower_bound(known, leaf), std::ranges::lower_bound(known, end));
    for (const LeafColours& colours : _sent.colours) {
        if (colours.material >= LeafColours::KeptByAll || std::ranges::any_of(colours.bytes, hasIt))
            place = known.insert(place, leaf) + 1;
        ++leaf;
    }
    _counts.highlighted += known.size();
}

/// Leaves with more colours than the card keeps of each are grouped by them.
void LeafBlocks::ChangeGroup(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, LeafDrawer& drawer)
{
    std::uint32_t& group = _looks[place].groups[leaf];
    if (!_groups[group].colours.empty() || _groups[group].GetPieces().empty())
        return;
    // The reference points into _looks, not into _groups, so it holds while Enter works on the
    // groups.
    const std::uint32_t former = std::exchange(group, _groups.Enter(block, leaf, drawer));
    _groups.Leave({&former, 1});
    _changes.regroupings += group != former;
}

/// Lists hold on while leaves move a little. What one of them moved is less than what all moved most, summed up.
void LeafBlocks::PlaceLevels(std::uint32_t place, const QRTLeafBlock& block, std::uint32_t leaf, std::uint32_t end)
{
    if (!block.kinds->hasLevels)
        return;
    Looks& looks = _looks[place];
    // The first time, former places are all zero and distances from them mean nothing, hence the
    // return before drift is summed.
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
        // The farthest move of a single leaf in this call: one by (3, 4, 0) and one by (1, 0, 0)
        // give 5, not 6.
        moved = std::max(moved, std::hypot(now[0] - known[0], now[1] - known[1], now[2] - known[2]));
        isResized |= now[3] != known[3];
        known = now;
    }
    if (isNew)
        return;
    looks.drift += moved;
    looks.resizes += isResized;
    // A change of size counts as 1 more, so the total changes even if nothing moved.
    _changes.drift += moved + isResized;
}

/// Calls use(first, end). Neighbours go to the card together, and so do a few others between them.
template <class Use>
static void ForEachRun(const std::vector<std::uint32_t>& leaves, Use use)
{
    constexpr std::uint32_t MostBetween = 4;
    // The inner loop does the advancing. {3, 4, 9, 20} gives use(3, 10), as 9 is within 4 of the
    // end 5, then use(20, 21). A leaf below the run's first starts a new run, so unsorted input
    // works, and duplicates do no harm.
    for (auto leaf = leaves.begin(); leaf != leaves.end();) {
        const std::uint32_t first = *leaf;
        std::uint32_t end = first + 1;
        while (++leaf != leaves.end() && first <= *leaf && *leaf <= end + MostBetween)
            end = std::max(end, *leaf + 1);
        use(first, end);
    }
}

bool LeafBlocks::Update(std::uint32_t place, const QRTLeafBlock& block, LeafDrawer& drawer)
{
    Block& known = _blocks[place];
    // The card holds one version of a block, and this round already uses it.
    if (known.lastRound == _clock.round)
        return false;
    // The lists of moved and recoloured leaves serve for a single step of version. After any other
    // jump everything is sent, with groups settled before the colours that depend on them.
    if (known.version + 1 != block.version) {
        SendPlaces(known.first, block, 0, block.GetCount());
        PlaceLevels(place, block, 0, block.GetCount());
        for (std::uint32_t leaf = 0; leaf < block.GetCount(); ++leaf)
            ChangeGroup(place, block, leaf, drawer);
        SendColours(place, block, 0, block.GetCount(), drawer);
    } else {
        if (!block.moved.empty()) {
            ForEachRun(block.moved,
                       [&](std::uint32_t leaf, std::uint32_t end) { SendPlaces(known.first, block, leaf, end); });
            // One call over the whole span, {2, 9, 5} becoming 2 to 10, so drift grows by the
            // largest move once and not by one for each run. Leaves between that stayed add 0.
            const auto [first, last] = std::ranges::minmax_element(block.moved);
            PlaceLevels(place, block, *first, *last + 1);
        }
        for (const std::uint32_t leaf : block.recoloured)
            ChangeGroup(place, block, leaf, drawer);
        ForEachRun(block.recoloured,
                   [&](std::uint32_t leaf, std::uint32_t end) { SendColours(place, block, leaf, end, drawer); });
    }
    known.version = block.version;
    _changes.NoteUpdate(block.number, block.version);
    return true;
}

// ---- what nobody needs

void LeafBlocks::Clear()
{
    for (std::size_t place = 0; place < _blocks.size(); ++place)
        Leave(place);
    _blocks.clear();
    _looks.clear();
    _places.Clear();
    _groups.Clear();
}

// Gives back what the block holds elsewhere, but leaves its entries in _blocks, _looks and _places
// to the caller.
void LeafBlocks::Leave(std::size_t place)
{
    const Block& block = _blocks[place];
    if (_cutBlocks.erase(block.number) > 0) // others take its room
        _store.SetCutLeaves(block.first, std::vector<std::uint32_t>(block.count));
    _store.Remove(block.first, block.count);
    _counts.all -= block.count;
    _counts.ended -= block.hasEnded ? block.count : 0;
    _counts.highlighted -= _looks[place].highlighted.size();
    _groups.Leave(_looks[place].groups);
    for (const std::uint32_t material : _looks[place].materials)
        _materials.Leave(material);
}

void LeafBlocks::NoteEnded()
{
    std::vector<std::uint64_t> ended;
    // The answer is kept as the starting point of the next call. Blocks are just flagged here;
    // ForgetOld removes them.
    _lastEnded = QRTLeafBlock::GetEnded(_lastEnded, ended);
    for (const std::uint64_t number : ended)
        if (const std::uint32_t place = _places.Find(number); place != None) {
            _blocks[place].hasEnded = true;
            _counts.ended += _blocks[place].count;
        }
}

void LeafBlocks::MarkUsed(std::span<const LeafList> lists)
{
    // Must run before ForgetOld, which judges by lastPass and changes the places that steps refer
    // to. The larger pass wins, as another list may have used the block later.
    for (const LeafList& list : lists)
        for (const LeafList::Step& step : list.steps)
            _blocks[step.block].lastPass = std::max(_blocks[step.block].lastPass, list.lastPass);
}

/// The pass from which on blocks are kept. Whoever hasn't asked for them lately may come back: another window, or the view
/// of all parts. They stay as long as they don't take much.
std::uint32_t LeafBlocks::FindOldest() const
{
    constexpr std::uint32_t Lately = 32;
    constexpr std::size_t MostResting = 1 << 20; // leaves, of 64 bytes each
    const std::size_t most = _isFull ? 0 : MostResting;
    if (_counts.all <= most)
        return 0;
    std::vector<std::pair<std::uint32_t, std::uint32_t>> resting; // since which pass, and how many leaves
    for (const Block& block : _blocks)
        if (_clock.pass - block.lastPass > Lately)
            resting.emplace_back(block.lastPass, block.count);
    std::ranges::sort(resting, std::greater());
    std::size_t sum = 0;
    // Goes from the latest used to the oldest. With 600000 leaves of pass 90 and 500000 of pass
    // 80, the sum passes 1048576 at the second, so 81 is returned and all blocks of pass 80 or
    // earlier go. 0 lets all stay.
    for (const auto& [pass, count] : resting)
        if ((sum += count) > most)
            return pass + 1;
    return 0;
}

std::vector<std::uint32_t> LeafBlocks::ForgetOld(std::uint32_t patience)
{
    // Has to be asked before _isFull is reset, since it depends on that.
    const std::uint32_t oldest = FindOldest();
    _isFull = false;
    const auto isOld = [&](const Block& block) {
        return block.lastPass < oldest || (block.hasEnded && _clock.pass - block.lastPass > patience);
    };
    if (std::ranges::none_of(_blocks, isOld))
        return {};
    std::uint32_t kept = 0;
    // Of four blocks whose second goes, the answer is {0, None, 1, 2}.
    std::vector<std::uint32_t> places(_blocks.size(), None);
    _places.Clear();
    for (std::uint32_t i = 0; i < _blocks.size(); ++i) {
        if (isOld(_blocks[i])) {
            Leave(i);
            continue;
        }
        places[i] = kept;
        _places[_blocks[i].number] = kept;
        // kept never exceeds i, so this overwrites no block that is still to be looked at. The
        // swap moves what is left over towards the end, where resize drops it.
        _blocks[kept] = _blocks[i];
        std::swap(_looks[kept++], _looks[i]);
    }
    _blocks.resize(kept);
    _looks.resize(kept);
    return places;
}

} // namespace QRTInternal
