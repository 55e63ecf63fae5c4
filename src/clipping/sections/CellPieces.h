#pragma once

#include "clipping/sections/QRTVisTetrahedron.h"

#include <span>
#include <vector>

namespace QRTInternal {

using CellFace = std::array<QRTVisPolyhedronVertex*, 3>;

/// Those into which a cell or a prism was divided; an undivided cell itself.
std::vector<QRTVisTetrahedron*> GetCells(QRTVisPolyhedron& whole);

CellFace GetFace(const QRTVisTetrahedron& cell, int face);
QRTVisTetrahedron* FindCellAt(const CellFace& face, std::span<QRTVisTetrahedron* const> cells,
                              const QRTVisTetrahedron* except = nullptr); ///< null: none has it

/// Cells that have a face in common become neighbours. Whether there are any.
bool Join(std::span<QRTVisTetrahedron* const> cells, std::span<QRTVisTetrahedron* const> others);

} // namespace QRTInternal
