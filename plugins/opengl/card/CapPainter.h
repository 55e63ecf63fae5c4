#pragma once

#include "opengl/card/KeptState.h"
#include "opengl/card/Program.h"
#include "opengl/card/ShaderTexts.h"
#include "opengl/card/View.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Closes solids where planes cut them. All that lies beyond the planes is drawn twice into pictures of their own: once to
/// count, for each pixel, backs less fronts, which tells how many solids hold the point where the last plane is passed, and by
/// sums of their numbers also which ones; and once for the colour of the one that lies on top, see CutOrder. Then the planes are
/// drawn where they stand between removed and kept space.
///
/// The sums tell seven solids apart. Where more of them overlap, they are counted again by the bits of their order, the
/// highest ones first, until one knows the smallest ones, which are enough.
///
/// Views with lines get the rims of the cut solids too, and the edges in which cut faces meet. They are drawn once all that hides
/// them is there. Where lines are all that shows, cut faces have no colour. Else faces that lie in a plane leave marks among the
/// rims: bodies that only touch the cut keep their own edges, and what it takes away leaves none there.
class CapPainter
{
public:
    CapPainter() = default;
    ~CapPainter();
    CapPainter(const CapPainter&) = delete;
    CapPainter& operator=(const CapPainter&) = delete;

    /// For a sample of the picture that is drawn into; the view shows it in the middle of each pixel. `isSame`: solids of the last
    /// cap may lie on top of those that come now.
    void Begin(int width, int height, std::uint32_t viewKind, const View& view, int sample, bool isSame);
    /// Before some are drawn. Nothing is seen of them elsewhere. Where none come there is nothing to close.
    void Expect(const PixelRectangle& place, const View& view, bool haveLines);

    enum Target { Counts, Crowds, Colours, Edges, Lines, TargetCount };
    /// One way in which the solids are drawn, while it lives.
    struct Step
    {
        Target target;
        std::uint32_t kind; ///< of program
        int firstRim = 0;
        OrderBits order = {}; ///< of crowds
    };
    std::vector<Step> GetSteps(const View& view) const;
    /// Once all solids are counted: the next step where they are too many. Nothing: they are known.
    std::optional<Step> FindCrowd(const View& view);
    class Drawing
    {
    public:
        Drawing(const CapPainter& painter, const Step& step);
        Drawing(const CapPainter& painter, Target target);
        ~Drawing();
        Drawing(const Drawing&) = delete;
        Drawing& operator=(const Drawing&) = delete;

    private:
        const KeptState _kept;
        GLint _frame, _depthTest, _scissor[4];
    };

    /// Into what is bound now, as it stands, a polygon offset behind. `stepsLater`: see Picture::NoteSteps. `hasColours`: so do some
    /// solids, though others only hide what lies behind them; these leave nothing in the picture of colours.
    void Close(std::uint32_t viewKind, const View& view, const std::array<float, 2>& stepBack, bool stepsLater,
               bool hasColours, bool areRimsOnFaces, bool isGlass);

    /// Of all: the length of their dashes, 0 for full lines.
    void DrawOutlines(int dash, bool areOnFaces);
    void TellOutlines() const; ///< to programs for edges
    bool HasOutlines() const { return _outlined != 0; }
    void ForgetOutlines() { _outlined = 0; }

private:
    struct Layer
    {
        GLuint frame = 0, colours = 0, depths = 0;
        PixelRectangle used; ///< elsewhere it is clear
        bool isOld = true;   ///< to be cleared before something is drawn there
    };

    bool AreMany(int counted);
    void DrawCrowds(int counted, bool areMany);
    void MarkCrowds();
    const Program& Use(std::uint32_t viewKind, const char* vertexText, const char* fragmentText, const char* name);
    void DrawPoints(GLenum mode, int count);
    void DrawSample(); ///< the whole of it
    int GetPlace(Target target) const;
    const Layer& GetLayer(Target target) const { return _layers[target][GetPlace(target)]; }
    Layer& GetLayer(Target target) { return _layers[target][GetPlace(target)]; }
    void MakeLayer(Target target);
    void Clear(Target target);
    void DrawEdges(std::uint32_t viewKind, int count);
    void AddSums(Layer& layer);
    void Delete();

    static constexpr int MostSamples = 32;
    int _width = 0, _height = 0, _sample = 0;
    PixelRectangle _place;                   ///< of all solids that are closed now
    Layer _layers[TargetCount][MostSamples]; ///< made when they are wanted
    std::uint32_t _outlined = 0;             ///< a bit for each sample
    std::optional<OrderBits> _crowd;         ///< how solids were counted last. Nothing: all of them by their sums
    GLuint _arrays = 0;
    std::map<std::pair<std::uint32_t, std::string_view>, Program> _programs;
};

} // namespace QRTInternal
