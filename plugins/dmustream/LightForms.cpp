#include "QRTDmuAccess.h"
#include "Section.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "tessellation/Decimation.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <set>
#include <unordered_map>

// A large body has a light form too, of few triangles. Who reads lightly shows it until somebody wants the whole body.

using namespace QRTInternal;

namespace {

constexpr std::size_t FewTriangles = 300;                          // of a body that is light itself
constexpr std::size_t LightTriangles = 100, CoarserTriangles = 28; // of light forms, and of their first level
constexpr std::uint32_t Unnumbered = ~0u;

/// The triangles of faces, over the points of all their buffers.
class Surface
{
public:
    void Add(const QRT3DFaceGP* face)
    {
        QRTVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
        auto* const compact = face ? face->GetCompactFace() : nullptr;
        if (!buffer || !buffer->GetVertices() || !compact)
            return;
        const std::size_t size = 3 * std::size_t{buffer->GetNumberOfVertices()};
        const auto [known, isFirst] = _begins.try_emplace(buffer, points.size());
        if (isFirst) {
            points.insert(points.end(), buffer->GetVertices(), buffer->GetVertices() + size);
            normals.resize(points.size());
            _missing[buffer] = MendVertices({points.data() + known->second, size});
        }
        const std::vector<std::uint32_t>& missing = _missing[buffer];
        const std::size_t begin = known->second;
        const bool hasNormals = buffer->GetNormals() && buffer->GetNumberOfNormals() == buffer->GetNumberOfVertices();
        const float* const flat = compact->GetNormal();
        ForEachTriangle(*compact, [&](unsigned a, unsigned b, unsigned c, int) {
            const auto isMissing = [&](unsigned place) { return std::ranges::binary_search(missing, place); };
            if (!missing.empty() && (isMissing(a) || isMissing(b) || isMissing(c)))
                return false;
            for (const unsigned place : {a, b, c}) {
                indices.push_back(static_cast<std::uint32_t>((begin + place) / 3));
                if (const float* const normal = flat ? flat : hasNormals ? buffer->GetNormals() + place : nullptr) {
                    std::copy_n(normal, 3, &normals[begin + place]);
                    MakeFinite(&normals[begin + place], 3);
                }
            }
            return false;
        });
    }

    std::vector<float> points, normals;
    std::vector<std::uint32_t> indices;

private:
    std::unordered_map<const QRTVizVertexBuffer*, std::size_t> _begins;
    std::unordered_map<const QRTVizVertexBuffer*, std::vector<std::uint32_t>> _missing; // vertices that are no numbers
};

/// Twice as long as the triangle's area, and as its corners run.
QRTMathVectorf GetAreaVector(const float* first, const float* second, const float* third)
{
    const QRTMathVectorf start(first), a = QRTMathVectorf(second) - start, b = QRTMathVectorf(third) - start;
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

/// The normal of a triangle, as its corners run; zero: it has no area.
QRTMathVectorf GetNormal(const Surface& surface, const std::uint32_t* corners)
{
    const auto get = [&](int i) { return &surface.points[3 * std::size_t{corners[i]}]; };
    const QRTMathVectorf normal = GetAreaVector(get(0), get(1), get(2));
    const float length = std::sqrt(normal * normal);
    return length > 0 ? normal * (1 / length) : normal;
}

/// With the points that they use. Joined points have the normal of one face only: where a triangle stands across it, its
/// corner gets a point of its own. Triangles that fell together are there once. Answers where their corners are.
std::vector<std::uint32_t> CopyTriangles(const Surface& surface, LightForm& form)
{
    constexpr float Across = 0.6f;
    const auto getGiven = [&](std::uint32_t vertex) {
        return QRTMathVectorf(&surface.normals[3 * std::size_t{vertex}]);
    };
    const std::vector<std::uint32_t>& indices = surface.indices;
    float turns = 0; // below 0: corners run the other way round
    for (std::size_t i = 0; i < indices.size(); i += 3)
        for (int corner = 0; corner < 3; ++corner)
            turns += GetNormal(surface, &indices[i]) * getGiven(indices[i + corner]);

    std::vector<std::uint32_t> numbers(surface.points.size() / 3, Unnumbered), places;
    std::set<std::array<std::uint32_t, 3>> known;
    const auto add = [&](std::uint32_t vertex, const QRTMathVectorf& normal) {
        form.points.insert(form.points.end(), &surface.points[3 * std::size_t{vertex}],
                           &surface.points[3 * std::size_t{vertex}] + 3);
        form.normals.insert(form.normals.end(), {normal.x, normal.y, normal.z});
        return static_cast<std::uint32_t>(form.points.size() / 3 - 1);
    };
    for (std::size_t i = 0; i < indices.size(); i += 3) {
        std::array<std::uint32_t, 3> corners = {indices[i], indices[i + 1], indices[i + 2]};
        std::ranges::rotate(corners, std::ranges::min_element(corners));
        const QRTMathVectorf normal = GetNormal(surface, &indices[i]) * (turns < 0 ? -1.f : 1.f);
        if (normal * normal == 0 || !known.insert(corners).second)
            continue;
        for (const std::uint32_t vertex : corners) {
            const bool isFar = getGiven(vertex) * normal < Across;
            if (!isFar && numbers[vertex] == Unnumbered)
                numbers[vertex] = add(vertex, getGiven(vertex));
            places.push_back(3 * (isFar ? add(vertex, normal) : numbers[vertex]));
        }
    }
    return places;
}

/// How much is seen of a closed surface along each axis: it tells whether another one can stand for it.
class Outline
{
public:
    /// `step`: of the corners, from one vertex to the next.
    Outline(const std::vector<float>& points, const std::vector<std::uint32_t>& corners, std::size_t step)
    {
        constexpr float BothSides = 4; // and the vector is twice as long as the area
        for (std::size_t i = 0; i < corners.size(); i += 3) {
            const auto get = [&](std::size_t k) { return &points[3 / step * corners[i + k]]; };
            const QRTMathVectorf area = GetAreaVector(get(0), get(1), get(2));
            _seen[0] += std::abs(area.x) / BothSides;
            _seen[1] += std::abs(area.y) / BothSides;
            _seen[2] += std::abs(area.z) / BothSides;
        }
    }
    float GetDistance(const Outline& other) const
    {
        float most = 0;
        for (int axis = 0; axis < 3; ++axis)
            most = std::max(most, std::abs(std::sqrt(_seen[axis]) - std::sqrt(other._seen[axis])) / 2);
        return most;
    }

private:
    float _seen[3] = {};
};

float GetRadius(const std::vector<float>& points)
{
    float square = 0;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        float low = points[axis], high = low;
        for (std::size_t i = axis; i < points.size(); i += 3) {
            low = std::min(low, points[i]);
            high = std::max(high, points[i]);
        }
        square += (high - low) * (high - low);
    }
    return std::sqrt(square) / 2;
}

/// What stands for a part of a few pixels: a hexahedron of those of its points that lie farthest out. Scenes of a million
/// parts are mostly made of such. Answers places as those of the form.
std::vector<std::uint32_t> MakeBlock(const LightForm& form)
{
    constexpr int Count = 8; // bits of a corner tell on which side it lies along x, y and z
    std::uint32_t corners[Count] = {};
    float farthest[Count];
    std::ranges::fill(farthest, -std::numeric_limits<float>::max());
    for (std::uint32_t place = 0; place < form.points.size(); place += 3) {
        const float *const p = &form.points[place], low = p[1] + p[2], high = p[1] - p[2];
        const float along[Count / 2] = {-p[0] - low, p[0] - low, -p[0] + high, p[0] + high};
        for (int i = 0; i < Count; ++i) {
            const float way = i < Count / 2 ? along[i] : -along[Count - 1 - i];
            if (way > farthest[i]) {
                farthest[i] = way;
                corners[i] = place;
            }
        }
    }
    float turns = 0; // below 0: corners of the form run the other way round
    for (std::size_t i = 0; i < form.places.size(); i += 3)
        turns += GetAreaVector(&form.points[form.places[i]], &form.points[form.places[i + 1]],
                               &form.points[form.places[i + 2]]) *
                 QRTMathVectorf(&form.normals[form.places[i]]);
    constexpr std::uint8_t Triangles[][3] = {{0, 4, 6}, {0, 6, 2}, {1, 3, 7}, {1, 7, 5}, {0, 1, 5}, {0, 5, 4},
                                             {2, 6, 7}, {2, 7, 3}, {0, 2, 3}, {0, 3, 1}, {4, 5, 7}, {4, 7, 6}};
    std::vector<std::uint32_t> places;
    for (const auto& triangle : Triangles) {
        const std::uint32_t a = corners[triangle[0]], b = corners[triangle[1]], c = corners[triangle[2]];
        if (a != b && b != c && c != a)
            places.insert(places.end(), {a, turns < 0 ? c : b, turns < 0 ? b : c});
    }
    return places;
}

Surface MakeBlock(const Surface& surface)
{
    LightForm whole;
    whole.places = CopyTriangles(surface, whole);
    Surface block;
    for (const std::uint32_t place : MakeBlock(whole))
        block.indices.push_back(place / 3);
    block.points = std::move(whole.points);
    block.normals = std::move(whole.normals);
    return block;
}

/// Of a rough mesh: as its outline says, but no less than lets one miss holes and edges.
float GetSag(const Outline& whole, const Outline& rough, float radius)
{
    constexpr float LeastShare = 0.1f;
    return std::max(whole.GetDistance(rough), LeastShare * radius);
}

} // namespace

bool QRTDmuAccess::MakeLightForm(QRTSurfacicRep& body, LightForm& form)
{
    Surface surface;
    for (const auto& face : body._faces)
        surface.Add(face.face);
    if (surface.indices.size() <= 3 * FewTriangles)
        return false;
    const Outline whole(surface.points, surface.indices, 1);
    const float radius = GetRadius(surface.points);
    for (const auto& level : body._levels) { // the finest that is light enough
        Surface coarser;
        coarser.Add(level.face);
        if (coarser.indices.empty() || coarser.indices.size() > 3 * LightTriangles)
            continue;
        surface = std::move(coarser);
        form.sag = level.sag;
        break;
    }
    if (surface.indices.size() > 3 * LightTriangles) {
        CoarserMesh mesh = MakeCoarseLevel({surface.points, surface.indices}, LightTriangles);
        if (mesh.indices.empty())
            surface = MakeBlock(surface); // it is so slender that it fell together
        else
            surface.indices = std::move(mesh.indices);
        form.sag = std::min(mesh.sag, GetSag(whole, {surface.points, surface.indices, 1}, radius));
    }
    if (const QRTGraphicAttributeSet* const look = body.DominantAttribute())
        form.look = *look;
    auto* const finest = QRTVizSurfacicRepProxy::CreateRep();
    finest->BuildFrom(&body, 0);
    form.kinds = finest->GetKinds();
    finest->Destroy();

    form.places = CopyTriangles(surface, form);
    if (const std::vector<std::uint32_t> block = MakeBlock(form); !block.empty())
        form.levels.push_back({std::max(form.sag, GetSag(whole, {form.points, block, 3}, radius)), block});
    return true;
}

void QRTDmuAccess::TakeLightForm(Fields& fields, LightForm& form)
{
    constexpr int SizeOfKind = 2 * sizeof(std::uint32_t) + 1;
    fields(form.look, form.sag);
    form.kinds.resize(fields.Count(form.kinds.size(), SizeOfKind));
    for (DrawnBody::Kind& kind : form.kinds)
        fields(kind.look, kind.isEdge);
    fields.Array(form.points);
    form.normals.resize(fields.Count(form.normals.size(), sizeof(float)));
    fields.Directions(form.normals.data(), form.normals.size());
    fields.Array(form.places);
}

void QRTDmuAccess::TakeLevels(Fields& fields, LightForm& form)
{
    form.levels.resize(fields.Count(form.levels.size(), sizeof(float) + sizeof(std::uint32_t)));
    for (LightForm::Level& level : form.levels) {
        fields(level.sag);
        fields.Array(level.places);
    }
}

void QRTDmuAccess::Show(QRTVizSurfacicRepProxy& rep, LightForm& form)
{
    const auto vertexCount = static_cast<unsigned>(form.points.size() / 3);
    if (form.normals.size() != form.points.size() || form.points.size() % 3 != 0 || vertexCount == 0)
        return;
    auto* const buffer = new QRTVizOptimizedVertexBuffer(vertexCount, vertexCount, form.points.data(),
                                                         form.normals.data(), nullptr, 0, nullptr, nullptr);
    rep.SetVertexBuffer(buffer);
    buffer->Release();
    const auto makeFace = [buffer](const std::vector<std::uint32_t>& places) -> QRTViz3DFace* {
        auto* const face = new QRTViz3DFace(places.data(), static_cast<unsigned>(places.size() / 3), nullptr, 0,
                                            nullptr, nullptr, 0, nullptr, nullptr);
        if (places.size() % 3 == 0 && face->FitsInto(*buffer))
            return face;
        face->Destroy();
        return nullptr;
    };
    QRTViz3DFace* const face = makeFace(form.places);
    if (!face)
        return;
    auto** const faces = new QRTVizPrimitive* [1] { face };
    auto** const sets =
        new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(1, faces, &form.look, QRTVizFaces, 0) };
    rep.SetSets(1, sets);
    rep.SetSag(form.sag);
    rep.SetKinds(std::move(form.kinds));
    for (const LightForm::Level& level : form.levels)
        if (QRTViz3DFace* const coarser = makeFace(level.places))
            rep.AddLOD(coarser, form.look, level.sag);
}

/// What a body has as a rep: its look, place in the model, material and bounds.
void QRTDmuAccess::TakeOver(QRTSurfacicRep& body, const QRTVizSurfacicRepProxy& lightForm)
{
    body._attributes = lightForm._attributes;
    const bool parentsInList = body._modes.parentsInList;
    body._modes = lightForm._modes;
    body._modes.parentsInList = parentsInList;
    body._marks = lightForm.GetMarks();
    body._geometricModelId = lightForm._geometricModelId;
    body.SetGraphicMaterial(lightForm._material);
    body.SetIsValidTC(0); // a view may have laid its texture on the light form
    body.SetBoundingElement(lightForm.GetBoundingElement());
}
