/*
 * Opens and closes what reps pass down, with InheritAttributes as the one entry: the bits of its
 * mode choose the kinds, and colour, alpha, highlight and 2D mode have Begin and End methods of
 * their own. They share _inheritanceDepth, which counts the openings, _inheritanceState, which
 * says how a kind stands now, _savedLook, from which a closing restores, and _currentAttribute,
 * the look last recorded. SetCurrentAttribute compares with that record, so the openings that
 * force a colour also write it there. Every opening has to be matched by a closing, as the counts
 * aren't checked.
 */
#include "foundation/QRTRender.h"
#include "looks/ColorEntries.h"

#include "looks/Inheritance.h"
#include "looks/TakeColor.h"
#include "looks/ViewModes.h"

#include <utility>

// Attributes that reps force on what hangs below them. Each kind is counted: the outermost rep that opens it decides,
// and what was there before comes back when it closes.

namespace {

// LowlightColor is also a mark: found in _savedLook, it tells EndHighlightInheritance that a
// lowlight lies below the highlight.
constexpr int HighlightColor = QRTColorEntry::SelectedElement, LowlightColor = QRTColorEntry::UnderIntensified;

// With both flags set the highlight wins, and the openings here then treat the look like one of
// plain colour.
bool IsLowlightedOnly(const QRTGraphicAttributeSet& attributes)
{
    return attributes.IsLowlighted() && !attributes.IsHighlighted();
}

// Components and index go together because ApplyColor decides by the index which of them counts.
// The target keeps its alpha, since alpha is inherited under a count of its own.
void CopyColor(const QRTGraphicAttributeSet& from, QRTGraphicAttributeSet& to) // all but alpha
{
    int red, green, blue;
    from.GetColorRGBA(&red, &green, &blue, nullptr);
    to.SetColorRGBA(red, green, blue, to.GetAlpha());
    to.SetColor(from.GetColor());
}

const QRTGraphicAttributeSet NoInheritance(0, 255);

} // namespace

// Changes the foreground only. A caller that wants later comparisons to know of it must write
// _currentAttribute too.
void QRTRender::ApplyColor(const QRTGraphicAttributeSet& attributes)
{
    if (attributes.GetColor() == QRTGraphicAttributeSet::DirectColor)
        SetForegroundRGBA(attributes.GetColorWord());
    else
        SetForeground(attributes.GetColor());
}

void QRTRender::BeginCover(const QRTGraphicAttributeSet& look)
{
    ApplyColor(look);
}

/// With its opacity: a see-through element of the same colour tells its own again.
void QRTRender::RestoreColor()
{
    ApplyColor(_savedLook);
    // Recorded as well as applied, so that the next SetCurrentAttribute compares with the colour
    // now in force.
    _currentAttribute.SetColorRGBA(_savedLook.GetColorWord());
    _currentAttribute.SetColor(_savedLook.GetColor());
}

// Serves both colour kinds; the references say which one is being opened. Only its first opening
// does anything, deeper ones are just counted and their attributes ignored.
void QRTRender::BeginColorInheritance(const QRTGraphicAttributeSet& attributes, int& depth, int& state,
                                      QRTGraphicAttributeSet& inherited)
{
    if (depth == 0) {
        // The depth of the kind being opened is still 0 here, so isLent can only be true through
        // the other kind.
        const bool isLent = _inheritanceDepth.color || _inheritanceDepth.asmColor,
                   isOutermost = !isLent && !_inheritanceDepth.highlight;
        inherited = attributes;
        if (isLent) // the outer one decides, also by the other kind
            QRTInternal::TakeColor(inherited, _inheritanceDepth.color ? _inheritedColor : _inheritedASMColor);
        SetCurrentAttribute(attributes);
        // Under another colour or a highlight _savedLook already holds what has to come back, so
        // it is left alone.
        if (isOutermost)
            CopyColor(attributes, _savedLook);
        if (IsLowlightedOnly(attributes) && !isLent) {
            if (isOutermost)
                _savedLook.SetColor(LowlightColor);
            // This sets the state of Color even when ASMColor is being opened.
            if (!_inheritanceDepth.highlight && ViewMode(QRTViewMode::Materials))
                _inheritanceState.color = Lowlighted;
            SetForeground(LowlightColor);
            _currentAttribute.SetColor(LowlightColor);
        } else {
            ApplyColor(attributes);
            CopyColor(_savedLook, _currentAttribute);
        }
        // Only Own gives way: a Lowlighted set just above, or the Highlighted of an open
        // highlight, stays.
        if (state == Own)
            state = Inherited;
        if (_inheritanceState.asmColor == Inherited)
            ApplyColor(_savedLook); // lines show it in a way of their own
    }
    // Raised last, because isLent and SetCurrentAttribute above have to see the depths as they
    // were before this opening.
    ++depth;
}

void QRTRender::BeginAlphaInheritance(const QRTGraphicAttributeSet& attributes)
{
    if (_inheritanceDepth.alpha++ == 0) {
        SetCurrentAttribute(attributes);
        int red, green, blue;
        // Only the alpha is exchanged: a saved 10, 20, 30 with alpha 255 and a given alpha of 128
        // become 10, 20, 30 with 128. CopyColor below keeps that 128 when it brings in the colour.
        _savedLook.GetColorRGBA(&red, &green, &blue, nullptr);
        _savedLook.SetColorRGBA(red, green, blue, attributes.GetAlpha());
        const bool isAlone = !_inheritanceDepth.color && !_inheritanceDepth.asmColor && !_inheritanceDepth.highlight;
        if (isAlone)
            CopyColor(attributes, _savedLook);
        if (IsLowlightedOnly(attributes)) {
            if (isAlone && ViewMode(QRTViewMode::Materials))
                _inheritanceState.color = Lowlighted;
            SetForeground(LowlightColor);
            _currentAttribute.SetColor(LowlightColor);
        } else {
            ApplyColor(attributes);
            _currentAttribute.SetColor(_savedLook.GetColor());
        }
    }
    _inheritanceState.alpha = 1;
}

// The first opening records the look while the depth is still 0, so SetCurrentAttribute treats it
// as an ordinary change; only then is the highlight forced over it.
void QRTRender::BeginHighlightInheritance(const QRTGraphicAttributeSet& attributes)
{
    if (_inheritanceDepth.highlight == 0) {
        SetCurrentAttribute(attributes);
        _inheritanceState.color = _inheritanceState.asmColor = Own; // or the lent colour would stay
        SetForeground(HighlightColor);
        _inheritanceState.highlight = 1;
        _inheritanceState.color = _inheritanceState.asmColor = Highlighted;
        // An open colour has already filled _savedLook. Without one, the colour of the highlighted
        // rep itself is stored, for EndHighlightInheritance to restore.
        if (_inheritanceDepth.color || _inheritanceDepth.asmColor) {
            ApplyColor(_savedLook);
        } else {
            ApplyColor(attributes);
            CopyColor(attributes, _savedLook);
        }
        _currentAttribute.SetColor(HighlightColor);
    }
    ++_inheritanceDepth.highlight;
}

void QRTRender::EndHighlightInheritance()
{
    if (--_inheritanceDepth.highlight > 0)
        return;
    _inheritanceState.highlight = 0;
    // Back to Own before RestoreColor, and set anew below for the colours that are still open.
    _inheritanceState.color = _inheritanceState.asmColor = Own;
    RestoreColor();
    _currentAttribute.SetHighlightMode(0); // one that comes next asks for the colour of highlights
    // A colour opened outside the highlight, or opened inside it and not yet closed, takes effect
    // again.
    if (_inheritanceDepth.color)
        _inheritanceState.color =
            _savedLook.GetColor() == LowlightColor && ViewMode(QRTViewMode::Materials) ? BelowLowlight : Inherited;
    if (_inheritanceDepth.asmColor) {
        _inheritanceState.asmColor = Inherited;
        ApplyColor(_savedLook);
    }
}

void QRTRender::EndAlphaInheritance()
{
    if (--_inheritanceDepth.alpha > 0)
        return;
    _inheritanceState.alpha = 0;
    ApplyColor(_savedLook);
    int red, green, blue;
    // While a colour or highlight is still open, the components in _currentAttribute stay and only
    // alpha and index come from _savedLook. Otherwise all of it does.
    const bool isAlone = !_inheritanceDepth.color && !_inheritanceDepth.asmColor && !_inheritanceDepth.highlight;
    (isAlone ? _savedLook : _currentAttribute).GetColorRGBA(&red, &green, &blue, nullptr);
    _currentAttribute.SetColorRGBA(red, green, blue, _savedLook.GetAlpha());
    _currentAttribute.SetColor(_savedLook.GetColor());
}

/// Off the working plane nothing is inherited: what was open is put aside while the attributes are taken.
void QRTRender::Begin2DModeInheritance(const QRTGraphicAttributeSet& attributes)
{
    if (_inheritanceDepth.mode2D > 0) {
        ++_inheritanceDepth.mode2D;
        return;
    }
    const PerLook depth = _inheritanceDepth, state = _inheritanceState;
    // With these depths at 0 SetCurrentAttribute takes the look as if no colour or highlight were
    // open. Line width, line type and alpha keep their counts.
    _inheritanceDepth.highlight = _inheritanceDepth.color = _inheritanceDepth.asmColor = 0;
    _inheritanceState.color = _inheritanceState.asmColor = Own;
    // Without the old flag a lowlighted look counts as a change, and SetCurrentAttribute sets its
    // colour.
    _currentAttribute.SetLowlightMode(0);
    SetCurrentAttribute(attributes); // the last colour until the mode ends
    // Before the count of the mode goes up, as the copy holds the old one.
    _inheritanceDepth = depth;
    _inheritanceState = state;
    ++_inheritanceDepth.mode2D;
}

void QRTRender::End2DModeInheritance(const QRTGraphicAttributeSet& attributes)
{
    if (--_inheritanceDepth.mode2D > 0)
        return;
    // Makes InheritAttributes take the call for a first opening, then puts the count back: a depth
    // of 3 goes to 0, is raised to 1 by the opening and ends as 3 again.
    const auto openAgain = [this](int& depth, int* state, const QRTGraphicAttributeSet& look, int kind) {
        const int formerDepth = std::exchange(depth, 0);
        if (state)
            *state = Own;
        InheritAttributes(&look, kind);
        depth = formerDepth;
    };
    // One kind is opened again at most, highlight before ASMColor before Color. Highlight passes
    // no state, as its opening sets both colour states itself.
    if (_inheritanceDepth.highlight)
        openAgain(_inheritanceDepth.highlight, nullptr, attributes, QRTInheritance::Highlight);
    else if (_inheritanceDepth.asmColor)
        openAgain(_inheritanceDepth.asmColor, &_inheritanceState.asmColor, QRTGraphicAttributeSet(_inheritedASMColor),
                  QRTInheritance::ASMColor);
    else if (_inheritanceDepth.color)
        openAgain(_inheritanceDepth.color, &_inheritanceState.color, QRTGraphicAttributeSet(_inheritedColor),
                  QRTInheritance::Color);
    else if (attributes.IsLowlighted())
        _currentAttribute.SetColor(LowlightColor);
}

// One call may open and close several kinds, and the order of the blocks matters. ASMColor opens
// before Color and so lends it its colour; Highlight closes before both, so that their closings
// find no highlight left and can restore.
void QRTRender::InheritAttributes(const QRTGraphicAttributeSet* given, int mode)
{
    using enum QRTInheritance::Kind;
    using QRTInheritance::End;
    // Even a mode that only closes needs a look: with null nothing is counted down.
    if (!given)
        return;
    const QRTGraphicAttributeSet& a = *given;
    PerLook& depth = _inheritanceDepth;
    PerLook& state = _inheritanceState;
    const auto restoreColorBelow = [this](int& other) { // lines may have had the colour that ends here
        // The other kind is lifted only while RestoreColor runs; its state is put back afterwards,
        // so its own inheritance goes on.
        const int former = other;
        if (other == Inherited)
            other = Own;
        RestoreColor();
        other = former;
        if (_inheritanceState.asmColor == Inherited)
            ApplyColor(_savedLook);
    };

    // The count moves only if the bit is set. Opened twice, it acts at 0 and merely goes from 1 to
    // 2; of the two closings the one that reaches 0 restores. A closing too many would leave -1,
    // and the next opening would do nothing.
    if (mode & LineWidth && depth.lineWidth++ == 0) {
        SetCurrentAttribute(a);
        _savedLook.TakeThickness(a);
        SetLineAttributes(a.GetThickness(), a.GetLineType());
        state.lineWidth = 1;
    }
    if (mode & LineType && depth.lineType++ == 0) {
        SetCurrentAttribute(a);
        _savedLook.SetLineType(a.GetLineType());
        SetLineAttributes(a.GetThickness(), a.GetLineType());
        state.lineType = 1;
    }
    if (mode & ASMColor)
        BeginColorInheritance(a, depth.asmColor, state.asmColor, _inheritedASMColor);
    if (mode & Color)
        BeginColorInheritance(a, depth.color, state.color, _inheritedColor);
    if (mode & Alpha)
        BeginAlphaInheritance(a);
    if (mode & Highlight)
        BeginHighlightInheritance(a);

    if (mode & End(LineWidth) && --depth.lineWidth == 0) {
        state.lineWidth = 0;
        // Only the thickness comes back here. The line type has a count of its own and may still
        // be inherited.
        _currentAttribute.TakeThickness(_savedLook);
        SetLineAttributes(_savedLook.GetThickness(), _currentAttribute.GetLineType());
    }
    if (mode & End(LineType) && --depth.lineType == 0) {
        state.lineType = 0;
        _currentAttribute.SetLineType(_savedLook.GetLineType());
        SetLineAttributes(_currentAttribute.GetThickness(), _savedLook.GetLineType());
    }
    if (mode & End(Highlight))
        EndHighlightInheritance();
    // Under an open highlight only the count falls; EndHighlightInheritance later finds it at 0
    // and leaves the state at Own.
    if (mode & End(ASMColor) && --depth.asmColor == 0 && !depth.highlight) {
        _inheritedASMColor = NoInheritance;
        state.asmColor = Own;
        restoreColorBelow(state.color);
    }
    if (mode & End(Color) && --depth.color == 0 && !depth.highlight) {
        _inheritedColor = NoInheritance;
        // A colour that closes after a highlight inside a lowlight leaves AfterLowlight behind
        // instead of Own.
        state.color = state.color == BelowLowlight ? AfterLowlight : Own;
        restoreColorBelow(state.asmColor);
    }
    if (mode & End(Alpha))
        EndAlphaInheritance();

    if (mode & Filter)
        ++depth.filter;
    if (mode & End(Filter))
        --depth.filter;
    if (mode & (Filter | End(Filter)))
        state.filter = depth.filter != 0;
    if (mode & Mode2D)
        Begin2DModeInheritance(a);
    if (mode & End(Mode2D))
        End2DModeInheritance(a);
}

/// Tells the drawing operations no more than what differs from the last attributes.
void QRTRender::SetCurrentAttribute(const QRTGraphicAttributeSet& a)
{
    const QRTGraphicAttributeSet former = std::exchange(_currentAttribute, a);
    if (a == former)
        return;
    if (a.GetLineType() != former.GetLineType() || a.GetThickness() != former.GetThickness())
        SetLineAttributes(a.GetThickness(), a.GetLineType());

    const bool hasDirectColor = a.GetColor() == QRTGraphicAttributeSet::DirectColor;
    // The colour word counts only for direct colours; with an index from the table a different
    // word changes nothing on the screen.
    bool differs = a.GetColor() != former.GetColor() || (hasDirectColor && a.GetColorWord() != former.GetColorWord());
    // Under a highlight a new colour is passed on only if no Color is open, and the flags of the
    // look play no part.
    if (_inheritanceDepth.highlight) {
        if (!_inheritanceDepth.color && differs)
            ApplyColor(a);
    } else if (a.IsHighlighted()) {
        if (!former.IsHighlighted())
            SetForeground(HighlightColor);
    } else if (a.IsLowlighted()) {
        if (former.IsHighlighted() || !former.IsLowlighted())
            SetForeground(LowlightColor);
    } else if (differs || former.IsHighlighted() || former.IsLowlighted()) {
        // Also reached with an unchanged colour when the former look was highlighted or
        // lowlighted, as the foreground then still has that special colour.
        ApplyColor(a);
    }
}

void QRTRender::SetCurrentAttribute(int lookWord, int colorWord)
{
    // Without a direct colour the given word is replaced by the default one, so calls that differ
    // only in an unused word yield the same look.
    const QRTGraphicAttributeSet look(lookWord, QRTGraphicAttributeSet().GetColorWord());
    const bool hasDirectColor = look.GetColor() == QRTGraphicAttributeSet::DirectColor;
    SetCurrentAttribute(hasDirectColor ? QRTGraphicAttributeSet(lookWord, colorWord) : look);
}
