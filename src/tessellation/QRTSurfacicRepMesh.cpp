// All faces of a body as one mesh, and bodies made to measure how fast they are drawn.

#include "looks/ColorEntries.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>

namespace {

// Vertices and normals are required. A list may be null as long as its count is 0, so a face with
// fans alone passes.
bool IsWhole(const QRTInternal::SurfaceLists& lists)
{
    return lists.vertices && lists.normals && (lists.triangleCount == 0 || lists.triangles) &&
           (lists.stripCount == 0 || (lists.strips && lists.stripLengths)) &&
           (lists.fanCount == 0 || (lists.fans && lists.fanLengths));
}

/// Every corner of every triangle, strip and fan as a vertex of its own.
struct Mesh
{
    // Vertices and normals grow together, three floats at a time, so one offset serves for both.
    std::vector<float> vertices, normals, textures;
    std::vector<int> triangles, strips, stripLengths, fans, fanLengths;
    bool withTextures;

    // Checks the face before it appends anything, so a refusal leaves the mesh as it was. A face
    // without any triangles, strips or fans still counts as added if its arrays are whole.
    bool Add(QRT3DFaceGP* face)
    {
        if (!face)
            return false;
        const QRTInternal::SurfaceLists arrays(*face);
        if (!IsWhole(arrays))
            return false;
        const auto* const compact = face->GetCompactFace();
        // A flat face has one normal for all its vertices. Without a compact face this is told by
        // the lengths: 12 vertex floats beside 3 normal floats mean a single normal, read at
        // offset 0 for every corner.
        const bool hasOneNormal =
            compact ? compact->GetNormal() != nullptr : arrays.normalFloats != arrays.vertexFloats;
        float* coordinates = nullptr;
        if (withTextures)
            face->GetTextureCoordinates(&coordinates);
        // One face without coordinates turns textures off for the whole mesh, as the texture array
        // would no longer run in step with the vertices. Later faces cannot turn them on again.
        withTextures &= coordinates != nullptr;

        // Places are offsets into the float arrays, not numbers of vertices. Places 0, 3, 3 added
        // to an empty mesh give 0, 3, 6: the vertex at 3 is copied twice.
        const auto add = [&](const int* places, int count, std::vector<int>& list) {
            for (int i = 0; i < count; ++i) {
                const int place = places[i];
                list.push_back(static_cast<int>(vertices.size()));
                vertices.insert(vertices.end(), arrays.vertices + place, arrays.vertices + place + 3);
                const float* const normal = arrays.normals + (hasOneNormal ? 0 : place);
                normals.insert(normals.end(), normal, normal + 3);
                if (withTextures)
                    textures.insert(textures.end(), coordinates + place, coordinates + place + 3);
            }
        };
        const auto addLists = [&](const int* places, const int* lengths, int count, std::vector<int>& list,
                                  std::vector<int>& listLengths) {
            // The places of all lists stand end to end, so each step moves on by the length just
            // used. With lengths 4 and 3 the second list starts at place 4.
            for (int i = 0; i < count; places += lengths[i++]) {
                listLengths.push_back(lengths[i]);
                add(places, lengths[i], list);
            }
        };
        add(arrays.triangles, 3 * arrays.triangleCount, triangles);
        addLists(arrays.strips, arrays.stripLengths, arrays.stripCount, strips, stripLengths);
        addLists(arrays.fans, arrays.fanLengths, arrays.fanCount, fans, fanLengths);
        return true;
    }
};

// The caller owns the array and frees it with delete[]. No values give null rather than an empty
// array.
template <class T>
T* Export(const std::vector<T>& values)
{
    if (values.empty())
        return nullptr;
    T* const array = new T[values.size()];
    std::ranges::copy(values, array);
    return array;
}

} // namespace

void QRTSurfacicRep::GroupFaces(float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                                int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripLengths,
                                int** fans, int* fanCount, int** fanLengths, float** textures) const
{
    // Only textures may be null. If another pointer is missing, nothing is written at all.
    if (!vertices || !vertexFloats || !normals || !normalFloats || !triangles || !triangleCount || !strips ||
        !stripCount || !stripLengths || !fans || !fanCount || !fanLengths)
        return;
    Mesh mesh;
    // Textures are gathered only if the caller asks for them.
    mesh.withTextures = textures;
    for (const FaceOfBody& body : _faces)
        if (!mesh.Add(body.face)) {
            // One unusable face empties the whole result: the arrays come out null and the counts
            // 0, rather than a body with a hole. This also resets withTextures.
            mesh = {};
            break;
        }
    *vertices = Export(mesh.vertices);
    *normals = Export(mesh.normals);
    *vertexFloats = *normalFloats = static_cast<int>(mesh.vertices.size());
    *triangles = Export(mesh.triangles);
    *triangleCount = static_cast<int>(mesh.triangles.size()) / 3;
    *strips = Export(mesh.strips);
    *stripLengths = Export(mesh.stripLengths);
    *stripCount = static_cast<int>(mesh.stripLengths.size());
    *fans = Export(mesh.fans);
    *fanLengths = Export(mesh.fanLengths);
    *fanCount = static_cast<int>(mesh.fanLengths.size());
    if (textures)
        *textures = mesh.withTextures ? Export(mesh.textures) : nullptr;
}

namespace {

/// A surface round the origin, put down again and again.
struct Template
{
    std::vector<float> vertices, normals;
    std::vector<int> triangles, strips, stripLengths, fans, fanLengths;

    // Returns the offset of the first coordinate, as the lists of a face need it: 0 for the first
    // vertex, 3 for the second.
    int AddVertex(float x, float y, float z, float nx, float ny, float nz)
    {
        for (const float coordinate : {x, y, z})
            vertices.push_back(coordinate);
        for (const float coordinate : {nx, ny, nz})
            normals.push_back(coordinate);
        return static_cast<int>(vertices.size()) - 3;
    }
    QRT3DFaceGP* MakeFace(float x, float y, float z) const
    {
        // Only the vertices are moved, since a shift leaves normals as they are.
        std::vector<float> moved = vertices;
        for (std::size_t i = 0; i < moved.size(); i += 3) {
            moved[i] += x;
            moved[i + 1] += y;
            moved[i + 2] += z;
        }
        // The moved vertices end with this call, so the face must be told to copy them.
        constexpr char Copies = QRTViz3DFaceVertexBuffer::CopyVertices | QRTViz3DFaceVertexBuffer::CopyNormals;
        return new QRT3DFaceGP(moved.data(), static_cast<int>(moved.size()), normals.data(),
                               static_cast<int>(normals.size()), triangles.data(),
                               static_cast<int>(triangles.size()) / 3, strips.data(),
                               static_cast<int>(stripLengths.size()), stripLengths.data(), fans.data(),
                               static_cast<int>(fanLengths.size()), fanLengths.data(), nullptr, 0, Copies);
    }
};

constexpr float TubeLength = 3;
// The fewest corners with which a ring encloses an area.
constexpr int LeastResolution = 3;

// A disc of radius 1 across the x axis, made of fans or of single triangles round its centre.
Template MakeDisc(int resolution, int fanLength, bool asFans)
{
    Template disc;
    const int centre = disc.AddVertex(0, 0, 0, 1, 0, 0);
    std::vector<int> ring;
    // One vertex more than there are steps: the last repeats the first, its angle brought back to
    // exactly 0 by the remainder. So the lists below can run on without wrapping.
    for (int i = 0; i <= resolution; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % resolution) / resolution;
        ring.push_back(disc.AddVertex(0, std::cos(angle), std::sin(angle), 1, 0, 0));
    }
    for (int i = 0; i < resolution;) {
        // A fan covers count steps with the centre and count + 1 points of the ring. Resolution 10
        // and fan length 4 give 4, 4 and 2 steps, so lengths 6, 6 and 4. At least 1 step is taken,
        // or the loop would not end.
        const int count = asFans ? std::min(std::max(fanLength, 1), resolution - i) : 1;
        std::vector<int>& list = asFans ? disc.fans : disc.triangles;
        list.push_back(centre);
        list.insert(list.end(), ring.begin() + i, ring.begin() + i + count + 1);
        if (asFans)
            disc.fanLengths.push_back(count + 2);
        i += count;
    }
    return disc;
}

Template MakeTube(int resolution, int stripLength, bool asStrips)
{
    Template tube;
    std::vector<int> ring; // two vertices a step
    for (int i = 0; i <= resolution; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i % resolution) / resolution;
        const float y = std::cos(angle), z = std::sin(angle);
        ring.push_back(tube.AddVertex(0, y, z, 0, y, z));
        ring.push_back(tube.AddVertex(TubeLength, y, z, 0, y, z));
    }
    // Each step adds two vertices, after two to start with. A strip length of 7 gives 3 steps, so
    // strips of 8 vertices; resolution 7 then makes strips of 8, 8 and 4.
    const int steps = std::max(stripLength / 2, 1);
    for (int i = 0; i < resolution;) {
        const int count = asStrips ? std::min(steps, resolution - i) : 1;
        const int* const first = ring.data() + 2 * i;
        // Neighbouring strips share the pair of vertices at their border. Without strips, each
        // step is a rectangle cut into two triangles along the diagonal from first[1] to first[2].
        if (asStrips) {
            tube.strips.insert(tube.strips.end(), first, first + 2 * count + 2);
            tube.stripLengths.push_back(2 * count + 2);
        } else
            tube.triangles.insert(tube.triangles.end(), {first[0], first[1], first[2], first[2], first[1], first[3]});
        i += count;
    }
    return tube;
}

} // namespace

// Replaces the content of the bag with a cube of gridSize bodies each way, each a tube, its two
// discs, or both. Too small resolutions and grid sizes are raised, and a null bag gives E_FAIL.
HRESULT QRTTestTrianglesPerfo(QRT3DBagRep* bag, int capResolution, int stripLength, int tubeResolution,
                              int tubeStripLength, int gridSize, int parts, int useStrips)
{
    // Bits to be combined: 6 gives closed tubes. With neither bit set, bodies without faces are
    // still added.
    enum Parts { Tube = 2, Discs = 4 };
    if (!bag)
        return E_FAIL;
    // The children are gathered first because destroying one changes the list being walked. The
    // set also keeps a child that is listed twice from being destroyed twice.
    std::set<QRTRep*> former;
    for (int i = 0; i < bag->GetChildren()->Size(); ++i)
        former.insert((*bag->GetChildren())[i]);
    for (QRTRep* const child : former) {
        child->Destroy(); // takes it out of the bag
    }

    const Template disc = MakeDisc(std::max(capResolution, LeastResolution), stripLength, useStrips),
                   tube = MakeTube(std::max(tubeResolution, LeastResolution), tubeStripLength, useStrips);
    QRTGraphicAttributeSet look;
    look.SetColor(QRTColorEntry::Blue);
    look.SetType(QRTGraphicAttributeSet::SurfaceType);
    const int size = std::max(gridSize, 1);
    // Wider than the tubes are long (3) and thick (2), so neighbours do not touch.
    constexpr float Distance = 4;
    for (int i = 0; i < size * size * size; ++i) {
        // Reads i as three digits in base size. With size 3, i = 14 gives 1, 1 and 2, so the body
        // stands at 4, 4, 8.
        const float x = Distance * static_cast<float>(i / (size * size)),
                    y = Distance * static_cast<float>(i / size % size), z = Distance * static_cast<float>(i % size);
        QRTSurfacicRep* const body = QRTSurfacicRep::CreateRep();
        const QRTMathPointf middle(x + TubeLength / 2, y, z);
        if (parts & Discs) {
            // Each face gets its own copy of the look.
            body->AddGeomFace(disc.MakeFace(x, y, z), new QRTGraphicAttributeSet(look));
            body->AddGeomFace(disc.MakeFace(x + TubeLength, y, z), new QRTGraphicAttributeSet(look));
        }
        if (parts & Tube)
            body->AddGeomFace(tube.MakeFace(x, y, z), new QRTGraphicAttributeSet(look));
        const float radius = std::hypot(TubeLength / 2, 1.0f); // round the discs' rims
        body->SetBoundingElement(QRT3DBoundingSphere(middle, radius, 0));
        bag->AddChild(*body);
    }
    return S_OK;
}
