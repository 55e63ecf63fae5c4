#include "picking/QRTPickPathList.h"

#include "basics/QRTVisMultipleSort.h"
#include "foundation/QRTRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "picking/ConnectedFaces.h"
#include "picking/HitKey.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <array>
#include <span>
#include <tuple>
#include <vector>

using namespace QRTInternal;

namespace {

/// Whether the one that is drawn later covers others in its place.
bool CoversOthers(const QRTPickPath& path)
{
    constexpr float OfSurface = 2;
    const QRTViewpoint* const view = path.GetViewpoint();
    return view && (!view->Is3D() || path.GetDimension() == OfSurface);
}

/// A hit that ends leaves its part, and the parts of a large assembly lie scattered in memory.
void FetchAhead(std::span<QRTPickPath* const> hits)
{
    constexpr std::size_t Reps = 16, References = 32;
    constexpr int FromEnd = 2; // the part holds the body, which is the last of the way, and often shared
    const auto getPart = [&](std::size_t i) {
        return i < hits.size() && hits[i] ? hits[i]->GetReps()[hits[i]->Size() - FromEnd] : nullptr;
    };
    __builtin_prefetch(getPart(References));
    if (const QRTRepWeakRef* const part = getPart(Reps))
        part->PrefetchRep();
}

} // namespace

QRTPickPathList::QRTPickPathList(const QRTPickPathList& other) : _limit(other._limit)
{
    TakePaths(other._paths);
}

QRTPickPathList& QRTPickPathList::operator=(const QRTPickPathList& other)
{
    if (this != &other) {
        Reset();
        TakePaths(other._paths);
    }
    return *this;
}

QRTPickPathList::~QRTPickPathList()
{
    Reset();
}

void QRTPickPathList::TakePaths(const list<QRTPickPath>& paths)
{
    for (QRTPickPath* path : paths)
        if (path)
            path->AddRef();
    _paths = paths;
}

void QRTPickPathList::operator+=(QRTPickPath& path)
{
    if (_paths.Size() < _limit)
        _paths.Append(&path);
}

void QRTPickPathList::Reset()
{
    const std::span<QRTPickPath* const> paths(_paths.begin(), _paths.end());
    for (std::size_t i = 0; i < paths.size(); ++i) {
        FetchAhead(paths.subspan(i));
        if (paths[i])
            paths[i]->Release();
    }
    _paths.RemoveAll();
}

int QRTPickPathList::GetOverlapInformation() const
{
    return _paths.Size() > 1 && _paths[0] && _paths[1] && _paths[0]->GetDeep() == _paths[1]->GetDeep();
}

/// Equal areas, and all on a sheet, keep their order, from the uppermost one on. Elsewhere it follows from the sort alone.
void QRTPickPathList::SortGraphicAttributeSet(QRTPickPriority priority)
{
    constexpr std::size_t Size = std::tuple_size_v<HitKey> + 1;
    std::vector<QRTPickPath*> paths;
    std::vector<std::array<float, Size>> records; // keys, and places on the sheet
    for (const bool hasDepth : {false, true})
        for (int i = _paths.Size(); i-- > 0;)
            if (QRTPickPath* const path = _paths[i]; path && (path->GetZBuffer() != 0) == hasDepth) {
                if (!hasDepth)
                    path->SetDeep(0);
                const HitKey key = GetKey(*path, priority == QRTPickByDimension);
                std::ranges::copy(key, records.emplace_back().begin());
                records.back().back() = CoversOthers(*path) ? static_cast<float>(paths.size()) : 0;
                paths.push_back(path);
            }
    const int floats = static_cast<int>(Size * paths.size());
    std::vector<int> places(floats);
    if (!paths.empty())
        MultipleSort(records.data()->data(), Size, floats, places.data());
    std::vector<QRTPickPath*> sorted(paths.size());
    for (std::size_t i = 0; i < paths.size(); ++i)
        sorted[places[i * Size] / Size] = paths[i];

    // Of two edges that lie on each other the second one wins, when something else was hit too.
    const auto isDeep = [](const QRTPickPath* path) { return path->GetZBuffer() != 0; };
    const auto first = std::ranges::find_if(sorted, isDeep);
    const auto record = records.begin() + (first - sorted.begin());
    if ((priority == QRTPickByDepth || priority == QRTPickByDimension) && std::ranges::count_if(sorted, isDeep) > 2 &&
        record[0] == record[1] && static_cast<int>((*first)->GetDimension()) == 1)
        std::swap(first[0], first[1]);

    _paths.RemoveAll();
    for (QRTPickPath* const path : sorted)
        _paths.Append(path);
}

void QRTPickPathList::SelectFacesFromConnectedEdges()
{
    const std::vector<QRTPickPath*> paths(_paths.begin(), _paths.end());
    const std::vector<QRTPickPath*> kept = KeepConnectedFaces(paths);
    if (kept.size() == paths.size())
        return;
    _paths.RemoveAll();
    for (QRTPickPath* path : kept)
        _paths.Append(path);
    for (QRTPickPath* path : paths)
        if (path && !std::ranges::count(kept, path))
            path->Release();
}
