#include "renders/SceneBoxRender.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "mathematics/QRTMathTransformation.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafPacker.h"

#include <cmath>

namespace QRTInternal {

using Row = QRTFourSpheres::Row;

namespace {

constexpr float Far = 1e38f; // beyond any scene; spheres that are everywhere reach further

} // namespace

/// How far spheres go along the axes of the box.
class SceneBoxRender::Reach
{
public:
    explicit Reach(const QRT4x4Matrix& toBox)
    {
        const float* const m = toBox.GetMatrix();
        for (int axis = 0; axis < 3; ++axis) {
            _axes[axis] = Row{m[axis], m[4 + axis], m[8 + axis], m[12 + axis]};
            _lengths[axis] = std::hypot(m[axis], m[4 + axis], m[8 + axis]);
        }
    }
    void Get(const QRTFourSpheres& four, int axis, Row& low, Row& high) const
    {
        const Row& a = _axes[axis];
        const Row middle = four.x * a[0] + four.y * a[1] + four.z * a[2] + a[3], radius = four.radius * _lengths[axis];
        low = middle - radius;
        high = middle + radius;
    }

private:
    Row _axes[3];
    float _lengths[3];
};

SceneBoxRender::SceneBoxRender(const QRTSupport& support, const QRTMathTransformation& frame)
    : QRT3DBoundingBoxRender(support, frame), _single(support, QRTMathTransformation())
{}

// --- What lies in a bag ----------------------------------------------------------------------------------------------

std::uint32_t SceneBoxRender::Children::GetPlace(std::size_t i) const
{
    return firstChild + (arePacked ? block->kinds->places[i] : block->others[i].place);
}

void SceneBoxRender::AddChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer, std::vector<Children>& children)
{
    const QRTRef<const QRTLeafBlock> block(&packer.GetBlock(bag)); // visits may change the bag
    const std::uint32_t first = packer.GetFirstChild();
    if (block->count > 0)
        children.push_back({block, block->spheres, first, true});
    if (!block->others.empty())
        children.push_back({block, packer.GetPickSpheres().GetOfOthers(bag, *block, first), first, false});
}

std::vector<SceneBoxRender::Children> SceneBoxRender::GetChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer)
{
    std::vector<Children> children;
    if (!packer.GetPage(bag, 0))
        AddChildren(bag, packer, children);
    for (std::size_t i = 0; QRTLeafPacker* const page = packer.GetPage(bag, i); ++i)
        AddChildren(bag, *page, children);
    return children;
}

/// Those that seem to reach farthest to each of the six sides: after them the box hardly grows.
std::vector<std::uint32_t> SceneBoxRender::FindFarthest(const std::vector<Children>& all, const Reach& reach) const
{
    struct Farthest
    {
        float distance = -Far;
        std::uint32_t place = 0;
    } farthest[6];
    for (const Children& children : all) {
        constexpr Row None = {-Far, -Far, -Far, -Far};
        using Numbers = decltype(None > None);
        Row distances[6] = {None, None, None, None, None, None};
        Numbers numbers[6] = {};
        const std::vector<QRTFourSpheres>& fours = children.spheres.GetFours();
        for (std::size_t i = 0; i < fours.size(); ++i) {
            const Numbers now = Numbers{} + static_cast<int>(i);
            for (int axis = 0; axis < 3; ++axis) {
                Row low, high;
                reach.Get(fours[i], axis, low, high);
                const Row reached[] = {-low, high};
                for (int side = 0; side < 2; ++side) {
                    const int way = 2 * axis + side;
                    const Numbers isFarther = (reached[side] > distances[way]) & (reached[side] < Far);
                    distances[way] = isFarther ? reached[side] : distances[way];
                    numbers[way] = isFarther ? now : numbers[way];
                }
            }
        }
        for (int way = 0; way < 6; ++way)
            for (int lane = 0; lane < 4; ++lane)
                if (distances[way][lane] > farthest[way].distance)
                    farthest[way] = {distances[way][lane],
                                     children.GetPlace(4 * static_cast<std::size_t>(numbers[way][lane]) + lane)};
    }
    std::vector<std::uint32_t> places;
    for (const Farthest& one : farthest)
        if (one.distance > -Far)
            places.push_back(one.place);
    return places;
}

// --- The walk --------------------------------------------------------------------------------------------------------

void SceneBoxRender::UpdateKnown()
{
    _known.isEmpty = FAILED(GetBoundingBox3D(_known.low, _known.high));
}

const SceneBoxRender::Box& SceneBoxRender::GetBoxOf(const void* primitive)
{
    const auto [entry, isNew] = _boxes.try_emplace(primitive);
    Box& box = entry->second;
    if (isNew) {
        _single.Reset();
        static_cast<QRTGraphicPrimitive*>(const_cast<void*>(primitive))->Draw(_single);
        box.isEmpty = FAILED(_single.GetBoundingBox(box.low, box.high));
    }
    return box;
}

/// The boxes of what a leaf draws tell more than its sphere.
bool SceneBoxRender::IsWithinKnown(const Children& children, std::size_t i, const float* toBox)
{
    if (_known.isEmpty || !children.arePacked)
        return false;
    const float* const toBag = children.block->matrices[i].GetMatrix();
    float m[12]; // of both: where the axes and the origin of the leaf lie in the box
    for (int row = 0; row < 4; ++row)
        for (int axis = 0; axis < 3; ++axis)
            m[3 * row + axis] = toBag[4 * row] * toBox[axis] + toBag[4 * row + 1] * toBox[4 + axis] +
                                toBag[4 * row + 2] * toBox[8 + axis] + (row == 3 ? toBox[12 + axis] : 0);
    for (const QRTLeafPiece& piece : children.block->GetContent(static_cast<std::uint32_t>(i)).pieces) {
        const Box& box = GetBoxOf(piece.primitive);
        if (box.isEmpty)
            return false;
        const QRTMathVectorf half = 0.5f * (box.high - box.low);
        const QRTMathPointf middle = box.low + half;
        for (int axis = 0; axis < 3; ++axis) {
            const float x = m[axis], y = m[3 + axis], z = m[6 + axis];
            const float at = middle.x * x + middle.y * y + middle.z * z + m[9 + axis];
            const float reach = half.x * std::abs(x) + half.y * std::abs(y) + half.z * std::abs(z);
            if (at - reach < _known.low[axis] || at + reach > _known.high[axis])
                return false;
        }
    }
    return true;
}

bool SceneBoxRender::DrawLeavesOf(QRTRep& rep, int inside)
{
    constexpr int Few = 16;
    if (!showSpace || GetFiltersApply() || rep.GetMetaObject() != QRT3DBagRep::MetaObject() ||
        rep.GetChildren()->Size() < Few)
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    QRTLeafPacker* const packer = bag.GetPacker().FindMade();
    if (!packer)
        return false;
    QRT4x4Matrix toBox;
    GetCurrentMatrix(toBox);
    const Reach reach(toBox);
    const auto visit = [&](std::uint32_t place) {
        const ::list<QRTRep>& reps = *bag.GetChildren();
        if (static_cast<int>(place) < reps.Size())
            reps[static_cast<int>(place)]->Draw(*this, inside);
        UpdateKnown();
    };
    const std::vector<Children> all = GetChildren(bag, *packer);
    constexpr int Many = 1000; // fewer widen a known box in a few steps
    if (_known.isEmpty || rep.GetChildren()->Size() > Many)
        for (const std::uint32_t place : FindFarthest(all, reach))
            visit(place);
    for (const Children& children : all) {
        const std::vector<QRTFourSpheres>& fours = children.spheres.GetFours();
        for (std::size_t i = 0; i < fours.size(); ++i) {
            decltype(Row() > Row()) reachesOut{};
            for (int axis = 0; axis < 3; ++axis) {
                Row low, high;
                reach.Get(fours[i], axis, low, high);
                reachesOut |= (low < _known.low[axis]) | (high > _known.high[axis]);
            }
            for (int lane = 0; lane < 4; ++lane) {
                const bool isThere = fours[i].radius[lane] >= 0;
                if (isThere && (_known.isEmpty || reachesOut[lane]) &&
                    !IsWithinKnown(children, 4 * i + lane, toBox.GetMatrix()))
                    visit(children.GetPlace(4 * i + lane));
            }
        }
    }
    return true;
}

} // namespace QRTInternal
