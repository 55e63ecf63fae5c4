/*
 * Gathers the rows that the calls of a round refer to. A number is an index into one of the
 * vectors and holds until Clear, as single rows are never taken out. Spans that are handed out
 * point into these vectors, so the next addition may move what they show. Clear keeps the room of
 * the vectors, and Rest gives it back if recent rounds needed far less.
 */
#include "opengl/batches/Stage.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace QRTInternal {

std::uint32_t Stage::AddFrame(const WayToEye& toEye)
{
    _frames.push_back({toEye});
    return static_cast<std::uint32_t>(_frames.size() - 1);
}

std::uint32_t Stage::AddLeaf(const Affine& place, bool isCut)
{
    _leaves.push_back(place);
    _areCut.push_back(isCut);
    return static_cast<std::uint32_t>(_leaves.size() - 1);
}

std::uint32_t Stage::AddLook(const Look& look)
{
    // Searched from the end, where the latest looks are. With five looks, a match in the last one
    // gives 5 - 0 - 1 = 4.
    const auto known = std::find(_looks.rbegin(), _looks.rend(), look);
    if (known != _looks.rend())
        return static_cast<std::uint32_t>(_looks.rend() - known - 1);
    _looks.push_back(look);
    return static_cast<std::uint32_t>(_looks.size() - 1);
}

std::uint32_t Stage::FindShape(const void* key) const
{
    return _shapesByKey.Find(reinterpret_cast<std::uintptr_t>(key));
}

std::uint32_t Stage::AddShape(const void* key, const Shape& shape)
{
    if (_isOneByOne) {
        // The shape replaces the one before and its key isn't noted, so FindShape won't know it.
        _passing = shape;
        return Passing;
    }
    _shapes.push_back(shape);
    const auto number = static_cast<std::uint32_t>(_shapes.size() - 1);
    if (key)
        _shapesByKey[reinterpret_cast<std::uintptr_t>(key)] = number;
    return number;
}

bool Stage::Join(std::uint32_t number, const Shape& next)
{
    // Passing and Shape::None lie beyond the numbers in use and are turned away here.
    if (number >= _shapes.size())
        return false;
    Shape& shape = _shapes[number];
    const auto arePoints = [](const Shape& s) { return !s.pointPage && s.firstCorner == Shape::None && s.hasTints; };
    // Points must follow without a gap: a shape of 4 points from 100 on takes in one that starts
    // at 104.
    if (!arePoints(shape) || !arePoints(next) || next.mode != shape.mode ||
        next.firstPoint != shape.firstPoint + shape.count)
        return false;
    shape.count += next.count;
    return true;
}

std::span<ShapePoint> Stage::AddPoints(std::size_t count, Shape& shape)
{
    shape.pointPage = nullptr;
    shape.firstPoint = static_cast<std::uint32_t>(_points.size());
    _points.resize(_points.size() + count);
    return std::span(_points).last(count);
}

std::span<std::uint32_t> Stage::AddCorners(std::size_t count, Shape& shape)
{
    // The normal's floats keep their bits and stand just before firstCorner; count leaves them
    // out.
    if (shape.hasNormal)
        for (const float value : shape.normal)
            _corners.push_back(std::bit_cast<std::uint32_t>(value));
    shape.cornerPage = nullptr;
    shape.firstCorner = static_cast<std::uint32_t>(_corners.size());
    shape.count = static_cast<std::uint32_t>(count);
    _corners.resize(_corners.size() + count);
    return std::span(_corners).last(count);
}

std::span<ShapePoint> Stage::AddPoints(const float* places, std::size_t count, int dimension, Shape& shape)
{
    const std::span<ShapePoint> points = AddPoints(count, shape);
    for (ShapePoint& point : points) {
        std::copy_n(places, dimension, point.place);
        places += dimension;
    }
    return points;
}

void Stage::AddCorners(std::span<const std::uint32_t> corners, Shape& shape)
{
    std::ranges::copy(corners, AddCorners(corners.size(), shape).begin());
}

/// Beside the points, so that both have the same numbers.
std::span<View::Four> Stage::AddTints(std::size_t count, Shape& shape)
{
    shape.hasTints = true;
    // Points without tints leave a gap that is filled up. With 40 tints so far, firstPoint 100 and
    // count 4, there are 104 afterwards, and the span shows 100 to 103.
    _tints.resize(shape.firstPoint + count);
    return std::span(_tints).last(count);
}

bool Stage::IsFull(std::size_t mostTexels) const
{
    constexpr std::size_t MostStaged = 1 << 24, MostTexels = sizeof(Frame) / sizeof(View::Four);
    // One more row must still fit. Apart from that, more than 8,388,608 points or 16,777,216
    // corners make it full.
    return (std::max(_leaves.size(), _frames.size()) + 1) * MostTexels >= mostTexels ||
           std::max(_points.size() * 2, _corners.size()) > MostStaged;
}

void Stage::Clear()
{
    _mostRows = std::max({_mostRows, _points.size(), _corners.size()});
    _leaves.clear();
    _areCut.clear();
    _frames.clear();
    _looks.clear();
    _shapes.clear();
    _shapesByKey.Clear();
    _points.clear();
    _corners.clear();
    _tints.clear();
}

/// Texts and symbols come by the hundred thousand, and may never come again.
void Stage::Rest()
{
    constexpr int Passes = 32; // of a few frames
    constexpr std::size_t Few = 1 << 16;
    if (++_restCount % Passes > 0)
        return;
    // At least 262,144 rows may stay. After a busiest round of 100,000, room beyond 400,000 goes.
    // The exchange starts the next measure from nothing.
    const std::size_t wanted = 4 * std::max(std::exchange(_mostRows, 0), Few);
    if (std::max({_points.capacity(), _corners.capacity(), _tints.capacity()}) > wanted) {
        _points.shrink_to_fit(); // all are empty
        _corners.shrink_to_fit();
        _tints.shrink_to_fit();
    }
}

} // namespace QRTInternal
