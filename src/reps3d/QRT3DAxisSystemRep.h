#pragma once

#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DFixedPlanGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "reps3d/QRT3DCustomRep.h"

/// An axis system of the model: its origin, its axes and its planes, or one plane alone. A setting tells how large it is on the
/// screen.
class QRT3DAxisSystemRep : public QRT3DCustomRep
{
    QRTDeclareClass(QRT3DAxisSystemRep, QRT3DCustomRep)
    friend class QRTDmuAccess;

public:
    QRT3DAxisSystemRep(); ///< has no content yet
    QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& x, const QRTMathDirectionf& y,
                       const QRTMathDirectionf& z);
    QRT3DAxisSystemRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                       const QRTMathDirectionf& second); ///< makes a single plane
    static QRT3DAxisSystemRep* CreateRep() { return new QRT3DAxisSystemRep; }
    static QRT3DAxisSystemRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& x,
                                         const QRTMathDirectionf& y, const QRTMathDirectionf& z);
    static QRT3DAxisSystemRep* CreateRep(const QRTMathPointf& origin, const QRTMathDirectionf& first,
                                         const QRTMathDirectionf& second);

    // A system answers null for the functions of a plane, and a plane for those of a system
    QRT3DMarkerGP* GetOrigin() const { return Get<QRT3DMarkerGP>(System, 0); }
    QRT3DFixedArrowGP* GetXAxis() const { return Get<QRT3DFixedArrowGP>(System, 1); }
    QRT3DFixedArrowGP* GetYAxis() const { return Get<QRT3DFixedArrowGP>(System, 2); }
    QRT3DFixedArrowGP* GetZAxis() const { return Get<QRT3DFixedArrowGP>(System, 3); }
    QRT3DFixedPlanGP* GetXYPlane() const { return Get<QRT3DFixedPlanGP>(System, 4); }
    QRT3DFixedPlanGP* GetYZPlane() const { return Get<QRT3DFixedPlanGP>(System, 5); }
    QRT3DFixedPlanGP* GetXZPlane() const { return Get<QRT3DFixedPlanGP>(System, 6); }
    QRT3DFixedPlanGP* GetPlane() const { return Get<QRT3DFixedPlanGP>(Plane, 0); }
    int IsMonoPlane() const { return _kind; } ///< 1: it is a plane, 0: it is a system, -1: it has no content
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
