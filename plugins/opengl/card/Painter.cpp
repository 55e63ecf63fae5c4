#include "opengl/card/Painter.h"

#include "opengl/card/CardContext.h"
#include "opengl/card/ShaderTexts.h"
#include "opengl/card/Symbols.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace QRTInternal {

namespace {

enum Attribute : GLuint { Place, Normal, Coordinates, Tint, InstanceNumbers, InstanceColour, PieceCorners };
enum TextureUnit : GLint { PictureUnit, LeafUnit, FrameUnit, ColourUnit, CornerUnit };

const void* At(std::size_t offset)
{
    return reinterpret_cast<const void*>(offset);
}

} // namespace

Painter::Painter()
    : _offsetWithin(
          CardContext::Find<PFNGLPOLYGONOFFSETCLAMPPROC>("GL_ARB_polygon_offset_clamp", "glPolygonOffsetClamp")),
      _drawElementsFrom(CardContext::Find<PFNGLDRAWELEMENTSINSTANCEDBASEINSTANCEPROC>(
          "GL_ARB_base_instance", "glDrawElementsInstancedBaseInstance")),
      _drawArraysFrom(CardContext::Find<PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC>("GL_ARB_base_instance",
                                                                                  "glDrawArraysInstancedBaseInstance"))
{
    glGenVertexArrays(1, &_arrays);
    glGenBuffers(1, &_viewBuffer);
    glGenTextures(3, _tables);
    GLint texels = 0;
    glGetIntegerv(GL_MAX_TEXTURE_BUFFER_SIZE, &texels);
    _maxLeaves = std::max(texels / 3, 1024);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glDisable(GL_DITHER); // colours arrive as they are
}

Painter::~Painter()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteBuffers(1, &_viewBuffer);
    glDeleteTextures(3, _tables);
    glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
}

void Painter::SetView(const View& view)
{
    if (std::memcmp(&view, &_view, sizeof view) == 0)
        return;
    Flush();
    _view = view;
    _viewChanged = true;
}

void Painter::KeepOrder(bool keep)
{
    if (keep == _keepsOrder)
        return;
    Flush();
    _keepsOrder = keep;
}

void Painter::SetPolygonOffset(float factor, float units)
{
    if (factor == _offsetFactor && units == _offsetUnits)
        return;
    Flush();
    _offsetFactor = factor;
    _offsetUnits = units;
}

void Painter::SetFilling(GLenum filling)
{
    if (filling == _filling)
        return;
    Flush();
    _filling = filling;
}

void Painter::MakeRoom()
{
    constexpr std::size_t MaxStaged = 64 << 20;
    if (_leaves.size() + 1 >= _maxLeaves || _frames.size() + 1 >= _maxLeaves ||
        _corners.size() + 2 * MostCorners >= 3 * _maxLeaves || _staged.size() > MaxStaged)
        Flush();
}

std::uint32_t Painter::AddFrame(const Affine& toEye)
{
    _frames.push_back(toEye);
    return static_cast<std::uint32_t>(_frames.size() - 1);
}

std::uint32_t Painter::AddLeaf(const Affine& place)
{
    _leaves.push_back(place);
    return static_cast<std::uint32_t>(_leaves.size() - 1);
}

std::uint32_t Painter::AddLook(const Look& look)
{
    const auto known = std::find(_looks.rbegin(), _looks.rend(), look);
    if (known != _looks.rend())
        return static_cast<std::uint32_t>(_looks.rend() - known - 1);
    _looks.push_back(look);
    return static_cast<std::uint32_t>(_looks.size() - 1);
}

std::uint32_t Painter::FindShape(const void* key) const
{
    return _shapesByKey.Find(reinterpret_cast<std::uintptr_t>(key));
}

std::uint32_t Painter::AddShape(const void* key, const Shape& shape)
{
    _shapes.push_back(shape);
    const auto number = static_cast<std::uint32_t>(_shapes.size() - 1);
    if (key)
        _shapesByKey[reinterpret_cast<std::uintptr_t>(key)] = number;
    return number;
}

Painter::Call& Painter::AddCall(std::uint32_t shape, std::uint32_t look)
{
    if (_callCount == _calls.size())
        _calls.emplace_back();
    Call& call = _calls[_callCount++];
    call.shape = shape;
    call.look = look;
    call.places = {};
    call.kind = Call::Instances;
    return call;
}

void Painter::StageCorner(const float* place, const float* normal)
{
    _corners.push_back({place[0], place[1], place[2], 1});
    _corners.push_back({normal[0], normal[1], normal[2], 0});
}

/// All that look alike and follow each other become one call, whatever their shapes.
void Painter::DrawPieces(std::uint32_t shape, std::uint32_t look, const Instance& instance)
{
    const std::uint32_t first = _shapes[shape].firstCorner, cornerCount = _shapes[shape].cornerCount;
    Call* call = _callCount > 0 ? &_calls[_callCount - 1] : nullptr;
    if (!call || call->kind != Call::Pieces || call->look != look) {
        Shape all; // of a piece with the most corners
        all.places = Shape::None;
        all.count = 0;
        call = &AddCall(AddShape(nullptr, all), look);
        call->kind = Call::Pieces;
    }
    std::uint32_t& longest = _shapes[call->shape].count;
    for (std::uint32_t i = 0; i < cornerCount; i += PieceInstance::MostCorners) {
        const std::uint32_t count = std::min(cornerCount - i, PieceInstance::MostCorners);
        call->pieces.push_back({instance, (first + i) | count << PieceInstance::CountShift});
        longest = std::max(longest, count);
    }
}

void Painter::Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance)
{
    if (_places) {
        Call& call = AddCall(shape, look);
        call.places = *_places;
        call.colour = instance.colour;
        call.kind = Call::Kept;
        return;
    }
    std::size_t at = _callCount;
    if (_keepsOrder) {
        const bool isPlain = !(_looks[look].kind & (ProgramKind::Textured | ProgramKind::Tinted | ProgramKind::Pixels));
        if (_shapes[shape].cornerCount > 0 && isPlain) {
            DrawPieces(shape, look, instance);
            return;
        }
        if (at > 0 && _calls[at - 1].shape == shape && _calls[at - 1].look == look &&
            _calls[at - 1].kind == Call::Instances)
            --at;
    } else {
        std::uint32_t& known = _callsByShape[std::uint64_t{shape} << 32 | look];
        if (known == NumberTable::None)
            known = static_cast<std::uint32_t>(at);
        at = known;
    }
    (at == _callCount ? AddCall(shape, look) : _calls[at]).instances.push_back(instance);
}

void Painter::Flush()
{
    if (const std::function<void()> gatherer = std::exchange(_gatherer, nullptr))
        gatherer();
    if (_callCount > 0) {
        const std::span calls(_calls.data(), _callCount);
        _order.clear();
        for (std::uint32_t i = 0; i < calls.size(); ++i)
            _order.emplace_back(_keepsOrder ? 0 : _shapes[calls[i].shape].order, i);
        if (!_keepsOrder)
            std::ranges::sort(_order);
        UploadView();
        SendInstances(calls);
        _stagedBuffer = _buffers.Fill(_staged.data(), _staged.size());
        glBindVertexArray(_arrays);
        _applied = {};
        if (_keepsOrder) {
            DrawCalls(ProgramKind::Backs);
            DrawCalls(ProgramKind::Fronts);
        } else {
            DrawCalls(0);
        }
        glBindVertexArray(0);
        glActiveTexture(GL_TEXTURE0 + PictureUnit);
        glBindSampler(PictureUnit, 0);
        _callCount = 0;
        if (_buffers.AreMany())
            _buffers.Done();
    }
    if (!_oldTextures.empty()) {
        glDeleteTextures(static_cast<GLsizei>(_oldTextures.size()), _oldTextures.data());
        _oldTextures.clear();
    }
    EndRound();
}

void Painter::Forget()
{
    for (Call& call : std::span(_calls.data(), _callCount)) {
        call.instances.clear();
        call.pieces.clear();
    }
    _callCount = 0;
    _gatherer = nullptr;
    _isInterrupted = nullptr;
    _places = nullptr;
    EndRound();
}

void Painter::EndRound()
{
    _leaves.clear();
    _frames.clear();
    _looks.clear();
    _shapes.clear();
    _staged.clear();
    _corners.clear();
    _shapesByKey.Clear();
    _callsByShape.Clear();
    ++_round;
}

void Painter::SendMatrices(GLuint texture, std::span<const Affine> matrices)
{
    SendTable(texture, matrices.data(), matrices.size_bytes());
}

void Painter::SendTable(GLuint texture, const void* rows, std::size_t size)
{
    const GLuint buffer = _buffers.Fill(rows, size);
    glBindTexture(GL_TEXTURE_BUFFER, texture);
    glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, buffer);
}

/// With the matrices that they stand under.
void Painter::SendInstances(std::span<Call> calls)
{
    _instances.clear();
    _pieces.clear();
    const auto gather = [](Places& places, auto& own, auto& all) {
        places.first = static_cast<std::uint32_t>(all.size());
        places.count = static_cast<std::uint32_t>(own.size());
        all.insert(all.end(), own.begin(), own.end());
        own.clear();
    };
    for (Call& call : calls) {
        if (call.kind == Call::Pieces)
            gather(call.places, call.pieces, _pieces);
        else if (call.kind == Call::Instances)
            gather(call.places, call.instances, _instances);
    }
    if (_instances.empty() && _pieces.empty())
        return;
    const GLuint instances = _buffers.Fill(_instances.data(), _instances.size() * sizeof(Instance));
    const GLuint pieces = _pieces.empty() ? 0 : _buffers.Fill(_pieces.data(), _pieces.size() * sizeof(PieceInstance));
    SendMatrices(_tables[0], _leaves);
    SendMatrices(_tables[1], _frames);
    if (!_pieces.empty())
        SendTable(_tables[2], _corners.data(), _corners.size() * sizeof(_corners[0]));
    for (Call& call : calls)
        if (call.kind != Call::Kept) {
            call.places.instances = call.kind == Call::Pieces ? pieces : instances;
            call.places.leaves = _tables[0];
            call.places.frames = _tables[1];
        }
}

void Painter::Rest()
{
    Flush();
    _buffers.Done();
}

void Painter::UploadView()
{
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, _viewBuffer);
    if (_viewChanged)
        glBufferData(GL_UNIFORM_BUFFER, sizeof _view, &_view, GL_STREAM_DRAW);
    _viewChanged = false;
}

const Painter::KnownProgram& Painter::GetProgram(std::uint32_t kind)
{
    const auto [found, isNew] = _programs.try_emplace(kind);
    KnownProgram& known = found->second;
    if (!isNew)
        return known;
    _applied.program = nullptr; // the new one comes into use here
    known.program = Program(GetVertexShader(kind), GetGeometryShader(kind), GetFragmentShader(kind));
    const Program& program = known.program;
    known.ambient = program.GetPlace("ambient");
    known.diffuse = program.GetPlace("diffuse");
    known.specular = program.GetPlace("specular");
    known.opacity = program.GetPlace("opacity");
    known.pictureRule = program.GetPlace("pictureRule");
    known.pictureFrame = program.GetPlace("pictureFrame");
    known.reflects = program.GetPlace("reflects");
    known.pen = program.GetPlace("pen");
    known.symbol = program.GetPlace("symbol");
    known.leafColour = program.GetPlace("leafColour");
    const GLuint name = program.GetName();
    glUseProgram(name);
    glUniformBlockBinding(name, glGetUniformBlockIndex(name, "View"), 0);
    glUniform1i(program.GetPlace("picture"), PictureUnit);
    glUniform1i(program.GetPlace("leaves"), LeafUnit);
    glUniform1i(program.GetPlace("frames"), FrameUnit);
    glUniform1i(program.GetPlace("leafColours"), ColourUnit);
    glUniform1i(program.GetPlace("cornerTable"), CornerUnit);
    return known;
}

void Painter::Apply(const Look& look, std::uint32_t kind, const KnownProgram& program) const
{
    glUseProgram(program.program.GetName());
    glUniform1f(program.opacity, look.opacity);
    if (kind & ProgramKind::Lit) {
        glUniform4fv(program.ambient, 1, look.ambient.data());
        glUniform4fv(program.diffuse, 1, look.diffuse.data());
        glUniform4fv(program.specular, 1, look.specular.data());
    }
    if (kind & ProgramKind::Textured) {
        glActiveTexture(GL_TEXTURE0 + PictureUnit);
        glBindTexture(GL_TEXTURE_2D, look.picture);
        glBindSampler(PictureUnit, look.sampler);
        glUniform1i(program.pictureRule, static_cast<GLint>(look.rule));
    }
    if (kind & ProgramKind::MadeCoordinates) {
        glUniform1i(program.reflects, look.reflects);
        glUniformMatrix4fv(program.pictureFrame, 1, GL_FALSE, look.pictureFrame);
    }
    if (kind & ProgramKind::Pen)
        glUniform4f(program.pen, look.width, look.pattern, look.patternRatio, 0);
    if (kind & ProgramKind::Symbols) {
        const std::span symbol = GetSymbol(look.symbol);
        glUniform1iv(program.symbol, static_cast<GLsizei>(symbol.size()), symbol.data());
    }
}

void Painter::UseArray(GLuint attribute, bool on)
{
    const std::uint32_t bit = 1u << attribute;
    if (on == ((_usedArrays & bit) != 0))
        return;
    (on ? glEnableVertexAttribArray : glDisableVertexAttribArray)(attribute);
    _usedArrays ^= bit;
}

/// Tells the card where the points of a shape lie.
void Painter::Point(const Shape& shape)
{
    const auto point = [this](Attribute attribute, GLint components, std::uint32_t offset) {
        UseArray(attribute, offset != Shape::None);
        if (offset != Shape::None)
            glVertexAttribPointer(attribute, components, GL_FLOAT, GL_FALSE, 0, At(offset));
    };
    glBindBuffer(GL_ARRAY_BUFFER, shape.points ? shape.points : _stagedBuffer);
    point(Place, 3, shape.places);
    point(Normal, 3, shape.normals);
    point(Coordinates, 3, shape.coordinates);
    point(Tint, 4, shape.tints);
    if (shape.normals == Shape::None)
        glVertexAttrib3fv(Normal, shape.normal);
    if (shape.firstIndex != Shape::None)
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, shape.indices ? shape.indices : _stagedBuffer);
}

/// … and where the shape is drawn.
void Painter::Point(const Call& call)
{
    const Places& places = call.places;
    const std::uint32_t first = _drawElementsFrom && _drawArraysFrom ? 0 : places.first;
    const std::size_t size = call.kind == Call::Kept     ? sizeof(LeafPlace)
                             : call.kind == Call::Pieces ? sizeof(PieceInstance)
                                                         : sizeof(Instance);
    const auto point = [&](Attribute attribute, GLint components, std::size_t offset) {
        glVertexAttribIPointer(attribute, components, GL_UNSIGNED_INT, static_cast<GLsizei>(size),
                               At(first * size + offset));
        glVertexAttribDivisor(attribute, 1);
    };
    if (call.kind != _applied.kind || places.instances != _applied.instances || first != _applied.first) {
        _applied.kind = call.kind;
        _applied.instances = places.instances;
        _applied.first = first;
        UseArray(InstanceNumbers, true);
        UseArray(InstanceColour, call.kind != Call::Kept);
        UseArray(PieceCorners, call.kind == Call::Pieces);
        glBindBuffer(GL_ARRAY_BUFFER, places.instances);
        point(InstanceNumbers, 2, 0);
        if (call.kind != Call::Kept)
            point(InstanceColour, 1, offsetof(Instance, colour));
        if (call.kind == Call::Pieces)
            point(PieceCorners, 1, offsetof(PieceInstance, corners));
    }
    if (call.kind == Call::Kept)
        glVertexAttribI1ui(InstanceColour, call.colour);

    const auto bind = [](TextureUnit unit, GLuint texture, GLuint& bound) {
        if (texture == bound)
            return;
        glActiveTexture(GL_TEXTURE0 + unit);
        glBindTexture(GL_TEXTURE_BUFFER, texture);
        bound = texture;
    };
    if (call.kind == Call::Pieces)
        bind(CornerUnit, _tables[2], _applied.corners);
    if (places.colour != Places::OneColour)
        bind(ColourUnit, places.colours, _applied.colours);
    bind(LeafUnit, places.leaves, _applied.leaves);
    bind(FrameUnit, places.frames, _applied.frames);
}

/// Thin triangles seen from their edge would step behind all that they cover.
void Painter::StepBack(bool on)
{
    constexpr float Most = 0.01f; // of the whole depth
    if (_applied.stepsBack == on)
        return;
    _applied.stepsBack = on;
    (on ? glEnable : glDisable)(GL_POLYGON_OFFSET_FILL);
    if (!on)
        return;
    if (_offsetWithin)
        _offsetWithin(_offsetFactor, _offsetUnits, Most);
    else
        glPolygonOffset(_offsetFactor, _offsetUnits);
}

/// Where the order shows, one sees the inside of lit surfaces through their outside: `side` is drawn alone.
void Painter::DrawCalls(std::uint32_t side)
{
    for (const auto& [order, number] : _order) {
        if (_isInterrupted && _isInterrupted())
            break;
        DrawCall(_calls[number], side);
    }
}

void Painter::DrawCall(const Call& call, std::uint32_t side)
{
    const Shape& shape = _shapes[call.shape];
    const Look& look = _looks[call.look];
    std::uint32_t kind = look.kind;
    if (_view.GetPlaneCount() > 0)
        kind |= ProgramKind::Cut;
    if (_view.GetFencePointCount() > 0)
        kind |= ProgramKind::Fenced;
    const bool isSurface = shape.mode == GL_TRIANGLES;
    if (isSurface && kind & ProgramKind::Lit)
        kind |= side;
    else if (side == ProgramKind::Backs)
        return;
    if (!isSurface && shape.mode != GL_POINTS && (look.width > 1.5f || look.pattern != Look::Solid))
        kind |= ProgramKind::Pen;
    if (call.places.colour != Places::OneColour)
        kind |= ProgramKind::LeafColours;
    if (call.kind == Call::Pieces)
        kind |= ProgramKind::Pieces;
    const KnownProgram& program = GetProgram(kind);
    if (!program.program.GetName())
        return;
    if (_applied.program != &program || _applied.look != call.look)
        Apply(look, kind, program);
    _applied.program = &program;
    _applied.look = call.look;
    if (kind & ProgramKind::LeafColours)
        glUniform1i(program.leafColour, call.places.colour);
    Point(shape);
    Point(call);

    // Bands of lines are triangles too: they must not step back with the surfaces.
    StepBack(isSurface && (_offsetFactor != 0 || _offsetUnits != 0));
    const bool isFilled = !isSurface || _filling == GL_FILL;
    if (!isFilled)
        glPolygonMode(GL_FRONT_AND_BACK, _filling);

    const auto count = static_cast<GLsizei>(shape.count), instances = static_cast<GLsizei>(call.places.count);
    const bool hasIndices = shape.firstIndex != Shape::None;
    if (_drawElementsFrom && _drawArraysFrom) {
        if (hasIndices)
            _drawElementsFrom(shape.mode, count, GL_UNSIGNED_INT, At(shape.firstIndex), instances, call.places.first);
        else
            _drawArraysFrom(shape.mode, 0, count, instances, call.places.first);
    } else if (hasIndices) {
        glDrawElementsInstanced(shape.mode, count, GL_UNSIGNED_INT, At(shape.firstIndex), instances);
    } else {
        glDrawArraysInstanced(shape.mode, 0, count, instances);
    }
    if (!isFilled)
        glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}

} // namespace QRTInternal
