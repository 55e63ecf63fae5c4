#pragma once

/// What one kind of global illumination needs beside the common data.
class QRTVisGIEnvAdditionalData
{
public:
    virtual ~QRTVisGIEnvAdditionalData() = default;
};
