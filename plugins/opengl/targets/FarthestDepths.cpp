/*
 * Shrinks a depth texture to Side × Side cells on the card and reads the greatest depth of each
 * back to the processor. The first Read makes the program, the texture and the frame; later ones
 * use them again, whatever the size of the depths. Read needs a current context, and at its end
 * binds the frame that it found bound for drawing.
 */
#include "opengl/targets/FarthestDepths.h"

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

namespace QRTInternal {

namespace {

// Takes in whatever pixels a cell touches, even in part: of 1000 pixels over 128 cells, cell 0 has
// 0 to 7 and cell 1 has 7 to 15. A picture smaller than the grid still gives each cell a pixel.
const char* const FragmentText = R"(#version 330 core
uniform sampler2D depths;
uniform int side;
out float farthest;
void main()
{
    ivec2 cell = ivec2(gl_FragCoord.xy), size = textureSize(depths, 0);
    ivec2 first = cell * size / side, last = ((cell + 1) * size - 1) / side;
    farthest = 0;
    for (int y = first.y; y <= last.y; ++y)
        for (int x = first.x; x <= last.x; ++x)
            farthest = max(farthest, texelFetch(depths, ivec2(x, y), 0).r);
}
)";

} // namespace

FarthestDepths::~FarthestDepths()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteFramebuffers(1, &_frame);
    glDeleteTextures(1, &_cells);
}

std::vector<float> FarthestDepths::Read(GLuint depths)
{
    GLint drawn = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawn);
    // The sampler is never set and so reads unit 0.
    glActiveTexture(GL_TEXTURE0);
    if (!_program.GetName()) {
        _program = Program(OverViewText, "", FragmentText);
        glGenVertexArrays(1, &_arrays);
        glGenTextures(1, &_cells);
        glBindTexture(GL_TEXTURE_2D, _cells);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R32F, Side, Side, 0, GL_RED, GL_FLOAT, nullptr);
        glGenFramebuffers(1, &_frame);
        BindFrame(GL_FRAMEBUFFER, _frame);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _cells, 0);
    }
    BindFrame(GL_FRAMEBUFFER, _frame);
    {
        DrawState state;
        state.view = {0, 0, Side, Side};
        const DrawnIn drawnIn(state);
        glUseProgram(_program.GetName());
        glUniform1i(_program.GetPlace("side"), Side);
        glBindTexture(GL_TEXTURE_2D, depths);
        glBindVertexArray(_arrays);
        glDrawArrays(GL_TRIANGLES, 0, 3);
        glBindVertexArray(0);
    }
    std::vector<float> cells(std::size_t{Side} * Side);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glReadPixels(0, 0, Side, Side, GL_RED, GL_FLOAT, cells.data());
    BindFrame(GL_FRAMEBUFFER, static_cast<GLuint>(drawn));
    return cells;
}

} // namespace QRTInternal
