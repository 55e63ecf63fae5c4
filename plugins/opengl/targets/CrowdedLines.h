#pragma once

#include "opengl/gl/DrawState.h"
#include "opengl/gl/Program.h"

#include <array>

namespace QRTInternal {

/// Fades lines that lie closer to one another than a few pixels. From afar gratings, fins and decks have the colour of their faces, and
/// aren't black. One sees through fences and nets, whose rods are drawn as lines, as far as these really let light through.
class CrowdedLines
{
public:
    /// In a picture. What a screen shows as one pixel has `pixel` of them in each row.
    struct Lines
    {
        GLuint colours, depths, marks; ///< textures: the last one has a stencil
        GLuint frame;                  ///< of the colours, with the marks
        int width, height, samples, pixel;
        std::array<float, 2> hair; ///< see LineDepths::GetPixels
        GLuint mark = 0;           ///< bits of the stencil that mark edges, or count rods
        bool areRods = false;
    };
    struct Rods ///< what they need beside
    {
        GLuint depthsBelow; ///< a texture: without them
        GLuint frame;       ///< of the picture, with all that faces tell
        GLuint kept;        ///< a frame for what Picture::OpenRods tells. 0: nobody asks
    };

    CrowdedLines() = default;
    ~CrowdedLines();
    CrowdedLines(const CrowdedLines&) = delete;
    CrowdedLines& operator=(const CrowdedLines&) = delete;

    void GiveBack(); ///< textures of the picture's size

    /// They are marked by CallDrawer::FadingEdge. `below`, the picture without them, comes through. What stands alone before a crowd
    /// stays.
    void FadeEdges(Lines edges, GLuint below);

    /// Counts rods that are drawn now. Their opacity tells the root of their width in pixels: they keep as much of their colour as they
    /// really cover. `stencil` is how others use it, then how rods do. False: it is taken, by more than the view's mark
    bool BeginRods(DrawState::Stencil& stencil);
    /// They fade as edges do, and what comes later shows behind them.
    void EndRods(Lines lines, GLuint below, const Rods& rods);

private:
    enum Step { Count, Judge, Fade, Keep, Uncover, StepCount };
    struct Cells ///< a texture, and what draws into it
    {
        GLuint texture = 0, frame = 0;
    };

    static DrawState GetState(const Lines& lines);
    void Begin(Step step, const Lines& lines);
    void Bind(Cells& cells) const;
    void FindCrowds(const Lines& lines);
    void Draw(Step step, const Lines& lines, GLuint below, DrawState state);
    void FadeLines(const Lines& lines, GLuint below);
    static void End(const Lines& lines);

    Program& GetProgram(Step step, const Lines& lines) { return _programs[lines.samples > 0][lines.areRods][step]; }

    Program _programs[2][2][StepCount]; ///< the second ones are for several samples, and for rods
    Program _opaque;
    GLuint _arrays = 0;
    Cells _cells, _crowds; ///< see CellText and JudgeText
    std::array<int, 2> _size = {0, 0};
    GLuint _markOfView = 0; ///< its bits count no rods
};

} // namespace QRTInternal
