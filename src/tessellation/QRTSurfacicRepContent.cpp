// A body as one among many: what it draws without a visit.

#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/DrawnBody.h"
#include "system/As.h"
#include "tessellation/SurfacicRepDrawing.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <span>
#include <vector>

using namespace QRTInternal;

using Attributes = QRTGraphicAttributeSet;
using enum QRTGraphicAttributeSet::Type;

/// Of edges, by the kind of their set; the last one is that of the body's own.
struct QRTSurfacicRep::EdgeLooks
{
    // The kinds of edges index the array directly, so border and sharp edges must not have higher
    // numbers than smooth ones, and Own takes the place right after these.
    static constexpr int Own = QRTGeomSmoothEdges + 1;
    Attributes of[Own + 1];
};

/// Without a colour of their own they have that of the faces, unless these are lit or all edges shall be alike.
QRTSurfacicRep::EdgeLooks QRTSurfacicRep::GetEdgeLooks(bool areFacesLit, bool areAlike) const
{
    EdgeLooks looks;
    // Null in lit views, which turns off both steps below that would give edges the colour of the
    // faces.
    const Attributes* const ofFaces = areFacesLit ? nullptr : DominantAttribute();
    Attributes& own = looks.of[EdgeLooks::Own];
    own = GetLineLook(areFacesLit);
    if (ofFaces && IsToBeDecided(own))
        TakeColor(own, *ofFaces);
    // A set without a decided colour comes back black from GetLookOfSet. Alike edges then follow
    // the body's own look, others the faces, and in lit views the look of the body's edges if it
    // has some. Where none of these applies, black stays.
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges}) {
        bool hasColor;
        looks.of[type] = GetLookOfSet(type, &hasColor);
        if (!hasColor && areAlike)
            TakeColor(looks.of[type], own);
        else if (!hasColor && ofFaces)
            TakeColor(looks.of[type], *ofFaces);
        else if (!hasColor && areFacesLit && !_edges.empty())
            TakeColor(looks.of[type], _edgesLook);
    }
    return looks;
}

DrawnBody QRTSurfacicRep::MakeDrawn(DrawnPart part) const
{
    using enum DrawnPart;
    // The parts made below hold pointers into these looks, so they must live until the constructor
    // of DrawnBody has run.
    const EdgeLooks looks = GetEdgeLooks(part == FacesWithEdges, part == EdgesAlike);
    // An outline needs just the faces, without regard to their looks or vertices, so it leaves
    // before the stricter checks below.
    if (part == Outline) {
        std::vector<QRT3DBoundingGP*> faces;
        for (const FaceOfBody& body : _faces)
            if (body.face)
                faces.push_back(body.face);
        return DrawnBody({.faces = {}, .edges = {}, .outlined = faces, .lookOfOutline = &looks.of[EdgeLooks::Own]});
    }

    std::vector<DrawnBody::Face> faces; // the last one first, as a visit draws them
    // The test of the part stands inside the loop: for Edges and EdgesAlike no face passes, and
    // the result holds edges alone.
    for (const FaceOfBody& body : std::views::reverse(_faces))
        if (auto* const face = body.face ? body.face->GetCompactFace() : nullptr;
            part == FacesWithEdges && face && body.look && body.face->GetVertexBuffer() &&
            body.face->GetVertexBuffer()->GetVertices())
            faces.push_back({face, body.look.get(), body.face->GetVertexBuffer()});

    std::vector<DrawnBody::Edge> edges;
    const auto addEdge = [&](QRT3DEdgeGP* owner, const Attributes& look) {
        // An edge without compact form or without vertices is left out silently, and the rest of
        // the body is still drawn.
        auto* const edge = owner ? owner->GetCompactEdge() : nullptr;
        if (edge && owner->GetVertexBuffer() && owner->GetVertexBuffer()->GetVertices())
            edges.push_back({edge, &look, owner->GetVertexBuffer()});
    };
    for (QRT3DEdgeGP* const edge : _edges)
        addEdge(edge, looks.of[EdgeLooks::Own]);
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges})
        for (int i = 0; i < GeomNumberOfElt(type); ++i)
            addEdge(As<QRT3DEdgeGP>(GeomElt(type, i)), looks.of[type]);
    return DrawnBody({faces, edges});
}

const DrawnBody& QRTSurfacicRep::GetDrawn(DrawnPart part) const
{
    // The number of the part is the index of its slot in _drawn, so a new enumerator of DrawnPart
    // needs a slot there too.
    return DrawnBody::Get(_drawn[static_cast<std::size_t>(part)], [=, this] { return MakeDrawn(part); });
}

const DrawnBody& QRTSurfacicRep::GetOutline(const Attributes& look, bool showsEdges, bool takesLineType) const
{
    const DrawnBody& outline = GetDrawn(DrawnPart::Outline);
    // The sides of the edges matter only if the line type may differ from the usual one, by the
    // look itself or by inheritance, and if edges are shown too. Otherwise the plain outline
    // serves.
    const bool mayBeDashed = takesLineType || look.GetLineType() != UsualLineType;
    return mayBeDashed && showsEdges
               ? outline.GetBeside([this] { return GetDrawn(DrawnPart::FacesWithEdges).GetSidesOfEdges(); })
               : outline;
}

/// All that ordinary views show, with edges or without. Where a further kind of element asks for more, only a visit tells.
bool QRTSurfacicRep::GetLeafContent(QRTLeafContent& content) const
{
    // Both this test and the next one come before anything is written, so a caller who gets false
    // finds its content as it was.
    if (_isEdited || GetMetaObject() != MetaObject() || GetNamingContext() != 0 || NumberOfLODs() > MostLevels)
        return false;
    // An empty set of another kind does no harm, as the inner loop never runs for it; one element
    // that is no 3D edge is enough to ask for a visit.
    for (const QRTGeomGPSet* set = _sets; set; set = set->GetNext())
        for (int i = 0; i < set->GetSize(); ++i)
            if (!IsEdgeKind(set->GetType()) || !As<QRT3DEdgeGP>(GeomElt(set->GetType(), i)))
                return false;

    // Faces come from this part in every view, while the lines below come from the part whose edge
    // colours fit the view.
    const std::span<const QRTLeafPiece> pieces = GetDrawn(DrawnPart::FacesWithEdges).GetPieces();
    std::vector<QRTLeafPiece> lines;
    const DrawnPart part = content.areFacesLit     ? DrawnPart::FacesWithEdges
                           : content.areEdgesAlike ? DrawnPart::EdgesAlike
                                                   : DrawnPart::Edges;
    std::ranges::copy_if(GetDrawn(part).GetPieces(), std::back_inserter(lines),
                         [](const QRTLeafPiece& piece) { return piece.isEdge; });
    if (content.withOutlines) {
        const EdgeLooks looks = GetEdgeLooks(content.areFacesLit, content.areEdgesAlike);
        // Later kinds overwrite earlier ones, so border edges win over sharp ones and these over
        // smooth ones, as in GetOutlineLook. With edges of its own, the body keeps Own.
        int kind = EdgeLooks::Own;
        for (const QRTGeomType type : {QRTGeomSmoothEdges, QRTGeomSharpEdges, QRTGeomBorderEdges})
            if (_edges.empty() && GeomNumberOfElt(type) > 0)
                kind = type;
        const DrawnBody& outlines =
            GetOutline(looks.of[kind], content.showsEdges, content.takesLineType); // made once for all looks
        // Taken by value: the kept outline serves all looks, and only the copy gets the look of
        // this view.
        for (QRTLeafPiece outline : outlines.GetPieces()) {
            outline.look = looks.of[kind];
            lines.push_back(outline);
        }
    }
    std::ranges::copy_if(pieces, std::back_inserter(content.pieces),
                         [](const QRTLeafPiece& piece) { return !piece.isEdge; });
    // Lines are repeated in each level, so that a level is one unbroken range of pieces. From
    // empty content, 6 faces and 12 lines end the first level at 18; a further level of one face
    // ends at 31.
    const auto endLevel = [&](float sag) {
        content.pieces.insert(content.pieces.end(), lines.begin(), lines.end());
        content.sags.push_back(sag);
        content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
    };
    endLevel(GeomSag());
    // A level without a face still gets its end and its sag, which keeps both lists in step with
    // _levels, one entry ahead for the full geometry.
    for (const Level& level : _levels) {
        if (level.face)
            content.pieces.push_back({level.face, QRTDrawFace3D, 0, level.look ? *level.look : Attributes()});
        endLevel(level.sag);
    }
    return true;
}
