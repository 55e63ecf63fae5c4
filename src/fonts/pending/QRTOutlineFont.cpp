// Stands in until the class is there; then the build leaves this file out.
#include "fonts/QRTOutlineFont.h"

#include "fonts/QRTOpenTypeFont.h"
#include "fonts/QRTTrueTypeFont.h"

// One row for each font that isn't a stroke font, shared by all objects of the class. A header
// stays null until it is asked for.
std::vector<EnvOutlineFontGeneralInformationType> QRTOutlineFont::sEnvOutlineFontGenInfo;
bool QRTOutlineFont::sEnvOutlineFontGenInfoFilled = false;

QRTOutlineFont::QRTOutlineFont() = default;
QRTOutlineFont::QRTOutlineFont(int index) : QRTFont(index) {}
void QRTOutlineFont::InitTextShow(const char16_t*, int) {}
void QRTOutlineFont::InitTextShow(const QRTUnicodeString&) {}
void QRTOutlineFont::LoadDescriptionList(int, const char16_t*) {}
bool QRTOutlineFont::FindGlyphNumber(char16_t, std::uint16_t&) const
{
    return false;
}

// Rebuilds the rows from the general table, dropping earlier headers. Row numbers and font indices
// differ once a stroke font is skipped: with a stroke font at index 1 of three, rows 0 and 1 stand
// for fonts 0 and 2.
void QRTOutlineFont::sInitializeOutlineStaticData()
{
    sEnvOutlineFontGenInfo.clear();
    for (std::size_t i = 0; i < sEnvFontGenInfo.size(); ++i)
        if (sEnvFontGenInfo[i].FileKind != QRTFontTypeStroke)
            sEnvOutlineFontGenInfo.push_back({static_cast<int>(i), nullptr});
}

// Takes a row number, not a font index; at() throws if there is no such row. An existing header is
// kept, so repeated calls lose nothing.
void QRTOutlineFont::sInitializeOutlineStaticFontInformation(int row)
{
    if (std::unique_ptr<EnvOutlineFontHeaderType>& header = sEnvOutlineFontGenInfo.at(row).Header; !header)
        header = std::make_unique<EnvOutlineFontHeaderType>();
}

void QRTOutlineFont::sResetOutlineEnvironment()
{
    sEnvOutlineFontGenInfo.clear();
}

// Both computations run before the search, because a row without a header is passed over. If no
// row matches, the outputs keep what the caller put in them.
void QRTOutlineFont::sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                                     int& italic, QRTString& family, int& proportional,
                                                     float& italicAngle, QRTString& weightName, QRTString& fullName,
                                                     QRTString& postScriptName)
{
    QRTTrueTypeFont::sComputeTrueTypeFontGeneralInformation();
    QRTOpenTypeFont::sComputeOpenTypeFontGeneralInformation();
    for (const EnvOutlineFontGeneralInformationType& row : sEnvOutlineFontGenInfo)
        if (row.FontIndex == index && row.Header) {
            const EnvOutlineFontHeaderType& header = *row.Header;
            longName = header.LongName.c_str();
            shortName = header.ShortName.c_str();
            bold = header.Bold;
            italic = header.Italic;
            family = header.BaseFamilyName.c_str();
            proportional = header.Proportional;
            italicAngle = header.ItalicAngle;
            weightName = header.WeightName.c_str();
            fullName = header.FullName.c_str();
            postScriptName = header.PostScriptName.c_str();
        }
}
