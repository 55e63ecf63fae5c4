#include "picking/QRTPickPathList.h"

#include "basics/QRTVisMultipleSort.h"
#include "foundation/QRTRep.h"
#include "picking/ConnectedFaces.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

template <std::size_t Size>
using Keys = std::array<float, Size>;

bool IsOnSheet(const std::vector<QRTPickPath*>& paths)
{
    const QRTViewpoint* const view = paths.empty() ? nullptr : paths[0]->GetViewpoint();
    return view && !view->Is3D();
}

/// Smallest keys first. On a sheet equal paths keep their order, from the uppermost one on. Elsewhere it follows from the sort alone.
template <std::size_t Size, class GetKeys>
std::vector<Keys<Size>> Sort(std::vector<QRTPickPath*>& paths, GetKeys getKeys)
{
    std::vector<Keys<Size>> records;
    for (const QRTPickPath* path : paths)
        records.push_back(getKeys(*path));
    if (paths.size() < 2)
        return records;
    if (IsOnSheet(paths)) {
        std::ranges::stable_sort(paths, {}, [&](const QRTPickPath* path) { return getKeys(*path); });
        std::ranges::sort(records);
        return records;
    }
    const int floats = static_cast<int>(Size * paths.size());
    std::vector<int> places(floats);
    MultipleSort(records.data()->data(), Size, floats, places.data());
    std::vector<QRTPickPath*> sorted(paths.size());
    for (std::size_t i = 0; i < paths.size(); ++i)
        sorted[places[i * Size] / Size] = paths[i];
    paths = std::move(sorted);
    return records;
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
    for (QRTPickPath* path : _paths)
        if (path)
            path->Release();
    _paths.RemoveAll();
}

int QRTPickPathList::GetOverlapInformation() const
{
    return _paths.Size() > 1 && _paths[0] && _paths[1] && _paths[0]->GetDeep() == _paths[1]->GetDeep();
}

void QRTPickPathList::SortGraphicAttributeSet(QRTPickPriority priority)
{
    std::vector<QRTPickPath*> flat, deep;
    for (int i = _paths.Size(); i-- > 0;) {
        QRTPickPath* const path = _paths[i];
        if (path && !path->GetZBuffer())
            path->SetDeep(0);
        if (path)
            (path->GetZBuffer() ? deep : flat).push_back(path);
    }

    Sort<2>(flat, [](const QRTPickPath& path) {
        return Keys<2>{static_cast<float>(path.GetPriority()), path.GetDimension()};
    });
    const bool byDimension = priority == QRTPickByDimension;
    const auto records = Sort<3>(deep, [=](const QRTPickPath& path) {
        const auto rank = static_cast<float>(path.GetPriority());
        return byDimension ? Keys<3>{path.GetDimension(), rank, path.GetDeep()}
                           : Keys<3>{path.GetDeep(), rank, path.GetDimension()};
    });
    // Of two edges that lie on each other the second one wins, when something else was hit too.
    if (deep.size() > 2 && !IsOnSheet(deep) && (byDimension || priority == QRTPickByDepth) &&
        records[0] == records[1]) {
        const float dimension = records[0][byDimension ? 0 : 2];
        if (1 <= dimension && dimension < 2)
            std::swap(deep[0], deep[1]);
    }

    _paths.RemoveAll();
    for (QRTPickPath* path : flat)
        _paths.Append(path);
    for (QRTPickPath* path : deep)
        _paths.Append(path);
}

void QRTPickPathList::SelectFacesFromConnectedEdges()
{
    const std::vector<QRTPickPath*> paths(_paths.begin(), _paths.end());
    const std::vector<QRTPickPath*> kept = QRTInternal::KeepConnectedFaces(paths);
    if (kept.size() == paths.size())
        return;
    _paths.RemoveAll();
    for (QRTPickPath* path : kept)
        _paths.Append(path);
    for (QRTPickPath* path : paths)
        if (path && !std::ranges::count(kept, path))
            path->Release();
}
