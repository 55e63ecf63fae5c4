#pragma once

#include "opengl/gl/GL.h"
#include "opengl/gl/PixelRectangle.h"

#include <array>
#include <cstdint>

namespace QRTInternal {

/// How what is drawn meets the pixels that are there. As it begins, nothing holds anything back.
struct DrawState
{
    static constexpr int TargetCount = 3;                            ///< colours, and what faces tell beside them
    static constexpr std::uint8_t AllChannels = 0xF, AlphaAlone = 8; ///< red is the lowest bit

    PixelRectangle view;       ///< what the projection covers
    PixelRectangle part;       ///< what of the picture the view shows …
    bool isKeptToPart = false; ///< … and nothing else is drawn into

    std::array<std::uint8_t, TargetCount> channels = {AllChannels, AllChannels, AllChannels}; ///< that are written
    struct Blending
    {
        std::uint8_t targets = 0; ///< a bit for each: the others take what is drawn as it is
        GLenum source = GL_SRC_ALPHA, destination = GL_ONE_MINUS_SRC_ALPHA;
        GLenum sourceOfAlpha = GL_ONE, destinationOfAlpha = GL_ONE_MINUS_SRC_ALPHA;
        GLenum equation = GL_FUNC_ADD;

        bool operator==(const Blending&) const = default;
    } blending;
    struct Depth
    {
        bool isTested = false; ///< without a test no depth is written either
        GLenum test = GL_LEQUAL;
        bool isWritten = true;
        float nearest = 0, farthest = 1;
        bool isClamped = false; ///< what lies out of these shows all the same

        bool operator==(const Depth&) const = default;
    } depth;
    struct Stencil
    {
        bool isTested = false;
        GLenum test = GL_ALWAYS;
        GLint mark = 0;
        GLuint asked = ~0u, written = ~0u; ///< bits
        GLenum whereItFails = GL_KEEP, whereDepthFails = GL_KEEP, whereDrawn = GL_KEEP;

        bool operator==(const Stencil&) const = default;
    } stencil;
    struct Offset ///< of surfaces
    {
        float factor = 0, units = 0;
        float most = 0; ///< 0: any

        bool operator==(const Offset&) const = default;
    } offset;

    GLenum filling = GL_FILL, winding = GL_CCW; ///< of surfaces, and of their fronts
    float lineWidth = 1;
    bool areLinesSmooth = false;
    bool isCutOff = false;       ///< by the distance that vertex shaders tell
    bool areSamplesApart = true; ///< of a picture that has several: else they get one value
    GLuint samples = ~0u;        ///< that are drawn into

    bool operator==(const DrawState&) const = default;

    void SetChannels(std::uint8_t written) { channels.fill(written); }
    void BlendOver() { blending = {.targets = 1}; }
    void Blend(GLenum source, GLenum destination, std::uint8_t targets = 1)
    {
        blending = {targets, source, destination, source, destination};
        if (source == GL_SRC_ALPHA) // what is drawn makes a pixel opaque, it never clears it
            blending = {targets, source, destination};
    }
    void WriteDepths(GLenum test) { depth = {.isTested = true, .test = test}; }
};

/// The state that the current context has. Nobody else changes it.
class CardState
{
public:
    static const DrawState& Get();
    static void Set(const DrawState& wanted); ///< what differs
    template <class Change>
    static void Modify(Change change) ///< a copy of it, which becomes the state
    {
        DrawState state = Get();
        change(state);
        Set(state);
    }
    /// Nothing holds back what is drawn, wherever the picture has it.
    static DrawState GetPlain();
    static void Renew(); ///< others may have changed it

    /// Where the state of the context that becomes current is noted. Null: there is none. Answers the former one
    static DrawState* Note(DrawState* ofContext);
};

/// While it lives, all is drawn in this state. Then it is as before.
class DrawnIn
{
public:
    explicit DrawnIn(const DrawState& state) : _former(CardState::Get()) { CardState::Set(state); }
    ~DrawnIn() { CardState::Set(_former); }
    DrawnIn(const DrawnIn&) = delete;
    DrawnIn& operator=(const DrawnIn&) = delete;

private:
    const DrawState _former;
};

} // namespace QRTInternal
