#pragma once

#include "basics/QRTVizPtrList.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTBaseUnknown.h"

#include <cstdint>
#include <vector>

class QRT4x4Matrix;
class QRTVizVoxelGP;

/// One cell of a tree of voxels, and where the masks of what hangs below it begin in each level. A tree that isn't whole has
/// no cells below its root, and meets nothing.
class QRTVizVoxelIterator : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVizVoxelIterator, QRTBaseUnknown)

public:
    /// Begins at the root. The matrix must live as long as the iterator.
    QRTVizVoxelIterator(QRTVizVoxelGP& tree, const QRT4x4Matrix* placement);
    QRTVizVoxelIterator(QRTVizVoxelIterator& parent, unsigned child, const unsigned* cursors);

    int IsLeaf() const { return _depth == _levelCount; }
    QRTVizPtrList<QRTVizVoxelIterator> GetChildIterators(); ///< the iterators are the caller's

    /// Moves the cursors behind all that hangs below the cell at which that of `level`, or of this depth, stands.
    void ComputeNextCursors(int level, unsigned* cursors) const;
    void ComputeNextCursors(unsigned* cursors) const { ComputeNextCursors(_depth, cursors); }

    // The spheres around cells; then the trees below them, down to their leaves
    int PlaneIntersect(const float* plane, float tolerance) const;
    int SphereIntersect(const QRTVizVoxelIterator* other, float tolerance) const;
    int Intersect(QRTVizVoxelIterator* other, float tolerance);
    int Intersect(const float* plane, float tolerance);

private:
    QRTMathPointf GetPlacedCenter() const;
    template <class Meets>
    bool HasChild(Meets meets);

    QRTVizVoxelGP& _tree;
    QRTMathPointf _center;
    const QRT4x4Matrix* _placement;
    float _halfSize;
    std::vector<std::uint32_t> _cursors;
    std::uint16_t _levelCount, _depth = 0;
};
