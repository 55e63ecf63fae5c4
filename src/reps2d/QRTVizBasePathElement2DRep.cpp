/*
 * Gives a rep that stands for the leaf of a path the box of that leaf, carried up through the
 * matrices of the bags above it. The box is measured on construction and again by FollowPath,
 * which sets it only when it has changed.
 */
#include "reps2d/QRTVizBasePathElement2DRep.h"

#include "reps2d/QRT2DBagRep.h"

namespace {

QRT2DBoundingBox MeasureLeaf(QRTRepPath& path)
{
    path.InitToLeafRep();
    QRTRep* const leaf = path.NextFatherRep();
    if (!leaf || !leaf->IsAKindOf(QRT2DRep::MetaObject())) {
        // Without a 2D leaf there is no size to go by, so the box has no end.
        QRT2DBoundingBox everywhere;
        everywhere.SetInfinite();
        return everywhere;
    }
    QRT2DBoundingBox box = static_cast<QRT2DRep*>(leaf)->GetBoundingElement();
    // Goes on from the leaf to the root, so the innermost matrix comes first; bags without one
    // change nothing.
    while (QRTRep* const above = path.NextFatherRep())
        if (above->IsAKindOf(QRT2DBagRep::MetaObject()))
            if (const QRT3x3Matrix* const matrix = static_cast<QRT2DBagRep*>(above)->GetMatrix())
                box *= *matrix;
    return box;
}

bool AreSameBoxes(const QRT2DBoundingBox& a, const QRT2DBoundingBox& b)
{
    float x1, x2, y1, y2, x3, x4, y3, y4;
    a.GetParameter(&x1, &x2, &y1, &y2);
    b.GetParameter(&x3, &x4, &y3, &y4);
    return a.HasFinitePart() == b.HasFinitePart() && a.HasInfinitePart() == b.HasInfinitePart() && x1 == x3 &&
           x2 == x4 && y1 == y3 && y2 == y4 && a.GetSizeMM() == b.GetSizeMM();
}

} // namespace

QRTVizBasePathElement2DRep::QRTVizBasePathElement2DRep(QRTRepPath* path) : PathElement(path)
{
    if (!path)
        return;
    SetPickMode(1);
    SetBoundingElement(MeasureLeaf(*path));
}

void QRTVizBasePathElement2DRep::FollowPath()
{
    if (const QRT2DBoundingBox now = MeasureLeaf(GetRepPath()); !AreSameBoxes(now, _bounds))
        SetBoundingElement(now);
}

int QRTVizBasePathElement2DRep::GetElementType() const
{
    constexpr int AsItIs = 47;
    return AsItIs;
}
