/*
 * Keeps line types and thicknesses in arrays with one entry per number, where number n lies at
 * place n - 1. The getters for thicknesses and visibility send a number through GetPlace, while
 * the setters for a single line type drop a number they don't know. The functions for whole tables
 * copy without checks, so callers must pass arrays of full length. The font is a shared object
 * beside the tables, and its destructor may delete the font's file.
 */
#include "settings/QRTVizDisplayContext.h"

#include "system/QRTFiles.h"
#include "system/QRTUnicodeString.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

using namespace QRTInternal;

namespace {

/// Other numbers mean the first one.
int GetPlace(int index)
{
    // Number 5 gives place 4, while 0, -1 and 64 give place 0, so the result can index an array
    // without another check. Thicknesses go through the same test as line types.
    return LineTypeTable::Has(index) ? index - 1 : 0;
}

// Both paths are made canonical, which resolves links and "..", and are then compared part by
// part: with /tmp as the temporary folder, /tmp/a counts as inside and /tmpfiles doesn't. A folder
// that doesn't exist, or any other error, gives false.
bool IsInTemporaryFolder(const std::filesystem::path& folder)
{
    std::error_code error;
    const std::filesystem::path temporary = std::filesystem::canonical(QRTGetTempDirectory(), error);
    const std::filesystem::path real = error ? std::filesystem::path() : std::filesystem::canonical(folder, error);
    return !error && std::ranges::mismatch(temporary, real).in1 == temporary.end();
}

} // namespace

// Contexts hold it as const, so another name means another Font, and its destructor runs when the
// last context lets go of it.
struct QRTVizDisplayContext::Font
{
    QRTUnicodeString name, folder;

    ~Font()
    {
        // Only a plain file name goes on from here. One with a slash, or "..", could lead out of
        // the folder that is tested below.
        const std::string file = name.ConvertToString().ConvertToChar();
        if (file.empty() || file == "." || file == ".." || file.find_first_of("/\\") != file.npos)
            return;
        const std::string path = QRTMakePath(folder.ConvertToString().ConvertToChar(), file.c_str());
        if (IsInTemporaryFolder(std::filesystem::path(path).parent_path()))
            QRTDeleteFile(path.c_str());
    }
};

QRTVizDisplayContext::QRTVizDisplayContext() : _font(new Font{"LINE.font", ""})
{
    // Line types 1 to 19 start visible, and 20 to 63 keep the 0 of the member's initializer. All
    // thicknesses start with visibility 0.
    constexpr int BuiltIn = 19;
    std::fill_n(_lineTypeVisibility.begin(), BuiltIn, 1);
}

// --- Thicknesses -----------------------------------------------------------------------------------------------------

float QRTVizDisplayContext::GetThicknessInMM(int index) const
{
    return _thicknesses.millimetres[GetPlace(index)];
}

unsigned short QRTVizDisplayContext::GetThicknessInPixel(int index) const
{
    return static_cast<unsigned short>(_thicknesses.pixels[GetPlace(index)]);
}

unsigned short QRTVizDisplayContext::GetThicknessVisibility(int index) const
{
    return _thicknessVisibility[GetPlace(index)];
}

void QRTVizDisplayContext::SetThicknessTable(const unsigned short pixels[], const float millimetres[],
                                             const unsigned short visibility[])
{
    // Each array needs at least StoredCount entries. Visibility past that count stays 0, as
    // nothing else writes it.
    std::copy_n(pixels, ThicknessTable::StoredCount, _thicknesses.pixels.begin());
    std::copy_n(millimetres, ThicknessTable::StoredCount, _thicknesses.millimetres.begin());
    std::copy_n(visibility, ThicknessTable::StoredCount, _thicknessVisibility.begin());
}

// --- Line types ------------------------------------------------------------------------------------------------------

void QRTVizDisplayContext::GetLinetype(int index, unsigned short* pattern, unsigned short* ratio,
                                       unsigned short* kind) const
{
    _lineTypes.Get(index, pattern, ratio, kind);
}

void QRTVizDisplayContext::SetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short kind)
{
    // Falling back to the first entry, as the getters do, would overwrite line type 1 here.
    if (!LineTypeTable::Has(index))
        return;
    _lineTypes.patterns[index - 1] = pattern;
    _lineTypes.ratios[index - 1] = ratio;
    _lineTypes.kinds[index - 1] = kind;
}

unsigned short QRTVizDisplayContext::GetLineTypeVisibility(int index) const
{
    return _lineTypeVisibility[GetPlace(index)];
}

void QRTVizDisplayContext::SetLineTypeVisibility(int index, unsigned short visibility)
{
    if (LineTypeTable::Has(index))
        _lineTypeVisibility[index - 1] = visibility;
}

void QRTVizDisplayContext::GetLineTypeTable(unsigned patterns[63], unsigned ratios[63], unsigned kinds[63],
                                            unsigned short visibility[63]) const
{
    std::ranges::copy(_lineTypes.patterns, patterns);
    std::ranges::copy(_lineTypes.ratios, ratios);
    std::ranges::copy(_lineTypes.kinds, kinds);
    std::ranges::copy(_lineTypeVisibility, visibility);
}

void QRTVizDisplayContext::SetLineTypeTable(const unsigned patterns[63], const unsigned ratios[63],
                                            const unsigned kinds[63], const unsigned short visibility[63])
{
    // Replaces built-in line types too. Segments aren't part of this table and stay as they are.
    std::copy_n(patterns, LineTypeTable::Count, _lineTypes.patterns.begin());
    std::copy_n(ratios, LineTypeTable::Count, _lineTypes.ratios.begin());
    std::copy_n(kinds, LineTypeTable::Count, _lineTypes.kinds.begin());
    std::copy_n(visibility, LineTypeTable::Count, _lineTypeVisibility.begin());
}

void QRTVizDisplayContext::GetLinetypeSegments(int index, unsigned* count, float** segments) const
{
    const std::span<const float> own = _lineTypes.GetSegments(index);
    *count = static_cast<unsigned>(own.size());
    *segments = own.empty() ? nullptr : static_cast<float*>(std::malloc(own.size_bytes()));
    // Without segments, or when malloc fails, the caller gets null together with a count of 0, so
    // the two always agree.
    if (*segments)
        std::copy(own.begin(), own.end(), *segments);
    else
        *count = 0;
}

void QRTVizDisplayContext::SetLinetypeSegments(int index, unsigned count, const float segments[])
{
    if (index < LineTypeTable::FirstFree || !LineTypeTable::Has(index))
        return;
    // Of 25 segments the first 20 are kept. The array must hold at least as many values as are
    // kept.
    const unsigned kept = std::min<unsigned>(count, LineTypeTable::MostSegments);
    _lineTypes.segmentCounts[index - 1] = kept;
    // Every line type owns a stretch of 20 values in one flat array: those of line type 9 begin at
    // 8 * 20 = 160.
    std::copy_n(segments, kept, _lineTypes.segments.begin() + (index - 1) * LineTypeTable::MostSegments);
}

// --- The font --------------------------------------------------------------------------------------------------------

void QRTVizDisplayContext::GetLineTypeFontName(QRTUnicodeString& name, QRTUnicodeString& folder) const
{
    name = _font->name;
    folder = _font->folder;
}

void QRTVizDisplayContext::SetLineTypeFontName(const QRTUnicodeString& name, const QRTUnicodeString& folder)
{
    // Setting the same font again must not make a new Font: the destructor of the old one could
    // delete the file that the new one still names. Other contexts that share the old Font keep
    // it.
    if (name != _font->name || folder != _font->folder)
        _font.reset(new Font{name, folder});
}
