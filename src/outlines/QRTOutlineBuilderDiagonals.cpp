/*
 * Swaps the diagonal shared by two triangles for the one between their other corners, where it
 * folds against the surface round it. The constructor lists the edges of each triangle and
 * measures the fold at each edge. Turn reads these tables in rounds, and each swap updates them
 * along with the builder's planes and edges. Where a swapped diagonal bends is just noted
 * meanwhile: edges are split there at the end, since the tables have no entries for new ones.
 */
#include "outlines/QRTOutlineBuilder.h"

#include "threads/ForAll.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

using QRTInternal::ForAllStretches;

/// Two triangles of a smooth surface have four corners, which another pair would join as well: that with the other diagonal. One of
/// both diagonals runs over the surface, and the other one under it.
class QRTOutlineBuilder::Diagonals
{
public:
    explicit Diagonals(QRTOutlineBuilder& builder)
        : _builder(builder), _edgesOf(builder._planes.size(), {None, None, None, None}), _folds(builder._edges.size())
    {
        // A triangle with more than four edges loses the rest, but a filled fourth place is enough
        // for FoldsAgainstSurface to leave it alone.
        for (int i = 0; i < GetCount(); ++i)
            for (const std::uint32_t triangle : builder._edges[i].triangles)
                if (triangle != NoTriangle)
                    if (const auto place = std::ranges::find(_edgesOf[triangle], None);
                        place != _edgesOf[triangle].end())
                        *place = i;
        ForAllStretches(_folds.size(), [this](std::size_t begin, std::size_t end) {
            for (std::size_t i = begin; i < end; ++i)
                _folds[i] = FindFold(static_cast<int>(i));
        });
    }

    void Turn() ///< those that fold against the surface round them
    {
        // A swap changes the folds of the sides round it, so edges that were passed over may
        // qualify in the next round.
        constexpr int MostRounds = 8;
        bool goesOn = true;
        for (int round = 0; goesOn && round < MostRounds; ++round) {
            goesOn = false;
            for (int i = 0; i < GetCount(); ++i)
                goesOn |= FoldsAgainstSurface(i) && Turn(i);
        }
        // The copy keeps the old second end, which the other half needs. An edge that was swapped
        // twice has one entry, its last bend, and is split once.
        for (const auto& [edge, bend] : _bends) {
            const std::uint32_t point = _builder._points.Find(bend);
            const Edge whole = _builder._edges[edge];
            _builder._edges[edge].ends[1] = point;
            _builder._edges.push_back({{point, whole.ends[1]}, whole.triangles, whole.isTwisted});
        }
    }

private:
    static constexpr int None = -1;
    using Edges = std::array<int, 4>; // the last one only where neighbours split a side

    int GetCount() const { return static_cast<int>(_builder._edges.size()); }
    QRTMathPointf GetEnd(int edge, int end) const { return _builder.GetEnd(edge, end); }
    static float GetDistance(const QRTMathPointf& a, const QRTMathPointf& b) { return (b - a) * (b - a); }

    /// How far the triangles beside it part, below 0 where they fold inwards. 0: nobody knows, or it is sharp.
    float FindFold(int edge) const
    {
        if (_builder._edges[edge].IsBorder())
            return 0;
        const auto [a, b] = _builder._edges[edge].triangles;
        const Plane &first = _builder._planes[a], &second = _builder._planes[b];
        // Over a ridge each middle lies below the other's plane, so both terms are negative
        // whatever the lengths of the normals, and the fold gets positive. Its size is the
        // distance of the unit normals: about 0.1 for 0.1 radians.
        const float height = (first.normal - second.normal) * (second.middle - first.middle);
        QRTMathVectorf ofFirst = first.normal, ofSecond = second.normal;
        ofFirst.Normalize();
        ofSecond.Normalize();
        return QRTInternal::IsSharp(ofFirst, ofSecond) ? 0 : std::copysign((ofSecond - ofFirst).Length(), -height);
    }

    bool FoldsAgainstSurface(int edge) const
    {
        constexpr float Even = 0.05f; // of its own fold: rounding bends planes
        const float fold = _folds[edge];
        const auto& triangles = _builder._edges[edge].triangles;
        if (fold == 0 || _builder.GetOwner(triangles[0]) != _builder.GetOwner(triangles[1]))
            return false;
        // Neighbours that bend the other way have negative ratios, which add up here. With a fold
        // of 0.1, four sides at -0.03 give 1.2 and it qualifies; at -0.02 they give 0.8 and it
        // doesn't.
        float around = 0;
        for (const std::uint32_t triangle : triangles) {
            const Edges& edges = _edgesOf[triangle];
            if (edges[2] == None || edges[3] != None)
                return false;
            for (const int other : edges)
                if (other != edge && other != None) {
                    const float ofOther = _folds[other] / fold;
                    if (ofOther > Even)
                        return false;
                    around -= ofOther;
                }
        }
        return around > 1;
    }

    QRTMathPointf GetApex(std::uint32_t triangle, int edge) const
    {
        // The middle is a third of the sum of the corners, so the third one is 3 * middle - a - c.
        // As that is rounded, the nearest end of another side is returned instead.
        const QRTMathPointf a = GetEnd(edge, 0), middle = _builder._planes[triangle].middle,
                            apex = a + (middle - a) * 3.f - (GetEnd(edge, 1) - a);
        const int other = _edgesOf[triangle][_edgesOf[triangle][0] == edge];
        return GetEnd(other, GetDistance(GetEnd(other, 1), apex) < GetDistance(GetEnd(other, 0), apex));
    }

    // Returns the slot itself, so that Turn can exchange entries between two triangles.
    int& GetSide(std::uint32_t triangle, int diagonal, const QRTMathPointf& end) ///< that ends there too
    {
        const auto getDistance = [&](int edge) {
            return edge == diagonal || edge == None
                       ? HUGE_VALF
                       : std::min(GetDistance(GetEnd(edge, 0), end), GetDistance(GetEnd(edge, 1), end));
        };
        return *std::ranges::min_element(_edgesOf[triangle], {}, getDistance);
    }

    /// Where an outline that follows the second diagonal bends towards the first one: faces still have that, and would leave a gap.
    static QRTMathPointf FindBend(const QRTMathPointf& a, const QRTMathPointf& c, const QRTMathPointf& b,
                                  const QRTMathPointf& d)
    {
        constexpr float Share = 0.75f; // of the way from the first one
        // Finds the nearest points of two lines that needn't meet. `across` equals atA + atC in
        // Turn, whose check has ruled out 0 as a divisor.
        const QRTMathVectorf first = c - a, second = d - b, across = first ^ second, between = b - a;
        const float size = across * across;
        const QRTMathPointf onFirst = a + first * ((between ^ second) * across / size),
                            onSecond = b + second * ((between ^ first) * across / size);
        return onFirst + (onSecond - onFirst) * Share;
    }

    bool Turn(int edge) ///< False: the four corners have only this one
    {
        constexpr float Least = 0.01f;
        const auto [first, second] = _builder._edges[edge].triangles;
        const QRTMathPointf a = GetEnd(edge, 0), c = GetEnd(edge, 1), b = GetApex(first, edge),
                            d = GetApex(second, edge);
        Plane &ofA = _builder._planes[first], &ofC = _builder._planes[second];
        const QRTMathVectorf both = ofA.normal + ofC.normal, atA = (b - a) ^ (d - a), atC = (d - c) ^ (b - c);
        const float side = std::copysign(1.f, atA * both);
        // Both new triangles must face the same way along the old normals and keep some area. The
        // new diagonal must be strictly shorter, so that no later round can swap it straight back.
        if (!(std::min(atA * both * side, atC * both * side) > Least * (both * both)) ||
            !(GetDistance(b, d) < GetDistance(a, c)))
            return false;
        ofA = {atA * side, a + ((b - a) + (d - a)) * (1 / 3.f)};
        ofC = {atC * side, c + ((b - c) + (d - c)) * (1 / 3.f)};
        // The first triangle turns from a, c, b into a, b, d, and the second from a, c, d into c,
        // b, d. So side bc passes to the second and da to the first, in the edges as well as in
        // the tables.
        int &toC = GetSide(first, edge, c), &toA = GetSide(second, edge, a);
        std::ranges::replace(_builder._edges[toC].triangles, first, second);
        std::ranges::replace(_builder._edges[toA].triangles, second, first);
        std::swap(toC, toA);
        _bends[edge] = FindBend(a, c, b, d);
        _builder._edges[edge].ends = {_builder._points.Find(b), _builder._points.Find(d)};
        // Must come after the changes above, as FindFold reads the new planes and the triangles of
        // each edge.
        for (const std::uint32_t triangle : {first, second})
            for (const int side : _edgesOf[triangle])
                if (side != None)
                    _folds[side] = FindFold(side);
        return true;
    }

    QRTOutlineBuilder& _builder;
    QRTInternal::LargeVector<Edges> _edgesOf; // triangles
    QRTInternal::LargeVector<float> _folds;   // of all edges
    std::map<int, QRTMathPointf> _bends;      // of those that were turned
};

void QRTOutlineBuilder::TurnDiagonals()
{
    Diagonals(*this).Turn();
}
