#pragma once

#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTSorted3DBagRep.h"
#include "viewpoints/QRT3DViewpoint.h"

/// What a camera shows, by how it is drawn: the scene, dialogs, what comes in front, and highlighted parts.
struct QRT3DViewpoint::Bags
{
    QRT3DBagRep main, dialog, furtive;
    QRTSorted3DBagRep highlight;

    static const QRT3DBoundingSphere& Measure(QRT3DBagRep& bag, int space)
    {
        if (bag.IsInvalid())
            bag.ComputeBoundingElement(space);
        return bag.GetBoundingElement();
    }
};
