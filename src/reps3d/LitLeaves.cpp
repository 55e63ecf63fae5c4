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

/// Null: the rep shows more than a whole part, or in another way.
const QRTRepPath* FindPathOfPart(const QRTRep& rep)
{
    if (rep.GetMetaObject() != QRTVizBasePathElementRep::MetaObject())
        return nullptr;
    const auto& element = static_cast<const QRTVizBasePathElementRep&>(rep);
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const bool isUsual = look.IsHighlighted() && !look.IsLowlighted() && !rep.IsHidden() && IsSimple(rep, 0) &&
                         !element.IsFurtive() && !element.IsInvalidDraw();
    const QRTRepPath& path = element.GetRepPath();
    return isUsual && !path.HasSubElement() && !path.GetFurtive() && !path.IsAsInScene() ? &path : nullptr;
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

/// Below the rep at this place in the path, those that come before its last one.
std::uint32_t CountLeavesBefore(const QRTRepPath& path, int place)
{
    std::uint32_t count = 0;
    for (const QRTRep* rep = path[place]; ++place < path.Size(); rep = path[place])
        for (const QRTRep* const child : *rep->GetChildren()) {
            if (child == path[place])
                break;
            count += QRTLeafPacker::CountLeaves(*child);
        }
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

    /// False: it leads to something that needs a visit.
    bool Add(const QRTRepPath& path)
    {
        std::uint32_t here = 0;
        for (int i = 0; i < path.Size(); ++i) {
            QRTRep* const child = path[i];
            int& placeInBag = _bags[here].last;
            placeInBag = child ? LocateNext<QRTRep>(*_bags[here].bag->GetChildren(), child, placeInBag) : -1;
            if (placeInBag < 0)
                return false;
            auto place = static_cast<std::uint32_t>(placeInBag);
            if (_bags[here].isPaged) {
                const std::vector<QRTLeafBlock::Other>& pages = _bags[here].block->others;
                const auto next = std::ranges::upper_bound(pages, place, {}, &QRTLeafBlock::Other::place);
                here = Enter(here, *std::prev(next));
                place -= _groups[here].firstChild;
            }
            const QRTLeafBlock& seen = *_bags[here].block;
            if (seen.CountBefore(place) != seen.CountBefore(place + 1)) {
                const QRTLeafBlock& block = GetLitBlock(here);
                const std::uint32_t leaf = block.CountBefore(place), end = block.CountBefore(place + 1);
                if (!LeadsOn(path, i))
                    return false;
                const std::uint32_t found = leaf + CountLeavesBefore(path, i);
                const bool isOne =
                    QRTLeafPacker::CountLeaves(*path[path.Size() - 1]) == 1 && found < end && !block.IsAbsent(found);
                if (isOne)
                    _groups[here].leaves.push_back(found);
                return isOne;
            }
            const auto other = std::ranges::lower_bound(seen.others, place, {}, &QRTLeafBlock::Other::place);
            if (other == seen.others.end() || other->place != place)
                return false;
            if (other->plainBag == child)
                here = Enter(here, *other);
            else if (QRT3DFilterBagRep* const filter = FindPlainFilter(*child))
                here = Enter(here, *other, *filter);
            else
                return false;
        }
        return false;
    }

private:
    struct Bag
    {
        const QRT3DBagRep* bag;
        QRTLeafPacker* anyPacker; // the first of its packers: asked for another form, these may lose one
        QRTRef<const QRTLeafBlock> block;
        bool isPaged;
        std::size_t firstBelow; // of its others, in the list below
        int last = -1;          // of its children, that was asked for
    };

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
    QRTLeafForm litForm = form;
    bool fills = false;
    for (QRTRep* const rep : *highlighted.GetChildren()) {
        const QRTRepPath* const path = FindPathOfPart(*rep);
        if (path && !finder) {
            fills = path->GetPSOFaceZ();
            litForm.lit = fills && !form.showsLinesAlone ? QRTLeafForm::LitFaces : QRTLeafForm::LitLines;
            litForm.showsFaces = litForm.lit == QRTLeafForm::LitFaces;
            litForm.showsEdges = true;
            litForm.outlinesAll = form.showsOutlines;
            litForm.showsMaterials = false; // but for those of the leaves
            litForm.material = nullptr;
            litForm.materialInheritance = 0;
            _look = rep->GetGraphicAttributeSet();
            finder.emplace(_groups, scene, form, litForm);
        }
        const bool mayShowMaterial = litForm.lit == QRTLeafForm::LitFaces; // lines have none
        const bool isAlike = path && !(mayShowMaterial && ShowsMaterial(*path, form)) &&
                             rep->GetGraphicAttributeSet() == _look && fills == (path->GetPSOFaceZ() != 0);
        if (isAlike && finder->Add(*path))
            _paths.push_back({path, path->GetReps(), GetKind(*path)});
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
