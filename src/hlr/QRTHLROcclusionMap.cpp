#include "card/QRTDriver.h"
#include "clipping/QRTVisFilter.h"
#include "hlr/QRTHLRDisplayList.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <numbers>

using namespace QRTInternal;

// Each instance is drawn in a colour of its own: its number, from 1 on.

static constexpr std::uint32_t MostInstances = 0xFFFFFE; // white is the background

/// Cut as it is in the view.
void QRTHLRDisplayList::DrawInstance(QRTCullingRender& render, const Instance& instance, std::uint32_t number)
{
    std::vector<QRTRef<QRTVisFilter>> filters;
    if (instance.volumes)
        for (QRTVisHLRClippingVolume* volume : *instance.volumes) {
            QRTVisFilter* filter = nullptr;
            QRT3DBoundingSphere sphere;
            volume->ComputeEquivalentFilter(filter, sphere);
            if (filter)
                render.PushFilter(filters.emplace_back(QRTRef<QRTVisFilter>::Take(filter)).Get());
        }
    constexpr int Kinds = QRTInheritance::Color | QRTInheritance::Alpha;
    QRTGraphicAttributeSet look;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(number & 0xFF, number >> 8 & 0xFF, number >> 16, 255);
    render.InheritAttributes(&look, Kinds);
    QRTRender* const placed = render.PushMatrix(instance.position);
    instance.rep->Draw(*placed, 0);
    render.PopMatrix(placed);
    render.InheritAttributes(&look, QRTInheritance::End(Kinds));
    for (std::size_t i = filters.size(); i-- > 0;)
        render.PopFilter(filters[i].Get());
}

/// A scene that takes little room in the view, or has all of it there, fills the map: else small parts show no pixel.
static void FillView(QRT3DViewpoint& view, const QRT3DBoundingSphere& scene, float width, float height, QRTSupport& map)
{
    constexpr float LittleShare = 0.05f;
    const float density = map.GetMMInSupportUnit(), ratio = map.GetRatioWH(), radius = scene.GetRadius();
    const QRTMathPointf center = scene.GetCenter();
    QRTMathPoint2Df middle, side;
    view.ComputePixelFromModel(center, middle, width, height, density, ratio);
    view.ComputePixelFromModel(center + QRTMathVectorf(view.GetRightDirection()) * radius, side, width, height, density,
                               ratio);
    const float reach = std::ceil(side.x - middle.x);
    const bool isInside =
        middle.x + reach <= width && middle.x >= reach && middle.y >= reach && middle.y + reach <= height;
    if (!isInside && reach * reach >= LittleShare * width * height)
        return;
    if (view.GetProjectionType() == QRTParallelProjection)
        return view.Reframe(width, height, density, ratio);
    const QRTMathVectorf way = center - view.GetOrigin();
    if (const float distance = way.Length(); radius < distance) {
        const float angle = std::asin(radius / distance) * 180 / std::numbers::pi_v<float>;
        view.SetSightDirection(QRTMathDirectionf(way));
        view.SetAngle(height > width ? angle * height / width : angle);
    }
}

HRESULT QRTHLRDisplayList::RunOcclusionMap(const QRTSupport* support, const QRT3DViewpoint* viewpoint, unsigned size)
{
    if (!support || !viewpoint || NbInstances() > MostInstances)
        return E_FAIL;
    if (NbInstances() < 2)
        return S_OK;
    int x, y, width, height;
    viewpoint->GetGLViewport(x, y, width, height);
    if (width < 1 || height < 1) {
        float wholeWidth, wholeHeight;
        support->GetWidthAndHeight(wholeWidth, wholeHeight);
        width = static_cast<int>(wholeWidth);
        height = static_cast<int>(wholeHeight);
    }
    if (width < 1 || height < 1)
        return E_FAIL;
    if (size) {
        width = std::max(1, static_cast<int>(static_cast<std::int64_t>(width) * size / height));
        height = static_cast<int>(size);
    }
    const auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB);
    const auto map = QRTRef<QRTSupport>::Take(createSupport(const_cast<QRTSupport*>(support), image.Get()));
    if (!map || !map->SetContext())
        return E_FAIL;
    const auto unset = [](QRTSupport* drawn) { drawn->UnsetContext(); };
    const std::unique_ptr<QRTSupport, decltype(unset)> context(map.Get());
    map->SetBackgroundColor(1, 1, 1);
    map->SetAntiAliasingMode(0);
    map->SetNbJitteringSamples(0);
    map->DisableLighting(1);
    map->SetCullingPrecision(0);
    map->SetViewMode(AnyForm, 0);
    map->SetViewMode(Shading | Edges, 1);

    const auto view =
        QRTRef<QRTViewpoint>::Take(const_cast<QRT3DViewpoint*>(viewpoint)->FullClone()); // it measures its scene
    view->SetGLViewport(0, 0, 0, 0);
    QRT3DBoundingSphere scene;
    for (const Instance& instance : _instances)
        if (instance.rep->IsA3DRep()) {
            QRT3DBoundingSphere sphere = static_cast<const QRT3DRep*>(instance.rep)->GetBoundingElement();
            scene += sphere *= instance.position;
        }
    if (scene.HasFinitePart() && !scene.HasInfinitePart())
        FillView(static_cast<QRT3DViewpoint&>(*view), scene, static_cast<float>(width), static_cast<float>(height),
                 *map);
    list<QRTViewpoint> views;
    views.Append(view.Get());
    {
        const std::lock_guard walk(QRTCullingRender::GetWalkLock());
        const std::unique_ptr<QRTCullingRender> render(map->CreateCullingRender());
        render->BeginDraw(*view);
        for (std::uint32_t i = 0; i < NbInstances(); ++i)
            DrawInstance(*render, _instances[i], i + 1);
        render->EndDraw(*view);
    }
    map->Clear();
    const std::unique_ptr<QRTDrawRender> render(map->CreateDrawingRender());
    render->DisableLighting(1);
    render->Draw(views, 0, 0);
    map->ResetDL(views);
    if (!map->GrabPixelImage(0, 0, width, height, image.Get(), 0))
        return E_FAIL;

    std::vector<bool> isGone(NbInstances(), true);
    const unsigned char* pixel = image->GetPixelsToRead();
    for (std::int64_t i = std::int64_t{width} * height; i-- > 0; pixel += 3)
        if (const std::uint32_t number = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
            0 < number && number <= isGone.size())
            isGone[number - 1] = false;
    RemoveInstances(isGone);
    return S_OK;
}
