#include "reps3d/LeafBlockBuilder.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"

#include <algorithm>

using namespace QRTInternal;

static bool IsFor(const QRTLeafLevels& levels, const QRT3DBoundingSphere& sphere)
{
    return sphere.IsEmpty() || (sphere.GetCenter() == levels.center && sphere.GetRadius() == levels.radius);
}

void QRTLeafPacker::Editor::Place(QRTLeafBlock& block, std::uint32_t leaf, const Child& child, const QRT3DRep& rep)
{
    const QRT4x4Matrix& matrix = child.GetMatrix();
    const bool isPlaced = !matrix.IsIdentity();
    block.areAllPlaced &= isPlaced;
    if (child.state != Child::Shown || rep.IsHidden() || rep.GetBoundingElement().IsEmpty()) {
        block.spheres.Remove(leaf);
        return;
    }
    QRT3DBoundingSphere sphere = rep.GetBoundingElement();
    if (isPlaced)
        sphere *= matrix;
    block.spheres.Set(leaf, sphere.GetCenter(), sphere.GetRadius());
}

/// Of a bag that places one leaf, as most parts are: all else about it is as it was. False: it needs a closer look.
bool QRTLeafPacker::Editor::Move(const QRTRep& changed, std::uint32_t place)
{
    const std::vector<std::uint32_t>& places = _block.kinds->places;
    std::size_t leaf = _next;
    if (leaf >= places.size() || places[leaf] != place)
        leaf = _block.CountBefore(place);
    _next = leaf + 1;
    if (leaf == places.size() || places[leaf] != place || (_next < places.size() && places[_next] == place))
        return false;
    const auto number = static_cast<std::uint32_t>(leaf);
    if (_block.IsAbsent(number) || _block.GetContent(number).levels || !_block.others.empty() ||
        changed.GetMetaObject() != QRT3DBagRep::MetaObject() || changed.IsHidden())
        return false;
    const auto& bag = static_cast<const QRT3DBagRep&>(changed);
    const QRT4x4Matrix* const matrix = bag.GetMatrix();
    const list<QRTRep>& children = *bag.GetChildren();
    if (!matrix || matrix->IsIdentity() || children.Size() != 1 || children[0]->GetChildren() ||
        children[0]->IsHidden())
        return false;
    QRT3DBoundingSphere sphere = static_cast<const QRT3DRep&>(*children[0]).GetBoundingElement();
    if (sphere.IsEmpty() || !IsSimple(sphere))
        return false;
    sphere *= *matrix;
    _block.spheres.Set(number, sphere.GetCenter(), sphere.GetRadius());
    if (_block.matrices.Set(number, *matrix))
        _block.moved.push_back(number);
    _isWithin = _isWithin && IsWithinBounds(_block, number);
    return true;
}

bool QRTLeafPacker::Editor::Take(QRTRep& changed, std::uint32_t place, bool isLook)
{
    if (!isLook && Move(changed, place))
        return true;
    const Child child(changed, _form, _layers);
    const std::uint32_t first = _block.CountBefore(place), end = _block.CountBefore(place + 1);
    if (first == end ? child.IsPackable() : child.leaves.GetSize() != end - first)
        return false;
    if (first != end && isLook && !TakeLook(first, child))
        return false;
    if (!TakePlaces(first, end, child))
        return false;
    TakeOther(place, child, first == end ? !child.DrawsNothing() : child.state == Child::Marked);
    return true;
}

/// Of the leaves that begin here. False: one draws something else now, or other lines.
bool QRTLeafPacker::Editor::TakeLook(std::uint32_t first, const Child& child)
{
    const QRTLeafBlock::Look look = child.GetLook(), *const known = _block.GetLook(first);
    if (!look.HasSameLines(known ? *known : QRTLeafBlock::Look()))
        return false;
    for (std::uint32_t leaf = first; const auto& [rep, material] : child.leaves) {
        const LeafContents::Content content = LeafContents::Get(*rep, child.form, material);
        if (!content || !content->DrawsTheSame(_block.GetContent(leaf++)))
            return false;
    }
    const bool isSameLook = known ? *known == look : !look.inheritance;
    for (std::uint32_t leaf = first; const auto& [rep, material] : child.leaves) {
        if (!isSameLook || material != _block.GetMaterial(leaf))
            _block.recoloured.push_back(leaf);
        _block.SetLook(leaf, look);
        _block.SetMaterial(leaf++, material);
    }
    return true;
}

/// False: a leaf has levels of detail for another size.
bool QRTLeafPacker::Editor::TakePlaces(std::uint32_t first, std::uint32_t end, const Child& child)
{
    for (std::uint32_t leaf = first; leaf < end; ++leaf) {
        const QRT3DRep& rep = *child.leaves[leaf - first].rep;
        if (const QRTLeafLevels* const levels = _block.GetContent(leaf).levels.get();
            levels && !IsFor(*levels, rep.GetBoundingElement()))
            return false;
        const bool wasAbsent = _block.IsAbsent(leaf);
        Place(_block, leaf, child, rep);
        const bool hasMoved = _block.matrices.Set(leaf, child.GetMatrix());
        if (wasAbsent != _block.IsAbsent(leaf) || hasMoved)
            _block.moved.push_back(leaf);
        _areSameHere &= wasAbsent == _block.IsAbsent(leaf);
        _isWithin &= IsWithinBounds(_block, leaf);
    }
    return true;
}

// ---- children that stand between the leaves

QRTLeafBlock::Other QRTLeafPacker::Editor::GetOther(std::uint32_t place, const Child& child)
{
    if (!child.isPlain)
        return {place};
    return {place, child.bag, child.bag->GetMatrix(), &child.bag->GetPacker()};
}

void QRTLeafPacker::Editor::PlaceOther(QRTLeafBlock& block, std::size_t i)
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

void QRTLeafPacker::Editor::PlaceOthers(QRTLeafBlock& block)
{
    block.otherSpheres = QRTSphereArray(block.others.size());
    for (std::size_t i = 0; i < block.others.size(); ++i)
        PlaceOther(block, i);
}

void QRTLeafPacker::Editor::TakeOther(std::uint32_t place, const Child& child, bool isVisited)
{
    const auto other = std::ranges::lower_bound(_block.others, place, {}, &QRTLeafBlock::Other::place);
    const bool wasVisited = other != _block.others.end() && other->place == place;
    _areOthersMoved |= isVisited != wasVisited;
    if (wasVisited)
        _changedOthers.push_back(place);
    if (isVisited && !wasVisited) {
        _block.others.insert(other, GetOther(place, child));
    } else if (isVisited) {
        *other = GetOther(place, child);
        if (!_areOthersMoved)
            PlaceOther(_block, static_cast<std::size_t>(other - _block.others.begin()));
    } else if (wasVisited) {
        _block.others.erase(other);
    }
}

bool QRTLeafPacker::Editor::Finish()
{
    if ((_layers & ~_block.kinds->layers).any())
        return false;
    if (_areOthersMoved)
        PlaceOthers(_block);
    if (!_areSameHere)
        FindStreams(_block);
    if (!_isWithin)
        Measure(_block);
    return true;
}
