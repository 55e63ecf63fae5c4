/*
 * Keeps a screen polygon as a ring of held vertices, which the templates of VertexPolygon.h
 * simplify and fill with triangles. The merging polygon grows such a ring triangle by triangle,
 * and refuses one that would make the outline touch itself.
 */
#include "clipping/sections/QRTVisPolygon2D.h"

#include "clipping/sections/VertexPolygon.h"

using namespace QRTInternal;

namespace {

bool IsBetween(const QRTVisTriangle2DVertex& before, const QRTVisTriangle2DVertex& at,
               const QRTVisTriangle2DVertex& after)
{
    return IsOnLine(GetPlace(before), GetPlace(at), GetPlace(after));
}

} // namespace

void QRTVisPolygon2D::SetVertices(const Vertex* const* vertices, int count)
{
    // Old triangles must go first, since Triangulate would answer them again for the new vertices.
    Reset();
    _vertices = Hold(vertices, count);
}

void QRTVisPolygon2D::Reset()
{
    _triangles.clear();
    _vertices.clear();
}

void QRTVisPolygon2D::Simplify(int& changed)
{
    changed = QRTInternal::Simplify(_vertices, IsBetween);
}

HRESULT QRTVisPolygon2D::Triangulate(::list<Triangle>& triangles)
{
    return QRTInternal::Triangulate(_vertices, _triangles, triangles, IsBetween,
                                    [](auto... vertices) { return QRTMake<Triangle>(vertices...); });
}

void QRTVisMergingPolygon2D::AddTriangle(const Triangle* triangle, int& merged)
{
    merged = 0;
    if (!triangle || !triangle->GetVertex(0) || !triangle->GetVertex(1) || !triangle->GetVertex(2))
        return;
    const Vertex* const own[] = {triangle->GetVertex(0), triangle->GetVertex(1), triangle->GetVertex(2)};
    if (_vertices.empty()) {
        _vertices = Hold(own, 3);
        merged = 1;
        return;
    }
    const std::size_t count = _vertices.size();
    // Beside the shared side it closes a notch.
    const auto mayStand = [&](const Vertex& vertex, std::size_t side) {
        const auto isThere = [&](const QRTRef<const Vertex>& other) { return GetPlace(*other) == GetPlace(vertex); };
        const auto found = static_cast<std::size_t>(std::ranges::find_if(_vertices, isThere) - _vertices.begin());
        // The shared side runs from `side` to `side + 1`, so the places next to it are `side - 1`
        // and `side + 2`. With 6 vertices and side 0 these are 5 and 2; adding `count` first keeps
        // the unsigned number from going below 0.
        return found == count || found == (side + count - 1) % count || found == (side + 2) % count;
    };
    merged = Merge(_vertices, own, mayStand);
}
