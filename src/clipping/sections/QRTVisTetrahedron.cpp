#include "clipping/sections/QRTVisTetrahedron.h"

#include "clipping/sections/QRTVisPolyhedronVertex.h"

#include <algorithm>
#include <bit>
#include <cmath>

QRTVisTetrahedron* QRTVisTetrahedron::Create(Vertex* a, Vertex* b, Vertex* c, Vertex* d)
{
    Vertex* const vertices[] = {a, b, c, d};
    return Create(vertices);
}

QRTVisTetrahedron* QRTVisTetrahedron::Create(Vertex* const vertices[4])
{
    for (int i = 0; i < 4; ++i)
        if (!vertices[i] || std::count(vertices, vertices + i, vertices[i]) > 0)
            return nullptr;
    return new QRTVisTetrahedron(vertices);
}

QRTVisTetrahedron::QRTVisTetrahedron(Vertex* const vertices[4])
{
    std::copy_n(vertices, 4, _vertices.begin());
    for (const Vertex* vertex : _vertices)
        vertex->AddRef();
}

QRTVisTetrahedron::~QRTVisTetrahedron()
{
    for (const Vertex* vertex : _vertices)
        vertex->Release();
}

int QRTVisTetrahedron::ComputeValidity(const Vertex* const vertices[4])
{
    constexpr double Least = 2e-4;
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k <= i; ++k)
            if (!vertices[i] ||
                (k < i && (vertices[i]->GetVertex() - vertices[k]->GetVertex()).SquaredLength() < Least * Least))
                return 0;
    return 1;
}

double QRTVisTetrahedron::GetVolume() const
{
    const QRTMathPoint& tip = _vertices[0]->GetVertex();
    const auto getEdge = [&](int i) { return _vertices[i]->GetVertex() - tip; };
    return std::abs((getEdge(1) ^ getEdge(2)) * getEdge(3)) / 6;
}

int QRTVisTetrahedron::BelongToPolyhedron(const Vertex* vertex) const
{
    const auto found = std::ranges::find(_vertices, vertex);
    return found == _vertices.end() ? 0 : 1 << (found - _vertices.begin());
}

QRTVisTetrahedron::Vertex* QRTVisTetrahedron::GetVertex(int i, HRESULT& result) const
{
    result = 0 <= i && i < 4 ? S_OK : E_FAIL;
    return result == S_OK ? _vertices[i] : nullptr;
}

HRESULT QRTVisTetrahedron::GetOthersVertices(int face, Vertex* others[3]) const
{
    if (face < 0 || face > 3)
        return E_FAIL;
    for (int i = 0; i < 4; ++i)
        if (i != face)
            *others++ = _vertices[i];
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetOthersVertices(const Vertex* vertex, Vertex* others[3]) const
{
    return GetOthersVertices(static_cast<int>(std::ranges::find(_vertices, vertex) - _vertices.begin()), others);
}

HRESULT QRTVisTetrahedron::GetFaceNumFromVertices(const Vertex* a, const Vertex* b, const Vertex* c, int& face) const
{
    face = -1;
    constexpr unsigned All = 15;
    const int first = BelongToPolyhedron(a), second = BelongToPolyhedron(b), third = BelongToPolyhedron(c);
    if (!first || !second || !third || first == second || second == third || third == first)
        return E_FAIL;
    face = std::countr_zero(All - static_cast<unsigned>(first | second | third));
    return S_OK;
}

int QRTVisTetrahedron::IsAdjacentToEdge(const Vertex* from, const Vertex* to) const
{
    return from != to && IsAdjacentToVertex(from) && IsAdjacentToVertex(to);
}

HRESULT QRTVisTetrahedron::GetAdjacentTetrahedron(int face, QRTVisTetrahedron*& neighbour) const
{
    if (face < 0 || face > 3)
        return E_FAIL;
    neighbour = _neighbours[face];
    return S_OK;
}

HRESULT QRTVisTetrahedron::SetAdjacentTetrahedron(int face, QRTVisTetrahedron* neighbour)
{
    if (face < 0 || face > 3)
        return E_FAIL;
    _neighbours[face] = neighbour;
    return S_OK;
}

QRTVisTetrahedron* QRTVisTetrahedron::GetAdjacentTetrahedronFromFace(int face) const
{
    return 0 <= face && face < 4 ? _neighbours[face] : nullptr;
}

QRTVisTetrahedron* QRTVisTetrahedron::GetAdjacentTetrahedronFromOppositeVertex(const Vertex* vertex) const
{
    const auto found = std::ranges::find(_vertices, vertex);
    return found == _vertices.end() ? nullptr : _neighbours[found - _vertices.begin()];
}

unsigned QRTVisTetrahedron::GetNumberOfNeighbour() const
{
    return static_cast<unsigned>(4 - std::ranges::count(_neighbours, nullptr));
}

HRESULT QRTVisTetrahedron::SetZoneNum(int zone)
{
    _zone = zone;
    return S_OK;
}

HRESULT QRTVisTetrahedron::GetZoneNum(int& zone) const
{
    zone = _zone;
    return S_OK;
}
