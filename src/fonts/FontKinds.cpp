// The kinds of fonts that there are. A new one is a class and its lines here.

#include "fonts/FontKinds.h"

#include "fonts/postscript/QRTCIDFont.h"
#include "fonts/postscript/QRTType1Font.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/QRTTrueTypeCollectionFont.h"
#include "fonts/sfnt/QRTTrueTypeFont.h"
#include "fonts/stroke/QRTStrokeFont.h"

#include <algorithm>

namespace QRTInternal {

namespace {

// Makes a plain function pointer for the table out of a class, which must derive from QRTFont and
// be constructible from an int.
template <class Font>
std::unique_ptr<QRTFont> Load(int index)
{
    return std::make_unique<Font>(index);
}

// Stroke fonts can't use Load, because their file is read here, right after construction.
std::unique_ptr<QRTFont> LoadStrokeFont(int index)
{
    auto font = std::make_unique<QRTStrokeFont>(index);
    font->ReadStrokeFontFile();
    return font;
}

// The order matters twice. GetFontKinds hands the kinds out as they stand here, so one whose
// tables rest on another's goes behind it, and GetFontKind falls back to the last entry, so Type 1
// must stay at the end. The two bases have neither extensions nor `load`: a search can't pick
// them, but code that walks the span must expect null members. The type is no unique key, as two
// entries share QRTFontTypeTrueType.
constexpr FontKind Kinds[] = {
    // Bases of several kinds
    {.buildTables = QRTOutlineFont::sInitializeOutlineStaticData,
     .resetTables = QRTOutlineFont::sResetOutlineEnvironment,
     .getInformation = QRTOutlineFont::sGetFontOtherGeneralInformation},
    {.buildTables = QRTPostScriptFont::sInitializePostScriptStaticData,
     .resetTables = QRTPostScriptFont::sResetPostScriptEnvironment},

    {.type = QRTFontTypeStroke, .extensions = {"font", "FONT"}, .load = LoadStrokeFont},
    {.type = QRTFontTypeTrueType,
     .extensions = {"ttf", "TTF", "tte", "TTE"},
     .addition = " (TrueType)",
     .load = Load<QRTTrueTypeFont>,
     .buildTables = QRTTrueTypeFont::sInitializeTrueTypeStaticData,
     .resetTables = QRTTrueTypeFont::sResetTrueTypeEnvironment,
     .completeInformation = QRTTrueTypeFont::sComputeTrueTypeFontGeneralInformation},
    {.type = QRTFontTypeTrueType,
     .extensions = {"ttc", "TTC"},
     .addition = " (TrueType)",
     .load = Load<QRTTrueTypeCollectionFont>,
     .countFaces = QRTTrueTypeCollectionFont::sGetEmbeddedFontCount,
     .getFaceOffset = QRTTrueTypeCollectionFont::sGetFontOffset},
    {.type = QRTFontTypeOpenType,
     .extensions = {"otf", "OTF"},
     .addition = " (OpenType)",
     .load = Load<QRTOpenTypeFont>,
     .buildTables = QRTOpenTypeFont::sInitializeOpenTypeStaticData,
     .resetTables = QRTOpenTypeFont::sResetOpenTypeEnvironment,
     .completeInformation = QRTOpenTypeFont::sComputeOpenTypeFontGeneralInformation,
     .forgetFont = QRTOpenTypeFont::sForgetFont},
    {.type = QRTFontTypeCID,
     .extensions = {"cid", "CID"},
     .load = Load<QRTCIDFont>,
     .buildTables = QRTCIDFont::sInitializeCIDStaticData,
     .resetTables = QRTCIDFont::sResetCIDEnvironment,
     .completeInformation = QRTCIDFont::sComputeCIDFontGeneralInformation},
    {.type = QRTFontTypeType1, // with whatever extension nobody else claims
     .load = Load<QRTType1Font>,
     .buildTables = QRTType1Font::sInitializeType1StaticData,
     .resetTables = QRTType1Font::sResetType1Environment,
     .completeInformation = QRTType1Font::sComputeType1FontGeneralInformation},
};

} // namespace

std::span<const FontKind> GetFontKinds()
{
    return Kinds;
}

// Compares the text exactly, with case and without a dot: "ttf" and "TTF" find TrueType, while
// "Ttf" or ".ttf" matches nothing and gets the last entry, Type 1. So there is no failure to
// report, and the reference, into a static table, stays valid.
const FontKind& GetFontKind(std::string_view extension)
{
    const auto found = std::ranges::find_if(Kinds, [&](const FontKind& kind) {
        return std::ranges::find(kind.extensions, extension) != kind.extensions.end();
    });
    return found != std::end(Kinds) ? *found : std::end(Kinds)[-1];
}

} // namespace QRTInternal
