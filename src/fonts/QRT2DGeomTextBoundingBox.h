#pragma once

#include "geometry/QRT2DBoundingBox.h"

/// The frame of a text, turned with it, from its baseline to its reference line; descenders and accents hang out. The box
/// holds the cells of its letters.
struct QRT2DGeomTextBoundingBox
{
    QRT2DBoundingBox Box;
    QRTMathPoint2Df Corners[5]; ///< the fifth repeats the first
    QRTMathPoint2Df Start, GlyphOrigin;
    float AngleRadians = 0, AxisAngle = 0, Length = 0;
    float Bottom = 0, Middle = 0, Reference = 0, Top = 0, ExtentHeight = 0;
};
