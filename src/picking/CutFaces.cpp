#include "picking/CutFaces.h"

#include "clipping/CutOrder.h"

#include <algorithm>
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
    std::vector<Sum>& sums = _cuts.back().emplace();
    for (const Opening& opening : openings)
        sums.emplace_back().opening = opening;
}

void CutFaces::BeginSolid(float radius, SolidTurn turn)
{
    _rank = CutOrder::GetRank(radius);
    _turn = turn;
}

void CutFaces::EndSolid()
{
    for (Sum& sum : *_cuts.back()) {
        Walls current = std::exchange(sum.current, {});
        if (current.count > 0 && _rank < sum.rankOfTop) {
            sum.rankOfTop = _rank;
            sum.top = std::move(current.solid);
        }
    }
}

std::vector<CutFaces::Face> CutFaces::EndFilter()
{
    std::vector<Face> faces;
    const bool isCut = !_areCuts.empty() && _areCuts.back();
    if (!_areCuts.empty())
        _areCuts.pop_back();
    if (!isCut)
        return faces;
    if (KnowsOpenings()) {
        EndSolid();
        for (Sum& sum : *_cuts.back())
            if (sum.top.hit)
                faces.push_back({sum.opening, std::move(sum.top)});
    }
    _cuts.pop_back();
    return faces;
}

} // namespace QRTInternal
