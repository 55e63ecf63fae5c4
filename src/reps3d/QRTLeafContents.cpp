#include "reps3d/QRTLeafContents.h"

#include "foundation/QRTLeafContent.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "reps3d/QRT3DCustomRep.h"

#include <algorithm>

namespace QRTInternal {

bool IsSimple(const QRTRep& rep, unsigned inheritance)
{
    return !(rep.GetInheritanceMode() & ~inheritance) && !rep.IsFiltered() && !rep.IsASprite() &&
           rep.IsIn3DBackground() && !rep.ViewMode(FormOfView, nullptr);
}

using enum QRTGraphicAttributeSet::Type;

std::optional<QRTLeafPiece> ShowPiece(const QRTLeafPiece& piece, const QRTLeafForm& form, MaterialKind material)
{
    const bool isFace = piece.opcode == QRTDrawFace3D, isSurface = piece.look.GetType() >= SurfaceType;
    const bool isGone =
        (isFace && !form.showsFaces) || (piece.isEdge && !form.showsEdges) ||
        (piece.opcode == QRTDrawMarker3D && form.hidesPoints) || (form.hidesLines && !(isFace && isSurface)) ||
        (isSurface && form.lit && form.showsLinesAlone) || (isSurface && form.hidesGlass && piece.look.IsTransparent());
    if (isGone)
        return {};
    const PiecePlace place = PlacePiece(piece.look, material, form);
    QRTLeafPiece shown = piece;
    shown.stream = place.stream;
    shown.isWire = place.isWire;
    shown.look = QRTGetRecordedLook(piece.look);
    return shown;
}

namespace {

using Content = QRTLeafBlock::Content;

/// Points are hidden in drawings alone, and the faces of what isn't a body become wires.
QRTLeafForm FitTo(const QRTRep& rep, bool isBody, QRTLeafForm form)
{
    constexpr int OfDrawings = 2;
    form.showsFaces |= !isBody;
    form.hidesPoints &= rep.GetNamingContext() == OfDrawings;
    return form;
}

/// Elements that are chosen change their colour. Highlighted glass lies over itself: how it is shaded there depends on how much one
/// sees through it, which a rep above may decide.
bool NeedsVisit(const QRTLeafPiece& shown, const QRTLeafForm& form)
{
    return shown.look.GetColor() == QRTColorEntry::SelectedEdge ||
           (form.lit && shown.stream == QRTTransparent && shown.look.GetType() >= SurfaceType);
}

/// Lines come once more where something covers them.
void AddHiddenLines(std::vector<QRTLeafPiece>& pieces, std::uint64_t& streams)
{
    for (std::size_t i = 0, count = pieces.size(); i < count; ++i) {
        const bool isLine = pieces[i].stream == QRTInDepth ||
                            (pieces[i].stream == QRTTransparent && pieces[i].look.GetType() < SurfaceType);
        if (!isLine || pieces[i].isWire || pieces[i].opcode == QRTDrawMarker3D)
            continue;
        QRTLeafPiece hidden = pieces[i];
        hidden.stream = QRTHiddenEdges;
        hidden.look = GetLookWhereHidden(hidden.look);
        pieces.push_back(hidden);
        streams |= std::uint64_t{1} << QRTHiddenEdges;
    }
}

/// Faces bring how thick the edges of their body are, and their dashes, for the rims of cuts.
void TakeLineLookOfEdges(std::vector<QRTLeafPiece>& pieces)
{
    const auto edge = std::ranges::find_if(pieces, [](const QRTLeafPiece& piece) {
        return piece.isEdge || piece.opcode == QRTDrawEdge3D || piece.isOutline;
    });
    const QRTGraphicAttributeSet look = edge == pieces.end() ? QRTGraphicAttributeSet() : edge->look;
    for (QRTLeafPiece& piece : pieces)
        if (piece.look.GetType() >= SurfaceType) {
            piece.look.TakeThickness(look);
            piece.look.SetLineType(look.GetLineType());
        }
}

/// Of a highlighted part that isn't filled. See QRT3DCustomRep::DrawOutlineOfPath.
std::vector<QRTLeafPiece> GetBorders(std::vector<QRTLeafPiece> pieces)
{
    TakeLineLookOfEdges(pieces);
    std::erase_if(pieces, [](const QRTLeafPiece& piece) { return piece.opcode != QRTDrawFace3D; });
    for (QRTLeafPiece& border : pieces) {
        border.isBorder = true;
        border.stream = QRTHighlightedInDepth;
        border.look = QRTGetRecordedLook(border.look);
    }
    return pieces;
}

/// What several levels in a row draw comes once.
void JoinLevels(QRTLeafContent& leaf)
{
    if (leaf.levelEnds.size() < 2)
        return;
    std::vector<QRTLeafPiece> joined;
    std::uint32_t first = 0;
    for (std::size_t level = 0; level < leaf.levelEnds.size(); first = leaf.levelEnds[level++]) {
        const std::size_t known = joined.size();
        for (std::uint32_t i = first; i < leaf.levelEnds[level]; ++i) {
            QRTLeafPiece piece = leaf.pieces[i];
            piece.endLevel = static_cast<std::uint8_t>(level);
            const auto goesOn = [&](const QRTLeafPiece& before) {
                piece.firstLevel = before.firstLevel;
                return before == piece;
            };
            const auto end = joined.begin() + static_cast<std::ptrdiff_t>(known);
            const auto before = std::find_if(joined.begin(), end, goesOn);
            if (before != end) {
                ++before->endLevel;
                continue;
            }
            piece.firstLevel = static_cast<std::uint8_t>(level);
            ++piece.endLevel;
            joined.push_back(piece);
        }
    }
    for (QRTLeafPiece& piece : joined)
        if (piece.endLevel == leaf.levelEnds.size())
            piece.endLevel = QRTLeafPiece::AllLevels;
    leaf.pieces = std::move(joined);
}

std::shared_ptr<const QRTLeafLevels> MakeLevels(const QRTLeafContent& leaf, const QRT3DBoundingSphere& sphere)
{
    auto levels = std::make_shared<QRTLeafLevels>(QRTLeafLevels{sphere.GetCenter(), sphere.GetRadius(), leaf.sags});
    for (std::size_t i = 1; i < levels->sags.size(); ++i)
        levels->sags[i] = std::max(levels->sags[i], levels->sags[i - 1]);
    return levels;
}

/// Null: only a visit tells what the rep draws.
std::shared_ptr<const Content> MakeContent(const QRTRep& rep, const QRTLeafForm& form, MaterialKind material)
{
    QRTLeafContent leaf;
    const bool isBody = rep.GetMetaObject() != QRT3DCustomRep::MetaObject();
    leaf.areFacesLit = form.areFacesLit;
    leaf.areEdgesAlike = form.areEdgesAlike;
    leaf.withOutlines = form.showsOutlines;
    leaf.areAllOutlined = form.outlinesAll;
    leaf.showsEdges = form.showsEdges;
    leaf.takesLineType = form.takesLineType;
    if (!IsSimple(rep, 0) || (isBody && !form.packsBodies) || !rep.GetLeafContent(leaf) ||
        leaf.levelEnds.size() >= QRTLeafPiece::AllLevels)
        return {};
    const QRTLeafForm own = FitTo(rep, isBody, form);
    if (!own.showsFaces && std::ranges::none_of(leaf.pieces, [](const auto& piece) { return piece.isEdge; }))
        return {}; // without edges it may show its faces as wires
    JoinLevels(leaf);
    const bool hasBorders = form.lit == QRTLeafForm::LitLines && !form.showsEdgesAlone;
    std::vector<QRTLeafPiece> borders = hasBorders ? GetBorders(leaf.pieces) : std::vector<QRTLeafPiece>();
    auto made = std::make_shared<Content>();
    Content& content = *made;
    std::vector<QRTLeafPiece>& pieces = content.pieces;
    for (const QRTLeafPiece& piece : leaf.pieces)
        if (const std::optional<QRTLeafPiece> shown = ShowPiece(piece, own, material))
            pieces.push_back(*shown);
        else
            content.isPartial |= !piece.isEdge;
    if (std::ranges::any_of(pieces, [&](const QRTLeafPiece& shown) { return NeedsVisit(shown, form); }))
        return {};
    TakeLineLookOfEdges(pieces);
    content.colouring = form.GetColouring();
    if (leaf.levelEnds.size() > 1)
        content.levels = MakeLevels(leaf, static_cast<const QRT3DRep&>(rep).GetBoundingElement());
    for (const QRTLeafPiece& piece : pieces) {
        content.streams |= std::uint64_t{1} << piece.stream;
        if (piece.stream == QRTInDepth || piece.stream == QRTHighlightedInDepth)
            content.thicknesses |= std::uint64_t{1} << piece.look.GetThickness();
        content.hasMarkers |= piece.opcode == QRTDrawMarker3D;
    }
    if (!borders.empty())
        content.streams |= std::uint64_t{1} << QRTHighlightedInDepth;
    content.borders = std::move(borders);
    if (form.marksHiddenLines)
        AddHiddenLines(pieces, content.streams);
    std::ranges::stable_sort(pieces, {}, &QRTLeafPiece::stream);
    for (std::uint32_t i = 0; i < pieces.size(); ++i) {
        if (content.runs.empty() || content.runs.back().stream != pieces[i].stream)
            content.runs.push_back({pieces[i].stream, i});
        content.runs.back().end = i + 1;
    }
    content.walls = FindWalls(pieces);
    return made;
}

} // namespace

thread_local LeafContents* LeafContents::_current = nullptr;

LeafContents::Content LeafContents::Get(const QRTRep& rep, const QRTLeafForm& given, const QRTGraphicMaterial* material)
{
    const MaterialKind kind = GetKind(material);
    if (kind == MaterialKind::WithPicture)
        return nullptr;
    if (!_current)
        return MakeContent(rep, given, kind);
    QRTLeafForm form = given; // of the material only the kind counts
    form.material = nullptr;
    form.materialInheritance = 0;
    const std::uintptr_t key = reinterpret_cast<std::uintptr_t>(&rep) + static_cast<std::uintptr_t>(kind);
    const Kept& known = _current->Find(form);
    if (const std::uint32_t number = known.numbers.Find(key); number != NumberTable::Absent)
        return known.contents[number];
    const Content made = MakeContent(rep, form, kind); // who is asked may change something
    Kept& kept = _current->Find(form);
    kept.numbers[key] = static_cast<std::uint32_t>(kept.contents.size());
    kept.contents.push_back(made);
    return made;
}

LeafContents::Kept& LeafContents::Find(const QRTLeafForm& form)
{
    const auto known = std::ranges::find(_kept, form, &Kept::form);
    return known != _kept.end() ? *known : _kept.emplace_back(form);
}

} // namespace QRTInternal
