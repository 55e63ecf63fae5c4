/*
 * Gives each face a vertex buffer of its own out of a shared one, and joins the buffers of many
 * faces into one again. Both directions walk the indices of a face and its edges twice: first to
 * give each vertex in use a new number, then, once the new buffer is allocated and filled, to
 * write those numbers into the indices. A failed allocation therefore leaves the indices it
 * concerns as they were. When joining, vertices that look alike get the same number, and those met
 * first in flat faces come last, so that they need no normals. Both directions add to the global
 * counters and redraw on request.
 */
#include "tessellation/EditMode.h"

#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "outlines/PointNumbers.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"
#include "system/QRTRef.h"

#include <algorithm>
#include <atomic>
#include <memory>
#include <unordered_map>
#include <vector>

int QRTInputNbVertices = 0, QRTInputNbNormals = 0, QRTOutputNbVertices = 0, QRTOutputNbNormals = 0;

using namespace QRTInternal;

namespace {

// Marks a vertex without a number, the end of a chain of joined vertices and, in
// QRTVizStripGeometry, that no flat face has come yet. As the largest value it also gives way to
// any real count in std::min.
constexpr std::uint32_t NotUsed = ~0u;

/// Bodies of scene files are joined on a thread of their own.
void Count(int& sum, unsigned number)
{
    // The counters stay plain integers for their other users; only the addition is atomic, so sums
    // from several threads don't get lost.
    std::atomic_ref(sum) += static_cast<int>(number);
}

/// All indices of a face and its edges, as numbers of vertices: use(index, iterator, place).
template <class Use>
void ForEachIndex(const QRTVizEditModeList_& item, Use use)
{
    // The iterator is taken by value, so that a temporary can be passed and the callback can still
    // call SetIndex on it. Edges are walked too because their indices refer to the same buffer as
    // the triangles: renumbering only the face would leave them pointing at wrong vertices.
    const auto walk = [&](auto iterator) {
        const unsigned count = iterator.GetNbIndices();
        for (unsigned k = 0; k < count; ++k)
            use(iterator.GetIndex(k), iterator, k);
    };
    walk(QRTViz3DFaceTrianglesIterator(*item.face));
    for (QRTViz3DEdge* const edge : item.edges)
        walk(QRTViz3DEdgeIndicesIterator(*edge));
}

/// What a buffer holds beside positions.
struct Features
{
    bool normals = false, textures = false, uv = false, tangents = false;
    unsigned textureFloats = 0; // of each vertex

    Features() = default;
    // Members are initialised in the order of their declaration, so textureFloats may rely on
    // textures only as long as it is declared after it. Tangents count only together with
    // binormals.
    explicit Features(const QRTVizVertexBuffer& buffer)
        : normals(buffer.HasNormals()),
          textures(buffer.HasTextures()),
          uv(buffer.HasUV()),
          tangents(buffer.HasTangents() && buffer.HasBinormals()),
          textureFloats(textures ? buffer.GetNumberOfTextureCoordinates() : 0)
    {}
    // The result can hold whatever either buffer holds: 2 and 3 texture floats give 3.
    void Join(const Features& other)
    {
        normals |= other.normals;
        textures |= other.textures;
        uv |= other.uv;
        tangents |= other.tangents;
        textureFloats = std::max(textureFloats, other.textureFloats);
    }
    HRESULT Allocate(QRTVizVertexBuffer& buffer, unsigned vertexCount, unsigned normalCount) const
    {
        return buffer.Allocate(vertexCount, normals ? normalCount : 0, textures, static_cast<int>(textureFloats), uv,
                               tangents, 1);
    }
};

// A buffer may have fewer normals than vertices, as the joined one has when flat faces come last.
// Vertices beyond the normals yield null.
const float* GetNormal(const QRTVizVertexBuffer& buffer, unsigned vertex)
{
    return buffer.HasNormals() && vertex < buffer.GetNumberOfNormals() ? buffer.GetNormals() + 3 * vertex : nullptr;
}

// Never returns null: without textures it points to three NoCoordinate values, which can be
// compared and copied like real ones. TextureDimension must therefore not exceed 3.
const float* GetTexture(const QRTVizVertexBuffer& buffer, unsigned vertex)
{
    static constexpr float None[] = {NoCoordinate, NoCoordinate, NoCoordinate};
    const float* const textures = buffer.GetTextures();
    return textures ? textures + TextureDimension * std::size_t{vertex} : None;
}

// Copies entry i to entry k where the entries may differ in size. With sizes 2 and 3, i = 4 and k
// = 1, floats 8 and 9 go to 3 and 4, and float 5 stays untouched. The factor of type size_t keeps
// the product from overflowing 32 bits.
void CopyFloats(const float* from, unsigned i, unsigned fromSize, float* to, unsigned k, unsigned toSize)
{
    if (from && to)
        std::copy_n(from + std::size_t{1} * i * fromSize, std::min(fromSize, toSize), to + std::size_t{1} * k * toSize);
}

// Copies only what both buffers hold, so the target must be allocated with its features
// beforehand.
void CopyVertex(const QRTVizVertexBuffer& from, unsigned i, QRTVizVertexBuffer& to, unsigned k)
{
    CopyFloats(from.GetVertices(), i, 3, to.GetVertices(), k, 3);
    if (const float* const normal = GetNormal(from, i); normal && to.HasNormals() && k < to.GetNumberOfNormals())
        std::copy_n(normal, 3, to.GetNormals() + 3 * k);
    if (from.HasUV() && to.HasUV())
        CopyFloats(from.GetUV(), i, 2, to.GetUV(), k, 2);
    if (from.HasTextures() && to.HasTextures())
        CopyFloats(from.GetTextures(), i, from.GetNumberOfTextureCoordinates(), to.GetTextures(), k,
                   to.GetNumberOfTextureCoordinates());
    if (from.HasTangents() && to.HasTangents() && from.HasBinormals() && to.HasBinormals()) {
        CopyFloats(from.GetTangents(), i, 3, to.GetTangents(), k, 3);
        CopyFloats(from.GetBinormals(), i, 3, to.GetBinormals(), k, 3);
    }
}

void Redraw()
{
    const auto scheduler = QRTRef<QRTVisualizationScheduler>::Take(QRTVisualizationScheduler::GetInstance());
    if (QRTFrameManager* const frames = scheduler ? scheduler->GetFrameManager() : nullptr)
        frames->ResetAndRedraw();
}

/// Finds vertices that look alike. Where one lacks a normal it takes that of the other. One without texture coordinates looks
/// like no other that has some.
class VertexJoiner
{
public:
    std::uint32_t Enter(const QRTVizVertexBuffer& buffer, unsigned vertex)
    {
        const std::uint32_t place = _places.Find(QRTMathPointf(buffer.GetVertices() + 3 * std::size_t{vertex}));
        // A position seen for the first time gets the next free number, which equals the count of
        // chains so far; known positions get a smaller one.
        if (place == _heads.size())
            _heads.push_back(NotUsed);
        std::uint32_t& head = _heads[place];
        for (std::uint32_t i = head; i != NotUsed; i = _joined[i].next)
            if (IsEqual(_joined[i], buffer, vertex)) {
                // Taking over the normal makes the entry stricter: a later vertex at this place
                // with another normal no longer matches and gets its own entry.
                if (!_joined[i].normal)
                    _joined[i].normal = GetNormal(buffer, vertex);
                return i;
            }
        // Stores pointers into the source buffer, not copies, so the source buffers must stay
        // alive and unchanged until CopyTo is done. The old head becomes the next link of the new
        // entry.
        _joined.push_back({&buffer, vertex, head, GetNormal(buffer, vertex), GetTexture(buffer, vertex)});
        return head = GetCount() - 1;
    }
    std::uint32_t GetCount() const { return static_cast<std::uint32_t>(_joined.size()); }

    void CopyTo(QRTVizVertexBuffer& buffer) const
    {
        for (std::uint32_t i = 0; i < GetCount(); ++i) {
            CopyVertex(*_joined[i].buffer, _joined[i].vertex, buffer, i);
            // CopyVertex knows only the normal of the entry's own buffer. This one may have come
            // from a matching vertex in another buffer.
            if (_joined[i].normal && buffer.HasNormals() && i < buffer.GetNumberOfNormals())
                std::copy_n(_joined[i].normal, 3, buffer.GetNormals() + 3 * std::size_t{i});
            // Also fills vertices whose source has no textures, with NoCoordinate, so they remain
            // recognisable as lacking coordinates.
            if (buffer.GetTextures())
                std::copy_n(_joined[i].texture, TextureDimension,
                            buffer.GetTextures() + TextureDimension * std::size_t{i});
        }
    }

private:
    struct Joined
    {
        const QRTVizVertexBuffer* buffer;
        unsigned vertex;
        std::uint32_t next; // in the same place
        const float *normal, *texture;
    };

    // Positions need no check, since both vertices are in the same chain. A normal or UV missing
    // on either side counts as equal, while missing texture coordinates are compared as
    // NoCoordinate values.
    static bool IsEqual(const Joined& known, const QRTVizVertexBuffer& buffer, unsigned vertex)
    {
        const QRTVizVertexBuffer& other = *known.buffer;
        const auto isSame = [](float a, float b) { return a == b || (a != a && b != b); }; // neither is a number
        const auto areSame = [&](const float* a, const float* b, unsigned size) {
            return !a || !b || std::equal(a, a + size, b, isSame);
        };
        const auto at = [](const float* values, bool has, unsigned i, unsigned size) {
            return has ? values + std::size_t{1} * i * size : nullptr;
        };
        return areSame(known.normal, GetNormal(buffer, vertex), 3) &&
               areSame(known.texture, GetTexture(buffer, vertex), TextureDimension) &&
               areSame(at(other.GetUV(), other.HasUV(), known.vertex, 2), at(buffer.GetUV(), buffer.HasUV(), vertex, 2),
                       2);
    }
    PointNumbers _places;
    std::vector<std::uint32_t> _heads; // of each place: the last one there
    std::vector<Joined> _joined;
};

} // namespace

HRESULT QRTVizExplodeGeometry(const QRTVizPtrList<QRTVizEditModeList_>& list, QRTVizVertexBuffer* shared, int redraw)
{
    if (!shared)
        return E_FAIL;
    Count(QRTInputNbVertices, shared->GetNumberOfVertices());
    Count(QRTInputNbNormals, shared->GetNumberOfNormals());
    if (shared->GetNumberOfVertices() == 0) {
        for (QRTVizEditModeList_* const item : list)
            item->buffer = nullptr;
        return S_OK;
    }

    HRESULT result = S_OK;
    // Maps a shared vertex to its number in the current face's buffer; used is the way back.
    // Indices 7, 3, 7, 9 make used 7, 3, 9 and the new indices 0, 1, 0, 2.
    std::vector<std::uint32_t> numbers(shared->GetNumberOfVertices(), NotUsed);
    std::vector<std::uint32_t> used;
    for (QRTVizEditModeList_* const item : list) {
        if (!item->face || item->buffer != shared)
            continue;
        ForEachIndex(*item, [&](unsigned vertex, auto&, unsigned) {
            if (vertex < numbers.size() && numbers[vertex] == NotUsed) {
                numbers[vertex] = static_cast<std::uint32_t>(used.size());
                used.push_back(vertex);
            }
        });
        Features features(*shared);
        // A face with a single normal of its own needs none per vertex.
        features.normals &= !item->face->GetNormal();
        // Textures are dropped if no vertex of this face has coordinates, even if other faces in
        // the shared buffer do.
        features.textures &=
            !std::ranges::all_of(used, [&](unsigned vertex) { return LacksCoordinates(GetTexture(*shared, vertex)); });
        auto own = std::make_unique<QRTViz3DFaceVertexBuffer>();
        const auto count = static_cast<unsigned>(used.size());
        if (const HRESULT allocated = features.Allocate(*own, count, count); SUCCEEDED(allocated)) {
            for (unsigned i = 0; i < count; ++i)
                CopyVertex(*shared, used[i], *own, i);
            ForEachIndex(*item, [&](unsigned vertex, auto& iterator, unsigned k) {
                // The same bound as in the first walk, so each number read here has been set.
                // Indices out of range stay as they are.
                if (vertex < numbers.size())
                    iterator.SetIndex(k, numbers[vertex]);
            });
            item->buffer = own.release();
        } else
            result = allocated;
        // Resets only the entries this face touched, which spares clearing the whole array for
        // each face of a large buffer.
        for (const std::uint32_t vertex : used)
            numbers[vertex] = NotUsed;
        used.clear();
    }
    if (redraw)
        Redraw();
    return result;
}

HRESULT QRTVizStripGeometry(const QRTVizPtrList<QRTVizEditModeList_>& list, QRTVizVertexBuffer*& shared, int redraw)
{
    std::vector<const QRTVizEditModeList_*> items;
    for (const QRTVizEditModeList_* const item : list)
        if (item->face && item->buffer && item->buffer->HasVertices())
            items.push_back(item);
    if (items.empty())
        return S_OK;
    // Sorts higher levels first, then level 0 without a face normal, then flat faces. Levels 2, 0
    // and 1 and a flat face give -2, 0, -1 and 1. A face with a level above 0 counts as not flat
    // even if it has a normal.
    const auto getPlace = [](const QRTVizEditModeList_* item) {
        constexpr int Flat = 1;
        return item->level > 0 ? -item->level : item->face->GetNormal() ? Flat : 0;
    };
    std::ranges::stable_sort(items, {}, getPlace);

    // Faces may share a buffer already: each of its vertices is looked at once.
    Features features;
    std::unordered_map<const QRTVizVertexBuffer*, std::vector<std::uint32_t>> numbers;
    VertexJoiner joiner;
    std::uint32_t normalCount = NotUsed;
    for (const QRTVizEditModeList_* const item : items) {
        // At the first flat face, the vertices so far are the ones that need normals. If curved
        // faces entered 10 and flat ones add 4, the buffer gets 14 vertices and 10 normals. Flat
        // faces may still reuse earlier vertices.
        if (normalCount == NotUsed && getPlace(item) > 0)
            normalCount = joiner.GetCount();
        std::vector<std::uint32_t>& known = numbers[item->buffer];
        if (known.empty()) {
            known.assign(item->buffer->GetNumberOfVertices(), NotUsed);
            features.Join(Features(*item->buffer));
        }
        ForEachIndex(*item, [&](unsigned vertex, auto&, unsigned) {
            if (vertex < known.size() && known[vertex] == NotUsed)
                known[vertex] = joiner.Enter(*item->buffer, vertex);
        });
    }
    // Without flat faces normalCount is still NotUsed, and every vertex counts.
    normalCount = std::min(normalCount, joiner.GetCount());
    Count(QRTOutputNbVertices, joiner.GetCount());
    Count(QRTOutputNbNormals, normalCount);

    auto joined = std::make_unique<QRTVizOptimizedVertexBuffer>();
    if (const HRESULT result = features.Allocate(*joined, joiner.GetCount(), normalCount); FAILED(result))
        return result;
    joiner.CopyTo(*joined);
    for (const QRTVizEditModeList_* const item : items) {
        const std::vector<std::uint32_t>& known = numbers[item->buffer];
        ForEachIndex(*item, [&](unsigned vertex, auto& iterator, unsigned k) {
            if (vertex < known.size())
                iterator.SetIndex(k, known[vertex]);
        });
        item->face->CompressIndices();
        for (QRTViz3DEdge* const edge : item->edges)
            edge->CompressIndices();
    }
    // The caller takes over the new buffer; what the pointer held before is not deleted here. The
    // items keep their old buffer pointers although their indices now refer to the joined buffer.
    shared = joined.release();
    if (redraw)
        Redraw();
    return S_OK;
}
