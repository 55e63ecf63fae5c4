/*
 * Runs the life of a window: its construction with or without a drawing area, its creation below a
 * parent, its size, its rendering context, its slaves and its end. The last reference may go on a
 * foreign thread or while windows are locked; the window then waits in a shared list until
 * DestroyLockedGraphicWindow ends it. Master and slaves hold counted references to each other,
 * which are given and taken back in pairs. A window without a drawing area goes through the same
 * methods, which then leave out what concerns the area.
 */
#include "support/QRTGraphicWindow.h"

#include "basics/GetTimeInMilliseconds.h"
#include "card/QRTVisuContextManager.h"
#include "command/QRTApplication.h"
#include "devices3d/QRTISpaceDriver.h"
#include "devices3d/QRTSpaceDetection.h"
#include "frames/QRTFrameManager.h"
#include "frames/QRTVisualizationScheduler.h"
#include "picking/QRTVizPickOptions.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/GraphicWindowFrames.h"
#include "support/GraphicWindowInput.h"
#include "support/QRTClusterEngine.h"
#include "support/QRTDefaultPickingAlgo.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/Log.h"
#include "system/QRTComponents.h"
#include "viewpoints/QRTVisuAnimationWeakRef.h"
#include "window/QRTRawInput.h"

#include <atomic>
#include <mutex>
#include <thread>

int QRTGraphicWindow::_initDone = 0;
int QRTGraphicWindow::_nb_lock = 0;
int QRTGraphicWindow::_depth = 24;

namespace {

/// Windows whose last reference went while windows were locked.
struct EndingWindows
{
    std::mutex mutex;
    list<QRTGraphicWindow> windows;

    static EndingWindows& Get()
    {
        // Allocated once and not deleted, so that a window released during static destruction
        // still finds the mutex and the list.
        static EndingWindows& ending = *new EndingWindows;
        return ending;
    }
};

/// Two threads with windows would draw each other's scenes while these change. That ends anywhere, often in the driver.
void TellOfSecondThread(bool isFirstWindow)
{
    static std::atomic<std::thread::id> owner;
    static std::atomic<bool> isTold = false;
    const std::thread::id here = std::this_thread::get_id();
    // Whichever thread makes a window while none is live becomes the owner, so ownership can move
    // once the former windows are gone. The message comes once per process, whatever happens
    // later.
    if (isFirstWindow)
        owner = here;
    else if (owner != here && !isTold.exchange(true))
        QRTInternal::QRTLog("windows",
                            "A second thread makes windows: all of them must belong to one. Others may make pictures");
}

} // namespace

QRTGraphicWindow::QRTGraphicWindow(int width, int height)
    : QRTSupport(width, height, nullptr),
      _scheduler(*QRTVisualizationScheduler::GetInstance()),
      _frames(std::make_unique<Frames>()),
      _area(std::make_unique<QRTWindowsDrawingArea>(*this)),
      _input(std::make_unique<Input>(*this)),
      _pickOptions(std::make_unique<QRTVizPickOptions>())
{
    // Must come before the count goes up: 0 here means that no other window is live.
    TellOfSecondThread(_initDone == 0);
    _pickOptions->SetPickingAlgo(new QRTDefaultPickingAlgo(*this));
    _scheduler.AddRef();
    ++_initDone;
    MakeCharacterFont();
}

// Leaves _area null, sets no picking algorithm and doesn't check the thread.
QRTGraphicWindow::QRTGraphicWindow(const QRTSupport& support)
    : QRTSupport(support),
      _scheduler(*QRTVisualizationScheduler::GetInstance()),
      _frames(std::make_unique<Frames>()),
      _input(std::make_unique<Input>(*this)),
      _pickOptions(std::make_unique<QRTVizPickOptions>())
{
    _scheduler.AddRef();
    ++_initDone;
}

QRTGraphicWindow::~QRTGraphicWindow()
{
    // The frame manager must let go first, before the parts that a frame would use are taken down.
    _scheduler.GetFrameManager()->UnregisterGW(this);
    CancelAllDelayedCall();
    EndAnimations();
    if (_spaceDriver) {
        _spaceDriver->UnregisterWindow(this);
        _spaceDriver->Release();
    }
    while (!_master && !_slaves.IsEmpty())
        RemoveSlaveWindow(_slaves[0]);
    // Gives back the reference to the master, if this window was a slave.
    SetVirtualWindow(nullptr);
    --_initDone;
    _area.reset(); // it leaves the queue of the scheduler
    // Last, because the steps above still use the scheduler.
    _scheduler.Release();
}

// Takes one reference away, but treats the last one apart. It isn't counted down here: either
// QRTSupport::Release does that at once, or the window waits in the list with its count still at
// 1.
std::uint32_t QRTGraphicWindow::Release()
{
    std::uint32_t count = _references;
    // A failed exchange loads the present count into `count`, so the loop tries again with fresh
    // numbers. From 3 it goes to 2 and answers 2; at 1 the loop is left with the count untouched.
    while (count > 1) // once the count is lower, another thread may end the window
        if (_references.compare_exchange_weak(count, count - 1, std::memory_order_acq_rel))
            return count - 1;
    const bool isOnItsThread = std::this_thread::get_id() == _thread;
    if (isOnItsThread && _nb_lock == 0)
        return QRTSupport::Release();
    {
        EndingWindows& ending = EndingWindows::Get();
        const std::lock_guard lock(ending.mutex);
        ending.windows.Append(this);
    }
    // From a foreign thread the end is posted to the application. On the window's own thread it
    // was the lock that stood in the way, so nothing is posted and the window stays listed until
    // the next DestroyLockedGraphicWindow.
    if (!isOnItsThread)
        QRTApplication::MainApplication()->Post([] {
            // Looked at again, since windows may have been locked by the time this runs. Then the
            // window simply stays in the list.
            if (_nb_lock == 0)
                DestroyLockedGraphicWindow();
        });
    return 0;
}

void QRTGraphicWindow::DestroyLockedGraphicWindow()
{
    // The list is swapped out under the mutex, and the windows end after it is free. The end of a
    // window releases others, which may enter the same list: with the mutex still held, that would
    // lock it twice on one thread.
    list<QRTGraphicWindow> windows;
    {
        EndingWindows& ending = EndingWindows::Get();
        const std::lock_guard lock(ending.mutex);
        ending.windows.Swap(windows);
    }
    for (QRTGraphicWindow* const window : windows)
        window->QRTSupport::Release();
}

void QRTGraphicWindow::Create(void* parent)
{
    if (!_area)
        return;
    float width, height;
    GetWidthAndHeight(width, height);
    // Without a parent the area isn't shown: a visible one would stand on the desktop.
    _area->Create(static_cast<CWnd*>(parent), "QRTWindowsDrawingArea", 0, 0, static_cast<int>(width),
                  static_cast<int>(height), 1, parent != nullptr);
    if (GetUpdatePassAlgoFlag() || !GetPassContainer()) // else its host has given it one
        UpdateAlgo();
    UncachePassContainer();
    AttachSpaceDriver();
}

void QRTGraphicWindow::AttachSpaceDriver()
{
    if (_spaceDriver)
        return;
    if (_area && _area->GetDevice() && _area->GetDevice()->display)
        QRTOfferSystemRawInput();
    const bool isInstalled = QRTSpaceIsDriverInstalled(nullptr);
    if (!isInstalled && !QRTSpaceIs3DMouseAttached())
        return;
    void* driver = nullptr;
    // The VR component is tried only with an installed driver. The base component stands in when
    // that gives nothing, and is the first choice when there is just a 3D mouse.
    if (isInstalled)
        QRTInstantiateComponent("QRTSpaceDriverVR", IID_QRTISpaceDriver, &driver);
    if (!driver)
        QRTInstantiateComponent("QRTSpaceDriverBase", IID_QRTISpaceDriver, &driver);
    _spaceDriver = static_cast<QRTISpaceDriver*>(driver);
    if (_spaceDriver)
        _spaceDriver->RegisterWindow(this);
}

void QRTGraphicWindow::ResizeWindow(float width, float height)
{
    float oldWidth, oldHeight;
    GetWidthAndHeight(oldWidth, oldHeight);
    // An unchanged size ends here, so listeners hear of real changes only.
    if (width == oldWidth && height == oldHeight)
        return;
    // The order matters: size first, then the area, then the hook of the derived class, and the
    // callbacks last, so that listeners find a window that has finished changing.
    SetWidthAndHeight(width, height);
    if (_area)
        _area->MoveWindow(0, 0, static_cast<int>(width), static_cast<int>(height));
    ResizeWindow();
    _input->resize.SetTimeStamp(static_cast<std::uint32_t>(GetTimeInMilliseconds()));
    DispatchCallbacks(GRAPHICWINDOW_RESIZE(), &_input->resize);
}

int QRTGraphicWindow::IsDrawDiscarded() const
{
    // Without a drawing area the answer is 0, so drawing goes on.
    return _area && !_area->IsDrawNeeded();
}

void QRTGraphicWindow::ChangeFocusMagnifier(int x, int y, int w, int h)
{
    if (_area)
        _area->ChangeFocusMagnifier(x, y, w, h);
}

int QRTGraphicWindow::GetPickWindowSize() const
{
    return QRTGetPickingWindowSize();
}

QRTVisuContext* QRTGraphicWindow::GetVisuContext()
{
    // Both are needed, the switch and a context. If the driver takes its context back while the
    // switch is on, the window falls back to the ordinary one.
    return _rendersToPixelBuffer && _pixelBufferContext ? _pixelBufferContext : QRTSupport::GetVisuContext();
}

short QRTGraphicWindow::SetContext()
{
    QRTVisuContext* const context = GetVisuContext();
    if (!context)
        return 0;
    QRTVisualizationScheduler::GetContextManager()->SetCurrentContext(context);
    return 1;
}

void QRTGraphicWindow::UnsetContext()
{
    // The context is worked out anew here, so RendertoPixelBuffer must not be called between
    // SetContext and this: another context than the one made current would be unset.
    if (QRTVisuContext* const context = GetVisuContext())
        QRTVisualizationScheduler::GetContextManager()->UnsetCurrentContext(context);
}

void QRTGraphicWindow::RendertoPixelBuffer(int on)
{
    if (_pixelBufferContext)
        _rendersToPixelBuffer = on;
}

void QRTGraphicWindow::AddSlaveWindow(QRTGraphicWindow* slave)
{
    if (!slave || slave == this || _master)
        return;
    // This reference belongs to the list; SetVirtualWindow adds one from the slave to this window.
    // RemoveSlaveWindow gives up both.
    slave->AddRef();
    _slaves.Append(slave);
    slave->SetVirtualWindow(this);
}

void QRTGraphicWindow::RemoveSlaveWindow(QRTGraphicWindow* slave)
{
    if (!slave || _master || !_slaves.Contains(slave))
        return;
    _slaves.RemoveItem(slave);
    slave->SetVirtualWindow(nullptr);
    // Comes last, because it may end the slave, whose link to this window has to be cleared
    // before.
    slave->Release();
}

void QRTGraphicWindow::SetVirtualWindow(QRTGraphicWindow* master)
{
    // The new master is counted before the former one is released. Setting the same master again
    // therefore can't bring its count to zero in between.
    if (master)
        master->AddRef();
    if (QRTGraphicWindow* const former = std::exchange(_master, master))
        former->Release();
}

QRTGraphicWindow* QRTGraphicWindow::GetSlaveWindow(int i) const
{
    return i >= 0 && i < _slaves.Size() ? _slaves[i] : nullptr;
}

void QRTGraphicWindow::SetStereoMode(int mode, float value)
{
    QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine();
    if (engine && engine->IsClusterWindow(this)) { // its displays have modes of their own
        mode = 0;
        value = 0;
    }
    QRTSupport::SetStereoMode(mode, value);
    // Slaves get the mode as changed above, so those of a cluster window are set to 0 too. Each
    // passes it on to its own slaves.
    for (QRTGraphicWindow* const slave : _slaves)
        slave->SetStereoMode(mode, value);
}
