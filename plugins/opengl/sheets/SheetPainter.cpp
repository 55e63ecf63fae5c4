/*
 * Gathers flat records, their looks and their frames in memory for one round of the painter, and
 * draws them from buffer textures when the painter reaches their parts. Callers first call
 * MakeRoom, then ask for numbers with AddLook, AddLooks or AddFrame, and then use Add for new
 * records or Draw for ones already on the card. Add and Draw register parts with the painter,
 * which keeps them in order among its other calls. The first DrawPart of a round sends everything
 * gathered, and later ones only bind and draw.
 */
#include "opengl/sheets/SheetPainter.h"

#include "opengl/batches/Painter.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/gl/DrawState.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/shaders/SheetShaders.h"

#include <algorithm>

namespace QRTInternal {

namespace {

/// One list of corners serves all calls: each has its first record as base vertex.
constexpr std::uint32_t RecordsOfCall = 16384, CornersOfRecord = 6, VerticesOfRecord = 4;

// Each record is a quad of two triangles: record 0 uses 0 1 2 and 2 1 3, record 1 uses 4 5 6 and 6
// 5 7. The last vertex is 4 * 16384 - 1 = 65535, the largest that 16 bits hold, so RecordsOfCall
// can't grow without wider indices.
std::vector<std::uint16_t> MakeCorners()
{
    std::vector<std::uint16_t> corners;
    for (std::uint32_t i = 0; i < RecordsOfCall; ++i)
        for (const int vertex : {0, 1, 2, 2, 1, 3})
            corners.push_back(static_cast<std::uint16_t>(VerticesOfRecord * i + vertex));
    return corners;
}

} // namespace

SheetPainter::SheetPainter(Painter& painter) : _painter(painter)
{
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    // A record takes two texels, so a limit of 65536 texels allows 32768 records.
    _mostRecords = static_cast<std::size_t>(texels) / 2;
    glGenTextures(OwnCount, _textures);
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(1, &_corners);
    const std::vector<std::uint16_t> corners = MakeCorners();
    // The binding of the index buffer belongs to the vertex array, so the array has to be bound
    // first and let go before anything else binds indices. DrawPart then needs to bind the array
    // alone.
    glBindVertexArray(_arrays);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _corners);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(corners.size() * sizeof corners[0]), corners.data(),
                 GL_STATIC_DRAW);
    glBindVertexArray(0);
}

SheetPainter::~SheetPainter()
{
    glDeleteTextures(OwnCount, _textures);
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(1, &_corners);
}

// DrawPart reads these when it runs, so parts gathered earlier but still undrawn get them too.
void SheetPainter::SetLetters(GLuint shapes, GLuint styles, float smallestReadable)
{
    _letters = {shapes, styles, smallestReadable};
}

void SheetPainter::Round::Begin(std::uint32_t next)
{
    number = next;
    isSent = false;
    records.clear();
    looks.clear();
    frames.clear();
    parts.clear();
    std::ranges::fill(recent, 0);
}

// Ends the round if the request would overflow a buffer texture, and starts a new one whenever the
// painter has moved on. Numbers handed out before this call may be void after it, so one call has
// to cover everything that refers to each other.
void SheetPainter::MakeRoom(std::size_t records, std::size_t looks)
{
    // Floats hold whole numbers exactly up to 1 << 24, which bounds the looks besides their
    // texture.
    constexpr std::size_t TexelsOfFrame = 6, MostLooks = 1 << 24; // the shader gets their numbers as floats
    // Frames are counted in records to share one limit. A frame has six texels and a record two,
    // so ten frames, with two more in reserve, count as 12 * 6 / 2 = 36 records.
    const std::size_t needed =
        std::max(_round.records.size() + records, (_round.frames.size() + 2) * TexelsOfFrame / 2);
    // If the painter is already in another round, what was gathered is dropped below and needs no
    // flush.
    if (_round.number == _painter.GetRound() &&
        (needed > _mostRecords || _round.looks.size() + looks > std::min(2 * _mostRecords, MostLooks)))
        _painter.Flush();
    if (_round.number == _painter.GetRound())
        return;
    if (_round.isSent)
        _buffers.Done();
    _round.Begin(_painter.GetRound());
}

/// One that was seen lately keeps its number; others may get several, which shows nowhere.
std::uint32_t SheetPainter::AddLook(const SheetLook& look)
{
    // The top eight bits of the product choose one of the 256 entries. Widths count in steps of
    // 1/64 pixel, and patternRatio is left out, which is harmless because the full comparison
    // below decides.
    const std::uint32_t mixed =
        (look.colour ^ look.pattern * 40503u ^ static_cast<std::uint32_t>(look.width * 64)) * 2654435761u;
    std::uint32_t& recent = _round.recent[mixed >> 24];
    // Entries start as 0, which may name a look that isn't there yet. The first look of a round
    // finds 0 < 0 false and is added as number 0.
    if (recent < _round.looks.size() && _round.looks[recent] == look)
        return recent;
    recent = static_cast<std::uint32_t>(_round.looks.size());
    _round.looks.push_back(look);
    return recent;
}

std::uint32_t SheetPainter::AddFrame(const SheetFrame& frame)
{
    _round.frames.push_back(frame);
    return static_cast<std::uint32_t>(_round.frames.size() - 1);
}

// Equal looks aren't merged here: the row stays unbroken, so that its first number is enough to
// reach all of them.
std::uint32_t SheetPainter::AddLooks(std::span<const SheetLook> looks)
{
    const std::size_t first = _round.looks.size();
    _round.looks.insert(_round.looks.end(), looks.begin(), looks.end());
    return static_cast<std::uint32_t>(first);
}

void SheetPainter::Draw(SheetKept kept)
{
    // The painter gets the index that the part will have after the next line, so both have to stay
    // together.
    _painter.Draw(*this, static_cast<std::uint32_t>(_round.parts.size()));
    _round.parts.push_back({{}, std::move(kept), 0});
}

// Records extend the last part where possible, which saves calls. A new part begins after a
// foreign call, after kept records, or when two different pictures meet: picture 7 may join a part
// without one, but 9 can't join 7. The pointer goes into a vector, so the next Add may invalidate
// it.
QRTSheetRecord* SheetPainter::Add(std::size_t count, GLuint picture)
{
    const std::size_t first = _round.records.size();
    // Draw and Add push a part with each call they register, so back() is read only once IsLast
    // has shown that there is one.
    if (!_painter.GetCalls().IsLast(*this) || _round.parts.back().kept.records ||
        (picture && _round.parts.back().picture && picture != _round.parts.back().picture)) {
        _painter.Draw(*this, static_cast<std::uint32_t>(_round.parts.size()));
        _round.parts.push_back({{static_cast<std::uint32_t>(first), 0}, {}, 0});
    }
    if (picture)
        _round.parts.back().picture = picture;
    _round.parts.back().own.count += static_cast<std::uint32_t>(count);
    _round.records.resize(first + count);
    return _round.records.data() + first;
}

// Runs once in a round, since isSent stays set until Begin. Records added after it would not reach
// the card in that round.
void SheetPainter::Send()
{
    const auto send = [this](TextureUnit unit, GLenum format, const auto& rows) {
        ShowBuffer(_textures[unit], format, _buffers.Fill(rows.data(), rows.size() * sizeof rows[0]));
    };
    glActiveTexture(GL_TEXTURE0);
    send(Records, GL_RGBA32UI, _round.records);
    send(Looks, GL_RGBA32UI, _round.looks);
    send(Frames, GL_RGBA32F, _round.frames);
    _round.isSent = true;
}

// Sets what stays the same for a program once, namely texture units and symbols, and keeps the
// places of what changes from part to part. If building fails, the result has no name and DrawPart
// draws nothing with it.
SheetPainter::KnownProgram SheetPainter::MakeProgram(std::uint32_t viewKind)
{
    KnownProgram known{};
    Program& program = known.program;
    program = Program(GetSheetVertexShader(viewKind), {}, GetSheetFragmentShader(viewKind));
    if (!program.GetName())
        return known;
    glUseProgram(program.GetName());
    glUniformBlockBinding(program.GetName(), glGetUniformBlockIndex(program.GetName(), "View"), 0);
    glUniform1i(program.GetPlace("records"), Records);
    glUniform1i(program.GetPlace("looks"), Looks);
    glUniform1i(program.GetPlace("frames"), Frames);
    glUniform1i(program.GetPlace("groups"), Groups);
    glUniform1i(program.GetPlace("shapes"), Shapes);
    glUniform1i(program.GetPlace("styles"), Styles);
    glUniform1i(program.GetPlace("picture"), Picture);
    glUniform1i(program.GetPlace("cuts"), CutTextureUnit);
    known.page = program.GetPlace("page");
    known.leastOpacity = program.GetPlace("leastOpacity");
    known.smallestReadable = program.GetPlace("smallestReadable");
    known.textHeights = program.GetPlace("textHeights");
    known.facePlace = program.GetPlace("facePlace");
    glUniform1i(program.GetPlace("faceDepths"), DepthTextureUnit);
    glUniform1i(program.GetPlace("facePlanes"), PlaneTextureUnit);
    std::vector<GLint> rows;
    // The symbols follow each other in one flat list, in the order of their numbers.
    for (std::uint32_t symbol = 0; symbol < SymbolCount; ++symbol)
        std::ranges::copy(GetSymbol(symbol), std::back_inserter(rows));
    glUniform1iv(program.GetPlace("symbols"), static_cast<GLsizei>(rows.size()), rows.data());
    return known;
}

// Splits a range into calls that the shared index list can serve: 40000 records become 16384,
// 16384 and 7232. The base vertex moves the same indices on to each call's first record.
void SheetPainter::DrawRange(const SheetKept::Range& range)
{
    for (std::uint32_t i = 0; i < range.count; i += RecordsOfCall)
        glDrawElementsBaseVertex(GL_TRIANGLES,
                                 static_cast<GLsizei>(CornersOfRecord * std::min(range.count - i, RecordsOfCall)),
                                 GL_UNSIGNED_SHORT, nullptr, static_cast<GLint>(VerticesOfRecord * (range.first + i)));
}

/// What lies on an area, in the same plane, has its depth, and rounding would tear it. So the areas leave none before all is
/// drawn, and then one that lies a little behind them.
void SheetPainter::DrawInDepth(const SheetKept::Range& range)
{
    // Neighbouring records of one group form a run that is drawn by itself: groups 3, 3, 5 give a
    // run of two and one of one. Only a run with triangles or images needs both passes.
    SheetKept::Range plane{range.first, 0};
    bool hasAreas = false;
    const DrawState usual = CardState::Get();
    DrawState ofColours = usual, ofDepths = usual;
    ofColours.depth.isWritten = false;
    ofDepths.channels[0] = 0; // the second one tells of faces
    ofDepths.offset = {1, 2};
    // It captures by reference, so each call sees the run as it stands then.
    const auto draw = [&] {
        if (!hasAreas)
            return DrawRange(plane);
        for (const DrawState* const state : {&ofColours, &ofDepths}) {
            const DrawnIn drawnIn(*state);
            DrawRange(plane);
        }
    };
    for (std::uint32_t i = range.first; i < range.first + range.count; ++i) {
        const QRTSheetRecord& record = _round.records[i];
        if (record.group != _round.records[plane.first].group) {
            draw();
            plane = {i, 0};
            hasAreas = false;
        }
        ++plane.count;
        hasAreas |= record.GetKind() == QRTSheetRecord::Triangle || record.GetKind() == QRTSheetRecord::ImageInPlace;
    }
    // No change of group follows the last run, so it is drawn here. An empty range arrives with
    // count 0 and draws nothing.
    draw();
}

void SheetPainter::DrawPart(std::uint32_t part, std::uint32_t viewKind)
{
    const std::optional<std::array<float, 3>> facePlace = _painter.GetFacePlace();
    // Faces need other shaders, so their presence is part of the key under which programs are
    // cached.
    const std::uint32_t kind = facePlace ? viewKind | ProgramKind::UnderFaces | ProgramKind::OnFaces : viewKind;
    const KnownProgram& program = _programs.Get(kind, [=] { return MakeProgram(kind); });
    if (!program.program.GetName())
        return;
    if (!_round.isSent)
        Send();
    const Part& drawn = _round.parts[part];
    const SheetKept& kept = drawn.kept;
    // The order has to match TextureUnit, because the loop below uses the index as the unit. Kept
    // parts bring their own records and groups but share the round's looks and frames.
    const GLuint textures[] = {kept.records ? kept.records : _textures[Records],
                               _textures[Looks],
                               _textures[Frames],
                               kept.groups,
                               _letters.shapes,
                               _letters.styles};
    glUseProgram(program.program.GetName());
    DrawState state = CardState::Get();
    // Has to be read before the next line overwrites targets: 0 if the state blends already, 1 if
    // not.
    glUniform1f(program.leastOpacity, state.blending.targets ? 0 : 1); // else small letters alone blend
    state.blending.targets = 1;
    const DrawnIn drawnIn(state);
    glUniform1f(program.smallestReadable, _letters.smallestReadable);
    glUniform1fv(program.textHeights, ScreenSizes, kept.textHeights.data());
    if (facePlace)
        glUniform3fv(program.facePlace, 1, facePlace->data());
    for (int unit = 0; unit < BufferCount; ++unit) {
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_BUFFER, textures[unit]);
    }
    glActiveTexture(GL_TEXTURE0 + Picture);
    glBindTexture(GL_TEXTURE_2D, drawn.picture);
    glBindVertexArray(_arrays);
    if (kept.records) {
        glUniform4f(program.page, static_cast<float>(kept.frame), static_cast<float>(kept.firstLook), kept.smallest,
                    kept.millimetre);
        for (const SheetKept::Range& range : kept.ranges)
            DrawRange(range);
    } else {
        // A page's frame number is unsigned, so -1 can't be mistaken for one.
        glUniform4f(program.page, -1, 0, 0, 0);
        // Without both testing and writing of depth, the order of drawing alone decides and one
        // pass will do. Kept records can't take the other way, since DrawInDepth reads groups and
        // kinds from the round's memory.
        if (state.depth.isTested && state.depth.isWritten)
            DrawInDepth(drawn.own);
        else
            DrawRange(drawn.own);
    }
}

} // namespace QRTInternal
