/*
 * Keeps all points in one marker primitive, takes the bounds from the same points, and leaves the
 * drawing to the shared function for shapes.
 */
#include "reps3d/QRT3DCloudOfPointsRep.h"

#include "geometry/CreateBoundingSphere.h"
#include "reps3d/ShapeDrawing.h"

QRT3DCloudOfPointsRep::QRT3DCloudOfPointsRep(float* points, int count, QRTSymbolType symbol)
{
    Build(points, count, symbol);
}

QRT3DCloudOfPointsRep::QRT3DCloudOfPointsRep(float* points, int count, QRTSymbolType symbol,
                                             QRTModelIdentificator& identificator, void* controller)
    : QRT3DRep(identificator, controller)
{
    Build(points, count, symbol);
}

void QRT3DCloudOfPointsRep::Build(float* points, int count, QRTSymbolType symbol)
{
    _marker.reset(new QRT3DMarkerGP(points, count, symbol, 1));
    float centre[3] = {}, radius = 0;
    // The count is that of the floats: 10 points pass 30.
    CreateBoundingSphere(centre, &radius, points, 3 * count, 0);
    SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(centre), radius, 0));
}

void QRT3DCloudOfPointsRep::SetSymbolType(QRTSymbolType symbol)
{
    if (!_marker)
        return;
    float* points;
    int count;
    QRTSymbolType former;
    // The new marker is complete before reset lets go of the former one, whose points it reads.
    // The bounds stay, since no point moves.
    _marker->Get(&points, &count, &former);
    _marker.reset(new QRT3DMarkerGP(points, count, symbol, 1)); // frames may still read the former one
}

void QRT3DCloudOfPointsRep::DrawShading(QRTRender& render, int inside)
{
    if (OkToDraw(render, &inside))
        QRTInternal::DrawShape(render, *this, _marker.get());
}
