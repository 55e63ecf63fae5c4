#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"
#include "reps3d/QRT3DBagRep.h"

class QRT3DMirrorData;
class QRTGraphicMaterial;
class QRTSupport;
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
    const ::list<QRTVisInfiniteBackground>& GetBackgrounds() const { return _backgrounds; }
    QRTVisInfinitePlane* GetPlane(unsigned i) const { return i < 2 ? _planes[i] : nullptr; }
    QRTVisSSAO* GetSSAO() const { return _occlusions[_usesSecondOcclusion]; }
    QRTVisGlowing* GetGlowing() const { return _glowing; }
    virtual QRT3DMirrorData* GetMirrorData() const { return nullptr; } ///< of a ground that reflects
    QRT3DRep* GetDecoBag() { return &_decorations; }
    virtual void CleanAfterDraw() {} ///< what was prepared for one frame

    // On a support. It may take over what the support has, which gets it back in the end
    virtual void Attach(QRTSupport&, const l_QRTVisInfiniteEnvironment*) {} ///< the one of which the support is a copy
    virtual void Detach(QRTSupport&) {}
    virtual int SetBackgroundColor(float, float, float)
    {
        return 0;
    } ///< 1: taken over; the support leaves its own alone
    virtual int SetGlobalAmbientLight(float, float, float) { return 0; }
    virtual int SetAmbientActivation(unsigned) { return 0; }
    virtual int SetSupportMaterial(QRTGraphicMaterial*) { return 0; }

    // The ground, which follows the scene
    virtual int IsPlaneUpdated() const { return 1; }
    virtual int HasShadows() const { return 0; }
    virtual void InvalidPosition() {}
    virtual void InvalidShadows() {}
    virtual void LockAutoGroundUpdate(int) {} ///< 0: it follows again

protected:
    ::list<QRTVisInfiniteBackground> _backgrounds;
    QRTVisInfinitePlane* _planes[2] = {};
    QRTVisSSAO* _occlusions[2] = {};
    QRTVisGlowing* _glowing = nullptr;
    QRT3DBagRep _decorations;
    bool _isActive = false, _usesSecondOcclusion = false;
};
