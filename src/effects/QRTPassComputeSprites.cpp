/*
 * Finds the sprites of the main views and draws these views into the support, but only when the
 * support asks for it or the look of the first view differs from the one kept in `_look`. A
 * culling render collects the sprite paths first, then a drawing render makes the picture. Both
 * run while the decoration lights are added to the views with effects, and the request flag is
 * cleared at the end.
 */
#include "effects/QRTPassComputeSprites.h"

#include "card/QRTVisuContext.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <memory>

QRTPassComputeSprites::QRTPassComputeSprites(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

QRTPassComputeSprites::Look QRTPassComputeSprites::GetLook(const QRTFrameData& frame) const
{
    // All zeros stand for no view, which is also the value Execute resets `_look` to.
    Look look{};
    const ::list<QRTViewpoint>& views = frame.Get3DViewpointWithEffectList();
    if (views.IsEmpty())
        return look;
    const auto& view = static_cast<const QRT3DViewpoint&>(*views[0]);
    std::copy_n(view.GetInverseMatrix().GetMatrix(), 16, look.begin());
    // The sign keeps the projections apart: a zoom of 0.5 is stored as 0.5, an angle of 0.5 as
    // -0.5.
    look[16] = view.GetProjectionType() == QRTParallelProjection ? view.GetZoom() : -view.GetAngle();
    look[17] = view.GetFocusDistance();
    _support->GetWidthAndHeight(look[18], look[19]);
    int place[4];
    view.GetGLViewport(place[0], place[1], place[2], place[3]);
    // Entries 20 to 23; with the two modes behind them the 26 places of Look are full, so another
    // value needs a larger array.
    std::copy_n(place, 4, &look[20]);
    look[24] = static_cast<float>(_support->GetAntiAliasingMode());
    look[25] = static_cast<float>(_support->GetViewMode());
    return look;
}

void QRTPassComputeSprites::Execute(QRTFrameData* frame)
{
    if (!_support || !frame)
        return;
    if (!_support->GetLetter()->DrawsSpritesAlone()) {
        _look = {}; // the scene may have changed when it is wanted again
        return;
    }
    const Look look = GetLook(*frame);
    if (!_support->GetUpdateSpritesMapsFlag() && look == _look)
        return;
    _look = look;
    _support->EmptySprites();
    ::list<QRTViewpoint> views = frame->GetMainViewpointList();
    QRTVisuContext* const context = _support->GetVisuContext();
    const auto prepare = [context](QRTRender& render) {
        render.SetGPUStorageManager(context ? context->GetGPUStorageManager() : nullptr);
        render.SetTexturesStorageManager(context ? context->GetTexturesStorageManager() : nullptr);
    };
    // The lights of the ambiance join the views later
    l_QRTVisInfiniteEnvironment* const environment = frame->GetInfiniteEnvironment();
    QRT3DRep* const lights = environment ? environment->GetDecoBag() : nullptr;
    // What is added here is taken out again after drawing, so nothing in between may return early.
    for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList())
        static_cast<QRT3DViewpoint*>(view)->AddRep(lights);
    if (const std::unique_ptr<QRTCullingRender> render(_support->CreateCullingRender()); render) {
        prepare(*render);
        _support->DrawWithRender(*render, views);
        ::list<QRTRepPath> sprites = render->GetSpritesRepPath();
        _support->SetSpritesList(sprites);
    }
    if (_support->SetContext()) {
        _support->Clear();
        if (const std::unique_ptr<QRTDrawRender> render(_support->CreateDrawingRender()); render) {
            prepare(*render);
            render->SetSubSupportData(*frame->GetSubSupportData());
            render->SetInfiniteEnvironment(frame->GetInfiniteEnvironment());
            _support->DrawWithRender(*render, views);
        }
        _support->UnsetContext();
    }
    _support->ResetDL(views);
    for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList())
        static_cast<QRT3DViewpoint*>(view)->RemoveRep(lights);
    // From now on an unchanged look is enough to skip the work.
    _support->SetUpdateSpritesMapsFlag(0);
}
