/*
 * Sorts hits into edges and faces, and drops the faces that none of the edges bounds. Whether an
 * edge bounds a face is asked of the primitives in the leaf rep that both paths share, or of its
 * vertex buffer where it has no such primitives.
 */
#include "picking/ConnectedFaces.h"

#include "picking/QRTPickPath.h"
#include "primitives3d/QRT3DBoundingGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "reps3d/QRTVizVertexBufferRep.h"

#include <algorithm>

namespace {

enum Kind { Other, Edge, Face };

Kind GetKind(const QRTPickPath& path)
{
    // Hits of kind Other, among them null paths, never get into the list of faces and so are
    // always kept.
    if (!path.GetZBuffer())
        return Other;
    return path.GetDimension() == 1 ? Edge : path.GetDimension() == 2 ? Face : Other;
}

bool HaveSameReps(const QRTPickPath& a, const QRTPickPath& b)
{
    if (a.Size() != b.Size())
        return false;
    for (int i = 0; i < a.Size(); ++i)
        if (a[i] != b[i])
            return false;
    return true;
}

bool IsBoundedBy(QRTGraphicPrimitive* face, QRTGraphicPrimitive* edge)
{
    if (!edge->IsAKindOf(QRT3DEdgeGP::MetaObject()))
        return false;
    // Both start as null, so the face must not be null, or it would match an unset one.
    // AreConnected checks that before.
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    static_cast<QRT3DEdgeGP*>(edge)->GetBoundingGPs(&first, &second);
    return face == first || face == second;
}

struct Compact
{
    QRTVizPrimitive* primitive = nullptr;
    bool isFace = false;
};

Compact FindCompact(const QRTVizVertexBufferRep& rep, int number)
{
    // FindSet also sets i, the place of the primitive within the set it returns. Without a set the
    // primitive stays null, which the caller has to test.
    unsigned i = 0;
    const QRTVizPrimitiveSet* const set = rep.FindSet(number, i);
    return set ? Compact{set->GetPrimitive(i), set->GetGeomType() == QRTVizFaces} : Compact();
}

bool IsBoundedBy(const Compact& face, const Compact& edge)
{
    unsigned count = 0;
    QRTViz3DEdge** edges = nullptr;
    // isFace must be tested first, as the cast holds for faces only. If the call fails, edges is
    // not read.
    return face.isFace && SUCCEEDED(static_cast<QRTViz3DFace*>(face.primitive)->GetBorderEdges(count, edges)) &&
           std::find(edges, edges + count, edge.primitive) != edges + count;
}

/// One of the two is an edge of the other, in the same rep.
bool AreConnected(const QRTPickPath& a, const QRTPickPath& b)
{
    QRTRep* const leaf = a[a.Size() - 1];
    // With the same reps, the element numbers of both paths count within this one leaf. Otherwise
    // equal numbers could mean different things.
    if (!leaf || !HaveSameReps(a, b))
        return false;
    QRTGraphicPrimitive* const first = leaf->GetGeomElement(a.GetCurrentSubElement());
    QRTGraphicPrimitive* const second = leaf->GetGeomElement(b.GetCurrentSubElement());
    if (first && second)
        return IsBoundedBy(second, first) || IsBoundedBy(first, second);
    if (!leaf->IsAKindOf(QRTVizVertexBufferRep::MetaObject()))
        return false;
    const auto& rep = static_cast<const QRTVizVertexBufferRep&>(*leaf);
    const Compact firstOfBuffer = FindCompact(rep, a.GetCurrentSubElement());
    const Compact secondOfBuffer = FindCompact(rep, b.GetCurrentSubElement());
    return firstOfBuffer.primitive && secondOfBuffer.primitive &&
           (IsBoundedBy(firstOfBuffer, secondOfBuffer) || IsBoundedBy(secondOfBuffer, firstOfBuffer));
}

} // namespace

std::vector<QRTPickPath*> QRTInternal::KeepConnectedFaces(const std::vector<QRTPickPath*>& paths)
{
    std::vector<QRTPickPath*> connected, faces;
    for (QRTPickPath* path : paths)
        if (const Kind kind = path ? GetKind(*path) : Other; kind != Other)
            (kind == Edge ? connected : faces).push_back(path);
    if (connected.empty() || faces.empty())
        return paths;

    // An index is used because the insertion may move the vector's contents. Faces that touch the
    // current path go to the back of `faces` and from there to `connected`, so those left at the
    // end are the ones to drop.
    for (std::size_t i = 0; i < connected.size(); ++i) {
        const auto reached =
            std::stable_partition(faces.begin(), faces.end(), [path = connected[i]](const QRTPickPath* face) {
                return !AreConnected(*path, *face);
            });
        connected.insert(connected.end(), reached, faces.end());
        faces.erase(reached, faces.end());
    }
    std::vector<QRTPickPath*> kept;
    // Copying from the paths given, not from the sorted lists, keeps their order.
    std::ranges::copy_if(paths, std::back_inserter(kept),
                         [&](QRTPickPath* path) { return !std::ranges::count(faces, path); });
    return kept;
}
