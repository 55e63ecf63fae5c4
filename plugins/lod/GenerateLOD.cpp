/*
 * Makes coarser versions of a tessellated body. The vertices of all faces are joined into one
 * buffer and their triangles renumbered to match, so that the decimation sees a single mesh. Each
 * level that comes out is only a new list of indices, wrapped in a face over that same buffer. Two
 * ways of counting meet here: compact faces name a vertex by the place of its first float, the
 * decimation by its number, so the code divides on the way in and multiplies on the way out.
 */
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/TextureCoordinates.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "tessellation/Decimation.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

using namespace QRTInternal;

namespace {

constexpr char OwnArrays = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals |
                           QRTViz3DFaceVertexBuffer::CopyTextures;

/// All triangles of a body in edit mode, over one buffer that is made for its levels.
class BodyMesh
{
public:
    explicit BodyMesh(const QRTSurfacicRep& body) : _buffer(JoinBuffers(body)), _textures(GetTextures(*_buffer))
    {
        // Number of the current face's first vertex in the joined buffer. This loop must visit and
        // skip the same faces as JoinBuffers, or the indices would point at vertices of another
        // face.
        std::uint32_t first = 0;
        for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
            const QRTVizVertexBuffer* const own = body.GeomFace(i) ? body.GeomFace(i)->GetVertexBuffer() : nullptr;
            if (!own)
                continue;
            if (auto* const face = body.GeomFace(i)->GetCompactFace())
                ForEachTriangle(*face, [&](unsigned a, unsigned b, unsigned c, int) {
                    // With three floats to a vertex, place 6 is vertex 2 of its face; if 100
                    // vertices lie before that face, the index becomes 102.
                    for (const unsigned place : {a, b, c})
                        _indices.push_back(first + place / FloatsOfVertex);
                    return false;
                });
            // Counted even for a face without triangles, since JoinBuffers has appended its
            // vertices all the same.
            first += own->GetNumberOfVertices();
        }
    }
    // A copy would release the same buffer a second time.
    BodyMesh(const BodyMesh&) = delete;
    BodyMesh& operator=(const BodyMesh&) = delete;
    ~BodyMesh() { _buffer->Release(); }

    TriangleMesh Get() const
    {
        const std::size_t count = std::size_t{FloatsOfVertex} * _buffer->GetNumberOfVertices();
        return {{count ? _buffer->GetVertices() : nullptr, count}, _indices, _textures};
    }
    QRTVizVertexBuffer* GetBuffer() const { return _buffer; }

private:
    static std::vector<float> GetTextures(const QRTVizVertexBuffer& buffer)
    {
        return WidenTextureCoordinates(buffer.GetTextures(), static_cast<int>(buffer.GetNumberOfTextureCoordinates()),
                                       buffer.GetNumberOfTextures());
    }

    static QRTVizVertexBuffer* JoinBuffers(const QRTSurfacicRep& body)
    {
        std::vector<float> points, normals, textures;
        for (int i = 0; i < body.GeomNumberOfFaces(); ++i) {
            const QRTVizVertexBuffer* const own = body.GeomFace(i) ? body.GeomFace(i)->GetVertexBuffer() : nullptr;
            if (!own)
                continue;
            const auto append = [](std::vector<float>& list, const float* from, std::size_t count) {
                if (from)
                    list.insert(list.end(), from, from + FloatsOfVertex * count);
            };
            // Done before this face's points are appended, while points.size() still tells where
            // its coordinates must begin. If a face of 4 vertices without coordinates comes first,
            // 12 fillers go in before those of this face.
            if (const std::vector<float> coordinates = GetTextures(*own); !coordinates.empty()) {
                textures.resize(points.size(), NoCoordinate); // those before may have none
                textures.insert(textures.end(), coordinates.begin(), coordinates.end());
            }
            append(points, own->GetVertices(), own->GetNumberOfVertices());
            append(normals, own->GetNormals(), own->GetNumberOfNormals());
            // Fills missing normals with zeros, so that the normals of the next face start level
            // with its points.
            normals.resize(points.size()); // flat faces are lit by their triangles
        }
        const auto count = static_cast<unsigned>(points.size() / FloatsOfVertex);
        const bool hasTextures = !textures.empty();
        // Faces after the last one with coordinates get fillers too. If no face had any, the list
        // stays empty and the buffer gets null.
        textures.resize(hasTextures ? points.size() : 0, NoCoordinate);
        // The lists end with this function, so the buffer is told to make its own copies.
        return new QRTViz3DFaceVertexBuffer(count, count, points.data(), normals.data(),
                                            hasTextures ? textures.data() : nullptr, TextureDimension, nullptr, nullptr,
                                            OwnArrays);
    }

    // Must stay declared before _textures, which is read from this buffer during construction.
    QRTVizVertexBuffer* const _buffer;
    const std::vector<float> _textures; // three for each vertex; empty: it has none
    std::vector<std::uint32_t> _indices;
};

QRT3DFaceGP* MakeFace(const CoarserMesh& level, QRTVizVertexBuffer* buffer)
{
    std::vector<unsigned> places;
    places.reserve(level.indices.size());
    for (const std::uint32_t index : level.indices)
        places.push_back(FloatsOfVertex * index);
    auto* const face = new QRT3DFaceGP;
    face->SetVertexBuffer(buffer);
    face->SetAllocMode(OwnArrays);
    // Three corners make a triangle, so a third of the places is the number of triangles.
    face->SetVizPrimitive(new QRTViz3DFace(places.data(), static_cast<unsigned>(places.size() / 3), nullptr, 0, nullptr,
                                           nullptr, 0, nullptr, nullptr),
                          0);
    face->ComputeBox();
    return face;
}

} // namespace

/// `ratios`: the shares of the triangles that go. The block is the caller's, for free, and ends with null where fewer levels
/// came out; the faces are the body's. `sags`: how far each level may lie from the body.
extern "C" QRT3DFaceGP** GenerateLOD(QRTRep* rep, std::int32_t count, const double* ratios, double* sags)
{
    // The test of the type makes the cast below valid, and a count below 1 would turn into a huge
    // size in the span.
    if (!rep || !rep->IsAKindOf(QRTSurfacicRep::MetaObject()) || count < 1 || !ratios || !sags)
        return nullptr;
    const auto& body = static_cast<const QRTSurfacicRep&>(*rep);
    const BodyMesh mesh(body);
    const std::vector<CoarserMesh> levels = MakeLevels(mesh.Get(), std::span(ratios, static_cast<std::size_t>(count)));
    if (levels.empty())
        return nullptr;
    // Zeroed memory supplies the closing nulls: with a count of 3 and two levels, faces[2] stays
    // null and sags[2] is not written. If all levels came out there is no null, so a reader must
    // also stop at the count.
    auto** const faces = static_cast<QRT3DFaceGP**>(std::calloc(count, sizeof(QRT3DFaceGP*)));
    for (std::size_t i = 0; faces && i < levels.size(); ++i) {
        faces[i] = MakeFace(levels[i], mesh.GetBuffer());
        // Both deviations add up: a body with a sag of 0.1 and a level 0.4 away from its triangles
        // give 0.5.
        sags[i] = body.GeomSag() + levels[i].sag;
    }
    return faces;
}
