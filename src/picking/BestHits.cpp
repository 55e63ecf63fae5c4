/*
 * Swaps hits in a full list for better ones by means of a heap that is built from the list at the
 * first MakeRoomFor. Once that returns true, the worst hit is gone and Add can put the new one in
 * its place. Until the heap is known, Add fills just the list.
 */
#include "picking/BestHits.h"

#include "foundation/QRTRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "picking/QRTPickPathList.h"

#include <algorithm>

namespace QRTInternal {

/// Hits without a depth always stay.
void BestHits::ReadList()
{
    _entries.clear();
    for (QRTPickPath* hit : *_list.GetPickPathList())
        if (hit && hit->GetZBuffer())
            _entries.push_back({GetKey(*hit, _byDimension), _added++, hit});
    std::make_heap(_entries.begin(), _entries.end());
    _isKnown = true;
}

bool BestHits::MakeRoomFor(const QRTPickPath& hit)
{
    if (!_isKnown)
        ReadList();
    if (_entries.empty() || !(GetKey(hit, _byDimension) < _entries.front().key))
        return false;
    std::pop_heap(_entries.begin(), _entries.end());
    QRTPickPath& worst = *_entries.back().hit;
    _entries.pop_back();
    // The hit leaves heap and list before its release, which may end it.
    _list -= worst;
    worst.Release();
    return true;
}

/// Hits that follow each other share the reps above both. One that comes twice is noted once.
const RepChain& BestHits::GetReps(const Way& way)
{
    // After the way A, B, C the way A, B, D keeps two reps and appends D. If a rep was left out
    // last time, places in chain and way no longer match, and all is built anew.
    const auto parting = std::ranges::mismatch(_lastWay, way);
    const bool isEachThere = _lastReps.Size() == static_cast<int>(_lastWay.size());
    const auto shared = isEachThere ? parting.in1 - _lastWay.begin() : 0;
    _lastReps = _lastReps.GetBeginning(static_cast<int>(shared));
    for (std::size_t i = shared; i < way.size(); ++i) {
        QRTRepWeakRef* const rep = way[i]->GetRepWeakRef();
        const auto here = way.begin() + static_cast<std::ptrdiff_t>(i);
        if (rep && std::find(way.begin(), here, way[i]) == here)
            _lastReps.Append(*rep);
        else if (rep)
            rep->Release();
    }
    _lastWay = way;
    return _lastReps;
}

void BestHits::Add(QRTPickPath& hit, const Way& way)
{
    hit.LoadAll(GetReps(way));
    _list += hit;
    if (!_isKnown || !hit.GetZBuffer())
        return;
    _entries.push_back({GetKey(hit, _byDimension), _added++, &hit});
    std::push_heap(_entries.begin(), _entries.end());
}

void BestHits::DropWallBehind(const QRTPickPath& face)
{
    const auto isBehind = [&](const QRTPickPath& hit) {
        if (&hit == &face || hit.GetDeep() <= face.GetDeep() || hit.GetDimension() != face.GetDimension() ||
            hit.Size() != face.Size())
            return false;
        for (int i = hit.Size(); i-- > 0;)
            if (hit[i] != face[i])
                return false;
        return true;
    };
    // Of all surfaces behind the face with the same reps, the nearest one goes.
    QRTPickPath* wall = nullptr;
    for (QRTPickPath* const hit : *_list.GetPickPathList())
        if (hit && isBehind(*hit) && (!wall || hit->GetDeep() < wall->GetDeep()))
            wall = hit;
    if (!wall)
        return;
    _list -= *wall;
    wall->Release();
    // The heap still points to the dropped hit, so it must be read again before its next use.
    _isKnown = false;
}

} // namespace QRTInternal
