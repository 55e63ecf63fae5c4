// How far a body reaches, where its host adds up the spheres of its faces.

#include "foundation/TightSphere.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "tessellation/QRTSurfacicRep.h"

/// Whether they are all that it was given shows when somebody asks.
void QRTSurfacicRep::AddBoundingElement(const QRT3DBoundingSphere& bounds)
{
    QRT3DGeomRep::AddBoundingElement(bounds);
    _bounds.SetInvalid();
}

/// Spheres of a few large faces make a much larger one together. What the host measured by itself stays as it is.
void QRTSurfacicRep::ComputeBoundingElement(int)
{
    _bounds.SetValid();
    QRT3DBoundingSphere ofFaces;
    for (const FaceOfBody& face : _faces)
        ofFaces += {QRTMathPointf(face.face->GetSphereCenter()), face.face->GetSphereRadius(), 0};
    if (_faces.size() < 2 || ofFaces.GetCenter() != _bounds.GetCenter() || ofFaces.GetRadius() != _bounds.GetRadius())
        return;
    _bounds = QRTInternal::GetTightSphere(_bounds, [this](auto use) {
        const float* last = nullptr; // faces may share their vertices
        for (const FaceOfBody& face : _faces) {
            int allocated, count;
            float* vertices;
            face.face->GetVertices(&allocated, &vertices, &count);
            if (!vertices || count == 0) // they are on the card alone
                use({QRTMathPointf(face.face->GetSphereCenter()), face.face->GetSphereRadius(), 0});
            for (int i = 0; vertices && i < count && vertices != last; i += 3)
                use(QRT3DBoundingSphere(QRTMathPointf(vertices + i), 0, 0));
            last = allocated ? nullptr : vertices;
            face.face->ClearVertices(&allocated, &vertices, &count);
        }
    });
}
