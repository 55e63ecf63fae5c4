#pragma once

#include "command/QRTCommand.h"
#include "settings/QRTClusterSettings.h"
#include "system/QRTRef.h"
#include "system/QRTWatched.h"

#include <vector>

class QRT2DPolygonRep;
class QRT2DViewpoint;
class QRTGraphicWindow;
class QRTSupport;

/// Draws views on a cluster of displays. A driver that can do so derives its one engine from this class, which decides what
/// doesn't depend on the displays, and draws the mouse in the windows that are shown there.
class QRTClusterEngine : public QRTCommand
{
public:
    static QRTClusterEngine* GetClusterEngine(); ///< the driver's; null: it has none

    QRTClusterEngine(const QRTClusterEngine&) = delete;
    QRTClusterEngine& operator=(const QRTClusterEngine&) = delete;
    ~QRTClusterEngine() override;

    bool IsClusterAvailable() const;
    bool IsClusterActive() const;

    // How it draws. 0: what the user has set doesn't count
    bool ActivateFirstWindow(int withSettings) const;
    bool DoFrustumCulling(int withSettings) const;
    bool DoMasterRendering(int withSettings) const;
    QRTClusterPixelCullingMode GetPixelCullingMode(int withSettings) const;
    QRTClusterLODMode GetLODMode(int withSettings) const;
    bool GetStartupMouseMode(int withSettings) const;
    bool GetStartupOverlayMode(int withSettings) const;
    int GetMinNumberOfChildrenToMakeABlock() const { return _childrenOfBlock; }

    void SetClusterStereoMode(int mode, float value); ///< only where a virtual-reality system can show it
    void GetClusterStereoMode(int* mode, float* value) const;
    virtual void SetOverlayMode(int on) { _overlayMode = on != 0; }
    bool GetOverlayMode() const { return _overlayMode; }
    void SetMouseMode(int on); ///< 1: windows on the cluster show an arrow where the mouse is
    bool GetMouseMode() const { return _mouseMode; }
    virtual void SetAsGLClusterWindow(QRTSupport* support, int on);

    // What the driver does
    virtual int IsClusterWindow(QRTSupport* support) = 0; ///< is it shown on the cluster?
    virtual QRTSupport* GetClusterWindow() = 0;           ///< the one that is; null: none
    virtual void SetFullScreen(QRTSupport* support, int on) = 0;
    virtual void BeginBlock() = 0; ///< what comes belongs together, and may be kept by the displays
    virtual void EndBlock() = 0;
    virtual void BeginSphere(const float* center, float radius) = 0; ///< what comes lies in it
    virtual void EndSphere() = 0;

protected:
    QRTClusterEngine();

    void GetEnvSettings();
    void GetEnvOverrides();

    bool _isDetected;
    bool _isEnabled = true, _isRunning = false;
    bool _tracksByApplication = false, _drawsStereoByApplication = false;

private:
    struct Override // by the environment
    {
        bool isGiven = false, value = false;
    };
    struct Window // its viewpoint shows the mouse
    {
        QRTWatched<QRTGraphicWindow> window;
        QRTRef<QRT2DViewpoint> viewpoint;
    };

    void SubscribeMouse(QRTSupport* support, bool on);
    void OnMouse(const char* event, void* from, QRTNotification* notification, void* window, int);
    void ShowArrow(const Window& window);
    void HideArrow();

    bool _cullsByDefault = true;
    Override _firstWindow, _active, _available;
    int _childrenOfBlock = 0;
    int _stereoMode = 0;
    float _stereoValue = 0;
    bool _mouseMode, _overlayMode;
    std::vector<Window> _windows;
    QRT2DPolygonRep* _arrow = nullptr; // in one of them
    Window _arrowWindow;
};
