#pragma once

#include "foundation/PathElement.h"
#include "reps3d/QRT3DRep.h"

/// Shows the last rep of a path once more, in the place to which the path leads. Views take it by AddRepForHighlight or
/// AddRepFurtive, and there it moves with the rep. In a bag it stays where the rep was when this one was made.
///
/// Highlighted edges that the path names are seen through other parts, so that one finds them. Whole parts aren't, nor are faces of
/// a path with SetPSOFaceZ(1).
class QRTVizBasePathElementRep : public QRTInternal::PathElement<QRT3DRep>
{
    QRTDeclareClass(QRTVizBasePathElementRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    /// Holds the path. With a mode other than 0 it is drawn over the scene, as furtive reps are.
    QRTVizBasePathElementRep(QRTRepPath* path, int mode);
    QRTVizBasePathElementRep(const QRTVizBasePathElementRep&) = default;

    void FollowPath() override;
    bool IsFurtive() const { return _mode; } ///< whether it is drawn over the scene

protected:
    HRESULT UpdateRepPath() override { return S_OK; }
    int GetElementType() const override;

private:
    int _mode;
};
