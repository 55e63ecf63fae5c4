#pragma once

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Program.h"

#include <array>

namespace QRTInternal {

/// Lines that stand for thin rods and crowd: one sees through fences and nets, as far as these really let light through.
class CrowdedRods
{
public:
    /// In a picture whose stencil counts them. What a screen shows as one pixel has `pixel` of them in each row.
    struct Lines
    {
        GLuint colours, marks; ///< textures
        int width, height, samples, pixel;
    };

    CrowdedRods() = default;
    ~CrowdedRods();
    CrowdedRods(const CrowdedRods&) = delete;
    CrowdedRods& operator=(const CrowdedRods&) = delete;

    void GiveBack(); ///< textures of the picture's size

    /// Counts those that are drawn now. Their opacity tells the root of their width in pixels: they keep as
    /// much of their colour as they really cover. `stencil` is how others use it, then how rods do. False: it
    /// is taken, by more than the view's mark
    bool BeginRods(DrawState::Stencil& stencil);
    /// … and what comes later shows behind them. `below` and `depths` had none of them; `frame` has all of the picture; what
    /// Picture::OpenRods tells goes into `kept`, if there is one.
    void EndRods(const Lines& rods, GLuint below, GLuint depths, GLuint frame, GLuint kept);

private:
    struct Programs
    {
        Program count, spread, fade, keep, uncover, copy;
    };

    void Make(Programs& programs, int samples);
    Programs& Count(const Lines& lines);
    void CopyDepths(const Program& program, const Lines& rods);
    void KeepRods(const Programs& programs, const Lines& rods, GLuint depths, GLuint frame);
    void DrawTiles(const Program& program, const Lines& lines, GLuint below);

    Programs _programs[2]; ///< made when they are first asked for. The second ones are for several samples
    Program _opaque;
    GLuint _arrays = 0;
    /// Textures, and what draws into them: which part of the pixels round the middle of each cell shows rods; what these lose there.
    GLuint _crowds[2] = {}, _frames[2] = {};
    std::array<int, 2> _size = {0, 0};
    GLuint _depths = 0, _depthFrame = 0; ///< the nearest one of each pixel
    std::array<int, 2> _depthSize = {0, 0};
    GLuint _markOfView = 0; ///< its bits count no rods
};

} // namespace QRTInternal
