#pragma once

#include "opengl/gl/GL.h"
#include "opengl/meshes/Shape.h"

#include <cstdint>
#include <vector>

class QRT4x4Matrix;
struct QRTLeafLevels;
struct QRTLeafPiece;

namespace QRTInternal {

/// What only some levels of detail show has a row on the card, which chooses for each leaf: a view that turns changes no
/// list. Lists hold a leaf for all levels that it may show soon.
class LeafLevels
{
public:
    struct Span ///< of levels
    {
        std::uint32_t first, last;
    };

    LeafLevels();
    LeafLevels(const LeafLevels&) = delete;
    LeafLevels& operator=(const LeafLevels&) = delete;
    ~LeafLevels();

    std::uint32_t Enter(const QRTLeafLevels& levels, const QRTLeafPiece& piece); ///< its row. 0: all levels show it
    void Leave(std::uint32_t row);
    bool IsAtAny(std::uint32_t row, Span levels) const
    {
        return _spans[row].first <= levels.last && levels.first <= _spans[row].last;
    }
    void Update(); ///< sends what is new
    GLuint GetTexture() const { return _texture; }

private:
    std::vector<LevelRow> _rows;
    std::vector<Span> _spans; // of each of them
    std::vector<std::uint32_t> _free;
    bool _hasNew = true;
    GLuint _buffer = 0, _texture = 0;
};

/// Where some leaves of one frame stand before the eye. It tells which levels they may show until the eye has moved by a part
/// of its distance, or longer: until one of them may show others.
class LevelFrame
{
public:
    void Add(const View::Four& sphere); ///< round some of its leaves
    void Look(const Frame& frame, const View& view);
    bool HoldsFor(const Frame& frame, const View& view, float drift) const; ///< drift: how far leaves moved since
    LeafLevels::Span Choose(const QRTLeafLevels& levels, const View::Four& place);       ///< notes how long that holds
    static View::Four GetPlace(const QRTLeafLevels& levels, const QRT4x4Matrix& matrix); ///< its center, and its scale
    /// What the card will choose.
    static std::uint32_t Choose(const QRTLeafLevels& levels, const View::Four& place, const Frame& frame,
                                const View& view);

private:
    static View::Four GetDepth(const Frame& frame, const View& view);
    static float GetScale(const Frame& frame, const View& view);

    View::Four _depth = {};                 // before the eye, of a point in the frame
    float _tolerance = 0, _radiusShare = 0; // of the view
    float _scale = 1, _slack = 0;
    float _mostDepth = 0, _mostZoom = 0; // by which all may change, each alone: a distance, and a share
    std::array<float, 3> _low = {1, 1, 1}, _high = {-1, -1, -1}; // empty: no leaf has levels
};

} // namespace QRTInternal
