/*
 * Records blocks of leaves and whole bags as single entries in the streams of a display list, and
 * expands those entries into state and drawing entries when a stream is asked for in full.
 * WriteOut walks what was recorded, descends into bags and passes leaves on through WriteLeaves,
 * WriteChild and WritePieces. They share one Written, which tracks the look, material, view and
 * inherited kinds in force. Look and material entries are dropped where Written knows that they
 * already hold, so code that changes such state without Follow must mark it unknown itself.
 */
#include "clipping/CutOrder.h"
#include "renders/QRTDisplayList.h"
#include "reps2d/QRTSheetPage.h"
#include "reps3d/DrawnLines.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <bit>
#include <iterator>

using namespace QRTInternal;

// Leaves by the block. One entry stands for them; written out, a stream holds what a visit of each leaf would record.

void QRTDisplayList::ReleaseLeaves()
{
    constexpr std::size_t Ahead = 8; // blocks lie scattered in memory
    for (std::size_t i = 0; i < _leaves.size(); ++i) {
        // Fetches the block eight entries ahead, so that it may be in the cache by the time the
        // loop releases it.
        if (i + Ahead < _leaves.size())
            __builtin_prefetch(_leaves[i + Ahead].block);
        // AddLeaves took one reference per entry of _leaves, so a block recorded twice is released
        // twice.
        _leaves[i].block->Release();
    }
    _leaves.clear();
    _bags.clear();
    for (const QRTSheetRun& run : _pages)
        run.page->Release();
    _pages.clear();
}

// --- Recording ---------------------------------------------------------------------------------------------------------

void QRTDisplayList::AddLeaves(const QRTLeafBlock& block, QRTChosenLeaves chosen)
{
    // An empty choice, or one that draws in no stream, leaves the list untouched and takes no
    // reference.
    const Streams streams = chosen.count ? block.GetStreams(chosen) : 0;
    if (!streams)
        return;
    _thicknesses |= block.thicknesses;
    _hasMarks |= block.kinds->hasMarkers;
    const auto number = static_cast<std::uint32_t>(_leaves.size());
    block.AddRef();
    _leaves.push_back({&block, block.number, block.version, chosen.count == block.count, chosen});
    // Each set bit is a stream number, lowest first: 0b10100 gives stream 2 and then stream 4,
    // because left & (left - 1) clears the lowest bit. All of them refer to the same index in
    // _leaves.
    for (Streams left = streams; left; left &= left - 1) {
        Entries& entries = BeginLeaves(std::countr_zero(left), chosen.count).entries;
        // The last entry grows in place if Extend accepts the number; otherwise a run of one block
        // begins. An entry of another type in between ends the run, which keeps the order of
        // recording.
        if (!entries.size || entries.types[entries.size - 1] != QRTLeaves ||
            !QRTLeafRuns::Extend(entries.values[entries.size - 1], number))
            entries.Add(QRTLeafRuns{number, 1}.AsValue(), QRTLeaves);
    }
}

void QRTDisplayList::AddBag(const QRTWholeBag& bag)
{
    const std::size_t number = _bags.size();
    _bags.emplace_back(&bag);
    _thicknesses |= bag.GetThicknesses();
    _hasMarks |= bag.HasMarkers();
    // The streams of the bag share one index into _bags, taken before the bag was appended.
    for (const QRTWholeBag::Stream& s : bag.GetStreams())
        BeginLeaves(static_cast<int>(s.number), bag.GetLeafCount()).entries.Add(number, QRTBagAsAWhole);
}

// Readies a stream for an entry that stands for leaves. Brackets are updated before the caller
// adds that entry, so that the leaves come to stand inside the current state.
QRTDisplayList::Stream& QRTDisplayList::BeginLeaves(int stream, std::size_t count)
{
    Stream& s = _streams[stream];
    s.leafCount += count;
    if (s.stateSerial != _serial)
        UpdateBrackets(s, Only(stream));
    s.geometry = _dialogState;
    s.hasLeaves = true;
    s.written.isAttributeKnown = s.written.isMaterialKnown = false; // what follows them writes its look
    return s;
}

// --- Reading -----------------------------------------------------------------------------------------------------------

void QRTDisplayList::Written::Follow(std::uint64_t value, std::uint32_t opcode)
{
    switch (opcode) {
    case QRTColorWord:
        attribute = QRTGraphicAttributeSet(attribute.GetLookWord(), static_cast<std::uint32_t>(value));
        isAttributeKnown = false; // until the look word follows
        break;
    case QRTLookWord:
        Set(QRTGraphicAttributeSet(static_cast<std::uint32_t>(value), attribute.GetColorWord()));
        break;
    case QRTInheritedKinds:
        isAttributeKnown = false;
        // Bit k opens a kind and bit 2k closes it, the same coding with which WriteChild closes
        // what it opened.
        for (const int kind : QRTInheritance::OpeningOrder) {
            if (value & static_cast<std::uint64_t>(kind))
                inherited |= kind;
            if (value & static_cast<std::uint64_t>(2 * kind))
                inherited &= ~kind;
        }
        break;
    case QRTReferenceValue:
        isAttributeKnown = false;
        break;
    case QRTPushMatrix3:
    case QRTPushMatrix4:
        // A 3x3 matrix does not change the view but still saves it, so that pushes and pops of
        // both sizes stay paired.
        outerViews.push_back(view);
        if (opcode == QRTPushMatrix4)
            view = view.GetBelow(*reinterpret_cast<const QRT4x4Matrix*>(static_cast<std::uintptr_t>(value)));
        break;
    case QRTPopMatrix:
        if (!outerViews.empty()) {
            view = outerViews.back();
            outerViews.pop_back();
        }
        break;
    case QRTMaterial:
        Set(reinterpret_cast<QRTGraphicMaterial*>(static_cast<std::uintptr_t>(value)));
        break;
    case QRTViewpointCopy:
        viewpoint = reinterpret_cast<const QRTViewpoint*>(static_cast<std::uintptr_t>(value));
        break;
    case QRTViewportCopy:
        viewport = reinterpret_cast<const QRTViewport*>(static_cast<std::uintptr_t>(value));
        break;
    case QRTClippingPlanes:
    case QRTClippingSections:
    case QRTSubClippingSections:
        // Forgetting both makes the next look and material be written in full after a change of
        // clipping.
        isAttributeKnown = isMaterialKnown = false;
        break;
    default:
        break;
    }
}

// Expands a stream once and answers from s.full afterwards, for as long as isWrittenOut stays set.
const QRTDisplayList::Entries& QRTDisplayList::WriteOut(const Stream& s) const
{
    if (s.isWrittenOut)
        return s.full;
    s.isWrittenOut = true;
    s.full.size = 0;
    Written written;
    written.view = _leafView;
    written.made = &_kept;
    // The number is the position in the array, so s must be an element of _streams and not a copy.
    const auto stream = static_cast<int>(&s - _streams);
    WriteOut(s.full, written, GetRecorded(stream), stream);
    return s.full;
}

/// Behind leaves looks were recorded without a look at what holds there.
void QRTDisplayList::WriteOut(Entries& entries, Written& written, const Recorded& recorded, int stream) const
{
    for (int i = 0; i < recorded.count; ++i) {
        const std::uint64_t value = recorded.values[i];
        const std::uint32_t opcode = recorded.types[i];
        if (opcode == QRTLeaves) {
            for (const QRTLeafRun& leaves : recorded.GetLeaves(i))
                WriteLeaves(entries, written, leaves, stream);
        } else if (opcode == QRTBagAsAWhole) {
            // The bag is expanded with the same Written, so the state it leaves behind counts for
            // the entries after it.
            WriteOut(entries, written, GetRecorded(recorded.GetBag(i), stream), stream);
        } else if (opcode == QRTSheetPages) {
            for (const QRTSheetRun& page : recorded.GetPages(i))
                WritePage(entries, written, page);
        } else if (opcode == QRTMaterial &&
                   written.Has(reinterpret_cast<QRTGraphicMaterial*>(static_cast<std::uintptr_t>(value)))) {
            continue;
        } else if (opcode == QRTColorWord && i + 1 < recorded.count && recorded.types[i + 1] == QRTLookWord &&
                   written.Has(QRTGraphicAttributeSet(static_cast<std::uint32_t>(recorded.values[i + 1]),
                                                      static_cast<std::uint32_t>(value)))) {
            // Colour and look words are dropped only as a pair: with the pair at 6 and 7, i
            // becomes 7 here and the loop goes on at 8.
            ++i;
        } else {
            entries.Add(value, opcode);
            written.Follow(value, opcode);
        }
    }
}

// Borrows the arrays of the bag instead of copying them, so the result must not outlive the bag.
QRTDisplayList::Recorded QRTDisplayList::GetRecorded(const QRTWholeBag& bag, int stream)
{
    const QRTWholeBag::Stream& s = bag.GetStream(static_cast<std::uint32_t>(stream));
    return {s.values.data(), s.types.data(), static_cast<int>(s.types.size()), bag.GetLeaves().data(),
            bag.GetParts().data()};
}

// Expands one run on its own, with no look or material taken over from a stream. Since made is not
// set here, outlines go in as their DrawnLines and are not computed for the view; tellsSolids adds
// the entries that describe each solid.
QRTDisplayList::WrittenLeaves::WrittenLeaves(const QRTLeafRun& leaves, int stream, int inherited,
                                             const QRTLeafView& view)
{
    Written nothing;
    nothing.inherited = inherited;
    nothing.tellsSolids = true;
    nothing.view = view;
    WriteLeaves(_entries, nothing, leaves, stream);
}

void QRTDisplayList::WriteLeaves(Entries& entries, Written& written, const QRTLeafRun& leaves, int stream)
{
    const QRTLeafBlock::Kinds& kinds = *leaves.block->kinds;
    // These are the most entries one leaf can need: push and pop; pending value, solid and walls;
    // polygon mode, material, two look words and the primitive for a piece. A lent kind takes
    // three entries to open and three to close, so 42 covers seven kinds. Whoever writes more
    // entries below must raise them.
    constexpr std::size_t EntriesOfMatrix = 2, EntriesOfSolid = 3, EntriesOfPiece = 5, EntriesOfLook = 42;
    // With four pieces at most and no lent looks this is 2 + 3 + 20 = 25 entries, so ten chosen
    // leaves reserve 250.
    const std::size_t ofLeaf = EntriesOfMatrix + EntriesOfSolid + EntriesOfPiece * kinds.mostPieces +
                               (leaves.block->looks.empty() ? 0 : EntriesOfLook);
    entries.Reserve(ofLeaf * leaves.chosen.count);
    for (std::uint32_t next = 0; next < leaves.chosen.count;)
        next = WriteChild(entries, written, leaves, next, stream);
}

/// The leaves of one child, which stand under the same matrix, from this one on. Answers where the next child begins.
std::uint32_t QRTDisplayList::WriteChild(Entries& entries, Written& written, const QRTLeafRun& leaves,
                                         std::uint32_t next, int stream)
{
    const QRTLeafBlock& block = *leaves.block;
    const std::uint32_t first = leaves.chosen[next];
    // Null stands for an identity that needs no push, unless the block says that all its leaves
    // are placed.
    const QRT4x4Matrix* const matrix =
        block.areAllPlaced || !block.matrices[first].IsIdentity() ? &block.matrices[first] : nullptr;

    // Of the looks that several reps lend, those of the outermost one count.
    const QRTLeafBlock::Look* const look = block.GetLook(first);
    // Kinds already inherited from outside are masked out: 5 with 1 in force leaves 4, and just
    // that is opened and closed here.
    const int inheritance = look ? look->inheritance & ~written.inherited : 0;
    const auto inherit = [&](int kind) {
        entries.AddWithin(look->attributes.GetColorWord(), QRTColorWord);
        entries.AddWithin(look->attributes.GetLookWord(), QRTInheritedLookWord);
        entries.AddWithin(static_cast<std::uint32_t>(kind), QRTInheritedKinds);
        written.isAttributeKnown = false;
    };

    bool isOpen = false;
    const std::vector<std::uint32_t>& places = block.kinds->places;
    const auto standsThere = [&](std::uint32_t leaf) { // one child may place some of its leaves once more
        const QRTLeafBlock::Look* const its = block.GetLook(leaf);
        // A leaf shares the brackets only if place, lent look and matrix all agree. The first leaf
        // passes without a test, so every call moves on by at least one leaf and the loop in
        // WriteLeaves ends.
        return leaf == first || (places[leaf] == places[first] && (its ? look && *its == *look : !look) &&
                                 QRTLeafMatrices::AreEqual(block.matrices[leaf], block.matrices[first]));
    };
    for (; next < leaves.chosen.count && standsThere(leaves.chosen[next]); ++next) {
        const std::uint32_t leaf = leaves.chosen[next];
        const QRTLeafBlock::Content& content = block.GetContent(leaf);
        const auto pieces = content.GetPieces(static_cast<std::uint32_t>(stream));
        const std::span<const QRTLeafPiece> borders = content.GetBorders(static_cast<std::uint32_t>(stream));
        const QRTLeafLevels* const levels = content.levels.get();
        const bool needsView = levels || std::ranges::any_of(pieces, [](const auto& piece) { return piece.isOutline; });
        // The view below the matrix is worked out only for leaves with levels or outlines.
        // written.view stays as it is, since the push written here does not go through Follow.
        const QRTLeafView view = needsView && matrix ? written.view.GetBelow(*matrix) : written.view;
        const std::uint32_t level = levels ? levels->Choose(view.GetSag(levels->center, levels->radius)) : 0;
        const auto isShown = [=](const QRTLeafPiece& piece) { return piece.IsAt(level); };
        // Skipping comes before opening, so a child with nothing to show writes neither matrix nor
        // inheritance.
        if (block.IsAbsent(leaf) || (std::ranges::none_of(pieces, isShown) && std::ranges::none_of(borders, isShown)))
            continue;
        if (!isOpen) {
            for (const int kind : QRTInheritance::OpeningOrder)
                if (inheritance & kind)
                    inherit(kind);
            if (matrix)
                entries.AddWithin(AsValue(matrix), QRTPushMatrix4);
        }
        isOpen = true;
        if (written.tellsSolids) {
            const QRTLeafPiece* const edge = FindEdge(content.pieces);
            entries.AddWithin(edge ? edge->look.GetColorWord() : 0, QRTPendingValue);
            // The test above found a shown piece or border, so whichever list is taken here has a
            // front.
            entries.AddWithin(GetSolidWord(CutOrder::GetKey(GetSolidTurn(content.GetWalls())),
                                           (pieces.empty() ? borders : pieces).front().look),
                              QRTCutSolid); // faces bring the look of their edges
            if (content.walls.haveColours)
                entries.AddWithin(AsValue(&content.walls), QRTCutWalls);
        }
        WritePieces(entries, written, pieces, block.GetMaterial(leaf), level, view);
        WritePieces(entries, written, borders, nullptr, level, view);
    }
    // Nothing was opened, so nothing is closed; next still lies behind the leaves passed over.
    if (!isOpen)
        return next;
    if (matrix)
        entries.AddWithin(0, QRTPopMatrix);
    // Closes in reverse, matrix first and then the kinds from last to first, so that the brackets
    // nest.
    for (auto kind = std::rbegin(QRTInheritance::OpeningOrder); kind != std::rend(QRTInheritance::OpeningOrder); ++kind)
        if (inheritance & *kind)
            inherit(2 * *kind);
    return next;
}

// Writes the pieces visible at this level, each preceded only by the state that differs from what
// Written knows.
void QRTDisplayList::WritePieces(Entries& entries, Written& written, std::span<const QRTLeafPiece> pieces,
                                 QRTGraphicMaterial* material, std::uint32_t level, const QRTLeafView& view)
{
    bool areWires = false;
    for (const QRTLeafPiece& p : pieces) {
        if (!p.IsAt(level))
            continue;
        const void* primitive = p.primitive;
        // An outline depends on the view, so it is made here and owned by *made, because the entry
        // holds a bare address. One that comes out null is skipped before any of its state is
        // written.
        if (p.isOutline && written.made) {
            written.made->emplace_back(static_cast<const DrawnLines*>(primitive)->GetSeenOutline(view));
            primitive = written.made->back().get();
            if (!primitive)
                continue;
        }
        // Wire, wire, plain, plain writes 1, 1, 0 and then nothing: the mode is repeated for wires
        // and reset once after them.
        if (p.isWire || areWires)
            entries.AddWithin(p.isWire, QRTPolygonMode);
        areWires = p.isWire;
        const bool hasMaterial = QRTSolids <= p.stream && p.stream <= QRTTransparent;
        // Outside the streams from solids to transparent the wanted material is null, which is
        // itself written if another one is in force.
        QRTGraphicMaterial* const wanted = hasMaterial ? material : nullptr;
        if (!written.Has(wanted)) {
            entries.AddWithin(AsValue(wanted), QRTMaterial);
            written.Set(wanted);
        }
        if (!written.Has(p.look)) {
            entries.AddWithin(p.look.GetColorWord(), QRTColorWord);
            entries.AddWithin(p.look.GetLookWord(), QRTLookWord);
            written.Set(p.look);
        }
        entries.AddWithin(AsValue(primitive), p.isBorder ? std::uint32_t{QRTDrawSurfaceAtCut} : p.opcode);
    }
}
