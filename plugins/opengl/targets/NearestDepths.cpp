/*
 * Finds the least depth of each cell of pixels and of a margin of two pixels around it, in two
 * passes on the card. The first shrinks the height, the second the width of that result, so a cell
 * takes 36 reads in each pass rather than 36 · 36 in one. Find sizes its textures again when the
 * picture's size changes, and answers one that it owns and the next call overwrites.
 */
#include "opengl/targets/NearestDepths.h"

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Fences.h"

#include <string>
#include <utility>

namespace QRTInternal {

namespace {

/// Column by column, then row by row: each of many threads has a part of it.
const char* const FragmentText = R"(
uniform sampler2D depths;
uniform ivec2 way;
out float nearest;
void main()
{
    const int Beside = 2;                // pixels
    ivec2 last = textureSize(depths, 0) - 1, first = ivec2(gl_FragCoord.xy) * (1 + way * (CellSize - 1)) - Beside * way;
    nearest = 1;
    int i = 0;
    do {
        float one = texelFetch(depths, clamp(first + i * way, ivec2(0), last), 0).r;
        float other = texelFetch(depths, clamp(first + (i + 1) * way, ivec2(0), last), 0).r;
        nearest = min(nearest, min(one, other));
    } while ((i += 2) < CellSize + 2 * Beside);
}
)";

} // namespace

NearestDepths::~NearestDepths()
{
    glDeleteVertexArrays(1, &_arrays);
    glDeleteFramebuffers(2, _frames);
    glDeleteTextures(2, _cells);
}

GLuint NearestDepths::Find(GLuint depths, int width, int height)
{
    GLint drawn = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &drawn);
    glActiveTexture(GL_TEXTURE0);
    if (!_program.GetName()) {
        _program =
            Program(OverViewText, "", "#version 330 core\n#define CellSize " + std::to_string(CellSize) + FragmentText);
        glGenVertexArrays(1, &_arrays);
        glGenTextures(2, _cells);
        glGenFramebuffers(2, _frames);
    }
    // Rounds up, so that a partial cell at the border counts: 1920 × 1080 pixels give 1920 × 34
    // after the first pass and 60 × 34 after the second.
    const auto count = [](int pixels) { return (pixels + CellSize - 1) / CellSize; };
    const int sizes[2][2] = {{width, count(height)}, {count(width), count(height)}};
    const bool isNew = std::exchange(_size, {width, height}) != std::array{width, height};
    {
        DrawState state;
        const DrawnIn drawnIn(state);
        glUseProgram(_program.GetName());
        glBindVertexArray(_arrays);
        for (int i = 0; i < 2; ++i) {
            BindFrame(GL_FRAMEBUFFER, _frames[i]);
            if (isNew) {
                glBindTexture(GL_TEXTURE_2D, _cells[i]);
                glTexImage2D(GL_TEXTURE_2D, 0, GL_R32F, sizes[i][0], sizes[i][1], 0, GL_RED, GL_FLOAT, nullptr);
                // Without it the second pass couldn't read the texture, as the usual filter wants
                // smaller levels, which it hasn't got.
                glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
                glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _cells[i], 0);
            }
            glBindTexture(GL_TEXTURE_2D, i == 0 ? depths : _cells[0]);
            // Way (0, 1) goes along columns, then (1, 0) along rows. Cell 1 starts at 32 - 2 = 30
            // and reads up to 65; beyond the border the last pixel is read again, which doesn't
            // change a minimum.
            glUniform2i(_program.GetPlace("way"), i, 1 - i);
            state.view = {0, 0, sizes[i][0], sizes[i][1]};
            CardState::Set(state);
            glDrawArrays(GL_TRIANGLES, 0, 3);
        }
        glBindVertexArray(0);
    }
    BindFrame(GL_FRAMEBUFFER, static_cast<GLuint>(drawn));
    return _cells[1];
}

} // namespace QRTInternal
