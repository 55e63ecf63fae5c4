/*
 * Picks, among the walls of a solid, a face in the colour that covers most of its surface, and
 * tells whether most of that colour has texture coordinates. FindWalls adds up areas by colour,
 * but measures nothing where all walls share one. HasPictureOnMost takes its result and compares
 * areas within the chosen colour. Areas are kept with the compact faces, so asking again is cheap
 * until the change count of the vertex buffer differs.
 */
#include "primitives3d/SolidWalls.h"

#include "basics/GroupsByKey.h"
#include "looks/TakeColor.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>
#include <ranges>

namespace QRTInternal {

namespace {

float MeasureArea(QRTViz3DFace& face, const QRTVizVertexBuffer& buffer)
{
    const float* const vertices = buffer.GetVertices();
    const unsigned end = vertices ? FloatsOfVertex * buffer.GetNumberOfVertices() : 0;
    double area = 0;
    ForEachTriangle(face, [&](unsigned i, unsigned j, unsigned k, int) {
        // Indices are offsets into the floats, not numbers of vertices, so they are compared with
        // the end as they are. Without vertices the end is 0, and no triangle is read.
        if (std::max({i, j, k}) >= end)
            return false;
        const QRTMathVectorf a(vertices + i), b(vertices + j), c(vertices + k);
        area += (QRTMathVector(b - a) ^ QRTMathVector(c - a)).Length() / 2;
        return false;
    });
    return static_cast<float>(area);
}

/// Measured once, as long as nobody writes into its vertices.
float GetArea(const QRTLeafPiece& piece)
{
    auto& surface = *static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive));
    auto* const face = surface.GetCompactFace();
    const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
    if (!face || !buffer)
        return 0;
    QRTViz3DFace::Area area = face->GetArea();
    // A size below 0 also has it measured, whatever the change count.
    if (area.size < 0 || area.changeCount != buffer->GetChangeCount()) {
        area = {MeasureArea(*face, *buffer), buffer->GetChangeCount()};
        face->SetArea(area);
    }
    return area.size;
}

bool HasCoordinates(const QRTLeafPiece& piece)
{
    const QRTVizVertexBuffer* const buffer = static_cast<const QRT3DFaceGP*>(piece.primitive)->GetVertexBuffer();
    return buffer && buffer->HasTextures();
}

constexpr float Same = 0.999f; // sums of areas depend a little on their order

struct Colour
{
    std::uint64_t key;
    const QRTLeafPiece* largest;
    float ofLargest = 0, area = 0;

    static std::uint64_t GetKey(const QRTGraphicAttributeSet& look)
    {
        // Bit 32 keeps a wall that one sees through apart from an opaque one of the same colour.
        return GetColorKey(look) | std::uint64_t{look.IsTransparent() != 0} << 32;
    }
};

} // namespace

SolidWalls FindWalls(std::span<const QRTLeafPiece> pieces)
{
    const auto first = std::ranges::find_if(pieces, IsWall);
    if (first == pieces.end())
        return {};
    SolidWalls walls{pieces, &*first};
    walls.haveColours = std::ranges::any_of(pieces, [&](const QRTLeafPiece& piece) {
        return IsWall(piece) && Colour::GetKey(piece.look) != Colour::GetKey(first->look);
    });
    if (!walls.haveColours)
        return walls;
    GroupsByKey<Colour> colours;
    for (const QRTLeafPiece& piece : pieces) {
        if (!IsWall(piece))
            continue;
        Colour& colour = colours.Get(Colour::GetKey(piece.look), &piece);
        const float area = GetArea(piece);
        colour.area += area;
        // Only a larger area replaces the face, so the earlier of two equal ones stays.
        if (area > colour.ofLargest) {
            colour.ofLargest = area;
            colour.largest = &piece;
        }
        walls.areApart |= piece.stream != first->stream;
    }
    const float most = std::ranges::max(colours.GetAll(), {}, &Colour::area).area;
    // Sums within a thousandth of the largest count as equal, and the lowest key decides between
    // them: with 1000 and 999.5 both pass, as the limit is 999. The negation lets a sum pass that
    // is no number, so the filter is never empty.
    const auto hasMost = [=](const Colour& colour) { return !(colour.area < Same * most); };
    walls.largest = std::ranges::min(colours.GetAll() | std::views::filter(hasMost), {}, &Colour::key).largest;
    return walls;
}

std::optional<bool> HasPictureOnMost(const SolidWalls& walls)
{
    const auto isWallWith = [](bool coordinates) {
        return [=](const QRTLeafPiece& piece) { return IsWall(piece) && HasCoordinates(piece) == coordinates; };
    };
    // A solid without walls ends here too, before its null largest is read.
    if (std::ranges::none_of(walls.pieces, isWallWith(true)) || std::ranges::none_of(walls.pieces, isWallWith(false)))
        return {};
    const std::uint64_t key = Colour::GetKey(walls.largest->look);
    float covered = 0, bare = 0;
    for (const QRTLeafPiece& piece : walls.pieces)
        if (IsWall(piece) && Colour::GetKey(piece.look) == key)
            (HasCoordinates(piece) ? covered : bare) += GetArea(piece);
    // A near tie counts as covered: 999.5 against 1000 gives true.
    return covered >= Same * bare;
}

} // namespace QRTInternal
