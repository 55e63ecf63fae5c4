/*
 * Finds the glyph for one character, in the given font or in one linked to it, and reads its
 * extent and outline from whichever font that is. The constructor settles font and index once, and
 * the later reads rely on that pair. Depending on the owning font, outlines come from CFF
 * charstrings or from TrueType data.
 */
#include "fonts/sfnt/QRTOpenTypeGlyph.h"

#include "fonts/postscript/CFFFontSet.h"
#include "fonts/postscript/Type2Charstring.h"
#include "fonts/sfnt/GlyfOutline.h"
#include "fonts/sfnt/QRTOpenTypeFont.h"
#include "fonts/sfnt/SfntFace.h"
#include "fonts/sfnt/SfntFields.h"

#include <algorithm>

using namespace QRTInternal;

QRTOpenTypeGlyph::QRTOpenTypeGlyph(QRTOpenTypeFont* font, char16_t code) : QRTSfntGlyph(code), _font(font)
{
    font->GetFace()->GetGlyphIndex(code, _glyphIndex);
    // Code 0 stands for the missing character itself and is not searched for along the links.
    if (code && _glyphIndex < 1) {
        QRTOpenTypeFont* const linked = font->GetAssociatedFontForCodeChar(code, _glyphIndex);
        _isFromLinkedFont = linked;
        if (linked)
            _font = linked;
        else
            _glyphIndex = -1;
    }
    // Must come after the search, so that the metrics are those of the font that supplies the
    // glyph.
    CopyMetrics(*_font);
}

HRESULT QRTOpenTypeGlyph::GetVerticalExtent(int& top, int& bottom, int& advance, int& reserved)
{
    top = bottom = advance = reserved = 0;
    // For a CFF font the extent is known only once the outline is loaded; a TrueType glyph record
    // states it directly.
    if (_font->isCFFTablePresent()) {
        if (const HRESULT result = Load(); FAILED(result))
            return result;
        top = GetLoadedOutline().top;
        bottom = GetLoadedOutline().bottom;
        advance = GetLoadedOutline().advanceWidth;
        return S_OK;
    }
    const SfntFace& face = *_font->GetFace();
    // An index of -1 is read as glyph 0, the font's shape for missing characters.
    const int glyph = std::max(_glyphIndex, 0);
    FontBytes record;
    if (const HRESULT result = face.GetGlyphRecord(glyph, record); FAILED(result))
        return result;
    top = record.S16(SfntFields::Glyph::YMax);
    bottom = record.S16(SfntFields::Glyph::YMin);
    advance = face.GetAdvance(glyph);
    return S_OK;
}

HRESULT QRTOpenTypeGlyph::GetCompositeInfo(int& isComposite, int& count, QRTRawCollint& contourCounts)
{
    // Only the list is cut: 60 components give a count of 60 and 50 entries.
    constexpr std::size_t Listed = 50;
    Load();
    const std::vector<std::int32_t>& components = GetLoadedOutline().componentSizes;
    contourCounts.RemoveAll();
    isComposite = !components.empty();
    count = isComposite ? static_cast<int>(components.size()) : 1;
    for (std::size_t i = 0; i < std::min(components.size(), Listed); ++i)
        contourCounts.Append(components[i]);
    if (!isComposite)
        contourCounts.Append(GetContourCount());
    return S_OK;
}

HRESULT QRTOpenTypeGlyph::LoadOutline(SfntOutline& outline, QRTGlyphPolylineSet& polylines)
{
    const int glyph = std::max(_glyphIndex, 0);
    if (_font->isCFFTablePresent())
        return _font->GetCFF() ? LoadCFFOutline(*_font->GetCFF(), glyph, outline, polylines) : E_FAIL;
    const HRESULT result = LoadGlyfOutline(*_font->GetFace(), glyph, outline);
    if (SUCCEEDED(result))
        FlattenGlyfOutline(outline, polylines);
    return result;
}
