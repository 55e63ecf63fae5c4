// What the lists of fonts show of TrueType and OpenType fonts.

#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTOutlineFont.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntTables.h"
#include "system/File.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

void SetWhereNone(std::string& text, const std::string& value)
{
    if (text.empty())
        text = value;
}

/// The file's name without its extension, for fonts that do not tell theirs.
std::string GetFallbackName(const EnvFontGeneralInformationType& font)
{
    // "Sample.ttf" with the extension "ttf" gives "Sample". If the extension is not found, the
    // whole name is kept.
    return font.FileName.substr(0, font.FileName.find("." + font.Extension));
}

// On failure the header's angle and pitch stay as they were.
HRESULT DescribePitch(const SfntFace& face, EnvOutlineFontHeaderType& header)
{
    SfntPostScriptInfo info;
    if (const HRESULT result = ReadSfntPostScriptInfo(face, info); FAILED(result))
        return result;
    header.ItalicAngle = static_cast<float>(info.italicAngle);
    header.Proportional = info.isFixedPitch == 0;
    return S_OK;
}

HRESULT DescribeWeight(const SfntFace& face, EnvOutlineFontHeaderType& header)
{
    static constexpr const char* Names[] = {"Thin", "Ultra-light", "Light",      "Regular", "Medium",
                                            "Demi", "Bold",        "Ultra-bold", "Heavy"}; // 100 to 900
    SfntStyle style;
    if (const HRESULT result = ReadSfntStyle(face, style); FAILED(result))
        return result;
    // 400 gives Names[3], "Regular". Values between the hundreds or outside 100 to 900, such as
    // 450 or 1000, are called "Regular" too.
    const bool isNamed = style.weightClass % 100 == 0 && style.weightClass >= 100 && style.weightClass <= 900;
    header.WeightName = isNamed ? Names[style.weightClass / 100 - 1] : "Regular";
    // Classes 1 to 9 become -4 to 4 with the normal width 5 at 0, which also stands for values out
    // of range.
    header.WidthClass = style.widthClass >= 1 && style.widthClass <= 9 ? style.widthClass - 5 : 0;
    return S_OK;
}

/// The family's names, and what follows from weight and angle.
void DescribeFamily(const std::string& family, EnvOutlineFontHeaderType& header)
{
    // Their order counts: "Sample Ultra-condensed" is cut at "condensed" and keeps "Sample Ultra-".
    static constexpr const char* Widths[] = {
        "compressed",      "Compressed",      "compact",        "Compact",        "narrow",          "Narrow",
        "condensed",       "Condensed",       "extended",       "Extended",       "ultra-condensed", "Ultra-condensed",
        "extra-condensed", "Extra-condensed", "semi-condensed", "Semi-condensed", "semi-expanded",   "Semi-expanded",
        "expanded",        "Expanded",        "extra-expanded", "Extra-expanded", "ultra-expanded",  "Ultra-expanded"};
    static constexpr const char* Bold[] = {"Demi", "Bold", "Ultra-bold", "Heavy"};
    constexpr std::size_t LongestFamily = 59;

    header.LongName = header.ShortName = family;
    // A reference, so the cuts below change the header's name itself.
    std::string& base = header.BaseFamilyName = family.substr(0, LongestFamily);
    // Each word is searched in what the earlier ones left, and a space before it goes as well:
    // "Sample Narrow" becomes "Sample".
    for (const char* width : Widths)
        if (const std::size_t at = base.find(width); at != std::string::npos)
            base.resize(at > 0 && base[at - 1] == ' ' ? at - 1 : at);
    // This only adds the mark: a font that ReadSfntInformation found italic stays so with an
    // upright angle. Angles up to 0.1 either way count as upright.
    if (header.ItalicAngle != header.NoItalicAngle && std::abs(header.ItalicAngle) > 0.1f)
        header.Italic = 1;
    // Needs the WeightName that DescribeWeight sets, so the font must have been read before.
    // Weight classes 600 to 900 in full hundreds count as bold.
    header.Bold = std::ranges::find(Bold, header.WeightName) != std::end(Bold);
}

} // namespace

std::vector<EnvSfntFontGeneralInformationType> ListSfntFonts(QRTFontType kind)
{
    // An entry starts without a FamilyName, which marks it as not yet read for the functions
    // below.
    std::vector<EnvSfntFontGeneralInformationType> fonts;
    const auto& rows = QRTOutlineFont::sEnvOutlineFontGenInfo;
    for (std::size_t row = 0; row < rows.size(); ++row)
        if (QRTFont::sEnvFontGenInfo[rows[row].FontIndex].FileKind == kind)
            fonts.push_back({static_cast<int>(row), std::nullopt});
    return fonts;
}

HRESULT ReadSfntInformation(EnvSfntFontGeneralInformationType& font)
{
    // The row's Header is dereferenced below without a test, so it must exist once this call
    // returns.
    QRTOutlineFont::sInitializeOutlineStaticFontInformation(font.OutlineIndex);
    EnvOutlineFontGeneralInformationType& row = QRTOutlineFont::sEnvOutlineFontGenInfo[font.OutlineIndex];
    const EnvFontGeneralInformationType& registered = QRTFont::sEnvFontGenInfo[row.FontIndex];
    EnvOutlineFontHeaderType& header = *row.Header;

    const File file(QRTOpenFile(registered.FilePath.c_str(), "rb"));
    const SfntFace face(file.get(), registered.FaceOffset);
    // Thrown before FamilyName is set, so the font still counts as unread and the next request
    // tries again.
    if (!face.IsReadable())
        QRTThrow(QRTFontResourceError(FoInNotReadable), registered.FilePath);

    QRTFontNames names;
    const HRESULT result = ReadSfntNames(face, names);
    std::string family = names.FamilyName.ConvertToString().ConvertToChar();
    header.FullName = names.FullName.ConvertToString();
    header.PostScriptName = names.PostScriptName.ConvertToString();
    const bool isOpenType = registered.FileKind == QRTFontTypeOpenType;
    // A TrueType font gets the file's name for each name it lacks. An OpenType font gets it only
    // if reading the names failed; otherwise its empty names stay empty.
    if (FAILED(result) || !isOpenType) {
        const std::string fallback = GetFallbackName(registered);
        for (std::string* name : {&family, &header.FullName, &header.PostScriptName})
            SetWhereNone(*name, fallback);
    }
    // Set before the returns below, so that a font with a damaged table counts as read and callers
    // can use the name even after a failure.
    font.FamilyName = family;
    // Either sign is enough; DescribeFamily may later add the mark because of the angle.
    header.Italic = IsSfntMarkedItalic(face) || names.SubfamilyName.SearchSubString("Italic") >= 0;
    // From here on a failure ends the work for OpenType, while a TrueType font goes on with what
    // could be read.
    if (FAILED(result) && isOpenType)
        return result;
    if (const HRESULT pitch = DescribePitch(face, header); FAILED(pitch) && isOpenType)
        return pitch;
    return DescribeWeight(face, header);
}

void TakeSfntInformation(std::vector<EnvSfntFontGeneralInformationType>& fonts, int fontIndex, QRTFontNames& names,
                         std::int16_t& pitch)
{
    const auto found = std::ranges::find_if(fonts, [&](const EnvSfntFontGeneralInformationType& font) {
        return QRTOutlineFont::sEnvOutlineFontGenInfo[font.OutlineIndex].FontIndex == fontIndex;
    });
    // For a font that is not in the list, names and pitch stay as the caller had them.
    if (found == fonts.end())
        return;
    // The result can be ignored, because FamilyName is set even when it is a failure. An
    // unreadable file throws instead, and the exception goes on to the caller.
    if (!found->FamilyName)
        ReadSfntInformation(*found);
    const EnvOutlineFontHeaderType& header = *QRTOutlineFont::sEnvOutlineFontGenInfo[found->OutlineIndex].Header;
    names.FamilyName = found->FamilyName->c_str();
    names.FullName = header.FullName.c_str();
    pitch = header.Proportional;
}

void CompleteSfntInformation(std::vector<EnvSfntFontGeneralInformationType>& fonts)
{
    for (EnvSfntFontGeneralInformationType& font : fonts) {
        EnvOutlineFontGeneralInformationType& row = QRTOutlineFont::sEnvOutlineFontGenInfo[font.OutlineIndex];
        // Inside the loop, so that one unreadable font is reported and the others are still
        // completed.
        try {
            if (!font.FamilyName)
                ReadSfntInformation(font);
            // Has to follow the reading, which sets the family name, the weight and the angle that
            // this works from.
            DescribeFamily(*font.FamilyName, *row.Header);
        } catch (const QRTFontResourceError& error) {
            QRTFont::sReportDamage(row.FontIndex, error);
        }
    }
}

} // namespace QRTInternal
