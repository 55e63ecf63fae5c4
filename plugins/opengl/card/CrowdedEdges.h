#pragma once

#include "opengl/card/Program.h"

#include <array>

namespace QRTInternal {

/// Fades edges that lie closer to one another than a few pixels: from afar gratings, fins and decks have the colour of their faces,
/// and aren't black.
class CrowdedEdges
{
public:
    CrowdedEdges() = default;
    ~CrowdedEdges();
    CrowdedEdges(const CrowdedEdges&) = delete;
    CrowdedEdges& operator=(const CrowdedEdges&) = delete;

    /// Of a picture whose stencil marks them by CallDrawer::FadingEdge: `below`, the same without them, comes through. What a screen
    /// shows as one pixel has `pixel` of them in each row. `frame` has its colours alone.
    void Fade(GLuint marks, GLuint below, int width, int height, int samples, int pixel, GLuint frame);

private:
    struct Programs
    {
        Program count, fade;
        GLint last, pixelOfCount, pixelOfFade;
    };

    void Make(Programs& programs, int samples);

    Programs _programs[2]; ///< made when they are first asked for; the second ones are for several samples
    GLuint _arrays = 0, _frame = 0;
    GLuint _crowds = 0; ///< a texture: which part of the pixels round the middle of each cell shows edges
    std::array<int, 2> _size = {0, 0};
};

} // namespace QRTInternal
