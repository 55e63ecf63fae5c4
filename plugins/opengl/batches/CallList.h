#pragma once

#include "basics/NumberTable.h"
#include "opengl/batches/Piece.h"
#include "opengl/batches/Stage.h"

#include <cstdint>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

class Interlude;

/// What one call to the card draws.
struct Call
{
    enum { Instances, Kept, Cut, Other } kind;
    std::uint32_t shape, look; ///< numbers of the stage
    std::uint32_t colour;      ///< of places that are kept
    std::vector<Instance> instances;
    std::vector<Piece> cut; ///< empty: they are kept
    Places places;
    Pieces pieces;
    Interlude* interlude; ///< of others, whose part the shape's number tells
};

/// Gathers what is drawn into few calls: whatever shares a shape and a look becomes one. Small shapes are cut to pieces, and
/// all that look alike share a call.
class CallList
{
public:
    explicit CallList(const Stage& stage);

    /// Whether the order of shapes shows. If not, they are drawn by shape.
    void KeepOrder(bool keep) { _keepsOrder = keep; }
    bool KeepsOrder() const { return _keepsOrder; }

    void Add(std::uint32_t shape, std::uint32_t look, const Instance& instance);
    void Add(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour);
    void Add(const Pieces& pieces, std::uint32_t look);
    void Add(Interlude& interlude, std::uint32_t part);
    bool IsLast(const Interlude& interlude) const; ///< what was added last came from it
    std::uint32_t GetLast(std::uint32_t look,
                          const Instance& instance) const; ///< the last shape, if it is drawn so alone

    bool IsEmpty() const { return _count == 0; }
    std::span<Call> GetAll() { return {_calls.data(), _count}; }
    std::span<const Call> GetAll() const { return {_calls.data(), _count}; }
    void Sort(); ///< before they are drawn. Some may join
    /// Each with its number, the second one.
    std::span<const std::pair<std::uint64_t, std::uint32_t>> GetOrder() const { return _order; }
    const Call& operator[](std::uint32_t number) const { return _calls[number]; }
    void Clear();

    // How far shapes can be cut here
    std::size_t GetMostTexels() const { return _mostTexels; } ///< of a texture that the shaders read
    std::uint32_t GetCallCost() const { return _callCost; }   ///< in corners: shorter shapes are better cut
    bool CanCut(const Shape& shape) const;
    bool CanList(std::size_t pieces) const { return 2 * pieces <= _mostTexels; }

private:
    std::uint64_t GetOrder(const Call& call) const;
    void JoinSmallCalls();
    Call& GetCut(std::uint32_t look, const Shape& like);
    Call& AddCall(std::uint32_t shape, std::uint32_t look);

    const Stage& _stage;
    bool _keepsOrder = true;
    std::size_t _mostTexels;
    std::uint32_t _callCost;
    std::vector<Call> _calls; // the first _count are in use, the others keep their room
    std::size_t _count = 0;
    NumberTable _byShape; // by their look too
    std::vector<std::pair<std::uint64_t, std::uint32_t>> _order;
};

} // namespace QRTInternal
