/*
 * Hides, dims or changes the view modes of chosen paths through the model, or shows nothing but
 * those paths. Two trees hold the state: one of model objects, whose nodes own a record for each
 * added path, and one of reps, whose nodes point to these records. New paths wait in a list until
 * Initialize has the strategy find their reps. While a render walks the scene, a Walk on its
 * filter stack follows the rep tree: IsFiltered looks a rep up, FilterRepresentation enters it and
 * EndFilterRepresentation leaves it.
 */
#include "clipping/QRTVisContextFilter.h"

#include "clipping/FilterChanges.h"
#include "clipping/QRTVisBeforeDrawData.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/QRTVisPublisher.h"
#include "clipping/l_QRTVisContextFilter.h"
#include "foundation/QRTPathElement.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "system/As.h"

#include <algorithm>

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVisContextFilterValue::QRTVisContextFilterValue(int invisible, int notPickable, int lowIntensity)
    : _bits(Shown | (invisible & 1) | (notPickable & 1) << 1 | (lowIntensity & 1) << 2)
{}

QRTVisContextFilter* QRTVisContextFilter::Create(QRTVisContextFilterStrategy* strategy, unsigned showsOnlyItsPaths)
{
    // Resolve calls the strategy without a check, so a filter can't do without one.
    if (!strategy)
        return nullptr;
    auto* const filter = new QRTVisContextFilter;
    // Every filter holds the list of things to do before a frame once and gives it back in its
    // destructor.
    QRTVisAcquireBeforeDrawList();
    filter->SetLetter(QRTMake<l_QRTVisContextFilter>(filter, strategy, showsOnlyItsPaths != 0).Get());
    filter->ActivateAutomaticUpdate();
    return filter;
}

QRTVisContextFilter::~QRTVisContextFilter()
{
    QRTVisReleaseBeforeDrawList();
}

l_QRTVisContextFilter& QRTVisContextFilter::GetContext() const
{
    return static_cast<l_QRTVisContextFilter&>(*GetLetter());
}

HRESULT QRTVisContextFilter::AddPath(const QRTPathElement* path, const QRTVisContextFilterValue& value)
{
    // Counted before the outcome is known, so a call that fails counts as a change too.
    ++QRTInternal::filterChanges;
    return GetContext().AddPath(path, value);
}

HRESULT QRTVisContextFilter::RemovePath(const QRTPathElement* path)
{
    ++QRTInternal::filterChanges;
    return GetContext().RemovePath(path);
}

HRESULT QRTVisContextFilter::IsPathVisible(const QRTPathElement* path) const
{
    return GetContext().IsPathVisible(path);
}

void QRTVisContextFilter::Empty()
{
    ++QRTInternal::filterChanges;
    GetContext().Empty();
}

void QRTVisContextFilter::Initialize()
{
    GetContext().Initialize();
}

// --- Its letter: the trees -------------------------------------------------------------------------------------------

/// Finds the reps of new paths before a frame.
class l_QRTVisContextFilter::BeforeDraw : public QRTVisBeforeDrawData
{
public:
    explicit BeforeDraw(l_QRTVisContextFilter* letter) : _letter(letter) {}
    // The list of the frame may hold this object longer than the letter lives. Once the letter's
    // destructor has called this, Update does nothing.
    void Forget() { _letter = nullptr; }
    void Update() override
    {
        if (_letter)
            _letter->Initialize();
    }

private:
    l_QRTVisContextFilter* _letter;
};

template <class Node, class Key>
std::vector<const Node*> l_QRTVisContextFilter::Tree<Node, Key>::GetInOrder() const
{
    std::vector<const Node*> nodes;
    for (const auto& [key, node] : children)
        nodes.push_back(node.get());
    // Children are keyed by address, which says nothing about when they came. Sorting by their
    // running number gives the order in which they were added.
    std::ranges::sort(nodes, {}, &Node::order);
    return nodes;
}

l_QRTVisContextFilter::l_QRTVisContextFilter(const QRTVisFilter* filter, QRTVisContextFilterStrategy* strategy,
                                             bool showsOnlyItsPaths)
    : _filter(filter), _strategy(strategy), _showsOnlyItsPaths(showsOnlyItsPaths)
{
    Empty();
}

l_QRTVisContextFilter::~l_QRTVisContextFilter()
{
    if (_beforeDraw)
        _beforeDraw->Forget();
}

void l_QRTVisContextFilter::Empty()
{
    // The waiting list and the rep nodes have plain pointers to records that the model nodes own,
    // so they go first. Walks point into the rep tree as well, so none may be under way.
    _pending.clear();
    _nodesOfReps.clear();
    _reps = std::make_unique<RepNode>();
    _models = std::make_unique<ModelNode>();
}

template <class Node, class Key>
Node& l_QRTVisContextFilter::FindOrAdd(Node& parent, Key key)
{
    std::unique_ptr<Node>& child = parent.children[key];
    if (!child) {
        child = std::make_unique<Node>();
        child->parent = &parent;
        // Both trees draw from one counter, so numbers rise within a parent but may have gaps.
        child->order = ++_nodeCount;
    }
    return *child;
}

HRESULT l_QRTVisContextFilter::AddPath(const QRTPathElement* path, const QRTVisContextFilterValue& value)
{
    if (!path)
        return E_FAIL;
    // A copy, since reading a path moves its cursor and the record keeps the path for the
    // strategy. A path A, B, C makes one node below the other, and the record goes to the node of
    // C.
    auto own = QRTRef<QRTPathElement>::Take(path->Clone());
    ModelNode* node = _models.get();
    own->InitToTopObject();
    while (const QRTBaseUnknown* const object = own->NextChildObject()) {
        node = &FindOrAdd(*node, object);
        node->object = object;
    }
    if (node == _models.get())
        return S_OK;
    const bool isNew = !node->record;
    if (isNew)
        node->record = std::make_unique<Record>(std::move(own));
    node->record->value = value;
    // A path that is listed to be shown must not hide itself, so this bit is dropped in that mode.
    if (_showsOnlyItsPaths)
        node->record->value.SetInvisible(0);
    // For a known path the new value is enough: its rep node points to this same record, so its
    // reps needn't be found again.
    if (!isNew)
        return S_OK;
    _pending.push_back(node->record.get());
    // Without a list the path just waits until Initialize or Update is called. One BeforeDraw
    // serves all paths of the letter, as it resolves whatever is waiting.
    if (QRTVisBeforeDrawList* const list = QRTVisGetBeforeDrawList()) {
        if (!_beforeDraw)
            _beforeDraw = QRTMake<BeforeDraw>(this);
        QRTVisRegisterBeforeDrawData(list, _beforeDraw.Get());
    }
    return S_OK;
}

// Gives the node where the path ends, with or without a record, or null if one of its objects is
// unknown. A path without objects gives the root.
l_QRTVisContextFilter::ModelNode* l_QRTVisContextFilter::Find(const QRTPathElement& path) const
{
    const auto own = QRTRef<QRTPathElement>::Take(path.Clone()); // its cursor moves
    ModelNode* node = _models.get();
    own->InitToTopObject();
    while (node) {
        const QRTBaseUnknown* const object = own->NextChildObject();
        if (!object)
            break;
        node = node->Find(object);
    }
    return node;
}

HRESULT l_QRTVisContextFilter::RemovePath(const QRTPathElement* path)
{
    ModelNode* node = path ? Find(*path) : nullptr;
    if (!node)
        return E_FAIL;
    if (node->record) {
        // The waiting list and the rep node both point to the record, so they must let go of it
        // before it is destroyed.
        std::erase(_pending, node->record.get());
        Unlink(*node->record);
        node->record.reset();
    }
    // Climbs as long as a node has neither children nor a record. If A, B and A, B, C were added
    // and the latter is removed, C goes and B stays for its own record. The parent is read first,
    // as erasing destroys the node.
    while (node->parent && node->children.empty() && !node->record) {
        ModelNode* const parent = node->parent;
        parent->children.erase(node->object);
        node = parent;
    }
    return S_OK;
}

HRESULT l_QRTVisContextFilter::IsPathVisible(const QRTPathElement* path) const
{
    if (!path)
        return S_OK;
    const auto own = QRTRef<QRTPathElement>::Take(path->Clone());
    const ModelNode* node = _models.get();
    own->InitToTopObject();
    // Works on model objects alone, so paths that still wait for their reps count too. If only A,
    // B is to be shown, A is visible as it leads there, A, B, C is visible as it lies below, and
    // A, D is not. In the other mode one invisible record on the way hides all below it.
    while (const QRTBaseUnknown* const object = own->NextChildObject()) {
        node = node->Find(object);
        if (!node)
            return _showsOnlyItsPaths ? E_FAIL : S_OK;
        if (node->record && _showsOnlyItsPaths)
            return S_OK;
        if (node->record && node->record->value.IsInvisible())
            return E_FAIL;
    }
    return S_OK;
}

// --- Reps of paths ---------------------------------------------------------------------------------------------------

namespace {

/// From the rep up to one that stands above it, without both; empty: it doesn't hang there, or right below.
std::vector<QRTRep*> GetBetween(const QRTRep& top, const QRTRep& rep)
{
    struct Step
    {
        QRTRep* rep;
        int below; // the step it was reached from
    };
    std::vector<Step> steps{{const_cast<QRTRep*>(&rep), -1}};
    std::unordered_set<const QRTRep*> known;
    // Searches upwards level by level, so the shortest way to the top is found first. It counts by
    // index because the list grows meanwhile.
    for (std::size_t i = 0; i < steps.size(); ++i) {
        for (int k = 0; k < steps[i].rep->GetNbParents(); ++k) {
            QRTRep* const parent = steps[i].rep->GetRepParents(k);
            if (parent == &top) {
                std::vector<QRTRep*> between;
                // Follows the steps back down and stops before step 0, the rep itself. For top, A,
                // B, rep the steps are rep, B, A, and the result is A, B: the order in which a
                // walk meets them.
                for (int at = static_cast<int>(i); at > 0; at = steps[at].below)
                    between.push_back(steps[at].rep);
                return between;
            }
            // A rep reached over several parents is looked at only once.
            if (parent && known.insert(parent).second)
                steps.push_back({parent, static_cast<int>(i)});
        }
    }
    return {};
}

} // namespace

bool l_QRTVisContextFilter::RepNode::IsValid() const
{
    const QRTRep* const own = rep.GiveRep();
    // The root has no rep to compare with, so nodes right below it only need a rep that still
    // lives. Deeper ones must also still hang below the rep of their parent node.
    if (!own || !parent || !parent->parent)
        return own != nullptr;
    const QRTRep* const above = parent->rep.GiveRep();
    for (int i = 0; i < own->GetNbParents(); ++i)
        if (own->GetRepParents(i) == above)
            return true;
    return false;
}

bool l_QRTVisContextFilter::IsHeldBy(const QRTRep* rep) const
{
    const auto* const bag = QRTInternal::As<QRT3DFilterBagRep>(rep);
    return bag && bag->HasFilter(_filter);
}

/// The strategy may leave out bags: they are filled in, so that a walk meets rep after rep of the tree. Its first one hangs
/// below the bag that has the filter.
void l_QRTVisContextFilter::Resolve(Record& record)
{
    QRTRepPath path;
    _strategy->ComputeRepPath(path, *record.path);
    std::vector<QRTRep*> reps;
    path.InitToTopRep();
    while (QRTRep* const rep = path.NextChildRep()) {
        if (!reps.empty())
            for (QRTRep* between : GetBetween(*reps.back(), *rep))
                reps.push_back(between);
        reps.push_back(rep);
    }
    const auto isHolder = [this](const QRTRep* rep) { return IsHeldBy(rep); };
    // Cuts off everything up to and including the last bag that has this filter: R, H, A, B with H
    // as the holder becomes A, B. Without a holder nothing is cut off.
    reps.erase(reps.begin(), std::find_if(reps.rbegin(), reps.rend(), isHolder).base());
    if (reps.empty())
        return;
    RepNode* node = _reps.get();
    for (QRTRep* rep : reps) {
        RepNode* const known = node->Find(rep);
        // The old subtree describes reps of another place, so it is dropped. Its records go back
        // to the waiting list, and the loop in Initialize takes them up again.
        if (known && known->rep.GiveRep() != rep) { // another one stood at this address
            std::vector<Record*> records;
            Detach(*known, records);
            node->children.erase(rep);
            _pending.insert(_pending.end(), records.begin(), records.end());
        }
        node = &FindOrAdd(*node, static_cast<const QRTRep*>(rep));
        if (!node->key) {
            node->key = rep;
            node->rep = rep;
            // A rep may stand at several places of the tree, so its nodes are counted. Concerns
            // reads this to know whether a rep occurs at all.
            ++_nodesOfReps[rep];
        }
    }
    // A rep node has room for one record. If two paths lead to the same reps, the one resolved
    // last takes the node and the earlier one loses its link.
    if (node->record)
        node->record->node = nullptr;
    node->record = &record;
    record.node = node;
}

void l_QRTVisContextFilter::Initialize()
{
    // Resolve may put further records on the list, so the list is taken out before it is walked,
    // and the outer loop runs until none are left.
    while (!_pending.empty())
        for (Record* record : std::exchange(_pending, {}))
            Resolve(*record);
}

void l_QRTVisContextFilter::Unlink(Record& record)
{
    // Clears the link on both sides. A record that waits or has lost its node has nothing to undo.
    RepNode* const node = std::exchange(record.node, nullptr);
    if (!node)
        return;
    node->record = nullptr;
    Prune(node);
}

/// Nodes that lead nowhere go.
void l_QRTVisContextFilter::Prune(RepNode* node)
{
    while (node->parent && node->children.empty() && !node->record) {
        RepNode* const parent = node->parent;
        // Each node that goes must be taken off the count of its rep, or Concerns would still
        // report it. The root has no parent and stays.
        if (--_nodesOfReps[node->key] == 0)
            _nodesOfReps.erase(node->key);
        parent->children.erase(node->key);
        node = parent;
    }
}

/// Of it and all below: their paths, which have no reps now.
void l_QRTVisContextFilter::Detach(RepNode& node, std::vector<Record*>& records)
{
    // Leaves the nodes themselves in place; the caller erases the topmost one, and the rest go
    // with it. Their counts are already taken off here, so the caller must not send that node
    // through Prune, which would count it down twice.
    for (const auto& [key, child] : node.children)
        Detach(*child, records);
    if (--_nodesOfReps[node.key] == 0)
        _nodesOfReps.erase(node.key);
    if (Record* const record = std::exchange(node.record, nullptr)) {
        record->node = nullptr;
        records.push_back(record);
    }
}

void l_QRTVisContextFilter::CollectInvalid(RepNode& node, std::vector<RepNode*>& invalid)
{
    for (const auto& [key, child] : node.children)
        if (child->IsValid() && !IsHeldBy(child->rep.GiveRep()))
            CollectInvalid(*child, invalid);
        else
            invalid.push_back(child.get());
}

void l_QRTVisContextFilter::Update()
{
    std::vector<RepNode*> invalid;
    // Collects first and erases afterwards, as the tree must not change while its children are
    // walked. The detached paths join those that wait, and Initialize looks for their present
    // reps.
    CollectInvalid(*_reps, invalid);
    for (RepNode* node : invalid) {
        Detach(*node, _pending);
        RepNode* const parent = node->parent;
        parent->children.erase(node->key);
        Prune(parent);
    }
    Initialize();
}

// --- Walks -----------------------------------------------------------------------------------------------------------

/// Where a walk stands in the tree of reps.
struct l_QRTVisContextFilter::Walk : QRTVisFiltersStack::WalkState
{
    // The deepest node entered so far. It is a plain pointer, so the rep tree must not change
    // during a walk.
    const RepNode* cursor;
    const RepNode* next = nullptr; // found for the rep that is entered now
    int skipped = 0;               // levels below a rep where nothing is looked for
    int shown = 0;                 // levels below the first path, when only paths are shown
    std::vector<int> viewModes;    // to come back to
};

l_QRTVisContextFilter::Walk* l_QRTVisContextFilter::GetWalk(const QRTRepRender& render) const
{
    const QRTVisFiltersStack* const stack = render.GetFiltersStack();
    return stack ? static_cast<Walk*>(stack->GetState(*this)) : nullptr;
}

void l_QRTVisContextFilter::Push(QRTRepRender&, QRTVisFiltersStack& stack)
{
    // Each push starts at the root with a state of its own, which the stack owns. So renders don't
    // share a position.
    auto walk = std::make_unique<Walk>();
    walk->cursor = _reps.get();
    stack.PushLetter(this, std::move(walk));
}

/// Reps without a parent belong to no model.
int l_QRTVisContextFilter::IsFiltered(QRTRep& rep, QRTRepRender& render)
{
    Walk* const walk = GetWalk(render);
    if (!walk)
        return 0;
    // A rep that was looked up before may not have been entered, and its node must not be taken
    // for this one.
    walk->next = nullptr;
    if (walk->skipped || rep.GetNbParents() == 0)
        return 0;
    const RepNode* const node = walk->cursor->Find(&rep);
    // The address alone isn't enough, as another rep may have stood there. In the mode that shows
    // only paths, a rep off the tree is hidden unless the walk is already below a listed path.
    if (!node || node->rep.GiveRep() != &rep)
        return _showsOnlyItsPaths && walk->shown == 0;
    if (node->record &&
        (node->record->value.IsInvisible() || (render.IsAPickingRender() && node->record->value.IsNotPickable())))
        return 1;
    // Hands the node on to FilterRepresentation, which must therefore be called for the same rep
    // before the next lookup.
    walk->next = node;
    return 0;
}

namespace {

constexpr int AllBits = QRTViewMode::AnyForm;

void SetViewBit(QRTRepRender& render, int bit, int isOverloaded, int on)
{
    // A bit that the path doesn't overload keeps what the walk brought along.
    if (isOverloaded)
        render.SetViewMode(bit, on);
}

} // namespace

void l_QRTVisContextFilter::FilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    Walk* const walk = GetWalk(render);
    if (!walk)
        return;
    if (walk->skipped || rep.GetNbParents() == 0) {
        ++walk->skipped;
        return;
    }
    // Counts only once a listed path has been entered. It comes before the line that sets 1, or
    // the first rep of the path would be counted twice.
    walk->shown += walk->shown > 0;
    const RepNode* const node = std::exchange(walk->next, nullptr);
    if (!node)
        return;
    walk->cursor = node;
    if (_showsOnlyItsPaths && walk->shown == 0 && node->record)
        walk->shown = 1;
    // Below the last node there is nothing left to find, so lookups stop. Entering this rep sets 1
    // and a child makes it 2; leaving the child gives 1, and leaving this rep gives 0, so only
    // then is the node itself left.
    if (node->children.empty())
        walk->skipped = 1;
    if (!node->record)
        return;
    const QRTVisContextFilterValue& value = node->record->value;
    if (value.IsLowIntensified())
        render.InheritAttributes(&l_QRTVisFilter::GetDimmedLook(), QRTInheritance::Color);
    if (value.IsViewModeOverload()) {
        using namespace QRTViewMode;
        // Saved as a whole before bits change. It is a stack, since a path with view modes may lie
        // below another one.
        walk->viewModes.push_back(render.ViewMode(AllBits));
        SetViewBit(render, Shading, value.IsViewMeshOverload(), value.GetViewMesh());
        SetViewBit(render, Edges, value.IsViewEdgeOverload(), value.GetViewEdge());
        // The bits for lines, planes and points say what is left out, so the values are turned
        // round: a line value of 0 sets WithoutLines.
        SetViewBit(render, WithoutLines, value.IsViewLineOverload(), !value.GetViewLine());
        SetViewBit(render, WithoutPlanes, value.IsViewAxisOverload(), !value.GetViewAxis());
        SetViewBit(render, WithoutPoints, value.IsViewPointOverload(), !value.GetViewPoint());
    }
}

void l_QRTVisContextFilter::EndFilterRepresentation(QRTRep& rep, QRTRepRender& render)
{
    Walk* const walk = GetWalk(render);
    if (!walk)
        return;
    walk->next = nullptr;
    walk->skipped -= walk->skipped > 0;
    // Still below the last node: these levels never moved the cursor, so there is nothing to undo.
    if (walk->skipped)
        return;
    walk->shown -= walk->shown > 0;
    const RepNode* const node = walk->cursor;
    // Reps that have no node were entered without moving the cursor, so only the rep of the cursor
    // may move it back.
    if (!node->parent || node->key != &rep)
        return;
    // Reads the value a second time to know what to undo. It must be the same as on entering, or
    // the saved view modes would no longer match.
    if (node->record) {
        const QRTVisContextFilterValue& value = node->record->value;
        if (value.IsViewModeOverload()) {
            // Setting the saved bits can only add, so all are cleared first. Otherwise a bit that
            // the path switched on would remain for the reps that follow.
            render.SetViewMode(AllBits, 0);
            render.SetViewMode(walk->viewModes.back(), 1);
            walk->viewModes.pop_back();
        }
        if (value.IsLowIntensified())
            render.InheritAttributes(&l_QRTVisFilter::GetDimmedLook(), QRTInheritance::End(QRTInheritance::Color));
    }
    walk->cursor = node->parent;
}

/// A bag without a path of its own answers for all that hangs below it.
bool l_QRTVisContextFilter::Concerns(const QRTRep& bag, const QRTRepRender& render) const
{
    const Walk* const walk = GetWalk(render);
    // While a path has changed the view modes, each bag counts as concerned, even where no further
    // path lies below.
    if (!walk || !walk->viewModes.empty())
        return true;
    if (walk->skipped && bag.GetNbParents() > 0)
        return false;
    // No path has been reached yet, so a bag that isn't on the tree has to be hidden; it can't be
    // passed over.
    if (_showsOnlyItsPaths && walk->shown == 0)
        return true;
    // A bag without a parent is never looked up, so it counts as concerned if there are paths at
    // all. For others one node anywhere in the tree is enough, even if it belongs to another
    // place.
    return bag.GetNbParents() == 0 ? !_reps->children.empty() : _nodesOfReps.contains(&bag);
}

// --- Publishing ------------------------------------------------------------------------------------------------------

HRESULT l_QRTVisContextFilter::Publish(QRTVisPublisher& publisher)
{
    constexpr char Name[] = "QRTVisContextFilter";
    // Each section that was opened is closed under the same name; one that fails to open gets no
    // content.
    if (publisher.OpenSection(Name) < 0)
        return E_FAIL;
    publisher.PublishInt("negativemode", _showsOnlyItsPaths);
    Publish(*_reps, publisher);
    Publish(*_models, publisher);
    publisher.CloseSection(Name);
    return S_OK;
}

void l_QRTVisContextFilter::Publish(const RepNode& node, QRTVisPublisher& publisher)
{
    enum Validity { Valid, Ended, Moved };
    constexpr char Name[] = "QRTVisContextFilterData", PathName[] = "QRTVisContextFilterPath";
    if (publisher.OpenSection(Name) < 0)
        return;
    const QRTRep* const rep = node.rep.GiveRep();
    publisher.PublishObject("rep", rep);
    // The root always counts as valid. Otherwise 0 stands for a rep in its place, 2 for one that
    // lives but no longer hangs below the rep of its parent node, and 1 for one that is gone.
    publisher.PublishInt("validity", !node.parent || node.IsValid() ? Valid : rep ? Moved : Ended);
    if (node.record && publisher.OpenSection(PathName) >= 0) {
        publisher.PublishInt("lowint", node.record->value.IsLowIntensified());
        publisher.PublishInt("nopick", node.record->value.IsNotPickable());
        publisher.PublishInt("invisible", node.record->value.IsInvisible());
        publisher.CloseSection(PathName);
    }
    // Goes down in the order of adding, so the output doesn't depend on addresses.
    for (const RepNode* child : node.GetInOrder())
        Publish(*child, publisher);
    publisher.CloseSection(Name);
}

void l_QRTVisContextFilter::Publish(const ModelNode& node, QRTVisPublisher& publisher)
{
    constexpr char Name[] = "QRTVisContextFilterModelData";
    if (publisher.OpenSection(Name) < 0)
        return;
    // The root has no object of its own; its section only encloses the others.
    publisher.PublishObject("object", node.object);
    for (const ModelNode* child : node.GetInOrder())
        Publish(*child, publisher);
    publisher.CloseSection(Name);
}
