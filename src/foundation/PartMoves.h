#pragma once

#include <atomic>

class QRTRep;

namespace QRTInternal {

/// Hears of each part that leaves a bag, or comes to hang elsewhere too. Null: nobody wants to know.
inline std::atomic<void (*)(const QRTRep& bag, const QRTRep& part)> partMoves = nullptr;

inline void TellOfMove(const QRTRep& bag, const QRTRep& part)
{
    if (const auto tell = partMoves.load())
        tell(bag, part);
}

} // namespace QRTInternal
