/*
 * Tells whether one rep hangs below another, at whatever depth. Two searches take turns: from the
 * rep up through parents, and from the other down through children. Either one running dry proves
 * there is no path, so the smaller side limits the cost.
 */
#include "foundation/IsBelow.h"

#include "foundation/QRTRep.h"

#include <unordered_set>
#include <vector>

namespace {

using Neighbour = const QRTRep* (*)(const QRTRep&, int); // by its number; null past the last

const QRTRep* GetParent(const QRTRep& rep, int i)
{
    return rep.GetRepParents(i);
}

const QRTRep* GetChild(const QRTRep& rep, int i)
{
    const list<QRTRep>* const children = rep.GetChildren();
    return children && i < children->Size() ? (*children)[i] : nullptr;
}

/// Looks for a rep in one direction, one neighbour after the other.
class Search
{
public:
    Search(const QRTRep& start, const QRTRep& wanted, Neighbour neighbour)
        : _wanted(wanted), _neighbour(neighbour), _current(&start)
    {}

    bool IsOver() const { return !_current; }
    bool Step() ///< true: found
    {
        const QRTRep* const next = _neighbour(*_current, _next++);
        if (next == &_wanted)
            return true;
        // A rep with no neighbours of its own is a dead end and isn't kept; `_seen` lets shared
        // ones in once, which also ends cycles.
        if (!next)
            Continue();
        else if (_neighbour(*next, 0) && _seen.insert(next).second)
            _waiting.push_back(next);
        return false;
    }

private:
    void Continue()
    {
        _next = 0;
        _current = _waiting.empty() ? nullptr : _waiting.back();
        if (_current)
            _waiting.pop_back();
    }

    const QRTRep& _wanted;
    const Neighbour _neighbour;
    const QRTRep* _current;
    int _next = 0;
    std::vector<const QRTRep*> _waiting;
    std::unordered_set<const QRTRep*> _seen;
};

} // namespace

bool QRTInternal::IsBelow(const QRTRep& rep, const QRTRep& above)
{
    if (!GetParent(rep, 0) || !GetChild(above, 0))
        return false;
    Search up(rep, above, GetParent), down(above, rep, GetChild);
    // If the rep has two parents with none above them, `up` is over after three steps, however
    // many children `above` has.
    while (!up.IsOver() && !down.IsOver())
        if (up.Step() || down.Step())
            return true;
    return false;
}
