#pragma once

class QRTCacheOfDestroyedElements;
class QRTGraphicMaterial;
class QRTGraphicPrimitive;
class QRTGraphicWindow;
class QRTVisuContextManager;
class QRTVizPrimitive;
class QRTVizPrimitiveSet;
class QRTVizVertexBuffer;
class l_QRTVisFilter;

/// The one object through which frames and destructions pass.
class QRTVisualizationScheduler
{
public:
    static QRTVisualizationScheduler* GetInstance();
    void DrawRequest(QRTGraphicWindow* window); ///< many requests give one frame
    void DoDrawJob();                           ///< one step of all frames that wait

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

    /// Between the two nothing that is handed over ends. They nest.
    static void LockCachedDestructions();
    static void UnlockCachedDestructions();

    /// Made when it is asked for, and initialised.
    static QRTVisuContextManager* GetContextManager();
    static QRTVisuContextManager* IsThereAContextManager(); ///< null: nobody asked yet

    /// Where destructions wait from now on; null: nowhere. Changes nothing while they are locked.
    static void SetCacheOfDestroyedElements(QRTCacheOfDestroyedElements* cache);
};
