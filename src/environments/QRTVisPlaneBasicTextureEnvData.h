#pragma once

#include "system/QRTString.h"

/// What textures of a ground have in common.
class QRTVisPlaneTextureEnvData
{
public:
    virtual ~QRTVisPlaneTextureEnvData() = default;
};

/// One image on the ground of an ambiance.
class QRTVisPlaneBasicTextureEnvData : public QRTVisPlaneTextureEnvData
{
public:
    QRTString _texture; ///< the file of the image
    float _scale = 1, _rotate = 0, _translateU = 0, _translateV = 0;
};
