#include "tessellation/MeanNormals.h"

#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace QRTInternal {

namespace {

class MeanNormals
{
public:
    MeanNormals(const QRTSurfacicRep& body, const QRTVizVertexBuffer& buffer)
        : _body(body), _buffer(buffer), _vertices(buffer.GetNumberOfVertices())
    {}

    /// Whether there are flat parts that the normals would bend.
    bool Find()
    {
        ForEachCorner([this](const Corner& corner) {
            Vertex& vertex = _vertices[corner.at];
            vertex.byAngle += corner.angle * corner.normal;
            vertex.byCount += corner.normal;
            vertex.bend = std::max(vertex.bend, GetBend(corner));
        });
        ForEachCorner([this](const Corner& corner) {
            Vertex& vertex = _vertices[corner.at];
            const double bend = GetBend(corner);
            if (bend * 2 > vertex.bend)
                vertex.ofFlat += corner.angle * corner.normal;
            else if (bend * MuchLonger < vertex.bend)
                vertex.ofShort += corner.angle * corner.normal;
            else
                vertex.isFlat = false;
        });
        for (std::size_t i = 0; i < _vertices.size(); ++i)
            _vertices[i].Judge(GetNormal(i));
        ForEachCorner([this](const Corner& corner) { // its flat part goes on being flat
            Vertex& vertex = _vertices[corner.at];
            if (!vertex.isFlat || GetBend(corner) * 2 <= vertex.bend)
                return;
            for (const auto& [to, way] : corner.sides)
                if (std::abs(way * vertex.ofFlat) * MuchLonger > vertex.bend ||
                    (!_vertices[to].isFlat && std::abs(way * GetNormal(to)) * MuchLonger > vertex.bend))
                    vertex.isBent = true;
        });
        return std::ranges::any_of(_vertices, &Vertex::IsToChange);
    }

    void ChangeNormals(float* normals) const
    {
        for (std::size_t i = 0; i < _vertices.size(); ++i)
            for (int k = 0; _vertices[i].IsToChange() && k < 3; ++k)
                normals[Dimension * i + k] = static_cast<float>(_vertices[i].ofFlat[k]);
    }

private:
    static constexpr double MuchLonger = 4;

    struct Corner // of a triangle
    {
        struct Side
        {
            std::size_t to;
            QRTMathVector way;
        };
        std::size_t at;
        std::array<Side, 2> sides;
        QRTMathVector normal; // of the triangle
        double angle;
    };
    struct Vertex
    {
        QRTMathVector byAngle, byCount; // means of the triangles' normals
        QRTMathVector ofFlat, ofShort;  // and those of the triangles that the normal bends most, and little
        double bend = 0;                // the greatest distance of a neighbour from the plane that the normal tells
        bool isFlat = true, isBent = false;

        bool IsToChange() const { return isFlat && !isBent; }
        void Judge(const QRTMathVector& normal)
        {
            constexpr double Smallest = 1e-3, Same = 0.1; // of the turn between both parts
            for (QRTMathVector* const mean : {&byAngle, &byCount, &ofFlat, &ofShort})
                mean->Normalize();
            if (ofFlat * normal < 0)
                ofFlat = -ofFlat; // triangles may run either way
            const double turn = (ofFlat ^ ofShort).Length();
            isFlat &=
                turn > Smallest && std::min((normal ^ byAngle).Length(), (normal ^ byCount).Length()) < Same * turn;
        }
    };

    template <class Use>
    void ForEachCorner(Use use) const
    {
        int created = 0;
        for (int i = 0; i < _body.GeomNumberOfFaces(); ++i) {
            QRT3DFaceGP* const face = _body.GeomFace(i);
            auto* const compact = face ? static_cast<QRTViz3DFace*>(face->GetVizPrimitive(created)) : nullptr;
            if (!compact || compact->GetNormal() || face->GetVertexBuffer() != &_buffer)
                continue;
            ForEachTriangle(*compact, [&](unsigned a, unsigned b, unsigned c, int) {
                const std::size_t numbers[] = {a / FloatsOfVertex, b / FloatsOfVertex, c / FloatsOfVertex};
                for (int k = 0; k < 3; ++k) {
                    const std::size_t at = numbers[k], next = numbers[(k + 1) % 3], last = numbers[(k + 2) % 3];
                    const QRTMathVector toNext = GetWay(at, next), toLast = GetWay(at, last), normal = toNext ^ toLast;
                    const double length = normal.Length();
                    if (length > 0)
                        use(Corner{at,
                                   {{{next, toNext}, {last, toLast}}},
                                   normal / length,
                                   std::atan2(length, toNext * toLast)});
                }
                return false;
            });
        }
    }
    QRTMathVector GetWay(std::size_t from, std::size_t to) const
    {
        return PointAt(_buffer.GetVertices() + Dimension * to) - PointAt(_buffer.GetVertices() + Dimension * from);
    }
    QRTMathVector GetNormal(std::size_t vertex) const { return VectorAt(_buffer.GetNormals() + Dimension * vertex); }
    double GetBend(const Corner& corner) const
    {
        const QRTMathVector normal = GetNormal(corner.at);
        return std::max(std::abs(corner.sides[0].way * normal), std::abs(corner.sides[1].way * normal));
    }

    const QRTSurfacicRep& _body;
    const QRTVizVertexBuffer& _buffer;
    std::vector<Vertex> _vertices;
};

} // namespace

QRTRef<QRTVizVertexBuffer> GetVerticesWithFlatParts(const QRTSurfacicRep& body)
{
    const QRTRef<QRTVizVertexBuffer> own(body.GetVertexBuffer());
    if (!own || !own->GetNormals() || own->GetNumberOfNormals() < own->GetNumberOfVertices())
        return own;
    MeanNormals means(body, *own);
    if (!means.Find())
        return own;
    std::vector<float> tangents;
    for (const float* const each : {own->GetTangents(), own->GetBinormals()})
        if (own->HasTangents() && own->HasBinormals())
            tangents.insert(tangents.end(), each, each + Dimension * own->GetNumberOfVertices());
    const auto changed = QRTRef<QRTVizVertexBuffer>::Take(new QRTVizOptimizedVertexBuffer(
        own->GetNumberOfVertices(), own->GetNumberOfNormals(), own->GetVertices(), own->GetNormals(),
        own->GetTextures(), static_cast<int>(own->GetNumberOfTextureCoordinates()), own->GetUV(),
        tangents.empty() ? nullptr : tangents.data()));
    if (!changed->GetNormals())
        return own; // no memory
    means.ChangeNormals(changed->GetNormals());
    return changed;
}

} // namespace QRTInternal
