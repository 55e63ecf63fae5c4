#pragma once

#include "foundation/PathElement.h"
#include "foundation/QRT2DRep.h"

/// Stands for a path in another 2D scene. Who derives from it says how its path is made anew.
class QRTVizBasePathElement2DRep : public QRTInternal::PathElement<QRT2DRep>
{
    QRTDeclareClass(QRTVizBasePathElement2DRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    explicit QRTVizBasePathElement2DRep(QRTRepPath* path); ///< shares the path
    QRTVizBasePathElement2DRep(const QRTVizBasePathElement2DRep&) = default;

    void FollowPath() override;

protected:
    int GetElementType() const override;
};
