#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/ShaderTexts.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <tuple>
#include <utility>

// Faces that close solids where sections cut them.

namespace QRTInternal {

namespace {

/// So many steps before its true place: towards the eye, so that it stays where it is seen.
std::array<float, 3> BringNearer(const QRTMathPointf& point, float level, const View& view)
{
    constexpr float Step = LineDepths::StepOfCuts, // of the whole depth
        Rounding = 0x1p-22f;                       // of places
    if (!view.IsPerspective())
        return {point.x, point.y, point.z + level * Step / std::abs(view.projection[10])};
    const float share = 1 - level * std::max(Step * std::abs(point.z / view.projection[14]), Rounding);
    return {point.x * share, point.y * share, point.z * share};
}

} // namespace

/// They show the mean of its picture.
KeptSections::Style QRTGLRender::FindStyleOfCut(bool haveCoordinates)
{
    constexpr std::uint32_t Opaque = 0xFF000000;
    Painter& painter = _drawing->GetPainter();
    ClosedSolid& solid = _drawing->GetSolid();
    const bool isPlaced = _now->mapping != QRTMappingOfPrimitive; // whatever coordinates it has
    const std::uint32_t ofFace = haveCoordinates ? std::uint32_t{ProgramKind::Textured} : 0,
                        picture = _now->look.picture == 0 ? 0
                                  : isPlaced              ? std::uint32_t{ProgramKind::Textured}
                                                          : ClosedSolid::Choose(solid.picture, ofFace);
    KeptSections::Style style{painter.GetStage().GetLook(GetLook(painter, Drawn::Surface, picture))};
    style.hasHoles = picture && _now->hasClearPixels;
    if (picture) {
        Look& look = style.look;
        look.sampler = _picture->GetContext()->GetSamplerOfMean();
        look.mostPlaces = 1;
        look.repeats = {0, 0};
        if (TakesOpacity(look.rule))
            look.rule = look.rule == TextureRule::ModulateAll  ? TextureRule::Modulate
                        : look.rule == TextureRule::ReplaceAll ? TextureRule::Replace
                                                               : TextureRule::Tinge;
    }
    style.look.isCutFace = true;
    style.colour = ClosedSolid::Choose(solid.colour, _now->colour);
    style.hasBorder = _drawing->HasBorders();
    style.isBorderAlone = _now->isBorderAlone;
    const bool isLent = _now->isLentToLines || IsHighlighted() || AreLinesLentColor(),
               areBordersBlack = !_drawing->ShowsLinesAlone() && !_drawing->GetRules().doColoursTellParts;
    style.colourOfBorder = areBordersBlack && !isLent ? Opaque : style.colour | Opaque;
    style.colourOfEdges = (style.hasBorder ? FindColourOfEdges() : 0) | Opaque;
    return style;
}

/// The first time it is told, with the look of the first one for all of its solid; the second time they are drawn.
void QRTGLRender::CloseWall(const SolidCuts::Wall& wall, bool hasCoordinates)
{
    KeptSections& sections = _drawing->GetSections();
    if (sections.AreTold())
        DrawCutFaces();
    else if (sections.Add(wall, GetToEye(), GetCutsHere()))
        sections.SetStyle(FindStyleOfCut(hasCoordinates));
}

/// Of the current solid. Opaque ones come before all glass.
void QRTGLRender::DrawCutFaces()
{
    constexpr std::uint32_t Opaque = 0xFF000000;
    const std::span<KeptSections::Face> faces = _drawing->GetSections().TakeFaces();
    if (faces.empty())
        return;
    for (KeptSections::Face& face : faces) {
        if (face.style.hasHoles && face.corners.empty()) // a tree of pictures has leaves, and gaps
            face.style.hasBorder = false;
        if (face.style.isBorderAlone)
            face.corners.clear();
    }
    const auto draw = [&] {
        for (const KeptSections::Face& face : faces)
            DrawCutFace(face);
    };
    const KeptSections::Style& style = faces.front().style;
    if (_drawing->GetStream() != QRTTransparent || style.colour < Opaque || style.look.opacity != 1)
        draw();
    else if (_drawing->GetPainter().DrawsBacksAlone())
        _drawing->DrawOpaqueAmongGlass(draw);
}

/// Of what is told in the eye's frame.
Instance QRTGLRender::GetInstanceInEye(Painter& painter, std::uint32_t colour)
{
    Stage& stage = painter.GetStage();
    return {_leafInEye.Get(painter, [&] { return stage.AddLeaf(Affine()); }),
            _frameInEye.Get(painter, [&] { return stage.AddFrame(WayToEye()); }), colour};
}

void QRTGLRender::DrawCutFace(const KeptSections::Face& face)
{
    if (face.corners.empty())
        return;
    Painter& painter = _drawing->GetPainter();
    Stage& stage = painter.GetStage();
    Shape shape;
    shape.hasCoordinates = (face.style.look.kind & ProgramKind::Textured) != 0;
    std::size_t i = 0;
    for (ShapePoint& point : stage.AddPoints(face.corners.size(), shape)) {
        point = {{}, {}, {face.level, 0}};
        std::copy_n(face.corners[i++].Data(), 3, point.place);
        std::copy_n(face.plane.begin(), 3, point.normal);
    }
    const std::span<std::uint32_t> corners = stage.AddCorners(face.corners.size(), shape);
    std::iota(corners.begin(), corners.end(), 0u);
    painter.Draw(stage.AddShape(nullptr, shape), stage.AddLook(face.style.look),
                 GetInstanceInEye(painter, face.style.colour));
}

/// Slimmer ones lie on top of highlighted ones, too.
int QRTGLRender::IsCutContentWantedAgain()
{
    constexpr std::uint32_t Opaque = 0xFF000000;
    if (_drawing->IsClosing() && _drawing->GetSections().AreTold())
        for (KeptSections::Face& face : _drawing->GetSections().GetFaces())
            if (std::exchange(face.comesAgain, false) && face.style.colour >= Opaque && face.style.look.opacity == 1)
                DrawCutFace(face);
    return _drawing->GoOnClosing();
}

/// As it would be in their own stream.
std::uint32_t QRTGLRender::FindColourOfEdges()
{
    if (const std::optional<std::uint32_t> known = _drawing->GetSolid().colourOfEdges)
        return *known;
    const QRTGraphicAttributeSet own = _currentAttribute;
    SetPlayedStream(QRTInDepth);
    SetCurrentAttribute(_now->edgesOfSolid);
    const std::uint32_t colour = _now->colour;
    SetPlayedStream(_drawing->GetStream());
    SetCurrentAttribute(own);
    return colour;
}

/// First among the edges; and once more where these are hidden. Marks below glass come without any.
void QRTGLRender::DrawBordersOfCuts()
{
    if (_drawing->GetPainter().Draws(Pass::Drawn::Marks))
        return;
    const bool areHidden = _drawing->GetStream() == QRTHiddenEdges;
    for (KeptSections::Face& face : _drawing->GetSections().GetFaces())
        if (face.style.hasBorder && (areHidden || !std::exchange(face.isBorderDrawn, true)))
            for (const bool ofWalls : {false, true})
                DrawBorderOfCut(face, ofWalls);
}

void QRTGLRender::DrawBorderOfCut(const KeptSections::Face& face, bool ofWalls)
{
    Painter& painter = _drawing->GetPainter();
    Stage& stage = painter.GetStage();
    const auto isWanted = [=](const SectionFace::Side& side) {
        return (side.kind == SectionFace::Side::Wall) == ofWalls;
    };
    const auto count = 2 * static_cast<std::size_t>(std::ranges::count_if(face.border, isWanted));
    if (count == 0)
        return;
    Shape shape;
    shape.mode = GL_LINES;
    auto point = stage.AddPoints(count, shape).begin();
    for (const SectionFace::Side& side : face.border)
        if (isWanted(side))
            for (const QRTMathPointf& end : {side.from, side.to})
                std::ranges::copy(BringNearer(end, face.level + 1, painter.GetView()), (point++)->place);
    const std::span<std::uint32_t> corners = stage.AddCorners(count, shape);
    std::iota(corners.begin(), corners.end(), 0u);
    Look look = face.style.look;
    look.kind = 0;
    look.isCutFace = false;
    look.isClosed = true; // as edges
    look.filling = GL_FILL;
    look.fading = {1, 0};
    if (_drawing->GetStream() == QRTHiddenEdges) {
        constexpr int Dashed = 2; // as other edges are there
        look.runsOn = true;
        look.width = GetWidth(1);
        std::tie(look.pattern, look.patternRatio) = GetPattern(Dashed);
    }
    painter.Draw(stage.AddShape(nullptr, shape), stage.AddLook(look),
                 GetInstanceInEye(painter, ofWalls ? face.style.colourOfEdges : face.style.colourOfBorder));
}

} // namespace QRTInternal
