/*
 * Decides which colour and opacity the driver gets when an element asks for one while groups,
 * highlights or lowlights above it may impose theirs. SetForeground and SetForegroundRGBA are the
 * two entries for elements: they bracket their choice with BeginColorChange and EndColorChange and
 * pick a case from _inheritanceState. The colour in force is kept in _color, while _isColorToggled
 * says that the driver shows a temporary one instead, which ToggleColor takes back. GetLentColor
 * and AreLinesLentColor answer from the same state without sending anything.
 */
#include "card/QRTVisuStateMachine.h"
#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "looks/ViewModes.h"
#include "renders/QRTDrawRender.h"

#include <cmath>

// Which colour reaches the driver, while reps above force theirs on what is drawn.

namespace {

using enum QRTViewMode::Bit;

constexpr int MarkColor = QRTColorEntry::SelectedEdge; // stands in for the current colour until another one comes
constexpr int DirectHighlightColor = QRTColorEntry::DirectHighlight, HighlightColor = QRTColorEntry::SelectedElement;

// The shift binds tighter than the mask, so one byte is cut out and mapped to the range 0 to 1:
// 0x80FF0040 gives 128 / 255, about 0.5, at shift 24 and 64 / 255, about 0.25, at shift 0.
float FromByte(int rgba, int shift)
{
    return static_cast<float>(static_cast<unsigned>(rgba) >> shift & 0xFF) / 255;
}

// Rounds to the nearest byte and so undoes FromByte: 0.5 becomes 127.5 + 0.5 = 128. The value must
// lie between 0 and 1, as nothing is clamped here.
unsigned ToByte(float value)
{
    return static_cast<unsigned>(value * 255 + 0.5f);
}

/// That of those below who lend theirs without a direct colour. Colours of the map have none.
float GetOpacity(const QRTGraphicAttributeSet& lender)
{
    return lender.HasDirectColor() ? FromByte(static_cast<int>(lender.GetColorWord()), 0) : 1;
}

} // namespace

/// It has the opacity that is lent, where one sees through at all.
void QRTDrawRender::SetKeptColor(const Color& color)
{
    _color = {color.red, color.green, color.blue, _inheritanceState.alpha ? _color.alpha : 1};
    // What is kept and what is sent may differ: a lent opacity of 0.3 stays in _color, but outside
    // see-through modes and the transparent stream the driver gets 1.
    const bool isSeenThrough = _viewMode & SeeThrough || _playedType == QRTTransparent;
    SetColor(color.red, color.green, color.blue, isSeenThrough ? _color.alpha : 1);
}

// Uses _colorMap without a test, so callers must have made sure that there is one.
void QRTDrawRender::SetMapColor(int index)
{
    Color color;
    _colorMap->GetColor(index, &color.red, &color.green, &color.blue);
    SetKeptColor(color);
}

// MarkColor is sent without touching _color, which is how the former colour can come back. The
// next call ends it, be it for another index or for MarkColor again. With another index and
// nothing toggled, the call has no effect.
void QRTDrawRender::ToggleColor(int index, bool restoresHighlight)
{
    if (index == MarkColor && !_isColorToggled) {
        float red, green, blue;
        _colorMap->GetColor(MarkColor, &red, &green, &blue);
        SetColor(red, green, blue, 1);
        _isColorToggled = true;
    } else if (_isColorToggled) {
        _isColorToggled = false;
        // Under an inherited highlight the colour to return to is looked up in the map again
        // instead of being taken from _color.
        if (restoresHighlight && index != MarkColor && _inheritanceState.highlight)
            SetMapColor(HighlightColor);
        else
            SetKeptColor(_color);
    }
}

// Both bits must be set, hence the comparison with the whole mask; Shading without Edges does not
// make the lines black.
bool QRTDrawRender::AreLentLinesBlack() const
{
    return (_viewMode & (Shading | Edges)) == (Shading | Edges) && !(_viewMode & HidingFaces);
}

/// The outermost group decides, as it does for faces.
bool QRTDrawRender::IsLentLowlight() const
{
    return (_inheritanceDepth.color > 0 || _inheritanceDepth.asmColor > 0) &&
           _savedLook.GetColor() == QRTColorEntry::UnderIntensified;
}

// The result may be DirectColor; the colour itself is then in the colour word of
// _inheritedASMColor.
int QRTDrawRender::GetLentASMColor() const
{
    return IsLentLowlight() ? QRTColorEntry::UnderIntensified : static_cast<int>(_inheritedASMColor.GetColor());
}

/// Else to those that have one themselves. A lowlighted part in the group lends nothing of its own.
bool QRTDrawRender::LendsDirectColorToAll() const
{
    return (_inheritanceDepth.color > 0 && !_inheritedColor.IsLowlighted()) ||
           _viewMode & (HidingFaces | WithoutHidden);
}

// Gives the one colour lent to what is drawn next, or nothing where no single colour holds.
// Highlight is asked first, then the colour that asmColor lends to lines, and last the one already
// in _color.
std::optional<QRTDrawRender::LentColor> QRTDrawRender::GetLentColor() const
{
    if (_inheritanceState.highlight) {
        if (!_colorMap)
            return {};
        Color highlight{0, 0, 0, _viewMode & SeeThrough ? _color.alpha : 1};
        _colorMap->GetColor(HighlightColor, &highlight.red, &highlight.green, &highlight.blue);
        return LentColor{highlight, true};
    }
    const int color = _inheritanceState.color, asmColor = _inheritanceState.asmColor;
    if (asmColor == Inherited && IsColorOfLines()) {
        Color lent;
        const int index = GetLentASMColor();
        // Black needs no map, so this comes before _colorMap is tested.
        if (AreLentLinesBlack())
            return LentColor{lent, true};
        if (index == QRTGraphicAttributeSet::DirectColor && LendsDirectColorToAll()) {
            const int rgba = static_cast<int>(_inheritedASMColor.GetColorWord());
            return LentColor{{FromByte(rgba, 24), FromByte(rgba, 16), FromByte(rgba, 8)}, true};
        }
        if (!_colorMap || index == QRTGraphicAttributeSet::DirectColor) // which those with such a colour get alone
            return {};
        _colorMap->GetColor(index, &lent.red, &lent.green, &lent.blue);
        return LentColor{lent, true};
    }
    const bool isLent = asmColor == Inherited || (asmColor == Own && color == Inherited);
    // A lent opacity below 1 rules an answer out unless the opacity is inherited too. Elements
    // then differ: KeepLentColor gives mapped ones the opacity of the lender, while
    // SetForegroundRGBA takes the one that comes with a direct colour.
    const bool isGlass = GetOpacity(asmColor == Inherited ? _inheritedASMColor : _inheritedColor) < 1;
    if (!isLent || (isGlass && !_inheritanceState.alpha) || _isColorToggled)
        return {};
    return LentColor{_color, !IsColorOfLines() || !AreLentLinesBlack()};
}

bool QRTDrawRender::AreLinesLentColor() const
{
    return _inheritanceState.highlight ||
           (_inheritanceState.asmColor == Own ? _inheritanceState.color != Own : !AreLentLinesBlack());
}

/// Lines of a part take its colour, and are black on its faces.
void QRTDrawRender::SetInheritedColor(bool withDirectColor)
{
    Color color;
    if (!AreLentLinesBlack()) {
        const int index = GetLentASMColor();
        const bool isDirect = index == QRTGraphicAttributeSet::DirectColor;
        if (isDirect && (withDirectColor || LendsDirectColorToAll())) {
            const int rgba = static_cast<int>(_inheritedASMColor.GetColorWord());
            color = {FromByte(rgba, 24), FromByte(rgba, 16), FromByte(rgba, 8), FromByte(rgba, 0)};
        } else if (_colorMap) {
            _colorMap->GetColor(index, &color.red, &color.green, &color.blue);
        }
    }
    // Without a direct colour SetKeptColor settles the opacity. With one, the opacity read from
    // the colour word goes to the driver, unless it is inherited.
    if (!withDirectColor) {
        SetKeptColor(color);
        return;
    }
    if (_inheritanceState.alpha)
        color.alpha = _color.alpha;
    _color = color;
    SetColor(color.red, color.green, color.blue, color.alpha);
}

/// What is lowlighted shows its colour alone.
void QRTDrawRender::SwitchTexturesOff()
{
    if (!(_viewMode & Materials))
        return;
    if (_stateMachine) {
        // This push stays open until BeginColorChange pops it after the lowlighted part. Both
        // depend on the Materials bit, so that bit must not change between them.
        _stateMachine->PushAttrib(1);
        _stateMachine->SetTexture1D(0);
        _stateMachine->SetTexture2D(0);
    }
    // Saved before it is overwritten, so that EndColorChange can bring it back.
    _wereTexturesOff = _areTexturesOff;
    _areTexturesOff = true;
}

/// True: the first colour after a lowlighted part, which brings the textures back.
bool QRTDrawRender::BeginColorChange()
{
    const bool isAfterLowlight = _inheritanceState.color == AfterLowlight && _viewMode & Materials;
    if (isAfterLowlight && _stateMachine)
        _stateMachine->PopAttrib();
    return isAfterLowlight;
}

// Restores what SwitchTexturesOff saved and returns the state to Own, so that the next colour does
// not pop the attributes a second time.
void QRTDrawRender::EndColorChange(bool isAfterLowlight)
{
    if (!isAfterLowlight)
        return;
    _inheritanceState.color = Own;
    _areTexturesOff = _wereTexturesOff;
}

/// An element without an opacity of its own has that of who lends the colour, whatever was drawn before it.
void QRTDrawRender::KeepLentColor(int index, const QRTGraphicAttributeSet& lender)
{
    // Comes first, as it settles whether MarkColor is showing; while it is, the opacity is left
    // alone.
    ToggleColor(index);
    const float alpha = GetOpacity(lender);
    if (_isColorToggled || _inheritanceState.alpha || _color.alpha == alpha)
        return;
    _color.alpha = alpha;
    SetColor(_color.red, _color.green, _color.blue, alpha);
}

// Takes a colour of the map. asmColor is asked before color, so what it lends wins over the state
// of the part. Without a map, or while mode2D is above 0, nothing is sent, though _choosesColour
// is set already.
void QRTDrawRender::SetForeground(const int& index)
{
    _choosesColour = true;
    if (_inheritanceDepth.mode2D > 0 || !_colorMap)
        return;
    const bool isAfterLowlight = BeginColorChange();
    const int color = _inheritanceState.color, asmColor = _inheritanceState.asmColor;
    if (asmColor == Inherited) {
        if (IsColorOfLines())
            SetInheritedColor(false);
        else
            KeepLentColor(index, _inheritedASMColor);
    } else if (color == Lowlighted) {
        SwitchTexturesOff();
        // The first colour below a lowlight is sent; from here on the state makes later ones keep
        // it.
        _inheritanceState.color = BelowLowlight;
        SetMapColor(index);
    } else if (color == Inherited || color == BelowLowlight) {
        // Below a lowlight no group lends an opacity, so an empty attribute set takes the place of
        // the lender.
        KeepLentColor(index, color == Inherited ? _inheritedColor : QRTGraphicAttributeSet());
    } else if (color == Highlighted || asmColor == Highlighted) {
        if (_furtive) {
            Color own, highlight;
            _colorMap->GetColor(index, &own.red, &own.green, &own.blue);
            _colorMap->GetColor(HighlightColor, &highlight.red, &highlight.green, &highlight.blue);
            // Exclusive or on bytes: mixing the result with the highlight again gives the own
            // colour back. Own red 1 and highlight red 0.5 give 255 ^ 128 = 127, about 0.498;
            // equal components give 0.
            const auto mix = [](float a, float b) { return static_cast<float>(ToByte(a) ^ ToByte(b)) / 255; };
            SetKeptColor({mix(own.red, highlight.red), mix(own.green, highlight.green), mix(own.blue, highlight.blue)});
        } else {
            // For DirectHighlightColor, SetForegroundRGBA has just stored the opacity, which a
            // reset to 1 would lose.
            if (index != DirectHighlightColor && !_inheritanceState.alpha) // that one has an opacity
                _color.alpha = 1;
            ToggleColor(index, true);
        }
    } else {
        SetMapColor(index);
    }
    EndColorChange(isAfterLowlight);
}

// Takes a colour as one word, red in the highest byte and opacity in the lowest: 0xFF800040 reads
// as 1, 0.502, 0 and 0.251. Where red, green and blue are lent, the element may still bring its
// own opacity.
void QRTDrawRender::SetForegroundRGBA(int rgba)
{
    _choosesColour = true;
    if (_inheritanceDepth.mode2D > 0)
        return;
    const bool isAfterLowlight = BeginColorChange();
    const int color = _inheritanceState.color, asmColor = _inheritanceState.asmColor;
    const Color given = {FromByte(rgba, 24), FromByte(rgba, 16), FromByte(rgba, 8), FromByte(rgba, 0)};
    // Keeps the lent red, green and blue and takes the opacity alone. Sending _color also ends
    // MarkColor, which is why an inherited opacity is no reason to return while that one is
    // showing.
    const auto setAlpha = [&] {
        if (_inheritanceState.alpha && !_isColorToggled)
            return;
        _isColorToggled = false;
        if (!_inheritanceState.alpha)
            _color.alpha = given.alpha;
        SetColor(_color.red, _color.green, _color.blue, _color.alpha);
    };
    if (asmColor == Inherited) {
        if (IsColorOfLines())
            SetInheritedColor(true);
        else
            setAlpha();
    } else if (color == Lowlighted) {
        SwitchTexturesOff();
        _inheritanceState.color = BelowLowlight;
    } else if (color == Inherited || color == BelowLowlight) {
        setAlpha();
    } else if (color == Highlighted || asmColor == Highlighted) {
        if (!_inheritanceState.alpha)
            _color.alpha = given.alpha; // which a group may lend from now on
        // The colour travels through a map entry, so that SetForeground can mix it in furtive mode
        // like any other. The entry holds the latest direct colour, as the next one overwrites it.
        if (_colorMap)
            _colorMap->SetColor(DirectHighlightColor, given.red, given.green, given.blue);
        SetForeground(DirectHighlightColor);
    } else {
        _color = {given.red, given.green, given.blue, _inheritanceState.alpha ? _color.alpha : given.alpha};
        SetColor(_color.red, _color.green, _color.blue, _color.alpha);
    }
    EndColorChange(isAfterLowlight);
}

void QRTDrawRender::BeginCover(const QRTGraphicAttributeSet& look)
{
    _choosesColour = true;
    if (_inheritanceDepth.mode2D > 0 || !_colorMap)
        return;
    if (_inheritanceState.color == Own && _inheritanceState.asmColor == Own) {
        QRTRender::BeginCover(look);
        return;
    }
    const auto rgba = static_cast<int>(look.GetColorWord());
    Color cover{FromByte(rgba, 24), FromByte(rgba, 16), FromByte(rgba, 8)};
    if (!look.HasDirectColor())
        _colorMap->GetColor(static_cast<int>(look.GetColor()), &cover.red, &cover.green, &cover.blue);
    // Sent past _color, which keeps the lent colour; the toggled mark then lets ToggleColor bring
    // it back after the cover.
    SetColor(cover.red, cover.green, cover.blue, 1);
    _isColorToggled = !(_inheritanceState.asmColor == Inherited && IsColorOfLines()); // those ask for theirs each time
}

/// One sees through glass while it is highlighted, too: what stands in it would show its edges alone.
void QRTDrawRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    // The base class goes first, so that no colour it sends can replace the opacity sent below.
    QRTRender::SetCurrentAttribute(attributes);
    const bool isHighlighted = _inheritanceState.highlight || attributes.IsHighlighted();
    if (!isHighlighted || _playedType != QRTTransparent || _viewMode & SeeThrough || _isColorToggled)
        return;
    // Without a direct colour the element uses the opacity in _color; with one, its own alpha
    // counts, 51 becoming 0.2. _color itself stays unchanged.
    const bool isOpacityLent = _inheritanceState.alpha || !attributes.HasDirectColor();
    SetColor(_color.red, _color.green, _color.blue,
             isOpacityLent ? _color.alpha : static_cast<float>(attributes.GetAlpha()) / 255);
}
