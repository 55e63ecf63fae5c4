#pragma once

#include "environments/QRTVisBackgroundEnvAdditionalData.h"
#include "system/QRTString.h"

/// An image that fills the view.
class QRTVisTextured2DBackgroundEnvData : public QRTVisBackgroundEnvAdditionalData
{
public:
    QRTString _textureFile;
};
