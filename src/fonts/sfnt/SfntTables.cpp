/*
 * Copies chosen fields of sfnt tables into the structures of the font classes. The readers that
 * return an HRESULT fetch a table by its tag, check with Has that it is long enough, and then read
 * fields at the offsets of SfntFields. A failed check ends the reader at once, so the order of the
 * checks decides how much of a result is filled. The functions share no state and can be called in
 * any order.
 */
#include "fonts/sfnt/SfntTables.h"

#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace QRTInternal {

using namespace SfntFields;

HRESULT ReadSfntNames(const SfntFace& face, QRTFontNames& names)
{
    QRTUnicodeString* const byIdentifier[] = {&names.LegalNotice,    &names.FamilyName, &names.SubfamilyName,
                                              &names.UniqueID,       &names.FullName,   &names.Version,
                                              &names.PostScriptName, &names.Trademark};
    const FontBytes table = face.GetTable("name");
    if (!table.Has(0, Name::Records))
        return E_FAIL;
    const int count = table.U16(Name::Count);
    const FontBytes texts = table.From(table.U16(Name::Texts));
    for (int i = 0; i < count; ++i) {
        const FontBytes record = table.From(Name::Records + i * NameRecord::Size);
        if (!record.Has(0, NameRecord::Size))
            return E_FAIL;
        const unsigned identifier = record.U16(NameRecord::Identifier);
        // The last test also keeps the index into the eight names inside the array.
        if (record.U16(NameRecord::Platform) != Windows ||
            record.U16(NameRecord::Language) != NameRecord::AmericanEnglish || identifier >= std::size(byIdentifier))
            continue;
        const FontBytes text = texts.From(record.U16(NameRecord::Offset));
        // The record counts bytes, the string UTF-16 units: 10 bytes make 5 units.
        const int length = std::max(1, record.U16(NameRecord::Length) / 2);
        if (!text.Has(0, 2 * length))
            return E_FAIL;
        std::u16string units(length, 0);
        for (int unit = 0; unit < length; ++unit)
            units[unit] = text.U16(2 * unit);
        byIdentifier[identifier]->BuildFromUTF16(units.data(), length);
    }
    return S_OK;
}

HRESULT ReadSfntStyle(const SfntFace& face, SfntStyle& style)
{
    const FontBytes table = face.GetTable("OS/2");
    if (!table.Has(OS2::UnicodeRanges, sizeof(style.unicodeRanges)))
        return E_FAIL;
    style.weightClass = table.U16(OS2::WeightClass);
    style.widthClass = table.U16(OS2::WidthClass);
    for (int i = 0; i < 4; ++i)
        style.unicodeRanges[i] = table.U32(OS2::UnicodeRanges + 4 * i);
    return S_OK;
}

bool IsSfntMarkedItalic(const SfntFace& face)
{
    const FontBytes table = face.GetTable("OS/2");
    // A table that reaches as far as the selection flags decides alone, even when it says no.
    if (table.Has(OS2::Selection, 2))
        return table.U16(OS2::Selection) & (OS2::IsItalic | OS2::IsOblique);
    return face.GetTable("head").U16(Head::MacStyle) & Head::IsItalic;
}

HRESULT ReadSfntPostScriptInfo(const SfntFace& face, SfntPostScriptInfo& info)
{
    const FontBytes table = face.GetTable("post");
    if (!table.Has(0, Post::Size))
        return E_FAIL;
    // The angle is a 16.16 fixed-point number of which the upper half alone is read: -12.5 is
    // stored as 0xFFF38000, and its upper half 0xFFF3 is -13.
    info = {table.S16(Post::ItalicAngle), table.S16(Post::UnderlinePosition), table.S16(Post::UnderlineThickness),
            table.U32(Post::IsFixedPitch)};
    return S_OK;
}

HRESULT ReadSfntMetrics(const SfntFace& face, QRTSfntFontMetrics& metrics, bool* verticalToo)
{
    const FontBytes windows = face.GetTable("OS/2");
    if (!windows.Has(0, OS2::Size))
        return E_FAIL;
    const int selection = windows.U16(OS2::Selection);
    metrics.AveCharWidth = windows.U16(OS2::AverageWidth);
    // Oblique doesn't count as italic here, unlike in IsSfntMarkedItalic.
    metrics.Italic = selection & OS2::IsItalic;
    metrics.Underlined = selection & OS2::IsUnderlined;
    metrics.StruckOut = selection & OS2::IsStruckOut;
    metrics.FirstChar = windows.U16(OS2::FirstCharacter);
    metrics.LastChar = windows.U16(OS2::LastCharacter);
    metrics.Ascent = windows.S16(OS2::WinAscent);
    metrics.Descent = windows.S16(OS2::WinDescent);
    metrics.DefaultChar = 128;
    metrics.BreakChar = 32;

    const FontBytes head = face.GetTable("head");
    if (!head.Has(Head::UnitsPerEm, 2))
        return E_FAIL;
    metrics.Height = metrics.Ascent + metrics.Descent;
    // What the Windows height has beyond the em: 1900 + 500 with 2048 units per em gives 352.
    metrics.InternalLeading = metrics.Height - head.U16(Head::UnitsPerEm);

    const FontBytes horizontal = face.GetTable("hhea");
    if (!horizontal.Has(0, LineHeader::AdvanceMax))
        return E_FAIL;
    if (verticalToo) {
        const FontBytes vertical = face.GetTable("vhea");
        *verticalToo = vertical.Has(0, LineHeader::LineGap);
        if (*verticalToo) {
            metrics.Ascent = vertical.S16(LineHeader::Ascender);
            metrics.Descent = vertical.S16(LineHeader::Descender);
            // The descender of a line header is normally negative, unlike the Windows descent, and
            // so is subtracted: 1024 and -1024 give 2048.
            metrics.Height = metrics.Ascent - metrics.Descent;
        }
    }
    const int lineHeight = horizontal.S16(LineHeader::Ascender) - horizontal.S16(LineHeader::Descender) +
                           horizontal.S16(LineHeader::LineGap);
    // With horizontal values, a line of 1900 + 500 + 67 over a height of 2400 leaves 67. A line
    // lower than the letters gives 0, not a negative leading.
    metrics.ExternalLeading = std::max(0, lineHeight - metrics.Ascent - metrics.Descent);

    const FontBytes printer = face.GetTable("PCLT");
    if (!printer.Has(0, PCLT::Size))
        return E_FAIL;
    metrics.Pitch = printer.U16(PCLT::Pitch);
    metrics.MaxCharWidth = metrics.CharSet = 0;
    return S_OK;
}

} // namespace QRTInternal
