/*
 * Turns the faces, edges, wires, levels of detail and outline of a body into primitives, each with
 * a piece that tells its look and how to draw it. Faces and edges are grouped by look, and faces
 * that can't keep the points of the body go through NewPoints, which numbers their corners first
 * and fills one buffer at the end. GetKinds foretells the face and edge pieces by the same
 * grouping, so that a body can be built with a piece for each kind in a list. The references are
 * in _primitives; pieces only point at what it keeps alive. An outline may be shared between
 * bodies, and the body made from it for GetBeside belongs to this one.
 */
#include "reps3d/DrawnBody.h"
#include "reps3d/DrawnLines.h"

#include "foundation/OwnPrimitive.h"
#include "foundation/QRTRender.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"
#include "reps3d/QRTLeafLevels.h"
#include "reps3d/SharedOutlines.h"

#include <algorithm>
#include <unordered_map>

namespace QRTInternal {

namespace {

using Look = QRTGraphicAttributeSet;

/// What has the same look, in the order in which looks appear. The order of glass shows: only neighbours are joined there.
template <class Item>
std::vector<std::vector<const Item*>> GroupByLook(std::span<const Item> items)
{
    // Glass with the looks A, B, A gives three groups, because joining both A would draw the
    // second one before B. Without transparency the same looks give two groups, {A, A} and {B}.
    std::vector<std::vector<const Item*>> groups;
    std::unordered_map<std::uint64_t, std::size_t> places;
    for (const Item& item : items) {
        const std::uint64_t key = std::uint64_t{item.look->GetLookWord()} << 32 | item.look->GetColorWord();
        auto [place, isNew] = places.try_emplace(key, groups.size());
        // Another group has begun since this look was last seen. The key moves on to the new
        // group, so glass of this look that follows directly still joins it.
        if (!isNew && item.look->IsTransparent() && place->second + 1 < groups.size()) {
            place->second = groups.size();
            isNew = true;
        }
        if (isNew)
            groups.emplace_back();
        groups[place->second].push_back(&item);
    }
    return groups;
}

/// Points for faces that don't keep those of the body.
class NewPoints
{
public:
    /// Faces of one buffer share their points, but each flat one has its own.
    void BeginFace(const DrawnBody::Face& face)
    {
        _buffer = face.points;
        _normal = face.face->GetNormal();
        if (_normal) {
            // Only the numbers that the last flat face gave out are wiped. Many small flat faces
            // on a large buffer would otherwise each cost a pass over all its vertices.
            for (const unsigned old : _ofFlatFace)
                _flat[old] = Unseen;
            _ofFlatFace.clear();
        }
        // Round faces keep one list for each buffer over all looks, so a vertex that two of them
        // use becomes one new point.
        _numbers = _normal ? &_flat : &_round[_buffer];
        // The list only grows, since _flat serves buffers of different sizes one after another.
        _numbers->resize(std::max<std::size_t>(_numbers->size(), _buffer->GetNumberOfVertices()), Unseen);
    }
    unsigned GetNumber(unsigned old)
    {
        // BeginFace has to come first, and `old` must be a vertex of its buffer. Corners 7, 9, 7
        // of a first face get the numbers 0, 1, 0, and just two sources are noted.
        unsigned& number = (*_numbers)[old];
        if (number == Unseen) {
            number = static_cast<unsigned>(_sources.size());
            _sources.push_back({_buffer, _normal, old});
            if (_normal)
                _ofFlatFace.push_back(old);
        }
        return number;
    }

    QRTRef<QRTVizVertexBuffer> MakeBuffer() const
    {
        // Point i comes from source i, the number that GetNumber gave out, so this has to wait
        // until all faces have been gone through. Null if the buffer can't be allocated.
        constexpr unsigned Dimension = 3;
        const auto has = [this](auto ask) {
            return std::any_of(_sources.begin(), _sources.end(), [&](const Source& s) { return ask(*s.buffer) != 0; });
        };
        // One source with textures is enough to give the whole buffer room for them. Points from
        // other sources are then marked with NoCoordinate.
        const bool withTextures = has([](const QRTVizVertexBuffer& b) { return b.GetNumberOfTextures(); });
        const bool withTangents = has([](const QRTVizVertexBuffer& b) { return b.HasTangents() && b.HasBinormals(); });
        const auto buffer = QRTMake<QRTVizOptimizedVertexBuffer>();
        const auto count = static_cast<unsigned>(_sources.size());
        if (FAILED(buffer->Allocate(count, count, withTextures, Dimension, 0, withTangents, 1)))
            return nullptr;
        if (count > 0)
            buffer->TakeOrderOf(*_sources.front().buffer);
        float *points = buffer->GetVertices(), *normals = buffer->GetNormals(), *textures = buffer->GetTextures(),
              *tangents = buffer->GetTangents(), *binormals = buffer->GetBinormals();
        for (std::size_t i = 0; i < _sources.size(); ++i) {
            const auto& [from, normal, old] = _sources[i];
            const std::size_t place = Dimension * std::size_t{old}, to = Dimension * i;
            std::copy_n(from->GetVertices() + place, Dimension, points + to);
            // The normal of a flat face goes before the one stored at the vertex, which neighbours
            // may share.
            if (normal)
                std::copy_n(normal, Dimension, normals + to);
            else if (from->GetNormals() && old < from->GetNumberOfNormals())
                std::copy_n(from->GetNormals() + place, Dimension, normals + to);
            // The source may have another number of coordinates for each vertex than the new
            // buffer, which has three. With two, vertex 5 is read from float 10 on, and two floats
            // go to place 3 * i.
            if (const unsigned dimension = from->GetTextures() ? from->GetNumberOfTextureCoordinates() : 0)
                std::copy_n(from->GetTextures() + std::size_t{dimension} * old, std::min(dimension, Dimension),
                            textures + to);
            else if (withTextures)
                std::fill_n(textures + to, Dimension, NoCoordinate);
            if (withTangents && from->HasTangents() && from->HasBinormals()) {
                std::copy_n(from->GetTangents() + place, Dimension, tangents + to);
                std::copy_n(from->GetBinormals() + place, Dimension, binormals + to);
            }
        }
        return QRTRef<QRTVizVertexBuffer>(buffer.Get());
    }

private:
    static constexpr unsigned Unseen = ~0u;

    struct Source
    {
        // Neither the buffer nor the normal is owned: both have to last until MakeBuffer has run.
        const QRTVizVertexBuffer* buffer;
        const float* normal; // of a flat face
        unsigned old;
    };
    const QRTVizVertexBuffer* _buffer = nullptr;
    const float* _normal = nullptr;
    // Either _flat or an entry of _round, as the current face needs it. The index is the old
    // vertex, the value its new number or Unseen.
    LargeVector<unsigned>* _numbers = nullptr;
    LargeVector<unsigned> _flat;
    // The entries of _flat to wipe before the next flat face.
    std::vector<unsigned> _ofFlatFace;
    std::unordered_map<const QRTVizVertexBuffer*, LargeVector<unsigned>> _round;
    LargeVector<Source> _sources;
};

// Three corners make a triangle, so six numbers give two. The new face is for Add, which takes
// over the caller's reference.
QRT3DFaceGP* MakeFace(const LargeVector<unsigned>& corners, QRTVizVertexBuffer* points)
{
    auto* const compact = new QRTViz3DFace(corners.data(), static_cast<unsigned>(corners.size() / 3), nullptr, 0,
                                           nullptr, nullptr, 0, nullptr, Index32, nullptr, 1);
    compact->CompressIndices();
    auto* const face = new QRT3DFaceGP;
    face->SetVizPrimitive(compact, 0);
    face->SetVertexBuffer(points);
    return face;
}

/// Faces with the points that they have. Null: they have several buffers, or so few points that new ones cost nothing. A
/// single face uses all of them.
QRTVizVertexBuffer* FindSharedPoints(std::span<const DrawnBody::Face> faces)
{
    // A body with several faces keeps its points only above this: with 4096 vertices they are
    // copied, with 4097 they stay.
    constexpr unsigned Few = 4096;
    QRTVizVertexBuffer* const points = faces.empty() ? nullptr : faces.front().points;
    const bool isShared =
        std::all_of(faces.begin(), faces.end(), [points](const auto& face) { return face.points == points; });
    // A flat face needs its own normal at each point, so even when it is the only face it can't
    // use the points as they are.
    const bool isSingle = faces.size() == 1 && !faces.front().face->GetNormal();
    return isShared && points && (isSingle || points->GetNumberOfVertices() > Few) ? points : nullptr;
}

} // namespace

/// With a part of the faces of one look whose points stay, and one whose points are new.
std::vector<DrawnBody::Kind> DrawnBody::GetKinds(const Content& content)
{
    // This has to divide the faces as AddFaces does, look by look and kept ones before moved ones.
    // Where points are shared, a look with three round faces and two flat ones gives two equal
    // kinds, and one with round faces alone gives a single kind.
    std::vector<Kind> kinds;
    const bool isShared = FindSharedPoints(content.faces);
    for (const auto& group : GroupByLook(content.faces)) {
        const auto isKept = [isShared](const Face* face) { return isShared && !face->face->GetNormal(); };
        const auto keptCount = std::ranges::count_if(group, isKept);
        for (const bool isThere : {keptCount > 0, keptCount < std::ssize(group)})
            if (isThere)
                kinds.push_back({*group.front()->look, false});
    }
    for (const auto& group : GroupByLook(content.edges))
        kinds.push_back({*group.front()->look, true});
    return kinds;
}

DrawnBody::DrawnBody(const Content& content)
{
    AddFaces(content.faces);
    AddEdges(content.edges, false);
    AddEdges(content.wires, true);
    AddLevels(content.levels);
    // The outline comes last, because MakeBeside takes its look from the last piece.
    if (!content.outlined.empty())
        AddOutline(SharedOutlines::Get().Find(content.outlined, content.showsSharpEdges), *content.lookOfOutline);
}

DrawnBody::DrawnBody(const Content& content, std::span<const Kind> kinds) : DrawnBody(content)
{
    // The body is built as usual first, and its pieces are then put in the order of the kinds. The
    // primitives stay where they are, as pieces point to them and not to their places.
    std::vector<QRTLeafPiece> pieces = std::exchange(_pieces, {});
    for (const Kind& kind : kinds) {
        const auto found = std::ranges::find_if(
            pieces, [&](const QRTLeafPiece& piece) { return piece.look == kind.look && piece.isEdge == kind.isEdge; });
        if (found == pieces.end()) {
            AddEmpty(kind);
            continue;
        }
        _pieces.push_back(*found);
        // A piece is used up once it is found, so that two equal kinds, which GetKinds may give,
        // get two different pieces.
        pieces.erase(found);
    }
    // Pieces that no kind asked for are kept, behind the others.
    _pieces.insert(_pieces.end(), pieces.begin(), pieces.end());
}

DrawnBody::DrawnBody(std::shared_ptr<DrawnLines> outline, const Look& look)
{
    AddOutline(std::move(outline), look);
}

DrawnBody::~DrawnBody()
{
    // Made by Get when somebody first asked for it, and null if nobody did, which delete accepts.
    delete _beside.load();
}

std::vector<float> DrawnBody::GetSidesOfEdges() const
{
    // Six floats for each line, as MakePartBeside reads them. There is one Beside for each point,
    // so 4 of them mean two lines and 12 floats. Wires don't carry the mark of edges and are left
    // out.
    std::vector<float> sides;
    for (const QRTLeafPiece& piece : _pieces)
        if (piece.isEdge) {
            const auto& lines = *static_cast<const DrawnLines*>(piece.primitive);
            sides.insert(sides.end(), lines.GetPoints(), lines.GetPoints() + 3 * lines.GetBeside().size());
        }
    return sides;
}

DrawnBody DrawnBody::MakeBeside(std::span<const float> sides) const
{
    // Needs an outline, which GetBeside checks before it asks. The shared_ptr gives back the
    // reference that came with the new part. If no line is left it is null, and the new body has
    // no pieces.
    DrawnLines* const part = _outline->MakePartBeside(sides);
    return DrawnBody(part ? std::shared_ptr<DrawnLines>(part, [](DrawnLines* ended) { ended->Release(); }) : nullptr,
                     _pieces.back().look);
}

void DrawnBody::AddOutline(std::shared_ptr<DrawnLines> outline, const Look& look)
{
    _outline = std::move(outline);
    if (!_outline)
        return;
    // Add takes over one reference while the shared_ptr keeps its own, so the primitive needs
    // another one here. Without it the outline would be released once too often.
    _outline->AddRef();
    Add(_pieces, _outline.get(), QRTDrawLine3D, look).isOutline = true;
}

/// Of a furtive outline the card gets the few lines that may show: it would take longer to look at all.
void DrawnBody::Draw(QRTRender& render) const
{
    const QRT3DViewpoint* const viewpoint = render.GetFurtive() ? render.Get3DViewpoint() : nullptr;
    if (viewpoint && _pieces.size() == 1 && _pieces.front().isOutline) {
        const auto& outline = static_cast<const DrawnLines&>(*_primitives.front());
        if (const OwnPrimitive<DrawnLines> seen(outline.MakePartSeenFrom({*viewpoint, 0, 0})); seen)
            seen->Draw(render);
        // Nothing is drawn when no line may show; the whole outline isn't used instead.
        return;
    }
    for (const QRTRef<QRTGraphicPrimitive>& primitive : _primitives)
        primitive->Draw(render);
}

QRTLeafPiece& DrawnBody::Add(std::vector<QRTLeafPiece>& to, QRTGraphicPrimitive* primitive, int opcode,
                             const Look& look)
{
    // The reference goes to _primitives, and the piece gets the bare pointer. The piece returned
    // at the end stays valid only until the next one goes into the same list, so callers set its
    // marks at once.
    _primitives.push_back(QRTRef<QRTGraphicPrimitive>::Take(primitive));
    QRTLeafPiece piece{};
    piece.primitive = primitive;
    piece.opcode = static_cast<std::uint8_t>(opcode);
    piece.look = look;
    return to.emplace_back(piece);
}

/// Drivers keep such a triangle or line on the card like any other.
void DrawnBody::AddEmpty(const Kind& kind)
{
    // All corners lie in one place, so the triangle has no area and the line no length. The piece
    // is there all the same, with its opcode, look and mark.
    constexpr float OnePlace[3 * FloatsOfVertex] = {};
    if (kind.isEdge) {
        Add(_pieces, new DrawnLines(std::vector<float>(6), LargeVector<DrawnLines::Beside>(2), false), QRTDrawLine3D,
            kind.look)
            .isEdge = true;
        return;
    }
    const auto points = QRTMake<QRTVizOptimizedVertexBuffer>(3u, 3u, OnePlace, OnePlace, nullptr, 0, nullptr, nullptr);
    Add(_pieces, MakeFace({0, 1, 2}, points.Get()), QRTDrawFace3D, kind.look);
}

void DrawnBody::AddFaces(std::span<const Face> faces)
{
    struct Part
    {
        const Look* look;
        LargeVector<unsigned> kept, moved; // corners among the points of the body, and among new ones
    };
    QRTVizVertexBuffer* const shared = FindSharedPoints(faces);
    std::vector<Part> parts;
    NewPoints newPoints;
    for (const auto& group : GroupByLook(faces)) {
        Part& part = parts.emplace_back(group.front()->look);
        for (const Face* const face : group) {
            const bool isKept = shared && !face->face->GetNormal();
            if (!isKept)
                newPoints.BeginFace(*face);
            // The places count floats, so dividing by FloatsOfVertex gives the number of the
            // vertex.
            ForEachTriangle(*face->face, [&](unsigned i, unsigned j, unsigned k, int) {
                for (const unsigned place : {i, j, k})
                    (isKept ? part.kept : part.moved)
                        .push_back(isKept ? place / FloatsOfVertex : newPoints.GetNumber(place / FloatsOfVertex));
                return false;
            });
        }
    }
    // All looks share this one buffer, so it can be filled only after the last group. That is why
    // the corners are gathered in parts first and the faces made afterwards.
    const QRTRef<QRTVizVertexBuffer> made = newPoints.MakeBuffer();
    for (const Part& part : parts) {
        if (!part.kept.empty())
            Add(_pieces, MakeFace(part.kept, shared), QRTDrawFace3D, *part.look);
        // If the buffer couldn't be made, the faces that need it are left out and the kept ones
        // still show.
        if (!part.moved.empty() && made)
            Add(_pieces, MakeFace(part.moved, made.Get()), QRTDrawFace3D, *part.look);
    }
}

/// With the points of the body.
void DrawnBody::AddLevels(std::span<const Face> levels)
{
    // Levels aren't joined by look: each gives one piece in the order given, so that the index in
    // GetLevels is the number of the level.
    for (const Face& level : levels) {
        LargeVector<unsigned> corners;
        ForEachTriangle(*level.face, [&](unsigned i, unsigned j, unsigned k, int) {
            for (const unsigned place : {i, j, k})
                corners.push_back(place / FloatsOfVertex);
            return false;
        });
        Add(_levels, MakeFace(corners, level.points), QRTDrawFace3D, *level.look);
    }
}

void DrawnBody::AddEdges(std::span<const Edge> edges, bool areAlwaysShown)
{
    for (const auto& group : GroupByLook(edges)) {
        LargeVector<float> points;
        LargeVector<DrawnLines::Beside> beside;
        for (const Edge* const edge : group) {
            void* indices;
            unsigned count, indexType;
            edge->edge->Get(indices, count, indexType, 0);
            const PackedIndices list(indices, indexType, count);
            // Indices of a packed edge count vertices, the others count floats: index 4 means
            // float 4 * FloatsOfVertex in one case and float 4 in the other.
            const std::size_t step = edge->edge->IsPacked() ? FloatsOfVertex : 1;
            const float* const vertices = edge->points->GetVertices();
            const float* const start = count > 0 ? vertices + step * list.Get(0) : nullptr;
            // The edge is a chain that is cut into separate lines: 4 points give 3 lines with 6
            // ends. An edge with fewer than two points gives none. Each end carries the first
            // point of the whole edge, not that of its own line.
            for (unsigned i = 0; i + 1 < count; ++i)
                for (const unsigned end : {i, i + 1}) {
                    const float* const point = vertices + step * list.Get(end);
                    points.insert(points.end(), point, point + 3);
                    beside.push_back({{start[0], start[1], start[2]}, {}});
                }
        }
        // A look whose edges gave no line gets no piece.
        if (!points.empty())
            Add(_pieces, new DrawnLines(points, std::move(beside), false), QRTDrawLine3D, *group.front()->look).isEdge =
                !areAlwaysShown;
    }
}

bool DrawnBody::TakeGeometryOf(const DrawnBody& other)
{
    // Pieces are compared in order, and a different number of them counts as a difference too. All
    // are checked before the first one is written, so a refusal leaves the body as it was.
    const bool isAlike = std::ranges::equal(_pieces, other._pieces, [](const QRTLeafPiece& a, const QRTLeafPiece& b) {
        return a.opcode == b.opcode && a.look == b.look;
    });
    if (!isAlike)
        return false;
    for (std::size_t i = 0; i < _pieces.size(); ++i) {
        auto* const primitive = const_cast<void*>(_pieces[i].primitive);
        if (_pieces[i].isEdge)
            *static_cast<DrawnLines*>(primitive) = *static_cast<const DrawnLines*>(other._pieces[i].primitive);
        else
            *static_cast<QRT3DFaceGP*>(primitive) = *static_cast<const QRT3DFaceGP*>(other._pieces[i].primitive);
    }
    return true;
}

} // namespace QRTInternal
