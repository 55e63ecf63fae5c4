#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "reps3d/QRTLeafBlock.h"

#include <cstdint>
#include <cstring>

/// A box round what a block draws, with the plain bags between its leaves, in the frame of the bag's children. Who measures
/// scenes keeps it with the packer, so that only what changed is measured anew.
class QRTLeafBox
{
public:
    using Row = QRTMatrixElements::Row; // the last of the four means nothing

    QRTLeafBox() = default; ///< a box round nothing
    QRTLeafBox(const QRTLeafBlock& block, std::uint32_t editCount)
        : _number(block.number), _version(block.version), _editCount(editCount)
    {}
    /// True: the block, and what hangs below the bag, haven't changed since the box was made.
    bool IsFor(const QRTLeafBlock& block, std::uint32_t editCount) const
    {
        return _number == block.number && _version == block.version && _editCount == editCount;
    }

    bool IsEmpty() const { return _low[0] > _high[0]; }
    Row GetLow() const { return _low; }
    Row GetHigh() const { return _high; }
    void Add(Row low, Row high)
    {
        _low = low < _low ? low : _low;
        _high = high > _high ? high : _high;
    }
    void Add(const QRTMathPointf& low, const QRTMathPointf& high)
    {
        Add(Row{low.x, low.y, low.z}, Row{high.x, high.y, high.z});
    }
    void Add(const QRTLeafBox& other) { Add(other._low, other._high); }

    /// The box round the corners of this one, once the matrix has moved them.
    QRTLeafBox operator*(const QRT4x4Matrix& matrix) const
    {
        QRTLeafBox box;
        if (IsEmpty())
            return box;
        QRTMatrixElements elements;
        std::memcpy(elements.m, matrix.GetMatrix(), sizeof elements.m);
        const Row middle = (_low + _high) / 2, half = (_high - _low) / 2;
        const Row center = elements.TransformPoint(middle[0], middle[1], middle[2]);
        Row reach{};
        for (int axis = 0; axis < 3; ++axis) {
            const Row side = half[axis] * elements.GetRow(axis);
            reach += side < 0 ? -side : side;
        }
        box.Add(center - reach, center + reach);
        return box;
    }

    bool isWhole = true; ///< nothing else hangs below the bag

private:
    static constexpr float Far = QRTLeafBounds::Large;

    Row _low = {Far, Far, Far, Far}, _high = {-Far, -Far, -Far, -Far};
    std::uint64_t _number = 0; // the number of the block for which it was made
    std::uint32_t _version = 0, _editCount = 0;
};
