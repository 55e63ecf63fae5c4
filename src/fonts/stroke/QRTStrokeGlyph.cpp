/*
 * Places a glyph's points through the matrix and offset, then appends the stroke sizes that divide
 * them into polylines.
 */
#include "fonts/stroke/QRTStrokeGlyph.h"

void QRTStrokeGlyph::AppendPolylines(const float offset[2], const float matrix[4],
                                     QRT2DGeomTextPolylineList& list) const
{
    for (const Point point : Points)
        list.Points.push_back(sTransformPoint(offset, matrix, point.x, point.y));
    list.ContourSizes.insert(list.ContourSizes.end(), StrokeSizes.begin(), StrokeSizes.end());
}
