#pragma once

#include "mathematics/QRTMathPoint.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "reps3d/QRTRoundRep.h"

/// A cylinder between two points. From afar it is a line. One that is shorter than the tolerance isn't drawn.
///
/// The sag tells how far its sides may lie beside the true circle. Without a sag it has 16 sides, which is enough for thin rods.
/// Tanks, towers and all that is large on the screen need one: with a sag of 1 mm a cylinder with a radius of 4 m has 140 sides.
class QRT3DCylinderRep : public QRTRoundRep
{
    QRTDeclareClass(QRT3DCylinderRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCylinderRep() = default; ///< has no body yet
    QRT3DCylinderRep(const QRTMathPointf& base, const QRTMathPointf& top, float radius,
                     float* sag = nullptr); ///< the sag of the finest body; null: 1.9 % of the radius
    QRT3DCylinderRep(QRTModelIdentificator& identificator, void* controller, const QRTMathPointf& base,
                     const QRTMathPointf& top, float radius, float* sag);

    void Modify(const QRTMathPointf& base, const QRTMathPointf& top, float radius, float* sag = nullptr);
    QRT3DCylinderGP* GeomCylinder() const { return static_cast<QRT3DCylinderGP*>(GetLevel(0)); } ///< the finest body
    /// Tells both ends and the radius. False: it has no body.
    bool GetShape(QRTMathPointf& base, QRTMathPointf& top, float& radius) const;
    float GeomSag() const { return GetSags().empty() ? 0 : GetSags().front(); }

protected:
    std::array<Ring, 2> GetEnds(QRTGraphicPrimitive& body) const override;
    std::unique_ptr<QRTOutlineBuilder> MakeOutlineBuilder() const override;
    bool IsTooShort(const QRTRender& render) const override;

private:
    QRTMathVectorf _axis;
};
