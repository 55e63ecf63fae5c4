#pragma once

#include <cstdint>

class QRTPixelImage;

// Everything that the graphics driver library does for us. It is loaded by name at the first call that needs it; while
// it or an entry is missing, each function gives its neutral answer.

/// Decodes a block-compressed image. 1: `result` is a new RGB or RGBA image; 0: null.
int UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage*& result);

/// Fills outlines (x, y pairs, contour after contour) with groups of triangles. `points` and the three results are
/// malloc arrays of the caller; `points` may grow by vertices where outlines cross. Groups are triangles (4), strips (5)
/// and fans (6), indices count from 1. `option`: 0 polygons, 1 and 2 letters. `counter` comes in as 0 and goes out as the
/// number of vertices + 1.
void TesselationOpt(float** points, int contours, const int* sizes, int* groupCount, int** groupSizes, int** groupTypes,
                    int** indices, int option, std::int64_t* counter);
