#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "tessellation/ArcHeight.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/HalvedBody.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DRep.h"
#include "tessellation/SidesOfEdge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <unordered_map>
#include <vector>

using namespace QRTInternal;

namespace {

using Rim = QRTVizUV3DFace::Rim;

/// Of one face. They get new neighbours while sides are turned, so no EdgeTable tells where they meet.
class BorderTriangles
{
public:
    BorderTriangles(QRTVizUV3DFace& face, QRTVizVertexBuffer& buffer) : _face(face), _points(buffer.GetVertices())
    {
        std::vector<float> workRoom;
        const auto add = [this](const Rim& rim) { AddBorder(rim); };
        std::ranges::for_each(face.GetRims(), add);
        unsigned edgeCount;
        QRTVizUV3DEdge** const edges = face.GetEdges(edgeCount);
        for (unsigned i = 0; i < edgeCount; ++i)
            ForEachRim(*edges[i], face, buffer, workRoom, add);
    }

    /// Answers the sides of a plane face's border that still cross others.
    std::vector<Rim> Mend()
    {
        if (!_isRound)
            return {};
        ForEachTriangle(_face, [&](unsigned a, unsigned b, unsigned c, int) {
            _triangles.push_back({a / FloatsOfVertex, b / FloatsOfVertex, c / FloatsOfVertex});
            return false;
        });
        _up = FindUp();
        std::vector<bool> isCrossedAt;
        for (const Triangle& triangle : _triangles) {
            const bool isOver = IsTurnedOver(triangle);
            for (std::size_t i = 0; i < 3; ++i) {
                const std::uint32_t at = triangle[i], next = triangle[(i + 1) % 3], last = triangle[(i + 2) % 3];
                if (!isOver && !IsCrossed(at, next, last) && !IsCrossed(at, last, next))
                    continue;
                isCrossedAt.resize(std::max<std::size_t>(isCrossedAt.size(), at + 1));
                isCrossedAt[at] = true;
            }
        }
        if (isCrossedAt.empty())
            return {};
        _sides.reserve(3 * _triangles.size());
        for (std::size_t t = 0; t < _triangles.size(); ++t) {
            AddSides(t);
            if (std::ranges::any_of(_triangles[t], [&](std::uint32_t vertex) {
                    return vertex < isCrossedAt.size() && isCrossedAt[vertex];
                }))
                LookAtSides(t);
        }
        for (std::size_t stepsLeft = 64 * _triangles.size(); !_toLookAt.empty() && stepsLeft > 0; --stepsLeft) {
            const auto [from, to] = _toLookAt.back();
            _toLookAt.pop_back();
            TurnSide(from, to);
        }
        QRTViz3DFaceTrianglesIterator indices(_face);
        for (unsigned i = 0; i < indices.GetNbIndices(); ++i)
            indices.SetIndex(i, _triangles[i / 3][i % 3]);
        return FindLongSides();
    }

private:
    using Triangle = std::array<std::uint32_t, 3>;
    static constexpr double Flat = 1e-4; // a sine

    static std::uint64_t GetKey(std::uint32_t from, std::uint32_t to) { return std::uint64_t{from} << 32 | to; }
    static bool IsAcross(const QRTMathVector& normal, const QRTMathVector& way)
    {
        return std::abs(normal * way) <= Flat * normal.Length() * way.Length();
    }
    QRTMathVector GetWay(std::uint32_t from, std::uint32_t to) const
    {
        return PointAt(_points + Dimension * to) - PointAt(_points + Dimension * from);
    }

    void AddBorder(const Rim& rim)
    {
        const auto [first, last] = rim.vertices;
        const QRTMathVector way = GetWay(first, last);
        QRTMathVector atFirst(rim.tangents[0]), atLast(rim.tangents[1]);
        FillTangentsAtCorners(way, atFirst, atLast);
        _border[GetKey(first, last)] = way * atFirst < 0 ? -atFirst : atFirst;
        _border[GetKey(last, first)] = way * atLast > 0 ? -atLast : atLast;
        _isRound |= std::max((way ^ atFirst).Length(), (way ^ atLast).Length()) > Flat * way.Length();
    }
    void AddSides(std::size_t t)
    {
        for (std::size_t i = 0; i < 3; ++i)
            _sides[GetKey(_triangles[t][i], _triangles[t][(i + 1) % 3])] = t;
    }
    void LookAtSides(std::size_t t)
    {
        for (std::size_t i = 0; i < 3; ++i)
            _toLookAt.push_back({_triangles[t][i], _triangles[t][(i + 1) % 3]});
    }

    /// Whether the border that runs from `at` to the third vertex begins beyond the side to `other`.
    bool IsCrossed(std::uint32_t at, std::uint32_t other, std::uint32_t third, double least = 0) const
    {
        const auto tangent = _border.find(GetKey(at, third));
        if (tangent == _border.end() || _border.contains(GetKey(at, other)))
            return false;
        const QRTMathVector side = GetWay(at, other), normal = GetWay(at, third) ^ side;
        return (tangent->second ^ side) * normal <= -least * side.Length() * normal.Length() &&
               IsAcross(normal, tangent->second);
    }

    QRTMathVector FindUp() const
    {
        QRTMathVector up;
        double slope = 0;
        for (const Triangle& triangle : _triangles)
            up += GetNormal(triangle);
        for (const Triangle& triangle : _triangles)
            slope += (GetNormal(triangle) ^ up).Length();
        return slope <= Flat * up.SquaredLength() ? up : QRTMathVector();
    }
    QRTMathVector GetNormal(const Triangle& triangle) const
    {
        return GetWay(triangle[0], triangle[1]) ^ GetWay(triangle[0], triangle[2]);
    }
    bool IsTurnedOver(const Triangle& triangle) const { return GetNormal(triangle) * _up < 0; }

    std::vector<Rim> FindLongSides() const
    {
        constexpr double Seen = 2e-3; // a sine: a border that only touches a side is fine
        std::vector<Rim> sides;
        for (const Triangle& triangle : _triangles)
            for (std::size_t i = 0; i < 3 && _up.SquaredLength() > 0; ++i) {
                const std::uint32_t a = triangle[i], b = triangle[(i + 1) % 3], c = triangle[(i + 2) % 3];
                const auto atFirst = _border.find(GetKey(a, b)), atLast = _border.find(GetKey(b, a));
                if (atFirst != _border.end() &&
                    (IsTurnedOver(triangle) || IsCrossed(a, c, b, Seen) || IsCrossed(b, c, a, Seen)))
                    sides.push_back({{a, b}, {QRTMathVectorf(atFirst->second), QRTMathVectorf(atLast->second)}});
            }
        return sides;
    }

    /// To the other diagonal of its two triangles, if fewer sides are crossed then, or as many and the triangles are less pointed.
    void TurnSide(std::uint32_t a, std::uint32_t b)
    {
        const auto here = _sides.find(GetKey(a, b)), beyond = _sides.find(GetKey(b, a));
        if (here == _sides.end() || beyond == _sides.end() || _border.contains(GetKey(a, b)))
            return;
        const std::size_t t = here->second, u = beyond->second;
        const auto getThird = [&](const Triangle& all) { return all[0] ^ all[1] ^ all[2] ^ a ^ b; };
        const std::uint32_t c = getThird(_triangles[t]), d = getThird(_triangles[u]);
        const QRTMathVector ca = GetWay(c, a), cb = GetWay(c, b), da = GetWay(d, a), db = GetWay(d, b),
                            way = GetWay(c, d), normal = ca ^ cb;
        const bool isOver = IsTurnedOver(_triangles[t]), isBeyondOver = IsTurnedOver(_triangles[u]);
        if (isOver || isBeyondOver) { // a vertex came to lie beyond the side that it sees at an obtuse angle
            if ((isOver && ca * cb < 0) || (isBeyondOver && da * db < 0))
                Turn(a, b, c, d, t, u);
            return;
        }
        if (!IsAcross(normal, way) || (ca ^ way) * normal <= 0 || (way ^ cb) * normal <= 0)
            return;
        const auto countCrossed = [this](std::uint32_t from, std::uint32_t to, std::uint32_t left,
                                         std::uint32_t right) {
            return IsCrossed(from, to, left) + IsCrossed(from, to, right) + IsCrossed(to, from, left) +
                   IsCrossed(to, from, right);
        };
        const int before = countCrossed(a, b, c, d), after = countCrossed(c, d, a, b);
        const bool arePointed = ca * cb * (da ^ db).Length() + da * db * normal.Length() < 0;
        if (after > before || (after == before && !arePointed))
            return;
        Turn(a, b, c, d, t, u);
    }
    void Turn(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d, std::size_t t, std::size_t u)
    {
        _sides.erase(GetKey(a, b));
        _sides.erase(GetKey(b, a));
        _triangles[t] = {c, a, d};
        _triangles[u] = {d, b, c};
        for (const std::size_t turned : {t, u}) {
            AddSides(turned);
            LookAtSides(turned);
        }
    }

    QRTVizUV3DFace& _face;
    const float* const _points;
    std::unordered_map<std::uint64_t, QRTMathVector> _border; // its tangents, by a vertex and the next one
    bool _isRound = false;
    QRTMathVector _up; // across the face; null: it isn't plane
    std::vector<Triangle> _triangles;
    std::unordered_map<std::uint64_t, std::size_t> _sides; // which triangle runs from a vertex to another
    std::vector<std::array<std::uint32_t, 2>> _toLookAt;   // sides that may be turned
};

} // namespace

/// A round border reaches beyond its chords. It crosses sides of triangles that leave it too flatly, and the refined face would
/// be folded there: such triangles take their other diagonal where they are flat, which keeps their shape. Where a plane face
/// has no room for that, between two bores or a bore and the face's end, the border gets more points.
void QRTVizUV3DRep::KeepSidesOffBorders()
{
    constexpr int MostHalvings = 6;
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    for (int halvings = 0; faces; ++halvings) {
        std::vector<Rim> tooLong;
        for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i)
            std::ranges::copy(
                BorderTriangles(static_cast<QRTVizUV3DFace&>(*faces->GetPrimitive(i)), *GetVertexBuffer()).Mend(),
                std::back_inserter(tooLong));
        if (tooLong.empty() || halvings == MostHalvings)
            return;
        const QRTRef<QRTVizVertexBuffer> finer = HalvedBody(*this).HalveBorder(tooLong);
        if (!finer)
            return;
        SetVertexBuffer(finer.Get());
        JoinFaces();
    }
}
