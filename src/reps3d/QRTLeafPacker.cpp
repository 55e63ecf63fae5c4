/*
 * Brings a bag's leaf block up to date when it is asked for, not when a child changes. Notes
 * gather in `_changes` of each packer in the chain, which has one for each recent form. GetBlock
 * works them into the block, hands them on to the pages of a wide bag, or builds the block anew
 * where neither will do. GetWhole and GetShown begin with GetBlock, so that they start from its
 * result. A block or whole that somebody else holds is copied before it is changed.
 */
#include "reps3d/QRTLeafPacker.h"

#include "basics/LocateNext.h"
#include "foundation/ChangeTime.h"
#include "reps3d/LeafBlockBuilder.h"
#include "reps3d/LeafPages.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"
#include "reps3d/QRTLeafContents.h"
#include "reps3d/QRTWholeBag.h"

#include <algorithm>
#include <span>
#include <utility>

using namespace QRTInternal;

// Constructors and destructor stand here because the header only declares Pages, and a unique_ptr
// needs the full type to destroy it.
QRTLeafPacker::QRTLeafPacker() = default;

QRTLeafPacker::QRTLeafPacker(const QRTLeafForm& form, Range range) : _form(form), _range(range) {}

QRTLeafPacker::~QRTLeafPacker()
{
    Drop();
}

/// Windows may show the same bag in several forms by turns: the latest few are kept, in packers behind the first.
QRTLeafPacker& QRTLeafPacker::FindOther(const QRTLeafForm& form)
{
    // The first packer counts too, so at most three hang behind it. If the last of them has
    // another form as well, it is the one replaced.
    constexpr int Most = 4;
    std::unique_ptr<QRTLeafPacker>* place = &_next;
    for (int count = 2; *place && (*place)->_form != form && count < Most; ++count)
        place = &(*place)->_next;
    if (!*place || (*place)->_form != form) {
        if (!_block && !_pages) { // nobody needs the first one
            _form = form;
            return *this;
        }
        // Taken out first, since replacing a packer destroys all that hangs from it.
        std::unique_ptr<QRTLeafPacker> behind = *place ? std::move((*place)->_next) : nullptr;
        place->reset(new QRTLeafPacker(form, _range));
        (*place)->_next = std::move(behind);
    }
    // The packer asked for moves right behind the first, so the one used longest ago ends up last.
    // From A, B, C a request for C makes C, A, B; a new form then replaces B. The first stays in
    // front, since the bag tells it of changes.
    std::unique_ptr<QRTLeafPacker> latest = std::move(*place);
    *place = std::move(latest->_next);
    latest->_next = std::move(_next);
    _next = std::move(latest);
    return *_next;
}

QRTLeafPacker* QRTLeafPacker::FindMade()
{
    QRTLeafPacker* packer = this;
    // Pages count as well: a wide bag keeps them while its own block is dropped.
    while (packer && !packer->_block && !packer->_pages)
        packer = packer->_next.get();
    return packer;
}

QRTLeafPacker* QRTLeafPacker::FindMade(const QRT3DBagRep& bag)
{
    return bag._packer ? bag._packer->FindMade() : nullptr;
}

/// As a block above the bag would hold them, or more than it may hold. What is no plain bag counts as one: it needs a visit.
std::uint32_t QRTLeafPacker::CountLeaves(const QRTRep& rep, int depth)
{
    constexpr std::uint32_t TooMany = MostLeaves + 1;
    if (rep.GetMetaObject() != QRT3DBagRep::MetaObject())
        return 1;
    const auto& bag = static_cast<const QRT3DBagRep&>(rep);
    // Zero means unknown, so a bag without leaves is counted again each time.
    if (const std::uint32_t known = bag.GetLeafCount())
        return known;
    if (depth == MostDepth)
        return TooMany;
    bag.MarkLooksRead(); // so that the count is forgotten when it no longer holds
    std::uint32_t count = 0;
    // Each child learns the sum before its own leaves are added. Once the sum exceeds 4096 the
    // walk stops, and neither this bag nor the children after that point are given a number.
    for (const QRTRep* const child : *bag.GetChildren()) {
        NoteLeavesBefore(*child, count);
        if ((count += CountLeaves(*child, depth + 1)) > MostLeaves)
            return TooMany;
    }
    bag.SetLeafCount(count);
    return count;
}

/// In the bag that is counted.
void QRTLeafPacker::NoteLeavesBefore(const QRTRep& child, std::uint32_t count)
{
    if (child.GetMetaObject() == QRT3DBagRep::MetaObject())
        static_cast<const QRT3DBagRep&>(child).SetLeavesBefore(count);
}

/// Bags with one parent know it, so that nobody has to look at their neighbours.
std::uint32_t QRTLeafPacker::CountLeavesBefore(const QRT3DBagRep& bag, const QRTRep& child)
{
    // A bag with several parents holds the number from whichever was counted last, so for it the
    // children before are added up.
    if (!child._modes.parentsInList && child.GetMetaObject() == QRT3DBagRep::MetaObject())
        return static_cast<const QRT3DBagRep&>(child).GetLeavesBefore();
    std::uint32_t count = 0;
    for (const QRTRep* const before : *bag.GetChildren()) {
        if (before == &child)
            break;
        count += CountLeaves(*before);
    }
    return count;
}

bool QRTLeafPacker::Holds(const QRT3DBagRep& bag, int place)
{
    const QRTRep& child = *(*bag.GetChildren())[place];
    // A made block gives the exact answer, in whatever form it is. Without one, the limits that
    // GetBlock would use decide: a child with 40 leaves is packed only if the whole bag has at
    // most 4096.
    const QRTLeafPacker* packer = FindMade(bag);
    if (packer && packer->_pages)
        packer = packer->_block ? packer->_pages->Find(place) : nullptr;
    if (packer && packer->_block)
        return packer->_block->Holds(static_cast<std::uint32_t>(place) - packer->_range.first);
    if (child.GetChildren() && child.GetMetaObject() != QRT3DBagRep::MetaObject())
        return false;
    return CountLeaves(child) <= MostOfChild || CountLeaves(bag) <= MostLeaves;
}

void QRTLeafPacker::Rest()
{
    _next.reset();
    // They go before the pages, as they keep plain pointers to them. Drop has to follow the pages,
    // since it keeps the noted changes as long as there are any.
    _orders = {}; // they know the pages
    _pages.reset();
    Drop();
    _shown.reset();
    _boxes.reset();
}

void QRTLeafPacker::Forget()
{
    LeafContents::Forget();
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get()) {
        ++packer->_editCount;
        packer->Drop();
    }
}

void QRTLeafPacker::Drop()
{
    if (_block)
        std::exchange(_block, nullptr)->Release();
    // With pages the notes stay: the pages outlive the bag's block and have yet to hear of them.
    if (!_pages)
        _changes.clear();
    ForgetWhole();
}

/// The pages of a wide bag, as its children are now.
void QRTLeafPacker::CutIntoPages(const QRT3DBagRep& bag)
{
    const std::span<QRTRep* const> children(bag.GetChildren()->begin(), bag.GetChildren()->end());
    if (children.size() < Pages::FromChildren) {
        // These notes were meant for the pages. The block is now built from the children
        // themselves, so nothing is lost.
        if (_pages)
            _changes.clear();
        _pages.reset();
        return;
    }
    if (!_pages)
        _pages = std::make_unique<Pages>();
    _pages->Follow(children, _form);
    // A new child at the address of a former one could pass for it, so its page starts afresh.
    for (const QRTRep* child : std::exchange(_pages->newChildren, {}))
        if (QRTLeafPacker* const page = _pages->Find(bag.GetChildren()->Locate(child)))
            page->Forget();
    // The bag's own block stays without leaves. Each page stands in it under the place of its
    // first child, the same number by which HandOutChanges reports it.
    _block = Builder(_form).Build({}, 0);
    for (const std::unique_ptr<QRTLeafPacker>& page : _pages->packers)
        _block->others.push_back({page->_range.first, const_cast<QRT3DBagRep*>(&bag), nullptr, page.get()});
}

void QRTLeafPacker::HandOutChanges(const QRT3DBagRep& bag)
{
    QRTLeafPacker* page = nullptr;
    int place = -1;
    for (const Change& change : _changes) {
        place = LocateNext<QRTRep>(*bag.GetChildren(), change.child, place);
        // The subtraction is unsigned, so a place before the page fails the test too: 90 - 100
        // wraps to a huge number.
        if (!page || static_cast<std::uint32_t>(place) - page->_range.first >= page->_range.count) {
            page = _pages->Find(place);
            if (!page)
                continue;
            _changedOthers.push_back(page->_range.first);
        }
        if (change.isLook)
            page->Note(*change.child, true);
        if (change.hasMoved)
            page->Note(*change.child, false);
    }
}

void QRTLeafPacker::NoteNew(const QRTRep& child)
{
    LeafContents::Forget();
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get()) {
        ++packer->_editCount;
        if (packer->_pages)
            packer->_pages->newChildren.push_back(&child);
    }
}

QRTLeafPacker* QRTLeafPacker::GetPage(const QRT3DBagRep& bag, std::size_t number)
{
    // This comes first, because it is what cuts the bag into pages.
    GetBlock(bag);
    return _pages && number < _pages->packers.size() ? _pages->packers[number].get() : nullptr;
}

void QRTLeafPacker::ForgetWhole()
{
    // `_isWholeOld` may stay set: it is only read while there is a whole, and GetWhole clears it
    // when it makes one.
    _whole = {};
    _isWholeKnown = _isResting = false;
    _changedOthers.clear();
}

void QRTLeafPacker::Note(QRTRep& child, bool isLook)
{
    for (QRTLeafPacker* packer = this; packer; packer = packer->_next.get())
        packer->NoteHere(child, isLook);
}

void QRTLeafPacker::NoteHere(QRTRep& child, bool isLook)
{
    // Counted even if there is no block yet, since orders and shown leaves are compared with this
    // number.
    ++_editCount;
    LeafContents::Forget();
    if (!_block && !_pages)
        return;
    // Only the last note is compared, so A, A makes one entry but A, B, A makes three. The limit
    // below keeps such a list from growing without end: with 10 children the 41st entry drops
    // everything.
    if (_changes.empty() || _changes.back().child != &child)
        _changes.push_back({&child, false, false});
    (isLook ? _changes.back().isLook : _changes.back().hasMoved) = true;
    constexpr std::size_t Often = 4;
    const std::size_t count = _pages ? _pages->children.size() : _block->GetCount() + _block->others.size();
    if (_changes.size() > Often * count) { // some were noted again and again, and nobody asks
        // The pages go first, or Drop would keep the changes.
        _pages.reset();
        Drop();
    }
}

/// It outlives changes below the bag, as long as the same is drawn. Who holds the former version keeps it.
const QRTWholeBag* QRTLeafPacker::GetWhole(const QRT3DBagRep& bag)
{
    const QRTLeafBlock& block = GetBlock(bag);
    if (_whole && (_isWholeOld || !_changedOthers.empty())) {
        if (_whole->IsShared())
            _whole = _whole->Clone();
        // If the changes can't be taken over, the whole is made anew from the block just below.
        if (!_whole->Update(block, _changedOthers, _form))
            ForgetWhole();
        _changedOthers.clear();
        _isWholeOld = false;
    }
    // Null is an answer too, and is kept until something changes.
    if (!_isWholeKnown) {
        _whole = QRTWholeBag::Make(block, _form);
        _isWholeKnown = true;
        _isWholeOld = false;
        _changedOthers.clear();
    }
    return _whole.Get();
}

const QRTLeafBlock& QRTLeafPacker::GetBlock(const QRT3DBagRep& bag)
{
    // Only the bag's own packer has the range All. Pages are never cut again.
    if (!_block && _range.count == All)
        CutIntoPages(bag);
    if (!_changes.empty()) {
        if (!_whole) {
            ForgetWhole(); // what needed a visit may need none now
        } else {           // no frame but those in flight shall hold the block
            if (_whole->IsShared())
                _whole = _whole->Clone();
            // Without this the whole's own reference would make the block count as shared, and
            // Update would copy it for each change.
            _whole->LetGo();
            _isWholeOld = true;
        }
        if (_pages)
            HandOutChanges(bag);
        else if (!Update(bag))
            Drop();
        _changes.clear();
    }
    if (!_block) {
        const list<QRTRep>& children = *bag.GetChildren();
        const std::span<QRTRep* const> all(children.begin(), children.end());
        // The bag may have fewer children by now than when the range was set.
        const std::size_t first = std::min<std::size_t>(_range.first, all.size());
        _time = ChangeTime::EndNow();
        // The count is that of the whole bag, even for a page: in a bag of 3000 leaves everything
        // may be packed, in one of 5000 only children with up to 32.
        _block = Builder(_form, FindSimilar(bag))
                     .Build(all.subspan(first, std::min<std::size_t>(_range.count, all.size() - first)),
                            CountLeaves(bag) <= MostLeaves ? MostLeaves : MostOfChild);
    }
    return *_block;
}

std::span<const std::uint32_t> QRTLeafPacker::GetShown(const QRT3DBagRep& bag, const QRTLayerSet& hiddenLayers)
{
    const QRTLeafBlock& block = GetBlock(bag);
    // Only one answer is kept, so asking for different layers by turns makes it anew each time.
    if (!_shown || !_shown->IsFor(block, _editCount, hiddenLayers)) {
        const std::span<QRTRep* const> children(bag.GetChildren()->begin(), bag.GetChildren()->end());
        _shown = std::make_unique<ShownLeaves>(
            block, _editCount, children.subspan(std::min<std::size_t>(_range.first, children.size())), hiddenLayers);
    }
    return _shown->Get();
}

/// The block that another form has of the same children, as they were there last. Null: there is none.
const QRTLeafBlock* QRTLeafPacker::FindSimilar(const QRT3DBagRep& bag) const
{
    for (const QRTLeafPacker* other = &bag.GetPacker(); other; other = other->_next.get()) {
        const QRTLeafPacker* here = other;
        if (_range.count != All) { // one of its pages
            if (!other->_pages)
                continue;
            // Pages are sorted by their first child. Where the cuts differ this finds the next
            // one: for 600 among 0, 500 and 1000, the page at 1000.
            const auto page = std::ranges::lower_bound(other->_pages->packers, _range.first, {},
                                                       [](const auto& packer) { return packer->_range.first; });
            here = page != other->_pages->packers.end() ? page->get() : nullptr;
        }
        if (here && here != this && here->_block)
            return here->_block;
    }
    return nullptr;
}

/// False: it has to be made anew.
bool QRTLeafPacker::Update(const QRT3DBagRep& bag)
{
    if (_block->IsShared())
        std::exchange(_block, new QRTLeafBlock(*_block))->Release();
    ++_block->version;
    _block->moved.clear();
    _block->recoloured.clear();
    // Taken before any child is measured, but stored only at the end: the editor needs the time of
    // the former state.
    const std::uint32_t now = ChangeTime::EndNow();
    Editor editor(*_block, _form, _time);
    int place = -1;
    // Counted by index, since measuring a child may add changes and move the list. These are then
    // handled in the same loop.
    for (std::size_t k = 0; k < _changes.size(); ++k) {
        if (QRTRep* const child = _changes[k].child; !child->IsHidden())
            static_cast<QRT3DRep*>(child)->GetBoundingElement(); // whoever is measured may note more
        // Such notes may also have exceeded the limit in NoteHere, which drops the block that the
        // editor works on.
        if (!_block)
            return false;
        // Copied only after measuring, which may have set another flag in this entry.
        const Change change = _changes[k];
        place = LocateNext<QRTRep>(*bag.GetChildren(), change.child, place);
        if (!editor.Take(*change.child, static_cast<std::uint32_t>(place) - _range.first, change.isLook,
                         change.hasMoved))
            return false;
    }
    if (!editor.Finish())
        return false;
    _time = now;
    const std::vector<std::uint32_t>& others = editor.GetChangedOthers();
    _changedOthers.insert(_changedOthers.end(), others.begin(), others.end());
    // Then the whole is not updated but made anew at the next request.
    if (editor.HaveOthersMoved())
        ForgetWhole();
    return true;
}
