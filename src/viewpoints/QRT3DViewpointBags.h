#pragma once

#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/ViewedBag.h"

/// What a camera shows, by how it is drawn: the scene, dialogs, what comes in front, and highlighted parts.
struct QRT3DViewpoint::Bags
{
    Bags() { highlight.SetScene(main); }

    QRTInternal::ViewedBag<QRT3DBagRep> main, dialog, furtive;
    QRTSorted3DBagRep highlight;
};
