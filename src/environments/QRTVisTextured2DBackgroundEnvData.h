#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "system/QRTString.h"

/// A background of one image that fills the view.
class QRTVisTextured2DBackgroundEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    QRTString _textureFile;
};
