/*
 * Keeps a copy of each context's drawing state and calls OpenGL only where a wanted state differs
 * from it. CardContext notes the copy of the context that is current on this thread; Set compares
 * with it, sends the differences and stores the new state. Renew sends everything, for a context
 * whose real state has yet to match its copy. The copy holds true only while this state is changed
 * through Set.
 */
#include "opengl/gl/DrawState.h"

#include "opengl/gl/CardContext.h"

#include <utility>

namespace QRTInternal {

namespace {

// One for each thread, as contexts are current by thread. It points into a CardContext, which owns
// the state.
thread_local DrawState* noted = nullptr;

void Switch(GLenum what, bool on)
{
    (on ? glEnable : glDisable)(what);
}

/// Makes the calls for all that `differs` says, of the former and the new value.
template <class Differs>
void Apply(const DrawState& is, const DrawState& wanted, Differs differs)
{
    if (differs(is.view, wanted.view))
        glViewport(wanted.view.x, wanted.view.y, wanted.view.width, wanted.view.height);
    if (differs(is.part, wanted.part))
        glScissor(wanted.part.x, wanted.part.y, wanted.part.width, wanted.part.height);
    if (differs(is.isKeptToPart, wanted.isKeptToPart))
        Switch(GL_SCISSOR_TEST, wanted.isKeptToPart);

    const DrawState::Blending &blended = is.blending, &blending = wanted.blending;
    for (GLuint target = 0; target < DrawState::TargetCount; ++target) {
        // One bit each for red, green, blue and alpha: 7 writes the colours and leaves alpha.
        const std::uint8_t written = wanted.channels[target];
        if (differs(is.channels[target], written))
            glColorMaski(target, written & 1, written >> 1 & 1, written >> 2 & 1, written >> 3 & 1);
        // Bit n stands for target n: 5 blends into targets 0 and 2.
        const bool blends = blending.targets >> target & 1;
        if (differs((blended.targets >> target & 1) != 0, blends))
            (blends ? glEnablei : glDisablei)(GL_BLEND, target);
    }
    // One call sets all four factors, for all targets, so they are compared as one.
    const auto getFactors = [](const DrawState::Blending& each) {
        return std::array{each.source, each.destination, each.sourceOfAlpha, each.destinationOfAlpha};
    };
    if (differs(getFactors(blended), getFactors(blending)))
        glBlendFuncSeparate(blending.source, blending.destination, blending.sourceOfAlpha, blending.destinationOfAlpha);
    if (differs(blended.equation, blending.equation))
        glBlendEquation(blending.equation);

    const DrawState::Depth &hadDepth = is.depth, &depth = wanted.depth;
    if (differs(hadDepth.isTested, depth.isTested))
        Switch(GL_DEPTH_TEST, depth.isTested);
    if (differs(hadDepth.test, depth.test))
        glDepthFunc(depth.test);
    // The mask alone doesn't write: OpenGL leaves depth untouched while the depth test is off.
    if (differs(hadDepth.isWritten, depth.isWritten))
        glDepthMask(depth.isWritten);
    if (differs(std::pair(hadDepth.nearest, hadDepth.farthest), std::pair(depth.nearest, depth.farthest)))
        glDepthRange(depth.nearest, depth.farthest);
    if (differs(hadDepth.isClamped, depth.isClamped))
        Switch(GL_DEPTH_CLAMP, depth.isClamped);

    const DrawState::Stencil &hadStencil = is.stencil, &stencil = wanted.stencil;
    if (differs(hadStencil.isTested, stencil.isTested))
        Switch(GL_STENCIL_TEST, stencil.isTested);
    if (differs(std::tuple(hadStencil.test, hadStencil.mark, hadStencil.asked),
                std::tuple(stencil.test, stencil.mark, stencil.asked)))
        glStencilFunc(stencil.test, stencil.mark, stencil.asked);
    // It limits glClear too, not just draws.
    if (differs(hadStencil.written, stencil.written))
        glStencilMask(stencil.written);
    if (differs(std::tuple(hadStencil.whereItFails, hadStencil.whereDepthFails, hadStencil.whereDrawn),
                std::tuple(stencil.whereItFails, stencil.whereDepthFails, stencil.whereDrawn)))
        glStencilOp(stencil.whereItFails, stencil.whereDepthFails, stencil.whereDrawn);

    if (differs(is.offset, wanted.offset)) {
        const auto& [factor, units, most] = wanted.offset;
        for (const GLenum shown : {GL_POLYGON_OFFSET_FILL, GL_POLYGON_OFFSET_LINE}) // edges cover wires too
            Switch(shown, factor != 0 || units != 0);
        // Looked up once, with the context that first gets here. Without the extension `most` has
        // no effect.
        static const auto offsetWithin =
            CardContext::Find<PFNGLPOLYGONOFFSETCLAMPPROC>("GL_ARB_polygon_offset_clamp", "glPolygonOffsetClamp");
        if (offsetWithin)
            offsetWithin(factor, units, most);
        else
            glPolygonOffset(factor, units);
    }
    if (differs(is.filling, wanted.filling))
        glPolygonMode(GL_FRONT_AND_BACK, wanted.filling);
    if (differs(is.winding, wanted.winding))
        glFrontFace(wanted.winding);
    if (differs(is.lineWidth, wanted.lineWidth))
        glLineWidth(wanted.lineWidth);
    if (differs(is.areLinesSmooth, wanted.areLinesSmooth))
        Switch(GL_LINE_SMOOTH, wanted.areLinesSmooth);
    if (differs(is.isCutOff, wanted.isCutOff))
        Switch(GL_CLIP_DISTANCE0, wanted.isCutOff);
    if (differs(is.areSamplesApart, wanted.areSamplesApart))
        Switch(GL_MULTISAMPLE, wanted.areSamplesApart);
    if (differs(is.samples, wanted.samples)) {
        constexpr GLuint All = ~0u;
        // With all bits set no sample is left out, so the mask can be off; 5 keeps samples 0 and
        // 2.
        Switch(GL_SAMPLE_MASK, wanted.samples != All);
        glSampleMaski(0, wanted.samples);
    }
}

} // namespace

// Returning the former pointer lets a caller put it back, as CardContext::Kept does.
DrawState* CardState::Note(DrawState* ofContext)
{
    return std::exchange(noted, ofContext);
}

const DrawState& CardState::Get()
{
    static const DrawState Nowhere;
    return noted ? *noted : Nowhere;
}

void CardState::Set(const DrawState& wanted)
{
    // Without a noted context nothing is sent or remembered.
    if (!noted || *noted == wanted)
        return;
    Apply(*noted, wanted, [](const auto& is, const auto& needed) { return !(is == needed); });
    *noted = wanted;
}

DrawState CardState::GetPlain()
{
    // The result keeps the viewport, the scissor rectangle and multisampling, and has the defaults
    // of DrawState for the rest. Nothing changes until it is given to Set.
    const DrawState& now = Get();
    DrawState plain;
    plain.view = now.view;
    plain.part = now.part;
    plain.areSamplesApart = now.areSamplesApart;
    return plain;
}

void CardState::Renew()
{
    if (!noted)
        return;
    // This and dithering are not part of DrawState, so Set never touches them.
    glEnable(GL_PROGRAM_POINT_SIZE);
    glDisable(GL_DITHER); // colours arrive as they are
    // Comparing the state with itself would find nothing to send, so this test says yes to
    // everything.
    Apply(*noted, *noted, [](const auto&, const auto&) { return true; });
}

} // namespace QRTInternal
