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
#include <set>
#include <unordered_map>

// A large body has a light form too, of few triangles. Who reads lightly shows it until somebody wants the whole body.

using namespace QRTInternal;

namespace {

constexpr std::size_t LightTriangles = 300;
constexpr std::uint32_t None = ~0u;

/// The triangles of faces, over the points of all their buffers.
class Surface
{
public:
    void Add(const QRT3DFaceGP* face)
    {
        QRTVizVertexBuffer* const buffer = face ? face->GetVertexBuffer() : nullptr;
        int isNew = 0;
        auto* const compact =
            face ? static_cast<QRTViz3DFace*>(const_cast<QRT3DFaceGP*>(face)->GetVizPrimitive(isNew)) : nullptr;
        if (!buffer || !buffer->GetVertices() || !compact)
            return;
        const std::size_t size = 3 * std::size_t{buffer->GetNumberOfVertices()};
        const auto [known, isFirst] = _begins.try_emplace(buffer, points.size());
        if (isFirst) {
            points.insert(points.end(), buffer->GetVertices(), buffer->GetVertices() + size);
            normals.resize(points.size());
        }
        const std::size_t begin = known->second;
        const bool hasNormals = buffer->GetNormals() && buffer->GetNumberOfNormals() == buffer->GetNumberOfVertices();
        const float* const flat = compact->GetNormal();
        ForEachTriangle(*compact, [&](unsigned a, unsigned b, unsigned c, int) {
            for (const unsigned place : {a, b, c}) {
                indices.push_back(static_cast<std::uint32_t>((begin + place) / 3));
                if (const float* const normal = flat ? flat : hasNormals ? buffer->GetNormals() + place : nullptr)
                    std::copy_n(normal, 3, &normals[begin + place]);
            }
            return false;
        });
    }

    std::vector<float> points, normals;
    std::vector<std::uint32_t> indices;

private:
    std::unordered_map<const QRTVizVertexBuffer*, std::size_t> _begins;
};

/// The normal of a triangle, as its corners run; zero: it has no area.
QRTMathVectorf GetNormal(const Surface& surface, const std::uint32_t* corners)
{
    const auto get = [&](int i) { return QRTMathVectorf(&surface.points[3 * std::size_t{corners[i]}]); };
    const QRTMathVectorf a = get(1) - get(0), b = get(2) - get(0);
    const QRTMathVectorf normal(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
    const float length = std::sqrt(normal * normal);
    return length > 0 ? normal * (1 / length) : normal;
}

/// With the points that they use. Joined points have the normal of one face only: where a triangle stands across it, its
/// corner gets a point of its own. Triangles that fell together are there once.
void CopyTriangles(const Surface& surface, LightForm& form)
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

    std::vector<std::uint32_t> numbers(surface.points.size() / 3, None);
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
            if (!isFar && numbers[vertex] == None)
                numbers[vertex] = add(vertex, getGiven(vertex));
            form.places.push_back(3 * (isFar ? add(vertex, normal) : numbers[vertex]));
        }
    }
}

} // namespace

bool QRTDmuAccess::MakeLightForm(QRTSurfacicRep& body, LightForm& form)
{
    Surface surface;
    for (const auto& face : body._faces)
        surface.Add(face.face);
    if (surface.indices.size() <= 3 * LightTriangles)
        return false;
    if (!body._levels.empty()) {
        Surface coarsest;
        coarsest.Add(body._levels.back().face);
        if (!coarsest.indices.empty() && coarsest.indices.size() <= 3 * LightTriangles) {
            surface = std::move(coarsest);
            form.sag = body._levels.back().sag;
        }
    }
    if (surface.indices.size() > 3 * LightTriangles) {
        CoarserMesh mesh = MakeCoarseLevel({surface.points, surface.indices}, LightTriangles);
        surface.indices = std::move(mesh.indices);
        form.sag = mesh.sag;
    }
    if (const QRTGraphicAttributeSet* const look = body.DominantAttribute())
        form.look = *look;
    auto* const whole = QRTVizSurfacicRepProxy::CreateRep();
    whole->BuildFrom(&body, 0);
    form.kinds = whole->GetKinds();
    whole->Destroy();

    CopyTriangles(surface, form);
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
    fields.Array(form.normals);
    fields.Array(form.places);
}

void QRTDmuAccess::Show(QRTVizSurfacicRepProxy& rep, LightForm& form)
{
    const auto vertexCount = static_cast<unsigned>(form.points.size() / 3);
    const bool isSound = form.normals.size() == form.points.size() && form.points.size() % 3 == 0 &&
                         form.places.size() % 3 == 0 && vertexCount > 0;
    if (!isSound)
        return;
    auto* const buffer = new QRTVizOptimizedVertexBuffer(vertexCount, vertexCount, form.points.data(),
                                                         form.normals.data(), nullptr, 0, nullptr, nullptr);
    rep.SetVertexBuffer(buffer);
    buffer->Release();
    auto* const face = new QRTViz3DFace(form.places.data(), static_cast<unsigned>(form.places.size() / 3), nullptr, 0,
                                        nullptr, nullptr, 0, nullptr, nullptr);
    if (!face->FitsInto(*buffer)) {
        face->Destroy();
        return;
    }
    auto** const faces = new QRTVizPrimitive* [1] { face };
    auto** const sets =
        new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(1, faces, &form.look, QRTVizFaces, 0) };
    rep.SetSets(1, sets);
    rep.SetSag(form.sag);
    rep.SetKinds(std::move(form.kinds));
}

/// What a body has as a rep: its look, place in the model, material and bounds.
void QRTDmuAccess::TakeOver(QRTSurfacicRep& body, const QRTVizSurfacicRepProxy& lightForm)
{
    body._attributes = lightForm._attributes;
    const bool parentsInList = body._modes.parentsInList;
    body._modes = lightForm._modes;
    body._modes.parentsInList = parentsInList;
    body._marks = lightForm._marks;
    body._geometricModelId = lightForm._geometricModelId;
    body.SetGraphicMaterial(lightForm._material);
    body.SetBoundingElement(lightForm.GetBoundingElement());
}
