#pragma once

#include "foundation/QRTLeafContent.h"
#include "looks/QRTDisplayListEntry.h"

#include <optional>
#include <span>

namespace QRTInternal {

/// The faces of a solid. Where it is cut one face closes it, in the colour that most of its surface has, whatever order they
/// have.
struct SolidWalls
{
    std::span<const QRTLeafPiece> pieces;  ///< walls, and perhaps others between them
    const QRTLeafPiece* largest = nullptr; ///< of those in that colour; null: there are no walls
    bool haveColours = false;              ///< several
    bool areApart = false; ///< one sees through some of them: they go into different streams, but close it together
    std::optional<bool> havePicture = {}; ///< as HasPictureOnMost tells
};

/// The pieces know their streams, and stay where they are.
SolidWalls FindWalls(std::span<const QRTLeafPiece> pieces);

/// Whether most of what has the colour of the cut has texture coordinates, too. None: all faces are alike in that.
std::optional<bool> HasPictureOnMost(const SolidWalls& walls);

/// The first of its edges, or outlines: others look alike. Null: there are none.
inline const QRTLeafPiece* FindEdge(std::span<const QRTLeafPiece> pieces)
{
    for (const QRTLeafPiece& piece : pieces)
        if (piece.isEdge || piece.opcode == QRTDrawEdge3D || piece.isOutline)
            return &piece;
    return nullptr;
}

/// Of the finest level. Skins may lie beside the body.
inline bool IsWall(const QRTLeafPiece& piece)
{
    return piece.opcode == QRTDrawFace3D && piece.IsAt(0) &&
           piece.look.GetType() != QRTGraphicAttributeSet::SurfaceType;
}

} // namespace QRTInternal
