/*
 * Hands each rep to one of the viewer's viewpoints and keeps nothing itself. The overload decides:
 * 3D reps go to the main 3D viewpoint and 2D reps to the main 2D one, while the overlay calls,
 * which take 2D reps alone, go to the overlay viewpoint. Furtive reps take the same ways through
 * separate calls, so a rep must be removed by the counterpart of the call that added it.
 */
#include "viewers/ViewerState.h"

// Which viewpoint takes the reps that a viewer is given.

void QRTVizViewer::AddRep(QRT3DRep* rep)
{
    _main3DViewpoint->AddRep(rep);
}

void QRTVizViewer::AddRep(QRT2DRep* rep)
{
    _main2DViewpoint->AddRep(rep);
}

void QRTVizViewer::RemoveRep(QRT3DRep* rep)
{
    _main3DViewpoint->RemoveRep(rep);
}

void QRTVizViewer::RemoveRep(QRT2DRep* rep)
{
    _main2DViewpoint->RemoveRep(rep);
}

void QRTVizViewer::RemoveReps(QRT3DRep* rep)
{
    _main3DViewpoint->RemoveReps(rep);
}

void QRTVizViewer::RemoveReps(QRT2DRep* rep)
{
    _main2DViewpoint->RemoveReps(rep);
}

// There is no rep here to choose an overload by, so the 2D viewpoint has a name of its own;
// EndRemoveReps speaks to the 3D one.
void QRTVizViewer::End2DRemoveReps()
{
    _main2DViewpoint->EndRemoveReps();
}

void QRTVizViewer::EndRemoveReps()
{
    _main3DViewpoint->EndRemoveReps();
}

void QRTVizViewer::AddRepFurtive(QRT3DRep* rep)
{
    GetMain3DViewpoint()->AddFurtiveRep(rep);
}

void QRTVizViewer::AddRepFurtive(QRT2DRep* rep)
{
    _main2DViewpoint->AddFurtiveRep(rep);
}

void QRTVizViewer::RemoveRepFurtive(QRT3DRep* rep)
{
    GetMain3DViewpoint()->RemoveFurtiveRep(rep);
}

void QRTVizViewer::RemoveRepFurtive(QRT2DRep* rep)
{
    _main2DViewpoint->RemoveFurtiveRep(rep);
}

void QRTVizViewer::RemoveRepsFurtive(QRT3DRep* rep)
{
    _main3DViewpoint->RemoveFurtiveReps(rep);
}

void QRTVizViewer::RemoveRepsFurtive(QRT2DRep* rep)
{
    _main2DViewpoint->RemoveFurtiveReps(rep);
}

void QRTVizViewer::End2DRemoveRepsFurtive()
{
    _main2DViewpoint->EndRemoveFurtiveReps();
}

void QRTVizViewer::EndRemoveRepsFurtive()
{
    _main3DViewpoint->EndRemoveFurtiveReps();
}

void QRTVizViewer::AddRepOverlay(QRT2DRep* rep)
{
    GetOverlayViewpoint()->AddRep(rep);
}

void QRTVizViewer::RemoveRepOverlay(QRT2DRep* rep)
{
    GetOverlayViewpoint()->RemoveRep(rep);
}

void QRTVizViewer::AddRepFurtiveOverlay(QRT2DRep* rep)
{
    GetOverlayViewpoint()->AddFurtiveRep(rep);
}

void QRTVizViewer::RemoveRepFurtiveOverlay(QRT2DRep* rep)
{
    GetOverlayViewpoint()->RemoveFurtiveRep(rep);
}
