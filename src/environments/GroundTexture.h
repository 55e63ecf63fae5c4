#pragma once

#include "environments/QRTVisPlaneMultiTextureEnvData.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"

struct QRTVisPlaneEnvExtendedData;

namespace QRTInternal {

/// What a ground shows beside its colours: an image, or two that an effect mixes. It lies on the disc as that is, and grows
/// with it.
class GroundTexture
{
public:
    GroundTexture() = default; ///< the ground shows its colours alone
    explicit GroundTexture(const QRTVisPlaneEnvExtendedData& ground);

    /// Null: the ground shows its colours alone, maybe since the images are missing.
    QRTGraphicMaterial* GetMaterial() const { return _material.Get(); }
    void PrepareDraw() const; ///< sets the values of the effect for this ground, since all grounds share it

private:
    HeldMaterial _material;
    QRTVisPlaneMultiTextureEnvData _images;     // the images that the effect mixes
    InUse<QRTTexturePixelImage> _heldImages[3]; // drivers find them by name
    float _mirrorCoefficient = 0;
};

} // namespace QRTInternal
