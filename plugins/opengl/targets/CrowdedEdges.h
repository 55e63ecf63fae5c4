#pragma once

#include "opengl/gl/Program.h"

#include <array>

namespace QRTInternal {

/// Fades lines that lie closer to one another than a few pixels: from afar gratings, fins and decks have the colour of their faces,
/// and aren't black.
class CrowdedEdges
{
public:
    /// In a picture. What a screen shows as one pixel has `pixel` of them in each row.
    struct Lines
    {
        GLuint depths, marks; ///< textures: the second one has a stencil that marks edges
        GLuint frame;         ///< of the colours, with the marks
        int width, height, samples, pixel;
    };

    CrowdedEdges() = default;
    ~CrowdedEdges();
    CrowdedEdges(const CrowdedEdges&) = delete;
    CrowdedEdges& operator=(const CrowdedEdges&) = delete;

    void GiveBack(); ///< textures of the picture's size

    /// Edges are marked by CallDrawer::FadingEdge. `below`, the picture without them, comes through. What stands alone before a crowd
    /// stays: see LineDepths::GetPixels for `hair`.
    void Fade(const Lines& edges, GLuint below, const std::array<float, 2>& hair);

private:
    struct Programs
    {
        Program count, judge, fade;
    };
    struct Cells ///< a texture, and what draws into it
    {
        GLuint texture = 0, frame = 0;
    };

    const Programs& Get(int samples);
    void Bind(Cells& cells) const;
    void FindCrowds(const Programs& programs, const Lines& edges);

    Programs _programs[2]; ///< made when they are first asked for. The second ones are for several samples
    GLuint _arrays = 0;
    Cells _cells, _crowds; ///< see CellText and JudgeText
    std::array<int, 2> _size = {0, 0};
};

} // namespace QRTInternal
