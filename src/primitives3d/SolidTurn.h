#pragma once

#include <span>

class QRTRep;
struct QRTLeafContent;
struct QRTLeafPiece;

namespace QRTInternal {

/// Where the outside of a solid lies, and how thick it is. Who closes it at a cut has to know: files of simple formats may
/// have all triangles inside out, and others call solid what has no inside.
struct SolidTurn
{
    bool isKnown : 1 = false; ///< else its normals point outwards, as they should
    bool isOpen : 1 = false;
    bool isInwards : 1 = false;
    bool ignoresNormals : 1 = false; ///< they contradict each other; how the triangles turn doesn't
    bool turnsAlong : 1 = false;     ///< all triangles turn as their normals say, so that either tells the outside
    bool turnsAgainst : 1 = false;   ///< … or all turn the other way
    unsigned changeCount : 24 = 0;   ///< how often the vertices had changed then, where somebody may write into them
    float girth = 0;                 ///< see SolidGirth
};

/// Tells it by the normals of the faces, or else by the way in which their triangles turn. It is measured once, and kept with the
/// last face. Where nobody knows the triangles the girth is that of the box round them.
SolidTurn GetSolidTurn(std::span<const QRTLeafPiece> pieces);
SolidTurn GetSolidTurn(const QRTRep& rep);

/// True: the solid is inside out. For most solids one corner tells that, so this may be asked of all that is seen.
bool IsSolidInwards(std::span<const QRTLeafPiece> pieces);

/// Gives the faces of a body that somebody edits, or that is refined: only a visit would tell what it draws. False: it holds more
/// than these and their edges, or draws finer ones.
bool GetHeldFaces(const QRTRep& body, QRTLeafContent& content);

} // namespace QRTInternal
