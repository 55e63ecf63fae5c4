#pragma once

/// Ends the font registry when the library is unloaded or the process ends.
class QRTFontStaticEnvironment
{
public:
    virtual ~QRTFontStaticEnvironment();
};
