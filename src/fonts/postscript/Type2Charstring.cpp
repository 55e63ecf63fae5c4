/*
 * Interprets the Type 2 program of a CFF glyph and writes its shape twice, as flagged points with
 * their control points and as flattened polylines. `Run` pushes numbers on a stack and hands
 * operators on; subroutines re-enter it through `Call` and share the stack, the stem count and the
 * current place. The drawing operators come down to `MoveBy`, `LineTo` and `CurveBy`, which keep
 * both results and the current place in step. `Finish` has to follow `Run`, as it closes the last
 * contour and stores the height bounds.
 */
#include "fonts/postscript/Type2Charstring.h"

#include "fonts/postscript/CFFFontSet.h"
#include "fonts/postscript/CharstringNumbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace QRTInternal {

namespace {

// Bounds that no font needs and a damaged one runs into.
constexpr int MaxDepth = 10; // of subroutines
// Counts operators over all subroutines together, since nesting depth alone does not bound the
// work; numbers are not counted.
constexpr int MaxOperations = 200000;
// Checked before an operator runs, so one operator may still go beyond it. With 48 operands it
// adds at most 48 points, which keeps the size of a contour within 16 bits.
constexpr std::size_t MaxPoints = 65000;

using Flag = QRTGlyphPoint::Flag;

enum Operation {
    HStem = 1,
    VStem = 3,
    VMoveTo = 4,
    RLineTo = 5,
    HLineTo = 6,
    VLineTo = 7,
    RRCurveTo = 8,
    CallSubr = 10,
    Return = 11,
    Escape = 12,
    EndChar = 14,
    HStemHM = 18,
    HintMask = 19,
    CntrMask = 20,
    RMoveTo = 21,
    HMoveTo = 22,
    VStemHM = 23,
    RCurveLine = 24,
    RLineCurve = 25,
    VVCurveTo = 26,
    HHCurveTo = 27,
    ShortInteger = 28,
    CallGSubr = 29,
    VHCurveTo = 30,
    HVCurveTo = 31,
    Fixed = 255,
};
enum EscapedOperation { HFlex = 34, Flex = 35, HFlex1 = 36, Flex1 = 37 };

/// Runs a program of moves, lines and curves. Hints are skipped.
class Type2Interpreter
{
public:
    Type2Interpreter(const CFFFontSet& fonts, const CFFFDPrivateStruct& dict, SfntOutline& outline,
                     QRTGlyphPolylineSet& polylines)
        : _fonts(fonts), _dict(dict), _outline(outline), _polylines(polylines)
    {}

    HRESULT Run(FontBytes program, int depth = 0);
    void Finish();

private:
    HRESULT Call(const CFFIndex& subroutines, int depth);
    void Execute(int operation);
    void ExecuteFlex(int operation);
    void TakeWidth(bool isThere);
    void CountStems();

    void Push(float value)
    {
        // Operands beyond the 48th are dropped, and the operator then works with those that fit.
        if (_count < _stack.size())
            _stack[_count++] = value;
    }
    void MoveBy(float dx, float dy);
    void LineBy(float dx, float dy);
    void LineTo(QRTMathPoint2Df end);
    void CurveBy(float dx1, float dy1, float dx2, float dy2, float dx3, float dy3);
    void DrawCurves(std::size_t from, std::size_t to);
    void DrawAlternatingCurves(bool startsHorizontally);
    void DrawParallelCurves(bool isHorizontal);
    void AddPoint(QRTMathPoint2Df place, std::uint16_t flags);
    void AddFlatPoint(QRTMathPoint2Df place);

    const CFFFontSet& _fonts;
    const CFFFDPrivateStruct& _dict;
    SfntOutline& _outline;
    QRTGlyphPolylineSet& _polylines;

    // Entries from `_count` on are unset or left over from earlier operators, so whoever reads one
    // checks the count first.
    std::array<float, 48> _stack;
    std::size_t _count = 0;
    int _stems = 0, _operations = 0;
    bool _isWidthSettled = false, _isEnded = false;
    QRTMathPoint2Df _current, _start; // of the contour
    // Both start at 0, so the bounds take in the baseline: a glyph between 100 and 700 gets a
    // bottom of 0. Control points count as well, even where the curve stays within them.
    float _top = 0, _bottom = 0;
};

void Type2Interpreter::AddPoint(QRTMathPoint2Df place, std::uint16_t flags)
{
    _outline.points.push_back({flags, place.x, place.y});
    // Needs an open contour. `Execute` and `ExecuteFlex` therefore leave out drawing operators
    // that come before the first move.
    ++_outline.contourSizes.back();
    _top = std::max(_top, place.y);
    _bottom = std::min(_bottom, place.y);
}

void Type2Interpreter::AddFlatPoint(QRTMathPoint2Df place)
{
    _polylines.Points.push_back(place);
    ++_polylines.ContourSizes.back();
}

void Type2Interpreter::MoveBy(float dx, float dy)
{
    // A move is what ends the contour before it. The polyline gets its start once more to close
    // it, while the points only get a flag. The new start counts from where the last line or curve
    // ended, not from the old start.
    if (!_outline.contourSizes.empty()) {
        AddFlatPoint(_start);
        _outline.points.back().flags |= Flag::ContourEnd;
    }
    _current = _start = {_current.x + dx, _current.y + dy};
    _outline.contourSizes.push_back(0);
    _polylines.ContourSizes.push_back(0);
    AddPoint(_start, Flag::ContourStart);
    AddFlatPoint(_start);
}

void Type2Interpreter::LineTo(QRTMathPoint2Df end)
{
    // Only now is it known that a line leaves the last point, so its flag is added afterwards.
    _outline.points.back().flags |= Flag::LineStart;
    AddPoint(end, Flag::LineEnd);
    AddFlatPoint(end);
    _current = end;
}

void Type2Interpreter::LineBy(float dx, float dy)
{
    LineTo({_current.x + dx, _current.y + dy});
}

// Each pair counts from the point before it, the first from the current place and the last from
// the second control point.
void Type2Interpreter::CurveBy(float dx1, float dy1, float dx2, float dy2, float dx3, float dy3)
{
    struct Weights
    {
        float from, first, second, to;
    };
    // The Bernstein weights for t = 0, 0.1 to 0.9, computed at compile time. For t = 0.5 they are
    // 0.125, 0.375, 0.375 and 0.125.
    static constexpr auto Steps = [] {
        std::array<Weights, 10> weights{};
        for (std::size_t i = 0; i < weights.size(); ++i) {
            const double t = double(i) / double(weights.size()), u = 1 - t;
            weights[i] = {float(u * u * u), float(3 * t * u * u), float(3 * t * t * u), float(t * t * t)};
        }
        return weights;
    }();
    const QRTMathPoint2Df from = _current, first{from.x + dx1, from.y + dy1}, second{first.x + dx2, first.y + dy2},
                          to{second.x + dx3, second.y + dy3};
    _outline.points.back().flags |= Flag::CurveStart;
    AddPoint(first, Flag::OffCurve);
    AddPoint(second, Flag::OffCurve);
    AddPoint(to, Flag::CurveEnd);
    for (const Weights& w : Steps)
        AddFlatPoint({w.from * from.x + w.first * first.x + w.second * second.x + w.to * to.x,
                      w.from * from.y + w.first * first.y + w.second * second.y + w.to * to.y});
    // The end is added as it is rather than computed, so that rounding cannot open a gap. As t = 0
    // repeats the start, a curve adds 11 places to the polyline.
    AddFlatPoint(to);
    _current = to;
}

/// Curves of six operands each.
void Type2Interpreter::DrawCurves(std::size_t from, std::size_t to)
{
    // Operands left over after the last full six are ignored.
    for (const float* s = &_stack[from]; s + 6 <= &_stack[0] + to; s += 6)
        CurveBy(s[0], s[1], s[2], s[3], s[4], s[5]);
}

/// Curves that begin in one direction and end in the other; the last one may end anywhere.
void Type2Interpreter::DrawAlternatingCurves(bool isHorizontal)
{
    for (std::size_t i = 0; i + 4 <= _count; i += 4, isHorizontal = !isHorizontal) {
        // Only the last curve can have a fifth operand, its movement across the end direction.
        // With 9 operands the first curve takes 0 to 3, and the second starts at 4, where 4 + 5 =
        // 9, and takes operand 8 as `rest`.
        const float *s = &_stack[i], rest = i + 5 == _count ? s[4] : 0;
        if (isHorizontal)
            CurveBy(s[0], 0, s[1], s[2], rest, s[3]);
        else
            CurveBy(0, s[0], s[1], s[2], s[3], rest);
    }
}

/// Curves that begin and end in the same direction; the first one may begin anywhere.
void Type2Interpreter::DrawParallelCurves(bool isHorizontal)
{
    // One operand more than a multiple of four is the sideways start of the first curve. With 9
    // operands `i` starts at 1 and `across` is operand 0; it is 0 again for the second curve.
    std::size_t i = _count % 4 == 1;
    for (float across = i ? _stack[0] : 0; i + 4 <= _count; i += 4, across = 0) {
        const float* s = &_stack[i];
        if (isHorizontal)
            CurveBy(s[0], across, s[1], s[2], s[3], 0);
        else
            CurveBy(across, s[0], s[1], s[2], 0, s[3]);
    }
}

/// The first operation that clears the stack may have the glyph's width below its operands.
void Type2Interpreter::TakeWidth(bool isThere)
{
    // The first call settles the matter even when no width is there, so a surplus operand of a
    // later operator is not mistaken for one.
    if (std::exchange(_isWidthSettled, true) || !isThere)
        return;
    // The program gives the width as a difference from the nominal one: -20 with a nominal 500
    // makes 480. A negative sum leaves the default width in place.
    if (const int width = static_cast<int>(_stack[0]) + _dict.nominalWidthX; width >= 0) // combining marks have none
        _outline.advanceWidth = static_cast<std::uint16_t>(width);
}

void Type2Interpreter::CountStems()
{
    // Stems come in pairs, so an odd operand is the width: 5 operands are a width and two stems.
    // The number of stems is needed for the length of the masks.
    TakeWidth(_count % 2);
    _stems += static_cast<int>(_count / 2);
}

void Type2Interpreter::Execute(int operation)
{
    // Moves read their operands from the top, so that a width below them does not shift them.
    const auto fromTop = [&](std::size_t position) { return _stack[_count - position]; };
    switch (operation) {
    case HStem:
    case VStem:
    case HStemHM:
    case VStemHM:
        return CountStems();
    case RMoveTo:
        if (_count >= 2) {
            TakeWidth(_count % 2);
            MoveBy(fromTop(2), fromTop(1));
        }
        return;
    case HMoveTo:
    case VMoveTo:
        if (_count >= 1) {
            TakeWidth(_count > 1);
            operation == HMoveTo ? MoveBy(fromTop(1), 0) : MoveBy(0, fromTop(1));
        }
        return;
    }

    if (_outline.contourSizes.empty())
        return;
    switch (operation) {
    case RLineTo:
        // An odd number of operands draws nothing at all.
        for (std::size_t i = 0; _count % 2 == 0 && i < _count; i += 2)
            LineBy(_stack[i], _stack[i + 1]);
        return;
    case HLineTo:
    case VLineTo:
        // The direction changes with each operand, beginning with the one the operator names.
        for (std::size_t i = 0; i < _count; ++i)
            (i % 2 == 0) == (operation == HLineTo) ? LineBy(_stack[i], 0) : LineBy(0, _stack[i]);
        return;
    case RRCurveTo:
        if (_count % 6 == 0)
            DrawCurves(0, _count);
        return;
    case RCurveLine:
        if (_count >= 8) {
            // The last two operands are the line, those before it curves.
            DrawCurves(0, _count - 2);
            LineBy(fromTop(2), fromTop(1));
        }
        return;
    case RLineCurve:
        // The last six operands are the curve. The lower bound also keeps `_count - 6` from
        // wrapping around; with 10 operands there are two lines, and the curve starts at operand
        // 4.
        if (_count >= 8 && _count % 2 == 0) {
            for (std::size_t i = 0; i < _count - 6; i += 2)
                LineBy(_stack[i], _stack[i + 1]);
            DrawCurves(_count - 6, _count);
        }
        return;
    case HHCurveTo:
    case VVCurveTo:
        return DrawParallelCurves(operation == HHCurveTo);
    case HVCurveTo:
    case VHCurveTo:
        return DrawAlternatingCurves(operation == HVCurveTo);
    }
}

/// Two flat curves that meet in a joint.
void Type2Interpreter::ExecuteFlex(int operation)
{
    const auto& s = _stack;
    if (_outline.contourSizes.empty())
        return;
    // The flex depth, a 13th operand, is not used: the joint is drawn as two curves at any size.
    if (operation == Flex && _count >= 12) {
        DrawCurves(0, 12);
    } else if (operation == HFlex && _count >= 7) {
        CurveBy(s[0], 0, s[1], s[2], s[3], 0);
        // Taking back `s[2]` returns the joint to the height where it began.
        CurveBy(s[4], 0, s[5], -s[2], s[6], 0);
    } else if (operation == HFlex1 && _count >= 9) {
        CurveBy(s[0], s[1], s[2], s[3], s[4], 0);
        // The last step undoes the three vertical movements before it, so this joint too ends at
        // its starting height.
        CurveBy(s[5], 0, s[6], s[7], s[8], -(s[1] + s[3] + s[7]));
    } else if (operation == Flex1 && _count >= 11) {
        const float dx = s[0] + s[2] + s[4] + s[6] + s[8], dy = s[1] + s[3] + s[5] + s[7] + s[9];
        // The longer way decides what the single last operand means. With dx = 100 and dy = 5 the
        // last step is (`s[10]`, -5); otherwise it is (-dx, `s[10]`), back to the starting x.
        const bool isHorizontal = std::abs(dx) > std::abs(dy); // it then ends at the height where it began
        DrawCurves(0, 6);
        CurveBy(s[6], s[7], s[8], s[9], isHorizontal ? s[10] : -dx, isHorizontal ? -dy : s[10]);
    }
}

HRESULT Type2Interpreter::Call(const CFFIndex& subroutines, int depth)
{
    if (_count == 0)
        return S_OK;
    // Subroutine numbers are stored less a bias that depends on how many there are, which keeps
    // them short. Among 100 subroutines the bias is 107, so an operand of -107 calls number 0.
    const int count = subroutines.GetCount(), bias = count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
    const FontBytes program = subroutines[static_cast<int>(_stack[--_count]) + bias];
    if (program.IsEmpty())
        return S_OK;
    // The glyph's own program has depth 0, so ten calls may be nested and the eleventh fails.
    return depth < MaxDepth ? Run(program, depth + 1) : E_FAIL;
}

HRESULT Type2Interpreter::Run(FontBytes program, int depth)
{
    // A program may end without a return. `_isEnded` is shared by all levels, so an end inside a
    // subroutine also stops its callers.
    for (std::size_t at = 0; at < program.Size() && !_isEnded;) {
        const int first = program.U8(at++);
        if (IsCharstringNumber(first)) {
            Push(static_cast<float>(ReadCharstringNumber(first, [&] { return program.U8(at++); })));
            continue;
        }
        if (first == ShortInteger || first == Fixed) {
            // The long form is a 16.16 fixed number: the bytes 00 01 80 00 give 1.5. Both forms
            // are read before the operators below and do not clear the stack.
            Push(first == Fixed ? static_cast<float>(program.S32(at)) / 65536 : program.S16(at));
            at += first == Fixed ? 4 : 2;
            continue;
        }

        if (++_operations > MaxOperations || _outline.points.size() > MaxPoints)
            return E_FAIL;
        HRESULT result = S_OK;
        switch (first) {
        case CallSubr:
            // The stack is not cleared here, because a subroutine works on the operands its caller
            // has left and may leave some itself.
            result = Call(_dict.localSubroutines, depth);
            break;
        case CallGSubr:
            result = Call(_fonts.GetGlobalSubroutines(), depth);
            break;
        case Return:
            return S_OK;
        case EndChar:
            TakeWidth(_count > 0);
            _isEnded = true;
            break;
        case Escape:
            ExecuteFlex(program.U8(at++));
            _count = 0;
            break;
        case HintMask:
        case CntrMask:
            CountStems(); // what stands before the first mask are vertical ones
            // A mask has one bit for each stem, rounded up to bytes, so 9 stems take 2. With a
            // wrong count its bytes would be run as operators.
            at += (_stems + 7) / 8;
            _count = 0;
            break;
        default:
            Execute(first);
            _count = 0;
        }
        if (FAILED(result))
            return result;
    }
    return S_OK;
}

void Type2Interpreter::Finish()
{
    if (!_outline.contourSizes.empty()) {
        // No move follows the last contour, so it is closed here.
        LineTo(_start);
        _outline.points.back().flags |= Flag::ContourEnd;
    }
    constexpr float Highest = 1e9f; // a damaged font may leave the integers
    // Converting a float outside the range of int is undefined. One limit each is enough, as
    // `_top` is not below 0 and `_bottom` not above it.
    _outline.top = static_cast<int>(std::min(_top, Highest));
    _outline.bottom = static_cast<int>(std::max(_bottom, -Highest));
}

} // namespace

HRESULT LoadCFFOutline(const CFFFontSet& fonts, int glyph, SfntOutline& outline, QRTGlyphPolylineSet& polylines)
{
    outline = {};
    polylines.Clear();
    if (glyph < 0 || glyph >= fonts.GetGlyphCount())
        return E_FAIL;
    const CFFFDPrivateStruct* const dict = fonts.GetPrivateDict(glyph);
    if (!dict)
        return E_FAIL;
    // Holds unless the program brings a width of its own.
    outline.advanceWidth = static_cast<std::uint16_t>(dict->defaultWidthX);
    Type2Interpreter interpreter(fonts, *dict, outline, polylines);
    const HRESULT result = interpreter.Run(fonts.GetFont().charStrings[glyph]);
    // Done after a failure too, so what has been drawn until then has a closed contour and its
    // bounds.
    interpreter.Finish();
    return result;
}

} // namespace QRTInternal
