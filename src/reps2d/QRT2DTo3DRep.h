#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "reps3d/QRT3DBagRep.h"

class QRT2DBagRep;

/// Places a drawing on a plane in space. The plane stands still, or always faces the camera.
///
/// Reps of PlainType, as they are at first, are seen through all that stands before them. To let other parts hide them, call
/// SetType(QRTGraphicAttributeSet::LineType) for lines and texts, and SurfaceType for areas.
///
/// While the plane faces the camera, the view sets its matrix. To move it, put it into a QRT3DBagRep with a matrix.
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

    HRESULT AddChild(QRTRep& child) override; ///< takes 2D and 3D reps
    void SetGraphicMaterial(QRTGraphicMaterial* material) override;
    QRTGraphicMaterial* GetGraphicMaterial() const override;
    void DrawShading(QRTRender& render, int inside) override;
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override;
    void ComputeBoundingElement(int space) override;
    QRT3DBoundingSphere GetNoshowBoundingElement(int& hidden) override;
    QRT3DBoundingSphere GetShowBoundingElement() override;
    int IsUVMeshToCompute() override; ///< asks the 3D children

    void SetStaticMode(int mode);
    int GetStaticMode() const { return _staticMode; }
    void Set2DPriorityAsZ(int on) { _priorityAsZ = on; } ///< 1: reps of PlainType cover those with a lower priority
    int Get2DPriorityAsZ() const { return _priorityAsZ; }
    void Set2DAdvancedPriority(int on) { _advancedPriority = on; }
    int Get2DAdvancedPriority() const { return _advancedPriority; }
    /// 1: it is turned to the eye, 0: it stands parallel to the screen.
    void SetSphericalMode(int on) { _spherical = on; }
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
