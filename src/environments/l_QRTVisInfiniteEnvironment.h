#pragma once

#include "foundation/QRTVizBaseIUnknown.h"
#include "foundation/list.h"
#include "reps3d/QRT3DBagRep.h"

class QRT3DMirrorData;
class QRTVisGlowing;
class QRTVisInfiniteBackground;
class QRTVisInfinitePlane;
class QRTVisSSAO;

/// What surrounds the scene of a frame: backgrounds, a ground and a second plane, and effects.
class l_QRTVisInfiniteEnvironment : public QRTVizBaseIUnknown
{
public:
    void Activate(unsigned on) { _isActive = on & 1; }
    int IsActive() const { return _isActive; }
    const list<QRTVisInfiniteBackground>& GetBackgrounds() const { return _backgrounds; }
    QRTVisInfinitePlane* GetPlane(unsigned i) const { return i < 2 ? _planes[i] : nullptr; }
    QRTVisSSAO* GetSSAO() const { return _occlusions[_usesSecondOcclusion]; }
    QRTVisGlowing* GetGlowing() const { return _glowing; }
    virtual QRT3DMirrorData* GetMirrorData() const { return nullptr; } ///< of a ground that reflects
    QRT3DRep* GetDecoBag() { return &_decorations; }
    virtual void CleanAfterDraw() {} ///< what was prepared for one frame

protected:
    list<QRTVisInfiniteBackground> _backgrounds;
    QRTVisInfinitePlane* _planes[2] = {};
    QRTVisSSAO* _occlusions[2] = {};
    QRTVisGlowing* _glowing = nullptr;
    QRT3DBagRep _decorations;
    bool _isActive = false, _usesSecondOcclusion = false;
};
