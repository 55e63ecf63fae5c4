/*
 * Holds a picture in buffers on the card and passes it between them. Drawing goes into _drawn;
 * _saved is the copy for Save and Restore, and _plain, with one sample a pixel, is shared by
 * copying, reading and showing, so that one use may overwrite another's. BeginPlanes lets surfaces
 * tell their planes and makes a copy of depths due, BeginLines takes that copy once, and EndStream
 * puts it aside if KeepFaces asked. Copy ends with Bind, so that drawing goes on in _drawn; Take
 * leaves the other picture bound, and BindPlain the plain one.
 */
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

} // namespace

bool Picture::Resize(int width, int height, int samples, bool hasGlare)
{
    // All goes before the size is checked, so it is lost even where the size stays. Without width
    // or height nothing is made again, which is how the destructor and a failed attempt free
    // everything.
    for (PictureBuffers* const buffers : {&_drawn, &_saved, &_plain})
        buffers->Delete();
    DeleteMarks();
    _planes.Delete();
    _faces.Delete();
    _rods.Delete();
    _mean.Delete();
    _areLinesDue = _areSavedDue = false;
    _form = {};
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    if (std::min(width, height) <= 0 || std::max(width, height) > largest)
        return false;
    _form = {width, height, samples, hasGlare};
    if (_drawn.Make(_form) && (!samples || _plain.Make(_form.GetPlain()))) {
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

void Picture::Copy(const PictureBuffers& from, GLuint to, GLbitfield what) const
{
    DrawState state = CardState::Get();
    // A copy between frames obeys the scissor, which would cut it to the part that is drawn into.
    state.isKeptToPart = false;
    const DrawnIn drawnIn(state);
    CopyPixels(from.frame, to, _form, what);
    Bind();
}

void Picture::Save()
{
    if (_form.width && (_saved.frame || _saved.Make(_form)))
        Copy(_drawn, _saved.frame, Everything);
    _areSavedDue = _areLinesDue;
    _faces.Save();
    _mean.Save();
}

void Picture::Restore()
{
    if (!_saved.frame)
        return;
    Copy(_saved, _drawn.frame, Everything);
    _areLinesDue = _areSavedDue;
    // Planes have no saved copy. They still belong to the saved picture only if BeginPlanes hasn't
    // run since Save, as that clears _areSavedDue.
    _planes.SetNormalsKnown(_areSavedDue);
    _faces.Restore();
    _rods.Forget();
    _mean.Restore();
}

bool Picture::Take(const Picture& other)
{
    const PictureForm& form = other._form;
    const bool hasRoom = _form == form || Resize(form.width, form.height, form.samples, form.hasGlare);
    if (hasRoom)
        Copy(other._drawn, _drawn.frame, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    // If the other one doesn't know its planes, old ones here mustn't pass for them.
    _planes.SetKnown(hasRoom && other._planes.AreNormalsKnown() && CopyPlanes(other));
    other.Bind();
    return hasRoom;
}

// With one sample the picture itself is answered. With several each call writes _plain again, so
// what CopyDepths put there doesn't outlast it.
const PictureBuffers& Picture::GetPlain() const
{
    if (!_form.samples)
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

bool Picture::HasRoomForCopy()
{
    if (_plain.frame || _plain.Make(_form.GetPlain()))
        return true;
    _plain.Delete();
    Bind();
    return false;
}

/// Of a picture with one sample.
void Picture::CopyPlanesAside()
{
    constexpr GLenum Planes = GL_COLOR_ATTACHMENT2, There[] = {GL_NONE, GL_NONE, Planes}, Usual = GL_COLOR_ATTACHMENT0;
    BindFrame(GL_FRAMEBUFFER, _plain.frame);
    _planes.AttachPlain(_form);
    // A copy of colours goes to each draw buffer that is on, so just the one for planes is. Draw
    // and read buffers belong to a frame, so each is set and put back while its own frame is
    // bound.
    glDrawBuffers(3, There);
    Bind();
    glReadBuffer(Planes);
    Copy(_drawn, _plain.frame, GL_COLOR_BUFFER_BIT);
    glReadBuffer(Usual);
    BindFrame(GL_FRAMEBUFFER, _plain.frame);
    glDrawBuffers(1, &Usual);
    Bind();
}

// With several samples a quad draws the first one of depths and planes together, so that both
// belong to the same surface. With one sample depths are copied, and planes follow just if the
// caller says that more are written.
GLuint Picture::CopyDepths(ScreenQuad& quad, bool arePlanesWritten)
{
    if (!HasRoomForCopy())
        return 0;
    if (_form.samples) {
        BindFrame(GL_FRAMEBUFFER, _plain.frame);
        _planes.AttachPlain(_form);
        DrawInto(false, true);
        quad.CopyFirstSamples(_drawn.depths, _planes.Get(), _form.width, _form.height);
        DrawInto(false, false);
        Bind();
    } else {
        Copy(_drawn, _plain.frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        const bool areCopied = arePlanesWritten && _planes.Get() && !_planes.AreSampled();
        _planes.UsePlain(areCopied);
        if (areCopied)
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
    if (!HasRoomForCopy())
        return 0;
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

// Makes a frame that shares the colour texture of _drawn but has depths and stencil of its own:
// drawing into it changes the picture's colours and leaves its depths alone.
bool Picture::HasRoomForMarks()
{
    if (_marked.frame)
        return true;
    const GLenum layout = _form.GetLayout();
    glGenFramebuffers(1, &_marked.frame);
    BindFrame(GL_FRAMEBUFFER, _marked.frame);
    _marked.colours = _drawn.colours;
    _marked.depths = MakeDepths(_form);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, layout, _marked.colours, 0);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, layout, _marked.depths, 0);
    const bool isMade = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
    if (!isMade)
        DeleteMarks();
    Bind();
    return isMade;
}

// Needs _plain as BeginFading left it, with the colours from before the lines, and for rods the
// depths too. Whatever copies into _plain in between spoils this.
void Picture::Fade(CrowdedLines& lines, bool areRods, const View& view)
{
    const GLuint kept = areRods ? _rods.GetFrame(_form) : 0;
    Copy(_drawn, _marked.frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    const CrowdedLines::Lines drawn = {.colours = _drawn.colours,
                                       .depths = _drawn.depths,
                                       .marks = _marked.depths,
                                       .frame = _marked.frame,
                                       .width = _form.width,
                                       .height = _form.height,
                                       .samples = _form.samples,
                                       .pixel = GetPixelOfScreen(view.symbolSize),
                                       .hair = LineDepths::GetPixels(view)};
    if (areRods)
        lines.EndRods(drawn, _plain.colours, {_plain.depths, _drawn.frame, kept});
    else
        lines.FadeEdges(drawn, _plain.colours);
    Bind();
}

bool Picture::CopyPlanes(const Picture& other)
{
    if (!_planes.HasRoom(_form))
        return false;
    HoldFence();
    // A copy reads one colour buffer, so normals and planes take a round each. Copy binds this
    // picture at its end, so the other must be bound again to choose what is read.
    for (const GLenum told : {GL_COLOR_ATTACHMENT1, GL_COLOR_ATTACHMENT2}) {
        if (told == GL_COLOR_ATTACHMENT1 && !_planes.HasNormals())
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
    BeginLines(quad);
    if (!_planes.HasRoom(_form))
        return false;
    DrawState state = CardState::GetPlain();
    const DrawnIn drawnIn(state);
    const GLuint depths = isOfOthers ? GetDepths() : 0;
    RecordPlanes();
    _planes.ClearNormals();
    state.isKeptToPart = true; // other views keep theirs
    CardState::Set(state);
    _planes.Clear();
    if (isOfOthers)
        quad.KeepFromShadows(depths, _form.width, _form.height);
    RecordColours();
    _planes.SetKnown(true);
    _areLinesDue = true;
    _areSavedDue = false; // theirs are gone
    _rods.ForgetKept();
    return true;
}

GLuint Picture::BeginLines(ScreenQuad& quad)
{
    return std::exchange(_areLinesDue, false) ? CopyDepths(quad) : 0;
}

void Picture::EndStream()
{
    // When PutAside swaps, the texture that CopyDepths answered belongs to the kept faces from
    // then on.
    if (_faces.PutAside(_plain, _form))
        Bind();
}

void Picture::ForgetDepths()
{
    _areLinesDue = false;
    _planes.SetKnown(false);
    _faces.Forget();
    _rods.Forget();
}

void Picture::Show(bool saved) const
{
    // Saved samples are first merged into _plain, which loses what it held; a saved copy with one
    // sample goes to the window directly.
    if (saved && _form.samples)
        Copy(_saved, _plain.frame, GL_COLOR_BUFFER_BIT);
    Copy(!saved ? GetPlain() : _form.samples ? _plain : _saved, 0, GL_COLOR_BUFFER_BIT);
}

void Picture::ReadColours(int x, int y, int width, int height, std::uint8_t* pixels, GLenum order, int rowLength) const
{
    BindFrame(GL_READ_FRAMEBUFFER, GetPlain().frame);
    // Rows are packed without padding. The row length goes back to 0 afterwards, since ReadDepths
    // relies on that without setting it.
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
    std::vector<std::uint32_t> packed(std::size_t(_form.width) * _form.height);
    // Depth takes the upper 24 bits, stencil the lower 8: 0.5 becomes 0x800000, shifted
    // 0x80000000. Depths must lie within 0 and 1. In float, 1 would round up to 0x1000000 and the
    // shift would make it 0, hence the double.
    for (std::size_t i = 0; i < packed.size(); ++i) {
        constexpr double Farthest = 0xffffff;
        packed[i] = static_cast<std::uint32_t>(depths[i] * Farthest + 0.5) << 8;
    }
    PictureBuffers given;
    given.depths = MakeDepths(_form.GetPlain(), packed.data());
    glGenFramebuffers(1, &given.frame);
    BindFrame(GL_READ_FRAMEBUFFER, given.frame);
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D, given.depths, 0);
    Copy(given, _drawn.frame, GL_DEPTH_BUFFER_BIT);
    given.Delete();
}

GLuint Picture::FindDepths(ScreenQuad& quad, const std::function<void()>& draw)
{
    PictureBuffers* const glass = CopyDepths(quad) ? _faces.FindGlass(_form) : nullptr;
    if (!glass) {
        Bind();
        return 0;
    }
    Copy(_plain, glass->frame, GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    // A second call undoes the first. In between _drawn is the glass, with one sample, so that
    // Bind and copies reach it. Of 4 samples the first call puts 0 into _form and keeps the 4, and
    // _areLinesDue is false meanwhile; the second turns both back. With one sample the flag isn't
    // exchanged.
    auto exchange = [this, glass, samples = 0, areLinesDue = false]() mutable {
        std::swap(_drawn, *glass);
        if (_form.samples != samples) // planes have the samples of the picture, and don't suit the other one
            std::swap(_areLinesDue, areLinesDue);
        std::swap(_form.samples, samples);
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
    _faces.SetGlassFound();
    return glass->depths;
}

void Picture::AddToMean(int number, int count, ScreenQuad& quad)
{
    // Add binds the frame of the sum; without Bind after it the finished mean would be drawn into
    // that sum instead of the picture.
    _mean.Add(GetColours(), number, count, _form, quad);
    Bind();
    if (_mean.IsShown())
        _mean.Draw(count, _form, quad);
}

} // namespace QRTInternal
