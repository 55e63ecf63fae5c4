#include "reps3d/LeafChild.h"

#include "looks/ClearPictures.h"
#include "looks/MaterialInheritance.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/Picture.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"

#include <algorithm>

using namespace QRTInternal;

static void NoteLayer(QRTLayerSet& layers, const QRTRep& rep)
{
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
        const bool counts = _isShown || HidesNoLines(*rep.GetGraphicMaterial()) || IsLabel(rep);
        _material = counts ? rep.GetGraphicMaterial() : nullptr;
        _inheritance = rep.GetMaterialInheritance();
    }

private:
    QRTGraphicMaterial* _material;
    int _inheritance;
    bool _isShown, _mayCount;
};

QRTLeafPacker::Child::Child(QRTRep& child, const QRTLeafForm& given, QRTLayerSet& layers) : rep(&child), form(given)
{
    constexpr unsigned SimpleInheritance = QRTInheritance::Lines | QRTInheritance::Colors | QRTInheritance::Alpha;
    form.takesLineType |= form.showsOutlines && child.GetInheritanceMode() & QRTInheritance::LineType;
    if (form.opacity == QRTLeafForm::AsItIs && child.GetInheritanceMode() & QRTInheritance::Alpha)
        form.opacity = child.GetGraphicAttributeSet().IsTransparent() ? QRTLeafForm::SeeThrough : QRTLeafForm::Opaque;
    state = child.IsHidden() ? Hidden : child.GetGraphicAttributeSet().IsLowlighted() ? Marked : Shown;
    NoteLayer(layers, child);
    MaterialHere material(form);
    if (child.GetMetaObject() == QRT3DBagRep::MetaObject()) {
        bag = static_cast<QRT3DBagRep*>(&child);
        isPlain = state == Shown && !child.GetGraphicAttributeSet().IsHighlighted() && IsSimple(child, 0) &&
                  !material.IsReplacedBy(child);
        material.Enter(child);
        if (!AddLeavesOf(*bag, material, layers) || !IsSimple(child, SimpleInheritance))
            leaves.Clear();
    } else if (!child.GetChildren()) {
        material.Enter(child);
        leaves.Add(static_cast<QRT3DRep&>(child), material.Get());
    }
    const auto isPlaceable = [](const Leaves::Leaf& leaf) {
        return leaf.rep->IsHidden() || leaf.rep->GetBoundingElement().IsEmpty() ||
               IsSimple(leaf.rep->GetBoundingElement());
    };
    if (state == Shown && !std::ranges::all_of(leaves, isPlaceable))
        leaves.Clear();
}

/// False: they are many, or deep below, or some of them are placed once more.
bool QRTLeafPacker::Child::AddLeavesOf(const QRT3DBagRep& outer, const MaterialHere& material, QRTLayerSet& layers,
                                       int depth)
{
    constexpr int Deepest = 8;
    if (depth == Deepest)
        return false;
    outer.MarkLooksRead();
    for (QRTRep* inner : *outer.GetChildren()) {
        const QRTGraphicAttributeSet& look = inner->GetGraphicAttributeSet();
        if (state == Shown && (look.IsHighlighted() || look.IsLowlighted()))
            state = Marked;
        NoteLayer(layers, *inner);
        MaterialHere innerMaterial = material;
        innerMaterial.Enter(*inner);
        if (inner->GetMetaObject() == QRT3DBagRep::MetaObject()) {
            const auto& innerBag = static_cast<const QRT3DBagRep&>(*inner);
            const bool isPlaced = innerBag.GetMatrix() && !innerBag.GetMatrix()->IsIdentity();
            if (isPlaced || innerBag.IsHidden() || !IsSimple(innerBag, 0) ||
                !AddLeavesOf(innerBag, innerMaterial, layers, depth + 1))
                return false;
        } else if (inner->GetChildren() || leaves.GetSize() == Leaves::Most) {
            return false;
        } else {
            leaves.Add(static_cast<QRT3DRep&>(*inner), innerMaterial.Get());
        }
    }
    return true;
}

bool QRTLeafPacker::Child::DrawsNothing() const
{
    return bag && (state == Hidden || bag->GetChildren()->IsEmpty());
}

bool QRTLeafPacker::Child::IsPackable() const
{
    return leaves.GetSize() > 0 && std::ranges::all_of(leaves, [&](const Leaves::Leaf& leaf) {
               return LeafContents::Get(*leaf.rep, form, leaf.material) != nullptr;
           });
}

const QRT4x4Matrix& QRTLeafPacker::Child::GetMatrix() const
{
    static const QRT4x4Matrix identity;
    return bag && bag->GetMatrix() ? *bag->GetMatrix() : identity;
}

QRTLeafBlock::Look QRTLeafPacker::Child::GetLook() const
{
    QRTLeafBlock::Look look{static_cast<int>(rep->GetInheritanceMode()), {}};
    if (rep->GetGraphicAttributeSet().IsHighlighted())
        look.inheritance |= QRTInheritance::Highlight;
    if (look.inheritance) {
        look.attributes = rep->GetGraphicAttributeSet();
        look.attributes.SetLowlightMode(0);
        look.attributes.SetShowMode(0);
    }
    return look;
}
