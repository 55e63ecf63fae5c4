#include "support/QRTVizDisplayContext.h"

#include <algorithm>
#include <cstdlib>

QRTVizDisplayContext::QRTVizDisplayContext()
{
    _millimetres.fill(0.13f);
    _pixels.fill(1);
    constexpr float standard[] = {0.13f, 0.35f, 0.7f, 1, 1.4f, 2, 2.3f, 2.6f}; // the last ones
    std::copy_backward(std::begin(standard), std::end(standard), _millimetres.end());
    for (unsigned short width = 1; width <= std::size(standard); ++width)
        _pixels[thicknessCount - std::size(standard) + width - 1] = width;
}

void QRTVizDisplayContext::GetLinetype(int index, unsigned short* pattern, unsigned short* ratio,
                                       unsigned short* type) const
{
    _lineTypes.Get(index, pattern, ratio, type);
}

float QRTVizDisplayContext::GetThicknessInMM(int index) const
{
    return _millimetres[index >= 1 && index <= thicknessCount ? index - 1 : 0];
}

unsigned short QRTVizDisplayContext::GetThicknessInPixel(int index) const
{
    return _pixels[index >= 1 && index <= thicknessCount ? index - 1 : 0];
}

void QRTVizDisplayContext::GetLinetypeSegments(int index, unsigned* count, float** segments) const
{
    const std::span<const float> own = _lineTypes.GetSegments(index);
    *count = static_cast<unsigned>(own.size());
    *segments = own.empty() ? nullptr : static_cast<float*>(std::malloc(own.size_bytes()));
    if (*segments)
        std::copy(own.begin(), own.end(), *segments);
    else
        *count = 0;
}
