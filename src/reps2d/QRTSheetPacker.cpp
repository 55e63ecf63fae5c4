#include "reps2d/QRTSheetPacker.h"

#include "foundation/QRTLeafContent.h"
#include "looks/ViewModes.h"
#include "primitives2d/PageMark.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/SheetRecorder.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <optional>

using namespace QRTInternal;

namespace {

constexpr std::size_t RecordsOfPage = 1024;
constexpr int LentHighlight = 0x1, LentColour = 0x4, LentThickness = 0x10, LentLineType = 0x40;
constexpr unsigned PlainInheritance = LentColour | LentThickness | LentLineType;

std::atomic<std::uint64_t> lastNumber = 0;

/// It does nothing but show itself, perhaps marked for a while, or lend a look to what it holds.
bool IsPlain(const QRTRep& rep, unsigned inheritance)
{
    constexpr int NoLayer = -1;
    return !(rep.GetInheritanceMode() & ~inheritance) && !rep.GetGraphicMaterial() && !rep.IsFiltered() &&
           !rep.IsASprite() && rep.IsIn3DBackground() && rep.GetLayerNumber() == NoLayer &&
           !rep.ViewMode(FormOfView, nullptr) && rep.GetNamingContext() == 0;
}

/// What a visit would open around the rep.
int GetInheritance(const QRTRep& rep)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    const auto mode = static_cast<int>(rep.GetInheritanceMode());
    if (look.IsHighlighted() == look.IsLowlighted())
        return mode;
    return mode | (look.IsHighlighted() ? LentHighlight : LentColour);
}

} // namespace

/// Makes pages of children as long as they are plain.
class QRTSheetPacker::Builder
{
public:
    Builder(const QRTSupport& support, const Conditions& conditions) : _support(support), _conditions(conditions) {}

    /// Sections for these children; `first` is the place of the first one.
    void Build(std::span<QRTRep* const> children, std::uint32_t first, std::vector<Section>& sections)
    {
        _sections = &sections;
        for (QRTRep* child : children) {
            if (!AddChild(*child)) {
                ClosePage();
                if (sections.empty() || sections.back().page || sections.back().first + sections.back().count != first)
                    sections.push_back({first, 0, {}});
                ++sections.back().count;
            } else {
                if (!_page)
                    OpenPage(first);
                RecordPending();
                ++sections.back().count;
                if (_page->records.size() >= RecordsOfPage)
                    ClosePage();
            }
            ++first;
        }
        ClosePage();
    }

private:
    /// A leaf that was found plain, with what is forced on it.
    struct Pending
    {
        QRTLeafContent content;
        int inheritance;
        QRTGraphicAttributeSet lent;
        QRTSheetPage::Group group;
    };

    bool AddChild(const QRTRep& child)
    {
        _pending.clear();
        return Add(child, {}, nullptr);
    }

    /// False: it needs a visit, or is so large that it has pages of its own.
    bool Add(const QRTRep& rep, const QRTSheetPage::Group& group, const QRTRep* lender)
    {
        if (rep.IsHidden())
            return true;
        if (_pending.size() > RecordsOfPage || !IsPlain(rep, rep.GetChildren() ? PlainInheritance : 0))
            return false;
        const int inheritance = GetInheritance(rep);
        if (inheritance && lender)
            return false; // of several looks the outermost counts, each kind for itself
        if (inheritance)
            lender = &rep;
        if (rep.GetChildren())
            return AddBag(rep, lender);

        Pending leaf{{}, lender ? GetInheritance(*lender) : 0, {}, group};
        if (lender)
            leaf.lent = lender->GetGraphicAttributeSet();
        if (!rep.GetLeafContent(leaf.content))
            return false;
        for (const QRTLeafPiece& piece : leaf.content.pieces) {
            const unsigned type = leaf.inheritance & LentLineType ? leaf.lent.GetLineType() : piece.look.GetLineType();
            if (_conditions.letteredLineTypes >> type & 1)
                return false;
        }
        _pending.push_back(std::move(leaf));
        return true;
    }

    bool AddBag(const QRTRep& rep, const QRTRep* lender)
    {
        if (rep.GetMetaObject() != QRT2DBagRep::MetaObject())
            return false;
        const auto& bag = static_cast<const QRT2DBagRep&>(rep);
        if (bag.GetMatrix() && !bag.GetMatrix()->IsIdentity())
            return false;
        bag.MarkLooksRead();
        const QRT2DBoundingBox& box = bag.GetBoundingElement(); // so that the next change is told
        const QRTSheetPage::Group group = GetGroup(box);
        return std::ranges::all_of(*bag.GetChildren(), [&](QRTRep* child) { return Add(*child, group, lender); });
    }

    static QRTSheetPage::Group GetGroup(const QRT2DBoundingBox& box)
    {
        if (!box.HasFinitePart() || box.HasInfinitePart())
            return {};
        float xMin, xMax, yMin, yMax;
        box.GetParameter(&xMin, &xMax, &yMin, &yMax);
        return {std::max(xMax - xMin, yMax - yMin), box.GetSizeMM()};
    }

    void OpenPage(std::uint32_t first)
    {
        _page = new QRTSheetPage;
        _recorder.emplace(_support, _conditions.toleranceScale, *_page);
        _sections->push_back({first, 0, QRTRef<const QRTSheetPage>::Take(_page)});
    }
    void RecordPending()
    {
        for (const Pending& leaf : _pending) {
            _recorder->SetGroup(leaf.group);
            for (const QRTLeafPiece& piece : leaf.content.pieces)
                _recorder->Record(piece, leaf.inheritance, leaf.lent);
        }
    }
    void ClosePage()
    {
        if (!_page)
            return;
        _recorder->Finish();
        _recorder.reset();
        _page->number = ++lastNumber;
        _page = nullptr;
    }

    const QRTSupport& _support;
    const Conditions& _conditions;
    std::vector<Section>* _sections = nullptr;
    QRTSheetPage* _page = nullptr; // the last section's
    std::optional<SheetRecorder> _recorder;
    std::vector<Pending> _pending;
};

void QRTSheetPacker::Forget()
{
    _sections.clear();
    _children.clear();
    _changed.clear();
    _areChildrenKnown = false;
}

/// What is the same at the beginning and at the end keeps its sections; one stale section stands for all between them.
void QRTSheetPacker::Follow(std::span<QRTRep* const> now)
{
    if (std::ranges::equal(_children, now))
        return;
    const auto same = static_cast<std::uint32_t>(std::ranges::mismatch(_children, now).in1 - _children.begin());
    std::uint32_t sameAtEnd = 0;
    const auto most = static_cast<std::uint32_t>(std::min(_children.size(), now.size())) - same;
    while (sameAtEnd < most && _children[_children.size() - 1 - sameAtEnd] == now[now.size() - 1 - sameAtEnd])
        ++sameAtEnd;

    auto begin = std::ranges::find_if(_sections, [&](const Section& s) { return s.first + s.count > same; });
    if (begin != _sections.begin() && std::prev(begin)->page && std::prev(begin)->page->records.size() < RecordsOfPage)
        --begin; // so that pages are filled before new ones begin
    auto end = _sections.end();
    const auto firstAtEnd = static_cast<std::uint32_t>(_children.size()) - sameAtEnd;
    while (end != begin && std::prev(end)->first >= firstAtEnd)
        --end;
    const auto growth = static_cast<std::uint32_t>(now.size() - _children.size()); // or less: it wraps round
    for (auto section = end; section != _sections.end(); ++section)
        section->first += growth;
    const std::uint32_t first = begin == _sections.begin() ? 0 : std::prev(begin)->first + std::prev(begin)->count;
    const std::uint32_t last = end == _sections.end() ? static_cast<std::uint32_t>(now.size()) : end->first;
    const auto place = _sections.erase(begin, end);
    if (first < last)
        _sections.insert(place, {first, last - first, {}, true});
    _children.assign(now.begin(), now.end());
}

void QRTSheetPacker::Note(const QRTRep& child)
{
    if (!_changed.empty() && _changed.back() == &child)
        return;
    constexpr std::size_t Often = 4;
    if (_changed.size() > Often * _children.size()) // nobody asks
        Forget();
    else
        _changed.push_back(&child);
}

void QRTSheetPacker::MarkStale(const list<QRTRep>& children)
{
    for (const QRTRep* child : _changed) {
        const int place = children.Locate(child);
        if (place < 0)
            continue;
        const auto next = std::ranges::upper_bound(_sections, static_cast<std::uint32_t>(place), {}, &Section::first);
        std::prev(next)->isStale = true;
    }
    _changed.clear();
}

/// Pages with primitives that were changed behind their reps' backs.
bool QRTSheetPacker::MarkWhereChanged()
{
    std::vector<const void*> primitives;
    PageMark::GetChanged(_changesSeen, primitives);
    if (primitives.empty())
        return false;
    std::ranges::sort(primitives);
    bool hasChanged = false;
    for (Section& section : _sections)
        if (section.page && std::ranges::any_of(section.page->pieces, [&](const QRTSheetPage::Piece& piece) {
                return std::ranges::binary_search(primitives, piece.primitive);
            }))
            section.isStale = hasChanged = true;
    return hasChanged;
}

/// Pages that stay in one piece keep their numbers, so that their place on the card serves them again.
void QRTSheetPacker::Renew(const QRT2DBagRep& bag, const QRTSupport& support)
{
    if (std::ranges::none_of(_sections, &Section::isStale))
        return;
    const list<QRTRep>& children = *bag.GetChildren();
    const std::span<QRTRep* const> all(children.begin(), children.end());
    std::vector<Section> renewed;
    renewed.reserve(_sections.size());
    Builder builder(support, _conditions);
    for (Section& section : _sections) {
        if (!section.isStale) {
            renewed.push_back(std::move(section));
            continue;
        }
        std::vector<Section> made;
        builder.Build(all.subspan(section.first, section.count), section.first, made);
        if (section.page && made.size() == 1 && made[0].page) {
            auto& page = const_cast<QRTSheetPage&>(*made[0].page); // nobody else has it yet
            page.number = section.page->number;
            page.version = section.page->version + 1;
        }
        renewed.insert(renewed.end(), std::move_iterator(made.begin()), std::move_iterator(made.end()));
    }
    _sections = std::move(renewed);
}

std::span<const QRTSheetPacker::Section>
QRTSheetPacker::GetSections(const QRT2DBagRep& bag, const Conditions& conditions, const QRTSupport& support)
{
    if (!(conditions == _conditions))
        Forget();
    _conditions = conditions;
    bag.MarkLooksRead();
    const bool hasChanged = MarkWhereChanged();
    if (!_areChildrenKnown)
        Follow({bag.GetChildren()->begin(), bag.GetChildren()->end()});
    if (!_areChildrenKnown || !_changed.empty() || hasChanged) {
        MarkStale(*bag.GetChildren());
        Renew(bag, support);
    }
    _areChildrenKnown = true;
    return _sections;
}
