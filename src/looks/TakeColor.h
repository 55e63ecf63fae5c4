#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <cstdint>

namespace QRTInternal {

inline void TakeColor(QRTGraphicAttributeSet& look, const QRTGraphicAttributeSet& from)
{
    look.SetColor(from.GetColor());
    look.SetColorRGBA(from.GetColorWord());
}

/// The same for looks of the same colour. It leaves the lowest bit of the upper half free.
inline std::uint64_t GetColorKey(const QRTGraphicAttributeSet& look)
{
    return std::uint64_t{look.GetColor()} << 33 | (look.HasDirectColor() ? look.GetColorWord() : 0);
}

} // namespace QRTInternal
