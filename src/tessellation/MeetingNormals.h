#pragma once

#include "geometry/BoxRound.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/PointNumbers.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace QRTInternal {

/// The normals of the triangles that meet at a point, in the order in which they came. At the tip of a cone there are thousands:
/// then each is compared with few of them.
class MeetingNormals
{
public:
    std::uint32_t Add(const QRTMathVectorf& normal, float tolerance); ///< its number: that of an earlier one within it
    const QRTMathVectorf& operator[](std::uint32_t number) const { return _normals[number]; }
    /// The one with the largest scalar product, of several the first. There is one.
    const QRTMathVectorf& GetNearest(const QRTMathVectorf& direction) const;

private:
    struct Box : BoxRound<QRTMathVectorf>
    {
        std::uint32_t first = ~0u; ///< of its normals

        float GetMost(const QRTMathVectorf& direction) const;
    };
    struct Tree ///< each box holds the two at twice its number
    {
        std::vector<std::uint32_t> order;
        std::vector<Box> boxes;
    };
    struct Nearest;

    void Divide(Tree& tree, std::size_t box, std::size_t begin, std::size_t end) const;
    void Search(std::size_t box, std::size_t begin, std::size_t end, Nearest& nearest) const;

    std::vector<QRTMathVectorf> _normals;
    std::unique_ptr<PlaceNumbers> _joiner; ///< of many
    mutable std::unique_ptr<Tree> _tree;   ///< of many, since they were asked for
};

} // namespace QRTInternal
