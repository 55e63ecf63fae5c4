#pragma once

class QRTRep;

namespace QRTInternal {

/// For files and others that know no curves: a rep with the same elements, in the same order, as one that can be refined.
/// They are cut until no chord is farther from its curve than the session's accuracy lets it be. Those of light bodies are
/// finer still, and look round when one fills the view. The caller's; null: the rep itself is as good.
QRTRep* MakeOrdinaryCopy(QRTRep& rep);

} // namespace QRTInternal
