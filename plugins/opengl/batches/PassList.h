#pragma once

#include "opengl/batches/Pass.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace QRTInternal {

/// What was gathered, as far as passes ask.
struct GatheredKinds
{
    bool hasCutouts = false, hasTubes = false;
    bool hasGlass = false; ///< that tinges cutouts

    bool AreWantedBy(const Pass& pass) const
    {
        return pass.drawn == Pass::Drawn::Tubes     ? hasTubes
               : pass.drawn == Pass::Drawn::Cutouts ? hasCutouts && (pass.pixels != Pass::Pixels::Borders || hasGlass)
                                                    : true;
    }
};

/// The passes in which a stream is drawn.
struct PassList
{
    std::vector<Pass> passes = {{}};
    bool isPlayedForEach = false; ///< once more for others: what these need to know of all of it was found before

    bool Draws(Pass::Drawn drawn) const { return std::ranges::find(passes, drawn, &Pass::drawn) != passes.end(); }
    bool DrawsCutoutsAlone() const
    {
        return std::ranges::all_of(passes, [](const Pass& pass) { return pass.drawn == Pass::Drawn::Cutouts; });
    }
    bool DrawsBacksAlone() const { return Draws(Pass::Drawn::Backs) && !Draws(Pass::Drawn::Fronts); }

    bool operator==(const PassList&) const = default;
};

} // namespace QRTInternal
