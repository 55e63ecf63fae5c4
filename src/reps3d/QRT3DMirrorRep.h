#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "reps3d/QRT3DRep.h"

class QRT3DBagRep;

/// A flat mirror. It reflects the whole scene, or the reps that it was told, once ActivateMirroring(1) of the support is
/// called; until then it is an opaque face of its own colour. Without one it is black, and nearly white on dark backgrounds.
/// That colour, in the light that falls on the mirror, stays as a veil over what it reflects: black glass has none.
/// Under several bags it reflects in each place what stands before it there. A view shows up to 255 of these places.
class QRT3DMirrorRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DMirrorRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    /// A flat face, with its arguments: vertices are counted in floats, and indices are places among them.
    QRT3DMirrorRep(const float* vertices, int nbVertices, const float* normals, const int* triangles, int nbTriangles,
                   const int* strips, int nbStrips, const int* stripLengths, const int* fans, int nbFans,
                   const int* fanLengths);
    QRT3DMirrorRep(const QRT3DMirrorRep&) = delete;
    QRT3DMirrorRep& operator=(const QRT3DMirrorRep&) = delete;
    ~QRT3DMirrorRep() override;
    static QRT3DMirrorRep* CreateRep(const float* vertices, int nbVertices, const float* normals, const int* triangles,
                                     int nbTriangles, const int* strips, int nbStrips, const int* stripLengths,
                                     const int* fans, int nbFans, const int* fanLengths);

    void GetMirrorCoord(QRTMathPointf& point, QRTMathVectorf& normal) const; ///< of its plane
    int IsLinkToGP(const QRT3DMirrorGP* gp) const { return gp && gp == _surface.get(); }
    QRT3DMirrorGP& GetSurface() const { return *_surface; }

    // What it reflects: each path's last rep, as the scene shows it, with all that hangs below
    void AddMirroredRep(const QRTRepPath& path);
    void DefineMirroredRep(const QRTRepPath& path); ///< this alone
    void EmptyMirroredRep();                        ///< the whole scene again
    QRT3DBagRep* GetMirroredReps() const { return _mirroredReps; }

    void SetBlurring(float level, unsigned numPass); ///< level 0: sharp
    float GetBlurringLevel() const { return _surface->GetBlurringLevel(); }
    unsigned GetBlurringNumPass() const { return _surface->GetBlurringNumPass(); }

    void UpdateTextureCoordinates(QRTMappingOperator* mapping) override;
    void DrawShading(QRTRender& render, int inside) override;

private:
    QRTMathPointf _point;
    QRTMathVectorf _normal{1, 0, 0};
    QRTInternal::OwnPrimitive<QRT3DMirrorGP> _surface;
    QRT3DBagRep* _mirroredReps = nullptr;
};
