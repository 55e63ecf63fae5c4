#include "basics/Prefetch.h"
#include "picking/QRTPickingRender.h"
#include "renders/SceneCamera.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRTSheetPacker.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafOrder.h"
#include "reps3d/QRTLeafPacker.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace QRTInternal;

// Which children of a bag does the window meet? Their spheres stand side by side in the blocks that culling keeps, so that
// hardly a child is asked itself.

namespace {

constexpr float Rounding = 1e-5f;

/// Tells which of four spheres at a time meet the window. Most lie beside the strip that goes through it from one side of the
/// view to the other, and that takes a single product to see.
class WindowSieve
{
public:
    using Row = QRTFourSpheres::Row;

    WindowSieve(const SceneCamera& camera, const QRTMathPointf& near, const QRTMathPointf& far, float halfSize)
        : _sieve(camera, 0)
    {
        const QRTMathVectorf ray = far - near;
        const QRTMathVectorf axis =
            std::abs(ray.x) < std::abs(ray.y) ? QRTMathVectorf(1, 0, 0) : QRTMathVectorf(0, 1, 0);
        QRTMathVectorf across = ray ^ axis;
        across.Normalize();
        const auto fill = [](float value) { return Row{value, value, value, value}; };
        _x = fill(across.x);
        _y = fill(across.y);
        _z = fill(across.z);
        _d = fill(-(across * QRTMathVectorf(near)));
        _halfSize = fill(halfSize);
    }

    /// Calls `use` with the numbers of the spheres that meet the window, of the fours from first to end.
    template <class Use>
    void ForEachSeen(const QRTSphereArray& spheres, std::size_t first, std::size_t end, Use use) const
    {
        const std::vector<QRTFourSpheres>& fours = spheres.GetFours();
        for (std::size_t i = first; i < end; ++i) {
            const QRTFourSpheres& four = fours[i];
            const Row distance = four.x * _x + four.y * _y + four.z * _z + _d;
            const Row reach = four.radius + _halfSize;
            if (!IsAnyOf((distance <= reach) & (distance >= -reach)))
                continue;
            const auto hidden = _sieve.GetHidden(four);
            for (std::uint32_t lane = 0; lane < 4; ++lane)
                if (!hidden[lane])
                    use(static_cast<std::uint32_t>(4 * i) + lane);
        }
    }
    template <class Use>
    void ForEachSeen(const QRTSphereArray& spheres, Use use) const
    {
        ForEachSeen(spheres, 0, spheres.GetFours().size(), use);
    }

private:
    static bool IsAnyOf(QRTFourSpheres::Mask mask)
    {
        using Halves = long long __attribute__((vector_size(sizeof mask)));
        const Halves halves = reinterpret_cast<Halves>(mask);
        return (halves[0] | halves[1]) != 0;
    }

    const SceneCamera::Sieve _sieve;
    Row _x, _y, _z, _d, _halfSize;
};

class Choice
{
public:
    Choice(const QRT3DBagRep& bag, const SceneCamera& camera, const WindowSieve& sieve,
           std::vector<std::uint32_t>& chosen)
        : _bag(bag), _camera(camera), _sieve(sieve), _chosen(chosen)
    {}

    /// The children of a wide bag are packed page by page, and then the bag's own block has none.
    void Choose(QRTLeafPacker& packer)
    {
        const QRTLeafBlock& block = packer.GetBlock(_bag);
        if (!packer.GetPage(_bag, 0)) {
            QRTLeafPacker* const all = &packer;
            constexpr std::size_t Many = 256; // fewer are looked through as fast
            if (block.count + block.others.size() < Many || !ChooseInOrder(packer, 0, {&all, 1}))
                ChooseFrom(packer);
        } else {
            std::vector<QRTLeafPacker*> pages;
            const std::vector<QRTLeafBlock::Other>& others = block.others;
            for (std::size_t first = 0; first < others.size(); first += QRTLeafOrder::MostPages) {
                pages.clear();
                for (std::size_t i = first; i < std::min(first + QRTLeafOrder::MostPages, others.size()); ++i)
                    pages.push_back(others[i].packer);
                if (!ChooseInOrder(packer, first / QRTLeafOrder::MostPages, pages))
                    for (QRTLeafPacker* const page : pages)
                        ChooseFrom(*page);
            }
        }
        std::ranges::sort(_chosen);
        _chosen.erase(std::ranges::unique(_chosen).begin(), _chosen.end());
    }

private:
    bool ChooseInOrder(QRTLeafPacker& packer, std::size_t number, std::span<QRTLeafPacker* const> pages)
    {
        const QRTLeafOrder* const order = packer.GetOrders().Get(_bag, number, pages, packer.GetEditCount());
        if (!order)
            return false;
        const auto test = [this](const QRTSphereArray& spheres, std::size_t first, std::size_t end, auto use) {
            _sieve.ForEachSeen(spheres, first, end, use);
        };
        order->ForEachSeen(test, [this](std::uint32_t place) { _chosen.push_back(place); });
        return true;
    }

    void ChooseFrom(QRTLeafPacker& packer)
    {
        const QRTLeafBlock& block = packer.GetBlock(_bag);
        const std::uint32_t first = packer.GetFirstChild();
        if (block.count && !_camera.IsOutside(block.bounds.center, block.bounds.outerRadius))
            _sieve.ForEachSeen(block.spheres,
                               [&](std::uint32_t leaf) { _chosen.push_back(first + block.kinds->places[leaf]); });
        if (!block.others.empty())
            _sieve.ForEachSeen(packer.GetPickSpheres().GetOfOthers(_bag, block, first),
                               [&](std::uint32_t other) { _chosen.push_back(first + block.others[other].place); });
    }

    const QRT3DBagRep& _bag;
    const SceneCamera& _camera;
    const WindowSieve& _sieve;
    std::vector<std::uint32_t>& _chosen;
};

} // namespace

/// The pages of a sheet know where each child draws. Those that are visited in each frame are so here, too.
bool QRTPickingRender::ChooseOnSheet(const QRT2DBagRep& bag, std::vector<std::uint32_t>& chosen)
{
    const auto sections = bag.GetPacker().GetDrawnSections(bag, *_support);
    if (sections.empty() || (!_viewport2D && !_viewport3D))
        return false;
    float left = 0, right = 0, bottom = 0, top = 0;
    if (_viewport2D)
        _viewport2D->GetParameter(&left, &right, &bottom, &top);
    const float rounding = Rounding * std::max({-left, right, -bottom, top}), size = (right - left + top - bottom) / 2;
    const float millimetre = GetMMFromModelRatio();
    const auto isOutside = [&](const QRTSheetPage::Extent& extent) {
        const float margin = rounding + extent.reach * size + extent.millimetres * millimetre;
        if (_viewport2D)
            return extent.xMax < left - margin || extent.xMin > right + margin || extent.yMax < bottom - margin ||
                   extent.yMin > top + margin;
        if (extent.millimetres > 0)
            return false; // in space nobody asks how far that is
        return extent.xMax < extent.xMin || IsOutside3DViewport(QRT3DBoundingSphere(
                                                QRT2DBoundingBox(extent.xMin, extent.xMax, extent.yMin, extent.yMax)));
    };
    for (const QRTSheetPacker::Section& section : sections)
        for (std::uint32_t i = 0; i < section.count; ++i)
            if (!section.page || !isOutside(section.page->children[i]))
                chosen.push_back(section.first + i);
    return true;
}

/// Of a bag that has few. What isn't a plain bag may draw anywhere.
void QRTPickingRender::ChooseFromFew(const QRTList<QRTRep>& children, std::vector<std::uint32_t>& chosen)
{
    PrefetchFirst(children, sizeof(QRT3DRep));
    std::uint32_t place = 0;
    for (const QRTRep* const child : children) {
        const bool isPlain = child->GetMetaObject() == QRT3DBagRep::MetaObject();
        if (!isPlain || !IsOutside3DViewport(static_cast<const QRT3DBagRep&>(*child).GetBoundingElement()))
            chosen.push_back(place);
        ++place;
    }
}

/// A little wider than the window, by what is lost when spheres move from frame to frame.
bool QRTPickingRender::ChooseChildren(QRTRep& parent, std::vector<std::uint32_t>& chosen)
{
    constexpr int Many = 64;
    if (LooksOutsideOfWindow() || !showSpace)
        return false;
    if (const QRTList<QRTRep>& children = *parent.GetChildren(); children.Size() < Many) {
        if (!_viewport3D || !parent.IsA3DRep())
            return false;
        ChooseFromFew(children, chosen);
        return true;
    }
    if (parent.GetMetaObject() == QRT2DBagRep::MetaObject())
        return ChooseOnSheet(static_cast<const QRT2DBagRep&>(parent), chosen);
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (!_viewport3D || !view || parent.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    const float margin = Rounding * (QRTMathVectorf(_whole.near).Length() + QRTMathVectorf(_whole.far).Length());
    QRT3DViewport window = *_viewport3D;
    float *x, *y, *z, *d;
    window.GetPlanes(&x, &y, &z, &d);
    for (int i = 0; i < window.GetNbPlanes(); ++i)
        d[i] -= margin;
    const SceneCamera camera(window, *view);
    const WindowSieve sieve(camera, _whole.near, _whole.far, GetReachOfWindow() + margin);
    const auto& bag = static_cast<const QRT3DBagRep&>(parent);
    Choice(bag, camera, sieve, chosen).Choose(bag.GetPacker());
    return true;
}

/// No point of the window lies further from the ray.
float QRTPickingRender::GetReachOfWindow() const
{
    float *x, *y, *z, *d;
    const_cast<QRT3DViewport&>(*_viewport3D).GetPlanes(&x, &y, &z, &d);
    float reach = 0;
    for (const QRTMathPointf& end : {_whole.near, _whole.far}) {
        float sum = 0;
        for (int i = 2; i < QRT3DViewport::FrustumPlanes; ++i) // its sides
            sum += std::abs(x[i] * end.x + y[i] * end.y + z[i] * end.z + d[i]);
        reach = std::max(reach, sum);
    }
    return 2 * reach;
}
