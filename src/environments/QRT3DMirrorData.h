#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepWeakRef.h"
#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTRef.h"

#include <vector>

class QRT3DBagRep;
class QRT3DMirrorGP;
class QRT3DMirrorRep;
class QRT3DViewpoint;
class QRTSupport;

/// One mirror of a scene: where it lies there, and how the scene is reflected in it. It outlives its rep, and then answers
/// nothing.
class QRT3DMirrorData : public QRTVizBaseIUnknown
{
public:
    /// The path, from the top of the scene, is copied; the matrix leads from the rep to the scene. Each may be null.
    static QRT3DMirrorData* Create(QRT3DMirrorRep* rep, QRTRepPath* path, const QRT4x4Matrix* matrix)
    {
        return new QRT3DMirrorData(rep, path, matrix);
    }

    void Update(const QRT4x4Matrix* matrix); ///< call it when the mirror has moved
    QRT3DMirrorRep* GiveRep() const;
    QRTRepPath* GiveRepPath() const { return _path.Get(); }
    void GetClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const; ///< the plane in which the mirror lies
    const QRT4x4Matrix& GetTransfoMatrix() const { return _reflection; }
    const QRT4x4Matrix& GetInverseTransfoMatrix() const { return _inverse; }
    int IsBlurred() const; ///< the number of passes that blur it; 0: it is sharp
    int IsLinkToGP(const QRT3DMirrorGP* gp) const;
    /// The part of the window whose reflections it shows, in pixels from the upper left corner. Empty: one doesn't see it.
    QRT2DBoundingBox FindPartOfWindow(const QRT3DViewpoint& view, const QRTSupport& support) const;

    /// A view from behind the mirror. It shows what the mirror reflects, and `bag` too. The caller owns it.
    QRT3DViewpoint* CreateMirrorViewpoint(const QRT3DViewpoint& source, QRT3DBagRep* bag) const;

private:
    QRT3DMirrorData(QRT3DMirrorRep* rep, QRTRepPath* path, const QRT4x4Matrix* matrix);

    QRTRep_WR _rep;
    QRTRef<QRTRepPath> _path;
    QRT4x4Matrix _reflection, _inverse;
    QRTMathPointf _clipPoint;
    QRTMathVectorf _clipNormal{1, 0, 0};
    std::vector<QRTMathPoint> _border; // points round the whole surface of the mirror
};
