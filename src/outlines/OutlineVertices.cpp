/*
 * Marks, for one eye, how the triangles round each vertex face and whether they close, so that
 * ForEachTriangle can pass over the rest of the body. AddFace must have run for all faces before
 * Join, which merges the marks of open vertices in one place. Two low bits of a mark gather the
 * facings; the sum above them is 0 where the triangles close.
 */
#include "outlines/OutlineVertices.h"

#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <cmath>

namespace QRTInternal {

/// The same for all vertices of one place, and another one for its mirror images.
inline std::uint32_t OutlineVertices::GetSummand(const float* vertex)
{
    // The two low bits stay free for the facing: sums and differences of such numbers never carry
    // into them.
    return HashPoint(QRTMathPointf(vertex)) & ~std::uint32_t{Both};
}

/// What is seen from its edge, or has no area, may lie on either side.
inline std::uint32_t OutlineVertices::GetFacing(const QRTMathPointf& a, const QRTMathPointf& b,
                                                const QRTMathPointf& c) const
{
    constexpr float Hair = 1e-10f; // square of a sine
    const auto isEdge = [this](const QRTMathVectorf& side) {
        return (std::abs(side.x) > _tolerance) | (std::abs(side.y) > _tolerance) | (std::abs(side.z) > _tolerance);
    };
    const QRTMathVectorf first = b - a, second = c - a, normal = first ^ second,
                         sight = _isPerspective ? a - _eye : _sight;
    const float turn = normal * sight;
    // Written as a negation so that a turn that isn't a number gives Both too.
    if (!(turn * turn > Hair * (normal * normal) * (sight * sight)) ||
        !(isEdge(first) & isEdge(second) & isEdge(c - b)) || IsSliver(a, first, second))
        return Both;
    return turn < 0 ? Seen : Unseen;
}

void OutlineVertices::AddFace(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    if (_buffers.empty() || _buffers.back().vertices != vertices) {
        const unsigned count = buffer.GetNumberOfVertices();
        _buffers.push_back({vertices, std::vector<std::uint32_t>(count)});
        _summands.resize(count);
        for (unsigned i = 0; i < count; ++i)
            _summands[i] = GetSummand(vertices + 3 * std::size_t{i});
    }
    _faces.push_back({&face, _buffers.size() - 1});
    std::uint32_t* const marks = _buffers.back().marks.data();
    const std::uint32_t* const summands = _summands.data();
    QRTInternal::ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
        const float *const a = vertices + i, *const b = vertices + j, *const c = vertices + k;
        const std::uint32_t facing = GetFacing(QRTMathPointf(a), QRTMathPointf(b), QRTMathPointf(c));
        const std::uint32_t ofA = summands[i / 3], ofB = summands[j / 3], ofC = summands[k / 3];
        const auto mark = [&](unsigned place, std::uint32_t sum) {
            marks[place / 3] = (marks[place / 3] + sum) | facing;
        };
        // Unsigned wrap-around is wanted. Round a vertex with neighbours p, q, r the triangles add
        // p - q, q - r and r - p, which makes 0.
        mark(i, ofB - ofC);
        mark(j, ofC - ofA);
        mark(k, ofA - ofB);
        return false;
    });
}

template <class Use>
void OutlineVertices::ForEachOpenVertex(Use use)
{
    for (Buffer& buffer : _buffers)
        for (std::size_t i = 0; i < buffer.marks.size(); ++i)
            if (buffer.marks[i] > Both)
                use(buffer.marks[i], buffer.vertices + 3 * i);
}

/// Places may share a sum by chance: then a few more edges may show.
void OutlineVertices::Join()
{
    constexpr std::size_t Room = 8;
    std::size_t count = 0;
    // Only vertices with a sum other than 0 take part. If there are none, sums is empty and getSum
    // is never called.
    ForEachOpenVertex([&](std::uint32_t, const float*) { ++count; });
    std::vector<std::uint32_t> sums(Room * count);
    const auto getSum = [&](const float* vertex) -> std::uint32_t& {
        // Scales a 32-bit hash to the table: with 80 entries, 0x80000000 gives 40.
        return sums[std::uint64_t{GetSummand(vertex)} * sums.size() >> 32];
    };
    ForEachOpenVertex([&](std::uint32_t mark, const float* vertex) {
        std::uint32_t& sum = getSum(vertex);
        sum = (sum + (mark & ~std::uint32_t{Both})) | (mark & Both);
    });
    // The entry is found by the vertex, so marks can be replaced meanwhile.
    ForEachOpenVertex([&](std::uint32_t& mark, const float* vertex) { mark = getSum(vertex); });
}

} // namespace QRTInternal
