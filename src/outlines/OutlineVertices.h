#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/PrimitivePieces.h"

#include <algorithm>
#include <cstdint>
#include <vector>

class QRTVizVertexBuffer;

namespace QRTInternal {

/// Tells for one eye which vertices of a body may lie on its outline: those with a triangle that is seen and one that isn't,
/// and those of free borders. They are few, so who looks once needs only the edges between them.
///
/// Each vertex sums up its neighbours: the triangles round it add the one where they go on, and take away the one from which
/// they come. Nothing remains where they close, also between faces, once the vertices of one place are summed up together.
class OutlineVertices
{
public:
    OutlineVertices(bool isPerspective, const QRTMathPointf& eye, const QRTMathVectorf& sight, float tolerance)
        : _eye(eye), _sight(sight), _tolerance(tolerance), _isPerspective(isPerspective)
    {}

    void AddFace(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer);
    void Join(); ///< after the last one

    /// Of a face, by its number: use(places of three vertices, for each edge that leaves one whether it may show).
    template <class Use>
    void ForEachTriangle(std::size_t face, Use use) const
    {
        const auto& [lists, buffer] = _faces[face];
        const auto mayShow = [&marks = _buffers[buffer].marks](unsigned place) { return marks[place / 3] >= Both; };
        QRTInternal::ForEachTriangle(*lists, [&](unsigned i, unsigned j, unsigned k, int) {
            const bool a = mayShow(i), b = mayShow(j), c = mayShow(k);
            if (a + b + c >= 2)
                use({static_cast<int>(i), static_cast<int>(j), static_cast<int>(k)}, {a && b, b && c, c && a});
            return false;
        });
    }

private:
    enum Facing : std::uint32_t { Seen = 1, Unseen, Both }; ///< the low bits of a mark; the sum stands above them

    struct Buffer
    {
        const float* vertices;
        std::vector<std::uint32_t> marks;
    };
    struct Face
    {
        QRTViz3DFace* lists;
        std::size_t buffer;
    };

    static std::uint32_t GetSummand(const float* vertex);
    std::uint32_t GetFacing(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c) const;
    template <class Use>
    void ForEachOpenVertex(Use use);

    QRTMathPointf _eye;
    QRTMathVectorf _sight;
    float _tolerance;
    bool _isPerspective;
    std::vector<Buffer> _buffers;
    std::vector<std::uint32_t> _summands; // of the vertices of the last one
    std::vector<Face> _faces;
};

} // namespace QRTInternal
