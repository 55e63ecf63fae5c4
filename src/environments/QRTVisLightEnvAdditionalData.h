#pragma once

/// What one kind of light has beside what all have.
class QRTVisLightEnvAdditionalData
{
public:
    virtual ~QRTVisLightEnvAdditionalData() = default;
};
