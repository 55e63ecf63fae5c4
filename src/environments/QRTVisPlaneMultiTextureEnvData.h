#pragma once

#include "environments/QRTVisPlaneBasicTextureEnvData.h"

/// Two images on the ground of an ambiance, and a map that tells where each of them shows.
class QRTVisPlaneMultiTextureEnvData : public QRTVisPlaneTextureEnvData
{
public:
    QRTVisPlaneBasicTextureEnvData _map, _textures[2];
    float _mirrorRatio[2] = {1, 1};
};
