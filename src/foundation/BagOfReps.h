/*
 * Holds a node of the scene graph that has children and perhaps a matrix, and passes drawing,
 * measuring and changes between the children and the parents. Children may hang below several
 * bags, so the list here and the parent lists of the children must always be changed together;
 * Link, Unlink and LetGo do that. A change marks the bounds invalid and notes its time, and
 * measuring happens later through ComputeBoundingElement. In wide bags _childBounds mirrors the
 * child list by position and must follow each change of it or be dropped. Drawing goes from Draw
 * through DrawShading and WithMatrix to DrawChildren, which calls Draw of the children.
 */
#pragma once

// The functions of QRTBagOfReps, for the two sources that make a 2D and a 3D bag of it.

#include "basics/Prefetch.h"
#include "foundation/AddingBag.h"
#include "foundation/ChangeTime.h"
#include "foundation/ChildBounds.h"
#include "foundation/ChildVisit.h"
#include "foundation/DeepTrees.h"
#include "foundation/IsBelow.h"
#include "foundation/PartBoxes.h"
#include "foundation/PartMoves.h"
#include "foundation/PathVisit.h"
#include "foundation/QRTBagOfReps.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "foundation/SemanticLevel.h"
#include "foundation/TightSphere.h"
#include "geometry/QRT2DBoundingBox.h"
#include "system/QRTEnvironment.h"

#include <algorithm>
#include <optional>

namespace QRTInternal {

/// The order of the look word's bytes, the lowest first: kind and modes, then priority, line and colour.
inline bool LooksBefore(const QRTRep* a, const QRTRep* b)
{
    // Swapping makes the lowest byte weigh most: 0x01000002 comes before 0x00000003, as 0x02000001
    // is less than 0x03000000.
    return __builtin_bswap32(a->GetGraphicAttributeSet().GetLookWord()) <
           __builtin_bswap32(b->GetGraphicAttributeSet().GetLookWord());
}

/// Leaves stand before bags. Not in drawings: there the order says what lies over what.
inline bool PutsLeavesFirst()
{
    // The environment is asked once per process; a later change of the variable has no effect.
    static const bool leavesFirst = QRTGetEnv("QRTSortRep") != nullptr;
    return leavesFirst;
}

/// In the hidden space a bag that is hidden shows all that hangs below it.
class HiddenBagVisit
{
public:
    // The flag is raised here but not lowered, so a shown bag inside a hidden one keeps the 1. The
    // destructor brings back the value from before, which makes nested visits work.
    HiddenBagVisit(QRTRender& render, const QRTRep& bag) : _render(render), _former(render.insideHiddenBag)
    {
        if (!render.showSpace && bag.IsHidden())
            render.insideHiddenBag = 1;
    }
    HiddenBagVisit(const HiddenBagVisit&) = delete;
    HiddenBagVisit& operator=(const HiddenBagVisit&) = delete;
    ~HiddenBagVisit() { _render.insideHiddenBag = _former; }

private:
    QRTRender& _render;
    const int _former;
};

// A filtered bag is skipped unless the render inherits filters. A hidden one is skipped in the
// shown space and, when its look is show-free, in the hidden space as well.
inline bool IsSkipped(QRTRender& render, const QRTRep& bag)
{
    return (bag.IsFiltered() && !render.FilterInheritance()) ||
           (bag.IsHidden() && (render.showSpace || bag.GetGraphicAttributeSet().IsShowFree()));
}

} // namespace QRTInternal

// --- Life ------------------------------------------------------------------------------------------------------------

template <class Rep, class Matrix>
QRTBagOfReps<Rep, Matrix>::QRTBagOfReps() = default;

template <class Rep, class Matrix>
QRTBagOfReps<Rep, Matrix>::QRTBagOfReps(QRTModelIdentificator& identificator, void* controller)
    : Rep(identificator, controller)
{}

// The copy shares the children but gets a matrix of its own. As the bag is new, no child can have
// it as a parent yet, which AddingBag tells them to save the search.
template <class Rep, class Matrix>
QRTBagOfReps<Rep, Matrix>::QRTBagOfReps(const QRTBagOfReps& other)
    : Rep(other), _children(other._children), _matrix(other._matrix ? new Matrix(*other._matrix) : nullptr)
{
    const QRTInternal::AddingBag adding(*this);
    for (QRTRep* child : _children) {
        QRTInternal::TellOfMove(other, *child);
        child->AddParent(*this);
    }
}

template <class Rep, class Matrix>
QRTBagOfReps<Rep, Matrix>& QRTBagOfReps<Rep, Matrix>::operator=(const QRTBagOfReps& other)
{
    // Without this test Empty would throw away the children that are to be copied.
    if (this == &other)
        return *this;
    Rep::operator=(other);
    Empty();
    _children = other._children;
    for (QRTRep* child : _children) {
        QRTInternal::TellOfMove(other, *child);
        child->AddParent(*this);
    }
    if (other._matrix)
        SetMatrix(*other._matrix);
    else
        ResetMatrix();
    // Needed for two bags without a matrix, where ResetMatrix returns before it marks anything.
    this->SetInvalid();
    return *this;
}

template <class Rep, class Matrix>
QRTBagOfReps<Rep, Matrix>::~QRTBagOfReps()
{
    // Children outlive the bag; they just lose it as a parent.
    for (QRTRep* child : _children)
        child->RemoveParent(*this);
    if (_matrix)
        _matrix->Release();
}

/// The bag is measured at once: only those above it hear of a change.
template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::Empty()
{
    // Read before the children go. A bag that was not measured is left so, and measuring is put
    // off until somebody asks.
    const bool wasMeasured = !this->IsInvalid();
    for (QRTRep* child : _children)
        LetGo(*child);
    _children.RemoveAll();
    _childBounds.reset();
    this->ChildLookChanged(*this);
    if (!wasMeasured)
        return;
    this->SetInvalid();
    ComputeBoundingElement(1);
}

/// Takes no memory: hosts close documents when there is none left.
template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::Destroy()
{
    QRTList<QRTRep> orphans;
    // The bag is empty from here on, so nothing that the ending children do can meet a
    // half-cleared list.
    orphans.Swap(_children);
    _childBounds.reset();
    // The predicate also takes the bag from the child's parents. A child with two parents has one
    // left, drops out of the orphans and lives on; one without a parent stays in the list and is
    // destroyed below.
    orphans.RemoveIf([this](QRTRep* child) {
        child->RemoveParent(*this);
        return child->GetNbParents() > 0;
    });
    const QRTInternal::DestroyedBag bag;
    for (QRTRep* orphan : orphans)
        bag.Destroy(*orphan);
    Rep::Destroy();
}

// --- Children --------------------------------------------------------------------------------------------------------

template <class Rep, class Matrix>
bool QRTBagOfReps<Rep, Matrix>::IsAbove(const QRTRep& child) const
{
    const QRTInternal::SemanticLevel level(QRTInternal::SemanticLevel::AsItIs); // a look at them reads no file
    // A leaf can be above nothing, which spares the search for most additions. A bag that has this
    // one below it must not become its child, or visits would run in a circle.
    return child.GetChildren() && QRTInternal::IsBelow(*this, child);
}

/// The search for a child that is here already runs on the shorter side.
template <class Rep, class Matrix>
bool QRTBagOfReps<Rep, Matrix>::Link(QRTRep& child)
{
    // Applies to 3D leaves alone; bags and 2D children are appended.
    const bool isFirst = QRTInternal::PutsLeavesFirst() && child.IsA3DRep() && !child.GetChildren();
    isFirst ? _children.GrowFreeSlotsBefore() : _children.GrowFreeSlotsAfter(); // what may fail comes before any change
    const auto insert = [&] {
        if (isFirst)
            _children.InsertFirst(&child);
        else
            _children.Append(&child);
        // Runs after the list has changed, so that the position of an appended child is the new
        // size less one.
        if (_childBounds)
            _childBounds->Enter(isFirst ? 0 : _children.Size() - 1, &child);
    };
    const int parentCount = child.GetNbParents();
    // With 3 children here and 1000 parents there, three comparisons find a duplicate, and
    // AddParent may then skip its own search. Otherwise AddParent searches the parents, and a
    // count that didn't grow tells of a duplicate.
    if (_children.Size() < parentCount) {
        if (_children.Contains(&child))
            return false;
        // The slot for the parent is taken before the child enters the list, so that running out
        // of memory here leaves both sides as they were. The parent list exists, since the count
        // is above 0 on this path.
        child.GetParents()->GrowFreeSlotsAfter();
        insert();
        const QRTInternal::AddingBag adding(*this);
        child.AddParent(*this);
        return true;
    }
    child.AddParent(*this);
    if (child.GetNbParents() == parentCount)
        return false;
    insert();
    return true;
}

template <class Rep, class Matrix>
HRESULT QRTBagOfReps<Rep, Matrix>::AddChild(QRTRep& child)
{
    // Refuses the bag itself, a child of the other dimension, one without references and one that
    // would close a circle.
    if (&child == this || child.IsA3DRep() != this->IsA3DRep() || child.GetRefNbr() < 1 || IsAbove(child))
        return E_FAIL;
    // Asked before Link, which would make this bag a parent as well.
    if (const QRTRep* const other = child.GetRepParents(0); other && other != this)
        QRTInternal::TellOfMove(*other, child);
    const bool isNew = Link(child);
    // Also runs for a child that was here already: the result is then E_FAIL, yet the bag is
    // marked to be measured again.
    ChildAdded(child);
    return isNew ? S_OK : E_FAIL;
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::Unlink(const QRTRep& child)
{
    // The size is read before the removal shrinks the list; a position below it means that the
    // child was found.
    const int count = _children.Size(), position = _children.RemoveItem(&child);
    if (_childBounds && position < count)
        _childBounds->Leave(position, &child);
}

/// Another bag may lay its texture otherwise. What was shown here too, such as a highlight, stays as it is.
template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::LetGo(QRTRep& child)
{
    // Told while the child still hangs here, before the link to the parent is cut.
    QRTInternal::TellOfMove(*this, child);
    child.RemoveParent(*this);
    if (child.GetNbParents() == 0 || this->GetGraphicMaterial())
        child.SetIsValidTC(0);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ChildAdded(QRTRep& child)
{
    NoteChild(child);
    this->SetInvalid();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::NoteChild(QRTRep& child)
{
    if (_childBounds)
        _childBounds->Note(&child);
    // The bag names itself as the changed one, because a change of the list belongs to no single
    // child.
    this->ChildLookChanged(*this);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::RemoveChild(QRTRep& child)
{
    if (&child == this)
        return;
    // RemoveChildren takes out this one child without marking the bounds; the mark is added here.
    RemoveChildren(child);
    this->SetInvalid();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::RemoveChildren(QRTRep& child)
{
    if (&child == this)
        return;
    // The order matters: the bounds are told of the position while they still match the list, then
    // the child loses its parent, and the change is noted last.
    Unlink(child);
    LetGo(child);
    NoteChild(child);
}

/// Children that end one by one mark the bag once; it is measured when somebody asks.
template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ForgetChild(QRTRep& child)
{
    // LetGo is left out, as the child is ending and clears its own side.
    Unlink(child);
    NoteChild(child);
    Rep::ChildChanged(child);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ChildChanged(QRTRep& child)
{
    if (_childBounds)
        _childBounds->Note(&child);
    // The time is noted before the parents hear of the change and may ask for it.
    NoteBelow(child);
    Rep::ChildChanged(child);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::NoteBelow(QRTRep& child)
{
    // Keeps two times, so that a change of one child can be told from changes of others. If A
    // changes at 5 and 7 and B at 9, B is the changed child, _changedAt is 9 and _othersChangedAt
    // is 7: all but B are as they were since 7.
    if (_changedChild != &child) {
        _othersChangedAt = _changedAt;
        _changedChild = &child;
    }
    _changedAt = QRTInternal::ChangeTime::GetNow();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::NoteOwnChange()
{
    _ownChangeAt = QRTInternal::ChangeTime::GetNow();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::SetLeafCount(std::uint32_t count) const
{
    // The time moves just when the number differs, while the count is marked as fresh in either
    // case.
    if (count != this->_leafCount)
        _newCountAt = QRTInternal::ChangeTime::GetNow();
    this->_leafCount = count;
    this->_isLeafCountOld = 0;
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ChildLookChanged(QRTRep& child)
{
    // Set before the early return, because the count of leaves grows old whether or not somebody
    // has read the looks.
    this->_isLeafCountOld = 1;
    NoteBelow(child);
    if (!_looksAreRead)
        return;
    _isPassingOn = true;
    this->LookChanged(); // parents ask whether they read through here
    _isPassingOn = false;
    // Later changes stop here until the looks are read again, so a series of them climbs to the
    // parents once.
    _looksAreRead = false;
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::SortGraphicAttributeSet()
{
    // Depth first: the children order their own lists before this one is ordered.
    _children.Start();
    while (QRTRep* const child = _children.Next())
        child->SortGraphicAttributeSet();
    std::vector<QRTRep*> sorted(_children.begin(), _children.end());
    // Stable, so that children with equal looks keep their order.
    std::stable_sort(sorted.begin(), sorted.end(), QRTInternal::LooksBefore);
    _children.RemoveAll();
    for (QRTRep* child : sorted)
        _children.Append(child);
    // The positions in it no longer fit the list. The bounds of the bag itself don't depend on the
    // order and stay valid.
    _childBounds.reset();
    this->ChildLookChanged(*this);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::SetHighlightMode(int on, int recursive)
{
    Rep::SetHighlightMode(on, recursive);
    if (!recursive)
        return;
    _children.Start();
    while (QRTRep* const child = _children.Next())
        child->SetHighlightMode(on, recursive);
}

// --- Matrix ----------------------------------------------------------------------------------------------------------

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::SetMatrix(const Matrix& matrix)
{
    // An existing matrix is overwritten in place, so its address stays the same.
    if (_matrix)
        *_matrix = matrix;
    else
        _matrix = new Matrix(matrix);
    NoteOwnChange();
    this->SetInvalid();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ResetMatrix()
{
    if (!_matrix)
        return;
    _matrix->Release();
    _matrix = nullptr;
    NoteOwnChange();
    this->SetInvalid();
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::PlaceBounds(BoundsOfBag& bounds) const
{
    // An identity matrix counts as none, here and in the visits.
    if (_matrix && !_matrix->IsIdentity())
        bounds *= *_matrix;
}

// --- Visit -----------------------------------------------------------------------------------------------------------

template <class Rep, class Matrix>
int QRTBagOfReps<Rep, Matrix>::IsOkToDraw(QRTRender& render, int inside)
{
    // OkToDraw may change its argument, which is a copy here, so the caller's value stays.
    return this->OkToDraw(render, &inside);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::Draw(QRTRender& render, int inside)
{
    if (QRTInternal::IsSkipped(render, *this))
        return;
    const QRTInternal::HiddenBagVisit visit(render, *this);
    void* state = nullptr;
    // The end call below follows even when the render declines the bag, and gets back the state
    // that the start has set.
    if (render.DrawRepresentation(*this, inside, state))
        this->DrawShading(render, inside);
    render.EndDrawRepresentation(*this, state);
}

/// Visits with the render of the matrix, when there is one; a render that hands out none skips the content.
template <class Rep, class Matrix>
template <class Visit>
void QRTBagOfReps<Rep, Matrix>::WithMatrix(QRTRender& render, Visit visit)
{
    const bool isPlaced = _matrix && !_matrix->IsIdentity();
    // The end steps run in the reverse order of the start, and the matrix is popped from the outer
    // render, not from the inner one. When no inner render comes, nothing has been started and
    // nothing is popped.
    QRTRender* const inner = isPlaced ? render.PushMatrix(*_matrix) : &render;
    if (!inner)
        return;
    BeginContent(*inner);
    inner->PushReference();
    visit(*inner);
    inner->PopReference();
    EndContent(*inner);
    if (isPlaced)
        render.PopMatrix(inner);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::DrawShading(QRTRender& render, int inside)
{
    int insideForChildren = inside;
    // The test may change the value for the children. The render has it during the visit and gets
    // the former one back afterwards.
    if (!this->OkToDraw(render, &insideForChildren))
        return;
    render.SetInside(insideForChildren);
    WithMatrix(render, [&](QRTRender& inner) { DrawChildren(inner, insideForChildren); });
    render.SetInside(inside);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::DrawChildren(QRTRender& render, int inside)
{
    // The render may take over all children at once; then there is nothing left to visit.
    if (render.DrawLeavesOf(*this, inside))
        return;
    const QRTInternal::DrawnBag bag;
    // Limits the recursion: in a tree that is too deep the rest is reported instead of drawn, so
    // that the stack doesn't run out.
    if (bag.IsDeepest())
        return bag.ReportRest();
    std::vector<std::uint32_t> chosen;
    // Chosen places are positions in the child list, so the list must not change between the
    // choice and the drawing.
    if (render.ChooseChildren(*this, chosen)) {
        for (const std::uint32_t place : chosen)
            _children[static_cast<int>(place)]->Draw(render, inside);
    } else {
        QRTInternal::PrefetchFirst(_children, sizeof *this);
        for (int i = 0; i < _children.Size(); ++i)
            QRTInternal::VisitChild(render, *this, i, [&] { _children[i]->Draw(render, inside); });
    }
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (QRTInternal::IsSkipped(render, *this))
        return;
    const QRTInternal::HiddenBagVisit visit(render, *this);
    // A bag that is filtered out here gets no end call, unlike in Draw.
    if (render.FilterRepresentation(*this))
        return;

    {
        // The inner block ends this object before the filter is closed.
        const QRTInternal::BackgroundLeave background(render, *this);
        int insideForChildren = inside;
        if (this->OkToDraw(render, &insideForChildren))
            DrawPathWithoutFilter(render, inside, &path);
    }
    render.EndFilterRepresentation(*this);
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::DrawPathWithoutFilter(QRTRender& render, int inside, QRTRepPath* path)
{
    const QRTGraphicAttributeSet& look = this->GetGraphicAttributeSet();
    const int inheritance = QRTInternal::GetInheritanceOfPath(*this);
    render.InheritAttributes(&look, inheritance);
    const auto drawChild = [&](QRTRep& child, int place) {
        // Asked anew for each child, before a matrix is pushed for it.
        if (!this->IsDrawableNow(render))
            return;
        WithMatrix(render, [&](QRTRender& inner) {
            QRTInternal::VisitChild(inner, *this, place,
                                    [&] { QRTInternal::DrawAlongPath(child, inner, inside, *path); });
        });
    };
    // While the path names a further child, that one alone is visited. When it names none, it ends
    // at this bag and all children are drawn. A null path draws nothing.
    if (QRTRep* const next = path ? path->NextChildRep() : nullptr)
        drawChild(*next, _children.Locate(next));
    else if (path)
        for (int i = 0; i < _children.Size(); ++i)
            drawChild(*_children[i], i);
    // Undoes the inheritance from above; with 0 there is nothing to undo.
    if (inheritance)
        render.InheritAttributes(&look, QRTInheritance::End(inheritance));
}

// --- Bounds ----------------------------------------------------------------------------------------------------------

template <class Rep, class Matrix>
template <class Measure>
void QRTBagOfReps<Rep, Matrix>::UniteChildren(int space, Measure measure)
{
    // A box around a turned box grows: a square of side 10 turned by 45 degrees needs one of about
    // 14.1. So in 2D each child's box is placed before it is added, while spheres, which don't
    // grow by turning, are united first and placed once.
    constexpr bool GrowsWhenTurned = std::is_same_v<BoundsOfBag, QRT2DBoundingBox>; // then the small ones are turned
    // With a space other than 0 hidden children are left out; with 0 all count.
    const auto isLeftOut = [space](const QRTRep& child) { return space && child.IsHidden(); };
    QRTInternal::PrefetchFirst(_children, sizeof *this);
    for (QRTRep* child : _children)
        if (!isLeftOut(*child)) {
            BoundsOfBag bounds = measure(*child);
            if (GrowsWhenTurned)
                PlaceBounds(bounds);
            this->AddBoundingElement(bounds);
        }
    if constexpr (!GrowsWhenTurned) {
        // Spheres added one by one depend on the order and turn out too large, so with two or more
        // children a tighter one is sought from theirs. It has to come before the matrix, as the
        // children's spheres are not placed yet.
        if (_children.Size() > 1)
            this->_bounds = QRTInternal::GetTightSphere(this->_bounds, [&](auto use) {
                for (const QRTRep* child : _children)
                    if (!isLeftOut(*child))
                        use(static_cast<const Rep&>(*child).GetBoundingElement());
            });
        if (_matrix && !_matrix->IsIdentity())
            this->_bounds = QRTInternal::PlaceSphere(this->_bounds, *_matrix,
                                                     [this] { return QRTInternal::GetBoxOfParts(_children); });
    }
}

/// A bag holds what is shown below it; in the hidden space its hidden children, too. Theirs are the same whoever asks first.
template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::ComputeBoundingElement(int space)
{
    // Gives bounds in the children's coordinates. A hidden child yields empty ones, which keeps
    // its position in the kept bounds of a wide bag.
    const auto measure = [space](QRTRep& child) {
        if (space && child.IsHidden())
            return BoundsOfBag();
        // At the greatest depth the child is measured from its lowest bags upwards first, so that
        // asking for its bounds needs no deeper recursion.
        if (child.IsInvalid() && QRTInternal::MeasuredBag::IsDeepest())
            QRTInternal::MeasuredBag::MeasureFromBelow(child);
        return static_cast<Rep&>(child).GetBoundingElement();
    };
    const QRTInternal::MeasuredBag bag;
    const bool isWide = _children.Size() >= QRTInternal::ChildBounds<Rep>::WideFrom;
    this->ResetBoundingElement();
    struct Measurement // one that memory ends early leaves the bag unmeasured
    {
        BoundsOfBag& bounds;
        bool isDone = false;
        ~Measurement()
        {
            // Reached when an exception such as a failed allocation leaves the function before
            // isDone is set.
            if (!isDone)
                bounds.SetInvalid();
        }
    } measurement{this->_bounds};
    if (isWide) {
        using ChildBounds = QRTInternal::ChildBounds<Rep>;
        // Kept from the second measurement on, or at once in a very wide bag. The first one
        // otherwise works with a temporary object that is gone at the end.
        if (!_childBounds && (_wasMeasured || _children.Size() >= ChildBounds::VeryWideFrom))
            _childBounds = std::make_unique<ChildBounds>();
        std::optional<ChildBounds> once; // most bags are measured once, and need no more
        ChildBounds& ofChildren = _childBounds ? *_childBounds : once.emplace();
        this->AddBoundingElement(ofChildren.Update(_children, space, measure));
        // The matrix is applied to the union here, not to each child, so the kept bounds stay
        // usable when the matrix changes.
        if constexpr (std::is_same_v<BoundsOfBag, QRT2DBoundingBox>)
            PlaceBounds(this->_bounds);
        else if (_matrix && !_matrix->IsIdentity())
            this->_bounds =
                QRTInternal::PlaceSphere(this->_bounds, *_matrix, [&ofChildren] { return ofChildren.GetBox(); });
        _wasMeasured = true;
    } else {
        // A bag that has shrunk below the limit goes back to the plain way and frees the memory.
        _childBounds.reset();
        UniteChildren(space, measure);
    }
    measurement.isDone = true;
}

template <class Rep, class Matrix>
auto QRTBagOfReps<Rep, Matrix>::GetShowBoundingElement() -> BoundsOfBag
{
    // Infinite bounds are made valid but not reset, so they are not lost by asking.
    if (this->_bounds.IsInfinite())
        this->_bounds.SetValid();
    else
        this->ResetBoundingElement();
    // The children answer with their shown bounds too, so the whole tree below is gone through.
    // The result replaces the stored bounds of the bag.
    UniteChildren(1, [](QRTRep& child) { return static_cast<Rep&>(child).GetShowBoundingElement(); });
    return this->_bounds;
}

template <class Rep, class Matrix>
auto QRTBagOfReps<Rep, Matrix>::GetNoshowBoundingElement(int& hidden) -> BoundsOfBag
{
    if (this->_bounds.IsInfinite())
        this->_bounds.SetValid();
    else
        this->ResetBoundingElement();
    if (this->IsHidden())
        hidden = 1;
    // The 0 keeps hidden children in. All calls share the flag, which is set here and not cleared.
    UniteChildren(0, [&hidden](QRTRep& child) { return static_cast<Rep&>(child).GetNoshowBoundingElement(hidden); });
    return this->_bounds;
}

template <class Rep, class Matrix>
void QRTBagOfReps<Rep, Matrix>::UpdateBoundingElement(const BoundsOfBag& bounds)
{
    // The bounds come in the coordinates of the children and are placed before they are added. The
    // bag can just grow by this; to shrink it must be measured anew.
    BoundsOfBag placed = bounds;
    PlaceBounds(placed);
    this->AddBoundingElement(placed);
    // The name fits the dimension of this bag, and a parent has the same dimension as its child,
    // so the cast below is valid.
    const char* const bag = this->IsA3DRep() ? "QRT3DBagRep" : "QRT2DBagRep";
    for (int i = 0; QRTRep* parent = this->GetRepParents(i); ++i) {
        // Parent bags grow by the bounds of this whole bag, and so on upwards; parents of other
        // kinds are measured from scratch.
        if (parent->IsAKindOf(bag))
            static_cast<QRTBagOfReps*>(parent)->UpdateBoundingElement(this->GetBoundingElement());
        else
            parent->ComputeBoundingElement(1);
    }
}
