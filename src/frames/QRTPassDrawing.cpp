/*
 * Clears, draws and shows the picture, with one more pass that only gives display lists back. The
 * constructors list what is to be locked and unlocked for each pass; without a support they list
 * nothing. The drawing pass fills its render from the frame, so the culling must have put the
 * storage managers there before. The swap pass cleans the frame and then shows the result.
 */
#include "frames/QRTPassDrawing.h"

#include "card/FrameTraces.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTPassClear.h"
#include "frames/QRTPassResetDL.h"
#include "frames/QRTPassSwap.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <memory>

// The passes that touch the picture. They have the graphics context to themselves; the support belongs to the frame from
// the drawing to the swap.

using Resource = QRTVisualizationResource;

QRTPassClear::QRTPassClear(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    SetDisplayTimeFlag(0);
    if (!support)
        return;
    _toLock.Append(Resource::Context());
    _toUnlock.Append(Resource::Context());
    _toUnlock.Append(Resource::Support(support, Resource::NO_SHARE));
}

void QRTPassClear::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    int stereo;
    float value;
    _support->GetStereoMode(&stereo, &value);
    // In stereo this pass leaves the picture as it is.
    if (!stereo)
        _support->Clear();
}

QRTPassDrawing::QRTPassDrawing(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(Resource::Context());
    // The support is locked here but isn't in this pass's list for unlocking, so the lock outlasts
    // the drawing; QRTPassSwap lists the support instead.
    _toLock.Append(Resource::Support(support, Resource::SHARE_IN_FRAME));
    _toUnlock.Append(Resource::Context());
}

void QRTPassDrawing::Execute(QRTFrameData* frame)
{
    if (!_support || !frame || !_support->SetContext())
        return;
    // The unique_ptr doesn't own the support: its deleter merely unsets the context, on every way
    // out once SetContext has succeeded.
    const auto unset = [](QRTSupport* support) { support->UnsetContext(); };
    const std::unique_ptr<QRTSupport, decltype(unset)> context(_support);

    list<QRTViewpoint> viewpoints = frame->GetMainViewpointList();
    // If there is no render nothing is drawn, but the steps after this block are still taken.
    if (const std::unique_ptr<QRTDrawRender> render(_support->CreateDrawingRender()); render) {
        render->SetSubSupportData(*frame->GetSubSupportData());
        render->SetGPUStorageManager(frame->GetGPUStorageManager());
        render->SetTexturesStorageManager(frame->GetTexturesStorageManager());
        render->SetInfiniteEnvironment(frame->GetInfiniteEnvironment());
        render->SetMirroring(frame->GetMirroring());
        render->SetAdvancedHighlight(frame->GetAdvancedHighlight());
        if (_support->GetShadowOnFlag())
            render->SetRenderShadowStage(1);
        render->SetShadowMappingDataList(frame->GetShadowDataList());
        if (frame->IsDynamicMode() || _support->GetLetter()->IsDrawnInHaste())
            render->DeactivateFSAA();
        _support->GetLetter()->SetOutlinesExact(0); // as in views without hidden lines
        _support->DrawWithRender(*render, viewpoints);
    }
    // With blended shadows the display lists stay filled beyond this pass. Otherwise they are
    // given back here, after the drawing that plays them.
    const bool isDrawnAgain = _support->GetShadowOnFlag() && _support->GetShadowVersion() == QRTShadowBlended;
    if (!isDrawnAgain)
        _support->ResetDL(viewpoints);
    // This undoes the AddRep in QRTPassCulling::Execute. It must follow the drawing, or the boxes
    // would be gone before they were seen.
    if (QRT3DBagRep* const boxes = QRTInternal::GetShadowBoxes(*_support, *frame))
        for (QRTViewpoint* viewpoint : viewpoints)
            if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint())
                static_cast<QRT3DViewpoint*>(viewpoint)->RemoveRep(boxes);
}

QRTPassResetDL::QRTPassResetDL(QRTSupport* support, const char* name) : QRTPass(support, name) {}

void QRTPassResetDL::Execute(QRTFrameData* frame)
{
    if (_support && frame)
        _support->ResetDL(frame->GetMainViewpointList());
}

QRTPassSwap::QRTPassSwap(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    SetDisplayTimeFlag(0);
    if (!support)
        return;
    _toLock.Append(Resource::Context());
    _toUnlock.Append(Resource::Context());
    _toUnlock.Append(Resource::Support(support, Resource::NO_SHARE));
}

void QRTPassSwap::Execute(QRTFrameData* frame)
{
    if (!frame)
        return;
    // The frame is cleaned even if it must not be swapped or there is no support.
    frame->Clean();
    if (_support && !frame->GetDoNotSwapFlag())
        _support->Swap();
}
