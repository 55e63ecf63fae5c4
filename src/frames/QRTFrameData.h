#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "basics/list.h"
#include "environments/QRTVisDynamicRenderingQualityData.h"
#include "frames/VisSubSupportData.h"
#include "system/QRTRef.h"
#include "system/QRTString.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

class QRTDataShadowMapping;
class QRTPassContainerGeneral;
class QRTRep;
class QRTViewpoint;
class QRTVisGPUStorageManager;
class QRTVisTexturesStorageManager;
class QRTVisuTexture;
class QRTVizDuration;
class QRTVizTimerInteraction;
class l_QRT3DMirroring;
class l_QRTVisAdvancedHighlight;
class l_QRTVisInfiniteEnvironment;
struct QRTVisInfiniteEnvUpdateData;

namespace QRTInternal {
class Occlusion;
}

/// What the passes of one frame share, on whatever threads they run: the views as they were when the frame was prepared,
/// what effects leave for each other, and how long each pass took.
class QRTFrameData : public QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTFrameData, QRTVizBaseIUnknown)
public:
    QRTFrameData();
    QRTFrameData(const QRTFrameData&) = delete;
    QRTFrameData& operator=(const QRTFrameData&) = delete;
    ~QRTFrameData() override;

    std::uint64_t GetFrameID() const { return _identifier; } ///< from 1 on
    void Clean();                                            ///< removes what was needed only while the frame was drawn

    // Views. Lists that are handed out hold no references
    void SetMainViewpointList(QRTList<QRTViewpoint>& viewpoints); ///< takes snapshots of them, and empties the list
    QRTList<QRTViewpoint> GetMainViewpointList() const { return _viewpoints; }
    const QRTList<QRTViewpoint>& Get3DViewpointWithEffectList() const { return _viewpointsWithEffect; }
    void SetOcclusionCullingViewpointList(QRTList<QRTViewpoint>& viewpoints); ///< takes them over
    QRTList<QRTViewpoint> GetOcclusionCullingViewpointList() const { return _occlusionViewpoints; }
    void SetOcclusion(std::shared_ptr<const QRTInternal::Occlusion> occlusion) { _occlusion = std::move(occlusion); }
    const QRTInternal::Occlusion* GetOcclusion() const { return _occlusion.get(); } ///< null: nothing is hidden
    static void ReleaseViewpointList(QRTList<QRTViewpoint>& viewpoints);
    void ForgetViewpoints(); ///< the frame is over

    // How it is drawn
    void SetDynamicMode(int on, const QRTVisDynamicRenderingQualityData& quality);
    int IsDynamicMode() const { return _isDynamic; } ///< something moves
    QRTVisDynamicRenderingQualityData* GetDynamicRenderingQuality() { return &_quality; }
    void SetDirect() { _isDirect = true; }
    bool IsDirect() const { return _isDirect; } ///< somebody waits for its picture: nothing is left to a later frame
    void SetDoNotSwapFlag(short on) { _doNotSwap = on; }
    short GetDoNotSwapFlag() const { return _doNotSwap; }
    void SetSubSupportData(const VisSubSupportData& data) { _subSupport = data; }
    VisSubSupportData* GetSubSupportData() { return &_subSupport; }
    const VisSubSupportData* GetSubSupportData() const { return &_subSupport; }
    void SetGPUStorageManager(QRTVisGPUStorageManager* manager) { _gpuStorageManager = manager; }
    QRTVisGPUStorageManager* GetGPUStorageManager() const { return _gpuStorageManager; }
    void SetTexturesStorageManager(QRTVisTexturesStorageManager* manager) { _texturesStorageManager = manager; }
    QRTVisTexturesStorageManager* GetTexturesStorageManager() const { return _texturesStorageManager; }
    void SetAlgorithm(QRTPassContainerGeneral* root);
    QRTPassContainerGeneral* GetAlgorithm() const { return _algorithm.Get(); }

    // Surroundings and screen effects; null: none
    void SetMirroring(l_QRT3DMirroring* mirroring);
    l_QRT3DMirroring* GetMirroring() const { return _mirroring.Get(); }
    void SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment* environment);
    l_QRTVisInfiniteEnvironment* GetInfiniteEnvironment() const { return _environment.Get(); }
    QRTVisInfiniteEnvUpdateData* GetInfiniteEnvUpdateData() const; ///< null: there never was an environment
    void SetAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight);
    l_QRTVisAdvancedHighlight* GetAdvancedHighlight() const { return _highlight.Get(); }
    void SetZSpriteMap(QRTVisuTexture* map) { _depthSprites = map; }
    QRTVisuTexture* GetZSpriteMap() const { return _depthSprites; }
    void SetFrameSpriteMap(QRTVisuTexture* map) { _colourSprites = map; }
    QRTVisuTexture* GetFrameSpriteMap() const { return _colourSprites; }
    void AddShadowData(QRTDataShadowMapping* shadow); ///< ignores null, and shadows that it has already
    void ResetShadowData();
    const QRTList<QRTDataShadowMapping>& GetShadowDataList() const { return _shadows; }
    void SetDebuggingRep(QRTRep* rep) { _debuggingRep = rep; }
    QRTRep* GetDebuggingRep() const { return _debuggingRep; }

    // Textures that one pass leaves for another
    void AddVisuTexture(const char* name, QRTVisuTexture* texture); ///< in place of a former one of that name
    /// Adds a reference for the caller. Without such a texture `out` stays as it is.
    void GetVisuTexture(const char* name, QRTVisuTexture*& out);
    void RemoveVisuTexture(const char* name);
    void EmptyVisuTextures();
    QRTList<QRTVisuTexture> GetAllTextures() const; ///< of its shadows, and what the shared cache keeps for this frame

    // Passes, by their identifiers
    void GetTimer(QRTVizTimerInteraction*& out, int pass);
    void SetVizDuration(const QRTVizDuration& duration, int pass);
    HRESULT GetVizDuration(QRTVizDuration& out, int pass) const; ///< E_FAIL: it hasn't run, out stays
    HRESULT GetNbBegunChildren(unsigned& out, int pass) const;   ///< E_FAIL: nothing is known of it, out stays
    HRESULT GetNbEndedChildren(unsigned& out, int pass) const;
    void SetNbBegunChildren(unsigned count, int pass);
    void SetNbEndedChildren(unsigned count, int pass);

    void Drop() { _isDropped = true; } ///< a pass failed, or the window has gone: no further pass runs
    bool IsDropped() const { return _isDropped; }

private:
    struct PassRecord;
    PassRecord& GetRecord(int pass);
    const PassRecord* FindRecord(int pass) const;

    const std::uint64_t _identifier;
    QRTList<QRTViewpoint> _viewpoints, _viewpointsWithEffect, _occlusionViewpoints; // each with references
    std::shared_ptr<const QRTInternal::Occlusion> _occlusion;
    int _isDynamic = 0;
    QRTVisDynamicRenderingQualityData _quality;
    bool _isDirect = false;
    short _doNotSwap = 0;
    std::atomic<bool> _isDropped = false;
    VisSubSupportData _subSupport;
    QRTVisGPUStorageManager* _gpuStorageManager = nullptr;
    QRTVisTexturesStorageManager* _texturesStorageManager = nullptr;
    QRTRef<QRTPassContainerGeneral> _algorithm;

    QRTRef<l_QRT3DMirroring> _mirroring;
    QRTRef<l_QRTVisInfiniteEnvironment> _environment;
    std::unique_ptr<QRTVisInfiniteEnvUpdateData> _environmentUpdate;
    QRTRef<l_QRTVisAdvancedHighlight> _highlight;
    QRTList<QRTDataShadowMapping> _shadows; // with references
    QRTVisuTexture *_depthSprites = nullptr, *_colourSprites = nullptr;
    QRTRep* _debuggingRep = nullptr;
    std::map<QRTString, QRTRef<QRTVisuTexture>> _textures;

    mutable std::mutex _mutex; // for the records
    std::vector<std::unique_ptr<PassRecord>> _records;
};
