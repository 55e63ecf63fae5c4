/*
 * Answers queries about line types and thicknesses from two tables of its own, and hands out the
 * segments of a line type as a copy.
 */
#include "support/QRTVizDisplayContext.h"

#include <algorithm>
#include <cstdlib>

void QRTVizDisplayContext::GetLinetype(int index, unsigned short* pattern, unsigned short* ratio,
                                       unsigned short* type) const
{
    _lineTypes.Get(index, pattern, ratio, type);
}

float QRTVizDisplayContext::GetThicknessInMM(int index) const
{
    return _thicknesses.GetMillimetres(index);
}

unsigned short QRTVizDisplayContext::GetThicknessInPixel(int index) const
{
    return static_cast<unsigned short>(_thicknesses.GetPixels(index));
}

void QRTVizDisplayContext::GetLinetypeSegments(int index, unsigned* count, float** segments) const
{
    // The copy comes from malloc, so the caller gives it back with free. When no memory is left,
    // the answer is null and 0, as for a line type without segments.
    const std::span<const float> own = _lineTypes.GetSegments(index);
    *count = static_cast<unsigned>(own.size());
    *segments = own.empty() ? nullptr : static_cast<float*>(std::malloc(own.size_bytes()));
    if (*segments)
        std::copy(own.begin(), own.end(), *segments);
    else
        *count = 0;
}
