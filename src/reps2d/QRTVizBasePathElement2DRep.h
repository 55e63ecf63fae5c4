#pragma once

#include "foundation/PathElement.h"
#include "foundation/QRT2DRep.h"

/// Shows the last rep of a path once more, in another drawing. Derived classes tell how the path is found again.
class QRTVizBasePathElement2DRep : public QRTInternal::PathElement<QRT2DRep>
{
    QRTDeclareClass(QRTVizBasePathElement2DRep, QRT2DRep)
    friend class QRTDmuAccess;

public:
    explicit QRTVizBasePathElement2DRep(QRTRepPath* path); ///< holds the path
    QRTVizBasePathElement2DRep(const QRTVizBasePathElement2DRep&) = default;

    void FollowPath() override;

protected:
    int GetElementType() const override;
};
