/*
 * Carries changes of single children over into a block that is in use, without renumbering its
 * leaves. Take tries the cheapest way first: KeepOther for a bag between the leaves, Move for a
 * bag that has only moved, and then a Child that is read anew. Spheres, matrices and looks are
 * written at once, while new contents, streams and bounds are only noted in members. Finish must
 * therefore follow the last Take. After a false from either, the block may be changed in part.
 */
#include "basics/Prefetch.h"
#include "reps3d/LeafBlockBuilder.h"
#include "reps3d/LeafBlockMeasure.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"

#include <algorithm>

using namespace QRTInternal;

static bool IsFor(const QRTLeafLevels& levels, const QRT3DBoundingSphere& sphere)
{
    // Compared exactly, since levels are made for one size and place. An empty sphere fits any
    // levels.
    return sphere.IsEmpty() || (sphere.GetCenter() == levels.center && sphere.GetRadius() == levels.radius);
}

/// What a block keeps of a leaf lies in several arrays: none of them waits for another one then.
static void PrefetchLeaf(const QRTLeafBlock& block, std::uint32_t leaf)
{
    // A child may have more leaves now than the block has room for; Take asks for them before it
    // compares the counts.
    if (leaf >= block.count)
        return;
    // Four spheres lie together: leaf 6 is in the second four, at index 1.
    Prefetch(&block.spheres.GetFours()[leaf / 4], 1);
    Prefetch(&block.matrices[leaf], sizeof(QRT4x4Matrix));
    Prefetch(&block.kinds->contents[leaf], 1);
    if (!block.looks.empty())
        Prefetch(&block.looks[leaf], 1);
    if (!block.materials.empty())
        Prefetch(&block.materials[leaf], 1);
}

void QRTLeafPacker::Editor::Place(QRTLeafBlock& block, std::uint32_t leaf, const Child& child,
                                  const Child::Leaf& placed)
{
    const QRT4x4Matrix& matrix = child.GetMatrix(placed);
    const bool isPlaced = !matrix.IsIdentity();
    // This can only turn false here. One leaf without a matrix of its own is enough, even an
    // absent one.
    block.areAllPlaced &= isPlaced;
    if (child.IsAbsent(placed)) {
        block.spheres.Remove(leaf);
        return;
    }
    QRT3DBoundingSphere sphere = placed.rep->GetBoundingElement();
    if (isPlaced)
        sphere *= matrix;
    block.spheres.Set(leaf, sphere.GetCenter(), sphere.GetRadius());
}

/// A plain bag that stands between the leaves stays there while things below it only move, and a large one whatever looks
/// change there. False: it isn't one, or needs a closer look.
bool QRTLeafPacker::Editor::KeepOther(const QRTRep& changed, std::uint32_t place, bool isLook)
{
    // The others are sorted by place, which this search and the insertion in TakeOther rely on.
    const auto other = std::ranges::lower_bound(_block.others, place, {}, &QRTLeafBlock::Other::place);
    if (other == _block.others.end() || other->place != place || other->plainBag != &changed || changed.IsHidden() ||
        (isLook && (!other->isLarge || other->plainBag->HasItselfChangedSince(_since))))
        return false;
    if (isLook)
        other->plainBag->MarkLooksRead(); // so that it tells of the next change
    other->matrix = other->plainBag->GetMatrix();
    _changedOthers.push_back(place);
    // Once others came or went, their indices no longer match those of otherSpheres. Finish places
    // all of them anew then.
    if (!_areOthersMoved)
        PlaceOther(_block, static_cast<std::size_t>(other - _block.others.begin()));
    return true;
}

/// Of a bag below which all else is as it was. False: it needs a closer look.
bool QRTLeafPacker::Editor::Move(const QRTRep& changed, std::uint32_t place)
{
    const std::vector<std::uint32_t>& places = _block.kinds->places;
    // Children often change in their order, so _next may already be the first leaf of this one.
    // With places 0, 0, 1, 1, 2 it is 2 after child 0: places[2] is 1 and places[1] is not, so
    // child 1 needs no search. The look at the leaf before is needed, as _next may have stopped
    // amid the leaves of a child.
    if (_next >= places.size() || places[_next] != place || (_next > 0 && places[_next - 1] == place))
        _next = _block.CountBefore(place);
    // A child without leaves in the block, one that is visited, or one that isn't a bag can't be
    // moved this way.
    if (_next == places.size() || places[_next] != place ||
        std::ranges::binary_search(_block.others, place, {}, &QRTLeafBlock::Other::place) ||
        changed.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    _end = _block.CountBefore(place + 1); // children may have come and gone, of which another change tells
    // The walk counts leaves as it goes. If it ends elsewhere than the block does, the two
    // disagree about the leaves and Take must read the child anew.
    return MoveBelow(static_cast<const QRT3DBagRep&>(changed), nullptr, false, 0) && _next == _end;
}

// Walks the bags in the order in which their leaves are numbered, with _next as the leaf that
// comes next. Each way through must move _next past all leaves of the bag, or later leaves get the
// places of others. The matrix is the product of all above this bag, null while none of them has
// one.
bool QRTLeafPacker::Editor::MoveBelow(const QRT3DBagRep& bag, const QRT4x4Matrix* matrix, bool isPlacedAnew, int depth)
{
    if (depth == MostDepth)
        return false;
    // A matrix that changed further up moves all leaves below, even those of bags that report no
    // change.
    isPlacedAnew = isPlacedAnew || bag.HasItselfChangedSince(_since);
    // A count of 0 may mean that it isn't known, so such a bag is walked through.
    if (!isPlacedAnew && !bag.HasChangedSince(_since) && bag.GetLeafCount() > 0) {
        _next += bag.GetLeafCount();
        // Only the topmost bag can be hidden here, since moveChild steps over hidden ones. Its
        // leaves have to become absent, which a move can't do.
        return !bag.IsHidden();
    }
    // Lives as long as this call, and so through all calls below that point to it.
    QRT4x4Matrix product;
    if (const QRT4x4Matrix* const own = bag.GetMatrix(); own && !own->IsIdentity()) {
        if (matrix)
            product.multiply(*own, *matrix);
        matrix = matrix ? &product : own;
    }
    const auto moveChild = [&](const QRTRep& child) {
        if (child.IsHidden()) { // it is looked at when it shows
            _next += CountLeaves(child);
            return true;
        }
        if (child.GetMetaObject() == QRT3DBagRep::MetaObject())
            return MoveBelow(static_cast<const QRT3DBagRep&>(child), matrix, isPlacedAnew, depth + 1);
        // Without any matrix above it the leaf is left to TakePlaces, which also handles identity.
        return matrix && !child.GetChildren() &&
               MoveLeaf(static_cast<std::uint32_t>(_next++), static_cast<const QRT3DRep&>(child), *matrix);
    };
    const std::uint32_t count = bag.GetLeafCount();
    // With one change below, the walk goes straight to it. If the bag has 10 leaves from leaf 20
    // on and 4 of them stand before the changed child, that child begins at leaf 24, and _next is
    // 30 afterwards.
    if (const QRTRep* const only = isPlacedAnew || count == 0 ? nullptr : bag.GetOnlyChange(_since)) {
        const std::size_t first = _next;
        _next += CountLeavesBefore(bag, *only);
        if (!moveChild(*only))
            return false;
        _next = first + count;
        return !bag.IsHidden();
    }
    PrefetchFirst(*bag.GetChildren(), sizeof bag);
    return std::ranges::all_of(*bag.GetChildren(), [&](const QRTRep* child) { return moveChild(*child); }) &&
           !bag.IsHidden();
}

// Writes the new place of one leaf that was there before and still is. False leaves this leaf
// untouched, though those before it may have moved already; TakePlaces then goes over the child
// again.
bool QRTLeafPacker::Editor::MoveLeaf(std::uint32_t leaf, const QRT3DRep& rep, const QRT4x4Matrix& matrix)
{
    PrefetchLeaf(_block, leaf);
    // Past _end the leaf would be one of another child. An absent leaf may have to appear, and
    // levels must be compared with the new sphere: TakePlaces does both.
    if (leaf >= _end || _block.IsAbsent(leaf) || _block.GetContent(leaf).levels)
        return false;
    QRT3DBoundingSphere sphere = rep.GetBoundingElement();
    if (sphere.IsEmpty() || !IsSimple(sphere))
        return false;
    sphere *= matrix;
    _block.spheres.Set(leaf, sphere.GetCenter(), sphere.GetRadius());
    if (_block.matrices.Set(leaf, matrix))
        _block.moved.push_back(leaf);
    // One leaf outside is enough for Finish to measure all again, so the others needn't be
    // compared after it.
    _isWithin = _isWithin && IsWithinBounds(_block, leaf);
    return true;
}

bool QRTLeafPacker::Editor::Take(QRTRep& changed, std::uint32_t place, bool isLook, bool hasMoved)
{
    if (KeepOther(changed, place, isLook) || (!isLook && Move(changed, place)))
        return true;
    // Equal bounds mean that the child has no leaves in the block.
    const std::uint32_t first = _block.CountBefore(place), end = _block.CountBefore(place + 1);
    const auto take = [&](const Child& child) {
        for (const Child::Leaf& leaf : child.leaves)
            PrefetchLeaf(_block, first + leaf.number);
        // The numbers of all later leaves depend on this count. A child without leaves here may
        // change as it likes until it could be packed; one with leaves must keep just as many.
        // leafCount also counts leaves that were skipped as unchanged, which child.leaves doesn't
        // list.
        if (first == end ? child.IsPackable() : child.leafCount != end - first)
            return false;
        if (first != end && ((isLook && !TakeLook(first, child)) || !TakePlaces(first, child, hasMoved)))
            return false;
        TakeOther(place, child, first == end ? !child.DrawsNothing() : child.state == Child::Marked);
        return true;
    };
    // With _since, the Child lists only leaves that may have changed, and leaf.number tells where
    // each belongs. That isn't enough if the child was visited until now, since all of its leaves
    // may have to appear.
    if (first != end && !std::ranges::binary_search(_block.others, place, {}, &QRTLeafBlock::Other::place)) {
        const Child child(changed, _form, _layers, _room, _block.kinds->mostOfChild, _since);
        if (child.state != Child::Marked) // else all of its leaves become absent
            return take(child);
    }
    // Lists each leaf, whether it changed or not. The Child above is gone by now, so its room can
    // be used again.
    return take(Child(changed, _form, _layers, _room, _block.kinds->mostOfChild));
}

/// Of the leaves that begin here. False: only a visit tells what one of them draws now.
bool QRTLeafPacker::Editor::TakeLook(std::uint32_t first, const Child& child)
{
    // Two rounds: looks and materials are written only when the content of each leaf is known. The
    // lines must be compared in the first, before SetLook replaces the look they are compared
    // with.
    for (const Child::Leaf& taken : child.leaves) {
        const std::uint32_t leaf = first + taken.number;
        const QRTLeafBlock::Look* const known = _block.GetLook(leaf);
        _areLinesNew |= !child.GetLook(taken).HasSameLines(known ? *known : QRTLeafBlock::Look());
        const LeafContents::Content content = LeafContents::Get(*taken.rep, child.GetForm(taken), taken.material);
        if (!content)
            return false;
        if (!content->DrawsTheSame(_block.GetContent(leaf)))
            _newContents.push_back({leaf, content});
    }
    for (const Child::Leaf& taken : child.leaves) {
        const std::uint32_t leaf = first + taken.number;
        const QRTLeafBlock::Look look = child.GetLook(taken), *const known = _block.GetLook(leaf);
        // A leaf without a look of its own equals one to which nothing is lent.
        if (!(known ? *known == look : !look.inheritance) || taken.material != _block.GetMaterial(leaf))
            _block.recoloured.push_back(leaf);
        _block.SetLook(leaf, look);
        _block.SetMaterial(leaf, taken.material);
    }
    return true;
}

/// Of leaves that have moved, come or gone. False: one has levels of detail for another size.
bool QRTLeafPacker::Editor::TakePlaces(std::uint32_t first, const Child& child, bool mayHaveMoved)
{
    for (const Child::Leaf& placed : child.leaves) {
        const std::uint32_t leaf = first + placed.number;
        // A leaf that was and is present can be passed over if nothing moved. One that appears or
        // goes needs its sphere set or removed in any case.
        if (!mayHaveMoved && !_block.IsAbsent(leaf) && !child.IsAbsent(placed))
            continue;
        if (const QRTLeafLevels* const levels = _block.GetContent(leaf).levels.get();
            levels && !IsFor(*levels, placed.rep->GetBoundingElement()))
            return false;
        // Asked before Place, which changes the answer.
        const bool wasAbsent = _block.IsAbsent(leaf);
        Place(_block, leaf, child, placed);
        const bool hasMoved = _block.matrices.Set(leaf, child.GetMatrix(placed));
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
    return {place, child.bag, child.bag->GetMatrix(), &child.bag->GetPacker(), child.isLarge};
}

// Gives the i-th of the others its sphere. A bag whose sphere is infinite or has a size in
// millimetres can't be bounded by it: it loses its plainBag and stands everywhere, as one that
// isn't plain does. KeepOther no longer finds it then, and its next change goes through a Child.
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
    // Only coming or going shifts the indices. An entry that is merely replaced keeps its own, so
    // its sphere can be set at once.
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

/// Other leaves keep theirs.
void QRTLeafPacker::Editor::ExchangeContents()
{
    // Changes a copy, as others may still hold the old Kinds. New lines alone lead here as well:
    // then the contents stay, and SetKinds gives the block a new number.
    auto kinds = std::make_shared<QRTLeafBlock::Kinds>(*_block.kinds);
    std::vector<LeafContents::Content> contents = std::move(kinds->sharedContents);
    NumberTable numbers; // by their address
    for (const NewContent& changed : _newContents) {
        std::uint32_t& number = numbers[reinterpret_cast<std::uintptr_t>(changed.content.get())];
        if (number == NumberTable::Absent) {
            number = static_cast<std::uint32_t>(contents.size());
            contents.push_back(changed.content);
        }
        kinds->contents[changed.leaf] = number;
    }
    kinds->sharedContents.clear();
    // Contents that no leaf uses any more are dropped. If leaves had 0, 1, 1 and the first takes a
    // new content 2, then 2, 1, 1 becomes 0, 1, 1, and the old content 0 is left out.
    std::vector<std::uint32_t> kept(contents.size(), NumberTable::Absent); // their numbers among those that are left
    for (std::uint32_t& content : kinds->contents) {
        if (kept[content] == NumberTable::Absent) {
            kept[content] = static_cast<std::uint32_t>(kinds->sharedContents.size());
            kinds->sharedContents.push_back(std::move(contents[content]));
        }
        content = kept[content];
    }
    SetKinds(_block, std::move(kinds));
}

// The order counts: contents are exchanged before FindStreams reads them. Bounds are measured
// again only if a leaf left them, so they may stay wider than needed after leaves drew closer
// together.
bool QRTLeafPacker::Editor::Finish()
{
    if ((_layers & ~_block.kinds->layers).any())
        return false;
    if (!_newContents.empty() || _areLinesNew)
        ExchangeContents();
    if (_areOthersMoved)
        PlaceOthers(_block);
    if (!_areSameHere)
        FindStreams(_block);
    if (!_isWithin)
        Measure(_block);
    return true;
}
