#pragma once

#include "foundation/QRTLayerTable.h"

#include <cstdint>
#include <span>
#include <vector>

class QRTRep;
struct QRTLeafBlock;

namespace QRTInternal {

/// The leaves of a block that remain where some layers are hidden: their numbers, ascending. A packer keeps them for the next
/// frame.
class ShownLeaves
{
public:
    /// `children` begins with the first child that the block may hold. Absent leaves are left out.
    ShownLeaves(const QRTLeafBlock& block, std::uint32_t editCount, std::span<QRTRep* const> children,
                const QRTLayerSet& hidden);
    /// True: nothing has changed since then.
    bool IsFor(const QRTLeafBlock& block, std::uint32_t editCount, const QRTLayerSet& hidden) const;
    std::span<const std::uint32_t> Get() const { return _leaves; }

private:
    void Add(const QRTLeafBlock& block, const QRTRep& rep, std::uint32_t& next, bool isShown);

    std::uint64_t _number; // the number of the block
    std::uint32_t _editCount;
    QRTLayerSet _hidden;
    std::vector<std::uint32_t> _leaves;
};

bool IsOnOneOf(const QRTLayerSet& layers, const QRTRep& rep);

} // namespace QRTInternal
