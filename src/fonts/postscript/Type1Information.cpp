// What the lists of fonts show of Type 1 fonts. A font's header says it, and an optional ".inf" file knows better.

#include "fonts/QRTFontResourceError.h"
#include "fonts/postscript/PostScriptText.h"
#include "fonts/postscript/QRTType1Font.h"
#include "fonts/postscript/Type1File.h"

using namespace QRTInternal;

std::vector<EnvType1FontGeneralInformationType> QRTType1Font::sEnvType1FontGenInfo;
// Set before the rows are worked through, so the names are looked up once and a damaged font is
// not tried again until `sResetType1Environment` clears the flag.
bool QRTType1Font::sEnvType1FontGenInfoFilled = false;

namespace {

constexpr int BoldStroke = 3; // as the ".inf" file counts
// While a header holds this weight, the ".inf" file has no say over `Bold`.
constexpr int NoStrokeWeight = -1000;

// Goes from the Type 1 row over its PostScript row to the outline row. The result refers into the
// static table itself, so what is written through it stays there for later readers of that row.
EnvOutlineFontGeneralInformationType& GetOutlineRow(const EnvType1FontGeneralInformationType& font)
{
    const int row = QRTPostScriptFont::sEnvPostScriptFontGenInfo[font.PostScriptIndex].OutlineIndex;
    return QRTOutlineFont::sEnvOutlineFontGenInfo[row];
}

const EnvFontGeneralInformationType& GetRegistered(const EnvType1FontGeneralInformationType& font)
{
    return QRTFont::sEnvFontGenInfo[GetOutlineRow(font).FontIndex];
}

} // namespace

void QRTType1Font::sInitializeType1StaticData()
{
    sEnvType1FontGenInfo.clear();
    for (std::size_t row = 0; row < sEnvPostScriptFontGenInfo.size(); ++row) {
        EnvType1FontGeneralInformationType font;
        font.PostScriptIndex = static_cast<int>(row);
        if (GetRegistered(font).FileKind == QRTFontTypeType1)
            sEnvType1FontGenInfo.push_back(font);
    }
}

void QRTType1Font::sResetType1Environment()
{
    sEnvType1FontGenInfo.clear();
    sEnvType1FontGenInfoFilled = false;
    sRelatedTrueTypeFullName.clear();
}

void QRTType1Font::sReadInfGeneralInformation(EnvType1FontGeneralInformationType& font)
{
    if (font.IsInfFileSought)
        return;
    // Set before the file is read, so an error below is raised once and a second call returns at
    // once.
    font.IsInfFileSought = true;
    sInitializePostScriptStaticFontInformation(font.PostScriptIndex);
    const EnvFontGeneralInformationType& registered = GetRegistered(font);
    const std::string path = sFindCompanionFile(registered.FilePath, "inf");
    if (path.empty())
        return;
    font.HasInfFile = true;
    EnvOutlineFontHeaderType& header = *GetOutlineRow(font).Header;
    const PostScriptFile text(path);
    // A missing item leaves the weight as it is, but one without a word is damage.
    if (const auto weight = FindItem(text, "PCLStrokeWeight")) {
        if (GetWord(*weight).empty())
            QRTThrow(QRTFontResourceError(FoInBadWeight), registered.FilePath);
        header.StrokeWeight = GetInteger(*weight);
    }
    // Stands in where the file has no `MSMenuName`; an item that is there but lacks its
    // parentheses raises an error instead.
    font.MenuName = sGetNameWithoutExtension(registered);
    if (const auto item = FindItem(text, "MSMenuName")) {
        const auto name = GetEnclosed(*item, '(', ')');
        if (!name)
            QRTThrow(QRTFontResourceError(FoInBadMSMenuName), registered.FilePath);
        font.MenuName = *name;
    }
    sReadCapHeight(text, header);
}

void QRTType1Font::sReadFileItselfHeaderGeneralInformation(std::string_view text,
                                                           const EnvType1FontGeneralInformationType& font)
{
    EnvOutlineFontHeaderType& header = *GetOutlineRow(font).Header;
    // A full name marks a header that has been read. It is therefore filled last: after an error
    // in an earlier item it is still empty, and another call reads again.
    if (!header.FullName.empty())
        return;
    const EnvFontGeneralInformationType& registered = GetRegistered(font);
    const std::string_view fileName = sGetNameWithoutExtension(registered);
    // A missing key gives `absent`, a key whose value lacks its delimiters an error. From
    // "/FontName /Foo def" the pair '/' and ' ' takes "Foo".
    const auto read = [&](const char* key, char open, char close, std::string_view absent, QRTFontErrorCode malformed) {
        const auto item = FindItem(text, key);
        if (!item)
            return std::string(absent);
        const auto value = GetEnclosed(*item, open, close);
        if (!value)
            QRTThrow(QRTFontResourceError(malformed), registered.FilePath);
        return std::string(*value);
    };
    header.BaseFamilyName = read("/FamilyName", '(', ')', fileName, FoInBadFamilyName);
    header.PostScriptName = read("/FontName", '/', ' ', fileName, FoInBadFontName);
    // Without the key the stroke weight decides, 3 for "Bold" and others for "Regular". The ".inf"
    // file may set that weight, so it has to be read before.
    header.WeightName =
        read("/Weight", '(', ')', header.StrokeWeight == BoldStroke ? "Bold" : "Regular", FoInBadWeight);
    // A font without the key counts as proportional; a word other than "false" makes it fixed.
    header.Proportional = GetWord(FindItem(text, "/isFixedPitch").value_or("false")) == "false";
    if (const auto angle = FindItem(text, "/ItalicAngle"))
        header.ItalicAngle = static_cast<float>(GetReal(*angle));
    header.FullName = read("/FullName", '(', ')', fileName, FoInBadFullName);
}

void QRTType1Font::sComputeType1FontGeneralInformation()
{
    if (sEnvType1FontGenInfoFilled)
        return;
    sEnvType1FontGenInfoFilled = true;
    for (EnvType1FontGeneralInformationType& font : sEnvType1FontGenInfo) {
        // Damage stays with its own font: it is reported, the list names of that row are not
        // filled, and the loop goes on.
        try {
            sReadInfGeneralInformation(font);
            sReadFileItselfHeaderGeneralInformation(ReadType1File(GetRegistered(font).FilePath).header, font);
        } catch (const QRTFontResourceError& error) {
            sReportDamage(GetOutlineRow(font).FontIndex, error);
            continue;
        }
        EnvOutlineFontHeaderType& header = *GetOutlineRow(font).Header;
        sFillListNames(header, font.HasInfFile ? font.MenuName : header.PostScriptName, font.HasInfFile);
        // Without an ".inf" file `Bold` stays as it is after `sFillListNames`. With one, a weight
        // of 3 sets it and other weights but `NoStrokeWeight` clear it.
        if (font.HasInfFile && header.StrokeWeight != NoStrokeWeight)
            header.Bold = header.StrokeWeight == BoldStroke;
    }
}
