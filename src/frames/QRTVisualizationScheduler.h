#pragma once

#include "system/QRTRef.h"

#include <atomic>
#include <memory>

class QRTCacheOfDestroyedElements;
class QRTFrameManager;
class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTGraphicWindow;
class QRTSupport;
class QRTVisuContextManager;
class QRTVizPrimitive;
class QRTVizPrimitiveSet;
class QRTVizResourcePool;
class QRTVizVertexBuffer;
class l_QRTVisFilter;

/// The one object through which frames and destructions pass. It lives while there are graphic windows.
class QRTVisualizationScheduler
{
public:
    QRTVisualizationScheduler(const QRTVisualizationScheduler&) = delete;
    QRTVisualizationScheduler& operator=(const QRTVisualizationScheduler&) = delete;

    /// Makes the object on first use. It is valid only as long as somebody holds a reference.
    static QRTVisualizationScheduler* GetInstance();
    unsigned AddRef(); ///< the first caller gets 1
    unsigned Release();

    void DrawRequest(QRTGraphicWindow* window);          ///< many requests give one frame
    void DoDrawJob();                                    ///< one step of all frames that wait
    void Draw(QRTSupport*) {}                            ///< supports without a window draw themselves
    void LockDrawRequest(int on) { _isDrawLocked = on; } ///< requests are dropped meanwhile
    int IsDrawLocked() const { return _isDrawLocked; }
    void SetNewAlgoOnGW(QRTGraphicWindow* window); ///< builds its tree of passes anew

    QRTFrameManager* GetFrameManager() const { return _frameManager.get(); }
    QRTVizResourcePool* GetResourcePool() const { return _resourcePool.get(); }
    short GetMultithreadFlag() const { return _isMultithreaded; } ///< 1: more than one processor works for us
    void SetMultithreadFlag(short on) { _isMultithreaded = on; }

    // Who gives up something that a frame may still read hands it over here. 1: it is destroyed after the frame.
    // 0: the caller destroys it at once. From any thread.
    static int DestroyGP(QRTGraphicPrimitive* primitive);
    static int DestroyMaterial(QRTGraphicMaterial* material);
    static int DestroyVizPrimitive(QRTVizPrimitive* primitive);
    static int DestroyPrimitiveSet(QRTVizPrimitiveSet* set);
    static int DestroyVertexBuffer(QRTVizVertexBuffer* buffer);
    static int DestroyMallocedFloat(float* values);
    static int DestroyNewedFloat(float* values);
    static int DestroyFilter(l_QRTVisFilter* filter);

    /// Between these two calls nothing that was handed over is destroyed. Unlock as often as you lock.
    static void LockCachedDestructions();
    static void UnlockCachedDestructions();

    /// Sets the place where things wait until they are destroyed; null: they don't wait. Does nothing while destructions are
    /// locked.
    static void SetCacheOfDestroyedElements(QRTCacheOfDestroyedElements* cache);
    void ManageCurrentDestroyedCache(); ///< what is destroyed from now on waits for the frames that are under way

    /// Makes and initialises the manager on first use.
    static QRTVisuContextManager* GetContextManager();
    static QRTVisuContextManager* IsThereAContextManager(); ///< null: nobody has asked for one yet

private:
    QRTVisualizationScheduler();
    ~QRTVisualizationScheduler();
    static QRTRef<QRTCacheOfDestroyedElements> GetCacheForFrames();

    std::atomic<unsigned> _references = 0;
    std::atomic<short> _isMultithreaded;
    int _isDrawLocked = 0;
    const std::unique_ptr<QRTVizResourcePool> _resourcePool; // outlives the frames
    const std::unique_ptr<QRTFrameManager> _frameManager;
};
