#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "system/QRTString.h"

/// A background of six images round the scene.
class QRTVisTexturedBackgroundEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    QRTString _textureFiles[6]; ///< the files for top, bottom, front, back, right and left
};
