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

/// The user has finished an outline.
class QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt : public QRTNotification
{
    QRTDeclareClass(QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt, QRTNotification)
public:
    QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt(int count, const float* points) ///< copies them
        : _points(points, points + (points && count > 0 ? 2 * std::size_t(count) : 0))
    {}

    int GetNbPoints() const { return int(_points.size() / 2); }
    const float* GetPoints() const { return _points.empty() ? nullptr : _points.data(); } ///< x, y in pixels

private:
    std::vector<float> _points;
};

/// Lets the user outline what he wants to select, and draws the outline over the picture. Its indicator hands it each
/// step first, and picks what lies inside when the outline is complete.
class QRTVizSelectionTrapManager : public QRTCallbackManager
{
    QRTDeclareClass(QRTVizSelectionTrapManager, QRTCallbackManager)
public:
    static const char* TRAP_COMPLETED() { return QRTVizSelectionTrapManagerTRAP_COMPLETEDEvt::ClassName(); }

    ~QRTVizSelectionTrapManager() override;

    // Not 0: the trap took the event, and the indicator does nothing with it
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
    virtual HRESULT UpdateLastPoint(); ///< keeps the last pixel in its view, and finds its place on the overlay
    virtual void DrawOutline() = 0;
    virtual void ResetPoints();
    virtual void RemoveSubscriptions();

    int CompleteTrap(int send); ///< subscribers may end the trap here
    HRESULT DrawOnOverlay(QRTRep* rep, int furtive);
    HRESULT UndrawFromOverlay(QRTRep* rep, int furtive);
    void DestroyOutline();

    static QRTMouseEvent* GetMouseEvent(QRTViewerEvent* event); ///< null: it comes from another device
    static QRTGraphicAttributeSet GetOutlineLook(unsigned lineType = 1, unsigned color = QRTColorEntry::Background);
    void ShowOutline(QRT2DRep* outline); ///< in place of the former one; takes it over
    void HideOutline();
    QRTMathPoint2Df GetOverlayPoint(const QRTMathPoint2Df& pixel) const;
    bool IsNear(const QRTMathPoint2Df& a, const QRTMathPoint2Df& b) const; ///< within a pick window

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

/// 1 rectangle, 2 polygon, 3 free hand; null: no such style. The caller's.
QRTVizSelectionTrapManager* QRTVizCreateSelectionTrap(int style);
