#pragma once

#include "basics/NumberTable.h"
#include "opengl/meshes/Shape.h"

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace QRTInternal {

/// What the calls of a round name by its number: the shapes, how they look, and where they stand; and the points and corners
/// of shapes that don't stay on the card. It all goes there with the next flush, which ends the round.
class Stage
{
public:
    std::uint32_t AddFrame(const WayToEye& toEye);                  ///< what leaves stand in
    std::uint32_t AddLeaf(const Affine& place, bool isCut = false); ///< a plane goes through it
    std::uint32_t AddLook(const Look& look);
    const Look& GetLook(std::uint32_t number) const { return _looks[number]; }
    std::uint32_t AddShape(const void* key, const Shape& shape);
    std::uint32_t FindShape(const void* key) const; ///< Shape::None: not in this round
    /// Both become one, if the points of the second one were staged behind those of the first.
    bool Join(std::uint32_t shape, const Shape& next);
    const Shape& GetShape(std::uint32_t number) const { return number == Passing ? _passing : _shapes[number]; }

    /// While one lives, a shape is there until the next one is added: for who looks at each once, and may see millions.
    class OneByOne
    {
    public:
        explicit OneByOne(Stage& stage) : _stage(stage) { _stage._isOneByOne = true; }
        OneByOne(const OneByOne&) = delete;
        OneByOne& operator=(const OneByOne&) = delete;
        ~OneByOne() { _stage._isOneByOne = false; }

    private:
        Stage& _stage;
    };

    // Room to be filled before the next call
    std::span<ShapePoint> AddPoints(std::size_t count, Shape& shape);
    std::span<std::uint32_t> AddCorners(std::size_t count, Shape& shape); ///< after the shape's normal, if it has one
    std::span<View::Four> AddTints(std::size_t count, Shape& shape);      ///< after the shape's points
    std::span<ShapePoint> AddPoints(const float* places, std::size_t count, int dimension, Shape& shape);
    void AddCorners(std::span<const std::uint32_t> corners, Shape& shape);

    bool IsFull(std::size_t mostTexels) const; ///< of a texture that has to hold it
    void Clear();
    void Rest(); ///< after a pass: room that the last ones didn't need goes

    // What goes to the card
    const std::vector<Affine>& GetLeaves() const { return _leaves; }
    const std::vector<std::uint32_t>& GetCutLeaves() const { return _areCut; } ///< 1 for each that is
    const std::vector<Frame>& GetFrames() const { return _frames; }
    const std::vector<ShapePoint>& GetPoints() const { return _points; }
    const std::vector<std::uint32_t>& GetCorners() const { return _corners; }
    const std::vector<View::Four>& GetTints() const { return _tints; }

private:
    std::vector<Affine> _leaves;
    std::vector<std::uint32_t> _areCut;
    std::vector<Frame> _frames;
    std::vector<Look> _looks;
    static constexpr std::uint32_t Passing = Shape::None - 1;

    std::vector<Shape> _shapes;
    Shape _passing;
    bool _isOneByOne = false;
    NumberTable _shapesByKey;
    std::vector<ShapePoint> _points;
    std::vector<std::uint32_t> _corners;
    std::vector<View::Four> _tints;
    std::size_t _mostRows = 0; ///< points or corners of a round, since …
    int _restCount = 0;
};

} // namespace QRTInternal
