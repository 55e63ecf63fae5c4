#pragma once

class QRTRep;
class QRTSurfacicRep;

namespace QRTInternal {

/// What a 3D rep of any kind draws, as the faces, lines and points of a body. The caller's; null: nothing. It isn't whole
/// where there are texts and images, or what keeps its size on the screen.
QRTSurfacicRep* MakeBodyOf(QRTRep& rep, bool& isWhole);

} // namespace QRTInternal
