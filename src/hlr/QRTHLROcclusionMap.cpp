/*
 * Finds the bodies that show no pixel, and takes them out of the list. RunOcclusionMap sets up a
 * picture and a clone of the view, records each instance through NumberRender in a colour that is
 * its number, and then draws the picture part by part. FindSeen turns the pixels of each part back
 * into numbers and strikes these from the bodies presumed gone. Bodies are removed only after
 * every part was drawn and read; on failure the list stays as it was.
 */
#include "card/QRTDriver.h"
#include "clipping/QRTVisFilter.h"
#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTOutlineCullingRender.h"
#include "images/QRTPixelImage.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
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

namespace {

/// Highlights are left out: they would take the place of the numbers.
class NumberRender : public QRTOutlineCullingRender
{
public:
    using QRTOutlineCullingRender::QRTOutlineCullingRender;
    void InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode) override
    {
        // The begin and the end of a highlight are masked together, or an end would come without
        // its begin.
        constexpr int Highlights = QRTInheritance::Highlight | QRTInheritance::End(QRTInheritance::Highlight);
        QRTOutlineCullingRender::InheritAttributes(attributes, mode & ~Highlights);
    }
};

} // namespace

/// Cut as it is in the view. False: this can't be done.
bool QRTHLRDisplayList::DrawInstance(QRTCullingRender& render, const Instance& instance, std::uint32_t number)
{
    // All filters are made before the first is pushed, so that a failure leaves the render as it
    // was.
    std::vector<QRTRef<QRTVisFilter>> filters;
    if (instance.volumes)
        for (QRTVisHLRClippingVolume* volume : *instance.volumes) {
            QRTVisFilter* filter = nullptr;
            QRT3DBoundingSphere sphere;
            const HRESULT result = volume->ComputeEquivalentFilter(filter, sphere);
            // Taken before the test, so that it is released on failure too.
            filters.push_back(QRTRef<QRTVisFilter>::Take(filter));
            if (FAILED(result) || !filter)
                return false;
        }
    for (const QRTRef<QRTVisFilter>& filter : filters)
        render.PushFilter(filter.Get());
    constexpr int Kinds = QRTInheritance::Color | QRTInheritance::Alpha;
    QRTGraphicAttributeSet look;
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    // The lowest byte goes into red: 0x010203 gives red 3, green 2, blue 1. FindSeen puts them
    // together in the same order.
    look.SetColorRGBA(number & 0xFF, number >> 8 & 0xFF, number >> 16, 255);
    render.InheritAttributes(&look, Kinds);
    QRTRender* const placed = render.PushMatrix(instance.position);
    instance.rep->Draw(*placed, 0);
    render.PopMatrix(placed);
    render.InheritAttributes(&look, QRTInheritance::End(Kinds));
    // Popped in reverse order, the last one pushed first.
    for (std::size_t i = filters.size(); i-- > 0;)
        render.PopFilter(filters[i].Get());
    return true;
}

/// A scene that takes little room in the view, or has all of it there, fills the map: else small parts show no pixel.
static void FillView(QRT3DViewpoint& view, const QRT3DBoundingSphere& scene, float width, float height, QRTSupport& map)
{
    constexpr float LittleShare = 0.05f;
    const float density = map.GetMMInSupportUnit(), ratio = map.GetRatioWH(), radius = scene.GetRadius();
    const QRTMathPointf center = scene.GetCenter();
    QRTMathPoint2Df middle, side;
    view.ComputePixelFromModel(center, middle, width, height, density, ratio);
    // A point one radius to the right of the centre tells how many pixels the sphere reaches.
    view.ComputePixelFromModel(center + QRTMathVectorf(view.GetRightDirection()) * radius, side, width, height, density,
                               ratio);
    const float reach = std::ceil(side.x - middle.x);
    const bool isInside =
        middle.x + reach <= width && middle.x >= reach && middle.y >= reach && middle.y + reach <= height;
    // In a map of 1000 by 1000 the limit is 50000: a scene that reaches 224 pixels and sticks out
    // keeps the view, one that reaches 223 gets a new one.
    if (!isInside && reach * reach >= LittleShare * width * height)
        return;
    if (view.GetProjectionType() == QRTParallelProjection)
        return view.Reframe(width, height, density, ratio, scene);
    const QRTMathVectorf way = center - view.GetOrigin();
    // The eye stays where it is, as another place would change what hides what; only direction and
    // angle change. A radius of 1 at a distance of 2 gives 30 degrees, and a map twice as high as
    // wide makes it 60. With the eye inside the sphere no angle holds it, and the view stays.
    if (const float distance = way.Length(); radius < distance) {
        const float angle = std::asin(radius / distance) * 180 / std::numbers::pi_v<float>;
        view.SetSightDirection(QRTMathDirectionf(way));
        view.SetAngle(height > width ? angle * height / width : angle);
    }
}

namespace {

/// A length that is divided evenly, into pieces that the driver can draw at once.
struct Division
{
    // Both divisions round up. A length of 2500 with at most 1024 gives 3 pieces of 834, which
    // reach 2 beyond the end. The size needs the count, so count has to be declared first.
    Division(int length, int most) : count((length + most - 1) / most), size((length + count - 1) / count) {}

    int count, size;
};

/// A picture of the view as if it had this size, of which each part is drawn by itself.
QRTRef<QRTSupport> MakeMap(const QRTSupport& support, QRTPixelImage& part, int width, int height, float scale)
{
    auto map = QRTRef<QRTSupport>::Take(createSupport(const_cast<QRTSupport*>(&support), &part));
    if (!map)
        return map;
    map->SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
    // White is no instance's number. Smoothing, jittering and lighting are off because a mixed or
    // shaded colour would be read as the number of another body.
    map->SetBackgroundColor(1, 1, 1);
    map->SetAntiAliasingMode(0);
    map->SetNbJitteringSamples(0);
    map->DisableLighting(0);
    map->SetCullingPrecision(0);
    map->SetSagPrecision(support.GetSagPrecision() * scale); // the same triangles as in the view
    map->SetSeeThruMode(0);
    map->SetViewMode(AnyForm, 0);
    map->SetViewMode(Shading | Edges, 1);
    return map;
}

void FindSeen(const QRTPixelImage& part, std::vector<bool>& isGone)
{
    int width, height;
    part.GetSize(width, height);
    const unsigned char* pixel = part.GetPixelsToRead();
    // Three bytes make a pixel: 5, 0, 0 is number 5 and clears entry 4. The white background is
    // larger than any count that RunOcclusionMap admits, and so falls out.
    for (std::int64_t i = std::int64_t{width} * height; i-- > 0; pixel += 3)
        if (const std::uint32_t number = pixel[0] | pixel[1] << 8 | pixel[2] << 16;
            0 < number && number <= isGone.size())
            isGone[number - 1] = false;
}

} // namespace

HRESULT QRTHLRDisplayList::RunOcclusionMap(const QRTSupport* support, const QRT3DViewpoint* viewpoint, unsigned size)
{
    if (!support || !viewpoint || NbInstances() > MostInstances)
        return E_FAIL;
    // A single body has no other that could hide it.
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
    const float scale = size ? static_cast<float>(size) / static_cast<float>(height) : 1;
    if (size) {
        // The width is scaled while height still holds the old value: 1920 by 1080 with a size of
        // 540 becomes 960 by 540. The product is formed in 64 bits, as it may exceed an int.
        width = std::max(1, static_cast<int>(static_cast<std::int64_t>(width) * size / height));
        height = static_cast<int>(size);
    }
    int mostWidth = 0, mostHeight = 0;
    GetMaxPBufferSize(mostWidth, mostHeight);
    if (mostWidth < 1 || mostHeight < 1)
        mostWidth = mostHeight = 512;
    const Division columns(width, mostWidth), rows(height, mostHeight);
    // Declared before the map that draws into it, so that it outlives the map.
    const auto part = QRTMake<QRTPixelImage>(columns.size, rows.size, QRTPixelsRGB);
    const QRTRef<QRTSupport> map = MakeMap(*support, *part, width, height, scale);
    if (!map || !map->SetContext())
        return E_FAIL;
    const auto unset = [](QRTSupport* drawn) { drawn->UnsetContext(); };
    // Unsets the context on each way out, before the map is released.
    const std::unique_ptr<QRTSupport, decltype(unset)> context(map.Get());

    // FillView may turn and reframe the view, which must not reach the caller's.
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
    bool isWhole = true;
    {
        const std::lock_guard walk(QRTCullingRender::GetWalkLock());
        NumberRender render(*map);
        render.BeginDraw(*view);
        for (std::uint32_t i = 0; i < NbInstances() && isWhole; ++i)
            isWhole = DrawInstance(render, _instances[i], i + 1);
        render.EndDraw(*view);
    }
    const std::unique_ptr<QRTDrawRender> render(map->CreateDrawingRender());
    render->DisableLighting(1);
    render->SetAllElementInZMode(1);
    // All count as gone until a pixel shows their number.
    std::vector<bool> isGone(NbInstances(), true);
    for (int i = 0; i < columns.count * rows.count && isWhole; ++i) {
        VisSubSupportData place(columns.size, rows.size);
        place.SetAsSubSupport(columns.count * rows.count > 1);
        // Parts run row by row: with 3 columns, part 4 lies in column 1 of row 1.
        place.SetSubSupportPositionAndSize(static_cast<float>(i % columns.count * columns.size),
                                           static_cast<float>(i / columns.count * rows.size),
                                           static_cast<float>(columns.size), static_cast<float>(rows.size));
        render->SetSubSupportData(place);
        map->Clear();
        render->Draw(views, 0, 0);
        isWhole = map->GrabPixelImage(0, 0, columns.size, rows.size, part.Get(), 0) != nullptr;
        if (isWhole)
            FindSeen(*part, isGone);
    }
    map->ResetDL(views);
    // Bodies seen only in parts that weren't read would still count as gone, so nothing may be
    // removed here.
    if (!isWhole)
        return E_FAIL;
    RemoveInstances(isGone);
    return S_OK;
}
