/*
 * Gathers the views, effects, textures and pass records of one frame and looks after the
 * references to them. The lists of viewpoints and shadows hold bare pointers whose references are
 * counted by hand, while effects and named textures sit in QRTRef. Clean removes what only drawing
 * needed; ForgetViewpoints and the destructor release the lists. The mutex guards the pass records
 * alone, so that passes on several threads can report at once.
 */
#include "frames/QRTFrameData.h"

#include "card/QRTVisuTexture.h"
#include "card/QRTVisuTextureCache.h"
#include "environments/QRTVisInfiniteEnvUpdateData.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTPassContainer.h"
#include "renders/QRTDataShadowMapping.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace {

// Atomic, so that frames made on different threads at the same time get different numbers.
std::atomic<std::uint32_t> lastIdentifier = 0;

} // namespace

struct QRTFrameData::PassRecord
{
    QRTVizTimerInteraction timer;
    std::unique_ptr<QRTVizDuration> duration; // null: it hasn't run
    unsigned begunChildren = 0, endedChildren = 0;
};

QRTFrameData::QRTFrameData() : _identifier(++lastIdentifier) {}

// The lists don't release their elements themselves, so it is done here by hand; the QRTRef
// members need no such help.
QRTFrameData::~QRTFrameData()
{
    ForgetViewpoints();
    ResetShadowData();
}

void QRTFrameData::Clean()
{
    EmptyVisuTextures();
    if (_highlight)
        _highlight->CleanAfterDraw();
    if (_mirroring)
        _mirroring->CleanAfterDraw();
    if (_environment)
        _environment->CleanAfterDraw();
    // The shadows themselves stay in the list until ResetShadowData; they only lose their blend
    // textures.
    for (QRTDataShadowMapping* shadow : _shadows)
        shadow->SetBlendTexture(nullptr);
    if (QRTVisuTextureCache* const cache = QRTVisuTextureCache::GetInstance())
        cache->Clean();
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTFrameData::ReleaseViewpointList(list<QRTViewpoint>& viewpoints)
{
    for (QRTViewpoint* viewpoint : viewpoints)
        viewpoint->Release();
    viewpoints.RemoveAll();
}

void QRTFrameData::ForgetViewpoints()
{
    ReleaseViewpointList(_viewpoints);
    ReleaseViewpointList(_viewpointsWithEffect);
    ReleaseViewpointList(_occlusionViewpoints);
}

void QRTFrameData::SetMainViewpointList(list<QRTViewpoint>& viewpoints)
{
    ReleaseViewpointList(_viewpoints);
    ReleaseViewpointList(_viewpointsWithEffect);
    for (QRTViewpoint* viewpoint : viewpoints) {
        // The clone comes with a reference, which the list keeps. Later changes to the original
        // don't reach the frame.
        QRTViewpoint* const snapshot = viewpoint->FullClone();
        _viewpoints.Append(snapshot);
        if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint()) {
            // The same snapshot goes into both lists, and each of them releases it once, so it
            // needs a second reference.
            snapshot->AddRef();
            _viewpointsWithEffect.Append(snapshot);
        }
    }
    // The originals are not released here: their references remain the caller's business.
    viewpoints.RemoveAll();
}

void QRTFrameData::SetOcclusionCullingViewpointList(list<QRTViewpoint>& viewpoints)
{
    ReleaseViewpointList(_occlusionViewpoints);
    // No snapshots here: the viewpoints move over with their references, and the caller is left
    // with the list that was just emptied.
    _occlusionViewpoints.Swap(viewpoints);
}

// --- How it is drawn -------------------------------------------------------------------------------------------------

void QRTFrameData::SetDynamicMode(int on, const QRTVisDynamicRenderingQualityData& quality)
{
    _isDynamic = on != 0;
    _quality = quality;
}

void QRTFrameData::SetAlgorithm(QRTPassContainerGeneral* root)
{
    _algorithm = QRTRef(root);
}

void QRTFrameData::SetMirroring(l_QRT3DMirroring* mirroring)
{
    _mirroring = QRTRef(mirroring);
}

void QRTFrameData::SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment* environment)
{
    _environment = QRTRef(environment);
    // Made once and then kept, even when the environment is set to null later.
    if (environment && !_environmentUpdate)
        _environmentUpdate = std::make_unique<QRTVisInfiniteEnvUpdateData>();
}

QRTVisInfiniteEnvUpdateData* QRTFrameData::GetInfiniteEnvUpdateData() const
{
    return _environmentUpdate.get();
}

void QRTFrameData::AddShadowData(QRTDataShadowMapping* shadow)
{
    // A shadow is listed once with one reference, which matches the single Release in
    // ResetShadowData.
    if (!shadow || _shadows.Contains(shadow))
        return;
    shadow->AddRef();
    _shadows.Append(shadow);
}

void QRTFrameData::ResetShadowData()
{
    for (QRTDataShadowMapping* shadow : _shadows)
        shadow->Release();
    _shadows.RemoveAll();
}

void QRTFrameData::SetAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight)
{
    _highlight = QRTRef(highlight);
}

// --- Textures --------------------------------------------------------------------------------------------------------

void QRTFrameData::AddVisuTexture(const char* name, QRTVisuTexture* texture)
{
    // A null texture leaves an entry without a texture, which GetVisuTexture treats like a missing
    // one.
    _textures[name] = QRTRef(texture);
}

void QRTFrameData::GetVisuTexture(const char* name, QRTVisuTexture*& out)
{
    const auto found = _textures.find(name);
    // The temporary QRTRef adds a reference and Detach passes it on, so the caller has to release
    // it.
    if (found != _textures.end() && found->second)
        out = QRTRef(found->second).Detach();
}

void QRTFrameData::RemoveVisuTexture(const char* name)
{
    _textures.erase(name);
}

void QRTFrameData::EmptyVisuTextures()
{
    _textures.clear();
}

list<QRTVisuTexture> QRTFrameData::GetAllTextures() const
{
    list<QRTVisuTexture> textures;
    for (const QRTDataShadowMapping* shadow : _shadows)
        for (const QRTDataShadowMapping::Map& map : shadow->GetMaps())
            if (map.texture)
                textures.AppendIfAbsent(map.texture.Get());
    if (QRTVisuTextureCache* const cache = QRTVisuTextureCache::GetInstance())
        cache->GetAllTextures(reinterpret_cast<void*>(_identifier), textures);
    return textures;
}

// --- Passes ----------------------------------------------------------------------------------------------------------

QRTFrameData::PassRecord& QRTFrameData::GetRecord(int pass)
{
    // Call it with the mutex held. Records are made on first use: if there are 2 places and pass 5
    // is asked for, there will be 6, of which 2 to 4 stay null. Growing moves only the pointers,
    // so a timer that GetTimer has handed out stays where it is.
    const auto place = static_cast<std::size_t>(pass);
    if (place >= _records.size())
        _records.resize(place + 1);
    if (!_records[place])
        _records[place] = std::make_unique<PassRecord>();
    return *_records[place];
}

// Makes nothing, unlike GetRecord, so asking about an unknown pass leaves no trace. It needs the
// mutex as well.
const QRTFrameData::PassRecord* QRTFrameData::FindRecord(int pass) const
{
    const auto place = static_cast<std::size_t>(pass);
    return place < _records.size() ? _records[place].get() : nullptr;
}

void QRTFrameData::GetTimer(QRTVizTimerInteraction*& out, int pass)
{
    // The lock covers finding the timer, not what the caller does with it afterwards.
    const std::lock_guard lock(_mutex);
    out = &GetRecord(pass).timer;
}

void QRTFrameData::SetVizDuration(const QRTVizDuration& duration, int pass)
{
    const std::lock_guard lock(_mutex);
    GetRecord(pass).duration = std::make_unique<QRTVizDuration>(duration);
}

HRESULT QRTFrameData::GetVizDuration(QRTVizDuration& out, int pass) const
{
    const std::lock_guard lock(_mutex);
    const PassRecord* const record = FindRecord(pass);
    // A record may exist without a duration, for instance when only its timer has been asked for.
    if (!record || !record->duration)
        return E_FAIL;
    out = *record->duration;
    return S_OK;
}

HRESULT QRTFrameData::GetNbBegunChildren(unsigned& out, int pass) const
{
    const std::lock_guard lock(_mutex);
    const PassRecord* const record = FindRecord(pass);
    // Once a record exists for any reason, the answer is S_OK with a count of 0 until one is set.
    if (!record)
        return E_FAIL;
    out = record->begunChildren;
    return S_OK;
}

HRESULT QRTFrameData::GetNbEndedChildren(unsigned& out, int pass) const
{
    const std::lock_guard lock(_mutex);
    const PassRecord* const record = FindRecord(pass);
    if (!record)
        return E_FAIL;
    out = record->endedChildren;
    return S_OK;
}

void QRTFrameData::SetNbBegunChildren(unsigned count, int pass)
{
    const std::lock_guard lock(_mutex);
    GetRecord(pass).begunChildren = count;
}

void QRTFrameData::SetNbEndedChildren(unsigned count, int pass)
{
    const std::lock_guard lock(_mutex);
    GetRecord(pass).endedChildren = count;
}
