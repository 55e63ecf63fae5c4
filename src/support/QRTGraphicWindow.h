#pragma once

#pragma push_macro("Expose") // of X11's headers
#undef Expose

#include "support/QRTSupport.h"
#include "system/QRTWatched.h"

#include <memory>
#include <optional>
#include <thread>
#include <vector>

class QRTDevice;
class QRTDoubleClick;
class QRTFrameData;
class QRTFrameEvent;
class QRTISpaceDriver;
class QRTMotionEvent;
class QRTPickPathList;
class QRTPressEvent;
class QRTReleaseEvent;
class QRTVisuAnimationWeakRef;
class QRTVisualizationScheduler;
class QRTVizDuration;
class QRTVizPickOptions;
class QRTWindowsDrawingArea;
enum QRTKeybdType : std::int32_t;
enum QRTPickingStyle : std::int32_t;

/// The window of a viewer, `GetSupport()`. It draws into its drawing area, a child of your window, and
/// hears the user there. Whoever subscribes to its events hears of keys, of the mouse and of new pictures.
///
/// After a change somebody asks for a frame. Many requests in a row give one:
///
///     part->SetHighlightMode(1, 0);
///     QRTVisualizationScheduler::GetInstance()->DrawRequest(window); // or viewer->Draw()
///
/// All windows belong to one thread, which turns the application's loop; others may make pictures, see QRTDriver.h. Where
/// their last reference goes on another one, they end in the loop's next turn.
class QRTGraphicWindow : public QRTSupport
{
    QRTDeclareClass(QRTGraphicWindow, QRTCallbackManager)
public:
    QRTDeclareEvent(QRTGraphicWindow, DEVICE_ACTION) ///< the mouse or another device did something
    QRTDeclareEvent(QRTGraphicWindow, KEYBD_EVENT)   ///< a key was pressed or released: the event is a QRTKeybdEvent
    QRTDeclareEvent(QRTGraphicWindow, GRAPHICWINDOW_EXPOSE)
    QRTDeclareEvent(QRTGraphicWindow, GRAPHICWINDOW_RESIZE)
    QRTDeclareEvent(QRTGraphicWindow, GRAPHICWINDOW_SWAP)
    QRTDeclareEvent(QRTGraphicWindow, GRAPHICWINDOW_UPDATE)

    std::uint32_t Release() override; ///< while windows are locked the last one only waits for its end
    QRTCallbackManager* GetCallbackManager() override { return this; }

    // The window
    virtual void Create(void* parent); ///< the parent is a CWnd; null: the area exists only in the process
    void ResizeWindow(float width, float height);
    QRTWindowsDrawingArea* GetDrawingArea() const { return _area.get(); } ///< null in a copy of a support
    std::thread::id GetThread() const { return _thread; }                 ///< the thread on which it was made
    int IsDeprecated() const { return 0; }
    int IsDrawDiscarded() const; ///< 1: nobody could see it
    void ChangeFocusMagnifier(int x, int y, int w, int h);
    int GetPickWindowSize() const; ///< how many pixels beside the cursor still count
    void SetPickWindowSize(int) {}
    void EnableAuxiliaryWindow(int) {}
    int IsAuxiliaryWindowEnabled() const { return 0; }
    void SetWallMode(int mode) { _wallMode = mode; }
    int GetWallMode() const { return _wallMode; }

    // What the drawing area asks of the driver's window
    virtual void SetPolygonDrawingMode(int mode) = 0;
    virtual void OnAreaDestroyed() = 0;
    virtual void* ReadFrameBuffer(int buffer, int) = 0;
    virtual void Expose() = 0; ///< inside the paint bracket
    void* ReadZBuffer(int mode) override = 0;
    QRTPixelImage* GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into, int flag) override = 0;
    QRTPixelImage* GrabPixelZImage(int x, int y, int width, int height, QRTTexturePixelImage* into,
                                   int flag) override = 0;
    void SetMultiThreadCullingMode(int) override {}

    // Windows that draw in place of this one, as those of a wall do: its requests for frames go to them, and it keeps its
    // picture. Each shows its own viewpoints, with the view mode, shadows and occlusion of this one
    void AddSlaveWindow(QRTGraphicWindow* slave);    ///< itself is ignored, and any by a slave
    void RemoveSlaveWindow(QRTGraphicWindow* slave); ///< ignored by a slave
    int GetSlaveMode() const { return _master || !_slaves.IsEmpty(); }
    int GetNbSlaveWindow() const { return _slaves.Size(); }
    QRTGraphicWindow* GetSlaveWindow(int i) const; ///< null outside
    QRTGraphicWindow* GetVirtualWindow() const { return _master; }
    void SetStereoMode(int mode, float value) override; ///< also of the slaves

    // Frames
    void Swap() override; ///< drivers show the picture, this notes when
    QRTCullingRender* CreateCullingRender() override;
    void SetLastFrameData(QRTFrameData* frame);         ///< keeps how long its passes took
    void GenerateSwapEvent();                           ///< a whole frame is shown
    void GenerateUpdateEvent(int first);                ///< a frame has advanced; first: of its draw job
    const QRTVizDuration& GetFrameRateDuration() const; ///< the time between the last two pictures

    // Picking. The sizes are half the width and half the height, in pixels
    /// Windows of a size of their own bring an algorithm.
    QRTVizPickOptions& GetPickingOptions() { return *_pickOptions; }
    void Pick(QRTPickingStyle style, float x, float y, float halfWidth, float halfHeight, QRTPickPathList& hits,
              QRTRepPath* path, const float* polygon, int count, int viewMode);
    void Pick(const QRT3DViewpoint& viewpoint, QRTPickingStyle style, const QRTMathPointf& origin,
              const QRTMathDirectionf& direction, float nearDistance, float farDistance, float halfWidth,
              float halfHeight, QRTPickPathList& hits, QRTRepPath* path, int viewMode,
              bool findsBeside = false); ///< each triangle that lies in the window, also beside its middle

    // Paths drawn over the last picture, without a frame
    void DrawRepPath(QRTRepPath& path, int flag);
    void DrawRepPathes(QRTList<QRTRepPath>& paths, int flag);
    void DrawingRepPath(QRTViewpoint* viewpoint);
    void UnDrawRepPath(QRTRepPath& path);
    void UnDrawRepPathes(QRTList<QRTRepPath>& paths);
    /// Again, over the picture that RestoreRenderBuffer puts back, which is without them. Who draws some of them by these
    /// paths looks after them himself: then all stay as they are.
    void DrawFurtiveReps(const QRTList<QRTRepPath>& paths);

    // Animations, stepped with each draw job
    void AddAnimation(QRTVisuAnimationWeakRef* animation);
    void StepAnimations();
    float AlarmClockForAnimations(); ///< -1 none is left, 0 one is due, else seconds
    void AbortAllAnimations(unsigned char);

    // Where it draws
    QRTVisuContext* GetVisuContext() override;
    short SetContext() override; ///< 0: there is none
    void UnsetContext() override;
    void RendertoPixelBuffer(int on) override; ///< as long as there is a context for it

    // Devices
    void AddDevice(QRTDevice* device); ///< a mouse, a keyboard or a 3D mouse; one of each
    QRTISpaceDriver* GetSpaceDriver() const { return _spaceDriver; }

    // Input, as the drawing area and the 3D mouse tell it
    enum InputKind { IsPress = 1, IsRelease = 2, IsDoubleClick = 3 };
    void HandleMouseButtonEvent(int button, unsigned held, int kind, int x, int y);
    void HandleMouseMove(int x, int y, int held, int drawing, int isReplayed);
    void HandleMouseLeave();
    void HandleMouseWheel(float notches);
    void HandleKeyboardEvent(int key, int kind); ///< a QRTDeviceKey, pressed or released
    void OnKeybdEvent(QRTKeybdType kind, unsigned virtualKey, unsigned modifiers);
    void HandleSpaceEvent(QRT4x4Matrix& motion, int button, int isPressed, int kind); ///< 1 a motion, 2 a button

    void SendButtonPressed(const QRTPressEvent& event);
    void SendButtonReleased(const QRTReleaseEvent& event);
    void SendDoubleClicked(const QRTDoubleClick& event);
    void SendMouseMoved(const QRTMotionEvent& event);
    void SendLongButtonPressed();
    void SendLongButtonReleased();
    void SendLongMouseMoved();

    void SetLongMouseMode(int on) { _longMouseMode = on; } ///< a button held still means something of its own
    int GetLongMouseMode() const { return _longMouseMode; }
    void SendEventWhenDrawing(int on) { _sendsWhenDrawing = on; } ///< moves never say that a redraw is due
    void GetMousePosition(int* x, int* y) const;                  ///< in the drawing area; where it was when recorded
    void SetReplayMousePosition(int x, int y);                    ///< only while a recording is replayed

    /// Calls a member function of an object once, after some milliseconds. Answers an identifier; 0: there is
    /// no drawing area. An object that ends earlier must cancel the call. The end of the window cancels all.
    template <class T>
    unsigned SetDelayedCall(unsigned ms, QRTBaseUnknown* target, void (T::*method)(void*), void* argument = nullptr)
    {
        return AddDelayedCall(ms, {0, target, static_cast<DelayedMethod>(method), argument});
    }
    void CancelDelayedCall(unsigned identifier);
    void CancelAllDelayedCall();

    static int _initDone; ///< live windows
    static int _nb_lock;  ///< not 0: windows wait for their end
    static int _depth;    ///< bits of the depth buffer that viewpoints count on

protected:
    QRTGraphicWindow(int width, int height);
    explicit QRTGraphicWindow(const QRTSupport& support); ///< without drawing area
    ~QRTGraphicWindow() override;

    virtual void ResizeWindow() {} ///< after every change of size
    void SetPixelBufferContext(QRTVisuContext* context) { _pixelBufferContext = context; } ///< the driver's; null: none
    static void DestroyLockedGraphicWindow();

private:
    friend class QRTWindowsDrawingArea;
    using DelayedMethod = void (QRTBaseUnknown::*)(void*);
    struct DelayedCall
    {
        unsigned identifier;
        QRTBaseUnknown* target;
        DelayedMethod method;
        void* argument;
    };
    struct DeferredMove
    {
        int x, y;
    };
    struct Input;  // the events that it sends, each filled again for every input of its kind
    struct Frames; // the same for frames
    class OverlayModes;

    bool TakesOverlays() const;
    void DrawRecorded(QRTList<QRTViewpoint>& viewpoints);
    void EndAnimations(); // without a last step
    void SendFrameEvent(const char* name, QRTFrameEvent& event, QRTFrameData* frame);
    void SendDeviceAction(QRTNotification& event);
    template <class Event>
    void SendTranslated(Event& own, const Event& event);
    void ComputeMousePositionInVp(QRTMotionEvent& event) const;
    void RepeatMoveThatElectedNothing();
    void OnTimer(void*);
    void OnTimerMouseMove(void*);
    bool WaitsForPicture(int isDrawing);
    unsigned AddDelayedCall(unsigned ms, DelayedCall call);
    void RunDelayedCall(unsigned identifier);
    void SetVirtualWindow(QRTGraphicWindow* master);
    void AttachSpaceDriver();

    const std::thread::id _thread = std::this_thread::get_id();
    QRTVisualizationScheduler& _scheduler; // counted
    const std::unique_ptr<Frames> _frames;
    std::unique_ptr<QRTWindowsDrawingArea> _area;
    int _wallMode = 0;
    QRTVisuContext* _pixelBufferContext = nullptr;
    int _rendersToPixelBuffer = 0;

    QRTWatched<QRTDevice> _mouse, _keyboard, _space; // the viewer's, which may end while input is told
    QRTISpaceDriver* _spaceDriver = nullptr;

    const std::unique_ptr<Input> _input;
    int _longMouseMode = 0;
    int _sendsWhenDrawing = 0;
    DeferredMove _deferredMove = {};
    std::uint32_t _lastMove = 0;              // milliseconds
    std::optional<std::uint32_t> _waitsSince; // the same: a move, for a picture
    int _replayX = 0, _replayY = 0;

    const std::unique_ptr<QRTVizPickOptions> _pickOptions;
    std::vector<QRTRef<QRTVisuAnimationWeakRef>> _animations;
    std::vector<DelayedCall> _delayedCalls;
    unsigned _longPressCall = 0, _mouseMoveCall = 0;

    QRTGraphicWindow* _master = nullptr; // whose picture this one shows; counted
    QRTList<QRTGraphicWindow> _slaves;   // counted
};

#pragma pop_macro("Expose")
