#include "effects/QRTPassShadowMap.h"

#include "card/FrameTraces.h"
#include "card/QRTVisuContextManager.h"
#include "card/QRTVisuTexture.h"
#include "clipping/FilterChanges.h"
#include "effects/LightPicture.h"
#include "effects/LightView.h"
#include "effects/MeasureParts.h"
#include "frames/QRTFrameData.h"
#include "frames/QRTVisualizationScheduler.h"
#include "renders/QRTDataShadowMapping.h"
#include "reps3d/QRT3DBagRepWithBox.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"

#include <algorithm>
#include <limits>

using namespace QRTInternal;

QRTPassShadowMap::QRTPassShadowMap(QRTSupport* support, const char* name, int light)
    : QRTPass(support, name), _light(light)
{
    if (!support)
        return;
    _toLock.Append(QRTVisualizationResource::Context());
    _toUnlock.Append(QRTVisualizationResource::Context());
}

namespace {

QRT3DViewpoint* FindMainView(const list<QRTViewpoint>& views)
{
    const auto found = std::ranges::find_if(views, [](const QRTViewpoint* view) {
        return view->Is3D() && static_cast<const QRT3DViewpoint*>(view)->IsMain3DViewpoint();
    });
    return found == views.end() ? nullptr : static_cast<QRT3DViewpoint*>(*found);
}

/// The corners of all parts that are seen. A planet behind a satellite would leave that no shadows: what begins so much farther
/// away than the target doesn't count.
std::vector<QRTMathPointf> CollectSeen(const QRT3DViewpoint& view, const std::vector<QRT3DBagRepWithBox::Part>& parts,
                                       const QRTMathPointf (&frustum)[8])
{
    constexpr float Farthest = 1000; // times the distance of the target, or of the first part behind it
    struct Seen
    {
        float distance;
        std::vector<QRTMathPointf> corners;
    };
    std::vector<Seen> seen;
    for (const QRT3DBagRepWithBox::Part& part : parts) {
        Seen& added = seen.emplace_back(std::numeric_limits<float>::max(), CutPart(part, frustum));
        for (const QRTMathPointf& corner : added.corners)
            added.distance = std::min(added.distance, (corner - view.GetOrigin()) * view.GetSightDirection());
    }
    std::ranges::sort(seen, {}, &Seen::distance);
    std::vector<QRTMathPointf> corners;
    for (const Seen& part : seen)
        if (part.distance <= Farthest * std::max(view.GetFocusDistance(), seen[0].distance))
            corners.insert(corners.end(), part.corners.begin(), part.corners.end());
    return corners;
}

/// What a light has to reach, and what may throw shadows on it from outside.
struct LitScene
{
    std::vector<QRTMathPointf> points;
    std::vector<QRT3DBagRepWithBox::Part> throwing;
};

LitScene CollectScene(const QRTSupport& support, QRT3DBagRepWithBox& scene, QRT3DViewpoint& view)
{
    if (support.GetLightViewFitting() == QRTFitWhatIsSeen) {
        float width, height;
        support.GetWidthAndHeight(width, height);
        view.SetNearFar(width, height, support.GetMMInSupportUnit());
        QRTMathPointf seen[8];
        view.GetAbsoluteFrustum(seen, width, height, support.GetMMInSupportUnit(), support.GetRatioWH());
        return {CollectSeen(view, MeasureParts(support, scene, view.IsShowSpace()), seen), scene.GetParts()};
    }
    const float* const box = MeasureBox(support, scene);
    if (!box)
        return {};
    if (support.GetLightViewFitting() != QRTFitSphereOfScene)
        return {GetCorners(box), {}};
    const QRT3DBoundingSphere& sphere = scene.GetBoundingElement();
    const QRTMathPointf middle = sphere.GetCenter();
    const float radius = sphere.GetRadius();
    const float around[] = {middle.x - radius, middle.y - radius, middle.z - radius,
                            middle.x + radius, middle.y + radius, middle.z + radius};
    return {GetCorners(around), {}};
}

/// The groups in which a light stands carry it along. One that stands in several throws the shadow of the first.
QRT4x4Matrix GetWayToScene(const QRTRep& light)
{
    QRT4x4Matrix toScene;
    for (const QRTRep* group = light.GetRepParents(0); group; group = group->GetRepParents(0))
        if (const auto* const bag = As<QRT3DBagRep>(group); bag && bag->GetMatrix())
            toScene = toScene * *bag->GetMatrix();
    return toScene;
}

QRTRef<QRTVisuTexture> MakeTexture(int size)
{
    auto texture = QRTRef<QRTVisuTexture>::Take(
        QRTVisualizationScheduler::GetContextManager()->CreateVisuTexture(size, size, QRTTextureDepth));
    if (!texture)
        return nullptr;
    QRTVisuTextureParameters parameters;
    parameters.SetTextureWrapping(0, QRTTextureClampToBorder); // beyond the map there is light
    parameters.SetTextureWrapping(1, QRTTextureClampToBorder);
    parameters.SetZMapFlag(1);
    texture->SetTextureParameters(parameters);
    return texture;
}

/// The edges of what the light sees, for who looks for faults.
void ShowEdges(const QRT3DViewpoint& light, float side, QRT3DBagRep& shown)
{
    constexpr int Edges[][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                                {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    constexpr unsigned Colour = 2;
    QRTMathPointf corners[8];
    light.GetAbsoluteFrustum(corners, side, side, 0, 1);
    QRT3DBoundingSphere everywhere;
    everywhere.SetInfinite();
    for (const auto& [from, to] : Edges) {
        QRT3DLineRep* const edge = QRT3DLineRep::CreateRep(corners[from], corners[to]);
        edge->SetColor(Colour);
        edge->SetBoundingElement(everywhere);
        shown.AddChild(*edge);
    }
}

} // namespace

void QRTPassShadowMap::Execute(QRTFrameData* frame)
{
    const list<QRTDataShadowMapping>* const shadows = _support && frame ? &frame->GetShadowDataList() : nullptr;
    QRTDataShadowMapping* const shadow = shadows && _light < shadows->Size() ? (*shadows)[_light] : nullptr;
    const QRT3DLightSourceRep* const light = shadow ? shadow->GetLightSource() : nullptr;
    if (!light)
        return;
    QRTLightSourceMode mode;
    light->GetMode(mode);
    QRT3DBagRepWithBox* const scene = _support->GetShadowingRep();
    const bool followsView = mode != QRTLightOfScene || _support->GetLightViewFitting() == QRTFitWhatIsSeen;
    QRT3DViewpoint* const view = FindMainView(frame->GetMainViewpointList());
    const QRTDataShadowMapping::Scene shown{scene ? scene->CountChanges() : 0, filterChanges,
                                            !view || view->IsShowSpace()};
    const bool isOld = followsView || shadow->GetLightModificationFlag() || !shadow->GetShadowTextureToModify() ||
                       (scene && !scene->GetBoundingBox()) || !shadow->ShowsScene(shown);
    const bool drawsToBack = _support->GetDrawBuffer() == 0;
    if (isOld && scene && view && drawsToBack && _support->GetShadowOnFlag()) {
        if (!DrawMap(*frame, *view, *shadow))
            return; // the next frame tries again
        shadow->RecordScene(shown);
    }
    shadow->RecordLightPosition();
    _support->UpdateLightShadowData(shadow);
}

bool QRTPassShadowMap::DrawMap(QRTFrameData& frame, QRT3DViewpoint& view, QRTDataShadowMapping& shadow)
{
    const QRT3DLightSourceRep& light = *shadow.GetLightSource();
    QRTLightSourceMode mode;
    light.GetMode(mode);
    const LitScene scene = CollectScene(*_support, *_support->GetShadowingRep(), view);
    const QRTRef<QRT3DViewpoint> lightView = MakeLightView(
        light, mode == QRTLightOfScene ? GetWayToScene(light) : view.GetMatrix(), scene.points, scene.throwing);
    shadow.SetNothingInLightFlag(!lightView);
    if (!lightView)
        return true;
    if (GetShadowTrace().IsActive()) {
        shadow.CreateShadowMappingDebugRep();
        const auto side = static_cast<float>(_support->GetShadowMapSize());
        ShowEdges(*lightView, side, *shadow.GetShadowMappingDebugRep());
    }
    lightView->GetBag().AddChild(view.GetBag());
    lightView->SetShowSpace(view.IsShowSpace());
    lightView->SetMain3DViewpoint(1);

    LightPicture picture(*_support, frame, _support->GetShadowMapSize());
    if (!picture.Begin())
        return false;
    const int size = picture.GetSize();
    const auto side = static_cast<float>(size);
    QRT4x4Matrix projection;
    lightView->ComputeProjectionMatrix(side, side, 1, projection);
    shadow.SetProjectionMatrix(projection);
    shadow.SetModelviewMatrix(lightView->GetInverseMatrix());

    _support->SetShadowOffset();
    picture.Draw(*lightView, QRTDrawRender::LightDepth, frame.GetInfiniteEnvironment());
    _support->UnsetShadowOffset();

    QRTRef<QRTVisuTexture> texture(shadow.GetShadowTextureToModify());
    int width = 0, height = 0;
    if (texture)
        texture->GetDimension(width, height);
    if (width != size) {
        texture = MakeTexture(size);
        shadow.SetShadowTexture(texture.Get());
    }
    _support->GrabZToTexture(0, 0, size, size, texture.Get());
    return true;
}
