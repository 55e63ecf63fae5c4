#pragma once

#include "fonts/sfnt/QRTOpenTypeFont.h"

/// A face of a TrueType collection. The registry lists each face as a font of its own.
class QRTTrueTypeCollectionFont : public QRTOpenTypeFont
{
    QRTDeclareClass(QRTTrueTypeCollectionFont, QRTOpenTypeFont)
public:
    explicit QRTTrueTypeCollectionFont(int index, unsigned collectionIndex = 0);
    QRTTrueTypeCollectionFont() = default;

    static int sGetEmbeddedFontCount(const char* path); ///< 1: a single font; 0: not readable, which is reported

    /// Where the table directory of a face begins. A face that the collection does not have is the first one.
    static std::uint32_t sGetFontOffset(int face, const char* path);
    /// Where the table directory of a registered face begins: "x_2.ttc" is the face 2 of "x.ttc".
    static std::uint32_t sGetFontOffset(const char* name, const char* path);

private:
    unsigned _CollectionIndex = 0;
};
