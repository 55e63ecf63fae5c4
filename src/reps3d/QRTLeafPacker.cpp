#include "reps3d/QRTLeafPacker.h"

#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafContents.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <span>
#include <unordered_map>
#include <utility>

using namespace QRTInternal;

namespace {

using LentLook = QRTLeafBlock::Look;

constexpr unsigned SimpleInheritance = QRTInheritance::Lines | QRTInheritance::Colors;

bool IsSimple(const QRT3DBoundingSphere& sphere)
{
    return sphere.HasFinitePart() && !sphere.HasInfinitePart() && sphere.GetRadiusMM() == 0;
}

void NoteLayer(QRTLayerSet& layers, const QRTRep& rep)
{
    const auto layer = static_cast<std::size_t>(rep.GetLayerNumber()); // -1: none
    if (layer < layers.size())
        layers.set(layer);
}

/// The material that holds below a rep. See QRTRepRender::EnterMaterialMode.
struct MaterialHere
{
    explicit MaterialHere(const QRTLeafForm& form)
        : material(form.material), inheritance(form.materialInheritance), isShown(form.showsMaterials)
    {}
    bool IsReplacedBy(const QRTRep& rep) const
    {
        constexpr int UnlessInherited = 1, Always = 2;
        const int mode = rep.GetMaterialInheritance();
        return isShown && rep.GetGraphicMaterial() && (mode == Always || (mode == UnlessInherited && !inheritance));
    }
    void Enter(const QRTRep& rep)
    {
        if (!IsReplacedBy(rep))
            return;
        material = rep.GetGraphicMaterial();
        inheritance = rep.GetMaterialInheritance();
    }

    QRTGraphicMaterial* material;
    int inheritance;
    bool isShown;
};

/// The reps that a child draws where it stands. A block is examined often, so they need no memory of their own.
class FewLeaves
{
public:
    static constexpr std::size_t Most = 8;
    struct Leaf
    {
        QRT3DRep* rep;
        QRTGraphicMaterial* material;
    };

    void Add(QRT3DRep& leaf, QRTGraphicMaterial* material) { _leaves[_count++] = {&leaf, material}; }
    void Clear() { _count = 0; }
    std::size_t GetSize() const { return _count; }
    const Leaf& operator[](std::size_t i) const { return _leaves[i]; }
    const Leaf* begin() const { return _leaves; }
    const Leaf* end() const { return _leaves + _count; }

private:
    Leaf _leaves[Most];
    std::size_t _count = 0;
};

/// A child as the block sees it.
struct Child
{
    enum State { Shown, Hidden, Marked } state = Shown;
    QRTRep* rep;
    QRT3DBagRep* bag = nullptr; // null: a rep without children
    bool isPlain = false;       // a bag that does nothing but place what it holds
    FewLeaves leaves;           // none: it can't be packed

    bool DrawsNothing() const { return bag && (state == Hidden || bag->GetChildren()->IsEmpty()); }
    const QRT4x4Matrix& GetMatrix() const
    {
        static const QRT4x4Matrix identity;
        return bag && bag->GetMatrix() ? *bag->GetMatrix() : identity;
    }
    LentLook GetLook() const
    {
        LentLook look{static_cast<int>(rep->GetInheritanceMode()), {}};
        if (rep->GetGraphicAttributeSet().IsHighlighted())
            look.inheritance |= QRTInheritance::Highlight;
        if (look.inheritance) {
            look.attributes = rep->GetGraphicAttributeSet();
            look.attributes.SetLowlightMode(0);
            look.attributes.SetShowMode(0);
        }
        return look;
    }
};

bool IsFor(const QRTLeafLevels& levels, const QRT3DBoundingSphere& sphere)
{
    return sphere.IsEmpty() || (sphere.GetCenter() == levels.center && sphere.GetRadius() == levels.radius);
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

bool IsPackable(const Child& child, const QRTLeafForm& form)
{
    return child.leaves.GetSize() > 0 && std::ranges::all_of(child.leaves, [&](const FewLeaves::Leaf& leaf) {
               return LeafContents::Get(*leaf.rep, form, leaf.material) != nullptr;
           });
}

/// Takes over the looks of a child whose leaves begin here. False: one draws something else now, or other lines.
bool UpdateLook(QRTLeafBlock& block, std::uint32_t first, const Child& child, const QRTLeafForm& form)
{
    const LentLook look = child.GetLook(), *const known = block.GetLook(first);
    if (!look.HasSameLines(known ? *known : LentLook()))
        return false;
    for (std::uint32_t leaf = first; const auto& [rep, material] : child.leaves) {
        const LeafContents::Content content = LeafContents::Get(*rep, form, material);
        if (!content || !content->DrawsTheSame(block.GetContent(leaf++)))
            return false;
    }
    const bool isSameLook = known ? *known == look : !look.inheritance;
    for (std::uint32_t leaf = first; const auto& [rep, material] : child.leaves) {
        if (!isSameLook || material != block.GetMaterial(leaf))
            block.recoloured.push_back(leaf);
        block.SetLook(leaf, look);
        block.SetMaterial(leaf++, material);
    }
    return true;
}

std::atomic<std::uint64_t> lastBlock = 0;

} // namespace

class QRTLeafPacker::Builder
{
public:
    explicit Builder(const QRTLeafForm& form) : _form(form) {}

    static Child Examine(QRTRep& rep, const QRTLeafForm& form, QRTLayerSet& layers)
    {
        Child child;
        child.rep = &rep;
        child.state = rep.IsHidden()                                ? Child::Hidden
                      : rep.GetGraphicAttributeSet().IsLowlighted() ? Child::Marked
                                                                    : Child::Shown;
        NoteLayer(layers, rep);
        MaterialHere material(form);
        if (rep.GetMetaObject() == QRT3DBagRep::MetaObject()) {
            child.bag = static_cast<QRT3DBagRep*>(&rep);
            child.isPlain = child.state == Child::Shown && !rep.GetGraphicAttributeSet().IsHighlighted() &&
                            IsSimple(rep, 0) && !material.IsReplacedBy(rep);
            material.Enter(rep);
            if (!AddLeavesOf(*child.bag, child, material, layers) || !IsSimple(rep, SimpleInheritance))
                child.leaves.Clear();
        } else if (!rep.GetChildren()) {
            material.Enter(rep);
            child.leaves.Add(static_cast<QRT3DRep&>(rep), material.material);
        }
        const auto isPlaceable = [](const FewLeaves::Leaf& leaf) {
            const QRT3DRep& rep = *leaf.rep;
            return rep.IsHidden() || rep.GetBoundingElement().IsEmpty() || IsSimple(rep.GetBoundingElement());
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
            const Child child = Examine(*rep, _form, _kinds->layers);
            const bool isPacked = AddLeaves(*block, place, child);
            if (isPacked ? child.state == Child::Marked : !child.DrawsNothing())
                block->others.push_back(GetOther(place, child));
            ++place;
        }
        block->number = _kinds->number = ++lastBlock;
        block->kinds = std::move(_kinds);
        block->thicknesses |= block->kinds->thicknesses;
        block->areAlike = std::ranges::all_of(block->kinds->sharedContents, [&](const LeafContents::Content& c) {
            return c->streams == block->kinds->streams;
        });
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
    static bool AddLeavesOf(const QRT3DBagRep& bag, Child& child, const MaterialHere& material, QRTLayerSet& layers,
                            int depth = 0)
    {
        constexpr int Deepest = 8;
        if (depth == Deepest)
            return false;
        bag.MarkLooksRead();
        for (QRTRep* rep : *bag.GetChildren()) {
            const QRTGraphicAttributeSet& look = rep->GetGraphicAttributeSet();
            if (child.state == Child::Shown && (look.IsHighlighted() || look.IsLowlighted()))
                child.state = Child::Marked;
            NoteLayer(layers, *rep);
            MaterialHere inner = material;
            inner.Enter(*rep);
            if (rep->GetMetaObject() == QRT3DBagRep::MetaObject()) {
                const auto& innerBag = static_cast<const QRT3DBagRep&>(*rep);
                const bool isPlaced = innerBag.GetMatrix() && !innerBag.GetMatrix()->IsIdentity();
                if (isPlaced || innerBag.IsHidden() || !IsSimple(innerBag, 0) ||
                    !AddLeavesOf(innerBag, child, inner, layers, depth + 1))
                    return false;
            } else if (rep->GetChildren() || child.leaves.GetSize() == FewLeaves::Most) {
                return false;
            } else {
                child.leaves.Add(static_cast<QRT3DRep&>(*rep), inner.material);
            }
        }
        return true;
    }

    /// False: some of them need a visit.
    bool AddLeaves(QRTLeafBlock& block, std::uint32_t place, const Child& child)
    {
        std::uint32_t contents[FewLeaves::Most];
        for (std::size_t i = 0; i < child.leaves.GetSize(); ++i)
            if ((contents[i] = GetContent(*child.leaves[i].rep, child.leaves[i].material)) == NoContent)
                return false;
        if (child.leaves.GetSize() == 0)
            return false;
        const LentLook look = child.GetLook();
        for (std::size_t i = 0; i < child.leaves.GetSize(); ++i) {
            _kinds->contents.push_back(contents[i]);
            _kinds->places.push_back(place);
            const std::uint32_t leaf = block.count++;
            block.matrices.emplace_back();
            block.spheres.Resize(block.count);
            if (!block.looks.empty())
                block.looks.emplace_back();
            if (!block.materials.empty())
                block.materials.push_back(nullptr);
            block.SetLook(leaf, look);
            block.SetMaterial(leaf, child.leaves[i].material);
            Place(block, leaf, child, *child.leaves[i].rep);
        }
        return true;
    }

    std::uint32_t GetContent(const QRTRep& rep, const QRTGraphicMaterial* material)
    {
        const LeafContents::Content content = LeafContents::Get(rep, _form, material);
        if (!content)
            return NoContent;
        const auto [known, isNew] =
            _contents.emplace(content.get(), static_cast<std::uint32_t>(_kinds->sharedContents.size()));
        if (!isNew)
            return known->second;
        _kinds->streams |= content->streams;
        for (const QRTLeafPiece& piece : content->GetPieces(QRTInDepth))
            _kinds->thicknesses |= std::uint64_t{1} << piece.look.GetThickness();
        _kinds->hasMarkers |= std::ranges::count(content->pieces, QRTDrawMarker3D, &QRTLeafPiece::opcode) > 0;
        _kinds->hasLevels |= content->levels != nullptr;
        _kinds->mostPieces = std::max(_kinds->mostPieces, static_cast<std::uint32_t>(content->pieces.size()));
        _kinds->sharedContents.push_back(content);
        return known->second;
    }

    const QRTLeafForm& _form;
    std::shared_ptr<QRTLeafBlock::Kinds> _kinds = std::make_shared<QRTLeafBlock::Kinds>();
    std::unordered_map<const QRTLeafBlock::Content*, std::uint32_t> _contents; // their numbers
};

/// Neighbours in a wide bag that are packed together. Who changed is known by its address alone until the pages are asked for:
/// it may have left.
struct QRTLeafPacker::Pages
{
    static constexpr std::size_t FromChildren = 1024, Size = 256;

    std::vector<QRTRep*> children; // as they were cut
    std::vector<std::unique_ptr<QRTLeafPacker>> packers;
    std::vector<const QRTRep*> newChildren; // since then

    void Follow(std::span<QRTRep* const> now, const QRTLeafForm& form);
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
void QRTLeafPacker::Pages::Follow(std::span<QRTRep* const> now, const QRTLeafForm& form)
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
        cut.emplace_back(new QRTLeafPacker(form, Range{0, static_cast<std::uint32_t>(std::min(Size, last - i))}));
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

QRTLeafPacker::QRTLeafPacker(const QRTLeafForm& form, Range range) : _form(form), _range(range) {}

QRTLeafPacker::~QRTLeafPacker()
{
    Drop();
}

/// Windows may show the same bag in several forms by turns: the latest few are kept, in packers behind the first.
QRTLeafPacker& QRTLeafPacker::FindOther(const QRTLeafForm& form)
{
    constexpr int Most = 4;
    if (!_block && !_pages) { // nobody has asked yet
        _form = form;
        return *this;
    }
    std::unique_ptr<QRTLeafPacker>* place = &_next;
    for (int count = 2; *place && (*place)->_form != form && count < Most; ++count)
        place = &(*place)->_next;
    if (!*place || (*place)->_form != form) {
        std::unique_ptr<QRTLeafPacker> behind = *place ? std::move((*place)->_next) : nullptr;
        place->reset(new QRTLeafPacker(form, _range));
        (*place)->_next = std::move(behind);
    }
    std::unique_ptr<QRTLeafPacker> latest = std::move(*place);
    *place = std::move(latest->_next);
    latest->_next = std::move(_next);
    _next = std::move(latest);
    return *_next;
}

QRTLeafPacker* QRTLeafPacker::FindMade()
{
    QRTLeafPacker* packer = this;
    while (packer && !packer->_block && !packer->_pages)
        packer = packer->_next.get();
    return packer;
}

void QRTLeafPacker::Forget()
{
    LeafContents::Forget();
    ++_editCount;
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get())
        packer->Drop();
}

void QRTLeafPacker::Drop()
{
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
    _pages->Follow(children, _form);
    for (const QRTRep* child : std::exchange(_pages->newChildren, {}))
        if (QRTLeafPacker* const page = _pages->Find(bag, child))
            page->Forget();
    _block = Builder(_form).Build({});
    for (const std::unique_ptr<QRTLeafPacker>& page : _pages->packers)
        _block->others.push_back({page->_range.first, const_cast<QRT3DBagRep*>(&bag), nullptr, page.get()});
}

void QRTLeafPacker::HandOutChanges(const QRT3DBagRep& bag)
{
    for (const Change& change : _changes)
        if (QRTLeafPacker* const page = _pages->Find(bag, change.child)) {
            page->Note(*change.child, change.isLook);
            _changedOthers.push_back(page->_range.first);
        }
}

void QRTLeafPacker::NoteNew(const QRTRep& child)
{
    LeafContents::Forget();
    ++_editCount;
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get())
        if (packer->_pages)
            packer->_pages->newChildren.push_back(&child);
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
    _changedOthers.clear();
}

void QRTLeafPacker::Note(QRTRep& child, bool isLook)
{
    ++_editCount;
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get())
        packer->NoteHere(child, isLook);
}

void QRTLeafPacker::NoteHere(QRTRep& child, bool isLook)
{
    LeafContents::Forget();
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
        Drop();
    }
}

/// It outlives changes below the bag, as long as the same is drawn. Who holds the former version keeps it.
const QRTWholeBag* QRTLeafPacker::GetWhole(const QRT3DBagRep& bag)
{
    const QRTLeafBlock& block = GetBlock(bag);
    if (_whole && (_isWholeOld || !_changedOthers.empty())) {
        if (_whole->IsShared())
            _whole = _whole->Clone();
        if (!_whole->Update(block, _changedOthers, _form))
            ForgetWhole();
        _changedOthers.clear();
        _isWholeOld = false;
    }
    if (!_isWholeKnown) {
        _whole = QRTWholeBag::Make(block, _form);
        _isWholeKnown = true;
        _isWholeOld = false;
        _changedOthers.clear();
    }
    return _whole.Get();
}

const QRTLeafBlock& QRTLeafPacker::GetBlock(const QRT3DBagRep& bag)
{
    if (!_block && _range.count == All)
        CutIntoPages(bag);
    if (!_changes.empty()) {
        if (!_whole) {
            ForgetWhole(); // what needed a visit may need none now
        } else {           // no frame but those in flight shall hold the block
            if (_whole->IsShared())
                _whole = _whole->Clone();
            _whole->LetGo();
            _isWholeOld = true;
        }
        if (_pages)
            HandOutChanges(bag);
        else if (!Update(bag))
            Drop();
        _changes.clear();
    }
    if (!_block) {
        const list<QRTRep>& children = *bag.GetChildren();
        const std::span<QRTRep* const> all(children.begin(), children.end());
        const std::size_t first = std::min<std::size_t>(_range.first, all.size());
        _block = Builder(_form).Build(all.subspan(first, std::min<std::size_t>(_range.count, all.size() - first)));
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
    block.moved.clear();
    block.recoloured.clear();
    QRTLayerSet layers;
    bool areOthersMoved = false, areSameHere = true, isWithin = true;
    for (std::size_t k = 0; k < _changes.size(); ++k) {
        const Change change = _changes[k];
        if (!change.child->IsHidden())
            static_cast<QRT3DRep*>(change.child)->GetBoundingElement(); // whoever is measured may note more
        if (!_block)
            return false;
        const auto place = static_cast<std::uint32_t>(bag.GetChildren()->Locate(change.child)) - _range.first;
        const Child child = Builder::Examine(*change.child, _form, layers);
        const std::uint32_t first = block.CountBefore(place), end = block.CountBefore(place + 1);
        if (first == end ? IsPackable(child, _form) : child.leaves.GetSize() != end - first)
            return false;
        if (first != end && change.isLook && !UpdateLook(block, first, child, _form))
            return false;
        for (std::uint32_t i = first; i < end; ++i) {
            if (const QRTLeafLevels* const levels = block.GetContent(i).levels.get();
                levels && !IsFor(*levels, child.leaves[i - first].rep->GetBoundingElement()))
                return false;
            const bool wasAbsent = block.IsAbsent(i);
            const QRT4x4Matrix former = block.matrices[i];
            Builder::Place(block, i, child, *child.leaves[i - first].rep);
            const float *const now = block.matrices[i].GetMatrix(), *const before = former.GetMatrix();
            if (wasAbsent != block.IsAbsent(i) || !std::equal(now, now + 16, before))
                block.moved.push_back(i);
            areSameHere &= wasAbsent == block.IsAbsent(i);
            isWithin &= IsWithinAll(block, i);
        }

        const auto other = std::ranges::lower_bound(block.others, place, {}, &QRTLeafBlock::Other::place);
        const bool wasVisited = other != block.others.end() && other->place == place;
        const bool isVisited = first == end ? !child.DrawsNothing() : child.state == Child::Marked;
        areOthersMoved |= isVisited != wasVisited;
        if (wasVisited)
            _changedOthers.push_back(place);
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
    if ((layers & ~block.kinds->layers).any())
        return false;
    if (areOthersMoved) {
        Builder::PlaceOthers(block);
        ForgetWhole();
    }
    if (!areSameHere)
        FindStreams(block);
    if (!isWithin)
        Measure(block);
    return true;
}
