/*
 * Finds what lies under a window position or along a line in space and hands it back as a list of
 * paths. Both Pick methods wrap the window's own pick in a lambda that leaves the size and the
 * list open, so that PickAccurately can run it a second time with another size. That helper tries
 * a small window first and, for faces in wireframe, checks the result against the usual one.
 * IncrementPick works on request: DoPickNextTime raises a flag in the shared state, and the next
 * IncrementPick uses it up.
 */
#include "command/QRTRecord.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "settings/QRTVisualizationSettings.h"
#include "viewers/QRTViz3DViewer.h"
#include "viewers/ViewerState.h"

#include <algorithm>

namespace {

/// In wireframe faces may be picked between their edges.
bool PicksFacesThroughEdges(const QRTGraphicWindow& window)
{
    return !window.ViewMode(QRTInternal::Shading) && window.ViewMode(QRTInternal::Edges) &&
           QRTGetNewFacesSelectionForWireframeMode() == QRTFacesThroughEdges;
}

bool IsFace(const QRTPickPath* hit)
{
    // A hit of dimension 2 whose depth is zero doesn't count.
    return hit->GetZBuffer() && hit->GetDimension() == 2;
}

bool AreAllFaces(QRTPickPathList& hits)
{
    const ::list<QRTPickPath>& paths = *hits.GetPickPathList();
    // True for an empty list too, so a standard pick that meets nothing leaves the accurate one as
    // it is.
    return std::all_of(paths.begin(), paths.end(), IsFace);
}

/// The longer path begins like the shorter one and both mean the same piece.
bool Confirms(const QRTPickPath& longer, const QRTPickPath& path)
{
    // The size test also keeps longer[i] within its path below. A hit A/B is confirmed by A/B/C
    // with the same sub-element, but A/B/C isn't by A/B.
    if (longer.Size() < path.Size() || longer.GetCurrentSubElement() != path.GetCurrentSubElement())
        return false;
    for (int i = 0; i < path.Size(); ++i)
        if (longer[i] != path[i])
            return false;
    return true;
}

/// Where the larger window meets edges too, only those faces stay that it meets as well; without any it decides alone.
void ModifyAccuratePickingWithStandardPicking(QRTPickPathList& accurate, QRTPickPathList& standard)
{
    if (AreAllFaces(standard))
        return;
    QRTPickPathList confirmed;
    for (QRTPickPath* const hit : *accurate.GetPickPathList()) {
        const ::list<QRTPickPath>& others = *standard.GetPickPathList();
        if (std::none_of(others.begin(), others.end(),
                         [&](const QRTPickPath* other) { return Confirms(*other, *hit); }))
            continue;
        // The hit stays in the accurate list as well, so the second list gets a reference of its
        // own.
        hit->AddRef();
        confirmed += *hit;
    }
    // Accurate faces F and G against F and an edge E leave F; against H and E neither is
    // confirmed, and the list becomes H and E.
    accurate = confirmed.GetPathCount() > 0 ? confirmed : standard;
}

/// With a small window first, and the usual one where that meets nothing.
template <class Pick>
void PickAccurately(const QRTGraphicWindow& window, QRTPickPathList& hits, float halfWidth, float halfHeight, Pick pick)
{
    const float size = float(QRTGetAccuratePickingWindowSize());
    pick(size, size, hits);
    if (hits.GetPathCount() == 0) {
        pick(halfWidth, halfHeight, hits);
        return;
    }
    if (!PicksFacesThroughEdges(window) || !AreAllFaces(hits))
        return;
    QRTPickPathList standard;
    pick(halfWidth, halfHeight, standard);
    ModifyAccuratePickingWithStandardPicking(hits, standard);
}

} // namespace

void QRTVizViewer::Pick(QRTPickingStyle style, float x, float y, float halfWidth, float halfHeight,
                        QRTPickPathList& hits, QRTRepPath* path, const float* polygon, int count, int viewMode)
{
    hits.Reset();
    const bool isSimple = style == QRTPickSimple || style == QRTPickWithoutBackground;
    // A path without a viewpoint gets the main one written into it, and the caller's object keeps
    // it.
    if (path && !path->GetViewpoint()) {
        const bool is3D = IsAKindOf(QRTViz3DViewer::MetaObject());
        path->SetViewpoint(is3D ? static_cast<QRTViewpoint*>(GetMain3DViewpoint()) : GetMain2DViewpoint());
    }
    if (const QRTRef<QRTGraphicWindow>& window = _state->window) {
        const auto pick = [&](float width, float height, QRTPickPathList& into) {
            window->Pick(isSimple ? QRTPickSimple : style, x, y, width, height, into, path, polygon, count, viewMode);
        };
        if (isSimple && QRTGetAccuratePickingMode() && (!QRTRecord::IsRecorded() || PicksFacesThroughEdges(*window)))
            PickAccurately(*window, hits, halfWidth, halfHeight, pick);
        else
            pick(halfWidth, halfHeight, hits);
    }
    // Added after the picking, as PickAccurately takes an empty list for a miss. With a limit of
    // 3, two hits leave room for the background and three don't.
    if (style != QRTPickWithoutBackground && hits.GetPathCount() < hits.GetMaxPickLimit())
        hits += *new QRTPickPath; // the background
}

void QRTVizViewer::Pick(QRTPickingStyle style, const QRTMathPointf& origin, const QRTMathDirectionf& direction,
                        float nearDistance, float farDistance, float halfWidth, float halfHeight, QRTPickPathList& hits,
                        QRTRepPath* path, int viewMode)
{
    const QRTRef<QRTGraphicWindow>& window = _state->window;
    if (!window)
        return;
    hits.Reset();
    if (style == QRTPickWithoutBackground)
        style = QRTPickSimple; // along a line nothing tells the background
    const auto pick = [&](float width, float height, QRTPickPathList& into) {
        window->Pick(*GetMain3DViewpoint(), style, origin, direction, nearDistance, farDistance, width, height, into,
                     path, viewMode);
    };
    // A recorded pick takes one pass with the usual size, wireframe or not.
    if (style == QRTPickSimple && QRTGetAccuratePickingMode() && !QRTRecord::IsRecorded())
        PickAccurately(*window, hits, halfWidth, halfHeight, pick);
    else
        pick(halfWidth, halfHeight, hits);
}

void QRTVizViewer::IncrementPick(float x, float y, QRTPickPathList& hits, int)
{
    // Read and cleared in one go: several requests before this call give one pick, and without a
    // request hits stays untouched.
    if (!std::exchange(_state->interaction.picksNextTime, false))
        return;
    const float size = float(GetPickWindowSize());
    Pick(QRTPickSimple, x, y, size, size, hits);
}

void QRTVizViewer::DoPickNextTime()
{
    _state->interaction.picksNextTime = true;
}

void QRTVizViewer::DontPickNextTime()
{
    _state->interaction.picksNextTime = false;
}

int QRTVizViewer::IsThereAPickingNextTime() const
{
    return _state->interaction.picksNextTime;
}

int QRTVizViewer::GetPickWindowSize() const
{
    return _state->window ? _state->window->GetPickWindowSize() : 0;
}

void QRTVizViewer::SetPickWindowSize(int) {}

void QRTVizViewer::SetPickEditor()
{
    _state->interaction.hasPickEditor = true;
}

int QRTVizViewer::GetPickEditor() const
{
    return _state->interaction.hasPickEditor;
}
