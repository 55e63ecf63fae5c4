#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"
#include "system/LargeArrays.h"
#include "system/QRTRef.h"

#include <array>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

class QRT3DBoundingGP;
class QRT3DFaceGP;

/// Finds the outline of tessellated faces for an eye that moves: the edges between a triangle that faces it and one that
/// doesn't, and the free borders.
///
/// For each picture it gets the same faces in the same order. The first time it keeps their edges, and joins those that
/// meet; from then on it only looks which way each triangle faces, unless they may move. One thread at a time uses it.
class QRTOutlineBuilder
{
public:
    explicit QRTOutlineBuilder(bool mayFacesMove = false);
    QRTOutlineBuilder(const QRTOutlineBuilder&) = delete;
    QRTOutlineBuilder& operator=(const QRTOutlineBuilder&) = delete;
    virtual ~QRTOutlineBuilder();

    void SetViewingParameters(const float* eye, const float* sight, int isPerspective);
    /// Call it before the first face of a picture. `on`: you ask for the outlines of this one view only. That is much faster, and
    /// no edges are kept. `mayComeBack`: the same faces may come again in the same view, as under a moving mouse; their outlines
    /// are found again then.
    void SetLooksOnce(bool on, bool mayComeBack = false);
    bool KeepsEdges() const { return _isBuilt; }                     ///< true: it keeps the edges for the next picture
    void SetToleranceScale(float scale) { _toleranceScale = scale; } ///< widens what counts as one point
    void SetRadius(float radius) { _radius = radius; }               ///< call it for a rod or pipe
    float GetRadius() const { return _radius; }                      ///< 0: it is neither a rod nor a pipe

    /// Indices are places among the floats of the vertices; strips and fans stand one after the other, with their lengths
    /// beside them. The owner tells whose edges these are. Triangles beyond those of the first time are ignored.
    /// With normals of the vertices each triangle turns as its surface does.
    void AddTesselation(const float* vertices, const int* triangles, int triangleCount, const int* strips,
                        const int* stripLengths, int stripCount, const int* fans, const int* fanLengths, int fanCount,
                        int* owner, const float* normals = nullptr);
    /// Adds the triangles of the surface, or a better form of it that the builder knows. The surface is their owner.
    virtual void AddSurface(QRT3DBoundingGP& surface);
    virtual void ComputeOutlines();

    /// Gives two points for each outline, and the owners of the faces on its two sides; null: there is no face. The arrays stay
    /// the builder's.
    void GetOutlines(float** points, int* count, int*** owners);
    int GetOutlineCount() const { return static_cast<int>(_outlinePoints.size() / FloatsOfEdge); }
    struct Seen
    {
        const float* ends;      ///< six floats
        QRTMathVectorf outward; ///< where a round or steep surface turns away; 0 elsewhere
        QRTMathVectorf sight;
    };
    Seen GetOutline(int i) const
    {
        const float* const ends = &_outlinePoints[static_cast<std::size_t>(i) * FloatsOfEdge];
        return {ends, _outwards[i], SightVector(QRTMathPointf(ends))};
    }
    bool IsOutlineOf(int i, const void* owner) const ///< null: whoever owns it
    {
        return !owner || _outlineOwners[2 * i] == owner || _outlineOwners[2 * i + 1] == owner;
    }
    /// An edge with what lies on both sides of it, for callers that look from many places at once. There are some after the first
    /// outlines.
    struct Sides
    {
        std::array<std::uint32_t, 2> ends; ///< numbers of points, the smaller one first
        QRTMathVectorf first, second;      ///< normals, as long as the triangles are large; 0 where there is none
        bool isTurned;                     ///< triangles turn against them, as those of the inner wall of a tube do
        bool partsFaces;
    };
    std::size_t GetEdgeCount() const { return _edges.size(); }
    bool TurnsInwards() const { return _volume < 0; } ///< after the first outlines: most of its triangles
    bool MayShow(std::size_t edge) const;             ///< from somewhere
    Sides GetSides(std::size_t edge) const;
    std::array<QRTMathVectorf, 2> GetMiddles(std::size_t edge) const; ///< of both triangles
    std::span<const QRTMathPointf> GetPoints() const { return _points.GetAll(); }
    /// Where triangles of a smooth surface fold against it, as round a helical slot, their other diagonal takes the place of that edge.
    /// From then on only the edges count.
    void TurnDiagonals();
    /// Tells for each edge whether it lies in a hollow of a solid without borders. Where the triangles of a solid don't all turn
    /// the same way nobody can tell, and no edge does.
    std::vector<char> FindHollows() const;
    /// Calls use(both ends) for each edge between triangles whose normals differ by more than 45 degrees. Ask for the outlines
    /// first.
    template <class Use>
    void ForEachSharpEdge(Use use) const
    {
        for (std::size_t i = 0; i < _edges.size(); ++i) {
            const auto [first, second] = GetNormals(i);
            if (QRTInternal::GetKind(first, second) == QRTInternal::EdgeKind::Sharp)
                use(std::array{GetEnd(i, 0), GetEnd(i, 1)});
        }
    }
    void ClearOutlines();
    void ClearOutlinesTables(); ///< the next faces are the first ones again

protected:
    static constexpr int FloatsOfEdge = 6;

    QRTMathVectorf SightVector(const QRTMathPointf& point) const ///< from the eye to the point
    {
        return _isPerspective ? point - _eye : _sight;
    }
    bool IsSeen(const QRTMathVectorf& normal, const QRTMathPointf& point) const;
    static QRTMathVectorf TriangleNormalDirection(const QRTMathPointf& a, const QRTMathPointf& b,
                                                  const QRTMathPointf& c)
    {
        return (b - a) ^ (c - b);
    }
    void AddOutline(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathVectorf& outward = {},
                    int* firstOwner = nullptr, int* secondOwner = nullptr);

private:
    struct Triangle
    {
        bool isSeen = false;
        bool liesInPlane = false; ///< of the one before it in its strip or fan
        std::uint32_t owner = 0;  ///< its number
    };
    struct Plane
    {
        QRTMathVectorf normal;
        QRTMathPointf middle; ///< of the triangle
    };
    using Edge = QRTInternal::EdgeTable::Edge;
    static constexpr std::uint32_t NoTriangle = QRTInternal::EdgeTable::Missing;
    class Feed;
    class Diagonals;

    const QRTMathPointf& GetEnd(std::size_t edge, int end) const { return _points[_edges[edge].ends[end]]; }
    int* GetOwner(std::uint32_t triangle) const
    {
        return triangle == NoTriangle ? nullptr : _owners[_triangles[triangle].owner];
    }
    static bool PointsTheSameWay(const QRTMathVectorf& a, const QRTMathVectorf& b); ///< both do
    std::pair<QRTMathVectorf, QRTMathVectorf> GetNormals(std::size_t edge) const;
    bool IsTurned(std::size_t edge, const QRTMathVectorf& normal) const;
    QRTMathVectorf GetOutward(std::size_t edge) const;
    void AddWhatMayShow();
    std::uint64_t GetKey() const;
    bool TakeKnownOutlines(std::uint64_t key);
    void KeepOutlines(std::uint64_t key) const;
    void ChooseOutlines();
    float GetTolerance() const;

    QRTMathPointf _eye;
    QRTMathVectorf _sight;
    bool _isPerspective = false;
    const bool _mayFacesMove;
    bool _looksOnce = false, _mayComeBack = false;
    bool _isBuilt = false;
    std::vector<QRTRef<QRT3DFaceGP>> _faces; // that are seen once
    float _toleranceScale = 1, _radius = 0;

    QRTInternal::LargeVector<Triangle> _triangles;
    QRTInternal::LargeVector<Plane> _planes; // of each of them
    double _volume = 0;                      // within them, below 0 where they turn inwards
    std::size_t _nextTriangle = 0;
    std::vector<int*> _owners; // of triangles
    QRTInternal::PointNumbers _points;
    QRTInternal::LargeVector<QRTInternal::EdgeTable::Triangle> _corners; // until the edges are known
    QRTInternal::LargeVector<std::uint8_t> _sides;                       // of them that may show, where one looks once
    QRTInternal::LargeVector<Edge> _edges;

    std::vector<float> _outlinePoints;
    std::vector<int*> _outlineOwners;
    std::vector<QRTMathVectorf> _outwards;
};
