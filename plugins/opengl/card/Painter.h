#pragma once

#include "opengl/card/CapPainter.h"
#include "opengl/card/Interlude.h"
#include "opengl/card/NumberTable.h"
#include "opengl/card/Program.h"
#include "opengl/card/Shape.h"
#include "opengl/card/ShapeStore.h"
#include "opengl/card/StreamBuffers.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Draws shapes in the context that was current when it was made.
///
/// Nothing is drawn at once: what shares a shape and a look is gathered, and each such list becomes one call. Small shapes
/// are cut to pieces, and all that look alike share a call. Flush draws it all; whoever changes the state of the graphics
/// interface flushes first. Numbers of frames, looks and shapes are good until then, which GetRound tells.
class Painter
{
public:
    Painter();
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;

    const View& GetView() const { return _view; }
    void SetView(const View& view);               ///< draws what was gathered under the last one
    void SetCuts(std::span<const CutNode> nodes); ///< the tree; its count stands in the view

    /// Surfaces show this kind of program's picture in place of their own, and nothing else is drawn. 0: all as usual.
    void ShowInstead(std::uint32_t kind);

    // What is drawn between them serves to close solids at the view's cap, and is not seen itself.
    void BeginCap();
    void EndCap();

    /// Whether the order of shapes shows. If not, they are drawn by shape.
    void KeepOrder(bool keep);
    bool KeepsOrder() const { return _keepsOrder; }
    // For surfaces alone
    void SetPolygonOffset(float factor, float units); ///< 0, 0: none
    void SetFilling(GLenum filling);                  ///< of looks that are filled

    std::uint32_t GetRound() const { return _round; }

    // To be called before the numbers of a shape are asked for: may flush.
    void MakeRoom();

    std::uint32_t AddFrame(const Affine& toEye); ///< what leaves stand in
    std::uint32_t AddLeaf(const Affine& place);
    std::uint32_t AddLook(const Look& look);
    std::uint32_t FindShape(const void* key) const; ///< Shape::None: not in this round
    const Shape& GetShape(std::uint32_t number) const { return _shapes[number]; }
    std::uint32_t AddShape(const void* key, const Shape& shape);

    // Room for what goes to the card with the next flush, to be filled before the next call
    std::span<ShapePoint> StagePoints(std::size_t count, Shape& shape);
    std::span<std::uint32_t> StageCorners(std::size_t count, Shape& shape); ///< after the shape's normal, if it has one
    void StagePoints(const float* places, std::size_t count, int dimension, Shape& shape);
    void StageCorners(std::span<const std::uint32_t> corners, Shape& shape);
    std::span<View::Four> StageTints(std::size_t count, Shape& shape); ///< after the shape's points

    /// What stays on the card longer. It may be filled until the next flush.
    ShapeStore& GetStore() { return _store; }

    void Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance);
    void Draw(std::uint32_t shape, std::uint32_t look, const Places& places, std::uint32_t colour);
    void Draw(const Pieces& pieces, std::uint32_t look);
    void Draw(Interlude& interlude, std::uint32_t part);
    bool IsLast(const Interlude& interlude) const; ///< what was drawn last came from it
    /// For interludes: a shape of this round with the program that is in use. Its place, normal and coordinates come at 0 to 2.
    void DrawCorners(const Shape& shape);

    // Lists of pieces
    std::uint32_t GetCallCost() const { return _callCost; } ///< in corners: shorter shapes are better cut
    bool CanCut(const Shape& shape) const;
    bool CanList(std::size_t pieces) const { return 2 * pieces <= _mostTexels; }
    static void Cut(const Shape& shape, const Instance& instance, std::uint32_t colour, std::vector<Piece>& pieces);
    /// Cuts those from `first` on once more, where that leaves the card less to do. Answers the corners of the longest.
    static std::uint32_t Balance(std::vector<Piece>& pieces, std::size_t first);

    /// Asked for once, before the next flush draws, or something else where the order shows: it may add what was gathered
    /// elsewhere.
    void SetGatherer(std::function<void()> gatherer) { _gatherer = std::move(gatherer); }
    bool HasGatherer() const { return _gatherer != nullptr; }
    template <class Row>
    void SendTable(GLuint texture, std::span<const Row> rows) ///< of four floats each texel; good until Rest
    {
        Show(texture, GL_RGBA32F, _buffers.Fill(rows.data(), rows.size_bytes()));
    }
    static void Show(GLuint texture, GLenum format, GLuint buffer); ///< the buffer by the texture
    /// A table of rows of four floats, sent anew. Texture and buffer are made for the first one.
    template <class Row>
    static void ShowTable(GLuint& texture, GLuint& buffer, const std::vector<Row>& rows)
    {
        ShowTable(texture, buffer, rows.data(), rows.size() * sizeof(Row));
    }
    void Flush();
    /// Asked before each call of a flush: when it answers true the rest is left out. Null: nobody is in a hurry.
    void SetInterruption(std::function<bool()> isInterrupted) { _isInterrupted = std::move(isInterrupted); }
    void Forget(); ///< what was gathered is not drawn, and nobody is asked any more
    void Rest();   ///< after a pass: what went to the card for it can be used again

    /// A texture that is needed until the next flush only.
    void DeleteAfterwards(GLuint texture) { _oldTextures.push_back(texture); }

private:
    static void ShowTable(GLuint& texture, GLuint& buffer, const void* rows, std::size_t size);

    struct Call
    {
        enum { Instances, Kept, Cut, Other } kind; ///< what is drawn
        std::uint32_t shape, look;
        std::uint32_t colour; ///< of places that are kept
        std::vector<Instance> instances;
        std::vector<Piece> cut; ///< empty: they are kept
        Places places;
        Pieces pieces;
        Interlude* interlude; ///< of others, whose part the shape's number tells
    };
    struct KnownProgram
    {
        Program program;
        GLint ambient, diffuse, specular, opacity, pictureRule, pictureFrame, reflects, pen, symbol, leafColour, cut,
            level;
    };
    enum TextureUnit : GLint {
        PictureUnit,
        LeafUnit,
        FrameUnit,
        ColourUnit,
        PieceUnit,
        PointUnit,
        CornerUnit,
        MaterialUnit,
        LevelUnit,
        UnitCount
    };
    enum Table { Leaves, Frames, PieceList, Points, Corners, TableCount };

    /// What the last call of a flush has set: the next one changes what differs.
    struct Applied
    {
        const KnownProgram* program = nullptr;
        std::uint32_t look = Shape::None;
        int kind = -1, stepsBack = -1; // unknown
        GLuint points = 0, corners = 0, instances = 0, first = 0, textures[UnitCount] = {};
    };

    std::uint64_t GetOrder(const Call& call) const;
    void JoinSmallCalls();
    Call& GetCut(std::uint32_t look, const Shape& like);
    void EndRound();
    void UploadView();
    std::uint32_t GetViewKind() const; ///< the bits of ProgramKind that follow from the view
    const KnownProgram& GetProgram(std::uint32_t kind);
    void Apply(const Look& look, std::uint32_t kind, const KnownProgram& program) const;
    void UseArray(GLuint attribute, bool on);
    void Bind(TextureUnit unit, GLuint texture);
    void Point(const Shape& shape);
    void Point(const Call& call);
    void StepBack(bool on);
    void DrawCalls(std::uint32_t side); ///< a bit of ProgramKind; 0: both
    void DrawCall(const Call& call, std::uint32_t side);
    void DrawShape(const Call& call);
    void DrawPieces(const Pieces& pieces, const KnownProgram& program);
    void Send(std::span<Call> calls);
    Call& AddCall(std::uint32_t shape, std::uint32_t look);

    View _view;
    bool _viewChanged = true, _keepsOrder = true;
    GLenum _filling = GL_FILL;
    float _offsetFactor = 0, _offsetUnits = 0;

    std::vector<Affine> _leaves;
    std::vector<Frame> _frames;
    std::vector<Look> _looks;
    std::vector<Shape> _shapes;
    std::vector<ShapePoint> _stagedPoints;
    std::vector<std::uint32_t> _stagedCorners;
    std::vector<View::Four> _stagedTints;
    NumberTable _shapesByKey;
    std::vector<Call> _calls; ///< the first _callCount are in use, the others keep their room
    std::size_t _callCount = 0;
    NumberTable _callsByShape;                                   ///< by their look too
    std::vector<std::pair<std::uint64_t, std::uint32_t>> _order; ///< in which the calls are drawn, by their numbers
    std::vector<Instance> _instances;                            ///< of all calls, while they are drawn
    std::vector<Piece> _pieces;
    std::vector<GLuint> _oldTextures;
    std::function<void()> _gatherer;
    std::function<bool()> _isInterrupted;
    std::uint32_t _round = 1;
    std::size_t _mostTexels;
    std::uint32_t _callCost;

    std::map<std::uint32_t, KnownProgram> _programs;
    Applied _applied;
    std::uint32_t _usedArrays = 0; ///< a bit for each attribute
    // Null: the card has none
    PFNGLPOLYGONOFFSETCLAMPPROC _offsetWithin;
    PFNGLDRAWELEMENTSINSTANCEDBASEVERTEXBASEINSTANCEPROC _drawElementsFrom;
    PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC _drawArraysFrom;
    GLuint _arrays = 0, _viewBuffer = 0;
    GLuint _pointBuffer = 0, _cornerBuffer = 0, _tintBuffer = 0; ///< of what was staged
    GLuint _tables[TableCount] = {};
    StreamBuffers _buffers;
    ShapeStore _store;
    std::vector<CutNode> _cuts;
    GLuint _cutBuffer = 0, _cutTable = 0; ///< made for the first cut
    CapPainter _capPainter;
    bool _isCapping = false;
    std::uint32_t _shownInstead = 0;
};

} // namespace QRTInternal
