/*
 * Breaks polyhedra into tetrahedra and links those that share a face. GetCells goes down through
 * the subdivisions to cells that have none; Join compares each face of some cells with other cells
 * and makes the two that meet there neighbours. Cells are handed round as plain pointers, and
 * nothing here frees them.
 */
#include "clipping/sections/CellPieces.h"

#include "clipping/sections/QRTVisPentahedron.h"

#include <algorithm>

namespace QRTInternal {

std::vector<QRTVisTetrahedron*> GetCells(QRTVisPolyhedron& whole)
{
    constexpr int OfTetrahedron = 4;
    std::vector<QRTVisTetrahedron*> cells;
    if (whole.GetNumberOfVertices() != OfTetrahedron) {
        // Only the number of vertices tells the kind, so whatever doesn't have four is taken for a
        // pentahedron. Its subdivision has eight places, of which the empty ones are left out.
        QRTVisTetrahedron* const* const all = static_cast<QRTVisPentahedron&>(whole).GetNewSubdivision();
        std::copy_if(all, all + 8, std::back_inserter(cells), [](const QRTVisTetrahedron* cell) { return cell; });
        return cells;
    }
    auto& cell = static_cast<QRTVisTetrahedron&>(whole);
    QRTVisPolyhedron* pieces[3];
    if (cell.GetNewSubdivision(pieces) != S_OK)
        return {&cell};
    for (QRTVisPolyhedron* piece : pieces)
        if (piece)
            std::ranges::copy(GetCells(*piece), std::back_inserter(cells));
    return cells;
}

CellFace GetFace(const QRTVisTetrahedron& cell, int face)
{
    CellFace vertices{};
    cell.GetOthersVertices(face, vertices.data());
    return vertices;
}

QRTVisTetrahedron* FindCellAt(const CellFace& face, std::span<QRTVisTetrahedron* const> cells,
                              const QRTVisTetrahedron* except)
{
    const auto hasIt = [&](const QRTVisTetrahedron* cell) {
        // Passing over the cell itself lets Join work on one list given twice.
        return cell != except &&
               std::ranges::all_of(face, [&](const auto* vertex) { return cell->IsAdjacentToVertex(vertex); });
    };
    const auto found = std::ranges::find_if(cells, hasIt);
    return found == cells.end() ? nullptr : *found;
}

bool Join(std::span<QRTVisTetrahedron* const> cells, std::span<QRTVisTetrahedron* const> others)
{
    bool haveMet = false;
    for (QRTVisTetrahedron* const cell : cells) {
        for (int i = 0; i < 4; ++i) {
            const CellFace face = GetFace(*cell, i);
            QRTVisTetrahedron* const other = FindCellAt(face, others, cell);
            if (!other)
                continue;
            int there = 0;
            other->GetFaceNumFromVertices(face.data(), there);
            // Both directions are set, each under its own cell's number for the face. Faces
            // without a partner keep the neighbour they had.
            cell->SetAdjacentTetrahedron(i, other);
            other->SetAdjacentTetrahedron(there, cell);
            haveMet = true;
        }
    }
    return haveMet;
}

} // namespace QRTInternal
