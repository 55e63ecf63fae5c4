/*
 * Turns the library's faces, edges, lines, bands and pipes into shapes: points as the card reads
 * them, and 32-bit corners that number them. The size is worked out first, then Keep looks under
 * the owner's number for a place in the painter's store, and data is written when that place is
 * new or out of date. Faces and edges ask for points and corners separately, so that a buffer of
 * points can serve several of them; lines, bands and pipes put both into one place. Whatever gets
 * no place goes to the stage instead. Counting and writing have to agree to the last corner, since
 * the writers check no bounds.
 */
#include "opengl/meshes/CardGeometry.h"

#include "card/QRTVisGPUStorageManager.h"
#include "mathematics/QRTMathPoint.h"
#include "opengl/batches/Painter.h"
#include "primitives3d/QRT3DBoundingGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/BodyLine.h"
#include "reps3d/DrawnLines.h"

#include <algorithm>
#include <cstring>

namespace QRTInternal {

namespace {

/// Indices as the library packs them: of 8, 16 or 32 bits, numbers of points or three times as much.
class IndexReader
{
public:
    // Packed indices are numbers of points already. The others are offsets into an array of floats
    // with three for each point, so 12 stands for point 4.
    IndexReader(const void* indices, unsigned type, bool areNumbers)
        : _indices(indices), _type(type), _divisor(areNumbers ? 1 : 3)
    {}
    // Type 0 is read as 8 bits and type 1 as 16; whatever else comes is taken for 32.
    std::uint32_t operator[](std::size_t i) const
    {
        const std::uint32_t value = _type == 0   ? static_cast<const std::uint8_t*>(_indices)[i]
                                    : _type == 1 ? static_cast<const std::uint16_t*>(_indices)[i]
                                                 : static_cast<const std::uint32_t*>(_indices)[i];
        return value / _divisor;
    }

private:
    // Borrowed from the face or primitive, so a reader must not outlive the lists it was made for.
    const void* _indices;
    unsigned _type, _divisor;
};

/// Triangles, strips and fans, each list one after the other.
struct TriangleLists
{
    // Indices of all strips lie in one array without gaps, and so do those of the fans; the
    // lengths alone tell where the next one begins.
    const void *triangles, *strips, *fans;
    unsigned triangleCount, stripCount, fanCount;
    const unsigned *stripLengths, *fanLengths;

    // A strip or fan of n indices makes n - 2 triangles. Two plain triangles and one strip of 5
    // give 2 + 3 = 5 triangles, thus 15 corners. ReadTriangles writes just as many.
    std::size_t CountCorners() const
    {
        std::size_t triangles = triangleCount;
        // Lengths are unsigned: without the lower bound of 2 a strip of 0 or 1 indices would wrap
        // round to a huge count instead of adding nothing.
        for (const std::span lengths : {std::span(stripLengths, stripCount), {fanLengths, fanCount}})
            for (const unsigned length : lengths)
                triangles += std::max(length, 2u) - 2;
        return 3 * triangles;
    }
};

/// Three numbers of points for each triangle, to where they are wanted: there may be millions.
void ReadTriangles(const TriangleLists& lists, unsigned type, bool areNumbers, std::uint32_t* to)
{
    const auto read = [&](const void* indices) { return IndexReader(indices, type, areNumbers); };
    const IndexReader plain = read(lists.triangles);
    // Counted in size_t, as three times the number of triangles may not fit into 32 bits.
    for (std::size_t i = 0; i < std::size_t{3} * lists.triangleCount; ++i)
        *to++ = plain[i];
    const IndexReader strip = read(lists.strips);
    // A strip 0, 1, 2, 3 becomes 0, 1, 2 and then 2, 1, 3: swapping the first two corners of odd
    // triangles keeps all of them facing the same way. Strips that are too short write nothing,
    // but still move `first` on.
    for (std::size_t first = 0, s = 0; s < lists.stripCount; first += lists.stripLengths[s++])
        for (std::size_t i = 2; i < lists.stripLengths[s]; ++i) // every second one turns the other way
            for (const std::size_t corner : {i - 2 + i % 2, i - 1 - i % 2, i})
                *to++ = strip[first + corner];
    const IndexReader fan = read(lists.fans);
    // All triangles of a fan share its first index: of 5 indices come 0, 1, 2, then 0, 2, 3, then
    // 0, 3, 4.
    for (std::size_t first = 0, f = 0; f < lists.fanCount; first += lists.fanLengths[f++])
        for (std::size_t i = 2; i < lists.fanLengths[f]; ++i)
            for (const std::size_t corner : {std::size_t{0}, i - 1, i})
                *to++ = fan[first + corner];
}

} // namespace

// Copies no indices: the pointers lead to what the face hands out. The width of the indices comes
// back in `type`, which an IndexReader needs.
static TriangleLists GetLists(QRTViz3DFace& face, unsigned& type)
{
    void *triangles, *strips, *fans;
    unsigned *stripLengths, *fanLengths, triangleCount, stripCount, fanCount;
    face.Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, type, 0);
    return {triangles, strips, fans, triangleCount, stripCount, fanCount, stripLengths, fanLengths};
}

std::size_t CardGeometry::CountCorners(QRTViz3DFace& face)
{
    // Has to be passed but is not used here, for the count depends on lengths and not on how wide
    // the indices are.
    unsigned type;
    return GetLists(face, type).CountCorners();
}

// ---- what stays on the card

namespace {

// Places in the store are counted in steps, corners in 32-bit numbers. A place at step 5 has its
// first corner at 5 * CornersInStep.
constexpr std::uint32_t CornersInStep = ShapeStore::Step / sizeof(std::uint32_t);

/// An edge has no number of its own, but room for one of the driver's.
struct EdgeOwner
{
    // Gives an edge the three methods that Keep expects of an owner. A handle of 0 means that it
    // has no number yet.
    std::uint32_t GetStorageID() const { return edge->GetDriverHandle(); }
    void SetStorageID(std::uint32_t number) { edge->SetDriverHandle(number); }
    bool StorageIDisValid() const { return GetStorageID() != 0; }

    QRT3DEdgeGP* edge;
};

} // namespace

template <class Owner>
CardGeometry::Kept CardGeometry::Keep(Owner& owner, Space space, std::size_t size)
{
    // Keep works on a copy of the number and may replace it. A new one goes back to the owner even
    // if no room was found, so that the next call finds the same storage entry.
    std::uint32_t number = owner.GetStorageID();
    const Kept kept = Keep(number, owner.StorageIDisValid(), space, size);
    if (number != owner.GetStorageID())
        owner.SetStorageID(number);
    return kept;
}

// Ends in one of three ways: a page without `toFill` when the data is there, a page with `toFill`
// when the caller has to write all of it, or no page when the caller must use the stage.
CardGeometry::Kept CardGeometry::Keep(std::uint32_t& number, bool isNumber, Space space, std::size_t size)
{
    ShapeStore& store = _painter.GetStore();
    // A number may be left over from a storage that the manager does not have any more. Then it is
    // offered for the new storage, and the lookup is repeated, as the number may have changed.
    QRTVisGPUStorage* storage = isNumber ? _manager.GetStorage(number, space) : nullptr;
    if (!storage) {
        number = _manager.CreateStorage(isNumber ? number : 0, space);
        storage = _manager.GetStorage(number, space);
        if (!storage)
            return {};
    }
    // The storage entry carries the place: its ID is the name, its value the page, its index
    // offset the first step. They are set together below and must stay together.
    ShapeStore::Place place{storage->GetID(), storage->GetValue(), storage->GetIndexOffset()};
    const bool isSameSize = place.name != 0 && storage->GetSize() == size;
    // The same size alone is not enough. With a frame of 0 the place is kept, but its content
    // counts as out of date: the code goes past the part that looks for a new place and has it
    // written again.
    if (isSameSize && storage->GetFrame() != 0) {
        storage->SetFrame(_manager.GetFrame());
        return {&store.GetPage(place.page), place.first, nullptr, GetKey(number, space)};
    }
    if (!isSameSize) {
        _manager.DestroyStorage(number, space);
        const auto wanted = static_cast<float>(size);
        // Nothing at all gets no place either, so empty geometry ends up at the stage with counts
        // of 0.
        if (size == 0 || _manager.CheckMemFree(wanted) < wanted)
            return {};
        place = store.Add(size);
        if (place.name == 0)
            return {};
        storage->SetID(place.name);
        storage->SetValue(place.page);
        storage->SetIndexOffset(place.first);
        storage->SetSize(static_cast<std::uint32_t>(size));
        // Charged after the store has found a place, so a failed attempt costs nothing.
        _manager.DecreaseMemFree(wanted);
    }
    // From here on the data counts as present, though it is not written yet. Whoever gets `toFill`
    // has to fill it at once, or later calls will draw what happens to be there.
    storage->SetFrame(_manager.GetFrame());
    return {&store.GetPage(place.page), place.first, store.Write(place, size), GetKey(number, space)};
}

/// A shape with the buffer as its key remembers them for this round.
Shape CardGeometry::GetPoints(QRTVizVertexBuffer& points)
{
    // Several faces or edges may use one buffer in a round. The first one brings the points in,
    // the others get a copy of that shape.
    const std::uint32_t known = _painter.GetStage().FindShape(&points);
    if (known != Shape::None)
        return _painter.GetStage().GetShape(known);

    const unsigned count = points.GetNumberOfVertices();
    const std::size_t normalCount =
        points.GetNormals() ? points.GetNumberOfNormals() : 0; // flat faces come last, without
    // Without texture coordinates this is 0 and nothing is copied below. With three for each point
    // the reading goes on by three, but the first two are taken; a single one leaves the second at
    // 0.
    const unsigned dimension = points.GetTextures() ? points.GetNumberOfTextureCoordinates() : 0;
    const auto write = [&](ShapePoint* to) {
        for (std::size_t i = 0; i < count; ++i, ++to) {
            *to = {};
            std::copy_n(points.GetVertices() + 3 * i, 3, to->place);
            if (i < normalCount)
                std::copy_n(points.GetNormals() + 3 * i, 3, to->normal);
            std::copy_n(points.GetTextures() + i * dimension, std::min(dimension, 2u), to->coordinates);
        }
    };

    Shape shape;
    // As a step is as large as a point, the first step of a place serves directly as the number of
    // its first point.
    static_assert(sizeof(ShapePoint) == ShapeStore::Step);
    const Kept kept = Keep(points, PointSpace, count * sizeof(ShapePoint));
    shape.pointPage = kept.page;
    shape.firstPoint = kept.first;
    shape.kept[0] = kept.key;
    shape.hasCoordinates = dimension > 0;
    // If neither case holds, the points are on the card already and nothing is to be written.
    if (kept.toFill)
        write(reinterpret_cast<ShapePoint*>(kept.toFill));
    else if (!kept.page)
        write(_painter.GetStage().AddPoints(count, shape).data());
    shape.order = points.GetOrder();
    // Remembered before any corners are set: callers add their own corners, normal and mode to the
    // copy they get.
    _painter.GetStage().AddShape(&points, shape);
    return shape;
}

/// `write` puts the corners where it is told, when they have to go to the card.
template <class Owner, class Write>
void CardGeometry::SetCorners(Shape& shape, Owner* owner, std::size_t count, Write write)
{
    // A normal for the whole face lies ahead of the corners in the same place, so it is part of
    // the size, and the first corner comes after it.
    const std::size_t before = shape.hasNormal ? Shape::NormalSize : 0;
    const Kept kept = owner ? Keep(*owner, CornerSpace, (before + count) * sizeof(std::uint32_t)) : Kept{};
    if (!kept.page) {
        // Here the normal is not put before the corners; it stays in the shape.
        write(_painter.GetStage().AddCorners(count, shape).data());
        return;
    }
    shape.cornerPage = kept.page;
    shape.kept[1] = kept.key;
    // From steps to corners, then past the normal. Without a normal `before` is 0 and the place
    // starts with the first corner.
    shape.firstCorner = kept.first * CornersInStep + static_cast<std::uint32_t>(before);
    shape.count = static_cast<std::uint32_t>(count);
    if (!kept.toFill)
        return;
    // Floats and corners are equally large, so `before` counts both. Without a normal this copies
    // nothing.
    std::memcpy(kept.toFill, shape.normal, before * sizeof(float));
    write(reinterpret_cast<std::uint32_t*>(kept.toFill) + before);
}

// ---- shapes

Shape CardGeometry::GetFace(QRTVizVertexBuffer& points, QRTViz3DFace& face, QRT3DFaceGP* owner)
{
    Shape shape = GetPoints(points);
    if (const float* const normal = face.GetNormal()) { // one for the whole face
        shape.hasNormal = true;
        std::copy_n(normal, 3, shape.normal);
    }
    unsigned type;
    const TriangleLists lists = GetLists(face, type);
    // Points and corners are kept under different numbers, that of the buffer and that of the
    // face. Without an owner the corners go to the stage, even if the points stay on the card.
    SetCorners(shape, owner, lists.CountCorners(),
               [&](std::uint32_t* to) { ReadTriangles(lists, type, face.IsPacked(), to); });
    return shape;
}

// The order matters: whatever is greater than Open is treated as closed, when counting as well as
// when joining.
enum LineKind : int { Pairs, Open, Closed };

// Five points make 4 corners as pairs, where the last point is left over, 8 as an open line and 10
// as a closed one. JoinPoints writes exactly that many, so a change to one needs the same change
// to the other.
static std::size_t CountCorners(std::size_t points, int kind)
{
    return points < 2 ? 0 : kind == Pairs ? points / 2 * 2 : 2 * (kind == Open ? points - 1 : points);
}

/// Two corners for each stretch of a line with so many points.
static void JoinPoints(std::size_t count, int kind, auto getPoint, std::uint32_t* to)
{
    const auto join = [&](std::size_t a, std::size_t b) {
        *to++ = getPoint(a);
        *to++ = getPoint(b);
    };
    // Written as i + 1 < count, since count - 1 would wrap round for a line without points.
    for (std::size_t i = 0; i + 1 < count; i += kind == Pairs ? 2 : 1)
        join(i, i + 1);
    // The stretch back to the start. A closed line of two points thus goes there and back, with 4
    // corners.
    if (kind > Open && count > 1)
        join(count - 1, 0);
}

Shape CardGeometry::GetEdge(QRTVizVertexBuffer& points, QRTViz3DEdge& edge, QRT3DEdgeGP* owner)
{
    Shape shape = GetPoints(points);
    shape.mode = GL_LINES;
    shape.isOneLine = true;
    // Lives as long as the call does; the handle itself is stored in the edge.
    EdgeOwner kept{owner};
    SetCorners(shape, owner ? &kept : nullptr, QRTInternal::CountCorners(edge.GetSize(), Open), [&](std::uint32_t* to) {
        void* indices;
        unsigned size, type;
        edge.Get(indices, size, type, 0);
        const IndexReader reader(indices, type, edge.IsPacked());
        JoinPoints(
            size, Open, [&](std::size_t i) { return reader[i]; }, to);
    });
    return shape;
}

/// Where a line bends it may follow a round skin, see ShapePoint. Its stretches lie under that by no more than what both ends tell, in
/// between. Corners tell nothing.
static QRTMathVectorf GetWayToSkin(std::size_t count, int kind, std::size_t i, auto getPlace)
{
    // Allows bends up to about 23 degrees. Comparing squares saves the roots for all points that
    // turn out to be corners.
    constexpr float Sharp = 0.85f; // the square of a cosine
    if (count < 3)
        return {};
    // The ends of an open line have one neighbour, so they take over the bend of the point next to
    // them: of 5 points, 0 uses 1 and 4 uses 3.
    if (kind == Open)
        i = std::clamp<std::size_t>(i, 1, count - 2); // it goes on as it bends
    const QRTMathPointf here = getPlace(i);
    const QRTMathVectorf before = here - getPlace((i > 0 ? i : count) - 1), after = getPlace((i + 1) % count) - here;
    const float first = before * before, second = after * after, along = before * after;
    // The sign has to be tested first, as squaring loses it. This also sorts out points that
    // coincide: a stretch of length 0 gives 0 here, so the divisions below never meet it.
    if (along <= 0 || along * along < Sharp * first * second)
        return {};
    // Both stretches are brought to the longer length, and half their difference points away from
    // the centre of the bend. Stretches (6, 1, 0) and (6, -1, 0) pass, with 35 * 35 = 1225 against
    // 0.85 * 37 * 37, about 1164, and give (0, 1, 0).
    const float longer = std::max(first, second);
    return (before * std::sqrt(longer / first) - after * std::sqrt(longer / second)) / 2;
}

/// `saddles` are those of the first edges, see ShapePoint.
static std::size_t GetPlaceOnCard(std::size_t point, std::span<const SaddleEdge> saddles)
{
    // Each of the first edges is followed by the record of its saddle. With two saddles, points 0
    // to 5 go to 0, 1, 3, 4, 6 and 7, and the records to 2 and 5.
    return point + std::min(point / 2, saddles.size());
}

static void WritePoints(const QRT3DLineGP& line, const DrawnLines* lines, const BodyLine* body,
                        std::span<const SaddleEdge> saddles, std::span<ShapePoint> points)
{
    const auto getPlace = [&](std::size_t i) { return QRTMathPointf(line.GetPoints() + 3 * i); };
    // The span has room for points and saddles, so the saddles are taken off to get the points of
    // the line. There must be at least two of these for each saddle, else its record would lie
    // beyond the end.
    for (std::size_t i = 0; i < points.size() - saddles.size(); ++i) {
        ShapePoint& point = points[GetPlaceOnCard(i, saddles)];
        point = {};
        std::copy_n(line.GetPoints() + 3 * i, 3, point.place);
        // The fields mean different things by the kind of line: a radius for a body line, the way
        // to the skin for a plain connected one, and for drawn lines what they hold beside each
        // point.
        if (body)
            point.coordinates[0] = body->GetRadius();
        else if (!lines && line.GetLineType() != Pairs)
            std::copy_n(GetWayToSkin(points.size(), line.GetLineType(), i, getPlace).Data(), 3, point.normal);
        if (!lines)
            continue;
        std::copy_n(lines->GetBeside()[i].first, 3, point.normal);
        std::copy_n(lines->GetBeside()[i].second, 2, point.coordinates);
        // Added to the coordinate that is there already, one step at the first end of the edge and
        // two at the second, so that the ends differ.
        if (i / 2 < saddles.size())
            point.coordinates[1] += static_cast<float>(ShapePoint::SaddleStep * (1 + i % 2));
    }
    for (std::size_t i = 0; i < saddles.size(); ++i) {
        const auto& [along, twist, across, width, step, leastStep] = saddles[i];
        // Takes the room of a point without being one. No corner leads here, because the corners
        // go through GetPlaceOnCard as well.
        points[3 * i + 2] = {{along, twist, across}, {width, step, leastStep}, {0, 0}};
    }
}

/// Its points and corners have one place, one after the other.
template <class Owner, class Write>
Shape CardGeometry::PutTogether(Owner* owner, Space space, Shape shape, std::size_t pointCount, std::size_t cornerCount,
                                Write write)
{
    // Stays empty without an owner, which leads to the stage in the same way as a lack of room.
    Kept kept;
    if (owner)
        kept = Keep(*owner, space, pointCount * sizeof(ShapePoint) + cornerCount * sizeof(std::uint32_t));
    if (!kept.page) {
        ShapePoint* const points = _painter.GetStage().AddPoints(pointCount, shape).data();
        write(points, _painter.GetStage().AddCorners(cornerCount, shape).data());
        return shape;
    }
    shape.pointPage = shape.cornerPage = kept.page;
    // One key is enough, as points and corners share a place and come and go together.
    shape.kept[0] = kept.key;
    shape.firstPoint = kept.first;
    // The corners begin at the step after the last point: a place at step 10 with 4 points has
    // them from step 14 on.
    shape.firstCorner = (kept.first + static_cast<std::uint32_t>(pointCount)) * CornersInStep;
    shape.count = static_cast<std::uint32_t>(cornerCount);
    // Null when the card has the data; then `write` is not called, and the work of making points
    // and corners is saved.
    if (auto* const points = reinterpret_cast<ShapePoint*>(kept.toFill))
        write(points, reinterpret_cast<std::uint32_t*>(points + pointCount));
    return shape;
}

/// Others may have new points each time.
static QRT3DLineGP* GetOwner(QRT3DLineGP& line)
{
    return line.OwnsPoints() ? &line : nullptr;
}

/// Between those of the stretches beside a point.
static QRTMathVectorf GetWay(const QRT3DLineGP& line, std::size_t i)
{
    const auto count = static_cast<std::size_t>(line.GetNbPoints());
    const bool isClosed = line.GetLineType() > Open, arePairs = line.GetLineType() == Pairs;
    // Of length 1, so that a long stretch does not outweigh a short one beside it. Points that
    // coincide give a zero vector instead of a division by 0.
    const auto getStretch = [&](std::size_t from, std::size_t to) {
        const QRTMathVectorf way =
            QRTMathPointf(line.GetPoints() + 3 * to) - QRTMathPointf(line.GetPoints() + 3 * from);
        const float length = way.Length();
        return length > 0 ? way / length : way;
    };
    // At the ends of an open line the missing neighbour is the point itself, whose stretch is zero
    // and adds nothing. A closed line goes round.
    const std::size_t next = i + 1 < count ? i + 1 : isClosed ? 0 : i, last = i > 0 ? i - 1 : isClosed ? count - 1 : i;
    // In pairs, an even point looks ahead to its partner and an odd one back, so that neighbouring
    // pairs do not bend each other.
    const QRTMathVectorf way = (arePairs && i % 2 == 1 ? QRTMathVectorf() : getStretch(i, next)) +
                               (arePairs && i % 2 == 0 ? QRTMathVectorf() : getStretch(last, i));
    // The sum vanishes for a single point, for points that coincide, and where the line turns
    // straight back. The shaders get some direction even then.
    return way * way > 0 ? way : QRTMathVectorf(1, 0, 0);
}

/// Two points beside each point of the line, four more round each of its ends. The shaders move them there, by the direction that
/// each has as its normal, and by its coordinates: the radius, below 0 on the other side, and 0 or the corner of the end.
Shape CardGeometry::GetBand(BodyLine& line)
{
    const auto count = static_cast<std::size_t>(line.GetNbPoints());
    const int kind = line.GetLineType();
    const std::size_t stretchCount = QRTInternal::CountCorners(count, kind) / 2;
    // A closed line has no ends, an open one has two, and in pairs each point that has a partner
    // is one. An open line of 3 points has 2 stretches and 2 ends: 6 + 8 = 14 points and 6 * (2 +
    // 2) = 24 corners.
    const std::size_t endCount = count < 2 || kind > Open ? 0 : kind == Open ? 2 : count / 2 * 2;
    const std::size_t pointCount = 2 * count + 4 * endCount, cornerCount = 6 * (stretchCount + endCount);
    Shape shape;
    const auto write = [&](ShapePoint* point, std::uint32_t* corner) {
        const auto addPoint = [&](std::size_t i, const QRTMathVectorf& way, float aside, float ahead) {
            *point = {};
            std::copy_n(line.GetPoints() + 3 * i, 3, point->place);
            std::copy_n(way.Data(), 3, point->normal);
            point->coordinates[0] = aside * line.GetRadius();
            point++->coordinates[1] = ahead;
        };
        // Expects the two sides of a pair next to each other, at a and a + 1. Its two triangles
        // share the edge from a + 1 to b.
        const auto addSquare = [&](std::size_t a, std::size_t b) { // between two pairs of points
            for (const std::size_t i : {a, a + 1, b, b, a + 1, b + 1})
                *corner++ = static_cast<std::uint32_t>(i);
        };
        // Point i of the line becomes 2 * i and 2 * i + 1, on which the numbers of the squares
        // below rely.
        for (std::size_t i = 0; i < count; ++i)
            for (const float aside : {-1.f, 1.f})
                addPoint(i, GetWay(line, i), aside, 0);
        std::vector<std::uint32_t> stretches(2 * stretchCount);
        JoinPoints(
            count, kind, [](std::size_t i) { return static_cast<std::uint32_t>(i); }, stretches.data());
        for (std::size_t i = 0; i < stretches.size(); i += 2)
            addSquare(2 * stretches[i], 2 * stretches[i + 1]);
        // Follows all points of the stretches, so the four of an end start at 2 * count + 4 * end.
        // The way is turned round at even ends, where a line or pair begins, so that ahead is
        // outwards at both ends.
        for (std::size_t end = 0; end < endCount; ++end) {
            const std::size_t i = kind == Open && end == 1 ? count - 1 : end;
            for (const float ahead : {-1.f, 1.f})
                for (const float aside : {-1.f, 1.f})
                    addPoint(i, GetWay(line, i) * (end % 2 == 0 ? -1.f : 1.f), aside, ahead);
            addSquare(2 * count + 4 * end, 2 * count + 4 * end + 2);
        }
    };
    shape.isLit = true;
    return PutTogether(GetOwner(line), CornerSpace, shape, pointCount, cornerCount, write);
}

Shape CardGeometry::GetLine(QRT3DLineGP& line)
{
    // Compares the exact class: one derived from BodyLine would be treated as a plain line.
    BodyLine* const body = line.GetMetaObject() == BodyLine::MetaObject() ? static_cast<BodyLine*>(&line) : nullptr;
    if (body && body->GetBody())
        return GetBand(*body);
    const auto count = static_cast<std::size_t>(line.GetNbPoints());
    const int kind = line.GetLineType();
    const std::size_t cornerCount = QRTInternal::CountCorners(count, kind);
    const bool isDrawn = line.GetMetaObject() == DrawnLines::MetaObject();
    const DrawnLines* const lines = isDrawn ? static_cast<const DrawnLines*>(&line) : nullptr;
    const std::span<const SaddleEdge> saddles = lines ? lines->GetSaddles() : std::span<const SaddleEdge>();
    const std::size_t pointCount = count + saddles.size();
    // Corners have to leave out the records of saddles between the points. Without saddles the
    // numbers stay as they are.
    const auto getPoint = [saddles](std::size_t i) { return static_cast<std::uint32_t>(GetPlaceOnCard(i, saddles)); };
    Shape shape;
    shape.mode = GL_LINES;
    shape.isLit = body != nullptr;
    shape.isOneLine = kind != Pairs;
    shape.isOutline = lines && lines->IsOutline();
    shape.hasStarts = lines && !lines->IsOutline();
    shape.hasColours = lines && lines->HasColors();
    if (lines)
        shape.opacity = lines->GetOpacity();
    // The size includes the saddles, so a change in their number makes Keep look for another
    // place.
    return PutTogether(GetOwner(line), CornerSpace, shape, pointCount, cornerCount,
                       [&](ShapePoint* points, std::uint32_t* corners) {
                           WritePoints(line, lines, body, saddles, {points, pointCount});
                           JoinPoints(count, kind, getPoint, corners);
                       });
}

Shape CardGeometry::GetLine(const float* places, std::size_t count, int dimension, int kind,
                            std::span<const std::uint32_t> indices, bool areNumbers)
{
    Shape shape;
    shape.mode = GL_LINES;
    shape.isOneLine = kind != Pairs;
    const std::span<ShapePoint> points = _painter.GetStage().AddPoints(places, count, dimension, shape);
    const std::uint32_t divisor = areNumbers ? 1 : 3;
    // With indices the line is as long as their list, which may name a point more than once or
    // leave some out.
    const std::size_t joined = indices.empty() ? count : indices.size();
    const auto getPoint = [&](std::size_t i) {
        return indices.empty() ? static_cast<std::uint32_t>(i) : indices[i] / divisor;
    };
    JoinPoints(joined, kind, getPoint,
               _painter.GetStage().AddCorners(QRTInternal::CountCorners(joined, kind), shape).data());
    if (kind == Pairs)
        return shape;
    const auto getPlace = [&](std::size_t i) { return QRTMathPointf(points[getPoint(i)].place); };
    // Reads places and writes normals, so it can work on the points in their final room. A point
    // that the line passes twice keeps the way of the last time.
    for (std::size_t i = 0; i < joined; ++i)
        std::copy_n(GetWayToSkin(joined, kind, i, getPlace).Data(), 3, points[getPoint(i)].normal);
    return shape;
}

/// `addPoints` and `addCorners` tell where so many of them go.
static bool WriteSurface(QRT3DBoundingGP& primitive, const std::vector<float>& coordinates, auto addPoints,
                         auto addCorners)
{
    int allocated, placeCount, normalCount, triangleCount, stripCount, fanCount;
    float *places, *normals;
    int *triangles, *strips, *stripLengths, *fans, *fanLengths;
    // The arrays are lent until Clear below, which needs the same variables again. Everything has
    // to be copied in between.
    primitive.Get(&allocated, &places, &placeCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    const auto lengths = [](const int* values) { return reinterpret_cast<const unsigned*>(values); };
    constexpr unsigned WideIndices = 2;
    const std::span<ShapePoint> points = addPoints(static_cast<std::size_t>(placeCount) / 3);
    // The counts are of floats, three for each point. Coordinates or normals whose count does not
    // match that of the places are left out as a whole, and zeros remain.
    const bool hasCoordinates = coordinates.size() == static_cast<std::size_t>(placeCount) && placeCount > 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        points[i] = {};
        for (std::size_t axis = 0; axis < 3; ++axis) {
            points[i].place[axis] = places[3 * i + axis];
            if (normalCount == placeCount)
                points[i].normal[axis] = normals[3 * i + axis];
        }
        if (hasCoordinates)
            std::copy_n(&coordinates[3 * i], 2, points[i].coordinates);
    }
    const TriangleLists lists = {triangles,
                                 strips,
                                 fans,
                                 static_cast<unsigned>(triangleCount),
                                 static_cast<unsigned>(stripCount),
                                 static_cast<unsigned>(fanCount),
                                 lengths(stripLengths),
                                 lengths(fanLengths)};
    // The indices are ints, hence the wide type, and offsets into the floats, hence no numbers of
    // points: the reader divides them by 3.
    ReadTriangles(lists, WideIndices, false, addCorners(lists.CountCorners()));
    primitive.Clear(&allocated, &places, &placeCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                    &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    return hasCoordinates;
}

Shape CardGeometry::Unfold(QRT3DBoundingGP& primitive, const std::vector<float>& coordinates)
{
    Shape shape;
    Stage& stage = _painter.GetStage();
    // The stage enters its room into the shape during the call, while the answer about the
    // coordinates is assigned after it.
    shape.hasCoordinates = WriteSurface(
        primitive, coordinates, [&](std::size_t count) { return stage.AddPoints(count, shape); },
        [&](std::size_t count) { return stage.AddCorners(count, shape).data(); });
    return shape;
}

Shape CardGeometry::GetPipe(QRT3DCurvedPipeGP& pipe)
{
    float *spine, *rings, *start, *end, inverseRadius;
    int ringCount, sides;
    pipe.Get(&spine, &ringCount, &rings, &sides, &start, &end, &inverseRadius);
    // The counts below hold from two rings and three sides on; for less the triangles are made
    // each time and counted as they come.
    if (ringCount < 2 || sides < 3)
        return Unfold(pipe);
    // Worked out without making triangles, so a pipe that is on the card costs no more than the
    // lookup. With 3 rings of 4 sides there are 24 points and 16 + 4 = 20 triangles, thus 60
    // corners.
    const std::size_t pointCount = std::size_t{2} * ringCount * sides; // between two rings, and at the ends
    const std::size_t triangleCount = std::size_t{2} * sides * (ringCount - 1) + 2 * (sides - 2);
    return PutTogether(&pipe, PointSpace, {}, pointCount, 3 * triangleCount,
                       [&](ShapePoint* points, std::uint32_t* corners) {
                           // These hand out the room that was reserved and do not compare counts,
                           // so the pipe's own triangles must come to exactly the numbers above.
                           WriteSurface(
                               pipe, {}, [=](std::size_t count) { return std::span(points, count); },
                               [=](std::size_t) { return corners; });
                       });
}

} // namespace QRTInternal
