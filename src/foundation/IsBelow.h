#pragma once

class QRTRep;

namespace QRTInternal {

/// Whether the rep hangs somewhere below the other one. Both may stand in scenes of any size: the search runs from both at
/// a time, and the end that has less to search decides.
bool IsBelow(const QRTRep& rep, const QRTRep& above);

} // namespace QRTInternal
