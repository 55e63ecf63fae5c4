#include "picking/CutFaces.h"

#include "clipping/CutOrder.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace QRTInternal {

void CutFaces::BeginFilter(bool cuts)
{
    _areCuts.push_back(cuts);
    if (cuts)
        _cuts.emplace_back();
}

void CutFaces::SetOpenings(const std::vector<Opening>& openings)
{
    std::vector<Sum>& sums = _cuts.back().sums.emplace();
    for (const Opening& opening : openings)
        sums.emplace_back().opening = opening;
}

double CutFaces::GetDepthSeen(double depth) const
{
    if (!IsInCut() || !KnowsOpenings())
        return depth;
    for (const auto& [opening, current, top, placeOfTop] : *_cuts.back().sums) {
        const double behind = depth - opening.depthOnRay;
        if (!opening.isFarSide && std::abs(behind) < 2 * opening.rounding)
            return opening.depthOnRay + std::max(std::abs(behind), opening.rounding);
    }
    return depth;
}

void CutFaces::BeginSolid(SolidTurn turn, float determinant)
{
    _place = {CutOrder::GetRank(turn, determinant), _place.number + 1};
    _turn = turn;
    _isGlass = false;
}

void CutFaces::EndSolid()
{
    for (Sum& sum : *_cuts.back().sums) {
        Walls current = std::exchange(sum.current, {});
        if (current.count > 0 && _place < sum.placeOfTop) {
            sum.placeOfTop = _place;
            sum.top = std::move(current.solid);
            sum.top.hit->SetSeenThrough(_isGlass);
        }
    }
}

/// Planes of an outer cut open what stands in inner ones too, and several groups may be cut by the same.
void CutFaces::Add(Face face, std::vector<Face>& faces)
{
    for (Face& other : faces) {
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
        for (Sum& sum : *_cuts.back().sums)
            if (sum.top.hit)
                Add({sum.opening, std::move(sum.top), sum.placeOfTop}, faces);
    }
    _cuts.pop_back();
    for (Face& face : faces)
        Add(std::move(face), _cuts.empty() ? _faces : _cuts.back().faces);
}

} // namespace QRTInternal
