#pragma once

#include "environments/QRTVisPlaneBasicTextureEnvData.h"

/// Two images on the ground of an ambiance, and a map that tells where each of them shows.
class QRTVisPlaneMultiTextureEnvData : public QRTVisPlaneTextureEnvData
{
public:
    struct Texture : QRTVisPlaneBasicTextureEnvData
    {
        float _mirrorRatio = 1;
    };
    QRTVisPlaneBasicTextureEnvData _map;
    Texture _textures[2];
};
