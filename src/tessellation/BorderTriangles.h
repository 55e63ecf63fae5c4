#pragma once

class QRTVizUV3DFace;
class QRTVizVertexBuffer;

namespace QRTInternal {

/// A round border reaches beyond its chords. It crosses sides of triangles that leave it too flatly, and the refined face would
/// be folded there: such triangles take their other diagonal where they are flat, which keeps their shape.
void KeepSidesOffBorder(QRTVizUV3DFace& face, QRTVizVertexBuffer& buffer);

} // namespace QRTInternal
