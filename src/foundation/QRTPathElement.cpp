/*
 * Keeps a chain of counted objects with counted brothers, steps a cursor along it, searches it
 * backwards and cuts shorter paths from it. Pointers from callers go through GetImplementation
 * first, so that elements can be compared by address. Levels come and go through InsertLevel and
 * RemoveLevel, which make hidden levels visible again and set the cursor anew. Stepping left and
 * the interface searches share GetPlaceBefore; a Place with level -1 lies before the top and means
 * that nothing was found.
 */
#include "foundation/QRTPathElement.h"

#include "foundation/QRTPathElementGC.h"

#include "system/QRTComponents.h"
#include "system/QRTTie.h"

#include <algorithm>
#include <utility>

namespace {

QRTPathElement* current = nullptr;

QRTBaseUnknown* GetImplementation(const QRTBaseUnknown* object)
{
    return object ? object->GetImpl(0) : nullptr;
}

// Grows the list at its end and moves the later ones up. With a, b, c and x for place 1 it becomes
// a, b, c, x, then a, b, b, c, then a, x, b, c. Counting the reference is left to the caller.
void Insert(list<QRTBaseUnknown>& elements, int place, QRTBaseUnknown* element)
{
    elements.Append(element);
    for (int i = elements.Size() - 1; i > place; --i)
        elements.Replace(i, elements[i - 1]);
    elements.Replace(place, element);
}

struct SearchTie : QRTTie<QRTISearchObject, QRTPathElement>
{
    using QRTTie::QRTTie;
    HRESULT Search(const IID& id, void** out) override { return _object->Search(id, out); }
};

} // namespace

QRTBaseUnknown* CreateTIEQRTISearchObjectQRTPathElement(QRTBaseUnknown* object)
{
    return QRTLinkTie<SearchTie, QRTPathElement>(object);
}

// --- Life ------------------------------------------------------------------------------------------------------------

QRTPathElement::Level::Level(const Level& other) : object(other.object), brothers(other.brothers)
{
    for (QRTBaseUnknown* brother : brothers)
        brother->AddRef();
}

void QRTPathElement::Level::DropBrothers()
{
    // The member is empty before the first Release, so code that runs when a brother ends finds no
    // released pointer here.
    const list<QRTBaseUnknown> dropped = std::exchange(brothers, {});
    for (QRTBaseUnknown* brother : dropped)
        brother->Release();
}

QRTPathElement::QRTPathElement(const QRTBaseUnknown* object)
{
    QRTPathElement::AddChildElement(object);
    QRTPathElementGC::Get().Created(*this);
}

QRTPathElement::QRTPathElement(const QRTPathElement& other)
    : QRTBaseUnknown(other),
      _cursor(other._cursor),
      _visibleLevels(other._visibleLevels),
      _searchOffset(other._searchOffset),
      _flag(other._flag)
{
    CopyLevels(other);
    QRTPathElementGC::Get().Created(*this);
}

QRTPathElement& QRTPathElement::operator=(const QRTPathElement& other)
{
    if (this == &other)
        return *this;
    _context = QRTVisInteractiveContextNone;
    _cursor = {0, 0};
    _visibleLevels = other._visibleLevels;
    _searchOffset = other._searchOffset;
    _flag = other._flag;
    CopyLevels(other);
    return *this;
}

QRTPathElement::~QRTPathElement()
{
    QRTPathElementGC::Get().Destroyed(*this);
    // SetCurrent takes no reference, so a path that ends must withdraw its address, or GetCurrent
    // would still give it out.
    if (current == this)
        current = nullptr;
}

QRTPathElement* QRTPathElement::Clone() const
{
    return new QRTPathElement(*this);
}

void QRTPathElement::CopyLevels(const QRTPathElement& other)
{
    // The new levels are complete, with their counts, before the old ones end. An object in both
    // paths is therefore held throughout.
    std::vector<std::unique_ptr<Level>> levels;
    for (const auto& level : other._levels)
        levels.push_back(std::make_unique<Level>(*level));
    _levels = std::move(levels);
}

std::uint32_t QRTPathElement::AddRef()
{
    const std::uint32_t count = QRTBaseUnknown::AddRef();
    QRTPathElementGC::Get().Counted(*this, count);
    return count;
}

std::uint32_t QRTPathElement::Release()
{
    const bool isTracked = QRTPathElementGC::Get().IsTracked(*this); // it may be gone afterwards
    const std::uint32_t count = QRTBaseUnknown::Release();
    // PrintCount needs the number alone, since the element may have ended and Destroyed has then
    // forgotten that it was tracked.
    if (isTracked)
        QRTPathElementGC::PrintCount(count);
    return count;
}

void QRTPathElement::SetCurrent(QRTPathElement& element)
{
    current = &element;
}

QRTPathElement* QRTPathElement::GetCurrent()
{
    return current;
}

// --- Levels and brothers ---------------------------------------------------------------------------------------------

QRTBaseUnknown* QRTPathElement::operator[](int level) const
{
    return 0 <= level && level < GetSize() ? _levels[level]->object.Get() : nullptr;
}

int QRTPathElement::FindLevel(const QRTBaseUnknown* object) const
{
    int level = GetSize() - 1;
    while (level >= 0 && _levels[level]->object.Get() != object)
        --level;
    return level;
}

int QRTPathElement::GetLastBrother(int level) const
{
    return 0 <= level && level < GetSize() ? _levels[level]->brothers.Size() - 1 : NoBrother;
}

void QRTPathElement::InsertLevel(int level, QRTBaseUnknown* object)
{
    _levels.insert(_levels.begin() + level, std::make_unique<Level>(object));
    _visibleLevels = GetSize();
    _cursor = {level, NoBrother};
}

void QRTPathElement::AddChildElement(const QRTBaseUnknown* object, const QRTBaseUnknown* father)
{
    QRTBaseUnknown* const added = GetImplementation(object);
    if (!added || FindLevel(added) >= 0)
        return;
    // Without a father the level goes behind the leaf; in an empty path that gives -1, and place
    // 0. A father that no level has gives -1 too, but then nothing is added. In car, wheel a tyre
    // with the father car gets level 1, and wheel moves to 2.
    const int above = father ? FindLevel(GetImplementation(father)) : GetSize() - 1;
    if (above >= 0 || !father)
        InsertLevel(above + 1, added);
}

void QRTPathElement::AddFatherElement(const QRTBaseUnknown* object, const QRTBaseUnknown* child)
{
    QRTBaseUnknown* const added = GetImplementation(object);
    if (!added || FindLevel(added) >= 0)
        return;
    const int below = child ? FindLevel(GetImplementation(child)) : 0;
    if (below >= 0)
        InsertLevel(below, added);
}

void QRTPathElement::AddBrotherElement(const QRTBaseUnknown* object, const QRTBaseUnknown* before)
{
    QRTBaseUnknown* const added = GetImplementation(object);
    // FindElement does more than test: it moves the cursor to the object given, and the lines
    // below work on that level. Without such an object the cursor must stand on an existing level.
    if (!added || (before ? !FindElement(before) : _visibleLevels <= 0 || !(*this)[_cursor.level]))
        return;
    list<QRTBaseUnknown>& brothers = _levels[_cursor.level]->brothers;
    if (brothers.Contains(added))
        return;
    // Behind brother 0 the new one gets place 1. Behind the object of the level, where the
    // cursor's brother is -1, it gets place 0.
    _cursor.brother = before ? _cursor.brother + 1 : brothers.Size();
    Insert(brothers, _cursor.brother, added);
    added->AddRef();
}

void QRTPathElement::RemoveLevel(int level)
{
    const std::unique_ptr<Level> removed = std::move(_levels[level]); // ends when all is in order again
    _levels.erase(_levels.begin() + level);
    _visibleLevels = GetSize();
    // A cursor at or below the removed level goes up by one, to the last element there. Removing
    // level 1 under a cursor at level 1 puts it on the last brother of level 0, or on its object
    // if it has none.
    if (_levels.empty()) {
        _cursor = {};
    } else if (_cursor.level >= level) {
        --_cursor.level;
        _cursor.brother = GetLastBrother(_cursor.level);
    }
}

void QRTPathElement::RemoveElement(const QRTBaseUnknown* object)
{
    const QRTBaseUnknown* const removed = GetImplementation(object);
    if (!removed)
        return;
    if (const int level = FindLevel(removed); level >= 0) {
        RemoveLevel(level);
        return;
    }
    for (int level = 0; level < GetSize(); ++level) {
        list<QRTBaseUnknown>& brothers = _levels[level]->brothers;
        const int first = brothers.Locate(removed);
        if (first < 0)
            continue;
        // The cursor first steps back to an element that stays. At brother 3 with first 1 it goes
        // to 0; with first 0 it goes to -1, the object of the level.
        if (_cursor.level == level)
            _cursor.brother = std::min(_cursor.brother, first - 1);
        while (brothers.Size() > first) {
            // Take takes over the list's reference and gives it up at the end of the round, when
            // the pointer has left the list.
            const auto ended = QRTRef<QRTBaseUnknown>::Take(brothers[brothers.Size() - 1]);
            brothers.RemovePosition(brothers.Size() - 1);
        }
        return;
    }
}

void QRTPathElement::Reverse()
{
    // Brothers move with their level, but the cursor keeps its numbers: in three levels a cursor
    // at level 0 then stands on the former leaf.
    std::ranges::reverse(_levels);
}

void QRTPathElement::Last()
{
    if (_visibleLevels > 1)
        --_visibleLevels;
}

void QRTPathElement::Next()
{
    if (_visibleLevels < GetSize())
        ++_visibleLevels;
}

list<QRTBaseUnknown>* QRTPathElement::BrotherList(const QRTBaseUnknown* object) const
{
    const int level = FindLevel(GetImplementation(object));
    return level >= 0 ? &_levels[level]->brothers : nullptr;
}

list<QRTBaseUnknown>* QRTPathElement::ChildrenList(const QRTBaseUnknown* object) const
{
    const int level = FindLevel(GetImplementation(object));
    if (level < 0 || level + 1 >= _visibleLevels)
        return nullptr;
    const Level& below = *_levels[level + 1];
    // The pointers are copied without being counted, so the caller deletes the list alone and must
    // not release its objects.
    auto* const children = new list<QRTBaseUnknown>(below.brothers);
    children->InsertFirst(below.object.Get());
    return children;
}

int QRTPathElement::operator==(const QRTPathElement& other) const
{
    const int last = GetSize() - 1;
    if (other.GetSize() != GetSize())
        return 0;
    for (int level = last; level >= 0; --level) {
        const QRTBaseUnknown *const own = (*this)[level], *const others = other[level];
        // The flag of the left path alone counts. With it, leaves at different addresses may pass
        // by IsEqual, while the levels above must be the same objects.
        const bool leavesDecide = level == last && _flag == LeavesDecide;
        if (own != others && !(leavesDecide && own->IsEqual(others)))
            return 0;
    }
    return 1;
}

// --- The cursor ------------------------------------------------------------------------------------------------------

QRTBaseUnknown* QRTPathElement::GetElement(Place place) const
{
    if (place.brother == NoBrother)
        return (*this)[place.level];
    return 0 <= place.brother && place.brother <= GetLastBrother(place.level)
               ? _levels[place.level]->brothers[place.brother]
               : nullptr;
}

QRTBaseUnknown* QRTPathElement::CurrentElement() const
{
    return _cursor.level < _visibleLevels ? GetElement(_cursor) : nullptr;
}

void QRTPathElement::GetPosition(int* level, int* brother) const
{
    if (level)
        *level = _cursor.level;
    if (brother)
        *brother = _cursor.brother;
}

QRTBaseUnknown* QRTPathElement::NextChildElement()
{
    if (_cursor.level >= _visibleLevels)
        return nullptr;
    _cursor = {_cursor.level + 1, NoBrother};
    return CurrentElement();
}

QRTBaseUnknown* QRTPathElement::NextFatherElement()
{
    if (_cursor.level < 0)
        return nullptr;
    _cursor = {_cursor.level - 1, NoBrother};
    return CurrentElement();
}

QRTBaseUnknown* QRTPathElement::NextRightElement()
{
    if (_cursor.level >= _visibleLevels)
        return nullptr;
    // Brothers come before the next level. From level -1 the example in the header gives car (0,
    // -1), truck (0, 0), wheel (1, -1), tyre (1, 0), rim (1, 1), then null at level 2.
    if (_cursor.brother < GetLastBrother(_cursor.level))
        ++_cursor.brother;
    else
        _cursor = {_cursor.level + 1, NoBrother};
    return CurrentElement();
}

QRTBaseUnknown* QRTPathElement::NextLeftElement()
{
    if (_cursor.level < 0)
        return nullptr;
    _cursor = GetPlaceBefore(_cursor);
    return CurrentElement();
}

QRTPathElement::Place QRTPathElement::GetPlaceBefore(Place place) const
{
    // The reverse of a step to the right: (1, 0) leads to (1, -1), then to the last element of
    // level 0. From (0, -1) it leads to level -1, where searches end.
    if (place.brother > NoBrother)
        return {place.level, place.brother - 1};
    return {place.level - 1, GetLastBrother(place.level - 1)};
}

// --- Searches --------------------------------------------------------------------------------------------------------

template <class Test>
QRTPathElement::Place QRTPathElement::SearchBack(Place from, Test test) const
{
    // The test gets the element itself and not a pointer, so the start must be an existing element
    // or have level -1.
    while (from.level >= 0 && !test(*GetElement(from)))
        from = GetPlaceBefore(from);
    return from;
}

int QRTPathElement::FindElement(const QRTBaseUnknown* object)
{
    const QRTBaseUnknown* const searched = GetImplementation(object);
    if (!searched)
        return 0;
    Place found{FindLevel(searched), NoBrother};
    for (int level = 0; found.level < 0 && level < GetSize(); ++level)
        if (const int brother = _levels[level]->brothers.Locate(searched); brother >= 0)
            found = {level, brother};
    if (found.level < 0)
        return 0;
    _cursor = found;
    return 1;
}

QRTBaseUnknown* QRTPathElement::FindElement(const IID& id)
{
    void* answer = nullptr;
    // The first success ends the search, so there is one reference to hand out, and it goes to the
    // caller. The start is the last visible element; in an empty path it has level -1, and the
    // answer is null.
    const Place found = SearchBack(GetPlaceBefore({_visibleLevels, NoBrother}), [&](QRTBaseUnknown& element) {
        return SUCCEEDED(element.QueryInterface(id, &answer));
    });
    if (found.level < 0)
        return nullptr;
    _cursor = found;
    return static_cast<QRTBaseUnknown*>(answer);
}

HRESULT QRTPathElement::Search(const IID& id, void** out)
{
    *out = FindElement(id);
    return *out ? S_OK : E_NOINTERFACE;
}

QRTBaseUnknown* QRTPathElement::SearchObject(const char* className)
{
    const QRTMetaClass* const meta = QueryMetaObject(className);
    return meta ? FindElement(meta->GetId()) : nullptr;
}

// --- Shorter paths ---------------------------------------------------------------------------------------------------

namespace {

bool HasInterface(QRTBaseUnknown& element, const char* name)
{
    // QueryInterface hands out a reference, and Take gives it up at once, so the test leaves the
    // count unchanged.
    return static_cast<bool>(QRTRef<QRTBaseUnknown>::Take(element.QueryInterface(name)));
}

} // namespace

void QRTPathElement::SetOffsetForSearch(int more)
{
    _searchOffset = std::max(_searchOffset + more, 0);
}

/// The element is the new leaf, in place of its level and of those below that were searched.
QRTPathElement* QRTPathElement::CutBelow(Place leaf) const
{
    if (leaf.level < 0)
        return nullptr;
    QRTPathElement* const path = Clone();
    // Objects are read from this path, because the levels of the copy move up as others go. For
    // the leaf tyre in the header's example, level 1 goes with wheel, tyre and rim, tyre comes
    // back as a level, and dropping the brothers takes truck away: car, tyre remain.
    for (int level = leaf.level; level < _visibleLevels; ++level)
        path->RemoveElement((*this)[level]);
    path->AddChildElement(GetElement(leaf));
    for (const auto& level : path->_levels)
        level->DropBrothers();
    return path;
}

QRTPathElement* QRTPathElement::GetSubPath(const char* interfaceName) const
{
    return CutBelow(SearchBack(GetPlaceBefore({_visibleLevels, NoBrother}),
                               [&](QRTBaseUnknown& element) { return HasInterface(element, interfaceName); }));
}

QRTPathElement* QRTPathElement::GetSubPath(QRTListValQRTString interfaceNames, int& found) const
{
    found = -1;
    Place start = GetPlaceBefore({_visibleLevels, NoBrother});
    // Each round goes back by one element and not by one level: an offset of 1 leads from rim to
    // tyre.
    for (int skipped = 0; skipped < _searchOffset && start.level >= 0; ++skipped)
        start = GetPlaceBefore(start);
    if (_searchOffset > 0 && start.level >= 0)
        SortBrothers(start.level, interfaceNames);
    // The names count from 1. An element that has several of the interfaces answers with the one
    // that stands first in the list.
    return CutBelow(SearchBack(start, [&](QRTBaseUnknown& element) {
        for (int name = 1; name <= interfaceNames.Size() && found < 0; ++name)
            if (HasInterface(element, interfaceNames[name]))
                found = name;
        return found > 0;
    }));
}

// Swaps matches to the end, name by name. Take a, b, c, where a has the first interface and c the
// second. With unsorted at 2, a changes places with c: c, b, a. With unsorted at 1, c changes
// places with b: b, c, a. The same pointers stay in the list, so no count changes.
void QRTPathElement::SortBrothers(int level, const QRTListValQRTString& interfaceNames) const
{
    list<QRTBaseUnknown>& brothers = _levels[level]->brothers;
    int unsorted = brothers.Size() - 1; // the last one of them
    for (const QRTString& name : interfaceNames)
        for (int i = unsorted; i >= 0 && unsorted > 0; --i)
            if (QRTBaseUnknown* const brother = brothers[i]; HasInterface(*brother, name)) {
                brothers.Replace(i, brothers[unsorted]);
                brothers.Replace(unsorted--, brother);
            }
}
