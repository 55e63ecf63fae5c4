// The programs that draw PostScript glyphs. Hints are read and dropped; a flex is always drawn as its two curves.

#include "fonts/GlyphNames.h"
#include "fonts/QRTFontResourceError.h"
#include "fonts/QRTGlyphPathAccumulator.h"
#include "fonts/postscript/CharstringNumbers.h"
#include "fonts/postscript/QRTPostScriptFont.h"
#include "fonts/postscript/QRTPostScriptGlyph.h"

#include <algorithm>
#include <array>

using namespace QRTInternal;

namespace {

// Names without a value continue from the one before, so VMoveTo is 4 and EndChar 14; a name put
// in between shifts those after it. A command of two bytes becomes 256 plus the second byte: 12 12
// reads as 268, Div, and can't collide with a one-byte code.
enum Operator {
    HStem = 1,
    VStem = 3,
    VMoveTo,
    RLineTo,
    HLineTo,
    VLineTo,
    RRCurveTo,
    ClosePath,
    CallSubr,
    Return,
    Escape,
    HSBW,
    EndChar,
    Ignored,
    RMoveTo = 21,
    HMoveTo,
    VHCurveTo = 30,
    HVCurveTo,

    Escaped = 256, // and the byte after the escape
    DotSection = Escaped,
    VStem3,
    HStem3,
    SEAC = Escaped + 6,
    SBW,
    Div = Escaped + 12,
    CallOtherSubr = Escaped + 16,
    Pop,
    SetCurrentPoint = Escaped + 33,
};

/// A place or a way in the program's units. Wide enough that no program reaches its end.
struct Vector
{
    std::int64_t x = 0, y = 0;

    Vector operator+(Vector other) const { return {x + other.x, y + other.y}; }
    bool operator==(const Vector&) const = default;
};

// Draws one glyph, and for an accented one both of its parts, into the same path. Numbers wait on
// the operand stack until a command takes them.
class Interpreter
{
public:
    Interpreter(const QRTPostScriptGlyph& glyph, QRTGlyphPathAccumulator& path) : _path(path) { Use(glyph); }

    /// Ends with the program; also where a damaged one stops without saying so.
    void Run()
    {
        // Only a return brings the caller's bytes back, so a subroutine that runs out of bytes
        // ends the whole run. DrawComponent enters this loop again for each part of an accented
        // character.
        while (!_isDone && !_program.empty()) {
            const int byte = TakeByte();
            if (byte >= 32)
                Push(ReadNumber(byte));
            else
                Execute(byte == Escape ? Escaped + TakeByte() : byte);
        }
    }

    int GetAdvance() const { return _advance; }

private:
    using Bytes = std::span<const std::uint8_t>;

    static constexpr std::size_t MostOperands = 30, MostCalls = 30, MostResults = 20, FlexPoints = 7;
    static constexpr int MostSteps = 1 << 18; // calls in calls could go on for ever

    // Starts a glyph with empty stacks. _isDone must fall back to false, or the base letter would
    // be skipped once the accent had ended. _steps, _depth and _advance stay, because they belong
    // to the whole drawing.
    void Use(const QRTPostScriptGlyph& glyph)
    {
        _glyph = &glyph;
        _program = glyph.GetProgram();
        _context = glyph.GetFont().GetProgramContext(glyph.GetDictionary());
        _operandCount = 0;
        _calls.clear();
        _results.clear();
        _flex.clear();
        _isFlex = _isDone = false;
    }

    template <class... Values>
    [[noreturn]] void Fail(QRTFontErrorCode code, const Values&... values) const
    {
        QRTThrow(QRTFontResourceError(code), _glyph->GetFont().GetPath(), _glyph->GetName(), values...);
    }

    // Operands ------------------------------------------------------------------------------------------------------
    int TakeByte()
    {
        // Past the end come zeros, so a number cut short is completed with them.
        if (_program.empty())
            return 0;
        const int byte = _program.front();
        _program = _program.subspan(1);
        return byte;
    }

    int ReadNumber(int byte)
    {
        if (IsCharstringNumber(byte))
            return ReadCharstringNumber(byte, [this] { return TakeByte(); });
        // The highest byte comes first, and the cast at the end gives the sign: FF FF FF FE
        // becomes -2.
        std::uint32_t number = 0;
        for (int i = 0; i < 4; ++i)
            number = number << 8 | TakeByte();
        return static_cast<std::int32_t>(number);
    }

    void Push(int value)
    {
        if (_operandCount == MostOperands)
            Fail(FoInBuildCharStackFull);
        _operands[_operandCount++] = value;
    }

    int Take()
    {
        if (_operandCount == 0)
            Fail(FoInBadPushPopFlow);
        return _operands[--_operandCount];
    }

    void Drop(int count)
    {
        while (count-- > 0)
            Take();
    }

    Vector TakeVector()
    {
        const int y = Take(), x = Take();
        return {x, y};
    }

    // Drawing -------------------------------------------------------------------------------------------------------
    QRTMathPoint2Df Place(Vector point) const
    {
        // The offset is added in the program's units, before the matrix scales or slants the
        // point. With a = 1, b = 0, c = 0.2 and d = 1 the point (100, 50) lands at (110, 50).
        const auto x = static_cast<float>(point.x + _offset.x), y = static_cast<float>(point.y + _offset.y);
        const PostScriptProgramContext::Matrix& m = _context.matrix;
        return {m.a * x + m.c * y, m.b * x + m.d * y};
    }

    void Move(Vector by)
    {
        // Inside a flex a move leaves _current alone and is only kept for the FlexPoint call that
        // follows, so EndFlex can start its curves where the flex began.
        if (_isFlex) {
            _flexMove = by;
            return;
        }
        _start = _current = _current + by;
        _path.MoveTo(Place(_current));
    }

    void LineTo(Vector end)
    {
        const QRTMathPoint2Df point = Place(end);
        _path.AddSegment(QRTGlyphPathAccumulator::Line, &point);
    }

    void Line(Vector by)
    {
        _current = _current + by;
        LineTo(_current);
    }

    void Curve(Vector first, Vector second, Vector third)
    {
        // Each vector counts from the point before it: from (10, 0) the ways (0, 5), (5, 5), (5,
        // 0) give the controls (10, 5) and (15, 10) and the end (20, 10).
        const Vector control1 = _current + first, control2 = control1 + second;
        _current = control2 + third;
        const QRTMathPoint2Df points[] = {Place(control1), Place(control2), Place(_current)};
        _path.AddSegment(QRTGlyphPathAccumulator::Cubic, points);
    }

    // The bearing becomes the current point, so the first relative move counts from it. The scaled
    // width passes through 64 bits, because converting a float straight to a 16-bit type it
    // doesn't fit is undefined.
    void Begin(Vector bearing, int width)
    {
        _current = _bearing = bearing;
        if (_depth == 0) // an accent has no say in the width
            _advance =
                static_cast<std::int16_t>(static_cast<std::int64_t>(static_cast<float>(width) * _context.matrix.a));
    }

    void Execute(int code);
    void SetWidth(bool isVector);
    void CurveTo(int code);
    void Close();
    void EndSubroutine();
    void PushResult();
    void Divide();
    void CallSubroutine(int number);
    void CallOtherSubroutine();
    void EndFlex();
    void DrawAccentedCharacter();
    const QRTPostScriptGlyph& FindComponent(int code) const;
    void DrawComponent(const QRTPostScriptGlyph& glyph, Vector offset);

    QRTGlyphPathAccumulator& _path;
    const QRTPostScriptGlyph* _glyph;
    PostScriptProgramContext _context;
    Bytes _program; // what is left of it
    bool _isDone = false;
    int _steps = 0;

    std::array<int, MostOperands> _operands;
    std::size_t _operandCount = 0;
    std::vector<Bytes> _calls; // where programs go on after their subroutines
    std::size_t _depth = 0;    // accented characters whose parts are being drawn
    std::vector<int> _results; // of other subroutines, the last one is popped first
    std::vector<Vector> _flex;
    bool _isFlex = false;
    Vector _flexMove;

    Vector _current, _start, _bearing, _offset;
    int _advance = 0;
};

void Interpreter::Execute(int code)
{
    if (++_steps > MostSteps || _path.IsFull())
        Fail(FoInPgmCounterStackFull);
    // clang-format off
    switch (code) {
    case HStem:
    case VStem:           return Drop(2);
    case HStem3:
    case VStem3:          return Drop(6);
    case DotSection:
    case Ignored:         return;
    case HSBW:
    case SBW:             return SetWidth(code == SBW);

    case RMoveTo:         return Move(TakeVector());
    case HMoveTo:         return Move({Take(), 0});
    case VMoveTo:         return Move({0, Take()});
    case RLineTo:         return Line(TakeVector());
    case HLineTo:         return Line({Take(), 0});
    case VLineTo:         return Line({0, Take()});
    case RRCurveTo:
    case VHCurveTo:
    case HVCurveTo:       return CurveTo(code);
    case ClosePath:       return Close();
    case SetCurrentPoint: _current = TakeVector(); return;

    case CallSubr:        return CallSubroutine(Take());
    case CallOtherSubr:   return CallOtherSubroutine();
    case Return:          return EndSubroutine();
    case Pop:             return PushResult();
    case Div:             return Divide();
    // The parts have replaced _glyph and _program by now, so nothing of the accented character's
    // own program can go on; it ends here.
    case SEAC:            DrawAccentedCharacter(); [[fallthrough]];
    case EndChar:         _isDone = true; return;
    default:              Fail(FoInUnknownCommand, code);
    }
    // clang-format on
}

void Interpreter::SetWidth(bool isVector)
{
    // The width lies above the bearing and is taken first. SBW gives both as vectors: 50 0 600 0
    // means bearing (50, 0) and width 600, and the width's y is dropped.
    const int width = isVector ? static_cast<int>(TakeVector().x) : Take();
    Begin(isVector ? TakeVector() : Vector{Take(), 0}, width);
}

void Interpreter::CurveTo(int code)
{
    // Operands come off in reverse, so the last vector must be taken first; the order of the
    // declarators guarantees it. VHCurveTo with 10 20 30 40 gives third (40, 0), second (20, 30)
    // and first (0, 10).
    const Vector third = code == VHCurveTo   ? Vector{Take(), 0}
                         : code == HVCurveTo ? Vector{0, Take()}
                                             : TakeVector(),
                 second = TakeVector(),
                 first = code == VHCurveTo   ? Vector{0, Take()}
                         : code == HVCurveTo ? Vector{Take(), 0}
                                             : TakeVector();
    Curve(first, second, third);
}

/// The current point stays where it is.
void Interpreter::Close()
{
    if (_current != _start)
        LineTo(_start);
}

void Interpreter::EndSubroutine()
{
    if (_calls.empty()) {
        _isDone = true;
        return;
    }
    _program = _calls.back();
    _calls.pop_back();
}

void Interpreter::PushResult()
{
    if (_results.empty())
        Fail(FoInBadPushPopFlow);
    Push(_results.back());
    _results.pop_back();
}

void Interpreter::Divide()
{
    // The divisor is on top. 64 bits keep the lowest 32-bit number divided by -1 from overflowing.
    // The quotient is cut towards zero, 7 by 2 giving 3; a divisor of 0 uses up both operands and
    // pushes nothing.
    const std::int64_t divisor = Take(), number = Take();
    if (divisor)
        Push(static_cast<std::int32_t>(number / divisor));
}

void Interpreter::CallSubroutine(int number)
{
    if (number < 0 || number >= std::ssize(_context.subroutines))
        Fail(FoInBadSubrIndexRef);
    if (_context.subroutines[number].empty())
        Fail(FoInUnknownSubr, number);
    if (_calls.size() + _depth >= MostCalls)
        Fail(FoInPgmCounterStackFull);
    _calls.push_back(_program);
    _program = _context.subroutines[number];
}

void Interpreter::CallOtherSubroutine()
{
    enum { FlexEnd, FlexStart, FlexPoint, HintReplacement };
    static constexpr int Counts[] = {3, 0, 0}; // operands

    // The number lies on top, then the count, then the operands themselves.
    const int number = Take(), count = Take();
    if (number > HintReplacement)
        Fail(FoInOtherSubrUnknown, number);
    if (number >= FlexEnd && number < HintReplacement && count != Counts[number])
        Fail(FoInOtherSubrOperandCount);
    switch (number) {
    case FlexStart:
        _isFlex = true;
        _flex.clear();
        break;
    case FlexPoint:
        if (_flex.size() == FlexPoints)
            Fail(FoInBadSubr2Count);
        _flex.push_back(_flexMove);
        break;
    case FlexEnd:
        EndFlex();
        break;
    default:
        // The operands move over in reverse, so that pops restore their order: 1 2 is kept as 2,
        // 1, and two pops push 1 and then 2. For a hint replacement this hands the subroutine's
        // number back unchanged.
        if (count > static_cast<int>(MostResults))
            Fail(FoInOtherSubrOperandCount);
        _results.clear();
        for (int i = 0; i < count; ++i)
            _results.push_back(Take());
    }
}

void Interpreter::EndFlex()
{
    Drop(3); // its height, and where it ends
    if (_flex.size() != FlexPoints)
        Fail(FoInBadSubr2Count);
    // The first move only leads to the reference point, which is never drawn.
    Curve(_flex[0] + _flex[1], _flex[2], _flex[3]);
    Curve(_flex[4], _flex[5], _flex[6]);
    // y goes in first because the last result is popped first. After a flex ending at (120, 40),
    // two pops leave 120 40 on the stack, just as SetCurrentPoint takes them.
    _results = {static_cast<std::int32_t>(_current.y), static_cast<std::int32_t>(_current.x)};
    _isFlex = false;
    _flex.clear();
}

void Interpreter::DrawAccentedCharacter()
{
    const int accentCode = Take(), baseCode = Take();
    const Vector accentOrigin = TakeVector();
    const int accentBearing = Take();
    // Both are looked up before either is drawn: a missing base letter then fails before the
    // accent reaches the path, and _glyph is still the accented character.
    const QRTPostScriptGlyph &accent = FindComponent(accentCode), &base = FindComponent(baseCode);
    // A part can be an accented character itself, even the same one. Since Use empties _calls,
    // only _depth bounds this recursion.
    if (_calls.size() + _depth >= MostCalls)
        Fail(FoInPgmCounterStackFull);

    // An accent that would begin left of the origin stays there, and the letter moves instead.
    const Vector place{_bearing.x - accentBearing + std::max<std::int64_t>(accentOrigin.x, 0), accentOrigin.y};
    // The place had to be computed first, because drawing a part overwrites _bearing. With bearing
    // 50, accent bearing 30 and origin 120 the accent moves by 140; with origin -20 it moves by 20
    // and the letter by 20 as well. The raised depth keeps the parts from changing the advance.
    ++_depth;
    DrawComponent(accent, place);
    DrawComponent(base, {std::max<std::int64_t>(-accentOrigin.x, 0), 0});
    --_depth;
}

const QRTPostScriptGlyph& Interpreter::FindComponent(int code) const
{
    // The code leads to a standard name, the name to a character and the character to the font's
    // entry, so a part is found only if the font has it under that character.
    const char16_t character = FindGlyphCharacters(GetStandardGlyphName(code)).first;
    if (!character)
        Fail(FoInUnknownSeacCode);
    const QRTGlyphEntry* entry = _glyph->GetFont().GetGlyphEntry(character);
    if (!entry || !entry->Glyph)
        Fail(FoInUnknownSeacGlyph);
    return static_cast<const QRTPostScriptGlyph&>(*entry->Glyph);
}

void Interpreter::DrawComponent(const QRTPostScriptGlyph& glyph, Vector offset)
{
    _offset = offset;
    Use(glyph);
    Run();
}

} // namespace

// The advance is handed over on failure too: a program that breaks after its width still gives it,
// one that breaks before gives 0. The path keeps what was drawn up to there.
void InterpretType1CharString(const QRTPostScriptGlyph& glyph, QRTGlyphPathAccumulator& path, int& advance)
{
    Interpreter interpreter(glyph, path);
    try {
        interpreter.Run();
    } catch (const QRTFontResourceError&) {
        advance = interpreter.GetAdvance();
        throw;
    }
    advance = interpreter.GetAdvance();
}
