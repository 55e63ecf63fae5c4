#include "reps3d/QRTLeafPacker.h"

#include "looks/QRTDisplayListEntry.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>
#include <unordered_map>
#include <utility>

using namespace QRTInternal;

namespace {

using Content = QRTLeafBlock::Content;
using Look = QRTLeafBlock::Look;

constexpr unsigned SimpleInheritance = QRTInheritance::Lines | QRTInheritance::Colors;
constexpr int NoLayer = -1;
using enum QRTGraphicAttributeSet::Type;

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

/// The reps that a child draws where it stands. A block is examined often, so they need no memory of their own.
class FewLeaves
{
public:
    static constexpr std::size_t Most = 8;

    void Add(QRT3DRep& leaf) { _leaves[_count++] = &leaf; }
    void Clear() { _count = 0; }
    std::size_t GetSize() const { return _count; }
    QRT3DRep* operator[](std::size_t i) const { return _leaves[i]; }
    QRT3DRep* const* begin() const { return _leaves; }
    QRT3DRep* const* end() const { return _leaves + _count; }

private:
    QRT3DRep* _leaves[Most];
    std::size_t _count = 0;
};

/// A child as the block sees it.
struct Child
{
    enum State { Shown, Hidden, Marked } state = Shown;
    QRT3DBagRep* bag = nullptr; // null: a rep without children
    bool isPlain = false;       // a bag that does nothing but place what it holds
    FewLeaves leaves;           // none: it can't be packed

    bool DrawsNothing() const { return bag && (state == Hidden || bag->GetChildren()->IsEmpty()); }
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

/// None: only a visit tells what the rep draws.
std::optional<Content> MakeContent(const QRTRep& rep)
{
    QRTLeafContent leaf;
    if (!IsSimple(rep, 0) || !rep.GetLeafContent(leaf) || !leaf.levelEnds.empty() ||
        std::ranges::any_of(leaf.pieces, &QRTLeafPiece::isEdge))
        return {};
    Content content;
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
    Row low[3] = {None, None, None}, high[3] = {-None, -None, -None}, smallest = None, largest{};
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        smallest = least(smallest, four.radius < 0 ? None : four.radius);
        largest = -least(-largest, -four.radius);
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
    bounds = {QRTMathPointf(center), 0, ofLanes(smallest), -ofLanes(-largest)};
    for (const QRTFourSpheres& four : block.spheres.GetFours()) {
        const Row x = four.x - center[0], y = four.y - center[1], z = four.z - center[2];
        const Row squared = x * x + y * y + z * z;
        for (int lane = 0; lane < 4; ++lane)
            bounds.outerRadius = std::max(bounds.outerRadius, std::sqrt(squared[lane]) + four.radius[lane]);
    }
}

/// The bounds of all hold for this one too.
bool IsWithinAll(const QRTLeafBlock& block, std::uint32_t leaf)
{
    const float radius = block.spheres.GetRadius(leaf);
    const QRTLeafBounds& all = block.bounds;
    return radius < 0 || (radius >= all.smallestRadius && radius <= all.largestRadius &&
                          all.center.DistanceTo(block.spheres.GetCenter(leaf)) + radius <= all.outerRadius);
}

bool IsPackable(const Child& child)
{
    return child.leaves.GetSize() > 0 &&
           std::ranges::all_of(child.leaves, [](auto* leaf) { return MakeContent(*leaf).has_value(); });
}

/// From this leaf on, the block shows the child as it is.
bool IsSameLook(const QRTLeafBlock& block, std::uint32_t first, const Child& child)
{
    const Look look = child.GetLook();
    const Look* const known = block.GetLook(first);
    if (known ? !(*known == look) : look.inheritance != 0)
        return false;
    for (const QRT3DRep* leaf : child.leaves) {
        const std::optional<Content> content = MakeContent(*leaf);
        if (!content || content->pieces != block.GetContent(first++).pieces)
            return false;
    }
    return true;
}

std::atomic<std::uint64_t> lastNumber = 0;

} // namespace

class QRTLeafPacker::Builder
{
public:
    static Child Examine(QRTRep& rep)
    {
        Child child;
        child.state = rep.IsHidden() ? Child::Hidden : IsMarked(rep) ? Child::Marked : Child::Shown;
        if (rep.GetMetaObject() == QRT3DBagRep::MetaObject()) {
            child.bag = static_cast<QRT3DBagRep*>(&rep);
            child.isPlain = child.state == Child::Shown && IsSimple(rep, 0);
            if (!AddLeavesOf(*child.bag, child) || !IsSimple(rep, SimpleInheritance))
                child.leaves.Clear();
        } else if (!rep.GetChildren()) {
            child.leaves.Add(static_cast<QRT3DRep&>(rep));
        }
        const auto isPlaceable = [](const QRT3DRep* leaf) {
            return leaf->IsHidden() || leaf->GetBoundingElement().IsEmpty() || IsSimple(leaf->GetBoundingElement());
        };
        if (child.state == Child::Shown && !std::ranges::all_of(child.leaves, isPlaceable))
            child.leaves.Clear();
        return child;
    }

    static void Place(QRTLeafBlock& block, std::uint32_t i, const Child& child, const QRT3DRep& leaf)
    {
        block.matrices[i] = child.GetMatrix();
        const bool isPlaced = !block.matrices[i].IsIdentity();
        block.areAllPlaced &= isPlaced;
        if (child.state != Child::Shown || leaf.IsHidden() || leaf.GetBoundingElement().IsEmpty()) {
            block.spheres.Remove(i);
            return;
        }
        QRT3DBoundingSphere sphere = leaf.GetBoundingElement();
        if (isPlaced)
            sphere *= block.matrices[i];
        block.spheres.Set(i, sphere.GetCenter(), sphere.GetRadius());
    }

    QRTLeafBlock* Build(std::span<QRTRep* const> children)
    {
        auto* const block = new QRTLeafBlock;
        std::uint32_t place = 0;
        for (QRTRep* rep : children) {
            const Child child = Examine(*rep);
            const bool isPacked = AddLeaves(*block, place, child);
            if (isPacked ? child.state == Child::Marked : !child.DrawsNothing())
                block->others.push_back(GetOther(place, child));
            ++place;
        }
        block->number = ++lastNumber;
        block->kinds = std::move(_kinds);
        block->lendsLooks = !block->kinds->sharedLooks.empty();
        block->thicknesses = block->kinds->thicknesses;
        block->areAlike = std::ranges::all_of(block->kinds->sharedContents,
                                              [&](const Content& c) { return c.streams == block->kinds->streams; });
        block->matrices.shrink_to_fit();
        PlaceOthers(*block);
        return block;
    }

    static QRTLeafBlock::Other GetOther(std::uint32_t place, const Child& child)
    {
        if (!child.isPlain)
            return {place};
        return {place, child.bag, child.bag->GetMatrix(), &child.bag->GetPacker()};
    }
    static void PlaceOther(QRTLeafBlock& block, std::size_t i)
    {
        QRTLeafBlock::Other& other = block.others[i];
        if (other.plainBag && !IsSimple(other.plainBag->GetBoundingElement()))
            other.plainBag = nullptr;
        if (other.plainBag) {
            const QRT3DBoundingSphere& sphere = other.plainBag->GetBoundingElement();
            block.otherSpheres.Set(i, sphere.GetCenter(), sphere.GetRadius());
        } else {
            block.otherSpheres.Set(i, {}, QRTFourSpheres::Everywhere);
        }
    }
    static void PlaceOthers(QRTLeafBlock& block)
    {
        block.otherSpheres = QRTSphereArray(block.others.size());
        for (std::size_t i = 0; i < block.others.size(); ++i)
            PlaceOther(block, i);
    }

private:
    static constexpr std::uint32_t NoContent = 0xFFFFFFFF;

    /// False: they are many, or deep below, or some of them are placed once more.
    static bool AddLeavesOf(const QRT3DBagRep& bag, Child& child, int depth = 0)
    {
        constexpr int Deepest = 8;
        if (depth == Deepest)
            return false;
        bag.MarkLooksRead();
        for (QRTRep* rep : *bag.GetChildren()) {
            if (child.state == Child::Shown && IsMarked(*rep))
                child.state = Child::Marked;
            if (rep->GetMetaObject() == QRT3DBagRep::MetaObject()) {
                const auto& inner = static_cast<const QRT3DBagRep&>(*rep);
                const bool isPlaced = inner.GetMatrix() && !inner.GetMatrix()->IsIdentity();
                if (isPlaced || inner.IsHidden() || !IsSimple(inner, 0) || !AddLeavesOf(inner, child, depth + 1))
                    return false;
            } else if (rep->GetChildren() || child.leaves.GetSize() == FewLeaves::Most) {
                return false;
            } else {
                child.leaves.Add(static_cast<QRT3DRep&>(*rep));
            }
        }
        return true;
    }

    /// False: some of them need a visit.
    bool AddLeaves(QRTLeafBlock& block, std::uint32_t place, const Child& child)
    {
        std::vector<std::uint32_t> contents;
        for (const QRT3DRep* leaf : child.leaves)
            contents.push_back(GetContent(*leaf));
        if (contents.empty() || std::ranges::count(contents, NoContent))
            return false;
        const std::uint32_t look = AddLook(child.GetLook());
        for (std::size_t i = 0; i < contents.size(); ++i) {
            _kinds->contents.push_back(contents[i]);
            _kinds->looks.push_back(look);
            _kinds->places.push_back(place);
            const std::uint32_t leaf = block.count++;
            block.matrices.emplace_back();
            block.spheres.Resize(block.count);
            Place(block, leaf, child, *child.leaves[i]);
        }
        return true;
    }

    std::uint32_t AddLook(const Look& look)
    {
        if (!look.inheritance)
            return QRTLeafBlock::NoLook;
        _kinds->thicknesses |= std::uint64_t{1} << look.attributes.GetThickness();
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
        std::optional<Content> content = MakeContent(rep);
        if (!content)
            return NoContent;
        _kinds->streams |= content->streams;
        for (const QRTLeafPiece& piece : content->GetPieces(QRTInDepth))
            _kinds->thicknesses |= std::uint64_t{1} << piece.look.GetThickness();
        _kinds->mostPieces = std::max(_kinds->mostPieces, static_cast<std::uint32_t>(content->pieces.size()));
        known->second = static_cast<std::uint32_t>(_kinds->sharedContents.size());
        _kinds->sharedContents.push_back(std::move(*content));
        return known->second;
    }

    const std::shared_ptr<QRTLeafBlock::Kinds> _kinds = std::make_shared<QRTLeafBlock::Kinds>();
    std::unordered_map<const QRTRep*, std::uint32_t> _contents;
};

/// Neighbours in a wide bag that are packed together. Who changed is known by its address alone until the pages are asked for:
/// it may have left.
struct QRTLeafPacker::Pages
{
    static constexpr std::size_t FromChildren = 1024, Size = 256;

    std::vector<QRTRep*> children; // as they were cut
    std::vector<std::unique_ptr<QRTLeafPacker>> packers;
    std::vector<const QRTRep*> newChildren; // since then

    void Follow(std::span<QRTRep* const> now);
    QRTLeafPacker* Find(const QRT3DBagRep& bag, const QRTRep* child) const; // null: it has left
};

QRTLeafPacker* QRTLeafPacker::Pages::Find(const QRT3DBagRep& bag, const QRTRep* child) const
{
    const int place = bag.GetChildren()->Locate(child);
    if (place < 0)
        return nullptr;
    const auto next = std::ranges::upper_bound(packers, static_cast<std::uint32_t>(place), {},
                                               [](const auto& page) { return page->_range.first; });
    return std::prev(next)->get();
}

/// What is the same at the beginning and at the end keeps its pages.
void QRTLeafPacker::Pages::Follow(std::span<QRTRep* const> now)
{
    const std::span<QRTRep* const> known = children;
    const auto isSame = [&](const QRTLeafPacker& page, std::size_t before, std::size_t first) {
        return std::ranges::equal(known.subspan(before, page._range.count), now.subspan(first, page._range.count));
    };
    std::size_t begin = 0, first = 0; // the first page that goes, and the first child without one
    for (; begin < packers.size() && first + packers[begin]->_range.count <= now.size() &&
           isSame(*packers[begin], first, first);
         ++begin)
        first += packers[begin]->_range.count;
    std::size_t end = packers.size(), last = now.size(), lastKnown = known.size();
    for (; end > begin && last - first >= packers[end - 1]->_range.count; --end) {
        const std::size_t count = packers[end - 1]->_range.count;
        if (!isSame(*packers[end - 1], lastKnown - count, last - count))
            break;
        last -= count;
        lastKnown -= count;
    }
    if (begin > 0 && first < last && last - first + packers[begin - 1]->_range.count <= Size)
        first -= packers[--begin]->_range.count; // so that pages are filled before new ones begin

    std::vector<std::unique_ptr<QRTLeafPacker>> cut;
    for (std::size_t i = first; i < last; i += Size)
        cut.emplace_back(new QRTLeafPacker(Range{0, static_cast<std::uint32_t>(std::min(Size, last - i))}));
    packers.erase(packers.begin() + static_cast<std::ptrdiff_t>(begin),
                  packers.begin() + static_cast<std::ptrdiff_t>(end));
    packers.insert(packers.begin() + static_cast<std::ptrdiff_t>(begin), std::move_iterator(cut.begin()),
                   std::move_iterator(cut.end()));
    std::uint32_t place = 0;
    for (const std::unique_ptr<QRTLeafPacker>& page : packers) {
        page->_range.first = place;
        place += page->_range.count;
    }
    children.resize(now.size());
    std::copy(now.begin() + static_cast<std::ptrdiff_t>(first), now.end(),
              children.begin() + static_cast<std::ptrdiff_t>(first));
}

QRTLeafPacker::QRTLeafPacker() = default;

QRTLeafPacker::QRTLeafPacker(Range range) : _range(range) {}

QRTLeafPacker::~QRTLeafPacker()
{
    Forget();
}

void QRTLeafPacker::Forget()
{
    ++_editCount;
    if (_block)
        std::exchange(_block, nullptr)->Release();
    if (!_pages)
        _changes.clear();
    ForgetWhole();
}

/// The pages of a wide bag, as its children are now.
void QRTLeafPacker::CutIntoPages(const QRT3DBagRep& bag)
{
    const std::span<QRTRep* const> children(bag.GetChildren()->begin(), bag.GetChildren()->end());
    if (children.size() < Pages::FromChildren) {
        if (_pages)
            _changes.clear();
        _pages.reset();
        return;
    }
    if (!_pages)
        _pages = std::make_unique<Pages>();
    _pages->Follow(children);
    for (const QRTRep* child : std::exchange(_pages->newChildren, {}))
        if (QRTLeafPacker* const page = _pages->Find(bag, child))
            page->Forget();
    _block = Builder().Build({});
    for (const std::unique_ptr<QRTLeafPacker>& page : _pages->packers)
        _block->others.push_back({page->_range.first, const_cast<QRT3DBagRep*>(&bag), nullptr, page.get()});
}

void QRTLeafPacker::HandOutChanges(const QRT3DBagRep& bag)
{
    for (const Change& change : _changes)
        if (QRTLeafPacker* const page = _pages->Find(bag, change.child))
            page->Note(*change.child, change.isLook);
}

void QRTLeafPacker::NoteNew(const QRTRep& child)
{
    ++_editCount;
    if (_pages)
        _pages->newChildren.push_back(&child);
}

QRTLeafPacker* QRTLeafPacker::GetPage(const QRT3DBagRep& bag, std::size_t number)
{
    GetBlock(bag);
    return _pages && number < _pages->packers.size() ? _pages->packers[number].get() : nullptr;
}

void QRTLeafPacker::ForgetWhole()
{
    _whole = {};
    _isWholeKnown = _isResting = false;
}

void QRTLeafPacker::Note(QRTRep& child, bool isLook)
{
    ++_editCount;
    if (!_block && !_pages)
        return;
    if (!_changes.empty() && _changes.back().child == &child)
        _changes.back().isLook |= isLook;
    else
        _changes.push_back({&child, isLook});
    constexpr std::size_t Often = 4;
    const std::size_t count = _pages ? _pages->children.size() : _block->GetCount() + _block->others.size();
    if (_changes.size() > Often * count) { // some were noted again and again, and nobody asks
        _pages.reset();
        Forget();
    }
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
    if (!_block && _range.count == All)
        CutIntoPages(bag);
    if (!_changes.empty()) {
        ForgetWhole(); // so that no frame but those in flight holds the block
        if (_pages)
            HandOutChanges(bag);
        else if (!Update(bag))
            Forget();
        _changes.clear();
    }
    if (!_block) {
        const list<QRTRep>& children = *bag.GetChildren();
        const std::span<QRTRep* const> all(children.begin(), children.end());
        const std::size_t first = std::min<std::size_t>(_range.first, all.size());
        _block = Builder().Build(all.subspan(first, std::min<std::size_t>(_range.count, all.size() - first)));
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
    ++block.version;
    block.changed.clear();
    bool areOthersMoved = false, areSameHere = true, isWithin = true;
    for (std::size_t k = 0; k < _changes.size(); ++k) {
        const Change change = _changes[k];
        if (!change.child->IsHidden())
            static_cast<QRT3DRep*>(change.child)->GetBoundingElement(); // whoever is measured may note more
        if (!_block)
            return false;
        const auto place = static_cast<std::uint32_t>(bag.GetChildren()->Locate(change.child)) - _range.first;
        const Child child = Builder::Examine(*change.child);
        const std::uint32_t first = block.CountBefore(place), end = block.CountBefore(place + 1);
        if (first == end ? IsPackable(child) : child.leaves.GetSize() != end - first)
            return false;
        if (first != end && change.isLook && !IsSameLook(block, first, child))
            return false;
        for (std::uint32_t i = first; i < end; ++i) {
            const bool wasAbsent = block.IsAbsent(i);
            Builder::Place(block, i, child, *child.leaves[i - first]);
            block.changed.push_back(i);
            areSameHere &= wasAbsent == block.IsAbsent(i);
            isWithin &= IsWithinAll(block, i);
        }

        const auto other = std::ranges::lower_bound(block.others, place, {}, &QRTLeafBlock::Other::place);
        const bool wasVisited = other != block.others.end() && other->place == place;
        const bool isVisited = first == end ? !child.DrawsNothing() : child.state == Child::Marked;
        areOthersMoved |= isVisited != wasVisited;
        if (isVisited && !wasVisited) {
            block.others.insert(other, Builder::GetOther(place, child));
        } else if (isVisited) {
            *other = Builder::GetOther(place, child);
            if (!areOthersMoved)
                Builder::PlaceOther(block, static_cast<std::size_t>(other - block.others.begin()));
        } else if (wasVisited) {
            block.others.erase(other);
        }
    }
    if (areOthersMoved)
        Builder::PlaceOthers(block);
    if (!areSameHere)
        FindStreams(block);
    if (!isWithin)
        Measure(block);
    return true;
}
