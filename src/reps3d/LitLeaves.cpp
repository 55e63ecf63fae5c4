#include "reps3d/LitLeaves.h"

#include "basics/LocateNext.h"
#include "clipping/QRTVisFilter.h"
#include "foundation/QRTRepPath.h"
#include "looks/ClearPictures.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRTLeafContents.h"
#include "reps3d/QRTLeafPacker.h"
#include "reps3d/QRTVizBasePathElementRep.h"

#include <algorithm>
#include <iterator>
#include <memory>

namespace QRTInternal {

namespace {

/// Null: the rep shows more than a part or pieces of one, or in another way.
QRTVizBasePathElementRep* AsUsualElement(QRTRep& rep)
{
    if (rep.GetMetaObject() != QRTVizBasePathElementRep::MetaObject())
        return nullptr;
    auto& element = static_cast<QRTVizBasePathElementRep&>(rep);
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const QRTRepPath& path = element.GetRepPath();
    const bool isUsual = look.IsHighlighted() && !look.IsLowlighted() && !rep.IsHidden() && IsSimple(rep, 0) &&
                         !element.IsFurtive() && !element.IsInvalidDraw() && !path.GetFurtive() && !path.IsAsInScene();
    return isUsual ? &element : nullptr;
}

/// Of the bags above the last rep none counts there, but those below it do.
bool ShowsMaterial(const QRTRepPath& path, const QRTLeafForm& form)
{
    const QRTRep* rep = path[path.Size() - 1];
    while (rep) {
        const QRTGraphicMaterial* const material = rep->GetGraphicMaterial();
        if (material && (form.showsMaterials || HidesNoLines(*material)))
            return true;
        const list<QRTRep>* const children = rep->GetChildren();
        if (!children || children->Size() != 1) // several parts need a visit anyway
            return children && !children->IsEmpty();
        rep = (*children)[0];
    }
    return false;
}

/// Of parts that are highlighted as a whole.
QRTLeafForm GetLitForm(const QRTLeafForm& form, bool areFilled)
{
    QRTLeafForm lit = form;
    lit.lit = areFilled && !form.showsLinesAlone ? QRTLeafForm::LitFaces : QRTLeafForm::LitLines;
    lit.showsFaces = lit.lit == QRTLeafForm::LitFaces;
    lit.showsEdges = true;
    lit.outlinesAll = form.showsOutlines;
    lit.showsMaterials = false; // but for those of the leaves
    lit.material = nullptr;
    lit.materialInheritance = 0;
    return lit;
}

/// What a path shows beside its reps.
int GetKind(const QRTRepPath& path)
{
    return (path.GetPSOFaceZ() ? 1 : 0) | (path.HasSubElement() ? 2 : 0) | (path.GetFurtive() ? 4 : 0) |
           (path.IsAsInScene() ? 8 : 0);
}

/// Whether the rest of a path, from this place on, leads down through the bags as they are now.
bool LeadsOn(const QRTRepPath& path, int place)
{
    for (const QRTRep* rep = path[place]; ++place < path.Size(); rep = path[place])
        if (!path[place] || !rep->GetChildren() || rep->GetChildren()->Locate(path[place]) < 0)
            return false;
    return true;
}

/// Below the rep at this place in the path, those that come before its last one. Plain bags lead there.
std::uint32_t CountLeavesBefore(const QRTRepPath& path, int place)
{
    std::uint32_t count = 0;
    for (const QRTRep* rep = path[place]; ++place < path.Size(); rep = path[place])
        count += QRTLeafPacker::CountLeavesBefore(static_cast<const QRT3DBagRep&>(*rep), *path[place]);
    return count;
}

/// Null: the rep does more than to place what it holds, and to hide some layers of it or to cut it.
QRT3DFilterBagRep* FindPlainFilter(QRTRep& rep)
{
    if (rep.GetMetaObject() != QRT3DFilterBagRep::MetaObject())
        return nullptr;
    auto& bag = static_cast<QRT3DFilterBagRep&>(rep);
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const bool isPlain = !rep.IsHidden() && !look.IsHighlighted() && !look.IsLowlighted() && IsSimple(rep, 0);
    return isPlain && bag.HasOnly({QRTVisFilter::Layer, QRTVisFilter::Clipping}) ? &bag : nullptr;
}

} // namespace

bool LitPiece::IsOnOneOf(const QRTLayerSet& layers) const
{
    const QRTRepPath& path = element->GetRepPath();
    for (int i = 0; i < path.Size(); ++i)
        if (const QRTRep* const rep = path[i]; rep && QRTInternal::IsOnOneOf(layers, *rep))
            return true;
    return false;
}

std::span<const std::uint32_t> LitLeaves::Group::GetShown(const QRTLayerSet& hiddenLayers) const
{
    constexpr std::uint32_t AsItIs = 0; // the group holds no longer than the block
    if (!shown || !shown->IsFor(*block, AsItIs, hiddenLayers)) {
        const std::span<QRTRep* const> children(bag->GetChildren()->begin(), bag->GetChildren()->end());
        shown = std::make_unique<ShownLeaves>(*block, AsItIs, children.subspan(firstChild), hiddenLayers);
    }
    return shown->Get();
}

bool LitLeaves::Group::IsCurrent() const
{
    return !filter || (FindPlainFilter(*filter) && filter->GetMatrix() == matrix &&
                       filter->GetPacker().GetEditCount() == editsOfFilter);
}

/// Goes down along paths, from block to block, as the scene is drawn: these blocks are there. Only bags that hold highlighted
/// leaves need one of how these look.
class LitLeaves::Finder
{
public:
    Finder(std::vector<Group>& groups, const QRT3DBagRep& scene, const QRTLeafForm& form, const QRTLeafForm& litForm)
        : _groups(groups), _form(form), _litForm(litForm)
    {
        Open(scene, scene.GetPacker(), nullptr);
    }

    // False: the path leads to something that needs a visit
    bool AddPart(const QRTRepPath& path)
    {
        const std::optional<Place> place = Find(path);
        if (!place || QRTLeafPacker::CountLeaves(*path[path.Size() - 1]) != 1)
            return false;
        const std::optional<std::uint32_t> leaf = place->FindIn(GetLitBlock(place->group));
        if (leaf)
            _groups[place->group].leaves.push_back(*leaf);
        return leaf.has_value();
    }
    bool AddPiece(QRTVizBasePathElementRep& element)
    {
        const QRTRepPath& path = element.GetRepPath();
        const std::optional<Place> place = Find(path);
        if (!place || path[path.Size() - 1]->GetChildren())
            return false;
        const QRTLeafBlock& block = *_bags[place->group].block;
        const std::optional<std::uint32_t> leaf = place->FindIn(block);
        if (!leaf)
            return false;
        const QRTLeafBlock::Look* const look = block.GetLook(*leaf);
        _groups[place->group].pieces.push_back({&element, block.matrices[*leaf], look ? *look : QRTLeafBlock::Look(),
                                                block.spheres.GetCenter(*leaf), block.spheres.GetRadius(*leaf)});
        return true;
    }

private:
    struct Place
    {
        std::uint32_t group, child, leaf; // that of its bag, and among those of the child

        std::optional<std::uint32_t> FindIn(const QRTLeafBlock& block) const
        {
            const std::uint32_t found = block.CountBefore(child) + leaf;
            return found < block.CountBefore(child + 1) && !block.IsAbsent(found) ? std::optional(found) : std::nullopt;
        }
    };
    struct Bag
    {
        const QRT3DBagRep* bag;
        QRTLeafPacker* anyPacker; // the first of its packers: asked for another form, these may lose one
        QRTRef<const QRTLeafBlock> block;
        bool isPaged;
        std::size_t firstBelow; // of its others, in the list below
        int last = -1;          // of its children, that was asked for
    };

    /// Nothing: it doesn't lead into a block.
    std::optional<Place> Find(const QRTRepPath& path)
    {
        std::uint32_t here = 0;
        for (int i = 0; i < path.Size(); ++i) {
            QRTRep* const child = path[i];
            int& placeInBag = _bags[here].last;
            placeInBag = child ? LocateNext<QRTRep>(*_bags[here].bag->GetChildren(), child, placeInBag) : -1;
            if (placeInBag < 0)
                return {};
            auto place = static_cast<std::uint32_t>(placeInBag);
            if (_bags[here].isPaged) {
                const std::vector<QRTLeafBlock::Other>& pages = _bags[here].block->others;
                const auto next = std::ranges::upper_bound(pages, place, {}, &QRTLeafBlock::Other::place);
                here = Enter(here, *std::prev(next));
                place -= _groups[here].firstChild;
            }
            const QRTLeafBlock& seen = *_bags[here].block;
            if (seen.CountBefore(place) != seen.CountBefore(place + 1))
                return LeadsOn(path, i) ? std::optional(Place{here, place, CountLeavesBefore(path, i)}) : std::nullopt;
            const auto other = std::ranges::lower_bound(seen.others, place, {}, &QRTLeafBlock::Other::place);
            if (other == seen.others.end() || other->place != place)
                return {};
            if (other->plainBag == child)
                here = Enter(here, *other);
            else if (QRT3DFilterBagRep* const filter = FindPlainFilter(*child))
                here = Enter(here, *other, *filter);
            else
                return {};
        }
        return {};
    }

    std::uint32_t Open(const QRT3DBagRep& bag, QRTLeafPacker& anyPacker, const QRT4x4Matrix* matrix)
    {
        QRTLeafPacker& packer = anyPacker.For(_form);
        const QRTLeafBlock& block = packer.GetBlock(bag);
        _groups.push_back({&bag, {}, packer.GetFirstChild(), matrix});
        _bags.push_back({&bag, &anyPacker, QRTRef(&block), packer.GetPage(bag, 0) != nullptr, _below.size()});
        _below.resize(_below.size() + block.others.size(), NumberTable::Absent);
        return static_cast<std::uint32_t>(_groups.size() - 1);
    }
    const QRTLeafBlock& GetLitBlock(std::uint32_t group)
    {
        if (!_groups[group].block)
            _groups[group].block =
                QRTRef<const QRTLeafBlock>(&_bags[group].anyPacker->For(_litForm).GetBlock(*_bags[group].bag));
        return *_groups[group].block;
    }

    /// The group of a bag that stands there among the others of a block.
    std::uint32_t Enter(std::uint32_t above, const QRTLeafBlock::Other& other)
    {
        return Enter(above, other, [&] { return Open(*other.plainBag, *other.packer, other.matrix); });
    }
    std::uint32_t Enter(std::uint32_t above, const QRTLeafBlock::Other& other, QRT3DFilterBagRep& filter)
    {
        return Enter(above, other, [&] {
            const std::uint32_t group = Open(filter, filter.GetPacker(), filter.GetMatrix());
            _groups[group].filter = &filter;
            _groups[group].editsOfFilter = filter.GetPacker().GetEditCount();
            return group;
        });
    }
    std::uint32_t Enter(std::uint32_t above, const QRTLeafBlock::Other& other, auto open)
    {
        const std::size_t i =
            _bags[above].firstBelow + static_cast<std::size_t>(&other - _bags[above].block->others.data());
        if (_below[i] == NumberTable::Absent) {
            const std::uint32_t group = open();
            _groups[above].below.push_back(group);
            _below[i] = group;
        }
        return _below[i];
    }

    std::vector<Group>& _groups;
    const QRTLeafForm &_form, &_litForm;
    std::vector<Bag> _bags;            // of the groups
    std::vector<std::uint32_t> _below; // groups of the others of each block
};

bool LitLeaves::AreCurrent(const QRT3DBagRep& highlighted, const QRT3DBagRep& scene) const
{
    return _form && _editsOfScene == scene.GetPacker().GetEditCount() &&
           _editsHere == highlighted.GetPacker().GetEditCount() && std::ranges::all_of(_groups, &Group::IsCurrent) &&
           std::ranges::all_of(_paths, [](const Path& path) {
               return GetKind(*path.path) == path.kind && path.path->GetReps().IsCopyOf(path.reps);
           });
}

void LitLeaves::Follow(const QRT3DBagRep& highlighted, const QRT3DBagRep& scene, const QRTLeafForm& form)
{
    if (_form == form && AreCurrent(highlighted, scene))
        return;
    _groups.clear();
    _others.clear();
    _paths.clear();
    _form = form;
    _editsOfScene = scene.GetPacker().GetEditCount();
    _editsHere = highlighted.GetPacker().GetEditCount();
    std::optional<Finder> finder;
    std::optional<bool> areFilled; // the parts; none: there was no part yet
    QRTLeafForm litForm = form;
    for (QRTRep* const rep : *highlighted.GetChildren()) {
        QRTVizBasePathElementRep* const element = AsUsualElement(*rep);
        if (element && !finder) {
            _look = rep->GetGraphicAttributeSet();
            finder.emplace(_groups, scene, form, litForm);
        }
        const auto isAlike = [&](const QRTRepPath& path) {
            const bool isFilled = path.GetPSOFaceZ();
            if (!areFilled) {
                areFilled = isFilled;
                litForm = GetLitForm(form, isFilled);
            }
            const bool mayShowMaterial = litForm.lit == QRTLeafForm::LitFaces; // lines have none
            return isFilled == *areFilled && !(mayShowMaterial && ShowsMaterial(path, form));
        };
        const auto add = [&](const QRTRepPath& path) {
            return path.HasSubElement() ? finder->AddPiece(*element) : isAlike(path) && finder->AddPart(path);
        };
        if (element && rep->GetGraphicAttributeSet() == _look && add(element->GetRepPath()))
            _paths.push_back({&element->GetRepPath(), element->GetRepPath().GetReps(), GetKind(element->GetRepPath())});
        else
            _others.push_back(rep);
    }
    for (Group& group : _groups) {
        std::ranges::sort(group.leaves);
        const auto twice = std::ranges::unique(group.leaves);
        group.leaves.erase(twice.begin(), twice.end());
    }
}

} // namespace QRTInternal
