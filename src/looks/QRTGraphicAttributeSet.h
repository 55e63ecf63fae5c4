#pragma once

#pragma push_macro("DirectColor") // of X11's headers
#undef DirectColor

#include "looks/ColorEntries.h"

#include <algorithm>
#include <bit>
#include <cstdint>

/// How a rep or a primitive is shown: its colour, the look of its lines, its priority, and flags such as being hidden. A plain
/// value of two words with 32 bits, as scene files hold them.
class QRTGraphicAttributeSet
{
public:
    /// What kind of thing is drawn. This decides how light falls on it, and what covers it.
    enum Type : unsigned {
        PlainType, ///< for marks, texts and drawings: no light falls on them, and they cover the scene
        /// For lines and texts in the scene: no light falls on them. Opaque surfaces cover them, transparent ones don't.
        LineType,
        SurfaceType, ///< for faces of which both sides are seen
        SolidType    ///< for faces of a closed body, whose normals point outwards. Sections close such a body
    };
    static constexpr unsigned DirectColor = 255; ///< the colour index that stands for the colour of SetColorRGBA
    /// Add a number from 0 to 8 for a thickness that settings don't change.
    static constexpr unsigned FixedThickness = 55;

    QRTGraphicAttributeSet() = default;
    QRTGraphicAttributeSet(std::uint32_t lookWord, std::uint32_t colorWord)
        : _look(std::bit_cast<Look>(lookWord)), _rgba(colorWord)
    {}

    std::uint32_t GetLookWord() const { return std::bit_cast<std::uint32_t>(_look); }
    std::uint32_t GetColorWord() const { return _rgba; } ///< 0xRRGGBBAA

    bool operator==(const QRTGraphicAttributeSet& other) const
    {
        return GetLookWord() == other.GetLookWord() && _rgba == other._rgba;
    }

    // Flags, which are 0 or 1. Of other values only the lowest bit counts.
    void SetPickMode(unsigned notPickable) { _look.notPickable = notPickable & 1; }
    void SetHighlightMode(unsigned on) { _look.highlighted = on & 1; }
    void SetLowlightMode(unsigned on) { _look.lowlighted = on & 1; }
    void SetShowMode(unsigned hidden) { _look.hidden = hidden & 1; }
    void SetShowFreeMode(unsigned on) { _look.showFree = on & 1; }
    /// For direct colours. An opaque one becomes half transparent, and stays so when this is switched off.
    void SetTransparentMode(unsigned on)
    {
        _look.transparent = on & 1;
        if (on == 1 && GetAlpha() == 255)
            _rgba = (_rgba & ~0xFFu) | SeeThroughAlpha;
    }

    int IsNotPickable() const { return _look.notPickable; }
    int IsHighlighted() const { return _look.highlighted; }
    int IsLowlighted() const { return _look.lowlighted; }
    int IsHidden() const { return _look.hidden; }
    /// 1: it is shown in the visible and in the hidden space, unless it is hidden itself.
    int IsShowFree() const { return _look.showFree; }
    int IsTransparent() const { return _look.transparent; }

    // A value out of its range is replaced by the nearest or the default one.
    // Line types are 1 full, 2 and 3 dashed, 4 dash and dot, 5 dash and two dots, 6 dotted, 7 long and short dashes.
    // settings/QRTLineSettings.h has the others, and tells how thick each thickness is.
    // Where several things lie in one place, clicks take the one with the highest priority. Pictures show them in the order of
    // the scene. QRTRep::SortGraphicAttributeSet sorts the parts of a bag by their looks: higher values come last, and parts that
    // are alike keep their order. These values count, and the first one counts most: transparent, show free, type, hidden,
    // lowlighted, highlighted, not pickable, thickness (16 and more count like the remainder by 16), priority, line type,
    // colour index.
    void SetType(unsigned type) { _look.type = type < 4 ? type : 0; }
    void SetPriority(unsigned priority) { _look.priority = std::min(priority, 15u); }
    void IncreasePriority(unsigned steps) { _look.priority += std::min(steps, 15u - _look.priority); }
    void DecreasePriority(unsigned steps) { _look.priority -= std::min<unsigned>(steps, _look.priority); }
    void SetThickness(unsigned index) { _look.thickness = index <= FixedThickness ? index : 1; }
    void SetFixedThickness(unsigned thickness) { _look.thickness = FixedThickness + (thickness <= 8 ? thickness : 0); }
    void TakeThickness(const QRTGraphicAttributeSet& from)
    {
        _look.thickness = from._look.thickness;
    } ///< also FixedThickness and a number
    void SetLineType(unsigned type) { _look.lineType = type < 64 ? type : 1; }
    void SetColor(unsigned index) { _look.color = index < 256 ? index : unsigned{QRTColorEntry::Foreground}; }

    bool HasDirectColor() const { return GetColor() == DirectColor; }
    unsigned GetType() const { return _look.type; }
    unsigned GetPriority() const { return _look.priority; }
    unsigned GetThickness() const { return _look.thickness; }
    unsigned GetLineType() const { return _look.lineType; }
    unsigned GetColor() const { return _look.color; }

    // The direct colour, which shows with the colour index DirectColor. Of values above 255 colours become 0, and alpha 255.
    void SetColorRGBA(std::uint32_t rgba) { _rgba = rgba; }
    void SetColorRGBA(int red, int green, int blue, int alpha)
    {
        _rgba = Byte(red, 0) << 24 | Byte(green, 0) << 16 | Byte(blue, 0) << 8 | Byte(alpha, 255);
    }
    void GetColorRGBA(int* red, int* green, int* blue, int* alpha) const ///< pass null for what you don't want to know
    {
        if (red)
            *red = _rgba >> 24;
        if (green)
            *green = _rgba >> 16 & 0xFF;
        if (blue)
            *blue = _rgba >> 8 & 0xFF;
        if (alpha)
            *alpha = GetAlpha();
    }
    int GetAlpha() const { return _rgba & 0xFF; }

private:
    static constexpr std::uint32_t SeeThroughAlpha = 179;

    static std::uint32_t Byte(int value, std::uint32_t above) { return value < 256 ? value & 0xFF : above; }

    struct Look // lowest bit first
    {
        std::uint32_t notPickable : 1 = 0;
        std::uint32_t highlighted : 1 = 0;
        std::uint32_t lowlighted : 1 = 0;
        std::uint32_t hidden : 1 = 0;
        std::uint32_t type : 2 = 0;
        std::uint32_t showFree : 1 = 0;
        std::uint32_t transparent : 1 = 0;
        std::uint32_t priority : 4 = 4;
        std::uint32_t thickness : 6 = 0;
        std::uint32_t lineType : 6 = 1;
        std::uint32_t color : 8 = QRTColorEntry::Foreground;
    };

    Look _look;
    std::uint32_t _rgba = 0x000000FF; // red in the highest byte, alpha in the lowest
};

#pragma pop_macro("DirectColor")
