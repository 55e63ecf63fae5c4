/*
 * Turns faces, edges, lines and self-made triangles into shapes that the painter can draw. Points
 * and the indices of owned faces go into buffers on the card, found again by a storage number;
 * when there is no room, they are staged with the painter instead. A face or edge starts from the
 * shape of its points, then gets its normal, corners and indices. Index lists of every kind are
 * first brought to plain 32-bit numbers of points.
 */
#include "opengl/CardGeometry.h"

#include "primitives3d/QRT3DBoundingGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "support/QRTVisGPUStorageManager.h"

#include <algorithm>

namespace QRTInternal {

namespace {

/// Indices as the library packs them: of 8, 16 or 32 bits, numbers of points or three times as much.
class IndexReader
{
public:
    // Indices that are not numbers of points count floats, so they are divided by three: 12 means
    // point 4.
    IndexReader(const void* indices, unsigned type, bool areNumbers)
        : _indices(indices), _type(type), _divisor(areNumbers ? 1 : 3)
    {}
    std::uint32_t operator[](std::size_t i) const
    {
        const std::uint32_t value = _type == 0   ? static_cast<const std::uint8_t*>(_indices)[i]
                                    : _type == 1 ? static_cast<const std::uint16_t*>(_indices)[i]
                                                 : static_cast<const std::uint32_t*>(_indices)[i];
        return value / _divisor;
    }

private:
    const void* _indices;
    unsigned _type, _divisor;
};

/// Triangles, strips and fans, each list one after the other.
struct TriangleLists
{
    const void *triangles, *strips, *fans;
    unsigned triangleCount, stripCount, fanCount;
    const unsigned *stripLengths, *fanLengths;
};

/// Three numbers of points for each triangle.
std::vector<std::uint32_t> ReadTriangles(const TriangleLists& lists, unsigned type, bool areNumbers)
{
    const auto read = [&](const void* indices) { return IndexReader(indices, type, areNumbers); };
    std::vector<std::uint32_t> result;
    const IndexReader plain = read(lists.triangles);
    for (std::size_t i = 0; i < std::size_t{3} * lists.triangleCount; ++i)
        result.push_back(plain[i]);
    const IndexReader strip = read(lists.strips);
    // A strip of points 0 1 2 3 gives (0, 1, 2) and (2, 1, 3), so both face the same way. Strips
    // with fewer than three points give nothing, but `first` still moves past them.
    for (std::size_t first = 0, s = 0; s < lists.stripCount; first += lists.stripLengths[s++])
        for (std::size_t i = 2; i < lists.stripLengths[s]; ++i) // every second one turns the other way
            result.insert(result.end(), {strip[first + i - 2 + i % 2], strip[first + i - 1 - i % 2], strip[first + i]});
    const IndexReader fan = read(lists.fans);
    // The first point of a fan is in all its triangles: 0 1 2 3 gives (0, 1, 2) and (0, 2, 3).
    for (std::size_t first = 0, f = 0; f < lists.fanCount; first += lists.fanLengths[f++])
        for (std::size_t i = 2; i < lists.fanLengths[f]; ++i)
            result.insert(result.end(), {fan[first], fan[first + i - 1], fan[first + i]});
    return result;
}

} // namespace

static TriangleLists GetLists(QRTViz3DFace& face, unsigned& type)
{
    void *triangles, *strips, *fans;
    unsigned *stripLengths, *fanLengths, triangleCount, stripCount, fanCount;
    face.Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, type, 0);
    return {triangles, strips, fans, triangleCount, stripCount, fanCount, stripLengths, fanLengths};
}

std::vector<std::uint32_t> CardGeometry::ReadFace(QRTViz3DFace& face)
{
    unsigned type;
    const TriangleLists lists = GetLists(face, type);
    return ReadTriangles(lists, type, face.IsPacked());
}

/// Of its triangles, without a look at their indices.
std::size_t CardGeometry::CountCorners(QRTViz3DFace& face)
{
    unsigned type;
    const TriangleLists lists = GetLists(face, type);
    // Has to agree with ReadFace, because the buffer for indices is sized by this count and then
    // filled from that list. Two triangles, a strip of 5 and a fan of 4 make 2 + 3 + 2 = 7
    // triangles, so 21 corners. Raising lengths to at least 2 keeps the unsigned subtraction from
    // wrapping.
    std::size_t triangles = lists.triangleCount;
    for (const std::span lengths :
         {std::span(lists.stripLengths, lists.stripCount), {lists.fanLengths, lists.fanCount}})
        for (const unsigned length : lengths)
            triangles += std::max(length, 2u) - 2;
    return 3 * triangles;
}

// Returns the buffer and leaves it bound if it has to be filled, which `mustFill` tells. `number`
// may change on the way, and Keep then hands it back to the owner.
GLuint CardGeometry::GetBuffer(std::uint32_t& number, bool isNumber, Space space, std::size_t size, bool& mustFill)
{
    QRTVisGPUStorage* storage = isNumber ? _manager.GetStorage(number, space) : nullptr;
    if (!storage) {
        number = _manager.CreateStorage(isNumber ? number : 0, space);
        storage = _manager.GetStorage(number, space);
        if (!storage)
            return 0;
    }
    // A buffer with a frame other than 0 counts as filled. It is only stamped with the current
    // frame, and `size` is not looked at.
    if (storage->GetID() != 0 && storage->GetFrame() != 0) {
        storage->SetFrame(_manager.GetFrame());
        return storage->GetID();
    }
    // The old size is given back before the new one is checked, so a refill can use its own room.
    // Setting the size to 0 keeps it from being given back twice if the method leaves early below.
    _manager.IncreaseMemFree(static_cast<float>(storage->GetSize())); // what it held before
    storage->SetSize(0);
    if (size == 0 || _manager.CheckMemFree(static_cast<float>(size)) < static_cast<float>(size))
        return 0;
    GLuint buffer = storage->GetID();
    if (buffer == 0)
        glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    // Only reserves the room; the contents are undefined until the caller writes them.
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(size), nullptr, GL_STATIC_DRAW);
    storage->SetID(buffer);
    storage->SetSize(static_cast<std::uint32_t>(size));
    storage->SetFrame(_manager.GetFrame());
    _manager.DecreaseMemFree(static_cast<float>(size));
    mustFill = true;
    return buffer;
}

/// Places, then normals, then coordinates of textures. A shape with the buffer as its key remembers them for this round.
Shape CardGeometry::GetPoints(QRTVizVertexBuffer& points)
{
    // The remembered shape is returned by value, so what a face or edge changes in it does not
    // reach others with the same points.
    const std::uint32_t known = _painter.FindShape(&points);
    if (known != Shape::None)
        return _painter.GetShape(known);

    const unsigned count = points.GetNumberOfVertices();
    // Normals count only if there is one for each point.
    const bool hasNormals = points.GetNormals() && points.GetNumberOfNormals() == count;
    const unsigned dimension = points.GetTextures() ? points.GetNumberOfTextureCoordinates() : 0;
    const std::size_t triples = std::size_t(count) * 3 * sizeof(float);
    std::vector<float> coordinates;
    // Coordinates are brought to three for each point: missing ones are zero, and those after the
    // third are dropped.
    if (dimension > 0) {
        coordinates.resize(std::size_t(count) * 3);
        for (std::size_t i = 0; i < count; ++i)
            std::copy_n(points.GetTextures() + i * dimension, std::min(dimension, 3u), &coordinates[3 * i]);
    }

    Shape shape;
    // The parts follow each other without gaps. Ten points with normals and coordinates take 120
    // bytes for each part, so normals start at 120, coordinates at 240, and the size is 360.
    std::size_t size = triples;
    if (hasNormals) {
        shape.normals = static_cast<std::uint32_t>(size);
        size += triples;
    }
    if (dimension > 0) {
        shape.coordinates = static_cast<std::uint32_t>(size);
        size += triples;
    }
    // The same steps fill either the buffer or the staged memory, so both have one layout; `put`
    // gets the offset and the source.
    const auto write = [&](auto put) {
        put(0, points.GetVertices());
        if (hasNormals)
            put(shape.normals, points.GetNormals());
        if (dimension > 0)
            put(shape.coordinates, coordinates.data());
    };
    shape.points = Keep(points, PointSpace, size, [&] {
        write([&](std::uint32_t at, const float* from) { glBufferSubData(GL_ARRAY_BUFFER, at, triples, from); });
    });
    if (!shape.points) {
        std::uint32_t start;
        std::byte* const staged = _painter.Stage<std::byte>(size, start).data();
        write([&](std::uint32_t at, const float* from) {
            std::copy_n(reinterpret_cast<const std::byte*>(from), triples, staged + at);
        });
        // Staged parts begin at `start` in the painter's memory, so each offset moves by it. None
        // marks an absent part and must stay as it is.
        for (std::uint32_t* const offset : {&shape.places, &shape.normals, &shape.coordinates})
            if (*offset != Shape::None)
                *offset += start;
    }
    // Read after Keep, which may have given the points a new number.
    shape.order = std::uint64_t{points.GetStorageID()} << 32;
    // Stored before any face adds its own normal or indices, as other faces may share these
    // points.
    _painter.AddShape(&points, shape);
    return shape;
}

void CardGeometry::StageIndices(Shape& shape, const std::vector<std::uint32_t>& indices)
{
    // A zero here says that the indices are staged and not in a buffer of their own; `firstIndex`
    // is set by Stage.
    shape.indices = 0;
    shape.count = static_cast<std::uint32_t>(indices.size());
    std::ranges::copy(indices, _painter.Stage<std::uint32_t>(indices.size(), shape.firstIndex).begin());
}

void CardGeometry::StageCorners(Shape& shape, const QRTVizVertexBuffer& points,
                                const std::vector<std::uint32_t>& triangles)
{
    // Taken before the loop, since each staged corner raises the count. SetNormal must have run
    // already, as it decides whether the normal of the face or those of the points are used.
    shape.firstCorner = _painter.GetCornerCount();
    shape.cornerCount = static_cast<std::uint32_t>(triangles.size());
    for (const std::uint32_t point : triangles)
        _painter.StageCorner(points.GetVertices() + 3 * point,
                             shape.normals == Shape::None ? shape.normal : points.GetNormals() + 3 * point);
}

/// One normal for the whole face, when it has one; none at all is zero, and the surface is lit as it lies.
void CardGeometry::SetNormal(Shape& shape, const QRTVizVertexBuffer&, const QRTViz3DFace& face) const
{
    if (const float* const normal = face.GetNormal()) {
        // The normal of the face wins over normals of the points, which would otherwise still be
        // read.
        shape.normals = Shape::None;
        std::copy_n(normal, 3, shape.normal);
    }
}

Shape CardGeometry::GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face)
{
    Shape shape = GetPoints(points);
    SetNormal(shape, points, face);
    const std::vector<std::uint32_t> triangles = ReadFace(face);
    if (_painter.WantsCorners(triangles.size()))
        StageCorners(shape, points, triangles);
    StageIndices(shape, triangles);
    return shape;
}

// The counts of places and normals are in floats, not points. All that is needed is copied to the
// painter before Clear gets the arrays back.
Shape CardGeometry::Unfold(QRT3DBoundingGP& primitive, const std::vector<float>& coordinates)
{
    int allocated, placeCount, normalCount, triangleCount, stripCount, fanCount;
    float *places, *normals;
    int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    primitive.Get(&allocated, &places, &placeCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    const auto lengths = [](const int* values) { return reinterpret_cast<const unsigned*>(values); };
    constexpr unsigned WideIndices = 2;
    Shape shape;
    std::copy_n(places, placeCount, _painter.Stage<float>(placeCount, shape.places).begin());
    // Normals and coordinates are taken only if they match the places in number; otherwise the
    // shape goes without them.
    if (normalCount == placeCount)
        std::copy_n(normals, normalCount, _painter.Stage<float>(normalCount, shape.normals).begin());
    if (coordinates.size() == static_cast<std::size_t>(placeCount) && placeCount > 0)
        std::ranges::copy(coordinates, _painter.Stage<float>(placeCount, shape.coordinates).begin());
    StageIndices(shape, ReadTriangles({triangles, strips, fans, static_cast<unsigned>(triangleCount),
                                       static_cast<unsigned>(stripCount), static_cast<unsigned>(fanCount),
                                       lengths(stripLengths), lengths(fanLengths)},
                                      WideIndices, false));
    // Nothing may read the primitive's arrays after this; the shape refers only to staged copies.
    primitive.Clear(&allocated, &places, &placeCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                    &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    return shape;
}

Shape CardGeometry::GetEdge(QRTVizVertexBuffer& points, QRTViz3DEdge& edge)
{
    Shape shape = GetPoints(points);
    void* indices;
    unsigned count, type;
    edge.Get(indices, count, type, 0);
    const IndexReader reader(indices, type, edge.IsPacked());
    std::vector<std::uint32_t> numbers(count);
    for (std::size_t i = 0; i < count; ++i)
        numbers[i] = reader[i];
    // The indices are one open line, each point joined to the next.
    shape.mode = GL_LINE_STRIP;
    StageIndices(shape, numbers);
    return shape;
}

Shape CardGeometry::GetLine(std::span<const float> places, std::span<const std::uint32_t> indices, bool areNumbers,
                            int kind)
{
    constexpr GLenum Modes[] = {GL_LINES, GL_LINE_STRIP, GL_LINE_LOOP, GL_LINE_LOOP};
    Shape shape;
    // The mask keeps the table from being read past its end. Kinds 2 and 3 both close the line.
    shape.mode = Modes[kind & 3];
    std::ranges::copy(places, _painter.Stage<float>(places.size(), shape.places).begin());
    // Twelve floats are four points. With indices, StageIndices replaces this count by theirs.
    shape.count = static_cast<std::uint32_t>(places.size() / 3);
    if (indices.empty())
        return shape;
    std::vector<std::uint32_t> numbers(indices.begin(), indices.end());
    if (!areNumbers)
        for (std::uint32_t& number : numbers)
            number /= 3;
    StageIndices(shape, numbers);
    return shape;
}

} // namespace QRTInternal
