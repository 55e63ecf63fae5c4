#include "primitives3d/QRT3DInternalSmoothEdgeGP.h"

#include "foundation/QRTRender.h"
#include "streams/QRTStreamer.h"

void QRT3DInternalSmoothEdgeGP::Draw(QRTRender& render)
{
    if (render.HighlightInheritance() || render.GetFurtive() || render.IsAKindOf("QRTHardHLRCullingRender"))
        QRT3DLineGP::Draw(render);
}

void QRT3DInternalSmoothEdgeGP::Stream(QRTStreamer& streamer, int withTag)
{
    constexpr unsigned char Tag = 134;
    if (withTag)
        streamer.WriteUChar(Tag);
    QRT3DLineGP::Stream(streamer, 0);
}
