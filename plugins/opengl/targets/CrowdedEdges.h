#pragma once

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Program.h"

#include <array>

namespace QRTInternal {

/// Fades lines that lie closer to one another than a few pixels: from afar gratings, fins and decks have the colour of their faces,
/// and aren't black. One sees through fences and nets.
class CrowdedEdges
{
public:
    /// In a picture whose stencil marks them. What a screen shows as one pixel has `pixel` of them in each row.
    struct Lines
    {
        GLuint colours, marks; ///< textures
        int width, height, samples, pixel;
        GLuint frame; ///< has the colours alone
    };

    CrowdedEdges() = default;
    ~CrowdedEdges();
    CrowdedEdges(const CrowdedEdges&) = delete;
    CrowdedEdges& operator=(const CrowdedEdges&) = delete;

    void GiveBack(); ///< textures of the picture's size

    /// Edges are marked by CallDrawer::FadingEdge. `below`, the picture without them, comes through. What stands alone before a crowd
    /// stays: see LineDepths::GetPixels for `hair`.
    void Fade(const Lines& edges, GLuint below, const std::array<float, 2>& hair);

    /// Counts lines that stand for thin rods, which are drawn now. Their opacity tells the root of their width in pixels: they keep as
    /// much of their colour as they really cover. `stencil` is how others use it, then how rods do. False: it
    /// is taken, by more than the view's mark
    bool BeginRods(DrawState::Stencil& stencil);
    /// … and what comes later shows behind them. `depths` had none of them; `frame` has all of the picture; what Picture::OpenRods tells goes into `kept`, if there is one.
    void EndRods(const Lines& rods, GLuint below, GLuint depths, GLuint frame, GLuint kept);

private:
    struct Programs
    {
        Program count, spread, fade, keep, uncover, copy;
    };

    void Make(Programs& programs, int samples, bool areRods);
    Programs& Count(const Lines& lines, bool areRods);
    void CopyDepths(const Program& program, const Lines& edges, float least);
    void KeepRods(const Programs& programs, const Lines& rods, GLuint depths, GLuint frame);
    void DrawTiles(const Program& program, const Lines& lines, GLuint below, float least);

    /// Made when they are first asked for: for edges, for rods; the second ones are for several samples.
    Programs _programs[2][2];
    Program _opaque;
    GLuint _arrays = 0;
    /// Textures, and what draws into them: which part of the pixels round the middle of each cell shows lines; what rods lose there.
    GLuint _crowds[2] = {}, _frames[2] = {};
    std::array<int, 2> _size = {0, 0};
    /// Of the picture's size: the nearest one of each pixel, where edges may crowd; of several samples also what lies behind it.
    GLuint _depths = 0, _depthFrame = 0;
    std::array<int, 3> _depthSize = {0, 0, 0}; ///< and samples
    GLuint _markOfView = 0;                    ///< its bits count no rods
};

} // namespace QRTInternal
