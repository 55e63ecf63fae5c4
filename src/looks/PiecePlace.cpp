/*
 * Finds the display list stream for a piece and whether a surface is reduced to wires. GetKind
 * first boils a material down to the few cases that matter; PlacePiece combines that with the look
 * and the view, and leaves surfaces that stay filled to PlaceSurface. Nothing is remembered
 * between calls, so equal input gives an equal place.
 */
#include "looks/PiecePlace.h"

#include "looks/QRTDisplayListEntry.h"
#include "looks/QRTGraphicMaterial.h"

namespace QRTInternal {

using enum QRTGraphicAttributeSet::Type;

MaterialKind GetKind(const QRTGraphicMaterial* material)
{
    if (!material)
        return MaterialKind::None;
    // Comes before the transparency test: a see-through material with a texture counts as
    // WithPicture, and so lies with the opaque surfaces where materials show.
    if (material->HasTextureOrEffect())
        return MaterialKind::WithPicture;
    const int activation = material->GetMaterialPropertiesActivation();
    if (!activation)
        return MaterialKind::None;
    return activation == 1 && material->GetCoefficient(QRTTransparency) > 0 ? MaterialKind::Glass
                                                                            : MaterialKind::Opaque;
}

/// Where materials show, theirs counts in place of the look. Where lines alone do, glass is what hides none of them.
std::uint8_t PlaceSurface(const QRTGraphicAttributeSet& look, MaterialKind material, const PieceView& view)
{
    const std::uint8_t opaque = look.GetType() == SolidType ? QRTSolids : QRTSurfaces;
    const bool isGlass = material == MaterialKind::Glass;
    if (view.showsMaterials && material != MaterialKind::None)
        return isGlass ? std::uint8_t{QRTTransparent} : opaque;
    // A forced Opaque overrules a see-through look but not glass, which stays transparent here
    // unless the view shows glass opaque.
    const bool isForced = (view.opacity == PieceView::SeeThrough || isGlass) && !view.showsGlassOpaque,
               isSeenThrough = look.IsTransparent() && view.opacity != PieceView::Opaque &&
                               (view.showsMaterials || !view.showsGlassOpaque);
    return isForced || isSeenThrough ? std::uint8_t{QRTTransparent} : opaque;
}

PiecePlace PlacePiece(const QRTGraphicAttributeSet& look, MaterialKind material, const PieceView& view)
{
    const unsigned type = look.GetType();
    if (type >= SurfaceType) {
        // LitFaces and LitAsItIs get past this even in a view of edges alone, and are placed as
        // filled surfaces.
        if (view.lit == PieceView::LitLines || (view.showsEdgesAlone && !view.lit))
            return {QRTInDepth, true};
        const std::uint8_t stream = PlaceSurface(look, material, view);
        // Lit surfaces that are see-through stay among the transparent ones.
        return {view.lit && stream != QRTTransparent ? std::uint8_t{QRTHighlightedInDepth} : stream};
    }
    if (type == LineType || view.areAllInDepth)
        return {view.isFurtive         ? std::uint8_t{QRTFurtiveInDepth}
                : view.lit             ? std::uint8_t{QRTHighlightedInDepth}
                : look.IsTransparent() ? std::uint8_t{QRTTransparent}
                                       : std::uint8_t{QRTInDepth}};
    // LitAsItIs is left out, so such a piece stays in QRTDefault.
    const bool isLitByPath = view.lit == PieceView::LitLines || view.lit == PieceView::LitFaces;
    return {view.isFurtive ? std::uint8_t{QRTFurtive}
            : isLitByPath  ? std::uint8_t{QRTHighlighted}
                           : std::uint8_t{QRTDefault}};
}

QRTGraphicAttributeSet GetLookWhereHidden(QRTGraphicAttributeSet look)
{
    constexpr unsigned Thin = 1, Dashed = 2;
    look.SetThickness(Thin);
    look.SetLineType(Dashed);
    return look;
}

} // namespace QRTInternal
