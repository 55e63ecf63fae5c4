/*
 * Runs the culling step of a frame on the calling thread. Execute copies the storage managers of
 * the graphics context into the frame, gathers the views that aren't empty, and has the support
 * draw them with a culling render that MakeRender sets up. Prepare must come before MakeRender,
 * which reads those managers back from the frame. For debugging, Execute also hangs the shadow
 * boxes into a main 3D view, where they stay until the drawing pass takes them out.
 */
#include "frames/QRTPassCulling.h"

#include "card/FrameTraces.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "frames/QRTFrameData.h"
#include "frames/VisSubSupportData.h"
#include "geometry/QRT2DBoundingBox.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

using namespace QRTInternal;

// The trace is made at the first call and never destroyed, so code that runs while the program
// ends can still ask it.
const QRTTrace& QRTInternal::GetShadowTrace()
{
    static const QRTTrace& trace = *new QRTTrace("VisuShadowMapping", "Shadow Mapping Debug");
    return trace;
}

QRT3DBagRep* QRTInternal::GetShadowBoxes(const QRTSupport& support, const QRTFrameData& frame)
{
    const list<QRTDataShadowMapping>& shadows = frame.GetShadowDataList();
    const bool areShown = support.GetShadowOnFlag() && GetShadowTrace().IsActive() && !shadows.IsEmpty();
    // Only the first entry's boxes are shown, however many lights there are. The emptiness test in
    // areShown keeps shadows[0] from being read in an empty list.
    return areShown ? shadows[0]->GetShadowMappingDebugRep() : nullptr;
}

QRTPassCulling::QRTPassCulling(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (support && support->GetOcclusionMode())
        _toUnlock.Append(QRTVisualizationResource::Support(support, QRTVisualizationResource::SHARE_IN_FRAME));
}

void QRTPassCulling::PreExecute(QRTFrameData* frame)
{
    QRTPass::PreExecute(frame);
    QRTVisuContext* const context = _support ? _support->GetVisuContext() : nullptr;
    if (QRTVisGPUStorageManager* const storage = context ? context->GetGPUStorageManager() : nullptr)
        storage->IncreaseFrameCounter();
}

list<QRTViewpoint> QRTPassCulling::GetShownViewpoints(const QRTFrameData& frame)
{
    list<QRTViewpoint> shown;
    // A view that is listed twice is kept once, or its scene would be walked twice.
    for (QRTViewpoint* viewpoint : frame.GetMainViewpointList())
        if (!viewpoint->IsEmpty())
            shown.AppendIfAbsent(viewpoint);
    return shown;
}

void QRTPassCulling::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    Prepare(*frame);
    list<QRTViewpoint> viewpoints = GetShownViewpoints(*frame);
    if (QRT3DBagRep* const boxes = GetShadowBoxes(*_support, *frame)) {
        // If several views pass the test below, the last one gets the boxes; without such a view
        // nothing is added.
        QRT3DViewpoint* main = nullptr;
        for (QRTViewpoint* viewpoint : viewpoints)
            if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint())
                main = static_cast<QRT3DViewpoint*>(viewpoint);
        if (main)
            main->AddRep(boxes); // until it is drawn
    }
    Cull(*frame, viewpoints);
}

void QRTPassCulling::Prepare(QRTFrameData& frame) const
{
    if (QRTVisuContext* const context = _support->GetVisuContext()) {
        frame.SetGPUStorageManager(context->GetGPUStorageManager());
        frame.SetTexturesStorageManager(context->GetTexturesStorageManager());
    }
}

/// Of a picture that is drawn tile by tile, in pixels from its upper left corner. What lies in no tile's part isn't drawn for it.
static QRT2DBoundingBox GetDrawnPart(const QRTSupport& support, const VisSubSupportData& tile)
{
    constexpr float Margin = 0.05f; // of the tile: lines are wider than the parts that they belong to
    float width, height, x, y, tileWidth, tileHeight;
    support.GetWidthAndHeight(width, height);
    tile.GetSubSupportPositionAndSize(x, y, tileWidth, tileHeight);
    const float aside = Margin * tileWidth, above = Margin * tileHeight;
    // The vertical axis is turned round, from measuring downwards to measuring upwards. Height
    // 1000 and a tile of 200 by 100 at (0, 0) give margins of 10 and 5, hence {-10, 210, 895,
    // 1005}.
    return {x - aside, x + tileWidth + aside, height - y - tileHeight - above, height - y + above};
}

std::unique_ptr<QRTCullingRender> QRTPassCulling::MakeRender(const QRTFrameData& frame) const
{
    std::unique_ptr<QRTCullingRender> render(_support->CreateCullingRender());
    if (!render)
        return nullptr;
    if (_support->AreSpritesActivated()) {
        void *colors = nullptr, *depths = nullptr;
        _support->GetSprites(&colors, &depths);
        list<QRTRepPath> sprites = _support->GetSpritesList();
        // The sprites are handed over only if GetSprites gave colors or depths; a filled list
        // alone isn't enough.
        if (colors || depths)
            render->SetSpritesRepPath(sprites);
    }
    const l_QRTVisAdvancedHighlight* const highlight = frame.GetAdvancedHighlight();
    if (highlight && highlight->ReplacesUsual())
        render->DisableMain3DHighlight();
    if (const VisSubSupportData& tile = *frame.GetSubSupportData(); tile.IsSubSupport())
        render->KeepToPart(GetDrawnPart(*_support, tile));
    render->UseOcclusion(frame.GetOcclusion());
    render->SetGPUStorageManager(frame.GetGPUStorageManager());
    render->SetTexturesStorageManager(frame.GetTexturesStorageManager());
    return render;
}

void QRTPassCulling::Cull(const QRTFrameData& frame, list<QRTViewpoint>& viewpoints) const
{
    if (const std::unique_ptr<QRTCullingRender> render = MakeRender(frame))
        _support->DrawWithRender(*render, viewpoints);
    // This stands outside the condition: the depths are spread even when no render could be made.
    QRT3DViewpoint::SpreadDepths(viewpoints, *_support);
}
