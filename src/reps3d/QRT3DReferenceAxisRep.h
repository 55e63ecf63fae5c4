#pragma once

#include "reps3d/QRT3DAxisRep.h"

/// The axes in the corner of a viewer, which are seen in every view mode.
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
