#pragma once

#include "reps3d/QRTVizVertexBufferRep.h"

/// The light form of a tessellated body: its packed primitives alone. The scene file that it came from has the rest.
class QRTVizSurfacicRepProxy : public QRTVizVertexBufferRep
{
    QRTDeclareClass(QRTVizSurfacicRepProxy, QRTVizVertexBufferRep)
    friend class QRTDmuAccess;

public:
    QRTRep* SwitchToFull(); ///< the body that takes its place; null: no scene file above has one
};
