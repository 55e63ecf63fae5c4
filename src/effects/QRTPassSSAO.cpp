/*
 * Prepares the shade in corners for each 3D view of the frame. DrawMaps draws normals and depths
 * of one view, then runs the steps of the effect on these maps, and hands each result to the
 * QRTVisSSAO of the environment. Execute repeats that for each sample and tells the QRTVisSSAO
 * beforehand which view and sample the maps belong to.
 */
#include "effects/QRTPassSSAO.h"

#include "effects/HelperPicture.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "frames/QRTFrameData.h"
#include "looks/QRTVisColorf.h"
#include "looks/ViewModes.h"
#include "support/QRTSupport.h"

using namespace QRTInternal;

QRTPassSSAO::QRTPassSSAO(QRTSupport* support, const char* name) : QRTPass(support, name)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

void QRTPassSSAO::Execute(QRTFrameData* frame)
{
    l_QRTVisInfiniteEnvironment* const environment = _support && frame ? frame->GetInfiniteEnvironment() : nullptr;
    QRTVisSSAO* const shade = environment ? environment->GetSSAO() : nullptr;
    // Without shaded faces there is nothing to shade, so the whole pass is skipped.
    const bool showsFaces =
        _support && _support->ViewMode(QRTViewMode::Shading) && !_support->ViewMode(QRTViewMode::HidingFaces);
    if (!shade || !showsFaces || frame->Get3DViewpointWithEffectList().IsEmpty())
        return;
    HelperPicture picture(*_support, *frame);
    if (!picture)
        return;
    const std::unique_ptr<QRTDrawRender> render =
        picture.CreateRender(QRTDrawRender::NormalAlphaMap, QRTViewMode::Shading);
    if (!render)
        return;
    render->FilterDialog(1);
    const int samples = render->GetSampleCount();
    for (int sample = 0; sample < samples; ++sample) {
        render->DrawSampleInParts(sample, samples);
        // The count restarts with each sample, so a view has the same number in all of them. Two
        // views and four samples make eight sets of maps.
        unsigned number = 0;
        for (QRTViewpoint* view : frame->Get3DViewpointWithEffectList()) {
            shade->ChooseView(number++, sample);
            DrawMaps(*view, *shade, picture, *render);
        }
    }
}

/// What stands in one view throws no shade in another one that lies beside or over it.
void QRTPassSSAO::DrawMaps(QRTViewpoint& view, QRTVisSSAO& shade, HelperPicture& picture, QRTDrawRender& render) const
{
    constexpr int ColoursAndDepths = 0x4100;
    ::list<QRTViewpoint> views;
    views.Append(&view);
    _support->Clear(ColoursAndDepths, QRTVisColorf(0, 0, 0, 0)); // pixels at the rim of something get less shade
    render.SetRenderMode(QRTDrawRender::NormalAlphaMap);
    render.Draw(views, 0, 0);
    // Both maps come from the one draw above. They must be grabbed before the loop below draws
    // over the picture.
    shade.SetNormalAlphaMapTexture(picture.Grab("NormalAlphaMap", QRTTextureRGBA).Get());
    shade.SetZMapTexture(picture.Grab("ZMap", QRTTextureDepth).Get());

    // From here on the maps are all that counts: a view without a scene covers the picture with what the effect makes of them.
    ::list<QRTViewpoint> emptyViews;
    emptyViews.Append(view.Clone());
    shade.ResetStep();
    render.SetRenderMode(QRTDrawRender::OcclusionMap);
    // The last step is left out: with four steps, counted from 0, it draws 0, 1 and 2. The first
    // test keeps counts of 0 and 1 away from the subtraction.
    while (shade.GetNumStep() > 1 && shade.GetNumStep() - 1 > shade.GetStep()) {
        render.Draw(emptyViews, 0, 0);
        // The result goes to the effect before the next step begins, which can then read it.
        shade.SetSSAOMapTexture(picture.Grab("SSAOMap", shade.GetMapFormat()).Get());
        shade.NextStep();
    }
    QRTFrameData::ReleaseViewpointList(emptyViews);
}
