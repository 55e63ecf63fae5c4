/*
 * Builds a polygon primitive whose bounds come from the given points.
 */
#include "reps2d/QRT2DPolygonRep.h"

#include "reps2d/PointBox.h"

QRT2DPolygonRep::QRT2DPolygonRep(const float* points, int count, int fill)
{
    SetPrimitive(new QRT2DPolygonGP(points, count, fill), QRTInternal::GetPointBox(points, count));
}
