#pragma once

#include "environments/QRTVisGIEnvAdditionalData.h"

/// Light that comes from everywhere equally.
class QRTVisUniformGIEnvData : public QRTVisGIEnvAdditionalData
{};
