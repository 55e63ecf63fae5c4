#include "reps3d/Picture.h"

#include "looks/ClearPictures.h"
#include "primitives3d/SolidTurn.h"
#include "primitives3d/SolidWalls.h"

#include <algorithm>

namespace QRTInternal {

bool IsLabel(const QRTRep& rep)
{
    if (!rep.IsA3DRep() || rep.GetChildren() || !HasPicture(static_cast<const QRT3DRep&>(rep)))
        return false;
    QRTLeafContent content;
    if (!rep.GetLeafContent(content))
        GetHeldFaces(rep, content);
    if (std::ranges::any_of(content.pieces, IsWall))
        return GetSolidTurn(rep).isOpen;
    for (QRTLeafPiece& piece : content.pieces) // who measures bodies leaves out skins
        if (piece.look.GetType() == QRTGraphicAttributeSet::SurfaceType)
            piece.look.SetType(QRTGraphicAttributeSet::SolidType);
    return GetSolidTurn(content.pieces).isOpen;
}

bool IsPrint(const QRTRep& rep)
{
    const QRTGraphicMaterial* const material = rep.GetGraphicMaterial();
    return material && HasClearPixels(*material) && IsLabel(rep);
}

} // namespace QRTInternal
