/*
 * Finds what large parts of the scene hide, by drawing them alone and keeping the result in the
 * frame as an Occlusion. RecordOccluders fills the display lists of the first main 3D view,
 * ResetMaps empties the maps, and DrawOccluders draws the lists and builds the Occlusion.
 * QRTPassOcclusion does this in one Execute. The other two passes share the work and hand the
 * viewpoint over through the frame's occlusion culling list, so the culling one has to run first.
 */
#include "effects/QRTPassOcclusion.h"

#include "effects/QRTPassOcclusionCulling.h"
#include "effects/QRTPassOcclusionDrawing.h"
#include "frames/QRTFrameData.h"
#include "renders/Occlusion.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTOcclusionRender.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <memory>

using Resource = QRTVisualizationResource;

namespace {

/// Nothing covers anything, until the driver says so.
void ResetMaps(QRTSupport& support)
{
    // The sides halve from map to map and must stand in the order in which GetOcclusionMaps fills
    // the pointers: the first map gets 128 * 128 = 16384 floats, the last 8 * 8 = 64.
    constexpr int Sides[] = {128, 64, 32, 16, 8};
    float* maps[5];
    support.GetOcclusionMaps(&maps[0], &maps[1], &maps[2], &maps[3], &maps[4]);
    for (int i = 0; i < 5; ++i)
        std::fill_n(maps[i], Sides[i] * Sides[i], 1.f);
}

/// Of a look through the scene and of sprites the maps would tell wrong things.
bool HasMaps(const QRTSupport& support)
{
    return !support.GetSeeThruMode() && !support.GetLetter()->DrawsSpritesAlone();
}

/// Answers the view whose large parts were recorded; an empty list when there is none.
list<QRTViewpoint> RecordOccluders(QRTSupport& support, QRTFrameData& frame)
{
    const list<QRTViewpoint> viewpoints = frame.GetMainViewpointList();
    const auto isMain = [](QRTViewpoint* viewpoint) {
        return viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint();
    };
    const auto main = std::ranges::find_if(viewpoints, isMain);
    list<QRTViewpoint> shown;
    // An empty list makes the callers return before they reset the maps or touch the frame's
    // Occlusion.
    if (main == viewpoints.end() || !HasMaps(support))
        return shown;
    shown.Append(*main);
    QRTOcclusionRender render(support);
    support.DrawWithRender(render, shown);
    return shown;
}

/// With the graphics context.
void DrawOccluders(QRTSupport& support, QRTFrameData& frame, QRTViewpoint& view)
{
    // The new render belongs to this function. If there is none, the frame gets no new Occlusion.
    const std::unique_ptr<QRTDrawRender> render(support.CreateDrawingRender());
    if (!render)
        return;
    support.Clear();
    render->SetSubSupportData(*frame.GetSubSupportData());
    render->BeginDraw(view);
    for (const QRTVizElementType stream : {QRTOccluderSolids, QRTOccluderSurfaces}) {
        render->BeginDrawDL(stream);
        render->DrawDLL(view.GetFilledDisplayList(), stream);
        render->EndDrawDL(stream);
    }
    render->EndDraw(view);
    // It is built after EndDraw, while the context is still set and the picture holds the large
    // parts alone. The cast holds because RecordOccluders picks only 3D viewpoints.
    frame.SetOcclusion(std::make_shared<const QRTInternal::Occlusion>(support, static_cast<QRT3DViewpoint&>(view)));
}

} // namespace

// --- In two steps --------------------------------------------------------------------------------------------------------

QRTPassOcclusionCulling::QRTPassOcclusionCulling(QRTSupport* support, const char* name) : QRTPass(support, name) {}

void QRTPassOcclusionCulling::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    list<QRTViewpoint> recorded = RecordOccluders(*_support, *frame);
    // The frame keeps the list beyond this call, until the drawing pass reads it, so each
    // viewpoint gets a reference for that time.
    for (QRTViewpoint* viewpoint : recorded)
        viewpoint->AddRef();
    frame->SetOcclusionCullingViewpointList(recorded);
}

QRTPassOcclusionDrawing::QRTPassOcclusionDrawing(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(Resource::Context());
    _toLock.Append(Resource::Support(support, Resource::SHARE_IN_FRAME));
    _toUnlock.Append(Resource::Context());
}

void QRTPassOcclusionDrawing::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    const list<QRTViewpoint> recorded = frame->GetOcclusionCullingViewpointList();
    if (recorded.IsEmpty())
        return;
    ResetMaps(*_support);
    // When the context can't be set, the maps stay at 1 and so hide nothing.
    if (_support->SetContext()) {
        DrawOccluders(*_support, *frame, *recorded[0]);
        _support->UnsetContext();
    }
    // This stands outside the branch, so that the recorded display lists go back even if nothing
    // was drawn.
    _support->ResetDL(recorded);
}

// --- In one ----------------------------------------------------------------------------------------------------------------

QRTPassOcclusion::QRTPassOcclusion(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(Resource::Context());
    _toUnlock.Append(Resource::Context());
}

/// Its caller has set the graphics context.
void QRTPassOcclusion::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    const list<QRTViewpoint> recorded = RecordOccluders(*_support, *frame);
    if (recorded.IsEmpty())
        return;
    ResetMaps(*_support);
    DrawOccluders(*_support, *frame, *recorded[0]);
    // Only now may the display lists go, since DrawOccluders has read them.
    _support->ResetDL(recorded);
}
