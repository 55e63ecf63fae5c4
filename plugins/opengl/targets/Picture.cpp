#include "opengl/targets/Picture.h"

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"
#include "opengl/meshes/Symbols.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/targets/CrowdedLines.h"
#include "opengl/targets/ScreenQuad.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace QRTInternal {

namespace {

constexpr GLbitfield Everything = GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT;

GLuint MakeTexture(GLint format, int width, int height, GLenum layout, GLenum type, const void* pixels = nullptr)
{
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, format, width, height, 0, layout, type, pixels);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    return texture;
}

/// Samples of all textures lie in the same places.
GLuint MakeSampledTexture(GLenum format, int width, int height, int samples)
{
    GLuint texture;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, texture);
    glTexImage2DMultisample(GL_TEXTURE_2D_MULTISAMPLE, samples, format, width, height, GL_TRUE);
    glBindTexture(GL_TEXTURE_2D_MULTISAMPLE, 0);
    return texture;
}

GLuint MakeDepths(int width, int height, int samples)
{
    return samples ? MakeSampledTexture(GL_DEPTH24_STENCIL8, width, height, samples)
                   : MakeTexture(GL_DEPTH24_STENCIL8, width, height, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8);
}

/// The colours, and others beside them.
void DrawInto(bool second, bool third)
{
    constexpr GLenum None = GL_NONE, Second = GL_COLOR_ATTACHMENT1, Third = GL_COLOR_ATTACHMENT2;
    const GLenum targets[] = {GL_COLOR_ATTACHMENT0, second ? Second : None, third ? Third : None};
    HoldFence();
    glDrawBuffers(third ? 3 : second ? 2 : 1, targets);
}

} // namespace

bool Picture::Buffers::Make(const Picture& like, int samples)
{
    const int width = like._width, height = like._height;
    const GLenum format = like._hasGlare ? GL_RGBA16F : GL_RGBA8;
    glGenFramebuffers(1, &frame);
    BindFrame(GL_FRAMEBUFFER, frame);
    colours = samples ? MakeSampledTexture(format, width, height, samples)
                      : MakeTexture(static_cast<GLint>(format), width, height, GL_RGBA, GL_UNSIGNED_BYTE);
    depths = MakeDepths(width, height, samples);
    const GLenum layout = samples == 0 ? GL_TEXTURE_2D : GL_TEXTURE_2D_MULTISAMPLE;
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, layout, colours, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, layout, depths, 0);
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

void Picture::Buffers::Delete()
{
    if (!frame)
        return;
    glDeleteFramebuffers(1, &frame);
    const GLuint both[] = {colours, depths};
    glDeleteTextures(2, both);
    *this = {};
}

bool Picture::Resize(int width, int height, int samples, bool hasGlare)
{
    _drawn.Delete();
    _saved.Delete();
    _plain.Delete();
    glDeleteTextures(1, &_plainPlanes);
    _plainPlanes = 0;
    _faces.Delete();
    _other.Delete();
    DeleteRods();
    DeletePlanes();
    DeleteMarks();
    _areFacesKept = _areSavedFacesKept = _areFacesDue = _areRodsKept = _areRodsOpen = false;
    _arePlanesKnown = _areLinesDue = _areNormalsKnown = _areSavedDue = _isMean = _isSavedMean = false;
    if (_mean) {
        glDeleteFramebuffers(1, &_meanFrame);
        glDeleteTextures(1, &_mean);
        _mean = 0;
    }
    _width = _height = _samples = 0;
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    if (std::min(width, height) <= 0 || std::max(width, height) > largest)
        return false;
    _width = width;
    _height = height;
    _samples = samples;
    _hasGlare = hasGlare;
    if (_drawn.Make(*this, samples) && (!samples || _plain.Make(*this, 0))) {
        Bind();
        return true;
    }
    Resize(0, 0, 0);
    return false;
}

void Picture::Bind() const
{
    BindFrame(GL_FRAMEBUFFER, _drawn.frame);
}

void Picture::Copy(const Buffers& from, GLuint to, GLbitfield what) const
{
    DrawState state = CardState::Get();
    state.isKeptToPart = false;
    const DrawnIn drawnIn(state);
    CopyPart(from, to, what);
}

void Picture::CopyPart(const Buffers& from, GLuint to, GLbitfield what) const
{
    BindFrame(GL_READ_FRAMEBUFFER, from.frame);
    BindFrame(GL_DRAW_FRAMEBUFFER, to);
    glBlitFramebuffer(0, 0, _width, _height, 0, 0, _width, _height, what, GL_NEAREST);
    Bind();
}

void Picture::Save()
{
    if (_width && (_saved.frame || _saved.Make(*this, _samples)))
        Copy(_drawn, _saved.frame, Everything);
    _areSavedDue = _areLinesDue;
    _areSavedFacesKept = _areFacesKept;
    _isSavedMean = _isMean;
}

void Picture::Restore()
{
    if (!_saved.frame)
        return;
    Copy(_saved, _drawn.frame, Everything);
    _areLinesDue = _areNormalsKnown = _areSavedDue;
    _areFacesKept = _areSavedFacesKept;
    _areRodsKept = _areRodsOpen = false;
    _isMean = _isSavedMean;
}

bool Picture::Take(const Picture& other)
{
    const bool fits = _width == other._width && _height == other._height && _samples == other._samples &&
                      _hasGlare == other._hasGlare;
    const bool hasRoom = fits || Resize(other._width, other._height, other._samples, other._hasGlare);
    if (hasRoom)
        Copy(other._drawn, _drawn.frame, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    _arePlanesKnown = _areNormalsKnown = hasRoom && other._areNormalsKnown && CopyPlanes(other);
    other.Bind();
    return hasRoom;
}

const Picture::Buffers& Picture::GetPlain() const
{
    if (!_samples)
        return _drawn;
    Copy(_drawn, _plain.frame, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    return _plain;
}

GLuint Picture::GetColours() const
{
    return GetPlain().colours;
}

GLuint Picture::GetDepths() const
{
    return GetPlain().depths;
}

/// Of a picture with one sample.
void Picture::CopyPlanesAside()
{
    constexpr GLenum Planes = GL_COLOR_ATTACHMENT2, There[] = {GL_NONE, GL_NONE, Planes}, Usual = GL_COLOR_ATTACHMENT0;
    if (!_plainPlanes)
        _plainPlanes = MakeTexture(GL_R32UI, _width, _height, GL_RED_INTEGER, GL_UNSIGNED_INT);
    BindFrame(GL_FRAMEBUFFER, _plain.frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, Planes, GL_TEXTURE_2D, _plainPlanes, 0);
    glDrawBuffers(3, There);
    Bind();
    glReadBuffer(Planes);
    Copy(_drawn, _plain.frame, GL_COLOR_BUFFER_BIT);
    glReadBuffer(Usual);
    BindFrame(GL_FRAMEBUFFER, _plain.frame);
    glDrawBuffers(1, &Usual);
    Bind();
}

GLuint Picture::CopyDepths(ScreenQuad& quad, bool arePlanesWritten)
{
    if (!_plain.frame && !_plain.Make(*this, 0)) {
        _plain.Delete();
        Bind();
        return 0;
    }
    if (_samples) {
        BindFrame(GL_FRAMEBUFFER, _plain.frame);
        if (!_plainPlanes)
            _plainPlanes = MakeTexture(GL_R32UI, _width, _height, GL_RED_INTEGER, GL_UNSIGNED_INT);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT2, GL_TEXTURE_2D, _plainPlanes, 0);
        DrawInto(false, true);
        quad.CopyFirstSamples(_drawn.depths, GetPlanes(), _width, _height);
        DrawInto(false, false);
        Bind();
    } else {
        Copy(_drawn, _plain.frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        _arePlanesCopied = arePlanesWritten && GetPlanes() && !_arePlanesSampled;
        if (_arePlanesCopied)
            CopyPlanesAside();
    }
    return _plain.depths;
}

GLuint Picture::BindPlain() const
{
    BindFrame(GL_FRAMEBUFFER, _plain.frame);
    return _plain.colours;
}

GLuint Picture::CopyColours()
{
    if (!_plain.frame && !_plain.Make(*this, 0)) {
        _plain.Delete();
        Bind();
        return 0;
    }
    Copy(_drawn, _plain.frame, GL_COLOR_BUFFER_BIT);
    return _plain.colours;
}

bool Picture::BeginFading()
{
    return CopyColours() && HasRoomForMarks();
}

void Picture::DeleteMarks()
{
    _marked.colours = 0; // they belong to what is drawn
    _marked.Delete();
}

bool Picture::HasRoomForMarks()
{
    if (_marked.frame)
        return true;
    const GLenum layout = _samples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    glGenFramebuffers(1, &_marked.frame);
    BindFrame(GL_FRAMEBUFFER, _marked.frame);
    _marked.colours = _drawn.colours;
    _marked.depths = MakeDepths(_width, _height, _samples);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, layout, _marked.colours, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, layout, _marked.depths, 0);
    const bool isMade = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    if (!isMade)
        DeleteMarks();
    Bind();
    return isMade;
}

void Picture::Fade(CrowdedLines& lines, bool areRods, const View& view)
{
    const GLuint kept = areRods && _isGlassExpected && HasRoomForRods() ? _rods.frame : 0;
    Copy(_drawn, _marked.frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    const CrowdedLines::Lines drawn = {.colours = _drawn.colours,
                                       .depths = _drawn.depths,
                                       .marks = _marked.depths,
                                       .frame = _marked.frame,
                                       .width = _width,
                                       .height = _height,
                                       .samples = _samples,
                                       .pixel = GetPixelOfScreen(view.symbolSize),
                                       .hair = LineDepths::GetPixels(view)};
    if (areRods)
        lines.EndRods(drawn, _plain.colours, {_plain.depths, _drawn.frame, kept});
    else
        lines.FadeEdges(drawn, _plain.colours);
    Bind();
}

void Picture::DeleteRods()
{
    _rods.Delete();
    glDeleteTextures(1, &_behindRods);
    _behindRods = 0;
}

/// And none of those from before.
bool Picture::HasRoomForRods()
{
    if (!_rods.frame) {
        const bool isMade = _rods.Make(*this, 0);
        _behindRods = MakeTexture(GL_RG32F, _width, _height, GL_RG, GL_FLOAT);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT1, GL_TEXTURE_2D, _behindRods, 0);
        DrawInto(true, false);
        if (!isMade || glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
            DeleteRods();
            return false;
        }
    }
    if (std::exchange(_areRodsKept, true))
        return true;
    constexpr GLfloat None[4] = {}, Farthest = 1;
    const DrawnIn drawnIn(CardState::GetPlain());
    BindFrame(GL_FRAMEBUFFER, _rods.frame);
    glClearBufferfv(GL_COLOR, 0, None);
    glClearBufferfv(GL_COLOR, 1, None);
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
    _partOfRods = CardState::Get().part;
    return true;
}

Picture::Rods Picture::OpenRods(ScreenQuad& quad)
{
    if (!_areRodsKept || _partOfRods != CardState::Get().part)
        return {};
    if (!std::exchange(_areRodsOpen, true))
        quad.OpenRods(_rods.depths, _behindRods, _width, _height, _samples, true);
    return {_rods.colours, _rods.depths};
}

void Picture::CloseRods(ScreenQuad& quad)
{
    if (std::exchange(_areRodsOpen, false))
        quad.OpenRods(_rods.depths, _behindRods, _width, _height, _samples, false);
}

void Picture::PutFacesAside()
{
    _areSavedFacesKept = false; // theirs are gone
    if (std::exchange(_isGlassFound, false))
        _glassPart = CardState::Get().part;
    else if (_glassPart == CardState::Get().part)
        _glassPart = {};
    if (!_plain.frame || (!_faces.frame && !_faces.Make(*this, 0))) {
        Bind();
        return;
    }
    if (std::exchange(_areFacesKept, true)) // by another view of the picture
        CopyPart(_plain, _faces.frame, GL_DEPTH_BUFFER_BIT);
    else
        std::swap(_plain, _faces);
    Bind();
}

GLuint Picture::GetFacesAndGlass() const
{
    return _areFacesKept && _glassPart == CardState::Get().part ? _other.depths : 0;
}

void Picture::DeletePlanes()
{
    _arePlanesSampled = false;
    glDeleteTextures(1, &_normals);
    glDeleteTextures(1, &_planes);
    _normals = _planes = 0;
}

bool Picture::MakePlanes()
{
    const GLenum layout = _samples ? GL_TEXTURE_2D_MULTISAMPLE : GL_TEXTURE_2D;
    if (_hasGlare) {
        _normals = _samples ? MakeSampledTexture(GL_RGBA32F, _width, _height, _samples)
                            : MakeTexture(GL_RGBA32F, _width, _height, GL_RED, GL_FLOAT);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT1, layout, _normals, 0);
    }
    _planes = _samples ? MakeSampledTexture(GL_R32UI, _width, _height, _samples)
                       : MakeTexture(GL_R32UI, _width, _height, GL_RED_INTEGER, GL_UNSIGNED_INT);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT2, layout, _planes, 0);
    _arePlanesSampled = _samples > 0;
    return glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

bool Picture::HasRoomForPlanes()
{
    if (_planes || MakePlanes())
        return true;
    for (const GLenum told : {GL_COLOR_ATTACHMENT1, GL_COLOR_ATTACHMENT2})
        glFramebufferTexture2D(GL_FRAMEBUFFER, told, GL_TEXTURE_2D, 0, 0);
    DeletePlanes();
    return false;
}

bool Picture::CopyPlanes(const Picture& other)
{
    if (!HasRoomForPlanes())
        return false;
    HoldFence();
    for (const GLenum told : {GL_COLOR_ATTACHMENT1, GL_COLOR_ATTACHMENT2}) {
        if (told == GL_COLOR_ATTACHMENT1 && !_normals)
            continue;
        Bind();
        const GLenum one[] = {GL_NONE, told == GL_COLOR_ATTACHMENT1 ? told : GL_NONE,
                              told == GL_COLOR_ATTACHMENT2 ? told : GL_NONE};
        glDrawBuffers(3, one);
        other.Bind();
        glReadBuffer(told);
        Copy(other._drawn, _drawn.frame, GL_COLOR_BUFFER_BIT);
    }
    RecordColours();
    other.Bind();
    glReadBuffer(GL_COLOR_ATTACHMENT0);
    return true;
}

bool Picture::BeginPlanes(ScreenQuad& quad, bool isOfOthers)
{
    constexpr GLfloat None[4] = {};
    constexpr GLuint NoRise[4] = {};
    BeginLines(quad);
    if (!HasRoomForPlanes())
        return false;
    DrawState state = CardState::GetPlain();
    const DrawnIn drawnIn(state);
    const GLuint depths = isOfOthers ? GetDepths() : 0;
    RecordPlanes();
    if (_normals)
        glClearBufferfv(GL_COLOR, 1, None);
    state.isKeptToPart = true; // other views keep theirs
    CardState::Set(state);
    glClearBufferuiv(GL_COLOR, 2, NoRise);
    if (isOfOthers)
        quad.KeepFromShadows(depths, _width, _height);
    RecordColours();
    _areLinesDue = _areNormalsKnown = _arePlanesKnown = true;
    _areSavedDue = _areRodsKept = false; // theirs are gone
    return true;
}

void Picture::RecordPlanes() const
{
    DrawInto(_normals != 0, true);
}

void Picture::RecordColours()
{
    DrawInto(false, false);
}

GLuint Picture::BeginLines(ScreenQuad& quad)
{
    return std::exchange(_areLinesDue, false) ? CopyDepths(quad) : 0;
}

void Picture::EndStream()
{
    if (std::exchange(_areFacesDue, false))
        PutFacesAside();
}

void Picture::Show(bool saved) const
{
    if (saved && _samples)
        Copy(_saved, _plain.frame, GL_COLOR_BUFFER_BIT);
    Copy(!saved ? GetPlain() : _samples ? _plain : _saved, 0, GL_COLOR_BUFFER_BIT);
}

void Picture::ReadColours(int x, int y, int width, int height, std::uint8_t* pixels, GLenum order, int rowLength) const
{
    BindFrame(GL_READ_FRAMEBUFFER, GetPlain().frame);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ROW_LENGTH, rowLength);
    glReadPixels(x, y, width, height, order, GL_UNSIGNED_BYTE, pixels);
    glPixelStorei(GL_PACK_ROW_LENGTH, 0);
    Bind();
}

void Picture::ReadDepths(int x, int y, int width, int height, float* depths) const
{
    BindFrame(GL_READ_FRAMEBUFFER, GetPlain().frame);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(x, y, width, height, GL_DEPTH_COMPONENT, GL_FLOAT, depths);
    Bind();
}

void Picture::WriteDepths(const float* depths)
{
    std::vector<std::uint32_t> packed(std::size_t(_width) * _height);
    for (std::size_t i = 0; i < packed.size(); ++i) {
        constexpr double Farthest = 0xffffff;
        packed[i] = static_cast<std::uint32_t>(depths[i] * Farthest + 0.5) << 8;
    }
    Buffers given;
    given.depths =
        MakeTexture(GL_DEPTH24_STENCIL8, _width, _height, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, packed.data());
    glGenFramebuffers(1, &given.frame);
    BindFrame(GL_READ_FRAMEBUFFER, given.frame);
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, given.depths, 0);
    Copy(given, _drawn.frame, GL_DEPTH_BUFFER_BIT);
    given.Delete();
}

GLuint Picture::FindDepths(ScreenQuad& quad, const std::function<void()>& draw)
{
    if (!CopyDepths(quad) || (!_other.frame && !_other.Make(*this, 0))) {
        _other.Delete();
        Bind();
        return 0;
    }
    Copy(_plain, _other.frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    auto exchange = [this, samples = 0, areLinesDue = false]() mutable {
        std::swap(_drawn, _other);
        if (_samples != samples) // planes have the samples of the picture, and don't suit the other one
            std::swap(_areLinesDue, areLinesDue);
        std::swap(_samples, samples);
        Bind();
    };
    exchange();
    try {
        draw();
    } catch (...) { // there is no memory: the picture comes back all the same
        exchange();
        throw;
    }
    exchange();
    _isGlassFound = true;
    return _other.depths;
}

void Picture::AddToMean(int number, int count, ScreenQuad& quad)
{
    const GLuint colours = GetColours();
    if (!_mean) {
        _mean = MakeTexture(GL_RGBA32F, _width, _height, GL_RGBA, GL_FLOAT);
        glGenFramebuffers(1, &_meanFrame);
        BindFrame(GL_FRAMEBUFFER, _meanFrame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _mean, 0);
    }
    BindFrame(GL_FRAMEBUFFER, _meanFrame);
    quad.Draw(colours, number == 0 ? ScreenQuad::Replace : ScreenQuad::Add, {0, 0, _width, _height});
    Bind();
    _isMean = number + 1 == count;
    if (_isMean)
        quad.Draw(_mean, ScreenQuad::Replace, {0, 0, _width, _height}, 1.f / static_cast<float>(count));
}

} // namespace QRTInternal
