#pragma once

#include "system/QRTWatched.h"
#include "viewers/EditorLocks.h"
#include "viewers/QRTVizCursor.h"
#include "viewers/QRTVizSelectionTrapManager.h"

#include <optional>

class QRT2DBagRep;
class QRT2DCustomRep;
class QRTViewpoint;

/// The user clicks the points of a polygon, and closes it by a double click. The last point follows the mouse until it is clicked.
/// Points that were clicked stay on the same places of the model when the camera moves. In perspective the mouse can't move the
/// camera before the polygon is closed. A click is refused where the new side would cross the polygon.
class QRTVizPolygonalSelectionTrap : public QRTVizSelectionTrapManager
{
    QRTDeclareClass(QRTVizPolygonalSelectionTrap, QRTVizSelectionTrapManager)
public:
    ~QRTVizPolygonalSelectionTrap() override;

    int GetTrapStyle() const override { return 2; }
    int Preactivate(QRTViewerEvent*) override { return Taken; }
    int EndPreactivate(QRTViewerEvent*) override { return Taken; }
    int Activate(QRTVizViewer* viewer, QRTViewerEvent* event) override;
    int BeginManipulate(QRTViewerEvent* event) override;
    int Manipulate(QRTViewerEvent*) override { return Taken; }
    int EndManipulate(QRTViewerEvent*) override { return Taken; }
    int Move(QRTViewerEvent* event) override;
    int MoveOver(QRTViewerEvent* event) override { return Move(event); }
    int Edit(QRTViewerEvent* event) override;
    int EndEdit(QRTViewerEvent*) override { return Taken; }
    void EraseOutline() override;

    int IsSimplePolygon(int closing) const; ///< 0: a side crosses another one

protected:
    HRESULT BeginTrap(QRTVizViewer* viewer) override;
    HRESULT UpdateLastPoint() override;
    void DrawOutline() override;
    void ResetPoints() override;
    void RemoveSubscriptions() override;

private:
    static constexpr int Taken = E_FAIL;

    void Begin(const QRTMathPoint2Df& pixel);
    void FixLastPoint();
    bool IsLastPointWanted() const;
    void Subscribe();
    void OnViewpointModified(const char*, void*, QRTNotification*, void*, int);
    void OnViewpointDestroyed(const char*, void*, QRTNotification*, void*, int);
    void RestoreCursor();

    void DrawBand();
    void MakePolygon(bool cut); ///< the fixed part, without a point yet
    void DestroyPolygon();
    QRT2DBagRep* MakeScissors() const; ///< that cut to the view; null: it has no size

    QRTWatched<QRTViewpoint> _mainViewpoint; // in which the polygon is drawn
    std::vector<QRTMathPointf> _modelPoints;
    QRT2DBagRep* _polygon = nullptr;  // own: marks at the fixed points, and the edges between them …
    QRT2DCustomRep* _marks = nullptr; // … which stand in this part of it
    bool _hasNewMarks = false;        // that the picture hasn't
    std::optional<QRTVizCursor::QRTVizStyle> _formerCursor; // while the edge to the mouse crosses the polygon
    QRTInternal::EditorLocks _editors;
    int _callbacks[4] = {};
};
