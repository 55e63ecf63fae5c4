/*
 * Draws a smooth edge only while the render highlights, is furtive or is a
 * QRTHardHLRCullingRender, and otherwise leaves it out.
 */
#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"
#include "streams/RecordTags.h"

void QRT3DInternalSmoothEdgeGP::Draw(QRTRender& render)
{
    if (render.HighlightInheritance() || render.GetFurtive() || render.IsAKindOf("QRTHardHLRCullingRender"))
        QRT3DLineGP::Draw(render);
}

void QRT3DInternalSmoothEdgeGP::Stream(QRTStreamer& streamer, int withTag)
{
    // This tag stands in for that of the plain line, so the base is told to write none.
    if (withTag)
        streamer.WriteUChar(QRTRecordTag::SmoothEdge3D);
    QRT3DLineGP::Stream(streamer, 0);
}
