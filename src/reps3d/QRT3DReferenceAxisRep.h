#pragma once

#include "reps3d/QRT3DAxisRep.h"

/// The axis in the corner of a viewer: it is seen in every view mode.
class QRT3DReferenceAxisRep : public QRT3DAxisRep
{
    friend class QRTDmuAccess;

public:
    using QRT3DAxisRep::QRT3DAxisRep;

    void DrawShading(QRTRender& render, int) override
    {
        if (IsDrawableNow(render))
            DrawArrows(render);
    }
};
