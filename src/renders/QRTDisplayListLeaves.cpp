#include "renders/QRTDisplayList.h"
#include "reps2d/QRTSheetPage.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <bit>
#include <iterator>

// Leaves by the block. One entry stands for them; written out, a stream holds what a visit of each leaf would record.

namespace {

const QRTWholeBag* AsBag(std::uint64_t value)
{
    return reinterpret_cast<const QRTWholeBag*>(static_cast<std::uintptr_t>(value));
}

} // namespace

void QRTDisplayList::ReleaseLeaves()
{
    constexpr std::size_t Ahead = 8; // blocks lie scattered in memory
    for (std::size_t i = 0; i < _leaves.size(); ++i) {
        if (i + Ahead < _leaves.size())
            __builtin_prefetch(_leaves[i + Ahead].block);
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
    const Streams streams = chosen.count ? block.GetStreams(chosen) : 0;
    if (!streams)
        return;
    _thicknesses |= block.thicknesses;
    const auto number = static_cast<std::uint32_t>(_leaves.size());
    const int inherited = block.lendsLooks ? GetOpenInheritance() : 0;
    block.AddRef();
    _leaves.push_back({&block, block.number, block.version, static_cast<std::uint16_t>(inherited),
                       chosen.count == block.count, chosen});
    for (Streams left = streams; left; left &= left - 1) {
        Entries& entries = BeginLeaves(std::countr_zero(left)).entries;
        if (!entries.size || entries.types[entries.size - 1] != QRTLeaves ||
            !QRTLeafRuns::Extend(entries.values[entries.size - 1], number))
            entries.Add(QRTLeafRuns{number, 1}.AsValue(), QRTLeaves);
    }
}

void QRTDisplayList::AddBag(const QRTWholeBag& bag)
{
    _bags.emplace_back(&bag);
    _thicknesses |= bag.GetThicknesses();
    for (const QRTWholeBag::Stream& s : bag.GetStreams())
        BeginLeaves(static_cast<int>(s.number)).entries.Add(AsValue(&bag), QRTBagAsAWhole);
}

QRTDisplayList::Stream& QRTDisplayList::BeginLeaves(int stream)
{
    Stream& s = _streams[stream];
    if (s.stateSerial != _serial)
        UpdateBrackets(s, Only(stream));
    s.geometry = _dialogState;
    s.hasLeaves = s.endsWithLeaves = true;
    s.material = nullptr;
    return s;
}

/// A primitive comes after leaves: the stream goes on with the look of the last one.
void QRTDisplayList::FollowLeaves(Stream& s)
{
    s.endsWithLeaves = false;
    const std::uint64_t value = s.entries.values[s.entries.size - 1];
    const auto stream = static_cast<std::uint32_t>(&s - _streams);
    std::optional<QRTLeafBlock::Last> last;
    int inherited = 0;
    if (s.entries.types[s.entries.size - 1] == QRTBagAsAWhole) {
        last = AsBag(value)->FindLast(stream);
    } else {
        const QRTLeafRuns runs = QRTLeafRuns::Of(value);
        const QRTLeafRun& run = _leaves[runs.first + runs.count - 1];
        last = run.block->FindLast(stream, run.chosen);
        inherited = run.inherited;
    }
    constexpr QRTGraphicMaterial* NoMaterial = nullptr;
    s.written.Set(NoMaterial);
    s.written.Set(last->look);
    if (last->lent & ~inherited)
        s.written.isAttributeKnown = false;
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
        break;
    case QRTMaterial:
        Set(reinterpret_cast<QRTGraphicMaterial*>(static_cast<std::uintptr_t>(value)));
        break;
    case QRTClippingPlanes:
    case QRTClippingSections:
    case QRTSubClippingSections:
        isAttributeKnown = isMaterialKnown = false;
        break;
    default:
        break;
    }
}

const QRTDisplayList::Entries& QRTDisplayList::WriteOut(const Stream& s) const
{
    if (s.isWrittenOut)
        return s.full;
    s.isWrittenOut = true;
    s.full.size = 0;
    Written written;
    const auto stream = static_cast<int>(&s - _streams);
    WriteOut(s.full, written, GetRecorded(stream), stream);
    return s.full;
}

void QRTDisplayList::WriteOut(Entries& entries, Written& written, const Recorded& recorded, int stream)
{
    for (int i = 0; i < recorded.count; ++i) {
        const std::uint64_t value = recorded.values[i];
        const std::uint32_t opcode = recorded.types[i];
        if (opcode == QRTLeaves) {
            for (const QRTLeafRun& leaves : recorded.GetLeaves(i))
                WriteLeaves(entries, written, leaves, stream);
        } else if (opcode == QRTBagAsAWhole) {
            WriteOut(entries, written, GetRecorded(*AsBag(value), stream), stream);
        } else if (opcode == QRTSheetPages) {
            for (const QRTSheetRun& page : recorded.GetPages(i))
                WritePage(entries, written, page);
        } else {
            entries.Add(value, opcode);
            written.Follow(value, opcode);
        }
    }
}

QRTDisplayList::Recorded QRTDisplayList::GetRecorded(const QRTWholeBag& bag, int stream)
{
    const QRTWholeBag::Stream& s = bag.GetStream(static_cast<std::uint32_t>(stream));
    return {s.values.data(), s.types.data(), static_cast<int>(s.types.size()), bag.GetLeaves()};
}

QRTDisplayList::WrittenLeaves::WrittenLeaves(const QRTLeafRun& leaves, int stream)
{
    Written nothing;
    WriteLeaves(_entries, nothing, leaves, stream);
}

void QRTDisplayList::WriteLeaves(Entries& entries, Written& written, const QRTLeafRun& leaves, int stream)
{
    const QRTLeafBlock::Kinds& kinds = *leaves.block->kinds;
    constexpr std::size_t EntriesOfMatrix = 2, EntriesOfPiece = 3, EntriesOfLook = 24, Material = 1;
    const std::size_t ofLeaf =
        EntriesOfMatrix + EntriesOfPiece * kinds.mostPieces + (kinds.sharedLooks.empty() ? 0 : EntriesOfLook);
    entries.Reserve(ofLeaf * leaves.chosen.count + Material);
    for (std::uint32_t next = 0; next < leaves.chosen.count;)
        next = WriteChild(entries, written, leaves, next, stream);
}

/// The leaves of one child, which stand under the same matrix, from this one on. Answers where the next child begins.
std::uint32_t QRTDisplayList::WriteChild(Entries& entries, Written& written, const QRTLeafRun& leaves,
                                         std::uint32_t next, int stream)
{
    const QRTLeafBlock& block = *leaves.block;
    const std::uint32_t first = leaves.chosen[next];
    const QRT4x4Matrix* const matrix =
        block.areAllPlaced || !block.matrices[first].IsIdentity() ? &block.matrices[first] : nullptr;

    // Of the looks that several reps lend, those of the outermost one count.
    const QRTLeafBlock::Look* const look = block.GetLook(first);
    const int inheritance = look ? look->inheritance & ~leaves.inherited : 0;
    const auto inherit = [&](int kind) {
        entries.AddWithin(look->attributes.GetColorWord(), QRTColorWord);
        entries.AddWithin(look->attributes.GetLookWord(), QRTInheritedLookWord);
        entries.AddWithin(static_cast<std::uint32_t>(kind), QRTInheritedKinds);
        written.isAttributeKnown = false;
    };

    bool isOpen = false;
    const std::vector<std::uint32_t>& places = block.kinds->places;
    for (; next < leaves.chosen.count && places[leaves.chosen[next]] == places[first]; ++next) {
        const std::uint32_t leaf = leaves.chosen[next];
        const auto pieces = block.GetContent(leaf).GetPieces(static_cast<std::uint32_t>(stream));
        if (pieces.empty() || block.IsAbsent(leaf))
            continue;
        if (!isOpen) {
            for (const int kind : QRTInheritance::OpeningOrder)
                if (inheritance & kind)
                    inherit(kind);
            if (matrix)
                entries.AddWithin(AsValue(matrix), QRTPushMatrix4);
        }
        isOpen = true;
        WritePieces(entries, written, pieces);
    }
    if (!isOpen)
        return next;
    if (matrix)
        entries.AddWithin(0, QRTPopMatrix);
    for (auto kind = std::rbegin(QRTInheritance::OpeningOrder); kind != std::rend(QRTInheritance::OpeningOrder); ++kind)
        if (inheritance & *kind)
            inherit(2 * *kind);
    return next;
}

void QRTDisplayList::WritePieces(Entries& entries, Written& written, std::span<const QRTLeafPiece> pieces)
{
    constexpr QRTGraphicMaterial* NoMaterial = nullptr;
    if (!written.Has(NoMaterial)) {
        entries.AddWithin(0, QRTMaterial);
        written.Set(NoMaterial);
    }
    for (const QRTLeafPiece& p : pieces) {
        if (!written.Has(p.look)) {
            entries.AddWithin(p.look.GetColorWord(), QRTColorWord);
            entries.AddWithin(p.look.GetLookWord(), QRTLookWord);
            written.Set(p.look);
        }
        entries.AddWithin(AsValue(p.primitive), p.opcode);
    }
}
