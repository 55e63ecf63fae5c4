#pragma once

#include "environments/QRTVisGIEnvAdditionalData.h"

/// Light that comes from everywhere, imitated by further lights: how much goes to all places, to one at the eye, and to one
/// against the others.
class QRTVisFacticeLightsGIEnvData : public QRTVisGIEnvAdditionalData
{
public:
    float _kAmb = 0.75f, _kAmbEye = 0.25f, _kAmbLight = 0.5f;
};
