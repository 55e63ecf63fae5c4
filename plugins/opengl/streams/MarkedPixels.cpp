/*
 * Turns the rule of a view, and the bit for fading edges while they are gathered, into stencil
 * state. KeepTo sets the rule, BeginFading and EndFading bracket the lines that fade, and
 * ClearEdges wipes their bit before it is used anew.
 */
#include "opengl/streams/MarkedPixels.h"

#include "opengl/batches/Painter.h"
#include "opengl/streams/QRTGLStateMachine.h"
#include "opengl/targets/Picture.h"

#include <utility>

namespace QRTInternal {

void MarkedPixels::KeepTo(const Rule& rule)
{
    _rule = rule;
    Mark(0);
}

void MarkedPixels::Mark(GLuint more)
{
    const GLuint marked = _rule.marked | more;
    // With the default rule and no more bits the test is off and the mask is ~0u, so that a later
    // clear reaches all bits.
    const bool isAsked = (marked | _rule.tested) != 0;
    _state.StencilMask(isAsked ? marked : ~0u);
    _state.StencilFunc(_rule.test, _rule.mark, _rule.tested);
    _state.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
    _state.SetStencilTest(isAsked);
}

void MarkedPixels::BeginFading(Picture& picture)
{
    const bool isBitTaken = (_rule.tested & CallDrawer::FadingEdge) != 0; // by one of many mirrors
    if (_areEdgesFading || !DoCrowdsFade() || isBitTaken)
        return;
    _painter.Flush();
    if (!picture.BeginFading())
        return;
    _areEdgesFading = true;
    _painter.MarkFadingEdges(_width);
    // Ends with Mark(0), so the bit for edges is set after it.
    ClearEdges();
    _areEdgesMarked = true;
    Mark(CallDrawer::FadingEdge);
}

void MarkedPixels::EndFading(Picture& picture, CrowdedLines& crowds, const View& view)
{
    if (!std::exchange(_areEdgesFading, false))
        return;
    _painter.MarkFadingEdges(0);
    Mark(0);
    picture.Fade(crowds, false, view);
}

void MarkedPixels::ClearEdges()
{
    constexpr GLint None = 0;
    if (!std::exchange(_areEdgesMarked, false))
        return;
    _state.StencilMask(CallDrawer::FadingEdge);
    glClearBufferiv(GL_STENCIL, 0, &None);
    Mark(0);
}

} // namespace QRTInternal
