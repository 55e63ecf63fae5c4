#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "system/QRTString.h"

/// Image files all around.
class QRTVisTexturedBackgroundEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    QRTString _textureFiles[6]; ///< top, bottom, front, back, right, left
};
