/*
 * Reads what one child of a bag would give to a block: its leaves in order, each with its material
 * and with the frame that holds the matrix, look and form of the bags above it. The constructor
 * does the walk, with AddLeavesOf and AddChild calling each other down the bags. If a time is
 * given, parts unchanged since then are counted but not listed. A leafCount of 0 at the end means
 * that nothing can be packed. Leaves and frames lie in the Room, so a Child holds good only until
 * another one uses the same Room.
 */
#include "reps3d/LeafChild.h"

#include "basics/Prefetch.h"
#include "looks/ClearPictures.h"
#include "looks/MaterialInheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/Picture.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"

#include <algorithm>
#include <span>

using namespace QRTInternal;

static void NoteLayer(QRTLayerSet& layers, const QRTRep& rep)
{
    // As an unsigned number -1 is greater than any size, so the comparison below leaves it out.
    const auto layer = static_cast<std::size_t>(rep.GetLayerNumber()); // -1: none
    if (layer < layers.size())
        layers.set(layer);
}

/// The material that holds below a rep. See QRTRepRender::EnterMaterial.
class QRTLeafPacker::Child::MaterialHere
{
public:
    explicit MaterialHere(const QRTLeafForm& form)
        : _material(form.material),
          _inheritance(form.materialInheritance),
          _isShown(form.showsMaterials),
          _mayCount(form.showsMaterials || form.showsLinesAlone)
    {}
    QRTGraphicMaterial* Get() const { return _material; }
    bool IsReplacedBy(const QRTRep& rep) const
    {
        return _mayCount && rep.GetGraphicMaterial() && ReplacesMaterial(rep.GetMaterialInheritance(), _inheritance);
    }
    void Enter(const QRTRep& rep)
    {
        if (!IsReplacedBy(rep))
            return;
        // Where only lines are shown, a material matters if it may hide some of them, or on a
        // label. Otherwise none holds below.
        const bool counts = _isShown || HidesNoLines(*rep.GetGraphicMaterial()) || IsLabel(rep);
        _material = counts ? rep.GetGraphicMaterial() : nullptr;
        // Taken over even if the material itself doesn't count, since it still decides which
        // materials further down may replace it.
        _inheritance = rep.GetMaterialInheritance();
    }

private:
    QRTGraphicMaterial* _material;
    int _inheritance;
    bool _isShown, _mayCount;
};

// What a bag may hand down while its leaves can still be packed. With anything else it has to be
// visited.
static constexpr unsigned SimpleInheritance = QRTInheritance::Lines | QRTInheritance::Colors | QRTInheritance::Alpha;

/// What holds below a rep.
static void EnterForm(QRTLeafForm& form, const QRTRep& rep)
{
    form.takesLineType |= form.showsOutlines && rep.GetInheritanceMode() & QRTInheritance::LineType;
    // The outermost rep that hands its alpha down decides: after it, opacity is no longer AsItIs.
    if (form.opacity == QRTLeafForm::AsItIs && rep.GetInheritanceMode() & QRTInheritance::Alpha)
        form.opacity = rep.GetGraphicAttributeSet().IsTransparent() ? QRTLeafForm::SeeThrough : QRTLeafForm::Opaque;
}

QRTLeafPacker::Child::Child(QRTRep& child, const QRTLeafForm& given, QRTLayerSet& layers, Room& room,
                            std::uint32_t mostLeaves, std::optional<std::uint32_t> since)
    : rep(&child), form(given), leaves(room.leaves), _room(room), _mostLeaves(mostLeaves), _since(since)
{
    room.leaves.clear();
    room.frames.clear();
    room.packers.clear();
    EnterForm(form, child);
    // Hidden goes before marked: a hidden child needs no visit for its marks.
    state = child.IsHidden() ? Hidden : child.GetGraphicAttributeSet().IsLowlighted() ? Marked : Shown;
    NoteLayer(layers, child);
    MaterialHere material(form);
    if (child.GetMetaObject() == QRT3DBagRep::MetaObject()) {
        bag = static_cast<QRT3DBagRep*>(&child);
        // Asked before Enter, after which the material of the child itself would be the one to
        // compare with.
        isPlain = state == Shown && !child.GetGraphicAttributeSet().IsHighlighted() && IsSimple(child, 0) &&
                  !material.IsReplacedBy(child);
        material.Enter(child);
        // Without a time all is new. Below, _since is read only where isNew is false, and so only
        // where it has a value.
        const bool isNew = !since || bag->HasItselfChangedSince(*since);
        if (!AddLeavesOf(*bag, material, layers, isNew) || !IsSimple(child, SimpleInheritance))
            leafCount = 0;
    } else if (!child.GetChildren()) {
        material.Enter(child);
        room.leaves.push_back({static_cast<QRT3DRep*>(&child), material.Get(), 0, leafCount++});
    }
    const auto isPlaceable = [](const Leaf& leaf) {
        return leaf.rep->IsHidden() || leaf.rep->GetBoundingElement().IsEmpty() ||
               IsSimple(leaf.rep->GetBoundingElement());
    };
    // One leaf whose sphere is infinite or sized in millimetres keeps the whole child out. If the
    // child is hidden or marked its leaves are absent, and their spheres don't matter.
    if (state == Shown && !std::ranges::all_of(leaves, isPlaceable))
        leafCount = 0;
    if (leafCount == 0)
        room.leaves.clear();
}

/// What a bag lends to leaves to which others above it lend a look, too. Of each kind the outermost counts. None: the looks of
/// both count, and a leaf has but one.
std::optional<QRTLeafBlock::Look> QRTLeafPacker::Child::Unite(const QRTLeafBlock::Look& outer,
                                                              const QRTLeafBlock::Look& inner)
{
    constexpr int Highlight = QRTInheritance::Highlight; // it has the same colour everywhere
    const int fromOuter = outer.inheritance & ~Highlight, fromInner = inner.inheritance & ~Highlight;
    // Lines from outside and colours from inside would need two sets of attributes. Colours from
    // both are no trouble: those from outside win.
    if (fromOuter && fromInner & ~fromOuter)
        return {};
    QRTLeafBlock::Look look = fromOuter || !fromInner ? outer : inner;
    look.inheritance |= (outer.inheritance | inner.inheritance) & Highlight;
    // If outer lends nothing and inner only a highlight, look was taken from outer above and has
    // no attributes yet.
    if (!outer.inheritance)
        look.attributes = inner.attributes;
    return look;
}

/// Of a bag below. False: only a visit tells how its leaves look.
bool QRTLeafPacker::Child::AddFrame(const QRT3DBagRep& inner, std::uint32_t& frame)
{
    const QRTLeafBlock::Look own = GetLook(inner);
    // Such a bag adds nothing, so its leaves share the frame above.
    if (!inner.GetMatrix() && !own.inheritance && !inner.IsHidden())
        return true;
    // Stands in for a leaf of the frame above, so that the getters for leaves answer for that
    // frame.
    const Leaf above{nullptr, nullptr, frame, 0};
    const std::optional<QRTLeafBlock::Look> look = Unite(GetLook(above), own);
    if (!look)
        return false;
    const bool isHidden = inner.IsHidden() || (frame && GetFrame(above).isHidden);
    _room.frames.push_back({&inner, frame, GetForm(above), *look, isHidden, {}});
    EnterForm(_room.frames.back().form, inner);
    // Frames count from 1, as 0 stands for the child itself. The first one, at index 0, has number
    // 1.
    frame = static_cast<std::uint32_t>(_room.frames.size());
    return true;
}

bool QRTLeafPacker::Child::IsAbsent(const Leaf& leaf) const
{
    return state != Shown || (leaf.frame && GetFrame(leaf).isHidden) || leaf.rep->IsHidden() ||
           leaf.rep->GetBoundingElement().IsEmpty();
}

/// Nothing below it changed either, nor did it come from elsewhere: its parent would have changed. Its leaves are where they were
/// as long as those before them are as many.
bool QRTLeafPacker::Child::IsAsItWas(const QRT3DBagRep& inner) const
{
    // Once leaves before it came or went, an unchanged bag has to be listed too, because its
    // leaves have other numbers now. A count of 0 says nothing, so such a bag is read.
    return !_haveMovedOn && !inner.HasItselfChangedSince(*_since) && !inner.HasChangedSince(*_since) &&
           inner.GetLeafCount() > 0;
}

/// False: they are many, or deep below, or only a visit tells how some of them look.
bool QRTLeafPacker::Child::AddLeavesOf(const QRT3DBagRep& outer, const MaterialHere& material, QRTLayerSet& layers,
                                       bool isNew, std::uint32_t frame, int depth)
{
    if (depth == MostDepth)
        return false;
    outer.MarkLooksRead();
    if (outer._packer)
        _room.packers.push_back(outer._packer);
    const list<QRTRep>& children = *outer.GetChildren(); // its memory lies elsewhere: most changes don't need it
    const std::uint32_t first = leafCount;
    const auto addChild = [&](QRTRep* child) { return AddChild(*child, material, layers, isNew, frame, depth); };
    int place = 0;
    // With a single change below and no new count, only that child is read. Say the children have
    // 3, 2 and 4 leaves and the second changed: it begins at 3, and if it still has 2, the bag
    // ends at 9 without a look at the third. If it has 3 now, the third is read too, with its
    // leaves from 6 on.
    if (QRTRep* const only =
            isNew || _haveMovedOn || outer.HasNewCountSince(*_since) ? nullptr : outer.GetOnlyChange(*_since)) {
        leafCount += CountLeavesBefore(outer, *only);
        if (!addChild(only))
            return false;
        if (!_haveMovedOn) {
            leafCount = first + outer.GetFormerLeafCount();
            outer.SetLeafCount(outer.GetFormerLeafCount());
            return true;
        }
        place = children.Locate(only) + 1;
    } else {
        PrefetchFirst(children, sizeof outer);
    }
    for (QRTRep* const child : std::span(children.begin(), children.end()).subspan(place)) {
        NoteLeavesBefore(*child, leafCount - first);
        if (!addChild(child))
            return false;
    }
    outer.SetLeafCount(leafCount - first);
    // Asked after the count is set, and never taken back: all leaves that follow are shifted, also
    // those of bags further up.
    _haveMovedOn = _haveMovedOn || (_since && outer.HasNewCountSince(*_since));
    return true;
}

/// With the leaves below it, as AddLeavesOf.
bool QRTLeafPacker::Child::AddChild(QRTRep& inner, const MaterialHere& material, QRTLayerSet& layers, bool isNew,
                                    std::uint32_t frame, int depth)
{
    const bool isBag = inner.GetMetaObject() == QRT3DBagRep::MetaObject();
    // These leaves get numbers but no entry, so leaves may be shorter than leafCount, and a number
    // isn't an index into it.
    if (isBag && !isNew && IsAsItWas(static_cast<QRT3DBagRep&>(inner))) {
        leafCount += inner.GetLeafCount();
        return true;
    }
    const QRTGraphicAttributeSet& look = inner.GetGraphicAttributeSet();
    // One marked leaf or bag marks the whole child. A highlighted bag doesn't: GetLook turns its
    // highlight into a look lent to the leaves.
    if (state == Shown && ((look.IsHighlighted() && !isBag) || look.IsLowlighted()))
        state = Marked;
    NoteLayer(layers, inner);
    // A copy, as is frame: what this child enters must not hold for the children after it.
    MaterialHere innerMaterial = material;
    innerMaterial.Enter(inner);
    if (isBag) {
        const auto& bagHere = static_cast<const QRT3DBagRep&>(inner);
        return IsSimple(bagHere, SimpleInheritance) && AddFrame(bagHere, frame) &&
               AddLeavesOf(bagHere, innerMaterial, layers, isNew || bagHere.HasItselfChangedSince(*_since), frame,
                           depth + 1);
    }
    if (inner.GetChildren() || leafCount >= _mostLeaves) {
        // Large only if the number of leaves was the reason, and not a rep with children that
        // isn't a bag.
        isLarge = !inner.GetChildren();
        return false;
    }
    _room.leaves.push_back({static_cast<QRT3DRep*>(&inner), innerMaterial.Get(), frame, leafCount++});
    return true;
}

// A single leaf never counts as drawing nothing, even if it is hidden; only a bag does.
bool QRTLeafPacker::Child::DrawsNothing() const
{
    return bag && (state == Hidden || bag->GetChildren()->IsEmpty());
}

bool QRTLeafPacker::Child::IsPackable() const
{
    return leafCount > 0 && std::ranges::all_of(leaves, [&](const Leaf& leaf) {
               return LeafContents::Get(*leaf.rep, GetForm(leaf), leaf.material) != nullptr;
           });
}

const QRT4x4Matrix& QRTLeafPacker::Child::GetMatrix(std::uint32_t frame) const
{
    static const QRT4x4Matrix identity;
    if (frame == 0)
        return bag && bag->GetMatrix() ? *bag->GetMatrix() : identity;
    Frame& here = _room.frames[frame - 1];
    // Found when first asked for, and then kept for all leaves of the frame. The calls further up
    // add no frames, so the reference to this one stays valid.
    if (!here.matrix) {
        const QRT4x4Matrix& above = GetMatrix(here.above);
        here.matrix = above;
        // The matrix of the bag itself works first, then all above it. For identity the copy from
        // above is already right.
        if (const QRT4x4Matrix* const own = here.bag->GetMatrix(); own && !own->IsIdentity())
            here.matrix->multiply(*own, above);
    }
    return *here.matrix;
}

QRTLeafBlock::Look QRTLeafPacker::Child::GetLook(const QRTRep& rep)
{
    QRTLeafBlock::Look look{static_cast<int>(rep.GetInheritanceMode()), {}};
    if (rep.GetGraphicAttributeSet().IsHighlighted())
        look.inheritance |= QRTInheritance::Highlight;
    if (look.inheritance) {
        // Left empty if nothing is lent. The two modes are set to 0 so that looks which differ
        // only in them are the same; marks are told by state instead.
        look.attributes = rep.GetGraphicAttributeSet();
        look.attributes.SetLowlightMode(0);
        look.attributes.SetShowMode(0);
    }
    return look;
}
