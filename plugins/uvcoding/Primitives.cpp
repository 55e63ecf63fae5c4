/*
 * Turns a single primitive into a flat record and makes a primitive from such a record. Describe
 * finds the class by casts and lets a helper for faces, edges or lines add indices, points,
 * tangents and the numbers of neighbours. Make goes the other way: it checks counts and indices
 * against each other first, then picks the class by the kind in the record. Links between faces
 * and edges are not restored here; the caller does that once it has all of them. Exact shapes have
 * a matching pair of functions of their own.
 */
#include "uvcoding/Primitives.h"

#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"
#include "tessellation/QRTUVCircle.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVLine.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTUVTore.h"
#include "tessellation/QRTVizUV3DEdge.h"
#include "tessellation/QRTVizUV3DFace.h"
#include "tessellation/QRTVizUV3DLine.h"
#include "tessellation/QRTVizUV3DMarker.h"

#include <algorithm>
#include <memory>
#include <string_view>

namespace QRTInternal {

namespace {

using Kind = PrimitiveRecord;

constexpr std::size_t Dimension = 3;

// --- Exact shapes ----------------------------------------------------------------------------------------------------

template <class Vector>
void Append(std::vector<float>& values, const Vector& vector)
{
    values.insert(values.end(), {vector.x, vector.y, vector.z});
}

// Asks the geometry for one shape after another and keeps the first that answers. The order of the
// values is a contract with Make: a circle gives three floats of center, three of axis and its
// radius, seven in all.
GeometryRecord Describe(QRTRef<QRTUVGeometry> geometry)
{
    GeometryRecord record;
    std::vector<float>& values = record.values;
    // A null geometry makes each question answer null, so no branch is taken and the record keeps
    // no values.
    const auto ask = [&]<class Shape>(Shape* (QRTUVGeometry::*get)()) {
        return QRTRef<Shape>::Take(geometry ? (geometry.Get()->*get)() : nullptr);
    };
    // Shapes that start with center and axis share this, so their own sizes begin at index 6.
    const auto begin = [&](GeometryRecord::Kind kind, const auto& shape) {
        record.kind = kind;
        Append(values, shape->GetCenter());
        Append(values, shape->GetAxis());
    };
    if (const auto line = ask(&QRTUVGeometry::GetLine)) {
        record.kind = GeometryRecord::Line;
        Append(values, line->GetStartPoint());
        Append(values, line->GetEndPoint());
    } else if (const auto circle = ask(&QRTUVGeometry::GetCircle)) {
        begin(GeometryRecord::Circle, circle);
        values.push_back(circle->GetRadius());
    } else if (const auto plane = ask(&QRTUVGeometry::GetPlane)) {
        record.kind = GeometryRecord::Plane;
        values.assign(plane->GetEquation(), plane->GetEquation() + 4);
    } else if (const auto cylinder = ask(&QRTUVGeometry::GetCylinder)) {
        begin(GeometryRecord::Cylinder, cylinder);
        values.push_back(cylinder->GetRadius());
    } else if (const auto cone = ask(&QRTUVGeometry::GetCone)) {
        begin(GeometryRecord::Cone, cone);
        values.push_back(cone->GetSemiAngle());
    } else if (const auto sphere = ask(&QRTUVGeometry::GetSphere)) {
        begin(GeometryRecord::Sphere, sphere);
        values.push_back(sphere->GetRadius());
    } else if (const auto torus = ask(&QRTUVGeometry::GetTore)) {
        begin(GeometryRecord::Torus, torus);
        // Minor radius first, then major. Make passes v[6] and v[7] on in that same order, and
        // swapping one side alone would exchange the radii.
        values.insert(values.end(), {torus->GetMinorRadius(), torus->GetMajorRadius()});
    }
    return record;
}

QRTRef<QRTUVGeometry> Make(const GeometryRecord& record)
{
    // Indexed by kind, so the entries must follow the order of the enum. A plane has the 4 numbers
    // of its equation, a line two points with 6, and a torus 3 + 3 + 2 = 8.
    constexpr std::size_t Sizes[GeometryRecord::KindCount] = {0, 6, 7, 4, 7, 7, 7, 8};
    // The range is tested before the kind is used as an index. The null returned does not refuse
    // the primitive: its maker passes it on and the primitive goes without an exact shape.
    if (record.kind == GeometryRecord::None || record.kind >= GeometryRecord::KindCount ||
        record.values.size() != Sizes[record.kind])
        return nullptr;
    const float* const v = record.values.data();
    // Has to return before the two points below are read, since the second covers v[3] to v[5] and
    // a plane ends at v[3].
    if (record.kind == GeometryRecord::Plane)
        return QRTRef<QRTUVGeometry>::Take(new QRTUVPlane(v));
    const QRTMathPointf center(v), end(v + Dimension);
    if (record.kind == GeometryRecord::Line)
        return QRTRef<QRTUVGeometry>::Take(new QRTUVLine(center, end));
    const auto axis = QRTMathDirectionf::Stored(v[3], v[4], v[5]);
    switch (record.kind) {
    case GeometryRecord::Circle:
        return QRTRef<QRTUVGeometry>::Take(new QRTUVCircle(center, axis, v[6]));
    case GeometryRecord::Cylinder:
        return QRTRef<QRTUVGeometry>::Take(new QRTUVCylinder(center, axis, v[6]));
    case GeometryRecord::Cone:
        return QRTRef<QRTUVGeometry>::Take(new QRTUVCone(center, axis, v[6]));
    case GeometryRecord::Sphere:
        return QRTRef<QRTUVGeometry>::Take(new QRTUVSphere(center, axis, v[6]));
    // Only the torus gets this far, as the other kinds are handled or refused above. Its size of 8
    // makes v[7] valid.
    default:
        return QRTRef<QRTUVGeometry>::Take(new QRTUVTore(center, axis, v[6], v[7]));
    }
}

// --- Writing ---------------------------------------------------------------------------------------------------------

template <class Curve, class... Buffer>
std::vector<float> GetTangents(Curve& curve, Buffer... buffer)
{
    // Edges pass their vertex buffer as the extra argument and lines pass nothing, which is why it
    // is a parameter pack.
    float* tangents = nullptr;
    unsigned count = 0, isNew = 0;
    const HRESULT result = curve.ComputeTangents(tangents, count, isNew, buffer..., 1);
    // isNew tells whether the array was made for this call. If so it is freed on return, after the
    // copy and also on failure; otherwise it is left alone.
    const std::unique_ptr<float[]> made(isNew ? tangents : nullptr);
    return SUCCEEDED(result) ? std::vector<float>(tangents, tangents + Dimension * count) : std::vector<float>();
}

// Here the caller supplies the room, three floats a point, so count must match the size of the
// curve: five points need 15 floats. A failure gives an empty list, which reading accepts as no
// tangents.
template <class Curve>
std::vector<float> GetPolarTangents(const Curve& curve, std::size_t count)
{
    std::vector<float> tangents(Dimension * count);
    return SUCCEEDED(curve.ComputeTangents(tangents.data(), 1)) ? tangents : std::vector<float>();
}

void DescribeFace(QRTViz3DFace& face, const NeighbourNumbers& numbers, PrimitiveRecord& record)
{
    record.kind = Kind::Face;
    // Whatever way the face stores its triangles, they end up as one plain list with three vertex
    // numbers each, the form that MakeFace expects.
    ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
        for (const unsigned place : {i, j, k})
            record.indices.push_back(place / FloatsOfVertex);
        return false;
    });
    if (const float* const normal = face.GetNormal())
        record.directions.assign(normal, normal + Dimension);
    QRTViz3DEdge** edges = nullptr;
    unsigned count = 0;
    // The cast inside relies on this success to mean that the face is a QRTVizUV3DFace.
    if (SUCCEEDED(face.GetBorderEdges(count, edges))) {
        record.form = static_cast<QRTVizUV3DFace&>(face).GetRefinementLevel();
        // An edge that was not numbered is dropped and not stored as 0, so the list may be shorter
        // than the border.
        for (unsigned i = 0; i < count; ++i)
            if (const auto number = numbers.find(edges[i]); number != numbers.end())
                record.others.push_back(number->second);
    }
}

void DescribeEdge(QRTViz3DEdge& edge, QRTVizVertexBuffer* buffer, const NeighbourNumbers& numbers,
                  PrimitiveRecord& record)
{
    // The name tells the exact class, where a cast would also accept classes derived from it. The
    // linear edge is tested by a cast, after the names.
    const std::string_view name = edge.VizIsA();
    const QRTViz3DEdgeIndicesIterator own(edge);
    for (unsigned i = 0; i < own.GetNbIndices(); ++i)
        record.indices.push_back(own.GetIndex(i));
    record.kind = name == "QRTVizUV3DCanonicalEdge"                  ? Kind::ExactEdge
                  : name == "QRTVizUV3DStdEdge"                      ? Kind::EdgeWithTangents
                  : name == "QRTVizUV3DStdEdgeWithShortTangents"     ? Kind::EdgeWithShortTangents
                  : name == "QRTVizUV3DStdEdgeWithPolarTangents"     ? Kind::EdgeWithPolarTangents
                  : dynamic_cast<const QRTVizUV3DLinearEdge*>(&edge) ? Kind::StraightEdge
                                                                     : Kind::PlainEdge;
    if (record.kind == Kind::EdgeWithPolarTangents)
        record.directions =
            GetPolarTangents(static_cast<const QRTVizUV3DStdEdgeWithPolarTangents&>(edge), edge.GetSize());
    else if (record.kind == Kind::EdgeWithTangents || record.kind == Kind::EdgeWithShortTangents)
        record.directions = GetTangents(edge, buffer);
    // An edge of another class has no second index list and no faces to name. It is stored with
    // its indices and read back as one without neighbours.
    const auto* const refinable = dynamic_cast<const QRTVizUV3DEdge*>(&edge);
    if (!refinable)
        return;
    if (const void* const inSecond = refinable->GetIndicesInFace2()) {
        const PackedIndices list(const_cast<void*>(inSecond), edge.GetIndexType(), edge.GetSize());
        // Packed indices are vertex numbers already, while unpacked ones count floats and have to
        // be divided.
        for (unsigned i = 0; i < edge.GetSize(); ++i)
            record.inSecond.push_back(list.Get(i) / (edge.IsPacked() ? 1 : FloatsOfVertex));
    }
    // Writes two entries whatever happens, with 0 for a missing or unnumbered face, because the
    // position tells first from second. An edge with just a second face, number 4, stores 0 and 4.
    for (const QRTVizUV3DFace* const face : {refinable->GetFace1(), refinable->GetFace2()}) {
        const auto number = numbers.find(face);
        record.others.push_back(number != numbers.end() ? number->second : 0);
    }
}

void DescribeLine(QRTViz3DLine& line, PrimitiveRecord& record)
{
    float* points;
    unsigned count;
    line.Get(&points, &count, &record.form);
    record.points.assign(points, points + Dimension * count);
    if (dynamic_cast<const QRTVizUV3DCanonicalLine*>(&line)) {
        record.kind = Kind::ExactLine;
    } else if (const auto* const polar = dynamic_cast<const QRTVizUV3DStdLineWithPolarTangents*>(&line)) {
        record.kind = Kind::LineWithPolarTangents;
        record.directions = GetPolarTangents(*polar, count);
    } else if (auto* const standard = dynamic_cast<QRTVizUV3DStdLine*>(&line)) {
        record.kind = Kind::LineWithTangents;
        record.directions = GetTangents(*standard);
    } else {
        record.kind = Kind::PlainLine;
    }
}

// --- Reading ---------------------------------------------------------------------------------------------------------

bool AreThere(const std::vector<unsigned>& vertices, unsigned count)
{
    // An empty list passes. With a count of 0 any index fails, which is how wires refuse parts
    // that need a vertex buffer.
    return std::all_of(vertices.begin(), vertices.end(), [count](unsigned vertex) { return vertex < count; });
}

template <class Edge>
Edge* MakeEdge(const PrimitiveRecord& record)
{
    auto* const edge =
        new Edge(record.indices.data(), static_cast<unsigned>(record.indices.size()), Index32, 1, 1, 1, 0);
    edge->SetId(record.id);
    // No length is passed along, so this list must be as long as the edge's own; Make has checked
    // that. It goes in before the indices are compressed.
    if (!record.inSecond.empty())
        edge->ChangeIndicesInFace2(record.inSecond.data(), Index32);
    edge->CompressIndices();
    return edge;
}

template <class Edge>
Edge* MakeEdgeWithTangents(const PrimitiveRecord& record)
{
    Edge* const edge = MakeEdge<Edge>(record);
    // SetTangents gets no length either and depends on the check in Make for three floats per
    // index.
    if (!record.directions.empty())
        edge->SetTangents(record.directions.data());
    return edge;
}

template <class Line>
Line* MakeLine(const PrimitiveRecord& record)
{
    // The mask keeps the line type between 0 and 3, whatever the stream held: a form of 6 becomes
    // 2.
    auto* const line =
        new Line(record.points.data(), static_cast<unsigned>(record.points.size() / Dimension), record.form & 3, 1, 0);
    line->SetId(record.id);
    // Lets one template serve line classes with and without tangents. For a class that has no
    // SetTangents this part is not compiled, and directions are ignored.
    if constexpr (requires { line->SetTangents(record.directions.data()); })
        if (!record.directions.empty())
            line->SetTangents(record.directions.data());
    return line;
}

// Makes the canonical class whatever class was written, so that an exact shape can be attached. An
// empty directions list means that the face has no single normal.
QRTVizPrimitive* MakeFace(const PrimitiveRecord& record)
{
    const float* const normal = record.directions.empty() ? nullptr : record.directions.data();
    auto* const face =
        new QRTVizUV3DCanonicalFace(record.indices.data(), static_cast<unsigned>(record.indices.size() / 3), nullptr, 0,
                                    nullptr, nullptr, 0, nullptr, Index32, normal, 1);
    face->CompressIndices();
    face->SetGeometry(Make(record.geometry).Get());
    // The mask keeps the level between 0 and 7, so a form of 9 would become 1.
    face->SetRefinementLevel(record.form & 7);
    face->SetId(record.id);
    return face;
}

} // namespace

PrimitiveRecord Describe(QRTVizPrimitive& primitive, QRTVizVertexBuffer* buffer, const NeighbourNumbers& numbers)
{
    PrimitiveRecord record;
    record.id = static_cast<unsigned>(primitive.GetId());
    // Read for each primitive before its class is known. On reading, only faces, exact edges and
    // exact lines get their shape back.
    record.geometry = Describe(QRTRef<QRTUVGeometry>::Take(primitive.GetGeometry()));
    if (auto* const face = dynamic_cast<QRTViz3DFace*>(&primitive)) {
        DescribeFace(*face, numbers, record);
    } else if (auto* const edge = dynamic_cast<QRTViz3DEdge*>(&primitive)) {
        DescribeEdge(*edge, buffer, numbers, record);
    } else if (auto* const line = dynamic_cast<QRTViz3DLine*>(&primitive)) {
        DescribeLine(*line, record);
    } else if (auto* const marker = dynamic_cast<QRTViz3DMarker*>(&primitive)) {
        float* points;
        int count;
        QRTSymbolType symbol;
        marker->Get(&points, &count, &symbol);
        record.kind = Kind::Marker;
        record.points.assign(points, points + Dimension * static_cast<std::size_t>(count));
        record.form = static_cast<unsigned>(symbol);
    } else if (const auto* const vertex = dynamic_cast<QRTVizIndexed3DMarker*>(&primitive)) {
        unsigned index;
        QRTSymbolType symbol;
        vertex->Get(index, &symbol);
        record.kind = Kind::VertexMarker;
        // Stored undivided, and Make hands it back the same way after checking it against the
        // vertex count.
        record.indices = {index};
        record.form = static_cast<unsigned>(symbol);
    }
    return record;
}

// Returns null for a record that does not hold together, and the caller then gives up the body or
// wire. A primitive that is returned belongs to the caller, which must destroy it or pass it on.
QRTVizPrimitive* Make(const PrimitiveRecord& record, unsigned vertexCount)
{
    // Faces and edges are measured by their indices, lines and markers by their own points. The
    // test needs the enum to keep face and edge kinds below PlainLine.
    const std::size_t count = record.kind < Kind::PlainLine ? record.indices.size() : record.points.size() / Dimension;
    const bool hasTangents = record.directions.empty() || record.directions.size() == Dimension * count;
    // All of this comes before anything is created, because the makers pass bare pointers with
    // counts. A face needs whole triangles and either no normal or one of three floats; an edge of
    // 4 indices needs 0 or 12 floats of tangents.
    if (!AreThere(record.indices, vertexCount) || !AreThere(record.inSecond, vertexCount) ||
        record.points.size() % Dimension != 0 ||
        (!record.inSecond.empty() && record.inSecond.size() != record.indices.size()) ||
        (record.kind == Kind::Face
             ? record.indices.size() % 3 != 0 || (!record.directions.empty() && record.directions.size() != Dimension)
             : !hasTangents))
        return nullptr;
    const auto symbol = static_cast<QRTSymbolType>(record.form);
    switch (record.kind) {
    case Kind::Face:
        return MakeFace(record);
    case Kind::PlainEdge:
        return MakeEdge<QRTVizUV3DEdge>(record);
    case Kind::StraightEdge:
        return MakeEdge<QRTVizUV3DLinearEdge>(record);
    case Kind::ExactEdge: {
        auto* const edge = MakeEdge<QRTVizUV3DCanonicalEdge>(record);
        edge->SetGeometry(Make(record.geometry).Get());
        return edge;
    }
    case Kind::EdgeWithTangents:
        return MakeEdgeWithTangents<QRTVizUV3DStdEdge>(record);
    case Kind::EdgeWithShortTangents:
        return MakeEdgeWithTangents<QRTVizUV3DStdEdgeWithShortTangents>(record);
    case Kind::EdgeWithPolarTangents:
        return MakeEdgeWithTangents<QRTVizUV3DStdEdgeWithPolarTangents>(record);
    case Kind::PlainLine:
        return MakeLine<QRTVizUV3DLine>(record);
    case Kind::ExactLine: {
        auto* const line = MakeLine<QRTVizUV3DCanonicalLine>(record);
        line->SetGeometry(Make(record.geometry).Get());
        return line;
    }
    case Kind::LineWithTangents:
        return MakeLine<QRTVizUV3DStdLine>(record);
    case Kind::LineWithPolarTangents:
        return MakeLine<QRTVizUV3DStdLineWithPolarTangents>(record);
    case Kind::Marker: {
        auto* const marker = new QRTVizUV3DMarker(record.points.data(), static_cast<int>(count), symbol, 1);
        marker->SetId(record.id);
        return marker;
    }
    case Kind::VertexMarker: {
        // The check above accepts an empty list or a longer one, but the next step reads exactly
        // one index.
        if (record.indices.size() != 1)
            return nullptr;
        auto* const marker = new QRTVizUVIndexed3DMarker(record.indices[0], symbol);
        marker->SetId(record.id);
        return marker;
    }
    // Reached by a kind from the stream that has no class here.
    default:
        return nullptr;
    }
}

} // namespace QRTInternal
