/*
 * Turns segments, polylines and lines with tangents into primitives with bounds. A segment goes
 * through BuildLine, the others through TakeLine, and both end in SetPrimitive, which replaces
 * what was there.
 */
#include "reps2d/QRT2DLineRep.h"

#include "geometry/QRT2DBoundingBox.h"
#include "primitives2d/QRT2DLineGeometryGP.h"
#include "reps2d/PointBox.h"
#include "reps2d/QRT2DLineGeometryRep.h"

void QRT2DLineRep::BuildLine(const QRTMathPoint2Df& p1, const QRTMathPoint2Df& p2)
{
    const QRTMathPoint2Df ends[] = {p1, p2};
    SetPrimitive(new QRT2DLineGP(ends, 2, 1, QRT2DLineGP::Segments), {p1.x, p2.x, p1.y, p2.y});
}

QRT2DLineRep::QRT2DLineRep(const float* points, int count, int copy, int kind, TessFlag status)
{
    TakeLine(new QRT2DLineGP(points, count, copy, kind), status);
}

QRT2DLineGeometryRep::QRT2DLineGeometryRep(const float* points, int count, const float* tangents, int copy, int kind,
                                           TessFlag status)
{
    TakeLine(new QRT2DLineGeometryGP(points, count, tangents, copy, kind), status);
}

// Takes over the line. The bounds come from the points that the line itself reports, so they fit
// what it holds.
void QRT2DLineRep::TakeLine(QRT2DLineGP* line, TessFlag status)
{
    float* points;
    int count, kind;
    line->Get(&points, &count, &kind);
    line->SetTessStatus(status);
    SetPrimitive(line, QRTInternal::GetPointBox(points, count));
}

void QRT2DLineRep::ReverseLineRoute()
{
    if (!_primitive)
        return;
    _primitive->ReverseLineRoute();
    // The same points in reverse keep their bounds, so only the look is announced.
    LookChanged();
}
