#pragma once

class QRTRep;
class QRTSurfacicRep;

namespace QRTInternal {

/// What a 3D rep of any kind draws, as the faces, lines and points of a body. The caller's; null: nothing.
QRTSurfacicRep* MakeBodyOf(QRTRep& rep);

} // namespace QRTInternal
