#include "reps3d/QRTLeafPacker.h"

#include "foundation/ViewModes.h"
#include "renders/QRTDisplayListEntry.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

using namespace QRTInternal;

namespace {

using Content = QRTLeafBlock::Content;
using Look = QRTLeafBlock::Look;

constexpr unsigned SimpleInheritance = QRTLeafBlock::LentLines | QRTLeafBlock::LentColours;
constexpr int NoLayer = -1;
constexpr unsigned LineType = 1, SurfaceType = 2, SolidType = 3;

bool IsSimple(const QRTRep& rep, unsigned inheritance)
{
    return !(rep.GetInheritanceMode() & ~inheritance) && !rep.GetGraphicMaterial() && !rep.IsFiltered() &&
           !rep.IsASprite() && rep.IsIn3DBackground() && rep.GetLayerNumber() == NoLayer &&
           !rep.ViewMode(FormOfView, nullptr) && rep.GetNamingContext() == 0;
}

bool IsSimple(const QRT3DBoundingSphere& sphere)
{
    return sphere.HasFinitePart() && !sphere.HasInfinitePart() && sphere.GetRadiusMM() == 0;
}

/// For a while, so that its place in the block is kept.
bool IsMarked(const QRTRep& rep)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    return look.IsHighlighted() || look.IsLowlighted();
}

/// A child as the block sees it.
struct Leaf
{
    enum State { Present, Hidden, Visited } state;
    QRTRep* rep;                     // whose primitives it draws; null: it is no leaf
    QRT3DBagRep* plainBag = nullptr; // that does nothing but place what it holds
    const QRT3DBagRep* bag = nullptr;
    QRT3DBoundingSphere sphere = {};

    const QRT4x4Matrix& GetMatrix() const
    {
        static const QRT4x4Matrix identity;
        return bag && bag->GetMatrix() ? *bag->GetMatrix() : identity;
    }
    Look GetLook() const // inheritance 0: none
    {
        Look look{bag ? static_cast<int>(bag->GetInheritanceMode()) : 0, {}};
        if (look.inheritance) {
            look.attributes = bag->GetGraphicAttributeSet();
            look.attributes.SetHighlightMode(0);
            look.attributes.SetLowlightMode(0);
            look.attributes.SetShowMode(0);
        }
        return look;
    }
};

/// Where a primitive goes in plain shading.
std::uint8_t GetStream(const QRTGraphicAttributeSet& look)
{
    const unsigned type = look.GetType();
    if (type < LineType)
        return QRTDefault;
    if (look.IsTransparent())
        return QRTTransparent;
    return type == SolidType ? QRTSolids : type == SurfaceType ? QRTSurfaces : QRTInDepth;
}

/// Without pieces: only a visit tells what the rep draws.
Content MakeContent(const QRTRep& rep)
{
    QRTLeafContent leaf;
    Content content;
    if (!IsSimple(rep, 0) || !rep.GetLeafContent(leaf) || !leaf.levelEnds.empty())
        return content;
    for (QRTLeafPiece& piece : leaf.pieces) {
        piece.stream = GetStream(piece.look);
        piece.look = QRTGetRecordedLook(piece.look);
        content.streams |= std::uint64_t{1} << piece.stream;
    }
    std::stable_sort(leaf.pieces.begin(), leaf.pieces.end(),
                     [](const QRTLeafPiece& a, const QRTLeafPiece& b) { return a.stream < b.stream; });
    content.pieces = std::move(leaf.pieces);
    for (std::uint32_t i = 0; i < content.pieces.size(); ++i) {
        if (content.runs.empty() || content.runs.back().stream != content.pieces[i].stream)
            content.runs.push_back({content.pieces[i].stream, i});
        content.runs.back().end = i + 1;
    }
    return content;
}

void FindStreams(QRTLeafBlock& block)
{
    block.streams = 0;
    for (std::uint32_t leaf = block.count; leaf-- > 0 && block.streams != block.kinds->streams;)
        if (!block.IsAbsent(leaf))
            block.streams |= block.GetContent(leaf).streams;
}

/// A sphere round the box round all leaves.
void Measure(QRTLeafBlock& block)
{
    using Row = QRTFourSpheres::Row;
    constexpr float Far = QRTLeafBounds::Large;
    constexpr Row None = {Far, Far, Far, Far};
    const auto least = [](Row a, Row b) { return a < b ? a : b; };
    Row low[3] = {None, None, None}, high[3] = {-None, -None, -None}, smallest = None;
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        smallest = least(smallest, four.radius < 0 ? None : four.radius);
        const Row places[] = {four.x, four.y, four.z};
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = least(low[axis], places[axis] - four.radius);
            high[axis] = -least(-high[axis], -(places[axis] + four.radius));
        }
    }
    const auto ofLanes = [](Row row) { return std::min(std::min(row[0], row[1]), std::min(row[2], row[3])); };
    float center[3];
    for (int axis = 0; axis < 3; ++axis)
        center[axis] = (ofLanes(low[axis]) - ofLanes(-high[axis])) / 2;
    QRTLeafBounds& bounds = block.bounds;
    bounds = {QRTMathPointf(center), 0, ofLanes(smallest)};
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        const Row x = four.x - center[0], y = four.y - center[1], z = four.z - center[2];
        const Row squared = x * x + y * y + z * z;
        for (int lane = 0; lane < 4; ++lane)
            bounds.outerRadius = std::max(bounds.outerRadius, std::sqrt(squared[lane]) + four.radius[lane]);
    }
}

/// The sphere round all, and the smallest radius, hold for this one too.
bool IsWithinAll(const QRTLeafBlock& block, std::uint32_t leaf)
{
    const float radius = block.spheres.GetRadius(leaf);
    const QRTLeafBounds& all = block.bounds;
    return radius < 0 || (radius >= all.smallestRadius &&
                          all.center.DistanceTo(block.spheres.GetCenter(leaf)) + radius <= all.outerRadius);
}

std::atomic<std::uint64_t> lastNumber = 0;

} // namespace

class QRTLeafPacker::Builder
{
public:
    /// A plain bag round one rep, or a rep without children.
    static Leaf Examine(QRTRep& child)
    {
        Leaf leaf{child.IsHidden() ? Leaf::Hidden : IsMarked(child) ? Leaf::Visited : Leaf::Present, nullptr};
        if (child.GetMetaObject() == QRT3DBagRep::MetaObject()) {
            leaf.bag = &static_cast<const QRT3DBagRep&>(child);
            const list<QRTRep>& content = *leaf.bag->GetChildren();
            leaf.bag->MarkLooksRead();
            if (leaf.state == Leaf::Hidden || (leaf.state == Leaf::Present && IsSimple(*leaf.bag, 0)))
                leaf.plainBag = static_cast<QRT3DBagRep*>(&child);
            if (content.Size() != 1 || !IsSimple(*leaf.bag, SimpleInheritance))
                return leaf;
            leaf.rep = content[0];
            if (leaf.state == Leaf::Present && (IsMarked(*leaf.rep) || leaf.rep->IsHidden()))
                leaf.state = Leaf::Visited;
        } else if (!child.GetChildren()) {
            leaf.rep = &child;
        }
        if (leaf.rep && leaf.state == Leaf::Present) {
            leaf.sphere = static_cast<QRT3DRep&>(child).GetBoundingElement();
            if (!IsSimple(leaf.sphere))
                leaf.rep = nullptr;
        }
        return leaf;
    }

    static void Place(QRTLeafBlock& block, std::uint32_t i, const Leaf& leaf)
    {
        if (leaf.state == Leaf::Present)
            block.spheres.Set(i, leaf.sphere.GetCenter(), leaf.sphere.GetRadius());
        else
            block.spheres.Remove(i);
        block.matrices[i] = leaf.GetMatrix();
        block.areAllPlaced &= !block.matrices[i].IsIdentity();
    }

    QRTLeafBlock* Build(const QRT3DBagRep& bag)
    {
        auto* const block = new QRTLeafBlock;
        std::vector<Leaf> leaves;
        leaves.reserve(static_cast<std::size_t>(bag.GetChildren()->Size()));
        std::uint32_t place = 0;
        for (QRTRep* child : *bag.GetChildren()) {
            const Leaf leaf = Examine(*child);
            const std::uint32_t content = leaf.rep ? GetContent(*leaf.rep) : NoContent;
            if (content != NoContent) {
                leaves.push_back(leaf);
                _kinds->contents.push_back(content);
                _kinds->looks.push_back(AddLook(leaf.GetLook()));
                _kinds->places.push_back(place);
            }
            if (content == NoContent || leaf.state == Leaf::Visited)
                block->others.push_back(GetOther(place, leaf));
            ++place;
        }
        block->number = ++lastNumber;
        block->kinds = std::move(_kinds);

        block->count = static_cast<std::uint32_t>(leaves.size());
        block->lendsLooks = !block->kinds->sharedLooks.empty();
        block->areAlike = std::ranges::all_of(block->kinds->sharedContents,
                                              [&](const Content& c) { return c.streams == block->kinds->streams; });
        block->spheres = QRTSphereArray(leaves.size());
        block->matrices.resize(leaves.size());
        for (std::uint32_t i = 0; i < leaves.size(); ++i)
            Place(*block, i, leaves[i]);
        PlaceOthers(*block);
        return block;
    }

    static QRTLeafBlock::Other GetOther(std::uint32_t place, const Leaf& leaf)
    {
        QRT3DBagRep* const bag = leaf.plainBag;
        if (!bag)
            return {place};
        return {place, bag, bag->GetMatrix(), &bag->GetPacker()};
    }
    static void PlaceOther(QRTLeafBlock& block, std::size_t i)
    {
        QRTLeafBlock::Other& other = block.others[i];
        if (!other.plainBag)
            return;
        const QRT3DBoundingSphere& sphere = other.plainBag->GetBoundingElement();
        if (other.plainBag->IsHidden())
            block.otherSpheres.Remove(i);
        else if (IsSimple(sphere))
            block.otherSpheres.Set(i, sphere.GetCenter(), sphere.GetRadius());
        else
            other.plainBag = nullptr;
    }
    static void PlaceOthers(QRTLeafBlock& block)
    {
        block.otherSpheres = QRTSphereArray(block.others.size());
        for (std::size_t i = 0; i < block.others.size(); ++i)
            PlaceOther(block, i);
    }

private:
    static constexpr std::uint32_t NoContent = 0xFFFFFFFF;

    std::uint32_t AddLook(const Look& look)
    {
        if (!look.inheritance)
            return QRTLeafBlock::NoLook;
        std::vector<Look>& looks = _kinds->sharedLooks;
        if (looks.empty() || looks.back() != look)
            looks.push_back(look);
        return static_cast<std::uint32_t>(looks.size() - 1);
    }

    std::uint32_t GetContent(const QRTRep& rep)
    {
        const auto [known, isNew] = _contents.emplace(&rep, NoContent);
        if (!isNew)
            return known->second;
        Content content = MakeContent(rep);
        if (content.pieces.empty())
            return NoContent;
        _kinds->streams |= content.streams;
        _kinds->mostPieces = std::max(_kinds->mostPieces, static_cast<std::uint32_t>(content.pieces.size()));
        known->second = static_cast<std::uint32_t>(_kinds->sharedContents.size());
        _kinds->sharedContents.push_back(std::move(content));
        return known->second;
    }

    const std::shared_ptr<QRTLeafBlock::Kinds> _kinds = std::make_shared<QRTLeafBlock::Kinds>();
    std::unordered_map<const QRTRep*, std::uint32_t> _contents;
};

void QRTLeafPacker::Forget()
{
    if (_block)
        std::exchange(_block, nullptr)->Release();
    _changes.clear();
    ForgetWhole();
}

void QRTLeafPacker::ForgetWhole()
{
    _whole = {};
    _isWholeKnown = _isResting = false;
}

void QRTLeafPacker::Note(QRTRep& child, bool isLook)
{
    if (!_block)
        return;
    if (!_changes.empty() && _changes.back().child == &child)
        _changes.back().isLook |= isLook;
    else
        _changes.push_back({&child, isLook});
    constexpr std::size_t Often = 4;
    if (_changes.size() > Often * (_block->GetCount() + _block->others.size()))
        Forget(); // some were noted again and again, and nobody asks
}

const QRTWholeBag* QRTLeafPacker::GetWhole(const QRT3DBagRep& bag)
{
    if (!_isWholeKnown) {
        _whole = QRTWholeBag::Make(GetBlock(bag));
        _isWholeKnown = true;
    }
    return _whole.Get();
}

const QRTLeafBlock& QRTLeafPacker::GetBlock(const QRT3DBagRep& bag)
{
    if (!_changes.empty()) {
        ForgetWhole(); // so that no frame but those in flight holds the block
        if (!Update(bag))
            Forget();
        _changes.clear();
    }
    if (!_block) {
        _block = Builder().Build(bag);
        FindStreams(*_block);
        Measure(*_block);
    }
    return *_block;
}

/// False: a leaf draws something else now, or there is one more.
bool QRTLeafPacker::Update(const QRT3DBagRep& bag)
{
    if (_block->IsShared())
        std::exchange(_block, new QRTLeafBlock(*_block))->Release();
    QRTLeafBlock& block = *_block;
    const QRTLeafBlock::Kinds& kinds = *block.kinds;
    ++block.version;
    block.changed.clear();
    bool areOthersMoved = false, areSameHere = true, isWithin = true;
    for (std::size_t k = 0; k < _changes.size(); ++k) { // whoever is measured may note more
        const Change change = _changes[k];
        const auto place = static_cast<std::uint32_t>(bag.GetChildren()->Locate(change.child));
        const auto known = std::ranges::lower_bound(kinds.places, place);
        const auto i = static_cast<std::uint32_t>(known - kinds.places.begin());
        const bool isKnown = known != kinds.places.end() && *known == place;
        const Leaf leaf = Builder::Examine(*change.child);
        const auto other = std::ranges::lower_bound(block.others, place, {}, &QRTLeafBlock::Other::place);
        const bool wasVisited = other != block.others.end() && other->place == place;
        if (!isKnown) {
            if (!wasVisited || (leaf.rep && !MakeContent(*leaf.rep).pieces.empty()))
                return false;
            *other = Builder::GetOther(place, leaf);
            Builder::PlaceOther(block, static_cast<std::size_t>(other - block.others.begin()));
            continue;
        }
        if (!leaf.rep)
            return false;
        if (change.isLook) {
            const Look look = leaf.GetLook();
            const Look* const former = block.GetLook(i);
            if ((former ? !(*former == look) : look.inheritance != 0) ||
                MakeContent(*leaf.rep).pieces != block.GetContent(i).pieces)
                return false;
        }
        const bool wasAbsent = block.IsAbsent(i);
        Builder::Place(block, i, leaf);
        block.changed.push_back(i);
        areSameHere &= wasAbsent == block.IsAbsent(i);
        isWithin &= IsWithinAll(block, i);
        const bool isVisited = leaf.state == Leaf::Visited;
        if (isVisited && !wasVisited)
            block.others.insert(other, {place});
        else if (!isVisited && wasVisited)
            block.others.erase(other);
        areOthersMoved |= isVisited != wasVisited;
    }
    if (areOthersMoved)
        Builder::PlaceOthers(block);
    if (!areSameHere)
        FindStreams(block);
    if (!isWithin)
        Measure(block);
    return true;
}
