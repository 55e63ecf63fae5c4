#pragma once

#include "fonts/QRTCharCodeSet.h"
#include "fonts/QRTFont.h"
#include "fonts/QRTOutlineFontInformation.h"
#include "fonts/QRTOutlineGlyph.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

/// Base of all fonts whose glyphs are outlines. It decides how finely the glyphs are tessellated, and which of them a
/// text still needs; as a class it knows what font lists show of every such font.
class QRTOutlineFont : public QRTFont
{
public:
    // Quality: how far triangles may stay from curves, as a part of the letters' height -----------------------------
    double GetQuality() const { return _Quality ? *_Quality : sTextQual; }
    void SetQuality(double quality); ///< counts when it is finer than before by more than 2 %
    void ResetQuality();             ///< all fonts' own one again

    // What a text needs ---------------------------------------------------------------------------------------------
    /// Notes the characters whose glyphs must be loaded or tessellated. Who shows the text takes these sets and hands
    /// their codes to the functions below.
    void InitTextShow(const char16_t* codes, int count) override;
    void InitTextShow(const QRTUnicodeString& text) override;
    std::unique_ptr<QRTGlyphCodeSet> TakeCodesToLoad() { return std::move(_CodesToLoad); }
    std::unique_ptr<QRTGlyphCodeSet> TakeCodesToTessellate() { return std::move(_CodesToTessellate); }

    void PrepareLetters(std::u16string_view text) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextPolylineList& list) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextTriPrimitiveList& list) override;

    virtual void LoadDescriptionList(int count, const char16_t* codes); ///< for fonts that load glyphs on demand
    void LoadAndPrepareToTessGlyphList(int count, const char16_t* codes);
    void TessGlyphList(int count, const char16_t* codes, int growsFont = 0); ///< 1: the font's box grows with them

    // General information -------------------------------------------------------------------------------------------
    /// The first call reads all fonts. The outputs stay as they are for an index that is no outline font's.
    static void sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                                int& italic, QRTString& family, int& proportional, float& italicAngle,
                                                QRTString& weightName, QRTString& fullName, QRTString& postScriptName);

    static void sInitializeOutlineStaticData();
    static void sInitializeOutlineStaticFontInformation(int row); ///< makes the row's header unless it is there
    static void
    sRenameOutlineFontGeneralInformationUniqueNUple(); ///< tells the kinds of sfnt fonts in their short name
    static void sResetOutlineEnvironment();

    static std::vector<EnvOutlineFontGeneralInformationType> sEnvOutlineFontGenInfo; ///< in the registry's order
    static bool sEnvOutlineFontGenInfoFilled;

    static void sConvertnBytesFromBigEndianToSystem(void* destination, const void* source, int count);

protected:
    QRTOutlineFont();
    explicit QRTOutlineFont(int index);

    /// The glyph of a character that has no entry yet. Only fonts that number their glyphs by themselves have one.
    virtual bool FindGlyphNumber(char16_t code, std::uint16_t& number) const;

    QRTOutlineGlyph* GetOutlineGlyph(char16_t code) const; ///< null: not loaded, or the character has none

    bool _EntriesBySubclass = false; ///< else a missing entry is made when a text needs it
    int _InformationRow = 0;         ///< in `sEnvOutlineFontGenInfo`

private:
    QRTOutlineGlyph::Quality GetGlyphQuality() const;

    std::unique_ptr<QRTGlyphCodeSet> _CodesToLoad, _CodesToTessellate;
    std::optional<double> _Quality; ///< none: that of all fonts
};
