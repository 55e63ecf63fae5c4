/*
 * Copies chosen fields from the tables that speak of a font as a whole into plain structures. Each
 * reader asks the face for a table, tests with Has that the bytes it wants are there, and only
 * then reads them at the offsets the font format fixes. The readers keep no state between calls
 * and don't depend on each other. ReadSfntMetrics alone joins several tables, and there the order
 * of steps counts, as later values are worked out from earlier ones.
 */
#include "fonts/SfntTables.h"

#include "fonts/SfntFace.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace QRTInternal {

HRESULT ReadSfntNames(const SfntFace& face, QRTFontNames& names)
{
    constexpr int Windows = 3, AmericanEnglish = 0x409;
    // A name's identifier is its index here, so the order must stay that of the font format:
    // identifier 4 fills FullName. Larger identifiers are skipped below.
    QRTUnicodeString* const byIdentifier[] = {&names.LegalNotice,    &names.FamilyName, &names.SubfamilyName,
                                              &names.UniqueID,       &names.FullName,   &names.Version,
                                              &names.PostScriptName, &names.Trademark};
    const FontBytes table = face.GetTable("name");
    if (!table.Has(0, 6))
        return E_FAIL;
    const int count = table.U16(2);
    const FontBytes texts = table.From(table.U16(4));
    for (int i = 0; i < count; ++i) {
        const FontBytes record = table.From(6 + 12 * i);
        if (!record.Has(0, 12))
            return E_FAIL;
        const unsigned identifier = record.U16(6);
        if (record.U16(0) != Windows || record.U16(4) != AmericanEnglish || identifier >= std::size(byIdentifier))
            continue;
        const FontBytes text = texts.From(record.U16(10));
        // The record counts bytes, two to a unit: 10 makes 5 units. At least one unit is read, so
        // even a length of 0 needs two bytes at the text's offset.
        const int length = std::max(1, record.U16(8) / 2);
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
    if (!table.Has(0, 58))
        return E_FAIL;
    style.weightClass = table.U16(4);
    style.widthClass = table.U16(6);
    // Four values of 4 bytes each from offset 42; the last ends at 58, the size tested above.
    for (int i = 0; i < 4; ++i)
        style.unicodeRanges[i] = table.U32(42 + 4 * i);
    return S_OK;
}

HRESULT ReadSfntPostScriptInfo(const SfntFace& face, SfntPostScriptInfo& info)
{
    const FontBytes table = face.GetTable("post");
    if (!table.Has(0, 16))
        return E_FAIL;
    // The angle is a 16.16 fixed-point number. Taking its upper half alone rounds down: -12.5 is
    // read as -13.
    info = {table.S16(4), table.S16(8), table.S16(10), table.U32(12)};
    return S_OK;
}

HRESULT ReadSfntMetrics(const SfntFace& face, QRTSfntFontMetrics& metrics, bool* verticalToo)
{
    const FontBytes windows = face.GetTable("OS/2");
    if (!windows.Has(0, 78))
        return E_FAIL;
    const int selection = windows.U16(62);
    metrics.AveCharWidth = windows.U16(2);
    metrics.Italic = selection & 1;
    metrics.Underlined = selection & 2;
    metrics.StruckOut = selection & 16;
    metrics.FirstChar = windows.U16(64);
    metrics.LastChar = windows.U16(66);
    metrics.Ascent = windows.S16(74);
    metrics.Descent = windows.S16(76);
    metrics.DefaultChar = 128;
    metrics.BreakChar = 32;

    const FontBytes head = face.GetTable("head");
    if (!head.Has(18, 2))
        return E_FAIL;
    // Here the descent counts downwards as a positive number, hence the sum: 1900 and 500 give a
    // height of 2400, and with 2048 units to the em an internal leading of 352.
    metrics.Height = metrics.Ascent + metrics.Descent;
    metrics.InternalLeading = metrics.Height - head.U16(18);

    const FontBytes horizontal = face.GetTable("hhea");
    if (!horizontal.Has(0, 10))
        return E_FAIL;
    // An earlier failure returns before this point and leaves the caller's flag untouched.
    if (verticalToo) {
        const FontBytes vertical = face.GetTable("vhea");
        *verticalToo = vertical.Has(0, 8);
        if (*verticalToo) {
            metrics.Ascent = vertical.S16(4);
            metrics.Descent = vertical.S16(6);
            metrics.Height = metrics.Ascent - metrics.Descent;
        }
    }
    const int lineHeight = horizontal.S16(4) - horizontal.S16(6) + horizontal.S16(8);
    metrics.ExternalLeading = std::max(0, lineHeight - metrics.Ascent - metrics.Descent);

    const FontBytes printer = face.GetTable("PCLT");
    if (!printer.Has(0, 10))
        return E_FAIL;
    metrics.Pitch = printer.U16(8);
    metrics.MaxCharWidth = metrics.CharSet = 0;
    return S_OK;
}

} // namespace QRTInternal
