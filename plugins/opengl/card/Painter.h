#pragma once

#include "opengl/card/NumberTable.h"
#include "opengl/card/Program.h"
#include "opengl/card/Shape.h"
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
/// Nothing is drawn at once: what shares a shape and a look is gathered, and each such list becomes one call. Flush draws
/// it all; whoever changes the state of the graphics interface flushes first. Numbers of frames, looks and shapes are good
/// until then, which GetRound tells.
class Painter
{
public:
    Painter();
    ~Painter();
    Painter(const Painter&) = delete;
    Painter& operator=(const Painter&) = delete;

    const View& GetView() const { return _view; }
    void SetView(const View& view); ///< draws what was gathered under the last one

    /// Whether the order of shapes shows. If not, they are drawn by shape.
    void KeepOrder(bool keep);
    // For surfaces alone
    void SetPolygonOffset(float factor, float units); ///< 0, 0: none
    void SetFilling(GLenum filling);                  ///< GL_FILL, GL_LINE or GL_POINT

    std::uint32_t GetRound() const { return _round; }

    // To be called before the numbers of a shape are asked for: may flush.
    void MakeRoom();

    std::uint32_t AddFrame(const Affine& toEye); ///< what leaves stand in
    std::uint32_t AddLeaf(const Affine& place);
    std::uint32_t AddLook(const Look& look);
    std::uint32_t FindShape(const void* key) const; ///< Shape::None: not in this round
    const Shape& GetShape(std::uint32_t number) const { return _shapes[number]; }
    std::uint32_t AddShape(const void* key, const Shape& shape);

    /// Room for points or indices that go to the card with the next flush. The offset is what a Shape wants; the span holds
    /// until the next call.
    template <class T>
    std::span<T> Stage(std::size_t count, std::uint32_t& offset)
    {
        offset = static_cast<std::uint32_t>(_staged.size());
        _staged.resize(_staged.size() + (count * sizeof(T) + 3) / 4 * 4);
        return {reinterpret_cast<T*>(_staged.data() + offset), count};
    }

    /// Small surfaces whose order shows are drawn together, whatever their shape, when their triangles are staged too. The
    /// normal comes with each corner.
    bool WantsCorners(std::size_t count) const { return _keepsOrder && count <= MostCorners; }
    void StageCorner(const float* place, const float* normal);
    std::uint32_t GetCornerCount() const { return static_cast<std::uint32_t>(_corners.size() / 2); }

    void Draw(std::uint32_t shape, std::uint32_t look, const Instance& instance);
    /// Until null comes, shapes are drawn at all these places, not where their instance says.
    void SetPlaces(const Places* places) { _places = places; }
    /// Asked for once, before the next flush draws: it may add what was gathered elsewhere.
    void SetGatherer(std::function<void()> gatherer) { _gatherer = std::move(gatherer); }
    void SendMatrices(GLuint texture, std::span<const Affine> matrices); ///< good until Rest
    void Flush();
    /// Asked before each call of a flush: when it answers true the rest is left out. Null: nobody is in a hurry.
    void SetInterruption(std::function<bool()> isInterrupted) { _isInterrupted = std::move(isInterrupted); }
    void Forget(); ///< what was gathered is not drawn, and nobody is asked any more
    void Rest();   ///< after a pass: what went to the card for it can be used again

    /// A texture that is needed until the next flush only.
    void DeleteAfterwards(GLuint texture) { _oldTextures.push_back(texture); }

private:
    struct Call
    {
        enum { Instances, Pieces, Kept } kind; ///< what is drawn
        std::uint32_t shape, look;
        std::uint32_t colour; ///< of places that are kept
        std::vector<Instance> instances;
        std::vector<PieceInstance> pieces;
        Places places;
    };
    struct KnownProgram
    {
        Program program;
        GLint ambient, diffuse, specular, opacity, pictureRule, pictureFrame, reflects, pen, symbol, leafColour;
    };

    /// What the last call of a flush has set: the next one changes what differs.
    struct Applied
    {
        const KnownProgram* program = nullptr;
        std::uint32_t look = Shape::None;
        int kind = -1, stepsBack = -1; // unknown
        GLuint instances = 0, leaves = 0, frames = 0, colours = 0, corners = 0;
        std::uint32_t first = 0;
    };

    static constexpr std::size_t MostCorners = 768;

    void DrawPieces(std::uint32_t shape, std::uint32_t look, const Instance& instance);
    void EndRound();
    void UploadView();
    const KnownProgram& GetProgram(std::uint32_t kind);
    void Apply(const Look& look, std::uint32_t kind, const KnownProgram& program) const;
    void UseArray(GLuint attribute, bool on);
    void Point(const Shape& shape);
    void Point(const Call& call);
    void StepBack(bool on);
    void DrawCalls(std::uint32_t side); ///< a bit of ProgramKind; 0: both
    void DrawCall(const Call& call, std::uint32_t side);
    void SendInstances(std::span<Call> calls);
    void SendTable(GLuint texture, const void* rows, std::size_t size);
    Call& AddCall(std::uint32_t shape, std::uint32_t look);

    View _view;
    bool _viewChanged = true, _keepsOrder = true;
    GLenum _filling = GL_FILL;
    float _offsetFactor = 0, _offsetUnits = 0;

    std::vector<Affine> _leaves, _frames;
    std::vector<Look> _looks;
    std::vector<Shape> _shapes;
    std::vector<std::byte> _staged;
    std::vector<View::Four> _corners; ///< place and normal of each
    NumberTable _shapesByKey;
    std::vector<Call> _calls; ///< the first _callCount are in use, the others keep their room
    std::size_t _callCount = 0;
    NumberTable _callsByShape;                                   ///< by their look too
    std::vector<std::pair<std::uint64_t, std::uint32_t>> _order; ///< in which the calls are drawn, by their numbers
    std::vector<Instance> _instances;                            ///< of all calls, while they are drawn
    std::vector<PieceInstance> _pieces;
    std::vector<GLuint> _oldTextures;
    const Places* _places = nullptr;
    std::function<void()> _gatherer;
    std::function<bool()> _isInterrupted;
    std::uint32_t _round = 1;
    std::size_t _maxLeaves;

    std::map<std::uint32_t, KnownProgram> _programs;
    Applied _applied;
    std::uint32_t _usedArrays = 0; ///< a bit for each attribute
    // Null: the card has none
    PFNGLPOLYGONOFFSETCLAMPPROC _offsetWithin;
    PFNGLDRAWELEMENTSINSTANCEDBASEINSTANCEPROC _drawElementsFrom;
    PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC _drawArraysFrom;
    GLuint _arrays = 0, _viewBuffer = 0, _stagedBuffer = 0;
    GLuint _tables[3] = {}; ///< of leaves, of frames and of corners
    StreamBuffers _buffers;
};

} // namespace QRTInternal
