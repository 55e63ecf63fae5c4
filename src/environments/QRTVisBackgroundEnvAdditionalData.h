#pragma once

/// What one kind of background has beside what all have.
class QRTVisBackgroundEnvAdditionalData
{
public:
    virtual ~QRTVisBackgroundEnvAdditionalData() = default;
};
