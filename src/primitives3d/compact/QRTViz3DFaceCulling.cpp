/*
 * Tells whether any part of a face shows in a render whose scene is cut to a box. DetailCulling
 * finds the lists in the block and asks CutFace about them, first corner by corner, then triangle
 * by triangle. It stops at the first hit and changes nothing in the face.
 */
#include "foundation/QRTRender.h"
#include "primitives3d/compact/FaceLists.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>

using namespace QRTInternal;

namespace {

/// The corners of a face, and a render whose scene is cut to a box. Packed faces stay packed, because other renders may be
/// reading them: the render takes whole strips and fans only of places.
class CutFace
{
public:
    // Keeps references only, so the render and the indices must outlive this object.
    CutFace(QRTRender& render, const float* vertices, const PackedIndices& indices, bool isPacked)
        : _render(render), _vertices(vertices), _indices(indices), _isPacked(isPacked)
    {}

    bool SeesOneOf(std::size_t first, std::size_t count) const
    {
        for (std::size_t i = first; i < first + count; ++i)
            if (const float* const point = GetPoint(i); _render.IsDrawable(point[0], point[1], point[2]))
                return true;
        return false;
    }

    bool TouchesTriangle(std::size_t a, std::size_t b, std::size_t c) const
    {
        // The render takes the three corners as nine floats in a row, while in the buffer they may
        // lie far apart.
        float triangle[9];
        std::copy_n(GetPoint(a), 3, triangle);
        std::copy_n(GetPoint(b), 3, triangle + 3);
        std::copy_n(GetPoint(c), 3, triangle + 6);
        return _render.CheckTriangleVersusBox(triangle, nullptr, 0);
    }

    bool TouchesStrip(std::size_t first, unsigned length) const
    {
        if (!_isPacked)
            return _render.CheckTriangleStripVersusBox(_vertices, static_cast<int>(length), _indices.GetAddress(first),
                                                       static_cast<int>(_indices.GetType()), nullptr, 0);
        // Each index with the next two makes a triangle, so a strip of 5 has three. Adding 2 on
        // the left, rather than subtracting on the right, keeps lengths below 2 from wrapping
        // round.
        for (std::size_t i = first; i + 2 < first + length; ++i)
            if (TouchesTriangle(i, i + 1, i + 2))
                return true;
        return false;
    }

    bool TouchesFan(std::size_t first, unsigned length) const
    {
        if (!_isPacked)
            return _render.CheckTriangleFanVersusBox(_vertices, static_cast<int>(length), _indices.GetAddress(first),
                                                     static_cast<int>(_indices.GetType()), nullptr, 0);
        // All triangles share the first corner: a fan of 5 gives 0-1-2, 0-2-3 and 0-3-4.
        for (std::size_t i = first + 1; i + 1 < first + length; ++i)
            if (TouchesTriangle(first, i, i + 1))
                return true;
        return false;
    }

private:
    const float* GetPoint(std::size_t i) const
    {
        // A packed index is the number of a vertex and is multiplied by three, while a place
        // already counts floats.
        return _vertices + (_isPacked ? FloatsOfVertex : 1) * std::size_t{_indices.Get(i)};
    }

    QRTRender& _render;
    const float* _vertices;
    const PackedIndices& _indices;
    bool _isPacked;
};

} // namespace

/// First whether the render sees one of the vertices, then whether its box touches one of the triangles between them.
int QRTViz3DFace::DetailCulling(QRTRender* render)
{
    const QRTVizVertexBuffer* const buffer = render ? render->GetCurrentVertexBuffer() : nullptr;
    const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
    // Without a render, a buffer or vertices there is nothing to test, and the answer is 0.
    if (!vertices)
        return 0;
    const Lists lists = GetLists();
    const Size size = lists.GetSize();
    const PackedIndices indices = lists.GetIndices();
    const CutFace face(*render, vertices, indices, IsPacked());
    // These are positions among all indices of the face. Two triangles, strips of 4 and 5 and a
    // fan put the strips at 6 and the fans at 15.
    const std::size_t strips = std::size_t{3} * lists.triangleCount, fans = strips + size.stripIndexCount;
    // One visible corner settles it. The tests below are for triangles that cross the box though
    // all their corners lie outside.
    if (face.SeesOneOf(0, strips) || face.SeesOneOf(fans, size.fanIndexCount) ||
        face.SeesOneOf(strips, size.stripIndexCount))
        return 1;

    for (std::size_t i = 0; i < strips; i += 3)
        if (face.TouchesTriangle(i, i + 1, i + 2))
            return 1;
    std::size_t first = fans;
    // The step adds the length of the fan just tested before `i` moves on, so `first` stays at the
    // start of fan `i`.
    for (unsigned i = 0; i < lists.fanCount; first += lists.fanLengths[i++])
        if (face.TouchesFan(first, lists.fanLengths[i]))
            return 1;
    // Goes back to the strips, which lie before the fans.
    first = strips;
    for (unsigned i = 0; i < lists.stripCount; first += lists.stripLengths[i++])
        if (face.TouchesStrip(first, lists.stripLengths[i]))
            return 1;
    return 0;
}
