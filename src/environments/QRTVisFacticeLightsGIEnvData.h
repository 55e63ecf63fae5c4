#pragma once

#include "environments/QRTVisGIEnvAdditionalData.h"

/// Imitates light that comes from everywhere by additional lights. The numbers tell how much of it reaches all places alike, how
/// much comes from a light at the eye, and how much from a light that shines against the others.
class QRTVisFacticeLightsGIEnvData : public QRTVisGIEnvAdditionalData
{
public:
    float _kAmb = 0.75f, _kAmbEye = 0.25f, _kAmbLight = 0.5f;
};
