/*
 * Spreads the steps of a list over layers that are kept from one view to the next, so that only
 * what changed is filled anew. Arrange has NoteRows index the rows of all layers by their first
 * block and FindRows match them against the steps; what matches nothing is collected in _new and
 * _newParts. Layers that are worn or small are dissolved into these, and AddLayer fills new ones
 * from them, in retired layers where it can. HoldLevels tells whether the levels of detail in a
 * layer still fit the view.
 */
#include "opengl/leaves/LeafArranger.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

static constexpr std::uint32_t None = ~0u;

void LeafArranger::Retire(LeafLayer&& layer)
{
    // This must look at lastRound before it is cleared below.
    if (layer.lastRound >= _clock.firstRound)
        layer.Fence();
    layer.lastRound = 0;
    layer.Empty();
    constexpr std::size_t Most = 4;
    // The front has been retired longest and makes room.
    if (_retired.size() == Most)
        _retired.erase(_retired.begin());
    _retired.push_back(std::move(layer));
}

// ---- what stands in a layer already

void LeafArranger::NoteRows(LeafList& list)
{
    // For each block a chain of the rows that begin with it: _firstRows holds the head, an index
    // into _rows, and `next` leads on. None ends it.
    _firstRows.assign(_blocks.GetSize(), None);
    _rows.clear();
    // Backwards, as each row is put at the head of its chain: so the chains run from the first
    // layer and row to the last.
    for (std::size_t i = list.layers.size(); i-- > 0;) {
        LeafLayer& layer = list.layers[i];
        layer.seenLeaves = 0;
        for (std::size_t k = layer.rows.size(); k-- > 0;) {
            LeafLayer::Row& row = layer.rows[k];
            // Each row counts as gone until FindRows sees it again. Its former frame is kept in
            // _rows for comparison there.
            const std::uint32_t frame = std::exchange(row.frame, LeafLayer::Gone);
            // Old rows enter no chain, so they stay gone. Those that had a frame until now make
            // the layer's frames out of date.
            if (row.isOld) {
                if (frame != LeafLayer::Gone)
                    layer.sentFrames = 0;
                continue;
            }
            std::uint32_t& first = _firstRows[layer.steps[row.firstStep].block];
            _rows.push_back({static_cast<std::uint32_t>(i), static_cast<std::uint32_t>(k), first, frame});
            first = static_cast<std::uint32_t>(_rows.size() - 1);
        }
    }
}

// Whether the steps from `place` on are those of the row, one by one and all in a single frame.
// Which frame that is doesn't matter here.
bool LeafArranger::IsSeenAt(std::size_t place, const LeafList& list, const LeafLayer& layer,
                            const LeafLayer::Row& row) const
{
    if (place + row.endStep - row.firstStep > list.steps.size())
        return false;
    const std::uint32_t frame = list.steps[place].frame;
    for (std::size_t i = row.firstStep; i < row.endStep; ++i, ++place) {
        const SeenLeaves::Step &known = layer.steps[i], &seen = list.steps[place];
        if (known.number != seen.number || known.count != seen.count || known.isRun != seen.isRun ||
            seen.frame != frame)
            return false;
        // Runs are the same if they begin at the same leaf. For chosen leaves `first` is an offset
        // into two different arrays, so the leaves themselves are compared.
        if (known.isRun ? known.first != seen.first
                        : !std::equal(&layer.chosen[known.first], &layer.chosen[known.first] + known.count,
                                      &list.chosen[seen.first]))
            return false;
    }
    return true;
}

// Goes through the steps once. Where a known row fits, all its steps are passed over together;
// otherwise the one step is noted as new. NoteRows must have built the chains just before.
void LeafArranger::FindRows(LeafList& list, const View& view)
{
    _new.clear();
    _newParts.clear();
    _newLeaves = _newPartLeaves = 0;
    for (std::size_t place = 0; place < list.steps.size();) {
        const SeenLeaves::Step& step = list.steps[place];
        const Frame& frame = list.frames[step.frame];
        // This points at the link and not at the row, so that a row can be taken out of its chain
        // wherever it stands.
        std::uint32_t* next = &_firstRows[step.block];
        const auto isSeen = [&](const Known& known) {
            const LeafLayer& layer = list.layers[known.layer];
            return IsSeenAt(place, list, layer, layer.rows[known.row]) && HoldsLevels(layer, known.row, frame, view);
        };
        while (*next != None && !isSeen(_rows[*next]))
            next = &_rows[*next].next;
        if (*next == None) {
            // Of a block with 100 leaves, a run of 60 is a part, and so are chosen leaves however
            // many they are.
            const bool isPart = !step.isRun || step.count < _blocks[step.block].count;
            (isPart ? _newParts : _new).push_back(static_cast<std::uint32_t>(place++));
            (isPart ? _newPartLeaves : _newLeaves) += step.count;
            continue;
        }
        const Known& known = _rows[*next];
        LeafLayer& layer = list.layers[known.layer];
        LeafLayer::Row& row = layer.rows[known.row];
        // The row may stand in another frame and at another place than before; TakeUp relies on
        // this place.
        row.frame = step.frame;
        row.place = static_cast<std::uint32_t>(place);
        layer.seenLeaves += row.leaves;
        place += row.endStep - row.firstStep;
        *next = known.next;
    }
    // Checked after all rows are matched: one that is gone or has changed its frame makes the
    // layer's frames out of date.
    for (const Known& known : _rows)
        if (LeafLayer& layer = list.layers[known.layer]; layer.rows[known.row].frame != known.frame)
            layer.sentFrames = 0;
}

// ---- layers

void LeafArranger::Arrange(LeafList& list, const View& view)
{
    NoteRows(list);
    FindRows(list, view);
    list.isArranged = true;
    constexpr std::size_t Few = 4096, Many = 1 << 17, OneIn = 4;
    const bool isFirst = list.layers.empty();
    std::size_t all = _newLeaves + _newPartLeaves;
    for (const LeafLayer& layer : list.layers)
        all += layer.seenLeaves;
    const std::size_t larger = all <= Many ? 16 : 4; // a layer more costs as much as sorting thousands of leaves
    // Up to 131072 leaves, parts aren't kept apart from whole blocks.
    if (all <= Many) {
        _new.insert(_new.end(), _newParts.begin(), _newParts.end());
        _newLeaves += std::exchange(_newPartLeaves, 0);
        _newParts.clear();
    }
    // Dissolves layers into the new steps. `leaves` grows with each one, so a layer further to the
    // front may count as small because of those taken before it. Going backwards keeps the
    // remaining indices right when one is erased.
    const auto takeUp = [&](bool isOfParts, Numbers& numbers, std::size_t& leaves) {
        for (std::size_t i = list.layers.size(); i-- > 0;) {
            LeafLayer& layer = list.layers[i];
            const std::size_t gone = layer.leaves - layer.seenLeaves;
            // Of 100000 leaves more than 25000 must be gone, but in a layer of up to 4096 a single
            // one is enough. A layer of which nothing is seen is worn too, and so disappears.
            const bool isWorn = gone > layer.leaves / OneIn || (gone > 0 && layer.leaves <= Few);
            // With 10000 new leaves in a list of over 131072, layers of up to 40000 seen leaves
            // are sorted in with them; in a smaller list, up to 160000. Without new leaves no
            // layer is small.
            const bool isSmall = leaves > 0 && layer.seenLeaves <= std::max(Few, larger * leaves);
            if (layer.isOfParts != isOfParts || !(isWorn || isSmall))
                continue;
            leaves += layer.seenLeaves;
            TakeUp(layer, numbers);
            list.layers.erase(list.layers.begin() + static_cast<std::ptrdiff_t>(i));
        }
    };
    takeUp(true, _newParts, _newPartLeaves);
    takeUp(false, _new, _newLeaves);
    // Parts get a layer of their own only beside others and from 4097 leaves on.
    if (isFirst || _newPartLeaves <= Few || list.layers.empty()) {
        _new.insert(_new.end(), _newParts.begin(), _newParts.end());
        _newParts.clear();
    }
    AddLayer(list, _new, false, view);
    AddLayer(list, _newParts, true, view);
}

/// What is seen of it.
void LeafArranger::TakeUp(LeafLayer& layer, Numbers& numbers)
{
    // The steps of a seen row follow each other in the list from row.place on, so their numbers
    // can be counted up. The layer is moved away at the end, and the caller must erase what is
    // left of it.
    for (const LeafLayer::Row& row : layer.rows)
        for (std::uint32_t i = 0; row.frame != LeafLayer::Gone && i < row.endStep - row.firstStep; ++i)
            numbers.push_back(row.place + i);
    Retire(std::move(layer));
}

void LeafArranger::AddLayer(LeafList& list, Numbers& numbers, bool isOfParts, const View& view)
{
    if (numbers.empty())
        return;
    // Dissolved layers add their numbers out of order, while Fill joins steps into a row only if
    // their numbers follow each other.
    std::ranges::sort(numbers);
    const auto isRead = [this](const LeafLayer& layer) { return layer.IsRead(_clock); };
    const auto retired = std::ranges::find_if(_retired.rbegin(), _retired.rend(), isRead); // the latest one
    LeafLayer layer;
    if (retired != _retired.rend()) {
        layer = std::move(*retired);
        // The base of a reverse iterator is one element further on; a step more leads to the
        // element itself.
        _retired.erase(std::next(retired).base());
    }
    Fill(layer, list, numbers, view);
    layer.isOfParts = isOfParts;
    list.layers.push_back(std::move(layer));
}

// One layer with all steps in the order of the list, beside the arranged ones. Fill appends, so
// the layer is emptied first.
void LeafArranger::PutInOrder(LeafList& list, const View& view)
{
    Numbers all(list.steps.size());
    for (std::size_t i = 0; i < all.size(); ++i)
        all[i] = static_cast<std::uint32_t>(i);
    list.inOrder.Empty();
    Fill(list.inOrder, list, all, view);
    list.isInOrder = true;
}

void LeafArranger::Fill(LeafLayer& layer, const LeafList& list, const Numbers& numbers, const View& view) const
{
    constexpr std::uint32_t RowSize = 256; // leaves
    bool hasLevels = false;
    for (const std::uint32_t number : numbers) {
        const SeenLeaves::Step& step = list.steps[number];
        const auto end = static_cast<std::uint32_t>(layer.steps.size());
        // A row goes on while the frame is the same, the numbers follow each other and it keeps to
        // 256 leaves. With place 10, first step 3 and end 5, the next number must be 12. A step of
        // 300 leaves still gets a row, but alone.
        if (layer.rows.empty() || layer.rows.back().frame != step.frame ||
            layer.rows.back().place + end - layer.rows.back().firstStep != number ||
            layer.rows.back().leaves + step.count > RowSize)
            layer.rows.push_back({.firstStep = end, .endStep = end, .leaves = 0, .place = number, .frame = step.frame});
        LeafLayer::Row& row = layer.rows.back();
        row.leaves += step.count;
        ++row.endStep;
        // These sums are what HoldsLevels later compares with the current ones.
        row.drift += _blocks.GetLooks(step.block).drift;
        row.resizes += _blocks.GetLooks(step.block).resizes;
        hasLevels |= !_blocks.GetLooks(step.block).places.empty();
        layer.leaves += step.count;
        layer.steps.push_back(step);
        if (step.isRun)
            continue;
        // The copied step still has its offset into the list's array; from here on it means the
        // layer's own.
        layer.steps.back().first = static_cast<std::uint32_t>(layer.chosen.size());
        const auto first = list.chosen.begin() + step.first;
        layer.chosen.insert(layer.chosen.end(), first, first + step.count);
    }
    layer.seenLeaves = layer.leaves;
    if (!hasLevels)
        return;
    // Either each row has an entry or, where no block has levels, there are none at all: both
    // checks below take an empty vector as nothing to do.
    layer.levelFrames.resize(layer.rows.size());
    for (std::size_t i = 0; i < layer.rows.size(); ++i) {
        const LeafLayer::Row& row = layer.rows[i];
        for (std::uint32_t step = row.firstStep; step < row.endStep; ++step)
            if (const LeafBlocks::Looks& looks = _blocks.GetLooks(layer.steps[step].block); !looks.places.empty())
                layer.levelFrames[i].Add(looks.around);
        layer.levelFrames[i].Look(list.frames[row.frame], view);
    }
}

// ---- levels of detail

bool LeafArranger::HoldsLevels(const LeafLayer& layer, std::size_t number, const Frame& frame, const View& view) const
{
    if (layer.levelFrames.empty())
        return true;
    const LeafLayer::Row& row = layer.rows[number];
    // Starting from the negative sum leaves what has been added since Fill: noted 2.5 and now 3
    // give 0.5.
    double drift = -row.drift;
    std::uint32_t resizes = 0;
    for (std::uint32_t step = row.firstStep; step < row.endStep; ++step) {
        const LeafBlocks::Looks& looks = _blocks.GetLooks(layer.steps[step].block);
        drift += looks.drift;
        resizes += looks.resizes;
    }
    return resizes == row.resizes && layer.levelFrames[number].HoldsFor(frame, view, static_cast<float>(drift));
}

// The three held values note for what the rows were last found right, and spare the walk while
// none of them differs. They are set only after all rows have passed, so a failed check is made
// again next time.
bool LeafArranger::HoldLevels(LeafLayer& layer, const LeafList& list, const View& view) const
{
    if (layer.levelFrames.empty() || (layer.heldFrames == list.frameChanges && layer.heldRule == view.GetLevelRule() &&
                                      layer.heldDrift == _blocks.GetChanges().drift))
        return true;
    for (std::size_t i = 0; i < layer.rows.size(); ++i)
        if (const std::uint32_t frame = layer.rows[i].frame;
            frame != LeafLayer::Gone && !HoldsLevels(layer, i, list.frames[frame], view))
            return false;
    layer.heldFrames = list.frameChanges;
    layer.heldRule = view.GetLevelRule();
    layer.heldDrift = _blocks.GetChanges().drift;
    return true;
}

} // namespace QRTInternal
