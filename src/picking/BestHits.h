#pragma once

#include "foundation/RepChain.h"
#include "picking/HitKey.h"

#include <cstddef>
#include <vector>

class QRTPickPath;
class QRTPickPathList;
class QRTRep;

namespace QRTInternal {

/// Keeps a full list up to date: a hit with a depth takes the place of the worst one that it beats. Else the part in front
/// is lost where thousands lie under the cursor.
class BestHits
{
public:
    using Way = std::vector<const QRTRep*>; ///< from the view down to what was hit

    /// Lists are sorted by dimension first in wireframe views.
    BestHits(QRTPickPathList& list, bool byDimension) : _list(list), _byDimension(byDimension) {}

    bool MakeRoomFor(const QRTPickPath& hit);   ///< false: all others are better
    void Add(QRTPickPath& hit, const Way& way); ///< to the list, which takes it over

    void DropWallBehind(const QRTPickPath& face); ///< the next surface of the same rep

private:
    struct Entry
    {
        HitKey key;
        std::size_t number; // of equal ones the last one is the worst
        QRTPickPath* hit;

        auto operator<=>(const Entry&) const = default;
    };

    const RepChain& GetReps(const Way& way);
    void ReadList();

    QRTPickPathList& _list;
    const bool _byDimension;
    bool _isKnown = false;
    std::size_t _added = 0;
    Way _lastWay;
    RepChain _lastReps;          // of that way
    std::vector<Entry> _entries; // a heap with the worst one on top
};

} // namespace QRTInternal
