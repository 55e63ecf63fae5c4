#pragma once

#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DCustomRep.h"

/// An axis system of the model: its origin, axes and planes, or one plane alone. On the screen it has the size of the
/// setting for axis systems; once that has changed, the planes stand 5 mm beyond the axes.
class QRT3DAxisSystemRep : public QRT3DCustomRep
{
    QRTDeclareClass(QRT3DAxisSystemRep, QRT3DCustomRep)
    friend class QRTDmuAccess;

public:
    QRT3DAxisSystemRep(); ///< without content
    QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& x, const QRTMathDirectionf& y,
                       const QRTMathDirectionf& z);
    QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                       const QRTMathDirectionf& second); ///< a plane
    static QRT3DAxisSystemRep* CreateRep() { return new QRT3DAxisSystemRep; }
    static QRT3DAxisSystemRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& x,
                                         const QRTMathDirectionf& y, const QRTMathDirectionf& z);
    static QRT3DAxisSystemRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                         const QRTMathDirectionf& second);

    // Null for the other kind
    QRT3DMarkerGP* GetOrigin() const { return Get<QRT3DMarkerGP>(System, 0); }
    QRT3DFixedArrowGP* GetXAxis() const { return Get<QRT3DFixedArrowGP>(System, 1); }
    QRT3DFixedArrowGP* GetYAxis() const { return Get<QRT3DFixedArrowGP>(System, 2); }
    QRT3DFixedArrowGP* GetZAxis() const { return Get<QRT3DFixedArrowGP>(System, 3); }
    QRT3DFixedPlanGP* GetXYPlane() const { return Get<QRT3DFixedPlanGP>(System, 4); }
    QRT3DFixedPlanGP* GetYZPlane() const { return Get<QRT3DFixedPlanGP>(System, 5); }
    QRT3DFixedPlanGP* GetXZPlane() const { return Get<QRT3DFixedPlanGP>(System, 6); }
    QRT3DFixedPlanGP* GetPlane() const { return Get<QRT3DFixedPlanGP>(Plane, 0); }
    int IsMonoPlane() const { return _kind; } ///< -1 without content
    int GetAxisSystemLength() const { return _length; }

    void DrawShading(QRTRender& render, int inside) override;

protected:
    bool IsWanted(int, QRTRender&) const override { return true; }

private:
    enum Kind : std::int32_t { Undecided = -1, System = 0, Plane = 1 };

    template <class Primitive>
    Primitive* Get(Kind kind, int i) const
    {
        return _kind == kind ? static_cast<Primitive*>(GetGP(i)) : nullptr;
    }
    void SetBounds(const QRTMathPointf& origin, int size);
    void FollowSetting();

    std::int32_t _length;
    Kind _kind = Undecided;
};
