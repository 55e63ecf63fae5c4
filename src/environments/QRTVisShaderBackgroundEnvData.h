#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "system/QRTString.h"

/// A background that an effect draws.
class QRTVisShaderBackgroundEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    QRTString _shaderFile;
};
