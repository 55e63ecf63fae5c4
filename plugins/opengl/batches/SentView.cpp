/*
 * Keeps the view and its cuts, and sends the view as the uniform block at binding 0. Setters only
 * note a change; Send binds the buffer each time but fills it again only after one. The table of
 * cuts goes to its texture at once, in SetCuts.
 */
#include "opengl/batches/SentView.h"

#include "opengl/batches/ShapePrograms.h"
#include "opengl/gl/BufferTexture.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/ShaderTexts.h"

#include <utility>

namespace QRTInternal {

SentView::~SentView()
{
    glDeleteBuffers(1, &_buffer);
    glDeleteTextures(1, &_cutTable);
    glDeleteBuffers(1, &_cutBuffer);
}

void SentView::SetCuts(std::vector<View::Four> table)
{
    _cuts = std::move(table);
    if (_cuts.empty())
        return;
    glActiveTexture(GL_TEXTURE0 + CutTextureUnit); // nothing else is bound there
    SendTable(_cutTable, _cutBuffer, _cuts);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

std::uint32_t SentView::GetKind() const
{
    std::uint32_t kind = 0;
    if (_view.clipPlaneCount > 0 || _view.cutNodeCount > 0)
        kind |= ProgramKind::Cut;
    if (_view.fencePointCount > 0)
        kind |= ProgramKind::Fenced;
    // Smoothing needs something to smooth: without a cut or a fence the kind stays 0, whatever the
    // samples.
    if (kind && _view.sampleCount > 0)
        kind |= ProgramKind::SmoothCut;
    return kind;
}

void SentView::Send()
{
    if (!_buffer)
        glGenBuffers(1, &_buffer);
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, _buffer);
    if (!std::exchange(_hasChanged, false))
        return;
    // Derived values go into a copy, as Set compares new views with the one that was given.
    View view = _view;
    view.pixelDepth = LineDepths::GetPixel(view);
    view.highlightOffset = view.isNearer ? LineDepths::GetHair(view) : 0;
    view.isGlassKnown = _knowsGlass;
    if (_isInTruePlace) {
        const LineDepths::Step step = LineDepths::GetStepOfGlass(view);
        LineDepths::BringNearer(view, {-step.ofDepth, -step.ofPixel});
    }
    view.depthOfPlace = LineDepths::GetRuleOfPlaces(view);
    glBufferData(GL_UNIFORM_BUFFER, sizeof view, &view, GL_STREAM_DRAW);
}

} // namespace QRTInternal
