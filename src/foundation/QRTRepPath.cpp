/*
 * Keeps a chain of weak references to reps, from the scene down to a part, and walks it with a
 * cursor. An init call puts the cursor just outside one end and fixes the direction; a step then
 * moves first and reads after. A null rep means either the end of the way or a rep that has ended,
 * so a walk stops at both.
 */
#include "foundation/QRTRepPath.h"

#include "basics/BulkHeap.h"
#include "foundation/QRTRep.h"
#include "foundation/QRTRepWeakRef.h"
#include "threads/QRTMemoryPools.h"

#include <algorithm>

void* QRTRepPath::operator new(std::size_t size)
{
    return QRTInternal::BulkHeap::New(size);
}

void* QRTRepPath::operator new(std::size_t size, void* pool, void* hint, int kind)
{
    return QRTInternal::NeedBlock(QRTSpecializedNew(size, pool, hint, kind));
}

void QRTRepPath::operator delete(void* block)
{
    QRTInternal::BulkHeap::Delete(block);
}

void QRTRepPath::operator delete(void* block, void*, void*, int)
{
    QRTSpecializedDelete(block);
}

QRTRepPath::QRTRepPath(QRTViewpoint* viewpoint)
{
    SetViewpoint(viewpoint);
}

QRTRepPath::QRTRepPath(const QRTRepPath& other)
    : _cursor(other._cursor),
      _stepsUp(other._stepsUp),
      _reps(other._reps),
      _subElements(other._subElements),
      _common(other._common)
{
    SetPSOFaceZ(0);
    SetAsInScene(0);
}

// The reference count is left out, since the owners of this path stay the same.
QRTRepPath& QRTRepPath::operator=(const QRTRepPath& other)
{
    if (this == &other)
        return *this;
    SetViewpoint(other.GetViewpoint());
    SetFurtive(other.GetFurtive());
    _cursor = other._cursor;
    _stepsUp = other._stepsUp;
    _subElements = other._subElements;
    _reps = other._reps;
    return *this;
}

QRTRepPath::~QRTRepPath() = default;

int QRTRepPath::Release()
{
    if (--_references > 0)
        return _references;
    delete this;
    return 0;
}

void QRTRepPath::AddRep(const QRTRep& rep, int again)
{
    // This call hands over a reference, which has to be given back when it isn't appended.
    QRTRepWeakRef* const reference = rep.GetRepWeakRef();
    if (!reference)
        return;
    if (again || !_reps.Contains(*reference))
        _reps.Append(*reference);
    else
        reference->Release();
}

/// Of several places the last one.
void QRTRepPath::RemoveRep(const QRTRep& rep)
{
    // In A, B, A the removal of A leaves A, B.
    for (int place = Size(); place-- > 0;)
        if ((*this)[place] == &rep)
            return RemoveRepAt(place);
}

void QRTRepPath::Empty()
{
    _reps = {};
}

QRTRep* QRTRepPath::operator[](int i) const
{
    QRTRepWeakRef* const rep = _reps[i];
    return rep ? rep->GiveRep() : nullptr;
}

void QRTRepPath::InitToTopRep()
{
    _stepsUp = 0;
    _cursor = -1;
}

void QRTRepPath::InitToLeafRep()
{
    _stepsUp = 1;
    _cursor = _reps.Size();
}

// NextChildRep and NextFatherRep both end here, so the last init call sets the direction, not
// their names. With three reps a walk from the leaf reads 2, 1, 0 and then null at -1.
QRTRep* QRTRepPath::NextElement()
{
    _cursor += _stepsUp ? -1 : 1;
    return GetCurrentRep();
}

int QRTRepPath::IsValid() const
{
    for (int i = 0; i < Size(); ++i)
        if (!(*this)[i])
            return 0;
    return 1;
}

/// The other path's reps stand in this one without a gap; where this path ends first, its end may be their beginning.
int QRTRepPath::Contains(QRTRepPath& other)
{
    // With A, B, C, D here and B, C in the other path, the match starts at B. After C the other
    // cursor runs out while this one already stands on D at 3, so 3 - 1 notes C.
    InitToTopRep();
    other.InitToTopRep();
    other.NextElement();

    bool started = false;
    for (const QRTRep* rep = NextElement(); rep && other.GetCurrentRep(); rep = NextElement()) {
        if (rep == other.GetCurrentRep())
            started = true;
        else if (started)
            return 0;
        if (started)
            other.NextElement();
    }
    if (!started || !SharesSubElement(other))
        return 0;
    _common.Set(&Common::manipulated, _cursor - 1);
    return 1;
}

bool QRTRepPath::SharesSubElement(const QRTRepPath& other) const
{
    // An empty list in the other path means its whole rep and fits anything. Otherwise the first
    // own number is looked up: 7 is found in 4, 7.
    const list<int>&own = GetSubElementList(), &others = other.GetSubElementList();
    return others.IsEmpty() || (!own.IsEmpty() && std::any_of(others.begin(), others.end(),
                                                              [&](const int* index) { return *index == *own[0]; }));
}
