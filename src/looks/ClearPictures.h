#pragma once

#include "mathematics/QRTMathTypes.h"

#include <span>

class QRTGraphicMaterial;
class QRTRep;

namespace QRTInternal {

/// One sees through some pixels of its picture.
bool HasClearPixels(const QRTGraphicMaterial& material);

/// The material that shows on the last of these reps, each of which hangs below the one before, if one sees through some
/// pixels of its picture. Null: it is of another kind, or a reflection.
const QRTGraphicMaterial* FindClearPicture(std::span<const QRTRep* const> way);

/// The mean round a place on such a picture, in a rectangle of that size: all of it is 1 by 1. 0: it is clear there; 1: opaque.
float GetOpacity(const QRTGraphicMaterial& material, const QRTMathPoint2Df& place, const QRTMathVector2Df& size);

/// Where lines are all that shows nobody sees pictures. Faces of glass, and those whose picture is clear for the most part, hide no
/// line behind them there; others hide all of them.
bool HidesNoLines(const QRTGraphicMaterial& material);

} // namespace QRTInternal
