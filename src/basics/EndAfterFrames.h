#pragma once

class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTVizPrimitive;
class QRTVizPrimitiveSet;
class QRTVizVertexBuffer;
class l_QRTVisFilter;

namespace QRTInternal {

// Who gives up something that a frame may still read hands it over here, from any thread. True: it ends after the frame.
// False: nobody reads it, and the caller ends it at once. The work is done in the room of frames.
bool EndAfterFrames(QRTGraphicPrimitive* primitive);
bool EndAfterFrames(QRTGraphicMaterial* material);
bool EndAfterFrames(QRTVizPrimitive* primitive);
bool EndAfterFrames(QRTVizPrimitiveSet* set);
bool EndAfterFrames(QRTVizVertexBuffer* buffer);
bool EndAfterFrames(l_QRTVisFilter* filter);
bool FreeAfterFrames(float* values); ///< of malloc

} // namespace QRTInternal
