#pragma once

#include "opengl/card/KeptState.h"
#include "opengl/card/Program.h"
#include "opengl/card/View.h"

#include <array>
#include <cstdint>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Closes solids where planes cut them. All that lies beyond the planes is drawn twice into pictures of their own: once to
/// count, for each pixel, backs less fronts, which tells how many solids hold the point where the last plane is passed, and by
/// sums of their numbers also which ones; and once for the colour of the one that lies on top, see CutOrder. Then the planes are
/// drawn where they stand between removed and kept space.
///
/// Views that show lines alone get the rims of the cut solids in place of a colour, and the edges in which cut faces meet. They
/// are drawn once all that hides them is there.
class CapPainter
{
public:
    CapPainter() = default;
    ~CapPainter();
    CapPainter(const CapPainter&) = delete;
    CapPainter& operator=(const CapPainter&) = delete;

    /// Of the picture that is drawn into. `isSame`: solids of the last cap may lie on top of those that come now.
    void Begin(int width, int height, std::uint32_t viewKind, const View& view, bool isSame);

    enum Target { Counts, Colours, Edges, Lines, TargetCount };
    /// One way in which the solids are drawn, while it lives.
    struct Step
    {
        Target target;
        std::uint32_t kind; ///< of program
        int firstRim = 0;
    };
    std::vector<Step> GetSteps(const View& view) const;
    class Drawing
    {
    public:
        Drawing(const CapPainter& painter, const Step& step) : Drawing(painter, step.target) {}
        Drawing(const CapPainter& painter, Target target);
        ~Drawing();
        Drawing(const Drawing&) = delete;
        Drawing& operator=(const Drawing&) = delete;

    private:
        const KeptState _kept;
        GLint _frame, _depthTest;
    };

    /// Into what is bound now, as it stands, a polygon offset behind. `stepsLater`: see Picture::NoteSteps. `hasColours`: so do some
    /// solids, though others only hide what lies behind them; these leave nothing in the picture of colours.
    void Close(std::uint32_t viewKind, const View& view, const std::array<float, 2>& stepBack, bool stepsLater,
               bool hasColours);

    void DrawOutlines(int dash); ///< of all: the length of their dashes, 0 for full lines
    void ForgetOutlines() { _hasOutlines = false; }

private:
    const Program& Use(std::uint32_t viewKind, const char* vertexText, const char* fragmentText, const char* name);
    void DrawPoints(GLenum mode, int count);
    void MakeTargets(int width, int height);
    void AddSums();
    void Delete();

    int _width = 0, _height = 0;
    GLuint _frames[TargetCount] = {}, _textures[TargetCount] = {}, _depths[TargetCount] = {};
    bool _hasOutlines = false;
    GLuint _arrays = 0;
    std::map<std::pair<std::uint32_t, std::string_view>, Program> _programs;
};

} // namespace QRTInternal
