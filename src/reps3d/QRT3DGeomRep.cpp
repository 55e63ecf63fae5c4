/*
 * Gives the base's refusals for isos and added elements, ending whatever was handed over so that
 * callers needn't clean up.
 */
#include "reps3d/QRT3DGeomRep.h"

#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"

QRT3DLineGP** QRT3DGeomRep::GeomIso(int, int* count) const
{
    *count = 0;
    return nullptr;
}

HRESULT QRT3DGeomRep::AddGeomElt(QRTGeomType, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* attributes)
{
    // Primitives are counted and get a Release, while the look is deleted and so must come from
    // new.
    if (primitive)
        primitive->Release();
    delete attributes;
    return E_FAIL;
}

HRESULT QRT3DGeomRep::AddGeomFace(QRT3DFaceGP* face, QRTGraphicAttributeSet* attributes)
{
    return QRT3DGeomRep::AddGeomElt(QRTGeomFaces, face, attributes);
}

HRESULT QRT3DGeomRep::AddGeomEdge(QRT3DEdgeGP* edge)
{
    return QRT3DGeomRep::AddGeomElt(QRTGeomBorderEdges, edge, nullptr);
}

HRESULT QRT3DGeomRep::AddGeomIso(QRT3DLineGP** lines, QRTGraphicAttributeSet* attributes, int count)
{
    // The array itself and single entries may be null.
    for (int i = 0; lines && i < count; ++i)
        if (lines[i])
            lines[i]->Release();
    delete[] lines;
    delete attributes;
    return E_FAIL;
}
