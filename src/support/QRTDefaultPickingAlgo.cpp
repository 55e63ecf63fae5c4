/*
 * Picks by drawing with a picking render: below a given path when it has a viewpoint, otherwise,
 * without a path, through the window with the viewpoints handed in.
 */
#include "support/QRTDefaultPickingAlgo.h"

#include "foundation/QRTRepPath.h"
#include "picking/QRTPickingRender.h"
#include "support/QRTGraphicWindow.h"

void QRTDefaultPickingAlgo::MapPoint(float x, float y, float* mappedX, float* mappedY)
{
    *mappedX = x;
    *mappedY = y;
}

void QRTDefaultPickingAlgo::Run(float, float, QRTPickingRender* render, QRTRepPath* path,
                                list<QRTViewpoint>* viewpoints)
{
    if (!render)
        return;
    if (path && path->GetViewpoint()) {
        // A copy takes the in-scene mark, so the caller's path stays as it was.
        QRTRepPath visited(*path);
        visited.SetAsInScene(!path->HasSubElement()); // highlights show less of a part than can be clicked
        render->DrawPath(visited, *path->GetViewpoint(), 0);
    } else if (!path && viewpoints) {
        _window.DrawWithRender(*render, *viewpoints);
    }
}
