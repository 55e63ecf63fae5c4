#pragma once

#include "opengl/batches/Piece.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// Pieces put together by their kinds, or in their order. The lists keep their room from one layer to the next.
class PieceLists
{
public:
    struct List
    {
        std::uint32_t kind;
        bool areOutlines;
        std::vector<Piece> pieces;
    };

    void Clear() { _count = _last = 0; }
    /// The list to which the piece belongs. In their order only neighbours of one kind share one.
    std::vector<Piece>& Find(const Piece& piece, bool inOrder)
    {
        const bool isOutline = !inOrder && piece.normal == Piece::OfOutline;
        const auto isLike = [&](const List& list) { return list.kind == piece.kind && list.areOutlines == isOutline; };
        if (_last < _count && isLike(_lists[_last]))
            return _lists[_last].pieces;
        _last = _count;
        for (std::size_t i = 0; i < _count && !inOrder; ++i)
            if (isLike(_lists[i]))
                _last = i;
        if (_last == _lists.size())
            _lists.emplace_back();
        if (_last == _count) {
            _lists[_count++].pieces.clear();
            _lists[_last].kind = piece.kind;
            _lists[_last].areOutlines = isOutline;
        }
        return _lists[_last].pieces;
    }
    std::span<List> Get() { return std::span(_lists).first(_count); }

private:
    std::vector<List> _lists; // the first ones are in use
    std::size_t _count = 0, _last = 0;
};

} // namespace QRTInternal
