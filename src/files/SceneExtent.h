#pragma once

#include "foundation/QRTRepWeakRef.h"

#include <unordered_map>
#include <vector>

class QRTVRXRep;

namespace QRTInternal {

/// How large a scene is, before anything walks all of it: reps that stand in many places are looked at once. More than
/// drawing threads and memory can bear is refused.
class SceneExtent
{
public:
    static constexpr int MostLevels = 1000;
    static constexpr double MostParts = 100e6;

    explicit SceneExtent(QRTRep& scene);

    bool IsBearable() const { return _all.levels <= MostLevels && _all.parts <= MostParts; }

    /// Bodies that are there in a light form only come from their files. One that can't is reported, stays as it is, and the
    /// scene isn't whole. The scene itself may be such a body: the answer stands for it from then on.
    QRTRep* MakeFull(bool& isWhole) const;
    bool Lacks(const char* path) const; ///< bodies of that file, which couldn't be read

private:
    struct Extent
    {
        int levels;
        double parts; // as often as they stand somewhere
    };

    Extent Measure(QRTRep& rep, int level);

    std::unordered_map<const QRTRep*, Extent> _shared;
    std::vector<QRTVRXRep*> _files; // with a path, or in no other file
    bool _isInFile = false;
    std::vector<QRTRep_WR> _lightForms; // files take theirs along, but not what was hung below them later
    const QRTRep_WR _scene;
    Extent _all;
};

} // namespace QRTInternal
