// A body as one among many: what it draws without a visit.

#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/DrawnBody.h"
#include "system/As.h"
#include "tessellation/SurfacicRepDrawing.h"

#include <algorithm>
#include <span>
#include <vector>

using namespace QRTInternal;

using Attributes = QRTGraphicAttributeSet;
using enum QRTGraphicAttributeSet::Type;

const DrawnBody& QRTSurfacicRep::GetDrawn() const
{
    if (const DrawnBody* const known = _drawn.load(std::memory_order_acquire))
        return *known;
    int created = 0;
    std::vector<DrawnBody::Face> faces;
    for (const FaceOfBody& body : _faces)
        if (auto* const face = body.face ? static_cast<QRTViz3DFace*>(body.face->GetVizPrimitive(created)) : nullptr;
            face && body.look && body.face->GetVertexBuffer() && body.face->GetVertexBuffer()->GetVertices())
            faces.push_back({face, body.look.get(), body.face->GetVertexBuffer()});

    std::vector<DrawnBody::Edge> edges;
    const auto addEdge = [&](QRT3DEdgeGP* owner, const Attributes& look) {
        auto* const edge = owner ? static_cast<QRTViz3DEdge*>(owner->GetVizPrimitive(created)) : nullptr;
        if (edge && owner->GetVertexBuffer() && owner->GetVertexBuffer()->GetVertices())
            edges.push_back({edge, &look, owner->GetVertexBuffer()});
    };
    for (QRT3DEdgeGP* const edge : _edges)
        addEdge(edge, _edgesLook);
    Attributes looks[QRTGeomSmoothEdges + 1];
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges}) {
        bool hasColor;
        looks[type] = GetLookOfSet(type, hasColor);
        if (!hasColor && !_edges.empty())
            TakeColor(looks[type], _edgesLook);
        for (int i = 0; i < GeomNumberOfElt(type); ++i)
            addEdge(As<QRT3DEdgeGP>(GeomElt(type, i)), looks[type]);
    }

    auto* const made = new DrawnBody({faces, edges});
    DrawnBody* first = nullptr; // another thread may have been faster
    if (_drawn.compare_exchange_strong(first, made))
        return *made;
    delete made;
    return *first;
}

/// All that plain shading shows, with edges or without. Where a setting or a further kind of element asks for more, only a
/// visit tells.
bool QRTSurfacicRep::GetLeafContent(QRTLeafContent& content) const
{
    if (GetMetaObject() != MetaObject() || GetNamingContext() != 0 || QRTGetBorderEdgesMode() ||
        NumberOfLODs() > MostLevels)
        return false;
    for (const QRTGeomGPSet* set = _sets; set; set = set->GetNext())
        for (int i = 0; i < set->GetSize(); ++i)
            if (!IsEdgeKind(set->GetType()) || !As<QRT3DEdgeGP>(GeomElt(set->GetType(), i)))
                return false;

    const std::span<const QRTLeafPiece> pieces = GetDrawn().GetPieces();
    content.pieces.assign(pieces.begin(), pieces.end());
    if (GetGraphicAttributeSet().GetType() == SolidType && HasTransparentFace()) // the eye sees inside
        for (QRTLeafPiece& piece : content.pieces)
            if (!piece.isEdge && !piece.look.IsTransparent())
                piece.look.SetType(SurfaceType);
    if (_levels.empty())
        return true;
    content.sags.push_back(GeomSag());
    content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
    for (const Level& level : _levels) {
        if (level.face)
            content.pieces.push_back({level.face, QRTDrawFace3D, 0, level.look ? *level.look : Attributes()});
        std::copy_if(pieces.begin(), pieces.end(), std::back_inserter(content.pieces),
                     [](const QRTLeafPiece& piece) { return piece.isEdge; });
        content.sags.push_back(level.sag);
        content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
    }
    return true;
}
