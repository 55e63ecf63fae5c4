/*
 * Implements the common ground of all parts and groups of a scene: memory, links to parents,
 * modes, visits and the end of a rep. The parents sit in a union, as one pointer until a second
 * parent comes or somebody asks for the list, and the parentsInList bit in _modes tells which
 * member is valid. Changes travel upwards: a mode setter stores its bits and calls LookChanged,
 * which reaches each parent through ChildLookChanged, and that calls LookChanged again. Draw asks
 * the render first and leaves the rep's own content to DrawShading. Destroy cuts all links before
 * it looks at the counter, so a rep that survives it is already detached.
 */
#include "foundation/QRTRep.h"

#include "basics/BulkHeap.h"
#include "foundation/AddingBag.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepWeakRef.h"
#include "foundation/QRTVizBaseAbstractManager.h"
#include "foundation/SemanticLevel.h"
#include "looks/Inheritance.h"
#include "looks/ShadowChanges.h"
#include "system/Lasting.h"
#include "system/QRTFiles.h"
#include "system/QRTProcess.h"
#include "system/QRTTrace.h"
#include "threads/QRTMemoryPools.h"
#include "viewers/QRTManipulator.h"

#include <atomic>
#include <cstdio>
#include <mutex>

namespace {

// One level for all reps, atomic because it is read and set without a lock. 6 holds until the
// first SetSemanticLevel.
std::atomic<QRTVizSemanticLevel> semanticLevel = 6;

/// Passes of several frames put a rep into views of their own at once.
std::recursive_mutex& GetParentListLock()
{
    // Recursive, because AddParent holds the lock while it calls GetParents, which takes it again;
    // a thread must not lock a plain mutex twice.
    static QRTInternal::Lasting<std::recursive_mutex> lock;
    return *lock;
}

/// Each kind that can be lent is switched off by its end, alone or with others; three have an old number as well.
constexpr struct InheritanceSwitch
{
    QRTInheritance::Kind kind;
    // 0 means that the kind has no old number. It can't be mistaken for a mode, since
    // SetInheritanceMode treats mode 0 as the end of all kinds.
    unsigned oldNumber = 0;
} switches[] = {{QRTInheritance::Color, 1},
                {QRTInheritance::LineWidth, 2},
                {QRTInheritance::LineType, 3},
                {QRTInheritance::ASMColor},
                {QRTInheritance::Alpha}};

/// Tells developers who destroyed a rep that somebody still counts on.
void ReportLeak()
{
    constexpr char What[] = "--- Stack trace from the visualization ----\n"
                            "--- Problem found in the highlight of the reps\n";
    // Without a log file the text goes to standard output and the stack to standard error. With
    // one, both are appended to it and standard output only names the file; if it can't be opened,
    // nothing is reported.
    if (!QRTVisLogFile) {
        std::printf("%s--- Leak of a rep \n", What);
        QRTBasicStackTrace(stderr);
        return;
    }
    std::FILE* const log = QRTOpenFile(QRTVisLogFile, "a");
    if (!log)
        return;
    std::fprintf(log, "%s--- Leak of a rep\n", What);
    QRTBasicStackTrace(log);
    std::fputs(" \n------------------------------------\n\n", log);
    std::fclose(log);
    std::printf("%s--- Leak of a rep, see file %s  for the stack\n", What, QRTVisLogFile);
}

} // namespace

void* QRTRep::operator new(std::size_t size)
{
    return QRTInternal::NeedBlock(QRTSpecializedNew(size));
}

void* QRTRep::operator new(std::size_t size, void* pool, void* hint, int kind)
{
    return QRTInternal::NeedBlock(QRTSpecializedNew(size, pool, hint, kind));
}

void QRTRep::operator delete(void* block)
{
    QRTSpecializedDelete(block);
}

// The language calls this form only when a constructor throws after the operator new with the same
// extra arguments. The block goes back the same way as any other, so pool, hint and kind aren't
// needed.
void QRTRep::operator delete(void* block, void*, void*, int)
{
    QRTSpecializedDelete(block);
}

QRTRep::QRTRep() = default;

QRTRep::QRTRep(QRTModelIdentificator& identificator, void*) : _identificator(identificator) {}

QRTRep::QRTRep(const QRTRep& other)
    : QRTBaseUnknown(other), _attributes(other._attributes), _modes(other._modes), _identificator(other._identificator)
{
    // _parents isn't copied and starts as a null pointer, so the copied bit must go: with it set,
    // the null would be taken for a list.
    _modes.parentsInList = 0;
}

QRTRep& QRTRep::operator=(const QRTRep& other)
{
    // The bit describes this rep's own _parents, which the assignment leaves alone. Taking over
    // the other's bit would make a single parent look like a list, or the reverse.
    const bool parentsInList = _modes.parentsInList;
    _attributes = other._attributes;
    _modes = other._modes;
    _modes.parentsInList = parentsInList;
    _identificator = other._identificator;
    return *this;
}

// After Destroy the parents are gone already and LeaveParents finds none. The list is deleted last
// because LeaveParents still reads it. Virtual calls from here reach the versions of QRTRep, as
// the derived part has ended by now.
QRTRep::~QRTRep()
{
    LeaveParents();
    ForgetManipulatorAndManager(0);
    UnreferenceWeakRef();
    if (_modes.parentsInList)
        delete _parents.several;
}

QRTRep* QRTRep::CreateRep()
{
    return new QRTRep;
}

// --- Tree ------------------------------------------------------------------------------------------------------------

void QRTRep::Empty() {}

void QRTRep::Destroy()
{
    LeaveParents();
    ForgetManipulatorAndManager(IsA3DRep() ? 0 : 1);
    // A new rep counts 1, so 1 means that nobody else holds it: the counter drops to 0, which
    // GetRefNbr shows while the rep ends, and the rep is deleted. With 2 or more it stays in
    // memory, without parents, manipulator or manager, and only the development stage reports it.
    if (_ownCounter < 2) {
        _ownCounter = 0;
        delete this;
    } else if (QRTIsInDevelopmentStage())
        ReportLeak();
}

/// The parents drop the rep without calling it back; they are measured again when somebody asks.
void QRTRep::LeaveParents()
{
    // Counting up works only while ForgetChild leaves this rep's own list alone. If the first
    // parent removed itself at i = 0, the second would move to position 0 and be skipped at i = 1.
    // That is why the links are cleared after the loop.
    for (int i = 0; QRTRep* parent = GetRepParents(i); ++i)
        parent->ForgetChild(*this);
    if (_modes.parentsInList)
        _parents.several->RemoveAll();
    else
        _parents.one = nullptr;
}

void QRTRep::ForgetManipulatorAndManager(int flag)
{
    if (_manipulator)
        _manipulator->DereferenceRep(this);
    UnreferenceRepFromManager(flag);
    _manipulator = nullptr;
}

list<QRTRep>* QRTRep::GetChildren() const
{
    return nullptr;
}

list<QRTRep>* QRTRep::GetParents()
{
    const std::scoped_lock guard(GetParentListLock());
    if (!_modes.parentsInList) {
        // The change to a list is for good: RemoveParent may empty it but never goes back to the
        // single pointer. The old parent must be appended before `several` is set, because both
        // share the same memory.
        auto* const parents = new list<QRTRep>;
        if (_parents.one)
            parents->Append(_parents.one);
        _parents.several = parents;
        _modes.parentsInList = 1;
    }
    return _parents.several;
}

int QRTRep::GetNbParents() const
{
    const std::scoped_lock guard(GetParentListLock());
    return _modes.parentsInList ? _parents.several->Size() : _parents.one != nullptr;
}

QRTRep* QRTRep::GetRepParents(int i) const
{
    if (!_modes.parentsInList)
        return i == 0 ? _parents.one : nullptr;
    // An index out of range, negative ones included, gives null, which is what ends the loops over
    // the parents.
    return 0 <= i && i < _parents.several->Size() ? (*_parents.several)[i] : nullptr;
}

list<QRTRep>* QRTRep::GetParentListCopy() const
{
    if (_modes.parentsInList)
        return new list<QRTRep>(*_parents.several);
    if (!_parents.one)
        return nullptr;
    auto* const parents = new list<QRTRep>;
    parents->Append(_parents.one);
    return parents;
}

void QRTRep::AddParent(QRTRep& parent)
{
    if (&parent == this)
        return;

    // A parent is of the lowest type among its children.
    if (const list<QRTRep>* const brothers = parent.GetChildren()) { // this one may stand there already
        const unsigned type = _attributes.GetType();
        // Without other children the parent's former type doesn't count. A parent of type 2 whose
        // only child has type 7 becomes 7; if a child of type 4 joins, it becomes 4, and a further
        // one of type 9 leaves it at 4.
        const bool hasOthers = brothers->Size() > 1 || (brothers->Size() == 1 && (*brothers)[0] != this);
        parent._attributes.SetType(hasOthers ? std::min(parent._attributes.GetType(), type) : type);
    }

    const std::scoped_lock guard(GetParentListLock());
    // Adding the same single parent again changes nothing, so most of the work with lists is
    // avoided until a second, different parent comes.
    if (!_modes.parentsInList && (!_parents.one || _parents.one == &parent)) {
        _parents.one = &parent;
        return;
    }
    list<QRTRep>& parents = *GetParents();
    // For an AddingBag only the last entry is compared, which takes the same time however many
    // parents there are; AppendIfAbsent has to look for the parent in the list.
    if (!QRTInternal::AddingBag::Is(parent))
        parents.AppendIfAbsent(&parent);
    else if (parents.IsEmpty() || parents[parents.Size() - 1] != &parent)
        parents.Append(&parent);
}

void QRTRep::RemoveParent(QRTRep& parent)
{
    const std::scoped_lock guard(GetParentListLock());
    if (_modes.parentsInList && !_parents.several->IsEmpty() && (*_parents.several)[0] == &parent)
        _parents.several->RemovePosition(0); // scenes end in the order in which they were made
    else if (_modes.parentsInList)
        _parents.several->RemoveItem(&parent);
    else if (_parents.one == &parent)
        _parents.one = nullptr;
}

HRESULT QRTRep::AddChild(QRTRep&)
{
    return E_FAIL;
}

void QRTRep::RemoveChild(QRTRep&) {}
void QRTRep::RemoveChildren(QRTRep&) {}
void QRTRep::ForgetChild(QRTRep&) {}

void QRTRep::ChildChanged(QRTRep&)
{
    SetInvalid();
}

void QRTRep::ChildLookChanged(QRTRep&)
{
    LookChanged();
}

void QRTRep::LookChanged()
{
    // Each parent passes this on to its own parents, up to reps that have none. A group that is
    // reached on two ways is told twice.
    for (int i = 0; QRTRep* parent = GetRepParents(i); ++i)
        parent->ChildLookChanged(*this);
}

void QRTRep::SortGraphicAttributeSet() {}

// --- Modes -----------------------------------------------------------------------------------------------------------

void QRTRep::SetInheritanceMode(unsigned mode)
{
    unsigned ends = 0, ended = 0;
    for (const auto& [kind, oldNumber] : switches) {
        ends |= static_cast<unsigned>(QRTInheritance::End(kind));
        if (mode == oldNumber)
            ended = kind;
    }
    // A mode made of end bits alone may end several kinds at once, as halving it turns each end
    // bit into the bit of its kind. This comes after the old numbers and overrides them.
    if (!(mode & ~ends))
        ended = mode / 2; // see QRTInheritance::End
    // Three cases: 0 clears everything, an end or old number clears its kinds, and anything else
    // is added to what is set. Old number 2, for example, clears LineWidth and keeps the rest.
    ReplaceInheritanceMode(!mode ? 0 : ended ? _modes.inheritance & ~ended : _modes.inheritance | mode);
}

void QRTRep::ReplaceInheritanceMode(unsigned kinds)
{
    // The exclusive or leaves the bits that differ, so the counter moves only when Alpha is
    // switched on or off, not when it is set again.
    if ((_modes.inheritance ^ kinds) & QRTInheritance::Alpha)
        ++QRTInternal::shadowChanges;
    _modes.inheritance = kinds; // of which it takes 28 bits
    LookChanged();
}

unsigned QRTRep::GetInheritanceMode() const
{
    return _modes.inheritance;
}

void QRTRep::SetFiltered(unsigned on)
{
    // Only the lowest bit counts: 1 and 3 switch the mode on, 0 and 2 off. The sprite and
    // background modes work alike.
    _modes.filtered = on & 1;
    LookChanged();
}

int QRTRep::IsFiltered() const
{
    return _modes.filtered;
}

void QRTRep::SetAsSprite(unsigned on)
{
    _modes.sprite = on & 1;
    LookChanged();
}

int QRTRep::IsASprite() const
{
    return _modes.sprite;
}

void QRTRep::SetIn3DBackground(unsigned on)
{
    _modes.in3DBackground = on & 1;
    LookChanged();
}

int QRTRep::IsIn3DBackground() const
{
    return _modes.in3DBackground;
}

QRTVizSemanticLevel QRTRep::GetSemanticLevel()
{
    return QRTInternal::SemanticLevel::GetHere(semanticLevel);
}

void QRTRep::SetSemanticLevel(QRTVizSemanticLevel level)
{
    semanticLevel = level;
}

// --- Paths -----------------------------------------------------------------------------------------------------------

int QRTRep::BuildHightlightLook(QRTRepPath& path)
{
    path.AddRep(*this);
    return 0;
}

int QRTRep::BuildRepPath(QRTRepPath& path)
{
    path.AddRep(*this);
    return 0;
}

QRTRepWeakRef* QRTRep::GetRepWeakRef() const
{
    // The object is made at the first request. That caller gets it without AddRef, while each
    // later one adds a reference of its own.
    if (_weakReference)
        _weakReference->AddRef();
    else
        _weakReference =
            new (QRTInternal::BulkHeap::New(sizeof(QRTRepWeakRef))) QRTRepWeakRef(const_cast<QRTRep*>(this));
    return _weakReference;
}

void QRTRep::UnreferenceWeakRef()
{
    if (_weakReference)
        _weakReference->KillRef();
    _weakReference = nullptr;
}

// --- Visit -----------------------------------------------------------------------------------------------------------

void QRTRep::Draw(QRTRender& render, int inside)
{
    if (IsFiltered() && !render.FilterInheritance())
        return;
    const bool hidden = _attributes.IsHidden();
    // With showSpace set, or for a show-free rep, whatever isn't hidden is drawn. Otherwise it
    // takes a hidden rep or a hidden bag around it: hidden 0 with insideHiddenBag 1 is drawn, both
    // 0 is not.
    const bool drawn = _attributes.IsShowFree() || render.showSpace ? !hidden : render.insideHiddenBag || hidden;
    if (!drawn)
        return;

    void* state = nullptr;
    if (render.DrawRepresentation(*this, inside, state))
        DrawShading(render, inside);
    // Also called when DrawRepresentation answered 0 and DrawShading was left out, so each begin
    // gets its end. `state` carries what the first call stored there.
    render.EndDrawRepresentation(*this, state);
}

void QRTRep::DrawPath(QRTRender& render, int inside, QRTRepPath&)
{
    Draw(render, inside);
}

void QRTRep::DrawShading(QRTRender&, int) {}

int QRTRep::IsOkToDraw(QRTRender&, int)
{
    return 1;
}

bool QRTRep::GetLeafContent(QRTLeafContent&) const
{
    return false;
}

void QRTRep::ComputeBoundingElement(int) {}

// --- Model -----------------------------------------------------------------------------------------------------------

QRTModelIdentificator* QRTRep::GetIdentificator() const
{
    return const_cast<QRTModelIdentificator*>(&_identificator);
}

void QRTRep::SetNewId(QRTModelIdentificator& identificator)
{
    _identificator = identificator;
}

void QRTRep::SetGeometricModelId(unsigned) {}

unsigned QRTRep::GetGeometricModelId() const
{
    return 0;
}

void QRTRep::SetNamingContext(int) {}

int QRTRep::GetNamingContext() const
{
    return 0;
}

void QRTRep::SetLayerNumber(int) {}

int QRTRep::GetLayerNumber() const
{
    return -1;
}

QRTGraphicPrimitive* QRTRep::GetGeomElement(int)
{
    return nullptr;
}

int QRTRep::GetGeomIndex(const QRTGraphicPrimitive*) const
{
    return -1;
}

void QRTRep::SetViewMode(int, int, int) {}

int QRTRep::ViewMode(int, int*) const
{
    return 0;
}

void QRTRep::SetRepPickMode(int, int) {}

int QRTRep::GetRepPickMode(int) const
{
    return 0;
}

int QRTRep::IsA3DRep() const
{
    return 0;
}

int QRTRep::IsAScissorRep() const
{
    return 0;
}

float* QRTRep::GetScissorPolygon()
{
    return nullptr;
}

QRTBoundingElement* QRTRep::GetBoundingCube()
{
    return nullptr;
}

std::size_t QRTRep::GetSizeInBytes() const
{
    return 0;
}

void QRTRep::SetManipulator(QRTManipulator* manipulator)
{
    // The old manipulator is told before its pointer is lost, even if the same one is set again.
    // Null just detaches the rep.
    if (_manipulator)
        _manipulator->DereferenceRep(this);
    _manipulator = manipulator;
}

void QRTRep::UnreferenceRepFromManager(int flag)
{
    if (QRTVizBaseAbstractManager* const manager = sGetVizBaseManager())
        manager->UnreferenceRep(this, &_identificator, flag);
}

// --- Primitives ------------------------------------------------------------------------------------------------------

QRTGPIterator QRTRep::GetGPIterator()
{
    return QRTGPIterator(*this);
}

int QRTGPIterator::HasMoreElements()
{
    return _rep->GetGeomElement(_next) != nullptr;
}

QRTGraphicPrimitive* QRTGPIterator::Next()
{
    QRTGraphicPrimitive* const primitive = _rep->GetGeomElement(_next);
    // The position stays at the end once null is reached, so further calls go on answering null.
    // GetGeomElement is asked afresh each time, and a derived class must answer null after its
    // last primitive.
    if (primitive)
        ++_next;
    return primitive;
}
