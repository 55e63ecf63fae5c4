#pragma once

#include "looks/QRTGraphicAttributeSet.h"

namespace QRTInternal {

inline void TakeColor(QRTGraphicAttributeSet& look, const QRTGraphicAttributeSet& from)
{
    look.SetColor(from.GetColor());
    look.SetColorRGBA(from.GetColorWord());
}

} // namespace QRTInternal
