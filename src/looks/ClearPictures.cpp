/*
 * Decides whether one can see through a material because of its picture, and how much.
 * HasClearPixels is the quick test of the settings, and FindClearPicture applies it to the
 * material that wins along a chain of reps. GetOpacity samples the pixels themselves, and
 * HidesNoLines combines both with the transparency of the material.
 */
#include "looks/ClearPictures.h"

#include "basics/GetTimeInMilliseconds.h"
#include "foundation/QRTRep.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/MaterialInheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

bool HasClearPixels(const QRTGraphicMaterial& material)
{
    const QRTTexturePixelImage* const image = material.GetTextureImage();
    const bool takesOpacity =
        material.GetTextureFunction() == QRTTextureModulateAll || material.GetTextureFunction() == QRTTextureReplaceAll;
    return takesOpacity && material.GetMappingFunction() != QRTMappingReflection && image && image->IsTransparent();
}

const QRTGraphicMaterial* FindClearPicture(std::span<const QRTRep* const> way)
{
    const QRTGraphicMaterial* shown = nullptr;
    int inheritance = 0;
    for (const QRTRep* const rep : way) {
        const int own = rep->GetMaterialInheritance();
        const QRTGraphicMaterial* const material = own ? rep->GetGraphicMaterial() : nullptr;
        // A rep without inheritance or material changes nothing; otherwise its mode is weighed
        // against that of the material found so far.
        if (!material || !ReplacesMaterial(own, inheritance))
            continue;
        shown = material;
        inheritance = own;
    }
    // Only the final winner is tested. If it has no clear pixels, a clear picture further up
    // doesn't count.
    return shown && HasClearPixels(*shown) ? shown : nullptr;
}

/// Of a row or column of the picture. -1: beside it, where nothing shows.
static int FindPixel(float place, int count, QRTTextureWrapping wrapping)
{
    // Keeps the fraction: 1.25 becomes 0.25, and -0.25 becomes 0.75.
    if (wrapping == QRTTextureRepeat)
        place -= std::floor(place);
    else if (wrapping == QRTTextureClampToBorder && !(0 <= place && place <= 1))
        return -1;
    const auto size = static_cast<float>(count);
    // Place 1 in a row of 64 would give pixel 64; the clamp makes it 63, and also holds places
    // outside to the edge.
    return static_cast<int>(std::clamp(place * size, 0.f, size - 1));
}

// The material must have a texture image, as HasClearPixels makes sure.
float GetOpacity(const QRTGraphicMaterial& material, const QRTMathPoint2Df& place, const QRTMathVector2Df& size)
{
    constexpr int Samples = 256;
    constexpr unsigned Opaque = 255;
    constexpr float AlongS = 0.618034f, AlongT = 0.414214f; // far from small fractions: no pattern hides between them
    std::uint64_t until;
    const QRTTexturePixelImage* const image = material.GetTextureImage()->GetPictureAt(GetTimeInMilliseconds(), until);
    // One infinite or NaN term spoils the sum, so a single test covers all four numbers before
    // they are turned into pixel indices.
    if (!image || !std::isfinite(place.x + place.y + size.x + size.y))
        return 1;
    int width, height;
    image->GetSize(width, height);
    const QRTTextureWrapping ofS = material.GetTextureWrapping(QRTComponentS),
                             ofT = material.GetTextureWrapping(QRTComponentT);
    // Gives offsets from -0.5 up to 0.5, which centre the samples on `place`. For sample 2 along
    // S, 1.236 leaves 0.236 and so -0.264.
    const auto getAside = [](int sample, float way) { return std::fmod(way * static_cast<float>(sample), 1.f) - 0.5f; };
    unsigned sum = 0;
    for (int i = 0; i < Samples; ++i) {
        const int x = FindPixel(place.x + size.x * getAside(i, AlongS), width, ofS),
                  y = FindPixel(place.y + size.y * getAside(i, AlongT), height, ofT);
        unsigned opacity = Opaque; // as formats count that can't be read
        // A sample beside the picture adds nothing but still counts in the divisor, so it lowers
        // the mean as a clear pixel does.
        if (x < 0 || y < 0)
            continue;
        image->GetColorAtPixel(static_cast<unsigned>(x), static_cast<unsigned>(y), nullptr, nullptr, nullptr, &opacity);
        sum += opacity;
    }
    return static_cast<float>(sum) / (Samples * Opaque);
}

bool HidesNoLines(const QRTGraphicMaterial& material)
{
    const bool isGlass = material.GetMaterialPropertiesActivation() && material.GetCoefficient(QRTTransparency) > 0;
    // The rectangle covers the whole picture once. HasClearPixels has to come first, since
    // GetOpacity uses the image unchecked. A mean of exactly 0.5 still hides lines.
    return isGlass || (HasClearPixels(material) && GetOpacity(material, {0.5f, 0.5f}, {1, 1}) < 0.5f);
}

} // namespace QRTInternal
