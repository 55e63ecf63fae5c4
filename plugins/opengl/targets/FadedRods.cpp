/*
 * Keeps faded rods in a frame of their own until glass is drawn behind them. GetFrame clears it
 * for the first rods of a picture and lets later ones add to it; Open and Close then switch the
 * picture through ScreenQuad, once for each change.
 */
#include "opengl/targets/FadedRods.h"

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"
#include "opengl/targets/ScreenQuad.h"

#include <utility>

namespace QRTInternal {

void FadedRods::Delete()
{
    _rods.Delete();
    glDeleteTextures(1, &_behind);
    _behind = 0;
    Forget();
}

bool FadedRods::HasRoom(const PictureForm& form)
{
    if (_rods.frame)
        return true;
    const bool isMade = _rods.Make(form.GetPlain());
    _behind = MakeTexture(form.GetPlain(), GL_RG32F, GL_RG, GL_FLOAT);
    // Attached to the bound frame, so it relies on Make having left its own bound.
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT1, GL_TEXTURE_2D, _behind, 0);
    DrawInto(true, false);
    if (isMade && glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE)
        return true;
    Delete();
    return false;
}

/// Those from before are gone, unless they belong to the same picture.
GLuint FadedRods::GetFrame(const PictureForm& form)
{
    if (!_isGlassExpected || !HasRoom(form))
        return 0;
    if (std::exchange(_areKept, true))
        return _rods.frame;
    constexpr GLfloat None[4] = {}, Farthest = 1;
    // Clearing obeys the scissor and write masks, hence a state of its own.
    const DrawnIn drawnIn(CardState::GetPlain());
    BindFrame(GL_FRAMEBUFFER, _rods.frame);
    glClearBufferfv(GL_COLOR, 0, None);
    glClearBufferfv(GL_COLOR, 1, None);
    glClearBufferfv(GL_DEPTH, 0, &Farthest);
    _part = CardState::Get().part;
    return _rods.frame;
}

FadedRods::Textures FadedRods::Open(const PictureForm& form, ScreenQuad& quad)
{
    // Rods kept for another part of the picture don't fit this one.
    if (!_areKept || _part != CardState::Get().part)
        return {};
    if (!std::exchange(_areOpen, true))
        quad.OpenRods(_rods.depths, _behind, form.width, form.height, form.samples, true);
    return {_rods.colours, _rods.depths};
}

void FadedRods::Close(const PictureForm& form, ScreenQuad& quad)
{
    // Asks only `_areOpen`, so rods opened before ForgetKept are still closed.
    if (std::exchange(_areOpen, false))
        quad.OpenRods(_rods.depths, _behind, form.width, form.height, form.samples, false);
}

} // namespace QRTInternal
