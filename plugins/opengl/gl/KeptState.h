/*
 * Guards that change the state of the current context and put it back when their scope ends.
 * KeptState reads what it will change, then opens everything up; FarthestOfAll sets up a depth
 * test on top of such a state. Both act on whatever context is current, so it must be the same at
 * their beginning and end, and nested ones must end in reverse order.
 */
#pragma once

#include "opengl/gl/GL.h"
#include "opengl/gl/PixelRectangle.h"

namespace QRTInternal {

inline PixelRectangle GetDrawnPart() ///< of the picture: what the view shows there
{
    GLint part[4];
    glGetIntegerv(GL_SCISSOR_BOX, part);
    return {part[0], part[1], part[2], part[3]};
}

/// While it lives, nothing holds back what is drawn: no test, cut, mask or blending. Then all is as it was.
class KeptState
{
public:
    KeptState()
    {
        glGetIntegerv(GL_VIEWPORT, _viewport);
        // Read for each target, since the one glColorMask below overwrites the masks of all of
        // them.
        for (GLuint i = 0; i < ColourCount; ++i)
            glGetBooleani_v(GL_COLOR_WRITEMASK, i, _colours[i]);
        glGetBooleanv(GL_DEPTH_WRITEMASK, &_depths);
        glGetIntegerv(GL_STENCIL_WRITEMASK, &_stencil);
        glGetIntegerv(GL_BLEND_SRC_RGB, &_source);
        glGetIntegerv(GL_BLEND_DST_RGB, &_destination);
        glGetIntegerv(GL_BLEND_SRC_ALPHA, &_sourceAlpha);
        glGetIntegerv(GL_BLEND_DST_ALPHA, &_destinationAlpha);
        for (int i = 0; i < Count; ++i) {
            _were[i] = glIsEnabled(Switches[i]);
            glDisable(Switches[i]);
        }
        // Masks hold back clears too, not just what is drawn.
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glDepthMask(GL_TRUE);
        glStencilMask(~0u);
    }
    ~KeptState()
    {
        for (int i = 0; i < Count; ++i)
            (_were[i] ? glEnable : glDisable)(Switches[i]);
        // The constructor changes neither the view nor the blend factors. They are put back for
        // code that sets them in between.
        glViewport(_viewport[0], _viewport[1], _viewport[2], _viewport[3]);
        for (GLuint i = 0; i < ColourCount; ++i)
            glColorMaski(i, _colours[i][0], _colours[i][1], _colours[i][2], _colours[i][3]);
        glDepthMask(_depths);
        glStencilMask(static_cast<GLuint>(_stencil));
        glBlendFuncSeparate(_source, _destination, _sourceAlpha, _destinationAlpha);
    }
    KeptState(const KeptState&) = delete;
    KeptState& operator=(const KeptState&) = delete;

private:
    static constexpr int Count = 5, ColourCount = 3; // see Picture::RecordPlanes
    static constexpr GLenum Switches[Count] = {GL_DEPTH_TEST, GL_STENCIL_TEST, GL_SCISSOR_TEST, GL_BLEND, GL_CULL_FACE};
    GLint _viewport[4], _stencil, _source, _destination, _sourceAlpha, _destinationAlpha;
    GLboolean _colours[ColourCount][4], _depths, _were[Count];
};

/// While it lives, all is drawn where the depths end: it shows where nothing stands yet.
class FarthestOfAll
{
public:
    // With the range 1 to 1 each pixel drawn gets depth 1, and GL_LEQUAL passes just where 1 is
    // stored. GL_LESS would let nothing through there.
    FarthestOfAll()
    {
        glGetIntegerv(GL_DEPTH_FUNC, &_test);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LEQUAL);
        glDepthRange(1, 1);
    }
    ~FarthestOfAll()
    {
        // Of the former state only the comparison was saved: this expects that the range was 0 to
        // 1 and the test off before.
        glDepthRange(0, 1);
        glDepthFunc(static_cast<GLenum>(_test));
        glDisable(GL_DEPTH_TEST);
    }
    FarthestOfAll(const FarthestOfAll&) = delete;
    FarthestOfAll& operator=(const FarthestOfAll&) = delete;

private:
    GLint _test;
};

} // namespace QRTInternal
