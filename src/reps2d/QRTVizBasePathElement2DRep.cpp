#include "reps2d/QRTVizBasePathElement2DRep.h"

#include "reps2d/QRT2DBagRep.h"

QRTVizBasePathElement2DRep::QRTVizBasePathElement2DRep(QRTRepPath* path) : PathElement(path)
{
    if (!path)
        return;
    SetPickMode(1);
    path->InitToLeafRep();
    QRTRep* const leaf = path->NextFatherRep();
    if (!leaf || !leaf->IsAKindOf(QRT2DRep::MetaObject())) {
        _bounds.SetInfinite();
        return;
    }
    QRT2DBoundingBox box = static_cast<QRT2DRep*>(leaf)->GetBoundingElement();
    while (QRTRep* const above = path->NextFatherRep())
        if (above->IsAKindOf(QRT2DBagRep::MetaObject()))
            if (const QRT3x3Matrix* const matrix = static_cast<QRT2DBagRep*>(above)->GetMatrix())
                box *= *matrix;
    SetBoundingElement(box);
}

int QRTVizBasePathElement2DRep::GetElementType() const
{
    constexpr int AsItIs = 47;
    return AsItIs;
}
