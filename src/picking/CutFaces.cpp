#include "picking/CutFaces.h"

#include <algorithm>
#include <utility>

namespace QRTInternal {

void CutFaces::SetOpenings(const std::vector<Opening>& openings)
{
    std::vector<Sum>& sums = _cuts.back().emplace();
    for (const Opening& opening : openings)
        sums.emplace_back().opening = opening;
}

void CutFaces::EndSolid()
{
    for (Sum& sum : *_cuts.back()) {
        Walls& all = sum.all;
        Walls current = std::exchange(sum.current, {});
        all.count += current.count;
        if (current.count > 0 && current.end < all.end) {
            all.end = current.end;
            all.solid = std::move(current.solid);
        }
    }
}

std::vector<CutFaces::Face> CutFaces::EndCut()
{
    std::vector<Face> faces;
    if (_cuts.empty())
        return faces;
    if (KnowsOpenings()) {
        EndSolid();
        for (Sum& sum : *_cuts.back())
            if (sum.all.count > 0 && sum.all.solid.hit)
                faces.push_back({sum.opening, std::move(sum.all.solid)});
    }
    _cuts.pop_back();
    return faces;
}

} // namespace QRTInternal
