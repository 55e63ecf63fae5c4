#pragma once

#include "basics/list.h"
#include "mathematics/QRTMathTypes.h"
#include "system/QRTEventSubscriber.h"

class QRTDLPool;
class QRTIndicator;
class QRTPooledDisplayList;
class QRTRep;
class QRTViewer;
class QRTViewport;
class QRTVizViewer;

namespace QRTInternal {
struct WindowFit;
}

enum QRTVPPriority : std::int32_t;

/// What a view shows, and from where. Each change sends VIEWPOINT_MODIFIED. Between
/// BeginModification and EndModification(1) it is sent once, for all changes.
///
/// The four floats of a drawing area are, in this order, its width and height in pixels, the pixels per millimetre, and
/// the ratio of a pixel's width to its height.
class QRTViewpoint : public QRTEventSubscriber
{
    QRTDeclareClass(QRTViewpoint, QRTEventSubscriber)
public:
    QRTDeclareEvent(QRTViewpoint, VIEWPOINT_MODIFIED)
    QRTDeclareEvent(QRTViewpoint, VIEWPOINT_DESTROYED)
    QRTDeclareEvent(QRTViewpoint, VIEWPOINT_ANIMATION_STARTED)
    QRTDeclareEvent(QRTViewpoint, VIEWPOINT_ANIMATION_STOPED)

    QRTViewpoint();
    explicit QRTViewpoint(float zoom);
    QRTViewpoint(const QRTViewpoint& other);            ///< with a viewport of its own, without bags and display lists
    QRTViewpoint& operator=(const QRTViewpoint& other); ///< zoom and bounds, not the ratio
    ~QRTViewpoint() override;

    virtual unsigned char Is3D() const;
    virtual float GetZoom() const;
    virtual void SetZoom(const float& zoom) = 0;
    virtual float GetMinimumZoomBound() const;
    virtual float GetMaximumZoomBound() const;
    virtual void SetZoomBounds(float a, float b); ///< the smaller and the larger one, in any order
    virtual void BeginModification();
    virtual void EndModification(int notify); ///< 0: nobody hears of the changes since BeginModification
    virtual void StartAnimation(void* requester);
    virtual void StopAnimation(void* requester);
    virtual void Reframe(float width, float height, float pixelsPerMillimetre, float ratio) = 0;
    virtual void CreateViewportFrom(float x, float y, float halfWidth, float halfHeight, float width, float height,
                                    float pixelsPerMillimetre, float ratio) = 0;
    virtual void CreateViewport(float width, float height, float pixelsPerMillimetre, float ratio) = 0;

    /// A snapshot: camera and optics, written into what the storage holds, or made when it is null. It has no bags, pool,
    /// display lists or subscriptions of its own, and ends with the storage.
    virtual QRTViewpoint* Clone(QRTViewpoint** storage) const = 0;
    virtual QRTViewpoint* Clone() const = 0; ///< the copy shows no reps
    virtual QRTViewpoint* FullClone() = 0;   ///< the copy shows the same reps

    virtual void Stretch(int x1, int y1, int x2,
                         int y2); ///< the rectangle of pixels fills the view; in 3D, as far away as the target
    virtual QRTPooledDisplayList* GetPooledDisplayList();
    virtual QRTDLPool* GetDisplayListPool(); ///< made on first use
    virtual void ComputeModelFromPixel(float x, float y, QRTMathPointf& nearPoint, QRTMathPointf& farPoint, float width,
                                       float height, float pixelsPerMillimetre, float ratio) const = 0;
    virtual void ComputePixelFromModel(const QRTMathPointf& point, QRTMathPoint2Df& pixel, float width, float height,
                                       float pixelsPerMillimetre, float ratio) const = 0;
    /// The model length of a pixel; in 3D at the distance 1 from the eye, and in parallel views that of the target counts.
    virtual float GetScaleFactor(float width, float height, float pixelsPerMillimetre, float ratio) const = 0;
    virtual int SizeOf() const = 0;
    virtual void Modify();
    virtual void AttachIndicator(QRTIndicator* indicator);

    // What is shown: the children of the viewpoint's bags, or an empty list
    QRTList<QRTRep>& GetRepList() const;
    QRTList<QRTRep>& GetFurtiveRepList() const;
    QRTList<QRTRep>& GetHighlightRepList() const;
    QRTList<QRTRep>& GetDialogRepList() const;
    void SetRepList(QRTList<QRTRep>* reps);
    void SetFurtiveRepList(QRTList<QRTRep>* reps);
    int IsEmpty() const;
    void RefreshBoundingElement();

    QRTViewport* GetViewport() const;
    void SetViewport(QRTViewport* viewport); ///< the old one isn't released
    QRTVizViewer* GetVizViewer() const;
    void SetViewer(QRTVizViewer* viewer);
    QRTViewer* GetViewer() const;
    QRTIndicator* GetIndicator() const;
    void ResetIndicator();
    void AttachDefaultIndicator();
    int IsDefaultIndicatorAttached() const;

    float GetRatioWH() const;
    void SetRatioWH(float ratio);
    int IsAnimated() const;
    int IsInitDone() const;
    int IsStretched() const;
    void SetStretched(int stretched);
    int GetPrintingState() const;
    void SetPrintingState(int state);
    void GetGLViewport(int& x, int& y, int& width,
                       int& height) const; ///< its part of the window, from the bottom, over other views; 0: all of it
    void SetGLViewport(int x, int y, int width, int height); ///< in pixels; a viewer that gets the view forgets it
    const QRTInternal::WindowFit* GetWindowFit() const { return _windowFit; } ///< null: it shows the same in every size
    void SetWindowFit(const QRTInternal::WindowFit* fit) { _windowFit = fit; }
    int GetPriority() const; ///< from -1000 to 1000: higher ones are drawn later
    void SetPriority(QRTVPPriority priority);
    /// The list of rendering styles that the view shows, 0 to 3; negative: none. A view with styles is a shaded one, also where
    /// the window shows lines alone, and only parts with a style may have edges.
    int GetPLMViewMode() const;
    void SetPLMViewMode(int mode);
    int IsShowSpace() const;
    void SetShowSpace(int show);
    int IsMalloced() const; ///< 0: a snapshot, which ends with its storage
    void IsMalloced(int owned);

    // The display lists of a frame: taken from the pool, filled, played, given back
    QRTPooledDisplayList* GetPooledDisplayList3D(unsigned channel);
    QRTPooledDisplayList* GetPooledDisplayList2D(unsigned channel);
    QRTPooledDisplayList* GetDisplayListToFill() const;
    void SetDisplayListToFill(QRTPooledDisplayList* displayList);
    const QRTList<QRTPooledDisplayList>& GetFilledDisplayList() const;
    void AddFilledDisplayList(QRTPooledDisplayList* displayList);
    void ResetFilledDisplayListList();
    void SetDisplayListPool(QRTDLPool* pool); ///< shares it
    void UnreferenceViewpointFromManager();

protected:
    void StoreZoom(float zoom); ///< as it is
    void DispatchStamped(const char* event);

    /// Between a pixel of the view's part of the window and the one that shows the same in a view of the whole window.
    void MapToWholeWindow(float& x, float& y, float width, float height) const;
    void MapFromWholeWindow(float& x, float& y, float width, float height) const;

    /// What a viewpoint shows: the children of its bags, which derived viewpoints own.
    void SetRepLists(QRTList<QRTRep>* reps, QRTList<QRTRep>* furtive, QRTList<QRTRep>* highlighted,
                     QRTList<QRTRep>* dialog);
    void CopyView(const QRTViewpoint& source); ///< for snapshots: all that a render reads, without viewport and bags

private:
    void DispatchModified();
    void GiveBackDisplayLists();
    void UseAnimationViewMode();
    void RestoreViewMode();

    float _zoom = 1, _ratio = 1;
    float _minimumZoom = 1e-10f, _maximumZoom = 1e10f;
    std::int32_t _modificationDepth = 0, _animationCount = 0;
    bool _isChanged = false, _isInitDone = false, _isStretched = false, _hasDefaultIndicator = false;
    bool _ownsItself = true;
    std::int32_t _showSpace = 1, _printingState = 1, _priority = 0, _plmViewMode = -1;
    std::int32_t _savedViewMode = 0;                      // of the support, while an animation draws in a lighter one
    std::int32_t _x = 0, _y = 0, _width = 0, _height = 0; // in the window

    QRTList<QRTRep>*_reps = nullptr, *_furtiveReps = nullptr, *_highlightedReps = nullptr, *_dialogReps = nullptr;
    QRTDLPool* _pool = nullptr;
    QRTPooledDisplayList* _displayListToFill = nullptr;
    QRTList<QRTPooledDisplayList> _filledDisplayLists;
    QRTViewport* _viewport = nullptr;
    QRTVizViewer* _viewer = nullptr;
    QRTIndicator* _indicator = nullptr;
    const QRTInternal::WindowFit* _windowFit = nullptr;
};
