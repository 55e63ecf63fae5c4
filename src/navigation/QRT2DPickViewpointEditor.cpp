/*
 * Centres the view on the cursor only if a pick around it hits something in this editor's own
 * viewpoint; otherwise the view stays.
 */
#include "navigation/QRT2DPickViewpointEditor.h"

#include "picking/QRTPickPathList.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"

#include <algorithm>

void QRT2DPickViewpointEditor::Center(QRTMouseEvent& event)
{
    if (!_vizViewer)
        return;
    const float half = _vizViewer->GetPickWindowSize() / 2.0f;
    QRTPickPathList hits;
    _vizViewer->Pick(QRTPickSimple, event.position.x, event.position.y, half, half, hits);
    // Hits in other viewpoints and empty paths don't count; the first that does ends the search.
    for (const QRTPickPath* hit : *hits.GetPickPathList()) {
        if (hit && hit->GetViewpoint() == _viewpoint2D && hit->Size() > 0)
            return QRT2DViewpointEditor::Center(event);
    }
}
