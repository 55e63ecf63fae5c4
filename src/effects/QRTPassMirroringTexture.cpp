/*
 * Draws what the mirrors of a frame reflect into one picture and hands a texture of it to the
 * frame's l_QRT3DMirroring. Execute updates the mirrors, clears, lets MarkMirrors put the number
 * of each mirror into the stencil buffer when there are several, and then calls DrawReflections
 * for the mirrored viewpoints. Pixel size, stencil mask, current number and texture are all set on
 * the one mirroring object, so the order of the steps counts. The numbers have to outlast each
 * clear up to the last draw.
 */
#include "effects/QRTPassMirroringTexture.h"

#include "card/QRTVisuContext.h"
#include "card/QRTVisuStateMachine.h"
#include "effects/HelperPicture.h"
#include "environments/l_QRT3DMirroring.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDataShadowMapping.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <bit>
#include <deque>

using namespace QRTInternal;

namespace {

// The values are sums of bits: ColoursAndDepths is 0x4000 with the 0x100 of Depths, and Everything
// adds 0x400 for the stencil buffer. A clear between two steps must not use Everything, or the
// mirror numbers are lost.
enum Part : int { Depths = 0x100, ColoursAndDepths = 0x4100, Everything = 0x4500 };

/// Bits of the stencil buffer in which each mirror has a number of its own, from 1 on. A single one needs none.
class MirrorNumbers
{
public:
    MirrorNumbers(l_QRT3DMirroring& mirroring, QRTVisuStateMachine* state, int mirrors)
        : _mirroring(mirroring), _state(state)
    {
        // Two mirrors get 2 bits, three or four get 3, five to eight get 4. The number 0 stays
        // free for pixels without a mirror, so four mirrors need room for the number 4, which is
        // 100 in binary.
        const int wanted = mirrors > 1 ? 1 + std::bit_width(static_cast<unsigned>(mirrors) - 1) : 0;
        std::uint32_t bit;
        for (int i = 0; _state && i < wanted; ++i)
            if (_state->GetStencilMaskBit(bit))
                _bits |= bit;
        _mirroring.SetStencilBitsMask(_bits);
    }
    ~MirrorNumbers()
    {
        // The mirroring object belongs to the frame and outlives this one, so it must not keep a
        // mask of bits that are given back here. Bits are taken only from an existing state
        // machine, so testing them is enough before it is used.
        _mirroring.SetStencilBitsMask(0);
        _mirroring.SetCurrentID(0);
        if (_bits)
            _state->ReleaseStencilMaskBit(_bits);
    }
    // A copy would release the same bits a second time.
    MirrorNumbers(const MirrorNumbers&) = delete;
    MirrorNumbers& operator=(const MirrorNumbers&) = delete;
    explicit operator bool() const { return _bits != 0; }

private:
    l_QRT3DMirroring& _mirroring;
    QRTVisuStateMachine* const _state;
    std::uint32_t _bits = 0;
};

// The display lists go back first, because ResetDL still needs the viewpoints that the next call
// releases.
void End(::list<QRTViewpoint>& views, QRTSupport& support)
{
    support.ResetDL(views);
    QRTFrameData::ReleaseViewpointList(views);
}

} // namespace

QRTPassMirroringTexture::QRTPassMirroringTexture(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
    _toLock.Append(QRTVisualizationResource::Support(support, QRTVisualizationResource::SHARE_IN_FRAME));
}

void QRTPassMirroringTexture::Execute(QRTFrameData* frame)
{
    l_QRT3DMirroring* const mirroring = _support && frame ? frame->GetMirroring() : nullptr;
    if (!mirroring || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    // The cast relies on this list holding 3D viewpoints alone. The mirrors are updated for its
    // first one, and the same mirrors then serve all views.
    auto& first = static_cast<QRT3DViewpoint&>(*frame->Get3DViewpointWithEffectList()[0]);
    const int mirrors = mirroring->Update(&first, frame->GetInfiniteEnvironment());
    HelperPicture picture(*_support, *frame);
    if (mirrors == 0 || !picture)
        return;
    float red, green, blue;
    _support->GetBackgroundColor(&red, &green, &blue);
    const QRTVisColorf background(red, green, blue, 1);
    // The stencil buffer is cleared too, so that marks left from before don't count as mirrors.
    _support->Clear(Everything, background);
    const QRTVisMirrorQualityData& quality = frame->GetDynamicRenderingQuality()->mirror;
    // Only a frame in dynamic mode may skip the advanced effect below, and only such a one may be
    // drawn coarsely: dynamic, sharp and coarse together give a pixel size of 2, and all else
    // gives 1.
    const bool staysSharp = frame->IsDynamicMode() && quality.isSharp;
    mirroring->SetPixelSize(staysSharp && quality.isCoarse ? 2 : 1);
    // It has to live until the reflections are drawn, since its destructor takes the mask away and
    // releases the bits.
    const MirrorNumbers numbers(*mirroring, _support->GetVisuContext()->GetStateMachine(), mirrors);
    if (numbers)
        MarkMirrors(*frame, *mirroring, picture);

    DrawReflections(*frame, *mirroring, picture, background);
    const QRTRef<QRTVisuTexture> reflections = picture.Grab("MirroringMap", QRTTextureRGBA, mirroring->GetPixelSize());
    mirroring->SetVisuTexture(reflections.Get());
    // Under this name a later pass can fetch the texture from the frame. Without an advanced
    // effect, or while the picture stays sharp, nothing is added and such a pass finds none.
    if (reflections && mirroring->IsThereAdvancedEffect() && !staysSharp)
        frame->AddVisuTexture("AdvancedMirroring", reflections.Get());
}

/// Where mirrors are seen in front of others.
void QRTPassMirroringTexture::MarkMirrors(QRTFrameData& frame, l_QRT3DMirroring& mirroring,
                                          HelperPicture& picture) const
{
    ::list<QRTViewpoint> views;
    // A view for which no mirror viewpoint can be made is left out; the others still get their
    // marks.
    for (const QRTViewpoint* view : frame.Get3DViewpointWithEffectList())
        if (QRTViewpoint* const mirrors = mirroring.CreateMirrorViewpoint(static_cast<const QRT3DViewpoint&>(*view)))
            views.Append(mirrors);
    picture.Cull(views, QRTViewMode::Shading);
    if (const auto render = picture.CreateRender(QRTDrawRender::MirrorMarks, QRTViewMode::Shading)) {
        render->SetMirroring(&mirroring);
        render->Draw(views, 0, 0);
    }
    End(views, *_support);
    // The depths of the mirrors themselves would hide the reflections drawn next. The stencil
    // buffer keeps its numbers.
    _support->Clear(Depths, QRTVisColorf(0, 0, 0, 1));
}

/// One mirror after the other, in all views, and with as many samples as the picture. Where others are seen in them, these
/// show what surrounds the scene.
void QRTPassMirroringTexture::DrawReflections(QRTFrameData& frame, l_QRT3DMirroring& mirroring, HelperPicture& picture,
                                              const QRTVisColorf& background) const
{
    const int shown = _support->GetViewMode() & QRTViewMode::AnyForm & ~QRTViewMode::Outlines;
    const auto render = picture.CreateRender(QRTDrawRender::MirroredScene, shown);
    if (!render)
        return;
    render->SetMirroring(&mirroring);
    render->SetRenderShadowStage(_support->GetShadowOnFlag());
    ::list<QRTDataShadowMapping> shadows;
    // These may be other maps than those of the main view: QRTPassShadowMap draws separate ones
    // for mirrors when it fits the maps to what is seen.
    for (QRTDataShadowMapping* const shadow : frame.GetShadowDataList())
        shadows.Append(shadow->GetForMirrors());
    render->SetShadowMappingDataList(shadows);
    const bool isMoving = frame.IsDynamicMode() || _support->GetLetter()->IsDrawnInHaste();
    // While moving, the quality may ask to reuse the display lists of the view. That saves a
    // culling for each mirror, but shows in them only what the view itself found.
    const bool keepsCulling = isMoving && frame.GetDynamicRenderingQuality()->mirror.keepsCulling;
    const bool areSeveral = mirroring[1] != nullptr;
    render->DrawSampleInParts(0, 1);
    std::deque<::list<QRTViewpoint>> shownBy; // each mirror
    // Numbers start at 1 and indices at 0, so mirror 1 is mirroring[0]; the first null ends the
    // loop. A list is added even for a mirror that no view shows, which keeps number and index in
    // step.
    for (unsigned mirror = 1; mirroring[static_cast<int>(mirror) - 1]; ++mirror) {
        mirroring.SetCurrentID(mirror);
        const QRT3DMirrorData* const current = mirroring.GetCurrentMirror();
        ::list<QRTViewpoint>& views = shownBy.emplace_back();
        for (const QRTViewpoint* view : frame.Get3DViewpointWithEffectList()) {
            const auto& view3D = static_cast<const QRT3DViewpoint&>(*view);
            // An empty part means that the mirror isn't seen in this view, and then no viewpoint
            // is made for it.
            const QRT2DBoundingBox part = current ? current->FindPartOfWindow(view3D, *_support) : QRT2DBoundingBox();
            QRT3DViewpoint* const mirrored = part.IsEmpty() ? nullptr : mirroring.CreateMirroredViewpoint(view3D);
            if (!mirrored)
                continue;
            mirrored->SetMain3DViewpoint(1);
            views.Append(mirrored);
            ::list<QRTViewpoint> alone;
            alone.Append(mirrored);
            if (areSeveral) // it has no scene yet, the surroundings alone
                render->Draw(alone, 0, 0);
            if (keepsCulling) { // what the view itself shows
                for (QRTPooledDisplayList* seen : view->GetFilledDisplayList())
                    mirrored->AddFilledDisplayList(seen);
            } else {
                picture.Cull(alone, shown, part);
            }
        }
    }
    // The surroundings of all mirrors are now in the picture. They are grabbed before the clear,
    // and serve where one mirror is seen in another; with a single mirror that can't happen.
    if (areSeveral) {
        mirroring.SetVisuTexture(picture.Grab("MirrorSurroundings", QRTTextureRGBA, mirroring.GetPixelSize()).Get());
        _support->Clear(ColoursAndDepths, background);
    }
    const int samples = render->GetSampleCount();
    // The numbers from MarkMirrors stay valid for all samples, because only colours and depths are
    // cleared in between.
    for (int sample = 0; sample < samples; ++sample) {
        if (sample > 0)
            _support->Clear(ColoursAndDepths, background);
        render->DrawSampleInParts(sample, samples);
        for (unsigned mirror = 1; mirror <= shownBy.size(); ++mirror) {
            mirroring.SetCurrentID(mirror);
            render->Draw(shownBy[mirror - 1], 0, 0);
        }
        render->EndJitteringDraw(sample);
    }
    for (::list<QRTViewpoint>& views : shownBy) {
        // Borrowed lists are taken out before End, or ResetDL would give back lists that the main
        // view still uses.
        for (QRTViewpoint* view : views)
            if (keepsCulling)
                view->ResetFilledDisplayListList(); // they are the view's
        End(views, *_support);
    }
}
