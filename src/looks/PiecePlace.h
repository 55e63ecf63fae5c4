#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <cstdint>

class QRTGraphicMaterial;

namespace QRTInternal {

/// What a view, and the reps above, make of the pieces that a part is drawn with.
struct PieceView
{
    enum Opacity : std::uint8_t { AsItIs, SeeThrough, Opaque }; ///< that a rep above forces on surfaces
    enum Lit : std::uint8_t {
        NotLit,
        LitLines, ///< highlighted by a path: surfaces as a grid
        LitFaces, ///< … which fills them
        LitAsItIs, ///< over the place that it has in the scene, but for what one sees through and what stands before all else
    };

    Opacity opacity = AsItIs;
    Lit lit = NotLit;
    bool showsMaterials = false;
    bool showsEdgesAlone = false;  ///< surfaces become wires
    bool showsGlassOpaque = false; //
    bool areAllInDepth = false;    ///< nothing stands before all else
    bool isFurtive = false;        ///< it comes and goes over a finished picture

    bool operator==(const PieceView&) const = default;
};

/// What the place of a surface depends on.
enum class MaterialKind : std::uint8_t { None, Glass, Opaque, WithPicture };
MaterialKind GetKind(const QRTGraphicMaterial* material);

struct PiecePlace
{
    std::uint8_t stream; ///< of the display list
    bool isWire = false; ///< of a surface only the sides of its triangles are drawn

    bool operator==(const PiecePlace&) const = default;
};

/// Where a piece with this look is drawn: the one answer for parts that are visited, packed or highlighted.
PiecePlace PlacePiece(const QRTGraphicAttributeSet& look, MaterialKind material, const PieceView& view);

/// The stream of a piece that is a surface whatever its look says, and isn't highlighted.
std::uint8_t PlaceSurface(const QRTGraphicAttributeSet& look, MaterialKind material, const PieceView& view);

/// The look of a line that the view shows although something covers it: thin and dashed.
QRTGraphicAttributeSet GetLookWhereHidden(QRTGraphicAttributeSet look);

} // namespace QRTInternal
