#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "reps3d/QRT3DBagRep.h"

class QRT2DBagRep;

/// Places a drawing on a plane in space, which stands still or turns to the viewer. Its reps shine through whatever stands
/// before them, until they have another type than PlainType: SetType(QRTGraphicAttributeSet::LineType) suits lines and texts,
/// SurfaceType areas, as half-transparent ones of LineType vanish over others. The matrix of one that turns is the view's,
/// until it is fixed again: a bag round it moves it.
class QRT2DTo3DRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT2DTo3DRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    enum StaticMode : std::int32_t { Fixed, FacesViewer, FixedOneSided };

    QRT2DTo3DRep() = default;
    QRT2DTo3DRep(QRT2DBagRep* drawing, const QRTMathPointf& anchor, const QRTMathDirectionf& x,
                 const QRTMathDirectionf& y, int staticMode);
    QRT2DTo3DRep(const QRT2DTo3DRep&) = delete;
    QRT2DTo3DRep& operator=(const QRT2DTo3DRep&) = delete;
    static QRT2DTo3DRep* CreateRep();
    static QRT2DTo3DRep* CreateRep(QRT2DBagRep* drawing, const QRTMathPointf& anchor, const QRTMathDirectionf& x,
                                   const QRTMathDirectionf& y, int staticMode);

    HRESULT AddChild(QRTRep& child) override; ///< 2D reps too
    void SetGraphicMaterial(QRTGraphicMaterial* material) override;
    QRTGraphicMaterial* GetGraphicMaterial() const override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    void ComputeBoundingElement(int space) override;
    QRT3DBoundingSphere GetNoshowBoundingElement(int& hidden) override;
    QRT3DBoundingSphere GetShowBoundingElement() override;
    int IsUVMeshToCompute() override; ///< of the 3D children

    void SetStaticMode(int mode);
    int GetStaticMode() const { return _staticMode; }
    void Set2DPriorityAsZ(int on) { _priorityAsZ = on; } ///< plain reps lie over those of a lower priority
    int Get2DPriorityAsZ() const { return _priorityAsZ; }
    void Set2DAdvancedPriority(int on) { _advancedPriority = on; }
    int Get2DAdvancedPriority() const { return _advancedPriority; }
    void SetSphericalMode(int on) { _spherical = on; } ///< turned to the eye, not parallel to the screen
    int GetSphericalMode() const { return _spherical; }

private:
    bool IsFacing() const { return _staticMode != Fixed && _staticMode != FixedOneSided; }
    bool IsSeenFrom(const QRTRender& render) const;
    bool IsTurned() const;
    const QRT4x4Matrix* GetPlane() const { return IsTurned() ? &_plane : GetMatrix(); }
    void TurnToViewer(const QRTRender& render);
    QRT3DBoundingSphere Place(QRT3DBoundingSphere sphere) const;
    template <class GetBounds>
    void Measure(bool withHidden, GetBounds getBounds);

    std::int32_t _staticMode = Fixed, _priorityAsZ = 0, _advancedPriority = 0, _spherical = 0;
    QRTMathPointf _anchor;
    QRT4x4Matrix _plane, _facing; // the matrix before views turned it, and what the last one made of it
};
