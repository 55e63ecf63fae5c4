#pragma once

#include "opengl/gl/ProgramCache.h"
#include "opengl/sections/CapLayers.h"
#include "opengl/shaders/ShaderTexts.h"

#include <array>
#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Closes solids where planes cut them. All that lies beyond the planes is drawn twice into pictures of their own: once to
/// count, for each pixel, backs less fronts, which tells how many solids hold the point where the plane is passed, and by sums of
/// their numbers also which ones; and once for the colour of the one that lies on top, see CutOrder. Then the planes are drawn where
/// they stand between removed and kept space. Where there are several a picture tells which one each pixel shows. So two passes do for
/// any number of them, as long as they don't hide one another.
///
/// The sums tell seven solids apart. Where more of them overlap, they are counted again by the bits of their order, the
/// highest ones first, until one knows the smallest ones, which are enough. A solid whose surface is folded may count below none: the
/// sums tell the others all the same.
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

    /// The cap whose colours are in the place for those that come now. Same: its solids may lie on top. Drawn: … and nothing comes
    /// there, as they show.
    struct Former
    {
        enum Kind { Other, Same, Drawn } kind = Other;
        int place = 0;      ///< see CapLayers::SetCap
        int copied = place; ///< the place of the former one, which stays as it is when that differs
    };
    /// In which solids end.
    struct Faces
    {
        PixelRectangle place; ///< in the picture
        /// Of triangles that make them up, behind all else that is closed, where several planes have some. Then sights may meet
        /// several of them, and one layer is closed at once.
        int corners = 0, layer = 0;
    };
    int CountLayers(std::uint32_t viewKind, const Faces& faces);
    /// For a sample of the picture that is drawn into; the view shows it in the middle of each pixel.
    void Begin(std::uint32_t viewKind, const View& view, int sample, const Former& former, const Faces& faces);
    /// Before some are drawn. Nothing is seen of them elsewhere. Where none come there is nothing to close. False: they needn't
    /// be drawn.
    bool Expect(const PixelRectangle& place, bool haveFaces, bool haveLines);

    /// One way in which the solids are drawn.
    struct Step
    {
        CapLayers::Target target;
        std::uint32_t kind;   ///< of program
        int rims = 0;         ///< how many planes have some
        OrderBits order = {}; ///< of crowds
    };
    std::vector<Step> GetSteps() const;
    /// Once all solids are counted: the next step where they are too many. Nothing: they are known.
    std::optional<Step> FindCrowd();
    CapLayers::Drawing Draw(const Step& step) const; ///< … while it lives

    struct Surface
    {
        bool tellsPlane; ///< see Picture::RecordPlanes
        bool hasGaps;    ///< some solids only hide what lies behind them, and leave nothing in the picture of colours
        bool isGlass;
        bool hasLines;   ///< that lie on faces; else they are all that shows
        float lineWidth; ///< of the widest ones
    };
    void Close(std::uint32_t viewKind, const View& view,
               const Surface& surface); ///< into what is bound now, as it stands
    /// Among glass, which hides nothing: the depths of those cut faces that one doesn't see through.
    void HideByOpaque(std::uint32_t viewKind, const View& view, const Surface& surface);

    enum Widths { AllWidths, ThinAlone, WideAlone }; ///< thin: of one pixel. Numbers that shaders know
    /// Of all: the length of their dashes, 0 for full lines.
    void DrawOutlines(int dash, bool areOnFaces, Widths widths);
    void TellOutlines();                      ///< to programs for edges
    void GiveBack() { _layers.Resize(0, 0); } ///< all pictures
    bool HasOutlines() const { return _layers.CountLines() > 0; }
    void ForgetOutlines() { _layers.ForgetLines(); }

private:
    void Resize();
    void DrawEdges(std::uint32_t viewKind);
    bool DrawLayer(std::uint32_t viewKind, const Faces& faces, int layer, bool isAsked);
    const Program& UseCap(std::uint32_t viewKind, const View& view, const Surface& surface);
    void DrawCap(std::uint32_t viewKind, const View& view, const Surface& surface);
    void DrawEdgeLines(const Surface& surface);
    bool AreMany(bool orFolded = false);
    void MarkCrowds();
    void DrawCrowds(bool orFolded = false);
    void DrawOrder(int counted, bool areMany);
    const Program& Use(std::uint32_t viewKind, const char* vertexText, const char* fragmentText);
    void DrawPoints(GLenum mode, int count);
    void DrawSample(); ///< the whole of it

    CapLayers _layers;
    int _planes = 0, _rims = 0, _edges = 0;       ///< of the cap, see View
    int _layer = 0;                               ///< of its faces, that was drawn last
    PixelRectangle _place;                        ///< of all solids that are closed now
    bool _areSomeDrawn[CapLayers::MostCaps] = {}; ///< solids on top, which have no colours here
    std::optional<OrderBits> _crowd;              ///< how solids were counted last. Nothing: all of them by their sums
    bool _areFolded = false;                      ///< some surfaces, so that their solids may count below none
    GLuint _arrays = 0;
    ProgramCache<std::pair<std::uint32_t, const char*>, Program> _programs; ///< by their text for pixels
};

} // namespace QRTInternal
