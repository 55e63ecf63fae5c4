/*
 * Collects normals, with one number for those within a tolerance of each other, and finds the one
 * that has the largest product with a direction. While there are few, it simply compares with all
 * of them. Beyond that, Add goes through a joiner and GetNearest through a tree of boxes, each
 * made from the normals at hand when first needed. Either way, the number of a normal is its
 * position in _normals.
 */
#include "tessellation/MeetingNormals.h"

#include <algorithm>

namespace QRTInternal {

static constexpr std::size_t Few = 16;

static QRTMathPointf AsPoint(const QRTMathVectorf& vector)
{
    return {vector.x, vector.y, vector.z};
}

std::uint32_t MeetingNormals::Add(const QRTMathVectorf& normal, float tolerance)
{
    std::uint32_t number;
    if (_normals.size() < Few) {
        const auto isSame = [&](const QRTMathVectorf& known) { return IsWithin(known - normal, tolerance); };
        number = static_cast<std::uint32_t>(std::ranges::find_if(_normals, isSame) - _normals.begin());
    } else {
        // The known normals go in first and in order, so that the joiner's numbers agree with the
        // positions in _normals; the comparison with size() below relies on that. It keeps the
        // tolerance of this call.
        if (!_joiner) {
            _joiner = std::make_unique<PlaceNumbers>(tolerance);
            for (const QRTMathVectorf& known : _normals)
                _joiner->Find(AsPoint(known));
        }
        number = _joiner->Find(AsPoint(normal));
    }
    if (number == _normals.size()) {
        _normals.push_back(normal);
        // The tree doesn't contain the new normal, so GetNearest has to build another.
        _tree.reset();
    }
    return number;
}

// ---- the nearest one

/// No normal in it has a larger product, also where that is rounded.
float MeetingNormals::Box::GetMost(const QRTMathVectorf& direction) const
{
    return QRTMathVectorf(direction.x < 0 ? low.x : high.x, direction.y < 0 ? low.y : high.y,
                          direction.z < 0 ? low.z : high.z) *
           direction;
}

struct MeetingNormals::Nearest
{
    const QRTMathVectorf direction;
    std::uint32_t number;
    float product;

    // Of equal products the lower number wins, as it does in max_element, so the tree and the
    // plain comparison give the same answer.
    bool IsBehind(std::uint32_t other, float itsProduct) const
    {
        return itsProduct > product || (itsProduct == product && other < number);
    }
};

// The halves of box b are 2b and 2b + 1, and the root is 1. Of 40 normals, 20 each go to boxes 2
// and 3, then 10 each to boxes 4 to 7. Search computes the same middle again, so both have to
// change together.
void MeetingNormals::Divide(Tree& tree, std::size_t box, std::size_t begin, std::size_t end) const
{
    if (tree.boxes.size() <= box)
        tree.boxes.resize(box + 1);
    Box all;
    for (std::size_t i = begin; i < end; ++i) {
        all.Add(_normals[tree.order[i]]);
        all.first = std::min(all.first, tree.order[i]);
    }
    tree.boxes[box] = all;
    if (end - begin <= Few)
        return;
    const QRTMathVectorf size = all.GetSize();
    const auto axis = size.x >= size.y && size.x >= size.z ? &QRTMathVectorf::x
                      : size.y >= size.z                   ? &QRTMathVectorf::y
                                                           : &QRTMathVectorf::z;
    const std::size_t middle = (begin + end) / 2;
    const auto at = [&](std::size_t place) { return tree.order.begin() + static_cast<std::ptrdiff_t>(place); };
    std::nth_element(at(begin), at(middle), at(end),
                     [&](std::uint32_t a, std::uint32_t b) { return _normals[a].*axis < _normals[b].*axis; });
    Divide(tree, 2 * box, begin, middle);
    Divide(tree, 2 * box + 1, middle, end);
}

void MeetingNormals::Search(std::size_t box, std::size_t begin, std::size_t end, Nearest& nearest) const
{
    if (end - begin <= Few) {
        for (std::size_t i = begin; i < end; ++i) {
            const std::uint32_t number = _tree->order[i];
            const float product = _normals[number] * nearest.direction;
            if (nearest.IsBehind(number, product)) {
                nearest.number = number;
                nearest.product = product;
            }
        }
        return;
    }
    const std::size_t middle = (begin + end) / 2;
    const Box* const halves = &_tree->boxes[2 * box];
    const float most[] = {halves[0].GetMost(nearest.direction), halves[1].GetMost(nearest.direction)};
    const bool isSecondNearer = most[1] > most[0] || (most[1] == most[0] && halves[1].first < halves[0].first);
    // The half that promises more goes first. What it yields raises the product that the other
    // half must beat, and that test runs only afterwards, so the other half can often be skipped.
    for (const bool isSecond : {isSecondNearer, !isSecondNearer})
        if (nearest.IsBehind(halves[isSecond].first, most[isSecond]))
            Search(2 * box + isSecond, isSecond ? middle : begin, isSecond ? end : middle, nearest);
}

const QRTMathVectorf& MeetingNormals::GetNearest(const QRTMathVectorf& direction) const
{
    // There has to be at least one normal, as the result is dereferenced unchecked.
    if (_normals.size() <= Few)
        return *std::ranges::max_element(_normals, {}, [&](const QRTMathVectorf& n) { return n * direction; });
    if (!_tree) {
        _tree = std::make_unique<Tree>();
        _tree->order.resize(_normals.size());
        for (std::uint32_t i = 0; i < _normals.size(); ++i)
            _tree->order[i] = i;
        Divide(*_tree, 1, 0, _normals.size());
    }
    Nearest nearest{direction, 0, _normals[0] * direction};
    Search(1, 0, _normals.size(), nearest);
    return _normals[nearest.number];
}

} // namespace QRTInternal
