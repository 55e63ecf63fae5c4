#include "tessellation/QRTVizUVServices.h"

#include <atomic>

// --- Quality ---------------------------------------------------------------------------------------------------------

namespace {

constexpr float Finest = 1, Coarsest = 32;

std::atomic<float> quality = 4;

} // namespace

float QRTVizGetUVQuality()
{
    return quality;
}

void QRTVizSetUVQuality(float pixels)
{
    quality = pixels;
}

HRESULT QRTVizIncreaseUVQuality()
{
    if (quality <= Finest)
        return E_FAIL;
    quality = quality / 2;
    return S_OK;
}

HRESULT QRTVizDecreaseUVQuality()
{
    if (quality >= Coarsest)
        return E_FAIL;
    quality = quality * 2;
    return S_OK;
}
