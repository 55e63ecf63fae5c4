/*
 * Decides how a cluster of displays draws, by combining environment variables, user settings and
 * what the driver reports, and shows the mouse there as an arrow. Each subscribed window has an
 * entry with its own 2D viewpoint, and a mouse event in it moves the arrow into that viewpoint.
 * There is at most one arrow at a time, and _arrowWindow tells where it is. It has to be hidden
 * before it is shown elsewhere or its window is given up, as hiding needs the viewpoint that it
 * was added to.
 */
#include "support/QRTClusterEngine.h"

#include "card/QRTDriver.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "support/QRTGraphicWindow.h"
#include "system/As.h"
#include "system/QRTComponents.h"
#include "system/QRTEnvironment.h"
#include "viewers/QRTVizViewer.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRTIVrcInfo.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

using namespace QRTInternal;

static std::atomic<QRTClusterEngine*> theEngine = nullptr; // pictures on several threads ask for it

QRTClusterEngine* QRTClusterEngine::GetClusterEngine()
{
    // While the driver has no engine, each call asks it again; once there is one, it is kept until
    // its destructor clears the pointer.
    if (!theEngine)
        theEngine = DriverGetClusterEngine();
    return theEngine;
}

// The startup modes can be asked this early because they depend on the settings alone and read no
// member.
QRTClusterEngine::QRTClusterEngine()
    : _isDetected(IsOpenGLExtensionPresent("GL_Application_OpenGL_Interface") != 0),
      _mouseMode(GetStartupMouseMode(1)),
      _overlayMode(GetStartupOverlayMode(1))
{
    GetEnvSettings();
    GetEnvOverrides();
}

QRTClusterEngine::~QRTClusterEngine()
{
    HideArrow();
    // Each round shortens the list: SubscribeMouse drops entries whose window is gone before it
    // looks for the one it was given.
    while (!_windows.empty())
        SubscribeMouse(_windows.back().window.Get(), false);
    QRTClusterEngine* self = this;
    // Clears the pointer only if it names this engine. The exchange needs a local variable, as it
    // overwrites the expected value when it fails.
    theEngine.compare_exchange_strong(self, nullptr);
}

// --- The environment -------------------------------------------------------------------------------------------------

void QRTClusterEngine::GetEnvSettings()
{
    // Only the presence of these three variables counts: one set to 0 works like any other.
    _cullsByDefault = !QRTGetEnv("QRTClusterForce_DisplayIsPlanar");
    _tracksByApplication = QRTGetEnv("QRTClusterForce_KORVADoesTracking");
    _drawsStereoByApplication = QRTGetEnv("QRTClusterForce_KORVADoesStereo");
}

void QRTClusterEngine::GetEnvOverrides()
{
    const auto get = [](const char* name) {
        // The first character decides: "0" is off, "1" and "yes" are on, and so is a variable that
        // is set but empty. isGiven tells a variable set to 0 from one that isn't set.
        const char* const value = QRTGetEnv(name);
        return Override{value != nullptr, value && *value != '0'};
    };
    _firstWindow = get("QRTClusterOverride_ActivateFirstWindow");
    _active = get("QRTClusterOverride_IsClusterActive");
    _available = get("QRTClusterOverride_IsClusterAvailable");
    const char* const children = QRTGetEnv("QRTClusterOverride_MinNumberOfChildrenToMakeABlock");
    constexpr int Usual = 50;
    // Text that isn't a number gives 0 by atoi, not the usual 50.
    _childrenOfBlock = children ? std::atoi(children) : Usual;
}

bool QRTClusterEngine::IsClusterAvailable() const
{
    // The environment can replace what was detected, but not a disabled engine.
    return _isEnabled && (_available.isGiven ? _available.value : _isDetected);
}

bool QRTClusterEngine::IsClusterActive() const
{
    // A given override decides alone, even when the cluster isn't available or running.
    return _active.isGiven ? _active.value : IsClusterAvailable() && _isRunning;
}

// --- How it draws ----------------------------------------------------------------------------------------------------

/// Settings: 0 leaves it to the cluster, 1 is on, 2 off.
static bool IsOn(int withSettings, int setting, bool usual)
{
    constexpr int ByCluster = 0, Off = 2;
    // With usual = false, setting 0 gives false, 1 gives true and 2 gives false; without settings
    // the usual value holds for each of them.
    return !withSettings || setting == ByCluster ? usual : setting != Off;
}

bool QRTClusterEngine::ActivateFirstWindow(int withSettings) const
{
    // An override that isn't given has the value false, so no separate test is needed.
    return withSettings && _firstWindow.value;
}

bool QRTClusterEngine::DoFrustumCulling(int withSettings) const
{
    return IsOn(withSettings, QRTGetClusterFrustumCulling(), _cullsByDefault);
}

bool QRTClusterEngine::DoMasterRendering(int withSettings) const
{
    return IsOn(withSettings, QRTGetClusterMasterRendering(), true);
}

bool QRTClusterEngine::GetStartupMouseMode(int withSettings) const
{
    return IsOn(withSettings, QRTGetClusterStartupMouseMode(), true);
}

bool QRTClusterEngine::GetStartupOverlayMode(int withSettings) const
{
    return IsOn(withSettings, QRTGetClusterStartupOverlayMode(), true);
}

QRTClusterPixelCullingMode QRTClusterEngine::GetPixelCullingMode(int withSettings) const
{
    const QRTClusterPixelCullingMode setting = QRTGetClusterPixelCulling();
    // A user setting other than 0 wins. Otherwise the mode follows the same default as frustum
    // culling.
    return withSettings && setting ? setting : _cullsByDefault ? QRTClusterUsualCulling : QRTClusterNoCulling;
}

QRTClusterLODMode QRTClusterEngine::GetLODMode(int withSettings) const
{
    const QRTClusterLODMode setting = QRTGetClusterLODMode();
    return withSettings && setting ? setting : QRTClusterUsualLOD;
}

void QRTClusterEngine::SetClusterStereoMode(int mode, float value)
{
    constexpr int OfCluster = 2;
    void* component = nullptr;
    QRTInstantiateComponent("QRTVrcInfo", IID_QRTIVrcInfo, &component);
    const auto system = QRTRef<QRTIVrcInfo>::Take(static_cast<QRTIVrcInfo*>(component));
    // Any failure returns before the fields change, so GetClusterStereoMode goes on reporting the
    // last mode that was accepted. The system itself is switched to OfCluster whatever the mode;
    // the caller's mode and value are just remembered.
    if (!system || !system->IsAvailable(0) || FAILED(system->SetStereoMode(OfCluster)))
        return;
    _stereoMode = mode;
    _stereoValue = value;
}

void QRTClusterEngine::GetClusterStereoMode(int* mode, float* value) const
{
    if (mode)
        *mode = _stereoMode;
    if (value)
        *value = _stereoValue;
}

// --- The mouse -------------------------------------------------------------------------------------------------------

void QRTClusterEngine::SetMouseMode(int on)
{
    if (_mouseMode == (on != 0))
        return;
    _mouseMode = on != 0;
    // Affects the window that is on the cluster now; without one, SubscribeMouse just tidies its
    // list.
    SubscribeMouse(GetClusterWindow(), _mouseMode);
}

void QRTClusterEngine::SetAsGLClusterWindow(QRTSupport* support, int on)
{
    // Switching on waits for the mouse mode, but switching off always goes through, so that no
    // subscription outlasts the window's time on the cluster.
    if (!on || _mouseMode)
        SubscribeMouse(support, on != 0);
}

void QRTClusterEngine::SubscribeMouse(QRTSupport* support, bool on)
{
    // Windows can end without unsubscribing, and their watched pointers are then null. Such
    // entries go first, and so does an arrow that was left in one.
    std::erase_if(_windows, [](const Window& window) { return !window.window; });
    if (!_arrowWindow.window)
        HideArrow();
    auto* const window = As<QRTGraphicWindow>(support);
    if (!window)
        return;
    const auto found =
        std::ranges::find_if(_windows, [&](const Window& known) { return known.window.Get() == window; });
    // Already as wanted. This keeps one entry and one callback for each window, and past this
    // point found is valid when switching off.
    if (on == (found != _windows.end()))
        return;
    if (on) {
        // The window is also passed as the callback's data, by which OnMouse finds its entry.
        AddCallback(window, QRTGraphicWindow::DEVICE_ACTION(), &QRTClusterEngine::OnMouse, window);
        const auto viewpoint = QRTMake<QRT2DViewpoint>(QRTMathPoint2Df(), 1.f);
        _windows.push_back({window, viewpoint});
        const list<QRTViewpoint>& shown = window->GetListOfViewpoint();
        if (QRTVizViewer* const viewer = shown.IsEmpty() ? nullptr : shown[0]->GetVizViewer())
            viewer->AddViewpoint(viewpoint.Get(), QRTPlacedInFront);
    } else {
        RemoveCallbacks(window, QRTGraphicWindow::DEVICE_ACTION());
        // Must come before the viewpoint leaves its viewer, since hiding still undraws the arrow
        // there.
        if (_arrowWindow.viewpoint == found->viewpoint)
            HideArrow();
        // The copy keeps the viewpoint alive after its entry is erased.
        const Window left = *found;
        _windows.erase(found);
        if (QRTVizViewer* const viewer = left.viewpoint->GetVizViewer())
            viewer->RemoveViewpoint(left.viewpoint.Get());
    }
}

void QRTClusterEngine::OnMouse(const char*, void*, QRTNotification*, void* window, int)
{
    // The pointer is only compared with the known windows, never followed.
    const auto found =
        std::ranges::find_if(_windows, [&](const Window& known) { return known.window.Get() == window; });
    if (found == _windows.end())
        return;
    // ShowArrow overwrites _arrow, so the old one has to be destroyed first, even if it is in the
    // same window.
    HideArrow();
    ShowArrow(*found);
}

/// Its tip is where the mouse is.
void QRTClusterEngine::ShowArrow(const Window& in)
{
    // Pairs of x and y relative to the tip, which is the first pair.
    constexpr float Outline[] = {0,        0,       0,        -4,      0.9192f,  -3.0808f, 1.9286f,
                                 -5.5175f, 2.5378f, -5.2652f, 1.5284f, -2.8284f, 2.8284f,  -2.8284f}; // in millimetres
    constexpr int Count = std::size(Outline) / 2;
    int x = 0, y = 0;
    in.window->GetMousePosition(&x, &y);
    float width, height, tipX, tipY;
    in.window->GetWidthAndHeight(width, height);
    in.viewpoint->ComputeModelFromPixel(static_cast<float>(x), static_cast<float>(y), tipX, tipY, width, height,
                                        in.window->GetMMInSupportUnit(), in.window->GetRatioWH());
    float points[std::size(Outline)];
    for (int i = 0; i < Count; ++i) {
        // With the tip at (100, 50), the second corner (0, -4) lands at (100, 46).
        points[2 * i] = tipX + Outline[2 * i];
        points[2 * i + 1] = tipY + Outline[2 * i + 1];
    }
    QRTGraphicAttributeSet look;
    look.SetPickMode(1);
    look.SetThickness(1);
    look.SetColor(QRTColorEntry::White);
    _arrow = new QRT2DPolygonRep(points, Count, 1);
    _arrow->SetGraphicAttributeSet(look);
    // Set together with _arrow: HideArrow relies on a viewpoint being there whenever an arrow is.
    _arrowWindow = in;
    in.viewpoint->AddFurtiveRep(_arrow);
    QRTRepPath path(in.viewpoint.Get());
    path.AddRep(*_arrow);
    path.SetFurtive(1);
    // Draws the arrow alone, by its path, instead of the whole window.
    in.window->DrawRepPath(path, 0);
}

void QRTClusterEngine::HideArrow()
{
    if (!_arrow)
        return;
    // Empties _arrowWindow and keeps the viewpoint alive in a local for the steps below.
    const Window in = std::exchange(_arrowWindow, {});
    QRTRepPath path(in.viewpoint.Get());
    // Built like the path in ShowArrow, so that the same thing is undrawn.
    path.AddRep(*_arrow);
    path.SetFurtive(1);
    in.viewpoint->RemoveFurtiveRep(_arrow);
    // A window that has ended has nothing to undraw, but the arrow still leaves the viewpoint and
    // is destroyed.
    if (in.window)
        in.window->UnDrawRepPath(path);
    // Comes last, as the viewpoint and the path refer to the arrow until here.
    std::exchange(_arrow, nullptr)->Destroy();
}
