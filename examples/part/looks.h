#pragma once

#include "solids.h"

#include <functional>

class QRT3DRep;
class QRTGraphicMaterial;
class QRTPixelImage;
class QRTRep;

// How parts look, in a call each. Take looks.h and looks.cpp along with solids.h and solids.cpp.
//
// Materials and pictures show in views with QRTViewMode::Materials.

/// Gives a part, or all that hangs below a group, this colour. An alpha below 255 lets one see through.
void Paint(QRTRep& part, Color color);

/// Lets one see through all that hangs below a group, and click through it, so that another one stands out. The group keeps its
/// colours; edges, materials and pictures are left out. With 255 it is as before; a group that was glass by itself is then painted again.
void Fade(QRTRep& group, int alpha = 40);

/// A picture on a part: from this corner along both sides, whose lengths are its size. It shows from where `up` leads to the left of
/// `right`, and stands as far above the face as a model of this size needs, since two faces in one place would tear. With a radius it
/// is wound round a cylinder that far below the corner, whose axis runs along `up`. Clear pixels show the part.
QRT3DRep* MakeLabel(const QRTPixelImage& picture, const QRTMathPointf& corner, const QRTMathVectorf& right,
                    const QRTMathVectorf& up, float modelSize, float radius = 0);

/// Shows a value at each point of a body as a colour: 0 is blue, 1 is red.
void PaintValues(QRTSurfacicRep& body, const std::function<float(const QRTMathPointf&)>& getValue);

/// For a rep's SetGraphicMaterial, together with SetMaterialInheritance(1).
QRTGraphicMaterial* MakeChrome();
QRTGraphicMaterial* MakeGlow(Color color); ///< as bright by night as by day
