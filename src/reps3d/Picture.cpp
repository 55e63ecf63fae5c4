/*
 * Decides whether a rep is a label, an open surface with a picture, and whether that label is a
 * print. IsPrint builds on IsLabel and then rules out pictures that repeat over the face, which
 * HasPattern finds from the material's mapping and the texture coordinates.
 */
#include "reps3d/Picture.h"

#include "looks/ClearPictures.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/SolidTurn.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "primitives3d/compact/TextureTriples.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

bool IsLabel(const QRTRep& rep)
{
    // The order matters: the cast to QRT3DRep holds only once IsA3DRep has answered yes.
    if (!rep.IsA3DRep() || rep.GetChildren() || !HasPicture(static_cast<const QRT3DRep&>(rep)))
        return false;
    QRTLeafContent content;
    if (!rep.GetLeafContent(content))
        GetHeldFaces(rep, content);
    // With a wall among the pieces the rep as a whole is measured, otherwise the pieces gathered
    // here.
    if (std::ranges::any_of(content.pieces, IsWall))
        return GetSolidTurn(rep).isOpen;
    for (QRTLeafPiece& piece : content.pieces) // who measures bodies leaves out skins
        if (piece.look.GetType() == QRTGraphicAttributeSet::SurfaceType)
            piece.look.SetType(QRTGraphicAttributeSet::SolidType);
    return GetSolidTurn(content.pieces).isOpen;
}

/// One after the other on the face, as the holes of a perforated floor.
static bool HasSeveralPictures(const QRTVizVertexBuffer& buffer, const QRTGraphicMaterial& material)
{
    constexpr float Once = 1.5f; // that of a label may go on a little beyond its ends
    const float* const places = buffer.GetTextures();
    // Without coordinates the dimension is 0, so both components are skipped and the answer is
    // false.
    const unsigned dimension = places ? buffer.GetNumberOfTextureCoordinates() : 0;
    for (const QRTComposanteName component : {QRTComponentS, QRTComponentT}) {
        if (static_cast<unsigned>(component) >= dimension || material.GetTextureWrapping(component) != QRTTextureRepeat)
            continue;
        float low = HUGE_VALF, high = -HUGE_VALF;
        // The component is the offset and the dimension the stride: 1 and 2 read places 1, 3, 5.
        // Values from FarthestCoordinate on, and NaN, fail the test and don't widen the range.
        for (std::size_t i = component; i < std::size_t{dimension} * buffer.GetNumberOfTextures(); i += dimension)
            if (std::abs(places[i]) < FarthestCoordinate) {
                low = std::min(low, places[i]);
                high = std::max(high, places[i]);
            }
        // Coordinates from 0 to 1.2 count as one picture, from 0 to 4 as several. If no value was
        // usable, the difference is minus infinity and the test fails.
        if (high - low > Once)
            return true;
    }
    return false;
}

/// It ends where its faces do, though these have clear pixels.
static bool HasPattern(const QRTRep& rep, const QRTGraphicMaterial& material)
{
    // With any other mapping the coordinates of the faces aren't consulted, and the wrapping in S
    // alone decides.
    if (material.GetMappingFunction() != QRTMappingOfPrimitive)
        return material.GetTextureWrapping(QRTComponentS) == QRTTextureRepeat;
    QRTLeafContent content;
    GetHeldFaces(rep, content);
    return std::ranges::any_of(content.pieces, [&](const QRTLeafPiece& piece) {
        const QRTVizVertexBuffer* const buffer = static_cast<const QRT3DFaceGP*>(piece.primitive)->GetVertexBuffer();
        return buffer && HasSeveralPictures(*buffer, material);
    });
}

bool IsPrint(const QRTRep& rep)
{
    const QRTGraphicMaterial* const material = rep.GetGraphicMaterial();
    return material && HasClearPixels(*material) && IsLabel(rep) && !HasPattern(rep, *material);
}

} // namespace QRTInternal
