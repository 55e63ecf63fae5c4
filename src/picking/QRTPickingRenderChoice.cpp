#include "picking/QRTPickingRender.h"
#include "renders/SceneCamera.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

using namespace QRTInternal;

// Which children of a bag does the window meet? Their spheres stand side by side in the blocks that culling keeps, so that
// hardly a child is asked itself.

namespace {

/// Calls `use` with the numbers of the spheres that meet the window.
template <class Use>
void ForEachSeen(const SceneCamera::Sieve& sieve, const QRTSphereArray& spheres, Use use)
{
    std::uint32_t number = 0;
    for (const QRTFourSpheres& four : spheres.GetFours()) {
        const auto hidden = sieve.GetHidden(four);
        if ((hidden[0] & hidden[1] & hidden[2] & hidden[3]) == 0)
            for (std::uint32_t lane = 0; lane < 4; ++lane)
                if (!hidden[lane])
                    use(number + lane);
        number += 4;
    }
}

class Choice
{
public:
    Choice(const QRT3DBagRep& bag, const SceneCamera& camera, std::vector<std::uint32_t>& chosen)
        : _bag(bag), _camera(camera), _sieve(camera, 0), _chosen(chosen)
    {}

    /// The children of a wide bag are packed page by page, and then the bag's own block has none.
    void Choose(QRTLeafPacker& packer)
    {
        if (!packer.GetPage(_bag, 0))
            return ChooseFrom(packer);
        for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(_bag, i); ++i)
            ChooseFrom(*page);
    }

private:
    void ChooseFrom(QRTLeafPacker& packer)
    {
        const QRTLeafBlock& block = packer.GetBlock(_bag);
        const std::uint32_t first = packer.GetFirstChild();
        const std::size_t start = _chosen.size();
        if (block.count && !_camera.IsOutside(block.bounds.center, block.bounds.outerRadius))
            ForEachSeen(_sieve, block.spheres, [&](std::uint32_t leaf) { Add(first + block.kinds->places[leaf]); });
        if (block.others.empty())
            return;
        const std::size_t middle = _chosen.size();
        ForEachSeen(_sieve, packer.GetPickSpheres().GetOfOthers(_bag, block, first),
                    [&](std::uint32_t other) { Add(first + block.others[other].place); });
        const auto at = [this](std::size_t i) { return _chosen.begin() + static_cast<std::ptrdiff_t>(i); };
        std::inplace_merge(at(start), at(middle), _chosen.end());
        _chosen.erase(std::unique(at(start), _chosen.end()), _chosen.end());
    }

    void Add(std::uint32_t place)
    {
        if (_chosen.empty() || _chosen.back() != place) // several leaves of one child
            _chosen.push_back(place);
    }

    const QRT3DBagRep& _bag;
    const SceneCamera& _camera;
    const SceneCamera::Sieve _sieve;
    std::vector<std::uint32_t>& _chosen;
};

} // namespace

/// A little wider than the window, by what is lost when spheres move from frame to frame.
bool QRTPickingRender::ChooseChildren(QRTRep& parent, std::vector<std::uint32_t>& chosen)
{
    const QRT3DViewpoint* const view = Get3DViewpoint();
    if (LooksOutsideOfWindow() || !showSpace || !_viewport3D || !view ||
        parent.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    constexpr float Rounding = 1e-5f;
    const float margin = Rounding * (QRTMathVectorf(_whole.near).Length() + QRTMathVectorf(_whole.far).Length());
    QRT3DViewport window = *_viewport3D;
    float *x, *y, *z, *d;
    window.GetPlanes(&x, &y, &z, &d);
    for (int i = 0; i < window.GetNbPlanes(); ++i)
        d[i] -= margin;
    const auto& bag = static_cast<const QRT3DBagRep&>(parent);
    const SceneCamera camera(window, *view);
    Choice(bag, camera, chosen).Choose(bag.GetPacker());
    return true;
}
