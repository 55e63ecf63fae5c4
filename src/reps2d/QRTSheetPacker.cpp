#include "reps2d/QRTSheetPacker.h"

#include "foundation/QRTLeafContent.h"
#include "looks/ViewModes.h"
#include "primitives2d/PageMark.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/SheetRecorder.h"

#include <algorithm>
#include <atomic>
#include <cmath>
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
    /// Where a bag stands on the page.
    struct Frame
    {
        QRTSheetPage::Group group;
        /// What a window of one by one becomes below the matrices: there it is the rectangle round what it was above.
        QRTMathVector2Df width{1, 0}, height{0, 1};
        float reach = 0;
    };
    /// A leaf that was found plain, with what is forced on it.
    struct Pending
    {
        QRTLeafContent content;
        int inheritance;
        QRTGraphicAttributeSet lent;
        QRTSheetPage::Group group;
        const QRT2DBoundingBox* bounds;
    };

    bool AddChild(const QRTRep& child)
    {
        _pending.clear();
        _reach = 0;
        return Add(child, {}, nullptr);
    }

    /// False: it needs a visit, or is so large that it has pages of its own.
    bool Add(const QRTRep& rep, const Frame& frame, const QRTRep* lender)
    {
        if (rep.IsHidden())
            return true;
        if (_pending.size() > RecordsOfPage || !IsPlain(rep, rep.GetChildren() ? PlainInheritance : 0))
            return false;
        const int inheritance = GetInheritance(rep);
        if (lender && inheritance & ~GetInheritance(*lender))
            return false; // of several looks the outermost counts, each kind for itself
        if (inheritance && !lender)
            lender = &rep;
        if (rep.GetChildren())
            return AddBag(rep, frame, lender);

        Pending leaf{{},
                     lender ? GetInheritance(*lender) : 0,
                     {},
                     frame.group,
                     &static_cast<const QRT2DRep&>(rep).GetBoundingElement()};
        if (lender)
            leaf.lent = lender->GetGraphicAttributeSet();
        if (!rep.GetLeafContent(leaf.content))
            return false;
        for (const QRTLeafPiece& piece : leaf.content.pieces)
            if (_conditions.letteredLineTypes >> piece.look.GetLineType() & 1) // whatever its bag lends
                return false;
        _pending.push_back(std::move(leaf));
        _reach = std::max(_reach, frame.reach);
        return true;
    }

    bool AddBag(const QRTRep& rep, const Frame& outer, const QRTRep* lender)
    {
        if (rep.GetMetaObject() != QRT2DBagRep::MetaObject())
            return false;
        const auto& bag = static_cast<const QRT2DBagRep&>(rep);
        bag.MarkLooksRead();
        const QRT2DBoundingBox& box = bag.GetBoundingElement(); // so that the next change is told
        Frame frame = outer;
        if (!ChooseSize(frame.group, box) || !Place(frame, bag.GetMatrix()))
            return false;
        return std::ranges::all_of(*bag.GetChildren(), [&](QRTRep* child) { return Add(*child, frame, lender); });
    }

    /// Of bags that lie in each other the one that is seen smallest decides. False: that depends on the view.
    static bool ChooseSize(QRTSheetPage::Group& group, const QRT2DBoundingBox& box)
    {
        if (!box.HasFinitePart() || box.HasInfinitePart())
            return true;
        float xMin, xMax, yMin, yMax;
        box.GetParameter(&xMin, &xMax, &yMin, &yMax);
        const float size = std::max(xMax - xMin, yMax - yMin) * group.GetMatrix().GetScaling(),
                    millimetres = box.GetSizeMM();
        if (size == 0 && millimetres == 0)
            return true;
        const bool isFirst = group.size == 0 && group.millimetres == 0;
        if (isFirst || (size <= group.size && millimetres <= group.millimetres)) {
            group.size = size;
            group.millimetres = millimetres;
            return true;
        }
        return size >= group.size && millimetres >= group.millimetres;
    }

    /// False: it is flat.
    static bool Place(Frame& frame, const QRT3x3Matrix* matrix)
    {
        if (!matrix || matrix->IsIdentity())
            return true;
        QRTSheetPage::Group& group = frame.group;
        const QRT3x3Matrix placed = group.IsPlaced() ? *matrix * group.GetMatrix() : *matrix;
        if (!std::isnormal(placed.GetDeterminant()))
            return false;
        placed.GetComponents(group.x, group.y, group.origin);

        QRTMathVector2Df x, y;
        QRTMathPoint2Df origin;
        matrix->GetInvertedMatrix().GetComponents(x, y, origin);
        frame.width = GetReach(frame.width, x, y);
        frame.height = GetReach(frame.height, x, y);
        const QRTMathVector2Df width = GetReach(frame.width, group.x, group.y),
                               height = GetReach(frame.height, group.x, group.y);
        frame.reach = std::max({width.x - 1, width.y, height.x, height.y - 1});

        constexpr float RightAngle = 1e-4f,
                        Everywhere = 1e30f; // picks measure along the sides of a window that leans there
        placed.GetInvertedMatrix().GetComponents(x, y, origin);
        if (std::abs(x * y) > RightAngle * x.Length() * y.Length())
            frame.reach = Everywhere;
        return true;
    }

    /// Of a rectangle of that size, half or whole, in the frame that these axes lead to.
    static QRTMathVector2Df GetReach(const QRTMathVector2Df& size, const QRTMathVector2Df& x, const QRTMathVector2Df& y)
    {
        return {size.x * std::abs(x.x) + size.y * std::abs(y.x), size.x * std::abs(x.y) + size.y * std::abs(y.y)};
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
            _recorder->AddBounds(*leaf.bounds);
        }
        _recorder->EndChild(_reach);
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
    float _reach = 0; // of those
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
