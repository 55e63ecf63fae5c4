/*
 * Finds which solid shows its cut face at each opening on the line of sight. Within a cut,
 * SetOpenings comes first; then each solid runs through BeginSolid, AddWalls and EndSolid, and the
 * one with the lowest place that holds the opening wins. EndFilter hands the winners to the cut
 * outside, or to the view's faces.
 */
#include "picking/CutFaces.h"

#include "clipping/CutOrder.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

void CutFaces::BeginFilter(bool cuts)
{
    // Each filter is noted, but only those that cut get an entry in _cuts, so that EndFilter knows
    // whether to take one off.
    _areCuts.push_back(cuts);
    if (cuts)
        _cuts.emplace_back();
}

void CutFaces::SetOpenings(const std::vector<Opening>& openings)
{
    std::vector<Asked>& asked = _cuts.back().asked.emplace();
    for (const Opening& opening : openings)
        asked.emplace_back().opening = opening;
}

double CutFaces::GetDepthSeen(double depth) const
{
    if (!IsInCut() || !KnowsOpenings())
        return depth;
    for (const Asked& asked : *_cuts.back().asked) {
        const Opening& opening = asked.opening;
        // With an opening at 0.5 and a rounding of 0.01, a surface at 0.495 moves to 0.51 and one
        // at 0.485 to 0.515, both behind the cut's face. One at 0.47 is too far off and stays.
        const double behind = depth - opening.depthOnRay;
        if (!opening.isFarSide && std::abs(behind) < 2 * opening.rounding)
            return opening.depthOnRay + std::max(std::abs(behind), opening.rounding);
    }
    return depth;
}

void CutFaces::BeginSolid(const SolidTurn& turn, const QRT4x4Matrix& toWorld, const QRT3DBoundingSphere& round)
{
    _place = {CutOrder::GetRank(turn, toWorld.GetDeterminant()), _place.number + 1};
    _solid = {};
    _isGlass = false;
    QRT4x4Matrix inverse;
    toWorld.GetInvertedMatrix(inverse);
    const QRTMathPoint from(inverse * line.from), to(inverse * line.to);
    // Without a usable sphere the opening itself serves as middle with radius 0, and the solid
    // counts as near.
    const bool isKnown = round.HasFinitePart() && !round.HasInfinitePart() && round.GetRadiusMM() == 0;
    for (Asked& asked : *_cuts.back().asked) {
        asked.inSolid = from + (to - from) * asked.opening.depth;
        const QRTMathPoint middle = isKnown ? QRTMathPoint(round.GetCenter()) : asked.inSolid;
        asked.isNear = !isKnown || middle.DistanceTo(asked.inSolid) <= round.GetRadius();
        const HalfSpace inWorld = HalfSpace::Behind({}, QRTMathVector(asked.opening.outwards));
        if (asked.isNear)
            asked.cutter.Begin(HalfSpace::Behind(asked.inSolid, inWorld.CarryBack(toWorld).outwards), middle,
                               isKnown ? round.GetRadius() : 0, turn);
    }
}

void CutFaces::EndSolid()
{
    // Emptying _solid makes a second call harmless, such as the one in EndFilter. BeginSolid
    // empties it too, so a solid must be ended before the next begins.
    const Solid solid = std::exchange(_solid, {});
    if (!solid.hit)
        return;
    solid.hit->SetSeenThrough(_isGlass);
    SolidCut cut;
    for (Asked& asked : *_cuts.back().asked) {
        if (!asked.isNear || !(_place < asked.placeOfTop))
            continue;
        asked.cutter.Finish(cut);
        if (!cut.Holds(asked.inSolid))
            continue;
        asked.placeOfTop = _place;
        asked.top = solid;
    }
}

/// Planes of an outer cut open what stands in inner ones too, and several groups may be cut by the same.
void CutFaces::Add(Face face, std::vector<Face>& faces)
{
    for (Face& other : faces) {
        // Openings on the same side and within the larger rounding count as one, and the lower
        // place keeps it.
        const double apart = std::abs(face.opening.depth - other.opening.depth);
        if (apart > std::max(face.opening.rounding, other.opening.rounding) ||
            face.opening.isFarSide != other.opening.isFarSide)
            continue;
        if (face.place < other.place)
            other = std::move(face);
        return;
    }
    faces.push_back(std::move(face));
}

void CutFaces::EndFilter()
{
    const bool isCut = !_areCuts.empty() && _areCuts.back();
    if (!_areCuts.empty())
        _areCuts.pop_back();
    if (!isCut)
        return;
    std::vector<Face> faces = std::move(_cuts.back().faces);
    if (KnowsOpenings()) {
        EndSolid();
        for (Asked& asked : *_cuts.back().asked)
            if (asked.top.hit)
                Add({asked.opening, std::move(asked.top), asked.placeOfTop}, faces);
    }
    // The inner cut must go first, so that back() then is the one outside it.
    _cuts.pop_back();
    for (Face& face : faces)
        Add(std::move(face), _cuts.empty() ? _faces : _cuts.back().faces);
}

} // namespace QRTInternal
