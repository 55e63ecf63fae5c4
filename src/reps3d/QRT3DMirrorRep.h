#pragma once

#include "foundation/OwnPrimitive.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "reps3d/QRT3DRep.h"

class QRT3DBagRep;

/// A flat mirror. It reflects the whole scene, or only the reps that it was told. Call ActivateMirroring(1) of the support to see
/// that: before, the mirror is an opaque face.
///
/// The colour of that face stays as a veil over what the mirror reflects. A black mirror has no veil. A mirror that got no colour
/// is black, and nearly white on dark backgrounds.
///
/// A mirror may hang in several bags, and reflects in each place what stands before it there. A view shows up to 255 such places.
class QRT3DMirrorRep : public QRT3DRep
{
    QRTDeclareClass(QRT3DMirrorRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    /// The arguments are those of a flat QRT3DFaceGP: vertices are counted in floats, and an index is the place of a vertex's x
    /// among them.
    QRT3DMirrorRep(const float* vertices, int nbVertices, const float* normals, const int* triangles, int nbTriangles,
                   const int* strips, int nbStrips, const int* stripLengths, const int* fans, int nbFans,
                   const int* fanLengths);
    QRT3DMirrorRep(const QRT3DMirrorRep&) = delete;
    QRT3DMirrorRep& operator=(const QRT3DMirrorRep&) = delete;
    ~QRT3DMirrorRep() override;
    static QRT3DMirrorRep* CreateRep(const float* vertices, int nbVertices, const float* normals, const int* triangles,
                                     int nbTriangles, const int* strips, int nbStrips, const int* stripLengths,
                                     const int* fans, int nbFans, const int* fanLengths);

    void GetMirrorCoord(QRTMathPointf& point, QRTMathVectorf& normal) const; ///< a point of its plane, and the normal
    int IsLinkToGP(const QRT3DMirrorGP* gp) const { return gp && gp == _surface.get(); }
    QRT3DMirrorGP& GetSurface() const { return *_surface; }

    // The reps that it reflects: the last rep of each path, with all below it, in the place to which the path leads
    void AddMirroredRep(const QRTRepPath& path);
    void DefineMirroredRep(const QRTRepPath& path); ///< reflects this rep alone
    void EmptyMirroredRep();                        ///< reflects the whole scene again
    QRT3DBagRep* GetMirroredReps() const { return _mirroredReps; }

    void SetBlurring(float level, unsigned numPass); ///< with level 0 the image is sharp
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
