#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "system/QRTRef.h"
#include "tessellation/QRTVizUV3DFace.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <unordered_map>
#include <vector>

class QRTViz3DEdge;
class QRTVizUV3DRep;
class QRTVizVertexBuffer;

namespace QRTInternal {

class Chord;

/// The triangles and edges of a body while sides of theirs are halved. Whoever shares a side gets the same point on it, so faces
/// and edges go on meeting.
class HalvedBody
{
public:
    explicit HalvedBody(QRTVizUV3DRep& body);

    /// In the body itself, one that QRTMakeUVRep made. Answers its new vertices, for the body to keep; null: no memory.
    QRTRef<QRTVizVertexBuffer> HalveBorder(const std::vector<QRTVizUV3DFace::Rim>& sides);

protected:
    struct Face
    {
        const float* normal;                   // null: it is round
        std::vector<unsigned> whole, toLookAt; // triangles, by their vertices
    };
    struct Edge
    {
        std::vector<unsigned> vertices;
        std::vector<QRTMathVector> tangents; // at each, if it knows its curve
    };

    void Choose(unsigned a, unsigned b, const Chord& chord, bool isCut); ///< who comes first decides on a side
    void Split();                                                        ///< the chosen sides
    std::size_t CountTriangles() const;
    QRTRef<QRTVizVertexBuffer> MakeBuffer() const; ///< null: no memory
    static QRTViz3DFace MakeFace(const Face& face);

    QRTVizUV3DRep& _body;
    std::vector<Face> _faces; // in their order in the sets
    std::vector<Edge> _edges;
    std::vector<QRTMathPointf> _points;
    std::vector<QRTMathVectorf> _normals;

private:
    static constexpr unsigned None = ~0u;

    struct Side
    {
        bool isCut;
        QRTMathPointf middle;
        QRTMathVector tangent;
        unsigned place = None; // of the middle, once somebody has it
    };

    void ReadFace(QRTViz3DFace& face);
    void ReadEdge(QRTViz3DEdge& edge);

    void Split(Face& face);
    void Split(Edge& edge);
    unsigned GetMiddle(unsigned a, unsigned b);
    unsigned AddVertex(unsigned a, unsigned b, Side& side);

    std::uint64_t GetSide(unsigned a, unsigned b) const { return GetPair(_places[a], _places[b]); }
    static std::uint64_t GetPair(unsigned a, unsigned b)
    {
        return std::uint64_t{std::min(a, b)} << 32 | std::max(a, b);
    }

    const QRTVizVertexBuffer& _buffer;
    std::vector<std::array<unsigned, 2>> _parents; // of the new vertices
    std::vector<unsigned> _places;                 // of each vertex: one for all that stand there

    std::unordered_map<std::uint64_t, Side> _sides;       // by the places of their ends
    std::unordered_map<std::uint64_t, unsigned> _middles; // by the vertices
};

} // namespace QRTInternal
