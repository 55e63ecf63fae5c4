#pragma once

#include "geometry/BoxRound.h"
#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/PrimitivePieces.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <utility>
#include <vector>

class QRT3DViewport;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// A piece of a ray, from end to end.
struct RaySegment
{
    QRTMathPointf from, to;
};

/// What lies so near to a plane, with a normal of length 1.
struct PlaneSlice
{
    QRTMathVectorf normal;
    float offset, reach;
};

/// Boxes over the triangles of a large face, so that a ray is tested against a few of them:
///
///     groups of 8   ─┬─────────┬ …          until one holds all
///     blocks         ▦▦▦▦▦▦▦▦  ▦▦▦▦▦▦▦▦ …   of 16 triangles that follow each other in the face
///
/// Neighbours in a face mostly lie together, and nothing is moved. Where they don't, as in data from scanners, the blocks
/// take them in an order of their own, which costs 4 bytes a triangle.
///
/// The boxes are made when somebody asks, slice by slice where there is a WorkSlice, and kept until the face, its indices or
/// the vertices change.
class FaceBoxes
{
public:
    /// Null: the face is small, and all of it is looked at as fast.
    static const FaceBoxes* Get(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer);
    bool IsReady() const { return _step == Done; }

    static void Forget(const QRTViz3DFace& face);
    static void Forget(const QRTVizVertexBuffer& buffer);

    /// use(i, j, k, number), as ForEachTriangle does, for those that one of the segments may meet, or that may lie in the
    /// window. `where`: a span of RaySegments, a QRT3DViewport or a PlaneSlice.
    ///
    /// `sight`: some of those that come first in this direction are used before all others, and then once more in their turn. Who
    /// looks for the first one knows about how far it is from then on. Null: none are.
    template <class Lists, class Use, class Where = std::span<const RaySegment>>
    bool ForEachNear(const Lists& lists, const Where& where, Use use, const QRTMathVectorf* sight = nullptr) const
    {
        std::vector<std::uint32_t> blocks;
        FindBlocks(where, blocks);
        if (sight && blocks.size() > 1 && ForEachOf({FindFirst(blocks, *sight)}, lists, use))
            return true;
        return ForEachOf(blocks, lists, use);
    }

    /// The same for those that may reach so near to the point, the nearest first. `use` may shorten the reach as it goes.
    template <class Lists, class Use>
    bool ForEachAround(const Lists& lists, const QRTMathPointf& point, const float& reach, Use use) const
    {
        for (const auto& [distance, block] : FindBlocksAround(point, reach))
            if (distance > reach)
                break;
            else if (ForEachOf({block}, lists, use))
                return true;
        return false;
    }

private:
    static constexpr std::size_t BlockSize = 16, GroupSize = 8, FromTriangles = 256;

    using Box = BoxRound<QRTMathPointf>;
    struct Registry;
    static Registry& GetRegistry();
    friend struct std::default_delete<FaceBoxes>;
    ~FaceBoxes();

    /// What is still to do. Each step goes on where it was left.
    enum Step { Measuring, MakingKeys, Sorting, MeasuringSorted, Done };
    struct Sort;

    FaceBoxes();
    template <class Lists>
    void Prepare(const Lists& lists, const float* vertices, unsigned floatCount);
    template <class Lists>
    bool Measure(const Lists& lists, const float* vertices, unsigned floatCount); ///< false: the slice is over
    template <class Lists>
    bool MakeKeys(const Lists& lists, const float* vertices, unsigned floatCount);
    bool SortKeys();
    template <class Lists>
    bool MeasureSorted(const Lists& lists, const float* vertices, unsigned floatCount);
    bool IsStrewn() const;
    void AddGroups();

    template <class Lists, class Use>
    bool ForEachOf(const std::vector<std::uint32_t>& blocks, const Lists& lists, Use& use) const
    {
        if (_order.empty()) {
            for (const std::uint32_t block : blocks) {
                TriangleCursor start = GetStart(block);
                if (lists.ForEachFrom(start, BlockSize, use))
                    return true;
            }
            return false;
        }
        std::vector<std::uint32_t> triangles = GetTriangles(blocks);
        for (const std::uint32_t triangle : triangles)
            if (lists.UseTriangle(triangle, use))
                return true;
        return false;
    }

    TriangleCursor GetStart(std::uint32_t block) const;
    std::vector<std::uint32_t> GetTriangles(const std::vector<std::uint32_t>& blocks) const; ///< ascending
    void FindBlocks(std::span<const RaySegment> segments, std::vector<std::uint32_t>& blocks) const;
    void FindBlocks(const QRT3DViewport& window, std::vector<std::uint32_t>& blocks) const;
    void FindBlocks(const PlaneSlice& slice, std::vector<std::uint32_t>& blocks) const;
    std::vector<std::pair<float, std::uint32_t>> FindBlocksAround(const QRTMathPointf& point, float reach) const;
    std::uint32_t FindFirst(const std::vector<std::uint32_t>& blocks, const QRTMathVectorf& sight) const;
    template <class Meets>
    void AddBlocks(Meets meets, std::vector<std::uint32_t>& blocks) const;

    std::vector<std::vector<Box>> _levels; // the blocks first, one box last
    std::size_t _plainBlocks = 0;          // that begin with single triangles …
    std::vector<TriangleCursor> _starts;   // … and where all later ones do
    std::vector<std::uint32_t> _order;     // of the triangles; empty: theirs

    Step _step = Measuring;
    TriangleCursor _next;
    std::unique_ptr<Sort> _sort;
};

/// ForEachTriangle for those of a face that may lie near, `where` and `sight` as in FaceBoxes. While boxes are still being made,
/// there are none: the next time will know.
template <class Where, class Use>
bool ForEachTriangleNear(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer, const Where& where, Use use,
                         const QRTMathVectorf* sight = nullptr)
{
    const FaceBoxes* const boxes = FaceBoxes::Get(face, buffer);
    if (!boxes)
        return ForEachTriangle(face, use);
    return boxes->IsReady() &&
           WithTriangleLists(face, [&](const auto& lists) { return boxes->ForEachNear(lists, where, use, sight); });
}

} // namespace QRTInternal
