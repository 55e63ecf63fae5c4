/*
 * Turns font descriptions into measures and pictures of characters. QRTScreenFont::Get keeps one
 * font for each description, with glyphs from FaceGlyphs, which finds files by fontconfig and
 * draws by FreeType, or from BoxGlyphs when no face opens or fixed figures are wanted. Widths and
 * pictures both come from Glyphs::Find, which draws a character once and keeps it. FreeType's lock
 * is taken last, after that of the font table or of the glyphs; the reverse order could deadlock.
 */
#include "window/QRTScreenFont.h"

#include "system/MappedFile.h"
#include "system/QRTCodePage.h"
#include "system/QRTRef.h"
#include "window/XDisplay.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <iterator>
#include <map>
#include <mutex>
#include <string>
#include <tuple>
#include <unordered_map>
#include <vector>

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;
using FontSet = std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)>;
using Face = std::unique_ptr<FT_FaceRec, decltype(&FT_Done_Face)>;

constexpr std::uint8_t Covered = 255;

/// FreeType counts in 64ths of a pixel.
constexpr int PartsOfAPixel = 64;
// Rounds to the nearest for values from 0 up: 100 parts are (100 + 32) / 64 = 2 pixels.
int ToPixels(FT_Pos parts)
{
    return static_cast<int>((parts + PartsOfAPixel / 2) / PartsOfAPixel);
}

std::atomic<bool> usesFixedFigures = false;

std::string ToUTF8(std::u16string_view text)
{
    const auto length = static_cast<int>(text.size());
    // Room for the longest result, as a unit never needs more than four bytes; the converter's
    // count then cuts it to length.
    std::string bytes(length * 4, '\0');
    bytes.resize(QRTSysTSCodePage::ConvertUCS2ToUTF8(text.data(), length, bytes.data()));
    return bytes;
}

std::u16string FromUTF8(const std::string& text)
{
    // One unit for each byte is enough: even a character of four bytes makes only two units.
    std::u16string units(text.size(), u'\0');
    units.resize(QRTSysTSCodePage::ConvertUTF8ToUCS2(text.data(), static_cast<int>(text.size()), units.data()));
    return units;
}

std::string GetFamily(const QRTFontDescription& description)
{
    // A name that fills the whole array has no null; the search then stops at the array's end.
    const auto end = std::find(std::begin(description.face), std::end(description.face), u'\0');
    return ToUTF8({std::begin(description.face), end});
}

void SetFace(const char* family, QRTFontDescription& out)
{
    const std::u16string units = FromUTF8(family);
    std::fill(std::begin(out.face), std::end(out.face), u'\0');
    // One unit fewer than the array holds, so that the last null of the fill remains.
    std::copy_n(units.begin(), std::min(units.size(), std::size(out.face) - 1), out.face);
}

Pattern MakePattern(const char* family)
{
    Pattern pattern(FcPatternCreate(), FcPatternDestroy);
    // An empty family is left out, and fontconfig's defaults choose one.
    if (*family)
        FcPatternAddString(pattern.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
    FcPatternAddBool(pattern.get(), FC_SCALABLE, FcTrue);
    return pattern;
}

/// Our own, not the process's: it ends with the library, whatever else uses fontconfig.
FcConfig* GetConfiguration()
{
    // Loading builds the list of installed fonts, so it happens once, at the first use.
    static const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> configuration(FcInitLoadConfigAndFonts(),
                                                                                     FcConfigDestroy);
    return configuration.get();
}

// Has to come before a match or a sort: it applies the configuration's rules, then fills in what
// the pattern still leaves open. Wishes such as weight and slant must be in the pattern by then.
void Complete(const Pattern& pattern)
{
    FcConfigSubstitute(GetConfiguration(), pattern.get(), FcMatchPattern);
    FcDefaultSubstitute(pattern.get());
}

/// FreeType's library and its faces serve one thread at a time.
struct FreeType
{
    std::mutex mutex;
    FT_Library library = nullptr;
    // Open faces read from these bytes as long as they live, so entries must not be removed or
    // replaced.
    std::map<std::string, QRTInternal::MappedFile> files; // their bytes, which all sizes share

    FreeType() { FT_Init_FreeType(&library); }
    static FreeType& Get()
    {
        static FreeType& freeType = *new FreeType;
        return freeType;
    }
};

} // namespace

/// Where the characters of a font come from.
struct QRTScreenFont::Glyphs
{
    virtual ~Glyphs() = default;
    // Appends one byte for each pixel, the bottom row first. The picture's own pointer is left to
    // Find.
    virtual QRTGlyphPicture Draw(char32_t code, bool isSmooth, std::vector<std::uint8_t>& coverage) = 0;

    const QRTGlyphPicture& Find(char32_t code, bool isSmooth = false) ///< under the lock
    {
        constexpr char16_t Delete = 0x7F, NoBreakSpace = 0xA0;
        if (code < u' ' || (Delete <= code && code < NoBreakSpace))
            code = u' '; // line ends and tabs have no shape
        // References into an unordered_map survive later insertions, so the result stays good
        // while other characters are added.
        const auto [entry, isNew] = drawn[isSmooth].try_emplace(code);
        auto& [picture, coverage] = entry->second;
        if (isNew) {
            picture = Draw(code, isSmooth, coverage);
            // Only now has the vector stopped growing; a pointer taken earlier could be left
            // behind by a reallocation.
            picture.coverage = coverage.data();
            // GetTextWidth measures the pictures with hard edges, so smooth ones take the same
            // advance and lines keep their width. The inner call isn't smooth, which ends the
            // recursion.
            if (isSmooth)
                picture.advance = Find(code).advance;
        }
        return picture;
    }

    int height = 0, descent = 0;
    std::mutex mutex;
    std::unordered_map<char32_t, std::pair<QRTGlyphPicture, std::vector<std::uint8_t>>> drawn[2]; ///< the second smooth
};

/// Hollow boxes, where there is no font file.
class QRTScreenFont::BoxGlyphs : public Glyphs
{
public:
    explicit BoxGlyphs(int requested)
    {
        // A request of -13 gives a height of 15 and a descent of 3, and so boxes 6 wide and 9 high
        // with an advance of 7. The least height is 1.
        height = std::max(std::abs(requested) * 6 / 5, 1);
        descent = height / 5;
    }
    QRTGlyphPicture Draw(char32_t code, bool, std::vector<std::uint8_t>& coverage) override
    {
        QRTGlyphPicture box;
        box.advance = height / 2;
        if (code == u' ')
            return box;
        box.width = std::max(box.advance - 1, 1);
        box.height = std::max(height - 2 * descent, 1);
        for (int y = 0; y < box.height; ++y)
            for (int x = 0; x < box.width; ++x)
                coverage.push_back(x == 0 || y == 0 || x == box.width - 1 || y == box.height - 1 ? Covered : 0);
        return box;
    }
};

/// The face that fits best, and the others for what it lacks.
class QRTScreenFont::FaceGlyphs : public Glyphs
{
public:
    explicit FaceGlyphs(const QRTFontDescription& description) : _size(description.height)
    {
        const Pattern pattern = MakePattern(GetFamily(description).c_str());
        // A weight of 0 counts as 400, the regular one. Fontconfig has a scale of its own, hence
        // the conversion.
        FcPatternAddInteger(pattern.get(), FC_WEIGHT,
                            FcWeightFromOpenType(description.weight ? description.weight : 400));
        FcPatternAddInteger(pattern.get(), FC_SLANT, description.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
        Complete(pattern);
        FcResult result;
        _fonts.reset(FcFontSort(GetConfiguration(), pattern.get(), FcTrue, nullptr, &result));
        // One empty slot for each font found: _faces[i] belongs to _fonts->fonts[i], and Open
        // fills it when needed.
        for (int i = 0; _fonts && i < _fonts->nfont; ++i)
            _faces.emplace_back(nullptr, FT_Done_Face);

        const std::lock_guard lock(FreeType::Get().mutex);
        // Code 0 asks for no character, so this is the first face that opens. It sets the line for
        // the whole font, fallback faces included. If none opens, height stays 0 and HasFont says
        // so.
        if (const FT_Face face = FindFace(0)) {
            // FreeType's descender is negative below the baseline, but descent counts downwards.
            descent = ToPixels(-face->size->metrics.descender);
            height = ToPixels(face->size->metrics.ascender) + descent;
            FillLine(face);
        }
    }
    ~FaceGlyphs() override
    {
        // The faces are closed here and not by the member's own destructor, which would run after
        // the lock is gone.
        const std::lock_guard lock(FreeType::Get().mutex);
        _faces.clear();
    }
    bool HasFont() const { return height > 0; }

    QRTGlyphPicture Draw(char32_t code, bool isSmooth, std::vector<std::uint8_t>& coverage) override
    {
        const std::lock_guard lock(FreeType::Get().mutex);
        const FT_Face face = FindFace(code);
        QRTGlyphPicture picture;
        // A failure leaves the picture empty. Find keeps that as well, so the character isn't
        // tried again.
        if (!face || FT_Load_Char(face, code, FT_LOAD_RENDER | (isSmooth ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO)))
            return picture;
        const FT_GlyphSlot glyph = face->glyph;
        const FT_Bitmap& bitmap = glyph->bitmap;
        picture.width = static_cast<int>(bitmap.width);
        picture.height = static_cast<int>(bitmap.rows);
        picture.left = glyph->bitmap_left;
        // The lower edge as seen from the baseline: a top of 9 and 12 rows give -3.
        picture.bottom = glyph->bitmap_top - picture.height;
        picture.advance = ToPixels(glyph->advance.x);
        for (int y = picture.height - 1; y >= 0; --y) {
            const unsigned char* const row = bitmap.buffer + y * bitmap.pitch;
            // A bitmap with hard edges has eight pixels to a byte, the highest bit first: x = 10
            // is byte 1 with the mask 0x20. Rows may be padded, which is why they are found by
            // pitch and not by width.
            for (int x = 0; x < picture.width; ++x)
                coverage.push_back(bitmap.pixel_mode == FT_PIXEL_MODE_GRAY ? row[x]
                                   : row[x / 8] & (0x80 >> x % 8)          ? Covered
                                                                           : 0);
        }
        constexpr char16_t BarOver = 0x304, LongBarOver = 0x305;
        // FindFace may return a face without the bar, whose sign for a missing character must stay
        // where it is. This step comes last because RaiseBar loads a digit into the same glyph
        // slot and so replaces the bitmap.
        if ((code == BarOver || code == LongBarOver) && FT_Get_Char_Index(face, code))
            RaiseBar(face, picture);
        return picture;
    }

private:
    /// Digits of four rows look alike. In a line that has room for a fifth one they take it, and all letters grow with them.
    void FillLine(FT_Face face)
    {
        constexpr int LeastRows = 5, MostSteps = 3;
        const auto isTooLow = [&] {
            return !FT_Load_Char(face, u'0', FT_LOAD_TARGET_MONO) && ToPixels(face->glyph->metrics.height) < LeastRows;
        };
        // Height and descent stay as measured, so the line doesn't grow with the letters. A size
        // of -7 ends at -10 at most; moving away from 0 keeps the sign, which tells SetSize how to
        // read it. Faces opened later start with the new size.
        for (int i = 0; height - descent >= LeastRows && i < MostSteps && isTooLow(); ++i) {
            _size += _size < 0 ? -1 : 1;
            SetSize(face);
        }
    }

    bool SetSize(FT_Face face) const
    {
        FT_Size_RequestRec size = {};
        // Negative sizes measure the em square, others the distance from ascender to descender.
        // The width left at 0 follows the height, and without a resolution the height is in 64ths
        // of a pixel: -13 asks for 832.
        size.type = _size < 0 ? FT_SIZE_REQUEST_TYPE_NOMINAL : FT_SIZE_REQUEST_TYPE_REAL_DIM;
        size.height = std::max(std::abs(_size), 1) * PartsOfAPixel;
        return !FT_Request_Size(face, &size);
    }

    /// Faces have it ready for small letters. It stands over digits and capitals as well, in (1̅20) or A̅.
    static void RaiseBar(FT_Face face, QRTGlyphPicture& bar)
    {
        if (FT_Load_Char(face, u'0', FT_LOAD_TARGET_MONO))
            return;
        const FT_Glyph_Metrics& digit = face->glyph->metrics;
        const int top = ToPixels(digit.horiBearingY);
        // Raises the bar but never lowers it: over a digit with its top at 9, a bar at 7 moves to
        // 9 + 1 = 10.
        bar.bottom = std::max(bar.bottom, top + std::max(top / 8, 1));
        // The pen already stands behind the character, so the bar reaches back over it. With a
        // digit's advance of 7 and a bar 5 wide, left is -6, which leaves one pixel free on each
        // side.
        bar.left = -(ToPixels(digit.horiAdvance) + bar.width) / 2;
        // The bar takes no room, so what follows stays in place and the text is no wider.
        bar.advance = 0;
    }

    /// The first that has the character, else the first of all.
    FT_Face FindFace(char32_t code)
    {
        for (std::size_t i = 0; code && i < _faces.size(); ++i) {
            FcCharSet* characters = nullptr;
            // The set still belongs to the pattern and must not be destroyed here.
            FcPatternGetCharSet(_fonts->fonts[i], FC_CHARSET, 0, &characters);
            if (characters && FcCharSetHasChar(characters, code))
                if (const FT_Face face = Open(i))
                    return face;
        }
        // No face has the character, or none that has it opens. The face returned here then draws
        // its sign for a missing character.
        for (std::size_t i = 0; i < _faces.size(); ++i)
            if (const FT_Face face = Open(i))
                return face;
        return nullptr;
    }

    // Needs FreeType's lock, which the constructor and Draw take before they call FindFace. Null
    // means that the font can't be used, and the search goes on to the next one.
    FT_Face Open(std::size_t index)
    {
        Face& face = _faces[index];
        FcChar8* file = nullptr;
        int number = 0;
        // One return for two cases: the face that is open already, or null where the pattern names
        // no file.
        if (face || FcPatternGetString(_fonts->fonts[index], FC_FILE, 0, &file) != FcResultMatch)
            return face.get();
        // A collection holds several faces in one file, and this number picks one; without it the
        // first is taken.
        FcPatternGetInteger(_fonts->fonts[index], FC_INDEX, 0, &number);
        // Left to itself FreeType maps the file, and a letter that is drawn after somebody has overwritten it ends the process.
        FreeType& freeType = FreeType::Get();
        const auto [known, isNew] = freeType.files.try_emplace(reinterpret_cast<const char*>(file));
        if (isNew)
            known->second = QRTInternal::MappedFile::Copy(known->first.c_str());
        const auto bytes = known->second.GetBytes();
        FT_Face opened = nullptr;
        if (FT_New_Memory_Face(freeType.library, bytes.data(), static_cast<FT_Long>(bytes.size()), number, &opened))
            return nullptr;
        face.reset(opened);
        // A face that can't have the size is closed again, and its empty slot is tried anew at the
        // next search.
        if (!SetSize(opened))
            face.reset();
        return face.get();
    }

    int _size; // as in descriptions
    FontSet _fonts{nullptr, FcFontSetDestroy};
    std::vector<Face> _faces; // opened when first needed
};

bool QRTGetMessageFont(QRTFontDescription& out)
{
    constexpr int Points = 9, PointsPerInch = 72;
    const QRTInternal::XDisplay* const display = QRTInternal::XDisplay::Get();
    constexpr int UsualDensity = 96;
    const int density = display ? display->GetTextDensity() : 0;
    // Negative, so it measures the em square: at 96 dots per inch -9 * 96 / 72 = -12, at 120 it is
    // -15. The name Sans stays if fontconfig finds nothing.
    out = {-Points * (density > 0 ? density : UsualDensity) / PointsPerInch, 400, 0, 1, u"Sans"};

    const Pattern pattern = MakePattern("sans");
    Complete(pattern);
    FcResult result;
    const Pattern match(FcFontMatch(GetConfiguration(), pattern.get(), &result), FcPatternDestroy);
    FcChar8* family = nullptr;
    // The name belongs to the match, so it is copied while the match lives.
    if (match && FcPatternGetString(match.get(), FC_FAMILY, 0, &family) == FcResultMatch)
        SetFace(reinterpret_cast<const char*>(family), out);
    return true;
}

std::u16string QRTGetFontLinks(const char16_t* family)
{
    const Pattern pattern = MakePattern(ToUTF8(family).c_str());
    Complete(pattern);
    FcResult result;
    constexpr FcBool WithoutRepetition = FcTrue; // only fonts that add characters to those before them
    const FontSet fonts(FcFontSort(GetConfiguration(), pattern.get(), WithoutRepetition, nullptr, &result),
                        FcFontSetDestroy);
    std::u16string links;
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        FcChar8 *path = nullptr, *name = nullptr;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &path) != FcResultMatch ||
            FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &name) != FcResultMatch)
            continue;
        const std::string file = reinterpret_cast<const char*>(path);
        // Each entry is a file name without its folders, a comma, the family and a null:
        // "/fonts/a.ttf" of family A gives "a.ttf,A". A path without a slash stays whole, as npos
        // + 1 is 0.
        links += FromUTF8(file.substr(file.rfind('/') + 1) + ',' + reinterpret_cast<const char*>(name)) + u'\0';
    }
    return links;
}

QRTScreenFont::QRTScreenFont(std::unique_ptr<Glyphs> glyphs) : _glyphs(std::move(glyphs)) {}

QRTScreenFont::~QRTScreenFont() = default;

QRTScreenFont* QRTScreenFont::Get(const QRTFontDescription& description)
{
    using Key = std::tuple<bool, int, int, int, int, std::string>;
    struct Fonts
    {
        std::mutex mutex;
        std::map<Key, QRTRef<QRTScreenFont>> made;
    };
    static Fonts& fonts = *new Fonts;

    // Held while a font is made, so two threads that ask for the same one don't both build it.
    const std::lock_guard lock(fonts.mutex);
    // Read once, so that the key and the choice of glyphs agree even if UseFixedFigures is called
    // in between. As part of the key it keeps boxes and real faces apart.
    const bool isFixed = usesFixedFigures;
    QRTRef<QRTScreenFont>& font = fonts.made[{isFixed, description.height, description.weight, description.italic,
                                              description.charset, GetFamily(description)}];
    if (!font) {
        std::unique_ptr<Glyphs> glyphs;
        if (auto faces = isFixed ? nullptr : std::make_unique<FaceGlyphs>(description); faces && faces->HasFont())
            glyphs = std::move(faces);
        else
            glyphs = std::make_unique<BoxGlyphs>(description.height);
        font = QRTRef<QRTScreenFont>::Take(new QRTScreenFont(std::move(glyphs)));
    }
    // The table's own reference stays in place, and a copy is detached for the caller.
    return QRTRef(font).Detach();
}

// Concerns later calls of Get; fonts already handed out keep their glyphs.
void QRTScreenFont::UseFixedFigures(bool use)
{
    usesFixedFigures = use;
}

int QRTScreenFont::GetHeight() const
{
    // Needs no lock, since height and descent change only while the glyphs are constructed.
    return _glyphs->height;
}

int QRTScreenFont::GetDescent() const
{
    return _glyphs->descent;
}

int QRTScreenFont::GetTextWidth(const char16_t* text, int count, int* advances) const
{
    const std::lock_guard lock(_glyphs->mutex);
    int width = 0;
    for (int i = 0; i < count; ++i) {
        // The start has to be noted first, because ReadCharacter moves i on to the last unit of a
        // surrogate pair.
        const int first = i, advance = _glyphs->Find(QRTSysTSCodePage::ReadCharacter(text, count, i)).advance;
        width += advance;
        if (advances) {
            // The zero comes first, since for a single unit both indices are the same. A pair at 2
            // and 3 with an advance of 7 gives 7 and 0, so the advances still add up to the width.
            advances[i] = 0;
            advances[first] = advance;
        }
    }
    return width;
}

bool QRTScreenFont::GetGlyph(char32_t code, QRTGlyphPicture& out, bool isSmooth) const
{
    const std::lock_guard lock(_glyphs->mutex);
    // The copy's coverage still points into the kept entry, which lives as long as the font: the
    // caller must hold its reference while it uses the pixels.
    out = _glyphs->Find(code, isSmooth);
    return true;
}
