/*
 * Chooses the material that puts images on a ground. The constructor makes a plain material for
 * one image, or takes the effect that mixes two images by a map; if the effect or an image is
 * missing, it falls back to the first of the two. Projection turns the placement of an image into
 * factors, which become planes of a plain material or parameters of the effect. As the effect is
 * shared, PrepareDraw has to run before each ground that uses it is drawn.
 */
#include "environments/GroundTexture.h"

#include "environments/QRTVisInfiniteEnvironmentExtendedData.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "mathematics/QRTMathConstants.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

/// From a point of the disc to the image: (c x + s y + u, −s x + c y + v).
struct Projection
{
    explicit Projection(const QRTVisPlaneBasicTextureEnvData& texture) : u(texture._translateU), v(texture._translateV)
    {
        constexpr float LeastScale = 0.01f;
        // The factors are divided by the scale, so a larger one makes the image larger, and 0 must
        // not get through. With a scale of 2 and 90° the point (2, 0) goes to (u, v - 1).
        const float scale = texture._scale > 0 ? texture._scale : LeastScale;
        const double angle = texture._rotate * QRTDegreeToRadian;
        c = static_cast<float>(std::cos(angle)) / scale;
        s = static_cast<float>(std::sin(angle)) / scale;
    }

    float c, s, u, v;
};

HeldMaterial MakeMaterial(QRTVisEffectResourceCache& cache, const QRTVisPlaneBasicTextureEnvData& texture)
{
    const auto image = InUse<QRTTexturePixelImage>::Take(cache.GetTexture(texture._texture));
    if (!image)
        return {};
    const HeldMaterial material(new QRTGraphicMaterial(image.Get(), QRTTextureModulate, QRTTextureLinear,
                                                       QRTTextureTrilinear, QRTMappingInEye, QRTTextureRepeat,
                                                       QRTTextureRepeat));
    const Projection p(texture);
    // The two rows of the projection; the third factor is 0, since height above the disc does not
    // count.
    material->SetPlanar(QRTComponentS, p.c, p.s, 0, p.u);
    material->SetPlanar(QRTComponentT, -p.s, p.c, 0, p.v);
    return material;
}

} // namespace

GroundTexture::GroundTexture(const QRTVisPlaneEnvExtendedData& ground)
    : _images(ground.textures), _mirrorCoefficient(ground._mirrorCoef)
{
    QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
    if (!cache)
        return;
    if (ground.textureType == QRTVisBasicPlaneTexture)
        _material = MakeMaterial(*cache, ground.texture);
    if (ground.textureType != QRTVisMultiPlaneTexture)
        return;
    _material = HeldMaterial::Take(cache->GetShader("shaderMultiTextureInfinitePlaneEnv.fx", 1));
    const QRTString* const files[] = {&_images._map._texture, &_images._textures[0]._texture,
                                      &_images._textures[1]._texture};
    for (int i = 0; i < 3; ++i)
        _heldImages[i] = InUse<QRTTexturePixelImage>::Take(cache->GetTexture(*files[i]));
    // One missing image out of three is enough to give up the effect.
    const bool hasImages =
        std::ranges::find(_heldImages, nullptr, &InUse<QRTTexturePixelImage>::Get) == std::end(_heldImages);
    if (!_material || !_material->IsShader() || !hasImages) // it would be black
        _material = MakeMaterial(*cache, _images._textures[0]);
}

void GroundTexture::PrepareDraw() const
{
    // A plain material got its projection in MakeMaterial and needs nothing here.
    if (!_material || !_material->IsShader())
        return;
    const auto setColor = [this](const char* name, float x, float y, float z, float w) {
        _material->setParameterColor(_material->getParameter(name), x, y, z, w);
    };
    const auto setImage = [&](const char* name, const char* projection, const QRTVisPlaneBasicTextureEnvData& image) {
        const Projection p(image);
        const char* const path = image._texture.ConvertToChar();
        _material->setParameterString(_material->getParameter(name), path, image._texture.GetLengthInChar());
        setColor(projection, p.c, p.s, p.u, p.v);
    };
    setColor("mirrorCoef", _mirrorCoefficient, _images._textures[0]._mirrorRatio, _images._textures[1]._mirrorRatio, 0);
    setImage("textureMap", "projectionDataMap", _images._map);
    setImage("texture1", "projectionDataTexture1", _images._textures[0]);
    setImage("texture2", "projectionDataTexture2", _images._textures[1]);
}

} // namespace QRTInternal
