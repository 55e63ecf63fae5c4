#pragma once

#include "basics/list.h"
#include "picking/QRTPickPath.h"
#include "picking/QRTPickingStyle.h"

/// The hits of one pick, the best one first. It holds one reference of each path.
///
///     QRTPickPathList hits;
///     viewer->Pick(QRTPickWithoutBackground, x, y, 4, 4, hits); // pixels
///     if (hits.GetPathCount() > 0)
///         Select((*hits.GetPickPathList())[0]->GetTopRep());
///
/// In a drawing the highest priority comes first, then points before lines before areas. So a line within the pick's window
/// wins over the area under the cursor, even where that area covers it. Give the area's primitive a higher priority to take
/// such clicks; it then takes those just beside it, too.
class QRTPickPathList
{
public:
    QRTPickPathList() = default; ///< it takes up to 1000 hits
    QRTPickPathList(const QRTPickPathList& other);
    QRTPickPathList& operator=(const QRTPickPathList& other); ///< the limit stays as it was
    virtual ~QRTPickPathList();

    void operator+=(QRTPickPath& path);                              ///< the list releases it, unless it is full
    void operator-=(QRTPickPath& path) { _paths.RemoveItem(&path); } ///< you release it
    void Reset();
    int GetPathCount() const { return _paths.Size(); }
    int GetMaxPickLimit() const { return _limit; }
    void SetMaxPickLimit(int limit) { _limit = limit; }
    QRTList<QRTPickPath>* GetPickPathList() { return &_paths; }
    int IsContained(QRTPickPath* path) const { return _paths.Contains(path); }
    int GetOverlapInformation() const; ///< 1: the two best hits lie in one place

    /// Best first: hits without a depth by their priority, then those with one. Simple picks have done so; the empty path
    /// by which a viewer's pick tells the background has no depth, and would come to the front.
    void SortGraphicAttributeSet(QRTPickPriority priority);
    /// Faces stay only next to an edge of the same part that was hit too. Without such edges all stay.
    void SelectFacesFromConnectedEdges();

private:
    void TakePaths(const QRTList<QRTPickPath>& paths);

    QRTList<QRTPickPath> _paths;
    int _limit = 1000;
};
