#include "reps3d/QRTLeafBlock.h"

#include "renders/QRTDisplayListEntry.h"
#include "reps3d/QRT3DBagRep.h"

#include <algorithm>
#include <unordered_map>

namespace {

/// Kinds of attribute inheritance that a bag may lend and stay simple: colours, thickness and line type.
constexpr unsigned SimpleInheritance = 0x4 | 0x10 | 0x40 | 0x400;
constexpr int AnyViewMode = 0xFFFF, NoLayer = -1;
constexpr unsigned LineType = 1, SurfaceType = 2, SolidType = 3;

bool IsSimple(const QRTRep& rep, unsigned inheritance)
{
    const QRTGraphicAttributeSet& look = rep.GetGraphicAttributeSet();
    return !look.IsHighlighted() && !look.IsLowlighted() && !(rep.GetInheritanceMode() & ~inheritance) &&
           !rep.GetGraphicMaterial() && !rep.IsFiltered() && !rep.IsASprite() && rep.IsIn3DBackground() &&
           rep.GetLayerNumber() == NoLayer && !rep.ViewMode(AnyViewMode, nullptr) && rep.GetNamingContext() == 0;
}

/// Where a primitive goes in plain shading.
std::uint8_t GetStream(const QRTGraphicAttributeSet& look)
{
    const unsigned type = look.GetType();
    if (type < LineType)
        return QRTDefault;
    if (look.IsTransparent())
        return QRTTransparent;
    return type == SolidType ? QRTSolids : type == SurfaceType ? QRTSurfaces : QRTInDepth;
}

std::atomic<std::uint64_t> lastNumber = 0;

} // namespace

QRTLeafBlock::QRTLeafBlock() : number(++lastNumber) {}

const QRTLeafPiece* QRTLeafBlock::FindLastPiece(std::uint32_t stream, std::span<const std::uint32_t> chosen,
                                                std::uint32_t& leaf) const
{
    if (chosen.empty()) {
        const auto last = std::ranges::find(lasts, stream, &Last::stream);
        if (last == lasts.end())
            return nullptr;
        leaf = last->leaf;
        return last->piece;
    }
    for (std::size_t i = chosen.size(); i-- > 0;) {
        leaf = chosen[i];
        const Content& content = sharedContents[contents[leaf]];
        if (!(content.streams >> stream & 1))
            continue;
        for (const Content::Run& run : content.runs)
            if (run.stream == stream)
                return &content.pieces[run.end - 1];
    }
    return nullptr;
}

class QRTLeafBlock::Builder
{
public:
    explicit Builder(const QRT3DBagRep& bag) : _bag(bag), _block(new QRTLeafBlock) {}

    QRTLeafBlock* Build()
    {
        const auto count = static_cast<std::size_t>(_bag.GetChildren()->Size());
        for (std::vector<float>* values : {&_block->x, &_block->y, &_block->z, &_block->radius})
            values->reserve(count + 3);
        for (std::vector<std::uint32_t>* numbers : {&_block->contents, &_block->looks, &_block->places})
            numbers->reserve(count);
        _block->matrices.reserve(count);
        std::uint32_t place = 0;
        for (QRTRep* child : *_bag.GetChildren()) {
            if (!child->IsHidden() && !AddLeaf(*child, place))
                _block->others.push_back(place);
            ++place;
        }
        AddPadding();
        MeasureAll();
        FindLasts();
        return _block;
    }

private:
    /// False: it needs a visit of its own.
    bool AddLeaf(QRTRep& child, std::uint32_t place)
    {
        static const QRT4x4Matrix identity;
        const QRT4x4Matrix* matrix = &identity;
        QRTRep* rep = &child;
        std::uint32_t look = NoLook;
        if (child.GetMetaObject() == QRT3DBagRep::MetaObject()) {
            const auto& bag = static_cast<const QRT3DBagRep&>(child);
            const list<QRTRep>& content = *bag.GetChildren();
            if (content.Size() != 1 || !IsSimple(bag, SimpleInheritance) || content[0]->IsHidden())
                return false;
            rep = content[0];
            if (bag.GetMatrix())
                matrix = bag.GetMatrix();
            look = GetLook(bag);
        } else if (child.GetChildren()) {
            return false;
        }
        const std::uint32_t content = GetContent(*rep);
        if (content == NoContent)
            return false;
        const QRT3DBoundingSphere sphere = static_cast<QRT3DRep&>(child).GetBoundingElement();
        if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() != 0)
            return false;
        if (rep != &child)
            static_cast<const QRT3DBagRep&>(child).MarkLooksRead();

        _block->x.push_back(sphere.GetCenter().x);
        _block->y.push_back(sphere.GetCenter().y);
        _block->z.push_back(sphere.GetCenter().z);
        _block->radius.push_back(sphere.GetRadius());
        _block->matrices.push_back(*matrix);
        _block->contents.push_back(content);
        _block->looks.push_back(look);
        _block->places.push_back(place);
        _block->areAllPlaced &= !matrix->IsIdentity();
        return true;
    }

    std::uint32_t GetLook(const QRT3DBagRep& bag)
    {
        const int inheritance = static_cast<int>(bag.GetInheritanceMode());
        if (!inheritance)
            return NoLook;
        std::vector<Look>& looks = _block->sharedLooks;
        const QRTGraphicAttributeSet& attributes = bag.GetGraphicAttributeSet();
        if (looks.empty() || looks.back().inheritance != inheritance || !(looks.back().attributes == attributes))
            looks.push_back({inheritance, attributes});
        return static_cast<std::uint32_t>(looks.size() - 1);
    }

    std::uint32_t GetContent(const QRTRep& rep)
    {
        if (&rep == _lastRep) // neighbours are often alike
            return _lastContent;
        _lastRep = &rep;
        return _lastContent = FindContent(rep);
    }

    std::uint32_t FindContent(const QRTRep& rep)
    {
        const auto [known, isNew] = _contents.emplace(&rep, NoContent);
        QRTLeafContent leaf;
        if (!isNew || !IsSimple(rep, 0) || !rep.GetLeafContent(leaf) || !leaf.levelEnds.empty() || leaf.pieces.empty())
            return known->second;
        Content content;
        for (QRTLeafPiece& piece : leaf.pieces) {
            piece.stream = GetStream(piece.look);
            piece.look = QRTGetRecordedLook(piece.look);
            content.streams |= std::uint64_t{1} << piece.stream;
        }
        _block->streams |= content.streams;
        std::stable_sort(leaf.pieces.begin(), leaf.pieces.end(),
                         [](const QRTLeafPiece& a, const QRTLeafPiece& b) { return a.stream < b.stream; });
        content.pieces = std::move(leaf.pieces);
        for (std::uint32_t i = 0; i < content.pieces.size(); ++i) {
            if (content.runs.empty() || content.runs.back().stream != content.pieces[i].stream)
                content.runs.push_back({content.pieces[i].stream, i});
            content.runs.back().end = i + 1;
        }
        _block->mostPieces = std::max(_block->mostPieces, static_cast<std::uint32_t>(content.pieces.size()));
        known->second = static_cast<std::uint32_t>(_block->sharedContents.size());
        _block->sharedContents.push_back(std::move(content));
        return known->second;
    }

    void FindLasts()
    {
        std::uint64_t missing = _block->streams;
        for (std::uint32_t leaf = _block->GetCount(); leaf-- > 0 && missing;) {
            const Content& content = _block->sharedContents[_block->contents[leaf]];
            for (const Content::Run& run : content.runs)
                if (missing >> run.stream & 1)
                    _block->lasts.push_back({run.stream, leaf, &content.pieces[run.end - 1]});
            missing &= ~content.streams;
        }
    }

    /// Four spheres are tested at once: those beyond the last are never seen.
    void AddPadding()
    {
        constexpr float Nothing = -3e38f;
        while (_block->radius.size() % 4) {
            _block->x.push_back(0);
            _block->y.push_back(0);
            _block->z.push_back(0);
            _block->radius.push_back(Nothing);
        }
    }

    void MeasureAll()
    {
        const std::uint32_t count = _block->GetCount();
        if (count == 0)
            return;
        QRT3DBoundingSphere all;
        _block->smallestRadius = _block->radius[0];
        for (std::uint32_t i = 0; i < count; ++i) {
            const QRTMathPointf center(_block->x[i], _block->y[i], _block->z[i]);
            all += QRT3DBoundingSphere(center, _block->radius[i], 0);
            _block->smallestRadius = std::min(_block->smallestRadius, _block->radius[i]);
        }
        _block->center = all.GetCenter();
        _block->outerRadius = all.GetRadius();
    }

    static constexpr std::uint32_t NoContent = 0xFFFFFFFF;

    const QRT3DBagRep& _bag;
    QRTLeafBlock* const _block;
    std::unordered_map<const QRTRep*, std::uint32_t> _contents;
    const QRTRep* _lastRep = nullptr;
    std::uint32_t _lastContent = NoContent;
};

QRTLeafBlock* QRTLeafBlock::Create(const QRT3DBagRep& bag)
{
    return Builder(bag).Build();
}
