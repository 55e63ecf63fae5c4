#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathPoint.h"

#include <string>

class QRTFont;
class QRTUnicodeString;

/// Base of the texts that are drawn with the letters of a font.
class QRT2DTextGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT2DTextGP, QRTDynamicGP)
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

protected:
    QRT2DTextGP(); ///< the default font, no character
    QRT2DTextGP(const float position[2], const QRTUnicodeString& text, QRTFont* font); ///< null: the default font

    QRTMathPoint2Df _position;
    std::u16string _text;
    QRTFont* _font = nullptr;    ///< the registry's; null: there are no fonts
    bool _hasTwinInFile = false; ///< set while reading: a stroke twin follows
};
