/*
 * Keeps the frames and textures in which caps are worked out, makes each at its first use and
 * clears no more of it than was used. Open makes a layer if need be, clears it if it was forgotten
 * and widens its used part; Forget merely marks it as closed, so that clearing waits for the next
 * Open. A Drawing binds the frame with the state and input texture of its target, and gives the
 * former frame back at its end. The sample and cap that were set last choose which colours are
 * meant, and the sample also which lines.
 */
#include "opengl/sections/CapLayers.h"

#include "opengl/gl/Fences.h"
#include "opengl/shaders/ShaderTexts.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace QRTInternal {

void CapLayers::Resize(int width, int height)
{
    if (width == _width && height == _height)
        return;
    // Textures cannot keep their old size. Delete empties the layers, so that the next Open makes
    // them anew.
    Delete();
    _width = width;
    _height = height;
}

int CapLayers::GetMostCaps(float samples)
{
    // Colours and depths take four bytes each, so 2^27 samples fill a gigabyte. For 1920 by 1080
    // pixels of 16 samples the quotient is 4.04, which allows 4 caps.
    constexpr float Room = 1 << 27; // for a gigabyte
    return static_cast<int>(std::clamp(Room / samples, 1.f, static_cast<float>(MostCaps)));
}

void CapLayers::Delete()
{
    for (auto& samples : _layers)
        for (Layer& layer : samples) {
            if (!layer.frame)
                continue;
            glDeleteFramebuffers(1, &layer.frame);
            glDeleteTextures(1, &layer.colours);
            glDeleteTextures(1, &layer.depths);
            layer = {};
        }
}

void CapLayers::CopyColours(int cap)
{
    // The cap has to differ from the one that is set, or Forget would close the very layer that is
    // to be copied. If the other is closed, this one stays closed too.
    const Layer& copied = _layers[GetRow(Colours, cap)][_sample];
    Forget(Colours);
    if (!copied.isOpen)
        return;
    const PixelRectangle& part = copied.used;
    Open(Colours, part);
    const Drawing drawing(*this, Colours, part);
    // Has to follow the Drawing, which binds its own frame for reading as well.
    BindFrame(GL_READ_FRAMEBUFFER, copied.frame);
    const GLint right = part.x + part.width, top = part.y + part.height;
    glBlitFramebuffer(part.x, part.y, right, top, part.x, part.y, right, top, GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT,
                      GL_NEAREST);
}

void CapLayers::ForgetColours()
{
    constexpr GLfloat Nothing[4] = {};
    if (!IsOpen(Colours))
        return;
    const Drawing drawing(*this, Colours, GetUsed(Colours));
    glClearBufferfv(GL_COLOR, 0, Nothing);
}

void CapLayers::ForgetLines()
{
    for (Layer& layer : _layers[Lines])
        layer.isOpen = false;
}

int CapLayers::CountLines() const
{
    // Counts up to the first closed sample, so a later one behind a gap is left out. If all are
    // open, the end is found and gives their full number.
    return static_cast<int>(std::ranges::find(_layers[Lines], false, &Layer::isOpen) - std::begin(_layers[Lines]));
}

void CapLayers::Open(Target target, const PixelRectangle& part)
{
    if (!Get(target).frame)
        Make(target);
    Layer& layer = Get(target);
    // A new layer comes from Make closed and with the whole picture as its used part, so it is
    // cleared entirely once. One that is open keeps what was drawn and is only widened.
    if (!std::exchange(layer.isOpen, true))
        Clear(target);
    layer.used = layer.used | part;
}

void CapLayers::Clear(Target target)
{
    constexpr GLfloat Nothing[4] = {}, Far = 1;
    const Drawing drawing(*this, target, std::exchange(Get(target).used, {}));
    // Clearing heeds the depth mask, which the state for Crowds switches off.
    CardState::Modify([](DrawState& state) { state.depth.isWritten = true; });
    if (target != Edges)
        glClearBufferfv(GL_COLOR, 0, Nothing);
    // Counts has no depths of its own: those attached to its frame belong to Crowds, whose marks
    // have to survive.
    if (target == Counts)
        glClearBufferfv(GL_COLOR, 1, Nothing);
    else
        glClearBufferfv(GL_DEPTH, 0, &Far);
}

void CapLayers::Make(Target target)
{
    Layer& layer = Get(target);
    layer.used = GetWhole();
    glGenFramebuffers(1, &layer.frame);
    glGenTextures(1, &layer.colours);
    glGenTextures(1, &layer.depths);
    const auto add = [&](GLuint texture, GLint storage, GLenum format, GLenum place) {
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, storage, _width, _height, 0, format, GL_FLOAT, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
        glFramebufferTexture2D(GL_FRAMEBUFFER, place, GL_TEXTURE_2D, texture, 0);
    };
    const Drawing drawing(*this, target, layer.used);
    // The Drawing may have left another unit active, whose texture would be replaced here.
    glActiveTexture(GL_TEXTURE0);
    if (target == Counts)
        AddCounts(layer);
    else
        add(layer.depths, GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_DEPTH_ATTACHMENT);
    if (target == Colours || target == Lines)
        add(layer.colours, GL_RGBA8, GL_RGBA, GL_COLOR_ATTACHMENT0);
    if (target == Planes)
        add(layer.colours, GL_R32F, GL_RED, GL_COLOR_ATTACHMENT0);
    if (target == Crowds) {
        add(layer.colours, GL_RG32F, GL_RG, GL_COLOR_ATTACHMENT0);
        // The frame of Counts shares these depths, so that counting again can be kept to the
        // marked pixels. Counts therefore has to be made before Crowds.
        BindFrame(GL_FRAMEBUFFER, Get(Counts).frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, layer.depths, 0);
    }
    if (target == Edges) {
        glDrawBuffer(GL_NONE);
        glReadBuffer(GL_NONE);
    }
}

/// Four of them in each layer.
void CapLayers::AddCounts(Layer& added)
{
    constexpr GLenum Places[] = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1};
    constexpr GLsizei Layers = std::size(Places);
    glBindTexture(GL_TEXTURE_2D_ARRAY, added.colours);
    glTexImage3D(GL_TEXTURE_2D_ARRAY, 0, GL_RGBA32F, _width, _height, Layers, 0, GL_RGBA, GL_FLOAT, nullptr);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D_ARRAY, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    for (GLint layer = 0; layer < Layers; ++layer)
        glFramebufferTextureLayer(GL_FRAMEBUFFER, Places[layer], added.colours, 0, layer);
    // The frame remembers this, so once is enough.
    glDrawBuffers(Layers, Places);
}

DrawState CapLayers::Drawing::GetState(Target target, const PixelRectangle& part)
{
    DrawState state = CardState::GetPlain();
    state.part = part;
    state.isKeptToPart = true;
    if (target == Counts || target == Crowds)
        state.Blend(GL_ONE, GL_ONE, 3);
    // Against the marks of Crowds, GL_GREATER passes what lies beyond 0 and rejects all where the
    // depth is 1.
    if (target != Counts)
        state.WriteDepths(target == Crowds ? GL_GREATER : GL_LEQUAL);
    state.depth.isWritten = target != Crowds; // its depths are 0 where they are, and 1 elsewhere
    state.depth.isClamped = target != Lines;  // what lies behind all that is seen counts too
    return state;
}

// State and input texture follow the target, but the frame is that of the other one, as when
// crowds are counted again into Counts.
CapLayers::Drawing::Drawing(const CapLayers& layers, Target target, const PixelRectangle& part, Target into)
    : _drawnIn(GetState(target, part))
{
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &_frame);
    BindFrame(GL_FRAMEBUFFER, layers.Get(into).frame);
    if (target == Counts || target == Edges || target == Planes)
        return;
    glActiveTexture(GL_TEXTURE0 + SumTextureUnit);
    if (target == Colours)
        glBindTexture(GL_TEXTURE_2D_ARRAY, layers.GetColours(Counts));
    else
        glBindTexture(GL_TEXTURE_2D, target == Lines ? layers.GetDepths(Colours) : layers.GetColours(Crowds));
}

CapLayers::Drawing::~Drawing()
{
    // Reading and drawing both return to the frame that was drawn into before, so one Drawing may
    // live within another.
    BindFrame(GL_FRAMEBUFFER, static_cast<GLuint>(_frame));
}

} // namespace QRTInternal
