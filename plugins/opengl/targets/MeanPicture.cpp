/*
 * Sums pictures in a texture of floats, which can go beyond 1, and draws the sum divided by their
 * count. Number 0 replaces the old sum, so a round must begin with it. The texture keeps the size
 * of the first Add until Delete.
 */
#include "opengl/targets/MeanPicture.h"

#include "opengl/gl/Fences.h"
#include "opengl/targets/ScreenQuad.h"

namespace QRTInternal {

void MeanPicture::Delete()
{
    glDeleteFramebuffers(1, &_frame);
    glDeleteTextures(1, &_sum);
    *this = {};
}

void MeanPicture::Add(GLuint colours, int number, int count, const PictureForm& form, ScreenQuad& quad)
{
    if (!_sum) {
        _sum = MakeTexture(form.GetPlain(), GL_RGBA32F, GL_RGBA, GL_FLOAT);
        glGenFramebuffers(1, &_frame);
        BindFrame(GL_FRAMEBUFFER, _frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _sum, 0);
    }
    BindFrame(GL_FRAMEBUFFER, _frame);
    quad.Draw(colours, number == 0 ? ScreenQuad::Replace : ScreenQuad::Add, {0, 0, form.width, form.height});
    // Of count 4, number 3 completes the sum.
    _isShown = number + 1 == count;
}

void MeanPicture::Draw(int count, const PictureForm& form, ScreenQuad& quad) const
{
    quad.Draw(_sum, ScreenQuad::Replace, {0, 0, form.width, form.height}, 1.f / static_cast<float>(count));
}

} // namespace QRTInternal
