#pragma once

#include "mathematics/QRTMathPoint.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "reps3d/QRTRoundRep.h"

/// A cylinder between two points. From far off its axis stands for it; shorter than the tolerance it isn't drawn.
///
/// The sag is how far its sides may lie from the true circle. Without one it has 16 sides from however near, which is enough for
/// thin rods. What is large on the screen, as tanks and towers are, needs one: with 1 mm a radius of 4 m has 140 sides.
class QRT3DCylinderRep : public QRTRoundRep
{
    QRTDeclareClass(QRT3DCylinderRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCylinderRep() = default; ///< without a body
    QRT3DCylinderRep(const QRTMathPointf& base, const QRTMathPointf& top, float radius,
                     float* sag = nullptr); ///< the finest one; null: 1.9 % of the radius
    QRT3DCylinderRep(QRTModelIdentificator& identificator, void* controller, const QRTMathPointf& base,
                     const QRTMathPointf& top, float radius, float* sag);

    void Modify(const QRTMathPointf& base, const QRTMathPointf& top, float radius, float* sag = nullptr);
    QRT3DCylinderGP* GeomCylinder() const { return static_cast<QRT3DCylinderGP*>(GetLevel(0)); } ///< the finest one
    /// Both ends and the radius. False: it has no body.
    bool GetShape(QRTMathPointf& base, QRTMathPointf& top, float& radius) const;
    float GeomSag() const { return GetSags().empty() ? 0 : GetSags().front(); }

protected:
    std::array<Ring, 2> GetEnds(QRTGraphicPrimitive& body) const override;
    std::unique_ptr<QRTOutlineBuilder> MakeOutlineBuilder() const override;
    bool IsTooShort(const QRTRender& render) const override;

private:
    QRTMathVectorf _axis;
};
