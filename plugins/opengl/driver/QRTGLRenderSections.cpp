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

/// They show the mean of its picture. Opaque ones come before all glass.
void QRTGLRender::DrawCutFaces(bool haveCoordinates)
{
    constexpr std::uint32_t Opaque = 0xFF000000;
    const std::span<KeptSections::Face> faces = _drawing->GetSections().TakeFaces();
    if (faces.empty())
        return;
    Painter& painter = _drawing->GetPainter();
    Stage& stage = painter.GetStage();
    ClosedSolid& solid = _drawing->GetSolid();
    const bool isPlaced = _now->mapping != QRTMappingOfPrimitive; // whatever coordinates it has
    const std::uint32_t ofFace = haveCoordinates ? std::uint32_t{ProgramKind::Textured} : 0,
                        picture = _now->look.picture == 0 ? 0
                                  : isPlaced              ? std::uint32_t{ProgramKind::Textured}
                                                          : ClosedSolid::Choose(solid.picture, ofFace);
    Look look = stage.GetLook(GetLook(painter, Drawn::Surface, picture));
    const bool hasHoles = picture && _now->hasClearPixels;
    if (picture) {
        look.sampler = _picture->GetContext()->GetSamplerOfMean();
        look.mostPlaces = 1;
        look.repeats = {0, 0};
        if (TakesOpacity(look.rule))
            look.rule = look.rule == TextureRule::ModulateAll  ? TextureRule::Modulate
                        : look.rule == TextureRule::ReplaceAll ? TextureRule::Replace
                                                               : TextureRule::Tinge;
    }
    look.isCutFace = true;
    const std::uint32_t colour = ClosedSolid::Choose(solid.colour, _now->colour);
    const bool isLent = _now->isLentToLines || IsHighlighted() || AreLinesLentColor(),
               hasBorder = _drawing->HasBorders(),
               areBordersBlack = !_drawing->ShowsLinesAlone() && !_drawing->GetRules().doColoursTellParts;
    const std::uint32_t colourOfEdges = hasBorder ? FindColourOfEdges() : 0;
    for (KeptSections::Face& face : faces) {
        face.hasBorder = hasBorder && !(hasHoles && face.corners.empty()); // a tree of pictures has leaves, and gaps
        face.colourOfEdges = colourOfEdges | Opaque;
        face.look = look;
        face.colour = colour;
        if (_now->isBorderAlone)
            face.corners.clear();
        face.colourOfBorder = areBordersBlack && !isLent ? Opaque : colour | Opaque;
    }
    const auto draw = [&] {
        for (const KeptSections::Face& face : faces)
            DrawCutFace(face);
    };
    const bool isOpaque = colour >= Opaque && look.opacity == 1;
    if (_drawing->GetStream() != QRTTransparent || !isOpaque)
        draw();
    else if (painter.DrawsBacksAlone())
        _drawing->DrawOpaqueAmongGlass(draw);
}

void QRTGLRender::DrawCutFace(const KeptSections::Face& face)
{
    if (face.corners.empty())
        return;
    Painter& painter = _drawing->GetPainter();
    Stage& stage = painter.GetStage();
    Shape shape;
    shape.hasCoordinates = (face.look.kind & ProgramKind::Textured) != 0;
    std::size_t i = 0;
    for (ShapePoint& point : stage.AddPoints(face.corners.size(), shape)) {
        point = {{}, {}, {face.level, 0}};
        std::copy_n(face.corners[i++].Data(), 3, point.place);
        std::copy_n(face.plane.begin(), 3, point.normal);
    }
    const std::span<std::uint32_t> corners = stage.AddCorners(face.corners.size(), shape);
    std::iota(corners.begin(), corners.end(), 0u);
    painter.Draw(stage.AddShape(nullptr, shape), stage.AddLook(face.look),
                 {stage.AddLeaf(Affine()), stage.AddFrame(WayToEye()), face.colour});
}

/// Slimmer ones lie on top of highlighted ones, too.
int QRTGLRender::IsCutContentWantedAgain()
{
    constexpr std::uint32_t Opaque = 0xFF000000;
    if (_drawing->IsClosing() && _drawing->GetSections().AreTold())
        for (KeptSections::Face& face : _drawing->GetSections().GetFaces())
            if (std::exchange(face.comesAgain, false) && face.colour >= Opaque && face.look.opacity == 1)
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
        if (face.hasBorder && (areHidden || !std::exchange(face.isBorderDrawn, true)))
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
    Look look = face.look;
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
    painter.Draw(
        stage.AddShape(nullptr, shape), stage.AddLook(look),
        {stage.AddLeaf(Affine()), stage.AddFrame(WayToEye()), ofWalls ? face.colourOfEdges : face.colourOfBorder});
}

} // namespace QRTInternal
