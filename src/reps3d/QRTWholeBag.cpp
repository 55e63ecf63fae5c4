/*
 * Records what a whole bag draws as streams of typed values, and later renews such a recording
 * without building it again. Make lets a Recorder walk the bag's leaves and children in drawing
 * order; it fills a Layout, which clones share, and the lists of leaves, blocks and parts to which
 * the streams refer by number. Update exchanges only what stands behind these numbers, so the
 * streams stay as they are. It gives up at the first thing that does not fit the layout, and the
 * object may then be half renewed and must be replaced.
 */
#include "reps3d/QRTWholeBag.h"

#include "foundation/DeepTrees.h"
#include "looks/QRTDisplayListEntry.h"
#include "reps3d/QRTLeafPacker.h"

#include <algorithm>
#include <bit>
#include <utility>

// Recording counts up before it takes a number, so the first is 1 and 0 means not recorded. It is
// atomic so that recordings on several threads cannot get the same number.
static std::atomic<std::uint64_t> lastWhole = 0;

class QRTWholeBag::Recorder
{
public:
    Recorder(QRTWholeBag& whole, const QRTLeafForm& form) : _whole(whole), _form(form) {}

    /// False: something needs a visit of its own.
    bool Record(const QRTLeafBlock& block)
    {
        const QRTInternal::NestedBag<QRTWholeBag> level;
        if (level.IsDeepest())
            return false;
        Add(block, nullptr);
        _layout->ownStreams = block.streams;
        // There is at most one matrix for each child, so this room suffices. If the vector grew,
        // the addresses already written into streams and children would dangle.
        _layout->matrices.reserve(block.others.size()); // entries point to them
        std::uint32_t next = 0;
        // Records the bag's own leaves up to `end`, so that children keep their place between
        // them. With 10 leaves and children after 4 and 7 of them, the runs are 0 to 3, 4 to 6 and
        // 7 to 9.
        const auto addUntil = [&](std::uint32_t end) {
            const std::size_t before = _whole._leaves.size();
            AddLeaves(block, {nullptr, next, end - next});
            // AddLeaves adds nothing for an empty run or one without streams, so only a longer
            // list means there is a number to remember.
            if (_whole._leaves.size() > before)
                _layout->leaves.push_back(static_cast<std::uint32_t>(before));
            next = end;
        };
        for (const QRTLeafBlock::Other& other : block.others) {
            addUntil(block.CountBefore(other.place));
            if (!other.plainBag || !AddBag(other))
                return false;
        }
        addUntil(block.count);
        _whole._layout = _layout;
        _whole._number = ++lastWhole;
        return true;
    }

private:
    bool AddBag(const QRTLeafBlock::Other& other)
    {
        QRTLeafPacker& packer = other.packer->For(_form);
        const QRTLeafBlock& block = packer.GetBlock(*other.plainBag);
        // A child without further children is recorded as one block; otherwise its own recording
        // becomes a part of this one.
        const QRTWholeBag* const part = block.others.empty() ? nullptr : packer.GetWhole(*other.plainBag);
        if (!part && !block.others.empty())
            return false;
        const QRT4x4Matrix* const matrix = other.IsPlaced() ? &_layout->matrices.emplace_back(*other.matrix) : nullptr;
        // A part of depth 2 counts as 3 below a matrix and as 2 without one; the deepest child
        // decides.
        _whole._depth = std::max(_whole._depth, (part ? part->_depth : 0) + (matrix ? 1 : 0));
        Child child{other.place, matrix, part != nullptr, 0, block.streams};
        if (part) {
            child.number = static_cast<std::uint32_t>(_whole._parts.size());
            AddPart(*part, matrix);
        } else {
            // The number that AddLeaves is about to give. A block without streams adds no run, and
            // then this number is not its own, which is why UpdateChild looks at the streams
            // first.
            child.number = static_cast<std::uint32_t>(_whole._leaves.size());
            Add(block, matrix);
            // Each stream that the block uses gets its own push and pop, so matrices are balanced
            // within every single stream.
            ForEach(block.streams, [&](Stream& s) { Open(s, matrix); });
            AddLeaves(block, block.GetAll());
            ForEach(block.streams, [&](Stream& s) { Close(s, matrix); });
        }
        _layout->children.push_back(child);
        return true;
    }

    void AddPart(const QRTWholeBag& part, const QRT4x4Matrix* matrix)
    {
        const auto number = static_cast<std::uint32_t>(_whole._parts.size());
        _whole._parts.emplace_back(&part);
        _whole._bounds.Add(part._bounds, matrix);
        _whole._leafCount += part._leafCount;
        _whole._thicknesses |= part._thicknesses;
        _whole._hasMarkers |= part._hasMarkers;
        _whole._layers |= part._layers;
        // The part's entries are not copied: one entry with its number stands for them in each
        // stream it uses.
        for (const Stream& from : part.GetStreams()) {
            Stream& to = GetStream(from.number);
            Open(to, matrix);
            to.Add(number, QRTBagAsAWhole);
            Close(to, matrix);
        }
    }

    void AddLeaves(const QRTLeafBlock& block, QRTChosenLeaves chosen)
    {
        const std::uint64_t streams = chosen.count ? block.GetStreams(chosen) : 0;
        if (!streams)
            return;
        const auto number = static_cast<std::uint32_t>(_whole._leaves.size());
        _whole._leaves.push_back({&block, block.number, block.version, chosen.count == block.count, chosen});
        // This reference keeps the block alive. `_leaves` and `_blocks` grow together, so one
        // number fits both.
        _whole._blocks.emplace_back(&block);
        ForEach(streams, [&](Stream& s) {
            // Tries to lengthen the last entry before adding another. A matrix or a part in
            // between has another type and so forces a new entry.
            if (s.types.empty() || s.types.back() != QRTLeaves || !QRTLeafRuns::Extend(s.values.back(), number))
                s.Add(QRTLeafRuns{number, 1}.AsValue(), QRTLeaves);
        });
    }

    void Add(const QRTLeafBlock& block, const QRT4x4Matrix* matrix)
    {
        _whole._leafCount += block.count;
        _whole._thicknesses |= block.thicknesses;
        _whole._hasMarkers |= block.kinds->hasMarkers;
        _whole._layers |= block.kinds->layers;
        if (block.streams)
            _whole._bounds.Add(block.bounds, matrix);
    }

    static void Open(Stream& s, const QRT4x4Matrix* matrix)
    {
        if (matrix)
            s.Add(reinterpret_cast<std::uintptr_t>(matrix), QRTPushMatrix4);
    }
    static void Close(Stream& s, const QRT4x4Matrix* matrix)
    {
        if (matrix)
            s.Add(0, QRTPopMatrix);
    }

    // Adds the stream at its first use. The reference holds only until another stream is added,
    // since the vector may then move.
    Stream& GetStream(std::uint32_t number)
    {
        std::vector<Stream>& streams = _layout->streams;
        const auto known = std::ranges::find(streams, number, &Stream::number);
        return known != streams.end() ? *known : streams.emplace_back(Stream{number, {}, {}});
    }
    template <class Work>
    void ForEach(std::uint64_t streams, Work work)
    {
        // Each round clears the lowest set bit: for binary 1010 the work is done for stream 1,
        // then for stream 3.
        for (; streams; streams &= streams - 1)
            work(GetStream(static_cast<std::uint32_t>(std::countr_zero(streams))));
    }

    QRTWholeBag& _whole;
    const QRTLeafForm& _form;
    const std::shared_ptr<Layout> _layout = std::make_shared<Layout>();
};

// `_changed` and `_references` are left out on purpose: a clone starts with no changes and a
// single reference, but keeps number, version and layout.
QRTWholeBag::QRTWholeBag(const QRTWholeBag& other)
    : _number(other._number),
      _version(other._version),
      _layout(other._layout),
      _leaves(other._leaves),
      _blocks(other._blocks),
      _parts(other._parts),
      _bounds(other._bounds),
      _layers(other._layers),
      _leafCount(other._leafCount),
      _depth(other._depth),
      _thicknesses(other._thicknesses),
      _hasMarkers(other._hasMarkers)
{}

QRTRef<QRTWholeBag> QRTWholeBag::Make(const QRTLeafBlock& block, const QRTLeafForm& form)
{
    auto whole = QRTRef<QRTWholeBag>::Take(new QRTWholeBag);
    return Recorder(*whole, form).Record(block) ? whole : nullptr;
}

const QRTWholeBag::Stream& QRTWholeBag::GetStream(std::uint32_t number) const
{
    return *std::ranges::find(_layout->streams, number, &Stream::number);
}

void QRTWholeBag::AddAllLeaves(std::vector<QRTLeafRun>& leaves) const
{
    // The bag's own list comes first and the parts follow, so this is not the order of drawing.
    leaves.insert(leaves.end(), _leaves.begin(), _leaves.end());
    for (const QRTRef<const QRTWholeBag>& part : _parts)
        part->AddAllLeaves(leaves);
}

// --- New versions ------------------------------------------------------------------------------------------------------

void QRTWholeBag::LetGo()
{
    // One block stands behind all of these runs, so every reference to it has to go. `_leaves`
    // keeps number and version, with which Update compares the next block.
    for (const std::uint32_t leaves : _layout->leaves)
        _blocks[leaves] = {};
}

void QRTWholeBag::Exchange(std::uint32_t leaves, const QRTLeafBlock& block, const QRT4x4Matrix* matrix)
{
    QRTLeafRun& run = _leaves[leaves];
    _blocks[leaves] = QRTRef(&block);
    // Must be compared before the run takes the new version below, or no change would ever be
    // noted.
    if (run.version != block.version)
        _changed.push_back({&block, block.number, block.version, run.isWhole, run.chosen});
    run.block = &block;
    run.version = block.version;
    // These values are only added to, so after some versions they may cover more than what is
    // drawn now.
    _thicknesses |= block.thicknesses;
    _hasMarkers |= block.kinds->hasMarkers;
    _bounds.Add(block.bounds, matrix);
}

bool QRTWholeBag::Update(const QRTLeafBlock& block, std::span<const std::uint32_t> changedPlaces,
                         const QRTLeafForm& form)
{
    ++_version;
    _changed.clear();
    if (block.streams != _layout->ownStreams || block.others.size() != _layout->children.size())
        return false;
    for (const std::uint32_t leaves : _layout->leaves) {
        if (_leaves[leaves].number != block.number)
            return false;
        Exchange(leaves, block, nullptr);
    }
    for (const std::uint32_t place : changedPlaces) {
        // The search relies on children being in ascending order of place. Recording made one
        // child for each entry of `others`, so the same index fits both lists, and the place is
        // checked again below.
        const auto child = std::ranges::lower_bound(_layout->children, place, {}, &Child::place);
        if (child == _layout->children.end() || child->place != place)
            return false;
        const QRTLeafBlock::Other& now = block.others[static_cast<std::size_t>(child - _layout->children.begin())];
        if (now.place != place || !now.plainBag || !UpdateChild(*child, now, form))
            return false;
    }
    return true;
}

/// It lets go first, so that what is below may change in place.
bool QRTWholeBag::UpdateChild(const Child& child, const QRTLeafBlock::Other& now, const QRTLeafForm& form)
{
    // The matrix is part of the shared layout and cannot change there, so a child that has moved,
    // or has gained or lost its matrix, needs a new object.
    if (now.IsPlaced() != (child.matrix != nullptr) ||
        (child.matrix &&
         !std::equal(child.matrix->GetMatrix(), child.matrix->GetMatrix() + 16, now.matrix->GetMatrix())))
        return false;
    QRTLeafPacker& packer = now.packer->For(form);
    if (!child.isPart) {
        if (child.streams == 0) // nothing of it is recorded
            return packer.GetBlock(*now.plainBag).streams == 0;
        _blocks[child.number] = {};
        const QRTLeafBlock& block = packer.GetBlock(*now.plainBag);
        if (!block.others.empty() || block.number != _leaves[child.number].number || block.streams != child.streams)
            return false;
        Exchange(child.number, block, child.matrix);
        return true;
    }
    QRTRef<const QRTWholeBag>& part = _parts[child.number];
    // Both are noted before the reference is given up, as the part may be gone or changed in place
    // afterwards.
    const std::uint64_t number = part->_number;
    const std::uint32_t version = part->_version;
    part = {};
    part = QRTRef(packer.GetWhole(*now.plainBag));
    if (!part || part->_number != number)
        return false;
    // If the part was at version 4 and is now at 5, its own list holds just the difference. At 7
    // the steps between are lost, so all its leaves count as changed; still at 4, none do.
    if (part->_version == version + 1)
        _changed.insert(_changed.end(), part->_changed.begin(), part->_changed.end());
    else if (part->_version != version)
        part->AddAllLeaves(_changed);
    _thicknesses |= part->_thicknesses;
    _hasMarkers |= part->_hasMarkers;
    _bounds.Add(part->_bounds, child.matrix);
    return true;
}
