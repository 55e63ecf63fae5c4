#pragma once

#include "looks/QRTGraphicMaterial.h"
#include "reps3d/QRT3DRep.h"

namespace QRTInternal {

/// The part's own material shows one on its faces, as that of a label does.
inline bool HasPicture(const QRT3DRep& rep)
{
    const QRTGraphicMaterial* const material = rep.GetGraphicMaterial();
    return material && material->GetTextureImage();
}

/// It has one, and closes no body: it may lie a little above a part.
bool IsLabel(const QRTRep& rep);

/// A label with clear pixels, such as a scale: one sees what is printed, and not where the face ends. Perforated sheets are none.
bool IsPrint(const QRTRep& rep);

} // namespace QRTInternal
