/*
 * Builds the reflecting face with a point and the normal of its plane, and keeps the reps that it
 * is to reflect. Those sit in a bag that the first AddMirroredRep creates and EmptyMirroredRep
 * destroys. No bag at all stands for the whole scene, so the bag must go, not merely lose its
 * children, to return to that state.
 */
#include "reps3d/QRT3DMirrorRep.h"

#include "foundation/QRTRepPath.h"
#include "mathematics/QRTMathDirection.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "reps3d/ShapeDrawing.h"

#include <algorithm>
#include <vector>

QRT3DMirrorRep::QRT3DMirrorRep(const float* vertices, int nbVertices, const float* normals, const int* triangles,
                               int nbTriangles, const int* strips, int nbStrips, const int* stripLengths,
                               const int* fans, int nbFans, const int* fanLengths)
{
    constexpr int Dimension = 3;
    // The face is flat, so its first normal serves for the plane. Without normals the default (1,
    // 0, 0) stays.
    if (normals)
        _normal = QRTMathDirectionf(QRTMathVectorf(normals));
    if (nbVertices > 0 && vertices)
        _point = QRTMathPointf(vertices);
    // One zero for each vertex float, as the texture coordinates have three dimensions too. A
    // negative count gives an empty array: turned into a size, it would be huge.
    const std::vector<float> textures(std::max(nbVertices, 0));
    _surface.reset(new QRT3DMirrorGP(vertices, nbVertices, normals, triangles, nbTriangles, strips, nbStrips,
                                     stripLengths, fans, nbFans, fanLengths, textures.data(), Dimension));
    _surface->ComputeBox();
    SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(_surface->GetSphereCenter()), _surface->GetSphereRadius(), 0));
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    SetGraphicAttributeSet(look);
}

QRT3DMirrorRep::~QRT3DMirrorRep()
{
    EmptyMirroredRep();
}

QRT3DMirrorRep* QRT3DMirrorRep::CreateRep(const float* vertices, int nbVertices, const float* normals,
                                          const int* triangles, int nbTriangles, const int* strips, int nbStrips,
                                          const int* stripLengths, const int* fans, int nbFans, const int* fanLengths)
{
    return new QRT3DMirrorRep(vertices, nbVertices, normals, triangles, nbTriangles, strips, nbStrips, stripLengths,
                              fans, nbFans, fanLengths);
}

void QRT3DMirrorRep::GetMirrorCoord(QRTMathPointf& point, QRTMathVectorf& normal) const
{
    point = _point;
    normal = _normal;
}

void QRT3DMirrorRep::AddMirroredRep(const QRTRepPath& path)
{
    if (!_mirroredReps)
        _mirroredReps = new QRT3DBagRep;
    // The mirror works on its own copy, so marking it as in the scene leaves the caller's path
    // alone.
    const auto own = QRTRef<QRTRepPath>::Take(new QRTRepPath(path));
    own->SetAsInScene(1);
    _mirroredReps->AddChild(*new QRTVizBasePathElementRep(own.Get(), 0));
}

void QRT3DMirrorRep::DefineMirroredRep(const QRTRepPath& path)
{
    EmptyMirroredRep();
    AddMirroredRep(path);
}

void QRT3DMirrorRep::EmptyMirroredRep()
{
    // The member is null before the bag ends, so nothing that runs meanwhile can reach the bag
    // through this mirror, and a second call does nothing.
    if (QRT3DBagRep* const bag = std::exchange(_mirroredReps, nullptr))
        bag->Destroy();
}

void QRT3DMirrorRep::SetBlurring(float level, unsigned numPass)
{
    _surface->SetBlurring(level, numPass);
    SetInvalid();
}

void QRT3DMirrorRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    if (mapping)
        _surface->ComputeTextureCoordinates(*mapping);
}

void QRT3DMirrorRep::DrawShading(QRTRender& render, int inside)
{
    if (OkToDraw(render, &inside))
        QRTInternal::DrawShape(render, *this, _surface.get());
}
