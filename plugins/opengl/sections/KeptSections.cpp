/*
 * Gathers the walls of the solids that a cut opens, has them cut, and makes closing faces of the
 * result. After BeginView, each cut goes through BeginSolids, BeginSolid and Add, until Find turns
 * what was told into faces. The slots of told solids are used again, so _toldCount, not the size
 * of _solids, says how many count.
 */
#include "opengl/sections/KeptSections.h"

#include "clipping/CutOrder.h"
#include "opengl/sections/CutStack.h"
#include "threads/ForAll.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

static constexpr std::uint32_t OfOthers = 1u << 31; // highlighted solids have the first numbers

/// Long after the last section its memory goes.
void KeptSections::BeginView(const WayToEye& sceneToEye)
{
    constexpr int Many = 256;
    // Find sets the counter back when it has solids, so it takes 256 views in a row without any.
    // This comes before the members begin their view, so that they begin it empty.
    if (++_viewsWithout == Many)
        *this = {};
    const auto turn = [&](float x, float y, float z) { return QRTMathVectorf(sceneToEye.Turn(x, y, z).data()); };
    _faces.BeginView({turn(1, 0, 0), turn(0, 1, 0), turn(0, 0, 1)});
    _number = 0;
    _known.BeginView();
    _blocks.BeginView();
}

void KeptSections::GoOn(const ClosingFaces::Kept& before)
{
    _faces.GoOn(before);
    // BeginView set the number back to 0, so it has to move behind the faces taken over. Numbers 4
    // and OfOthers + 6 make the next one 7.
    for (const ClosingFace& face : _faces.GetAll())
        _number = std::max(_number, (face.number & ~OfOthers) + 1);
}

void KeptSections::BeginSolids(const std::vector<CutNode>& nodes, Kind kind)
{
    _cuts = nodes;
    _kind = kind;
    _toldCount = 0;
    BeginSolid(0);
}

void KeptSections::BeginSolid(std::uint32_t key)
{
    _key = key;
    _isNew = true;
}

bool KeptSections::Add(const SolidCuts::Wall& wall, const WayToEye& toEye, const QRTSectionTree& cut)
{
    const bool isNew = std::exchange(_isNew, false);
    if (isNew && _toldCount++ == _solids.size())
        _solids.emplace_back();
    Solid& told = _solids[_toldCount - 1];
    // The first wall brings frame and cut for the whole solid; those passed with later walls are
    // ignored. A used slot still has its old style, so after true SetStyle has to follow before
    // Find.
    if (isNew) { // it keeps its memory
        told.key = _key;
        told.toEye = toEye;
        told.solid.walls.clear();
        told.solid.cut = cut;
    }
    told.solid.walls.push_back(wall);
    return isNew;
}

std::span<ClosingFace> KeptSections::Find()
{
    constexpr std::uint32_t IgnoresNormals = CutOrder::IgnoresNormals, IsInwards = CutOrder::IsInwards;
    const std::span<Solid> all(_solids.data(), _toldCount);
    if (all.empty())
        return {};
    _viewsWithout = 0;
    _toldCount = 0;
    BeginSolid(0);
    _known.Begin();
    for (Solid& told : all) {
        told.solid.ignoresNormals = told.key & IgnoresNormals;
        told.solid.isInwards = told.key & IsInwards;
        told.found = &_known.Ask(told.solid);
    }
    _known.Find();
    const std::size_t first = _faces.GetAll().size();
    // One after the other, since each solid appends to the shared faces and takes the next number.
    // Placing writes only to a solid's own faces, so it can use threads: 130 solids make parts of
    // 64, 64 and 2.
    for (Solid& told : all)
        AddFaces(told);
    constexpr std::size_t Some = 64; // are worth a thread
    ForAll((all.size() + Some - 1) / Some, [&](std::size_t number) {
        for (const Solid& told : all.subspan(number * Some, std::min(Some, all.size() - number * Some)))
            PlaceFaces(told);
    });
    _faces.FindLevels(first, _kind == Highlighted);
    return _faces.GetAll().subspan(first);
}

void KeptSections::AddFaces(Solid& told)
{
    told.firstFace = _faces.GetAll().size();
    const auto& [x, y, z] = told.toEye.fromCenter.columns;
    const float determinant =
        x[0] * (y[1] * z[2] - y[2] * z[1]) - x[1] * (y[0] * z[2] - y[2] * z[0]) + x[2] * (y[0] * z[1] - y[1] * z[0]);
    const std::uint32_t rank = CutOrder::GetRank(told.key, determinant);
    const std::uint32_t number = _number++ + (_kind == Highlighted ? 0 : OfOthers);
    const bool isOpen = _kind == Sheets || told.key & CutOrder::IsOpen;
    for (const SectionFace& found : told.found->all) {
        ClosingFace& face =
            _faces.Add(isOpen ? 0 : found.corners.size(), told.style->hasBorder ? found.border.size() : 0);
        face.style = told.style;
        face.rank = rank;
        face.number = number;
        // The cut passed to Add needs the same node numbers as the nodes of BeginSolids, as one
        // picks from the other here.
        face.plane = _cuts[static_cast<std::size_t>(found.node)].plane;
        if (!found.looksUp)
            face.plane = Turn(face.plane);
    }
}

void KeptSections::PlaceFaces(const Solid& told)
{
    const std::span<ClosingFace> faces = _faces.GetAll().subspan(told.firstFace);
    for (std::size_t i = 0; i < told.found->all.size(); ++i)
        faces[i].Place(told.found->all[i], told.toEye, _faces.GetAxes());
}

} // namespace QRTInternal
