/*
 * Finds out whether two voxel trees, or a tree and a plane, meet. An iterator stands for one cell
 * and carries a cursor into the masks of each level, from which it makes iterators for its
 * children. Intersect compares the spheres around cells first and goes down only where they touch,
 * so most of a distant tree is never visited. Cursors are used as indices into the masks, so walks
 * check that the tree is whole.
 */
#include "primitives3d/QRTVizVoxelIterator.h"

#include "geometry/QRT4x4Matrix.h"
#include "primitives3d/QRTVizVoxelGP.h"

#include <memory>

QRTVizVoxelIterator::QRTVizVoxelIterator(QRTVizVoxelGP& tree, const QRT4x4Matrix* placement)
    : _tree(tree),
      _center(tree.GetCenter()),
      _placement(placement),
      _halfSize(tree.GetHalfSize()),
      _cursors(tree.GetCurrentNbLevels()),
      _levelCount(static_cast<std::uint16_t>(tree.GetNbLevels()))
{}

// The cursors must already stand where this child's part of the tree begins, with one entry for
// each level.
QRTVizVoxelIterator::QRTVizVoxelIterator(QRTVizVoxelIterator& parent, unsigned child, const unsigned* cursors)
    : _tree(parent._tree),
      _placement(parent._placement),
      _cursors(cursors, cursors + parent._cursors.size()),
      _levelCount(parent._levelCount),
      _depth(static_cast<std::uint16_t>(parent._depth + 1))
{
    QRTVizVoxelGP::GetChildPosition(parent._center, parent._halfSize, static_cast<int>(child), _center, _halfSize);
}

void QRTVizVoxelIterator::ComputeNextCursors(int level, unsigned* cursors) const
{
    if (!_tree.IsWhole() || level < 0 || level >= _levelCount)
        return;
    const _QRTVizVoxelLevel& here = *_tree.GetLevels()[level];
    if (cursors[level] >= here.count)
        return;
    const unsigned mask = here.masks[cursors[level]++];
    // Bits of the last level are leaves, which have no masks of their own, so the walk ends there.
    for (unsigned rest = level + 1 < _levelCount ? mask : 0; rest; rest &= rest - 1)
        ComputeNextCursors(level + 1, cursors);
}

QRTVizPtrList<QRTVizVoxelIterator> QRTVizVoxelIterator::GetChildIterators()
{
    QRTVizPtrList<QRTVizVoxelIterator> children;
    if (!_tree.IsWhole() || IsLeaf())
        return children;
    const _QRTVizVoxelLevel& here = *_tree.GetLevels()[_depth];
    // Works on a copy, so that this iterator can be asked for its children again.
    std::vector<std::uint32_t> cursors = _cursors;
    if (cursors[_depth] >= here.count)
        return children;
    const unsigned mask = here.masks[cursors[_depth]];
    constexpr unsigned MostChildren = 8;
    for (unsigned child = 0; child < MostChildren; ++child)
        if (mask >> child & 1) {
            // The child gets the cursors as they stand, then they move past all below it to where
            // the next sibling begins. With mask 00000101 and the next level's cursor at 4, child
            // 0 starts at 4 and child 2 at 5.
            children.Append(new QRTVizVoxelIterator(*this, child, cursors.data()));
            ComputeNextCursors(_depth + 1, cursors.data());
        }
    return children;
}

QRTMathPointf QRTVizVoxelIterator::GetPlacedCenter() const
{
    return _placement ? *_placement * _center : _center;
}

int QRTVizVoxelIterator::PlaneIntersect(const float* plane, float tolerance) const
{
    const QRTMathPointf center = GetPlacedCenter();
    const QRTMathVectorf normal(plane);
    const float height = normal * QRTMathVectorf(center) + plane[3];
    // The sphere round a cube has the squared radius 3 * halfSize². Dividing by the squared normal
    // allows normals of any length but zero. With half size 1 and no tolerance, a plane 1.7 away
    // touches (2.89 < 3) and one 1.8 away doesn't (3.24).
    return 3 * _halfSize * _halfSize + tolerance * tolerance > height * height / (normal * normal);
}

int QRTVizVoxelIterator::SphereIntersect(const QRTVizVoxelIterator* other, float tolerance) const
{
    if (!other)
        return 0;
    const QRTMathVectorf between = other->GetPlacedCenter() - GetPlacedCenter();
    const float halfSizes = _halfSize + other->_halfSize;
    // Squares are compared, which saves the roots: two cells of half size 1 with no tolerance meet
    // if their centres are less than √12, about 3.46, apart.
    return 3 * (tolerance * tolerance + halfSizes * halfSizes) > between * between;
}

/// Whether one of the cells below does.
template <class Meets>
bool QRTVizVoxelIterator::HasChild(Meets meets)
{
    // All children get an owner before the first test, so that an early return frees the rest too.
    std::vector<std::unique_ptr<QRTVizVoxelIterator>> children;
    for (QRTVizVoxelIterator* const child : GetChildIterators())
        children.emplace_back(child);
    for (const auto& child : children)
        if (meets(*child))
            return true;
    return false;
}

/// The two trees are refined in turn.
int QRTVizVoxelIterator::Intersect(QRTVizVoxelIterator* other, float tolerance)
{
    // SphereIntersect has to come first: it gives 0 for a null `other`, which is dereferenced
    // after it.
    if (!SphereIntersect(other, tolerance) || !_tree.IsWhole() || !other->_tree.IsWhole())
        return 0;
    // The roles are swapped in the call, so the other tree is split next. Once this cell is a leaf
    // only the other one is split, until both are leaves.
    if (!IsLeaf())
        return HasChild([&](QRTVizVoxelIterator& child) { return other->Intersect(&child, tolerance); });
    return other->IsLeaf() || other->HasChild([&](QRTVizVoxelIterator& child) { return Intersect(&child, tolerance); });
}

int QRTVizVoxelIterator::Intersect(const float* plane, float tolerance)
{
    if (!_tree.IsWhole() || !PlaneIntersect(plane, tolerance))
        return 0;
    // A leaf counts as met when its sphere is touched; its cube isn't tested more closely.
    return IsLeaf() || HasChild([&](QRTVizVoxelIterator& child) { return child.Intersect(plane, tolerance); });
}
