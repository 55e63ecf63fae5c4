/*
 * Gives a path element the bounding sphere of the path's last rep, as it lies seen from the top of
 * the path. Measure starts with the leaf's own sphere and applies the matrices of the bags above
 * it. The constructor stores the result, and FollowPath measures again later to keep up with moved
 * bags.
 */
#include "reps3d/QRTVizBasePathElementRep.h"

#include "reps2d/QRT2DBagRep.h"
#include "reps3d/QRT3DBagRep.h"

namespace {

// The answer where nothing can be measured: for a path without a leaf, and for a leaf that is
// neither a 3D nor a 2D rep.
QRT3DBoundingSphere GetEverywhere()
{
    QRT3DBoundingSphere everywhere;
    everywhere.SetInfinite();
    return everywhere;
}

QRT3DBoundingSphere Measure(QRTRep& leaf)
{
    if (leaf.IsA3DRep())
        return static_cast<QRT3DRep&>(leaf).GetBoundingElement();
    if (leaf.IsAKindOf(QRT2DRep::MetaObject()))
        return QRT3DBoundingSphere(static_cast<QRT2DRep&>(leaf).GetBoundingElement());
    return GetEverywhere();
}

QRT3DBoundingSphere Measure(QRTRepPath& path)
{
    path.InitToLeafRep();
    QRTRep* const leaf = path.NextFatherRep();
    if (!leaf)
        return GetEverywhere();
    QRT3DBoundingSphere sphere = Measure(*leaf);
    // Climbs from the leaf outwards, so the innermost matrix is applied first. A bag without a
    // matrix leaves the sphere as it is.
    while (QRTRep* const above = path.NextFatherRep()) {
        if (above->IsAKindOf(QRT3DBagRep::MetaObject())) {
            if (const QRT4x4Matrix* const matrix = static_cast<QRT3DBagRep*>(above)->GetMatrix())
                sphere *= *matrix;
        } else if (above->IsAKindOf(QRT2DBagRep::MetaObject())) {
            if (const QRT3x3Matrix* const matrix = static_cast<QRT2DBagRep*>(above)->GetMatrix())
                sphere *= matrix->GetInSpace();
        }
    }
    return sphere;
}

bool AreSame(const QRT3DBoundingSphere& a, const QRT3DBoundingSphere& b)
{
    return a.HasFinitePart() == b.HasFinitePart() && a.HasInfinitePart() == b.HasInfinitePart() &&
           a.GetCenter() == b.GetCenter() && a.GetRadius() == b.GetRadius() && a.GetRadiusMM() == b.GetRadiusMM();
}

} // namespace

QRTVizBasePathElementRep::QRTVizBasePathElementRep(QRTRepPath* path, int mode) : PathElement(path), _mode(mode)
{
    if (!path)
        return;
    SetPickMode(1);
    SetBoundingElement(Measure(*path));
}

void QRTVizBasePathElementRep::FollowPath()
{
    // A sphere that stayed the same isn't set again.
    if (const QRT3DBoundingSphere now = Measure(GetRepPath()); !AreSame(now, _bounds))
        SetBoundingElement(now);
}

int QRTVizBasePathElementRep::GetElementType() const
{
    constexpr int Furtive = 43;
    return _mode ? Furtive : 0;
}
