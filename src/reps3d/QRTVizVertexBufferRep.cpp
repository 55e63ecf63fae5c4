/*
 * Holds a vertex buffer, the primitive sets that index into it, and further faces as levels of
 * detail. SetVertexBuffer, SetSets, AddLOD and SetSag end in ContentChanged, which throws away the
 * drawn bodies built from the former state. Before a texture is laid on, Explode gives flat faces
 * vertices of their own, so that these can carry the normal of the face. DominantAttribute finds
 * the colour that weighs most among the faces and remembers it until the sets are cleared.
 */
#include "reps3d/QRTVizVertexBufferRep.h"

#include "basics/GroupsByKey.h"
#include "geometry/CreateBoundingSphere.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ShadowChanges.h"
#include "looks/TakeColor.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "reps3d/DrawnBody.h"

#include <algorithm>
#include <atomic>
#include <numeric>
#include <utility>

namespace {

// Marks an old vertex to which the current face hasn't given a new number yet.
constexpr unsigned Unseen = ~0u;

/// Of the vertices that a face uses.
float GetRadius(QRTViz3DFace& face, const float* vertices)
{
    QRTViz3DFaceTrianglesIterator places(face);
    // GetIndex now returns positions in the float array instead of vertex numbers: vertex 5 is
    // read from float 15 on.
    places.SetVerticesIndicesAsPosInArray(1);
    std::vector<float> points;
    points.reserve(std::size_t{3} * places.GetNbIndices());
    for (unsigned i = 0; i < places.GetNbIndices(); ++i) {
        const float* const point = vertices + places.GetIndex(i);
        points.insert(points.end(), point, point + 3);
    }
    float center[3], radius = 0;
    // A face without indices keeps the radius 0 and adds no weight to its colour.
    if (!points.empty())
        CreateBoundingSphere(center, &radius, points.data(), static_cast<int>(points.size()), 0);
    return radius;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTVizVertexBufferRep::QRTVizVertexBufferRep(QRTVizVertexBuffer* buffer, unsigned setCount, QRTVizPrimitiveSet** sets)
{
    SetVertexBuffer(buffer);
    SetSets(setCount, sets);
}

void QRTVizVertexBufferRep::CheckSets()
{
    // Nothing is checked until both the buffer and the sets are there. SetVertexBuffer and SetSets
    // both call this, so the one that comes second does the check.
    for (unsigned i = 0; _vertexBuffer && i < _setCount; ++i)
        if (_sets[i])
            _sets[i]->CheckAgainst(*_vertexBuffer);
}

void QRTVizVertexBufferRep::ContentChanged()
{
    for (auto& drawn : _drawn)
        if (const auto* const former = drawn.exchange(nullptr)) {
            delete former;
            ++QRTInternal::shadowChanges;
        }
    _shownOutline = nullptr;
    LookChanged();
}

void QRTVizVertexBufferRep::VerticesChanged()
{
    if (std::ranges::any_of(_drawn, [](const auto& drawn) { return drawn != nullptr; }))
        ContentChanged();
}

QRTVizVertexBufferRep::~QRTVizVertexBufferRep()
{
    for (auto& drawn : _drawn)
        delete drawn.exchange(nullptr);
    // The slots are empty by now, so the ContentChanged in this call finds no body and leaves the
    // counter alone.
    SetVertexBuffer(nullptr);
    ClearSets();
    // The faces of the levels end with the rep only if it owns its primitives. Otherwise they
    // belong to somebody else.
    if (_levels && _ownsPrimitives)
        for (QRTViz3DFace* face : _levels->faces)
            if (face)
                face->Destroy();
}

QRTVizVertexBufferRep* QRTVizVertexBufferRep::CreateRep()
{
    return new QRTVizVertexBufferRep;
}

QRTVizVertexBufferRep* QRTVizVertexBufferRep::CreateRep(QRTVizVertexBuffer* buffer, unsigned setCount,
                                                        QRTVizPrimitiveSet** sets)
{
    return new QRTVizVertexBufferRep(buffer, setCount, sets);
}

void QRTVizVertexBufferRep::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    // The new buffer is held before the old one is released. Otherwise setting the same buffer
    // again could destroy it in between.
    if (buffer)
        buffer->AddRef();
    ListenTo(buffer);
    if (_vertexBuffer)
        _vertexBuffer->Release();
    _vertexBuffer = buffer;
    CheckSets();
    ContentChanged();
}

// --- Like another rep ------------------------------------------------------------------------------------------------

void QRTVizVertexBufferRep::TakeLook(const QRT3DRep& source)
{
    // Only the look, the bounds and the identity come from the source. The vertices, sets and
    // levels of this rep stay.
    SetBoundingElement(source.GetBoundingElement());
    SetGraphicAttributeSet(source.GetGraphicAttributeSet());
    SetGraphicMaterial(source.GetGraphicMaterial());
    ReplaceInheritanceMode(source.GetInheritanceMode());
    SetLayerNumber(source.GetLayerNumber());
    SetMaterialInheritance(source.GetMaterialInheritance());
    SetNamingContext(source.GetNamingContext());
    SetGeometricModelId(source.GetGeometricModelId());
    SetIsValidTC(source.GetIsValidTC());
}

// --- Sets and levels of detail ---------------------------------------------------------------------------------------

void QRTVizVertexBufferRep::ClearSets()
{
    for (unsigned i = 0; i < _setCount; ++i)
        if (_sets[i])
            _sets[i]->Destroy();
    delete[] std::exchange(_sets, nullptr);
    _setCount = 0;
    // It came from the set of faces that was just destroyed, so it mustn't outlive it.
    _dominantAttribute = nullptr;
}

// Takes over the array and the sets in it, and ClearSets ends both later. The array must come from
// new[], and it mustn't be the one held already, since that is deleted first.
void QRTVizVertexBufferRep::SetSets(unsigned count, QRTVizPrimitiveSet** sets)
{
    ClearSets();
    _sets = sets;
    // A null array counts as empty whatever the caller passed, so the loops over the sets don't
    // touch it.
    _setCount = static_cast<std::uint8_t>(sets ? std::min(count, MostSets) : 0);
    CheckSets();
    ContentChanged();
}

QRTVizPrimitiveSet* QRTVizVertexBufferRep::GetSet(QRTVizGeomType type) const
{
    const auto end = _sets + _setCount;
    const auto set = std::find_if(_sets, end, [type](const auto* s) { return s && s->GetGeomType() == type; });
    return set != end ? *set : nullptr;
}

void QRTVizVertexBufferRep::SetAllocMode(int owned)
{
    // Only the lowest bit counts here: 3 means owned, 2 doesn't. The sets get the whole value, but
    // only those that are there now.
    _ownsPrimitives = owned & 1;
    for (unsigned i = 0; i < _setCount; ++i)
        if (_sets[i])
            _sets[i]->SetAllocMode(owned);
}

void QRTVizVertexBufferRep::AddLOD(QRTViz3DFace* face, const QRTGraphicAttributeSet& attribute, float sag)
{
    if (NumberOfLODs() == MostLevels)
        return;
    if (!_levels) {
        // The list of sags has one entry more than the list of faces, because the rep's own sag
        // stands in front. If a rep with sag 0.1 gets a level with sag 0.5, the list is {0.1,
        // 0.5}, and LODSag(0) reads entry 1, which is 0.5.
        _levels = std::make_unique<Levels>();
        _levels->sags = {_sag};
    }
    _levels->faces.push_back(face);
    _levels->attributes.push_back(attribute);
    _levels->sags.push_back(sag);
    ContentChanged();
}

void QRTVizVertexBufferRep::SwapGeometry(QRTVizVertexBufferRep& other)
{
    std::swap(_vertexBuffer, other._vertexBuffer);
    std::swap(_sets, other._sets);
    std::swap(_setCount, other._setCount);
    std::swap(_ownsPrimitives, other._ownsPrimitives);
    std::swap(_levels, other._levels);
    std::swap(_sag, other._sag);
    std::swap(_dominantAttribute, other._dominantAttribute);
    std::swap(_isExploded, other._isExploded);
    // The buffers only change their holders, so no reference is added or released. The drawn
    // bodies weren't swapped and show the former geometry, so each rep drops its own.
    for (QRTVizVertexBufferRep* const rep : {this, &other}) {
        rep->ListenTo(rep->_vertexBuffer);
        rep->VerticesChanged();
    }
}

float QRTVizVertexBufferRep::GetSag() const
{
    // Once there are levels, the front of their list replaces _sag for reading and writing.
    return _levels ? _levels->sags.front() : _sag;
}

void QRTVizVertexBufferRep::SetSag(float sag)
{
    (_levels ? _levels->sags.front() : _sag) = sag;
    ContentChanged();
}

unsigned QRTVizVertexBufferRep::NumberOfLODs() const
{
    return _levels ? static_cast<unsigned>(_levels->faces.size()) : 0;
}

QRTViz3DFace* QRTVizVertexBufferRep::LODFace(unsigned i) const
{
    return i < NumberOfLODs() ? _levels->faces[i] : nullptr;
}

const QRTGraphicAttributeSet* QRTVizVertexBufferRep::LODAttribute(unsigned i) const
{
    return i < NumberOfLODs() ? &_levels->attributes[i] : nullptr;
}

float QRTVizVertexBufferRep::LODSag(unsigned i) const
{
    return i < NumberOfLODs() ? _levels->sags[i + 1] : 0;
}

const QRTGraphicAttributeSet* QRTVizVertexBufferRep::DominantAttribute() const
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    const std::atomic_ref dominant(_dominantAttribute); // several threads may cull the rep first
    // Threads that come at the same time may each do the work, and the last one stores its result.
    // A null result isn't remembered as known, so the next call searches again.
    if (const QRTGraphicAttributeSet* const known = dominant; known || !faces)
        return known;
    // Without attributes for single faces, or with one face only, entry 0 is the answer and
    // nothing has to be measured.
    if (!faces->WithGAS() || faces->GetNumberOfPrimitives() == 1)
        return dominant = faces->GetGraphicAttributeSet(0);

    struct Colour
    {
        std::uint64_t key;
        const QRTGraphicAttributeSet* first;
        float radius = 0;
    };
    QRTInternal::GroupsByKey<Colour> colours;
    const float* const vertices = _vertexBuffer ? _vertexBuffer->GetVertices() : nullptr;
    for (unsigned i = 0; vertices && i < faces->GetNumberOfPrimitives(); ++i) {
        auto* const face = static_cast<QRTViz3DFace*>(faces->GetPrimitive(i));
        const QRTGraphicAttributeSet* const look = faces->GetGraphicAttributeSet(i);
        if (face && look)
            colours.Get(QRTInternal::GetColorKey(*look), look).radius += GetRadius(*face, vertices);
    }
    const auto largest = std::ranges::max_element(colours.GetAll(), {}, &Colour::radius);
    // With equal sums the earlier group wins. Without a vertex buffer there are no groups, and the
    // result is null.
    return dominant = largest != colours.GetAll().end() ? largest->first : nullptr;
}

// --- Textures --------------------------------------------------------------------------------------------------------

HRESULT QRTVizVertexBufferRep::Explode()
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    if (_isExploded || !_vertexBuffer || !faces)
        return S_OK;

    // The vertices of a flat face are new ones from `oldCount` on, in the order in which the face names them first.
    const unsigned oldCount = _vertexBuffer->GetNumberOfVertices();
    std::vector<unsigned> newNumbers(oldCount, Unseen), copied;
    // Runs twice and hands out the same numbers both times. The first pass only collects the
    // vertices to copy, and the second writes the new numbers into the faces. As the copying lies
    // between them, a failed allocation leaves the faces unchanged and fitting the old buffer.
    const auto separate = [&](auto use) {
        copied.clear();
        for (unsigned i = 0; i < faces->GetNumberOfPrimitives(); ++i) {
            auto* const face = static_cast<QRTViz3DFace*>(faces->GetPrimitive(i));
            // Faces without a normal of their own aren't flat and go on using the old vertices.
            if (!face || !face->GetNormal())
                continue;
            const std::size_t first = copied.size();
            QRTViz3DFaceTrianglesIterator numbers(face);
            for (unsigned k = 0; k < numbers.GetNbIndices(); ++k) {
                const unsigned old = numbers.GetIndex(k);
                if (newNumbers[old] == Unseen) {
                    // With 100 old vertices and 8 copies so far, a vertex that the face names for
                    // the first time becomes number 108. If the face names it again, it gets 108
                    // once more.
                    newNumbers[old] = oldCount + static_cast<unsigned>(copied.size());
                    copied.push_back(old);
                }
                use(*face, numbers, k, newNumbers[old]);
            }
            // Forgets the numbers of this face, so that a flat neighbour gets its own copy of a
            // shared corner, with its own normal. Only the entries that the face touched are
            // reset, which is cheaper than clearing the whole table for each face.
            std::for_each(copied.begin() + first, copied.end(), [&](unsigned old) { newNumbers[old] = Unseen; });
        }
    };
    separate([](auto&&...) {});
    // Entry i names the old vertex from which new vertex i is copied. The first oldCount entries
    // name themselves, so indices that aren't rewritten stay valid.
    std::vector<unsigned> sources(oldCount);
    std::iota(sources.begin(), sources.end(), 0u);
    sources.insert(sources.end(), copied.begin(), copied.end());
    const auto separated = CopyVertices(sources);
    if (!separated)
        return E_OUTOFMEMORY;
    separate([&](QRTViz3DFace& face, QRTViz3DFaceTrianglesIterator& numbers, unsigned k, unsigned number) {
        numbers.SetIndex(k, number);
        // Replaces the normal that CopyVertices brought along from the old vertex.
        std::copy_n(face.GetNormal(), 3, separated->GetNormals() + std::size_t{3} * number);
    });

    _isExploded = true;
    SetVertexBuffer(separated.Get());
    return S_OK;
}

QRTRef<QRTVizVertexBuffer> QRTVizVertexBufferRep::CopyVertices(const std::vector<unsigned>& sources) const
{
    const QRTVizVertexBuffer& old = *_vertexBuffer;
    const auto count = static_cast<unsigned>(sources.size());
    // Tangents are kept only together with binormals.
    const bool withTangents = old.HasTangents() && old.HasBinormals();
    const auto copies = QRTMake<QRTVizOptimizedVertexBuffer>();
    if (FAILED(copies->Allocate(count, count, 1, 3, old.HasUV(), withTangents, 1)))
        return nullptr;
    // Skips values that either buffer lacks. A source beyond the end of the old values is left out
    // too: with 4 normals for 10 vertices, only sources 0 to 3 are read.
    const auto copyValues = [&](const float* from, unsigned oldCount, std::size_t dimension, float* to) {
        if (!from || !to)
            return;
        for (std::size_t i = 0; i < sources.size(); ++i)
            if (sources[i] < oldCount)
                std::copy_n(from + sources[i] * dimension, dimension, to + i * dimension);
    };
    const unsigned oldCount = old.GetNumberOfVertices();
    copyValues(old.GetVertices(), oldCount, 3, copies->GetVertices());
    copyValues(old.GetNormals(), std::min(old.GetNumberOfNormals(), oldCount), 3, copies->GetNormals());
    copyValues(old.GetUV(), oldCount, 2, copies->GetUV());
    copyValues(old.GetTangents(), oldCount, 3, copies->GetTangents());
    copyValues(old.GetBinormals(), oldCount, 3, copies->GetBinormals());
    return QRTRef<QRTVizVertexBuffer>(copies.Get());
}

void QRTVizVertexBufferRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    // Explode has to come before the question for textures, because it may put another buffer in
    // the place of _vertexBuffer. If it fails, the texture coordinates stay as they were.
    if (!mapping || !_vertexBuffer || FAILED(Explode()) || !_vertexBuffer->GetTextures())
        return;
    // Taken only now, since Explode may have released the former buffer.
    const QRTVizVertexBuffer& buffer = *_vertexBuffer;
    mapping->ComputeTextureCoordinates(buffer.GetVertices(), static_cast<int>(buffer.GetNumberOfVertices()),
                                       buffer.GetNormals(), static_cast<int>(buffer.GetNumberOfNormals()),
                                       buffer.GetUV(), static_cast<int>(buffer.GetNumberOfUV()), buffer.GetTextures());
    // Comes last, when the new coordinates are complete in the buffer's array.
    _vertexBuffer->ResetStorage();
}
