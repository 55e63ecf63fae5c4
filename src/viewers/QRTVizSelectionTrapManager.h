#pragma once

#include "input/QRTMouseEvent.h"
#include "looks/ColorEntries.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTNotification.h"

#include <vector>

class QRT2DRep;
class QRTRep;
class QRTRepPath;
class QRTViewerEvent;
class QRTVizViewer;

/// Tells that the user has finished an outline.
class QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt : public QRTNotification
{
    QRTDeclareClass(QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt, QRTNotification)
public:
    QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt(int count, const float* points) ///< copies the points
        : _points(points, points + (points && count > 0 ? 2 * std::size_t(count) : 0))
    {}

    int GetNbPoints() const { return int(_points.size() / 2); }
    /// x and y of each point, in pixels.
    const float* GetPoints() const { return _points.empty() ? nullptr : _points.data(); }

private:
    std::vector<float> _points;
};

/// Lets the user draw a line round the parts that he wants to select. The indicator of empty space hands it each step of the mouse,
/// and selects what lies inside when the line is complete.
class QRTVizSelectionTrapManager : public QRTCallbackManager
{
    QRTDeclareClass(QRTVizSelectionTrapManager, QRTCallbackManager)
public:
    static const char* TRAP_COMPLETED() { return QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt::ClassName(); }

    ~QRTVizSelectionTrapManager() override;

    // Each step answers whether the trap has used the event. If not, 0, the indicator handles it
    virtual int GetTrapStyle() const = 0;
    virtual int Preactivate(QRTViewerEvent* event) = 0;
    virtual int EndPreactivate(QRTViewerEvent* event) = 0;
    virtual int Activate(QRTVizViewer* viewer, QRTViewerEvent* event); ///< begins an outline
    virtual int EndActivate(QRTViewerEvent* event);
    virtual int BeginManipulate(QRTViewerEvent* event) = 0;
    virtual int Manipulate(QRTViewerEvent* event) = 0;
    virtual int EndManipulate(QRTViewerEvent* event) = 0;
    virtual int Move(QRTViewerEvent* event) = 0;
    virtual int MoveOver(QRTViewerEvent* event) = 0;
    virtual int Edit(QRTViewerEvent* event) = 0;
    virtual int EndEdit(QRTViewerEvent* event) = 0;
    virtual void EraseOutline();

protected:
    virtual HRESULT BeginTrap(QRTVizViewer* viewer);
    virtual HRESULT UpdateLastPoint(); ///< moves the last point into the view, and finds its place on the overlay
    virtual void DrawOutline() = 0;
    virtual void ResetPoints();
    virtual void RemoveSubscriptions();

    int CompleteTrap(int send); ///< tells the subscribers, which may end the trap
    HRESULT DrawOnOverlay(QRTRep* rep, int furtive);
    HRESULT UndrawFromOverlay(QRTRep* rep, int furtive);
    void DestroyOutline();

    /// Null: the event comes from another device than the mouse.
    static QRTMouseEvent* GetMouseEvent(QRTViewerEvent* event);
    static QRTGraphicAttributeSet GetOutlineLook(unsigned lineType = 1, unsigned color = QRTColorEntry::Background);
    void ShowOutline(QRT2DRep* outline); ///< shows it in place of the former one, and takes it over
    void HideOutline();
    QRTMathPoint2Df GetOverlayPoint(const QRTMathPoint2Df& pixel) const;
    /// Whether both lie as close as a click needs to a part.
    bool IsNear(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) const;

    QRTVizViewer* _viewer = nullptr; // while an outline is drawn
    QRT2DRep* _outline = nullptr;    // own
    std::vector<QRTMathPoint2Df> _pixels, _overlayPoints;
    QRTMouseEvent _last; // its position: the last one accepted, −1 before the first
    int _isShown = 0;

private:
    HRESULT ShowOnOverlay(void (QRTVizViewer::*show)(QRTRepPath&), QRTRep* rep, int furtive);
    void OnGraphicWindowSwap(const char*, void*, QRTNotification*, void*, int);
    void OnViewerDestroyed(const char*, void*, QRTNotification*, void*, int);

    int _swapCallback = 0, _viewerDestroyedCallback = 0;
};

/// Makes a trap, which belongs to the caller. Style 1: a rectangle, 2: a polygon, 3: a line drawn by hand. Null: there is no such
/// style.
QRTVizSelectionTrapManager* QRTVizCreateSelectionTrap(int style);
