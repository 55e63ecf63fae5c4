#pragma once

#include "View.h"

namespace HiddenLines {

/// How deep one sees at most in each cell of the picture: solids cover many of them whole. What lies deeper is hidden, and
/// nobody has to look at it.
class Covers
{
public:
    explicit Covers(const Cells& cells) : _cells(cells), _depths(cells.GetCount(), Box::Infinity) {}

    const Cells& GetCells() const { return _cells; }
    void Add(std::span<const View> views, double tolerance); ///< how far surfaces may lie from where they seem to be

    bool Hide(std::size_t cell, float depth) const { return depth > _depths[cell]; }
    bool Hide(const Extent& extent) const;
    bool Hide(const View& view, const Box& ofShape) const;

private:
    struct Patch;

    std::optional<Extent> Measure(const View& view) const;
    void AddRound(std::span<const View> views, std::span<const std::uint32_t> parts, double tolerance);
    void Fill(Patch& patch, const Portion& portion, PlacedPoints& points) const;
    void Cover(const Patch& patch, float tolerance);

    const Cells _cells;
    std::vector<float> _depths;
};

} // namespace HiddenLines
