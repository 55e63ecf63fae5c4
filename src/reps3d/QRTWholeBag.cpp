#include "reps3d/QRTWholeBag.h"

#include "looks/QRTDisplayListEntry.h"
#include "reps3d/QRTLeafPacker.h"

#include <algorithm>
#include <bit>

class QRTWholeBag::Recorder
{
public:
    explicit Recorder(QRTWholeBag& whole) : _whole(whole) {}

    /// False: something needs a visit of its own.
    bool Record(const QRTLeafBlock& block)
    {
        Hold(block, nullptr);
        _whole._matrices.reserve(block.others.size()); // entries point to them
        std::uint32_t next = 0;
        const auto addUntil = [&](std::uint32_t end) {
            AddLeaves(block, {nullptr, next, end - next});
            next = end;
        };
        for (const QRTLeafBlock::Other& other : block.others) {
            addUntil(block.CountBefore(other.place));
            if (!other.plainBag || !AddBag(other))
                return false;
        }
        addUntil(block.count);
        return true;
    }

private:
    bool AddBag(const QRTLeafBlock::Other& other)
    {
        const QRTLeafBlock& block = other.packer->GetBlock(*other.plainBag);
        const QRTWholeBag* const part = block.others.empty() ? nullptr : other.packer->GetWhole(*other.plainBag);
        if (!part && !block.others.empty())
            return false;
        const QRT4x4Matrix* const matrix = other.IsPlaced() ? &_whole._matrices.emplace_back(*other.matrix) : nullptr;
        const int depth = (part ? part->_depth : 0) + (matrix ? 1 : 0);
        _whole._depth = std::max(_whole._depth, depth);
        if (part) {
            AddPart(*part, matrix);
        } else {
            Hold(block, matrix);
            ForEach(block.streams, [&](Stream& s) { Open(s, matrix); });
            AddLeaves(block, block.GetAll());
            ForEach(block.streams, [&](Stream& s) { Close(s, matrix); });
        }
        return true;
    }

    /// What is short is copied, so that it lies together.
    void AddPart(const QRTWholeBag& part, const QRT4x4Matrix* matrix)
    {
        _whole._parts.emplace_back(&part);
        _whole._bounds.Add(part._bounds, matrix);
        _whole._lendsLooks |= part._lendsLooks;
        _whole._thicknesses |= part._thicknesses;
        constexpr std::size_t Short = 64;
        const bool isCopied =
            std::ranges::all_of(part._streams, [](const Stream& s) { return s.types.size() < Short; });
        const auto first = static_cast<std::uint32_t>(_whole._leaves.size());
        if (isCopied)
            _whole._leaves.insert(_whole._leaves.end(), part._leaves.begin(), part._leaves.end());
        for (const Stream& from : part._streams) {
            Stream& to = GetStream(from.number);
            Open(to, matrix);
            if (isCopied)
                Copy(from, first, to);
            else
                to.Add(reinterpret_cast<std::uintptr_t>(&part), QRTBagAsAWhole);
            Close(to, matrix);
        }
    }

    static void Copy(const Stream& from, std::uint32_t firstLeaves, Stream& to)
    {
        for (std::size_t i = 0; i < from.types.size(); ++i) {
            QRTLeafRuns leaves = QRTLeafRuns::Of(from.values[i]);
            leaves.first += firstLeaves;
            to.Add(from.types[i] == QRTLeaves ? leaves.AsValue() : from.values[i], from.types[i]);
        }
    }

    void AddLeaves(const QRTLeafBlock& block, QRTChosenLeaves chosen)
    {
        const std::uint64_t streams = chosen.count ? block.GetStreams(chosen) : 0;
        if (!streams)
            return;
        const auto number = static_cast<std::uint32_t>(_whole._leaves.size());
        _whole._leaves.push_back({&block, block.number, block.version, 0, chosen.count == block.count, chosen});
        ForEach(streams, [&](Stream& s) {
            if (s.types.empty() || s.types.back() != QRTLeaves || !QRTLeafRuns::Extend(s.values.back(), number))
                s.Add(QRTLeafRuns{number, 1}.AsValue(), QRTLeaves);
        });
    }

    void Hold(const QRTLeafBlock& block, const QRT4x4Matrix* matrix)
    {
        _whole._blocks.emplace_back(&block);
        _whole._lendsLooks |= block.lendsLooks;
        _whole._thicknesses |= block.thicknesses;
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

    Stream& GetStream(std::uint32_t number)
    {
        const auto known = std::ranges::find(_whole._streams, number, &Stream::number);
        return known != _whole._streams.end() ? *known : _whole._streams.emplace_back(Stream{number, {}, {}});
    }
    template <class Work>
    void ForEach(std::uint64_t streams, Work work)
    {
        for (; streams; streams &= streams - 1)
            work(GetStream(static_cast<std::uint32_t>(std::countr_zero(streams))));
    }

    QRTWholeBag& _whole;
};

QRTRef<const QRTWholeBag> QRTWholeBag::Make(const QRTLeafBlock& block)
{
    auto* const whole = new QRTWholeBag;
    const auto made = QRTRef<const QRTWholeBag>::Take(whole);
    return Recorder(*whole).Record(block) ? made : nullptr;
}

const QRTWholeBag::Stream& QRTWholeBag::GetStream(std::uint32_t number) const
{
    return *std::ranges::find(_streams, number, &Stream::number);
}

std::optional<QRTLeafBlock::Last> QRTWholeBag::FindLast(std::uint32_t stream) const
{
    const Stream& s = GetStream(stream);
    std::size_t i = s.types.size() - 1;
    while (s.types[i] == QRTPopMatrix)
        --i;
    if (s.types[i] == QRTBagAsAWhole)
        return reinterpret_cast<const QRTWholeBag*>(s.values[i])->FindLast(stream);
    const QRTLeafRuns runs = QRTLeafRuns::Of(s.values[i]);
    const QRTLeafRun& last = _leaves[runs.first + runs.count - 1];
    return last.block->FindLast(stream, last.chosen);
}
