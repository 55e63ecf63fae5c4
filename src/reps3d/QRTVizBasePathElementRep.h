#pragma once

#include "foundation/PathElement.h"
#include "reps3d/QRT3DRep.h"

/// Stands for a path in another 3D scene, where its leaf lies. As a highlighted or furtive rep of a view it goes along with
/// what moves, as it does in a mirror; in other bags it stays where its path led when it was made.
///
/// Highlighted edges that its path names shine through what covers them, so that one finds them. Whole parts stay hidden there, as do
/// faces with SetPSOFaceZ(1).
class QRTVizBasePathElementRep : public QRTInternal::PathElement<QRT3DRep>
{
    QRTDeclareClass(QRTVizBasePathElementRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRTVizBasePathElementRep(QRTRepPath* path, int mode); ///< shares the path. Not 0: it is drawn as a furtive element
    QRTVizBasePathElementRep(const QRTVizBasePathElementRep&) = default;

    void FollowPath() override;
    bool IsFurtive() const { return _mode; } ///< drawn as such an element

protected:
    HRESULT UpdateRepPath() override { return S_OK; }
    int GetElementType() const override;

private:
    int _mode;
};
