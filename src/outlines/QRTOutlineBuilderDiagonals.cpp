#include "outlines/QRTOutlineBuilder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

/// Two triangles of a smooth surface have four corners, which another pair would join as well: that with the other diagonal. One of
/// both diagonals runs over the surface, and the other one under it.
class QRTOutlineBuilder::Diagonals
{
public:
    explicit Diagonals(QRTOutlineBuilder& builder)
        : _builder(builder), _edgesOf(builder._planes.size(), {None, None, None, None})
    {
        for (int i = 0; i < GetCount(); ++i)
            for (const int triangle : builder._edgeSides[i].triangles)
                if (triangle != Sides::NoTriangle)
                    if (const auto place = std::ranges::find(_edgesOf[triangle], None);
                        place != _edgesOf[triangle].end())
                        *place = i;
    }

    bool Turn() ///< those that fold against the surface round them. False: there are none
    {
        constexpr int MostRounds = 8;
        bool isAnyTurned = false, goesOn = true;
        for (int round = 0; goesOn && round < MostRounds; ++round) {
            goesOn = false;
            for (int i = 0; i < GetCount(); ++i)
                goesOn |= FoldsAgainstSurface(i) && Turn(i);
            isAnyTurned |= goesOn;
        }
        for (const auto& [edge, bend] : _bends) {
            const QRTMathPointf end = GetEnd(edge, 1);
            const Sides sides = _builder._edgeSides[edge];
            std::copy_n(bend.Data(), 3, &_builder._edgePoints[static_cast<std::size_t>(edge) * FloatsOfEdge + 3]);
            _builder._edgePoints.insert(_builder._edgePoints.end(), {bend.x, bend.y, bend.z, end.x, end.y, end.z});
            _builder._edgeSides.push_back(sides);
        }
        return isAnyTurned;
    }

private:
    static constexpr int None = -1;
    using Edges = std::array<int, 4>; // the last one only where neighbours split a side

    int GetCount() const { return static_cast<int>(_builder._edgeSides.size()); }
    QRTMathPointf GetEnd(int edge, int end) const
    {
        return QRTMathPointf(&_builder._edgePoints[static_cast<std::size_t>(edge) * FloatsOfEdge + 3 * end]);
    }
    static float GetDistance(const QRTMathPointf& a, const QRTMathPointf& b) { return (b - a) * (b - a); }

    /// How far the triangles beside it part, below 0 where they fold inwards. 0: nobody knows, or it is sharp.
    float GetFold(int edge) const
    {
        const auto [a, b] = _builder._edgeSides[edge].triangles;
        if (a == Sides::NoTriangle || b == Sides::NoTriangle)
            return 0;
        const Plane &first = _builder._planes[a], &second = _builder._planes[b];
        const float height = (first.normal - second.normal) * (second.middle - first.middle);
        QRTMathVectorf ofFirst = first.normal, ofSecond = second.normal;
        ofFirst.Normalize();
        ofSecond.Normalize();
        return IsSharp(ofFirst, ofSecond) ? 0 : std::copysign((ofSecond - ofFirst).Length(), -height);
    }

    bool FoldsAgainstSurface(int edge) const
    {
        constexpr float Even = 0.05f; // of its own fold: rounding bends planes
        const float fold = GetFold(edge);
        const auto& [triangles, owners] = _builder._edgeSides[edge];
        if (fold == 0 || owners[0] != owners[1])
            return false;
        float around = 0;
        for (const int triangle : triangles) {
            const Edges& edges = _edgesOf[triangle];
            if (edges[2] == None || edges[3] != None)
                return false;
            for (const int other : edges)
                if (other != edge && other != None) {
                    const float ofOther = GetFold(other) / fold;
                    if (ofOther > Even)
                        return false;
                    around -= ofOther;
                }
        }
        return around > 1;
    }

    QRTMathPointf GetApex(int triangle, int edge) const
    {
        const QRTMathPointf a = GetEnd(edge, 0), middle = _builder._planes[triangle].middle,
                            apex = a + (middle - a) * 3.f - (GetEnd(edge, 1) - a);
        const int other = _edgesOf[triangle][_edgesOf[triangle][0] == edge];
        return GetEnd(other, GetDistance(GetEnd(other, 1), apex) < GetDistance(GetEnd(other, 0), apex));
    }

    int& GetSide(int triangle, int diagonal, const QRTMathPointf& end) ///< that ends there too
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
        const QRTMathVectorf first = c - a, second = d - b, across = first ^ second, between = b - a;
        const float size = across * across;
        const QRTMathPointf onFirst = a + first * ((between ^ second) * across / size),
                            onSecond = b + second * ((between ^ first) * across / size);
        return onFirst + (onSecond - onFirst) * Share;
    }

    bool Turn(int edge) ///< False: the four corners have only this one
    {
        constexpr float Least = 0.01f;
        const auto [first, second] = _builder._edgeSides[edge].triangles;
        const QRTMathPointf a = GetEnd(edge, 0), c = GetEnd(edge, 1), b = GetApex(first, edge),
                            d = GetApex(second, edge);
        Plane &ofA = _builder._planes[first], &ofC = _builder._planes[second];
        const QRTMathVectorf both = ofA.normal + ofC.normal, atA = (b - a) ^ (d - a), atC = (d - c) ^ (b - c);
        const float side = std::copysign(1.f, atA * both);
        if (!(std::min(atA * both * side, atC * both * side) > Least * (both * both)) ||
            !(GetDistance(b, d) < GetDistance(a, c)))
            return false;
        ofA = {atA * side, a + ((b - a) + (d - a)) * (1 / 3.f)};
        ofC = {atC * side, c + ((b - c) + (d - c)) * (1 / 3.f)};
        int &toC = GetSide(first, edge, c), &toA = GetSide(second, edge, a);
        std::ranges::replace(_builder._edgeSides[toC].triangles, first, second);
        std::ranges::replace(_builder._edgeSides[toA].triangles, second, first);
        std::swap(toC, toA);
        _bends[edge] = FindBend(a, c, b, d);
        const Ends ends = GetEnds(b.Data(), d.Data());
        std::ranges::copy(ends, &_builder._edgePoints[static_cast<std::size_t>(edge) * FloatsOfEdge]);
        return true;
    }

    QRTOutlineBuilder& _builder;
    std::vector<Edges> _edgesOf;         // triangles
    std::map<int, QRTMathPointf> _bends; // of those that were turned
};

bool QRTOutlineBuilder::TurnDiagonals()
{
    return Diagonals(*this).Turn();
}
