/*
 * Draws the faces that close solids where sections cut them, and the borders of these faces.
 * CloseWall hands over walls with their way to the eye and sets a style when a solid needs one;
 * CloseSolids later fetches the finished faces and draws opaque ones before glass;
 * DrawBordersOfCuts adds the outlines among the edges. CutDrawer stages the shapes for both, with
 * points already in the eye's frame.
 */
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
    // In a parallel view depth is linear in z, so a step is divided by its factor in the
    // projection. In perspective the point is scaled towards the eye at the origin, which keeps it
    // on its ray and thus at its pixel. Depth there changes with projection[14] / z, hence the
    // inverse in the share. Level 0 moves nothing.
    constexpr float Step = LineDepths::StepOfCuts, // of the whole depth
        Rounding = 0x1p-22f;                       // of places
    if (!view.IsPerspective())
        return {point.x, point.y, point.z + level * Step / std::abs(view.projection[10])};
    // Close to the eye the share could become smaller than a float can resolve, and the step would
    // vanish in rounding. Rounding sets the least step: level 2 takes off at least 2 * 2^-22.
    const float share = 1 - level * std::max(Step * std::abs(point.z / view.projection[14]), Rounding);
    return {point.x * share, point.y * share, point.z * share};
}

} // namespace

/// Draws what closes solids. It is told in the eye's frame.
class QRTGLRender::CutDrawer
{
public:
    explicit CutDrawer(QRTGLRender& render) : _render(render), _drawing(*render._drawing) {}

    void Draw(const ClosingFace& face);
    /// Those that look alike, one behind the other, are one shape.
    void DrawBorders(std::span<const ClosingFace* const> faces, bool ofWalls);

private:
    void Draw(Painter& painter, Shape& shape, std::size_t pointCount, const Look& look, std::uint32_t colour);
    Look GetLookOfBorder(const ClosingStyle& style) const;

    QRTGLRender& _render;
    PassDrawing& _drawing;
    PainterNumber _leaf, _frame;
};

/// They show the mean of its picture.
ClosingStyle QRTGLRender::FindStyleOfCut(bool haveCoordinates)
{
    // Opacity is the top byte of a colour: 0x40AABBCC with these bits set is 0xFFAABBCC.
    constexpr std::uint32_t Opaque = 0xFF000000;
    Painter& painter = _drawing->GetPainter();
    ClosedSolid& solid = _drawing->GetSolid();
    const bool isPlaced = _now->mapping != QRTMappingOfPrimitive; // whatever coordinates it has
    const std::uint32_t ofFace = haveCoordinates ? std::uint32_t{ProgramKind::Textured} : 0,
                        picture = _now->look.picture == 0 ? 0
                                  : isPlaced              ? ProgramKind::Textured | ProgramKind::MadeCoordinates
                                                          : ClosedSolid::Choose(solid.picture, ofFace);
    ClosingStyle style{painter.GetStage().GetLook(GetLook(painter, Drawn::Surface, picture))};
    // CloseSolids needs this to tell a solid with gaps in its picture from one that is merely
    // open.
    style.hasHoles = picture && _now->hasClearPixels;
    if (picture) {
        Look& look = style.look;
        look.sampler = _picture->GetContext()->GetSamplers().GetOfMean();
        look.mostPlaces = 1;
        look.repeats = {0, 0};
        // Rules that take the picture's opacity are changed for those that do not. The mean of a
        // picture with clear pixels would otherwise make the whole cut partly clear.
        if (TakesOpacity(look.rule))
            look.rule = look.rule == TextureRule::ModulateAll  ? TextureRule::Modulate
                        : look.rule == TextureRule::ReplaceAll ? TextureRule::Replace
                                                               : TextureRule::Tinge;
    }
    style.look.isCutFace = true;
    style.colour = ClosedSolid::Choose(solid.colour, _now->colour);
    style.hasBorder = _drawing->HasBorders();
    style.isBorderAlone = _now->isBorderAlone;
    // Borders are black where surfaces are shown and nothing lends its colour. For highlighted
    // parts, lent colours, lines alone or colours that tell parts, they take the face's colour,
    // made opaque.
    const bool isLent = _now->isLentToLines || IsHighlighted() || AreLinesLentColor(),
               areBordersBlack = !_drawing->ShowsLinesAlone() && !_drawing->GetRules().doColoursTellParts;
    style.colourOfBorder = areBordersBlack && !isLent ? Opaque : style.colour | Opaque;
    // The colour of edges takes a change of stream and attributes to find, so it is sought only if
    // there are borders. Otherwise it is plain black.
    style.colourOfEdges = (style.hasBorder ? FindColourOfEdges() : 0) | Opaque;
    return style;
}

/// With the look of the first one for all of its solid.
void QRTGLRender::CloseWall(const SolidCuts::Wall& wall, bool hasCoordinates)
{
    // The style is worked out only when Add asks for it by returning true.
    if (_drawing->GetSections().Add(wall, GetToEye(), GetCutsHere()))
        _drawing->GetSections().SetStyle(FindStyleOfCut(hasCoordinates));
}

/// Those that were told get their faces. Opaque ones come before all glass, and slimmer ones lie on top of highlighted ones, too.
void QRTGLRender::CloseSolids()
{
    if (!_drawing->IsClosing())
        return;
    const std::span<ClosingFace> faces = _drawing->FindClosingFaces();
    if (faces.empty())
        return;
    for (ClosingFace& face : faces) {
        // This test has to come before the next one. A face shown by its border alone loses its
        // corners there, and would then be taken for a solid with gaps and lose its border, too.
        if (face.style->hasHoles && face.corners.empty()) // a tree of pictures has leaves, and gaps
            face.border = {};
        if (face.style->isBorderAlone)
            face.corners = {};
    }
    CutDrawer drawer(*this);
    // Risen faces are drawn a second time, after all others, and only in the opaque round.
    const auto draw = [&](bool areOpaque) {
        for (const ClosingFace& face : faces)
            if (face.style->IsOpaque() == areOpaque)
                drawer.Draw(face);
        for (const ClosingFace* const face : _drawing->GetSections().GetFaces().GetRisen())
            if (areOpaque && face->style->IsOpaque()) // glass would tinge twice
                drawer.Draw(*face);
    };
    // In the transparent stream opaque faces are drawn only while backs are drawn alone; at other
    // times just the glass follows.
    if (_drawing->GetStream() != QRTTransparent)
        draw(true);
    else if (_drawing->GetPainter().GetPasses().DrawsBacksAlone())
        _drawing->DrawOpaqueAmongGlass([&] { draw(true); });
    draw(false);
}

/// Its points were staged just now, one for each corner.
void QRTGLRender::CutDrawer::Draw(Painter& painter, Shape& shape, std::size_t pointCount, const Look& look,
                                  std::uint32_t colour)
{
    Stage& stage = painter.GetStage();
    // The corners simply count 0, 1, 2 and so on, as no point is shared. The shape's mode decides
    // whether they are read in threes or in pairs.
    const std::span<std::uint32_t> corners = stage.AddCorners(pointCount, shape);
    std::iota(corners.begin(), corners.end(), 0u);
    painter.Draw(stage.AddShape(nullptr, shape), stage.AddLook(look),
                 {_leaf.Get(painter, [&] { return stage.AddLeaf(Affine()); }),
                  _frame.Get(painter, [&] { return stage.AddFrame(WayToEye()); }), colour});
}

void QRTGLRender::CutDrawer::Draw(const ClosingFace& face)
{
    // Faces shown by their border alone end here, as CloseSolids emptied their corners.
    if (face.corners.empty())
        return;
    Painter& painter = _drawing.GetPainter();
    Shape shape;
    shape.hasCoordinates = (face.style->look.kind & ProgramKind::Textured) != 0;
    const auto& [x, y, z, offset] = face.plane;
    const QRTMathPointf* corner = face.corners.data();
    // Each corner gets the normal of the plane. The first coordinate carries the level of the
    // face, not a place in a picture: a cut shows only the mean, which needs none.
    for (ShapePoint& point : painter.GetStage().AddPoints(face.corners.size(), shape)) {
        point = {{corner->x, corner->y, corner->z}, {x, y, z}, {face.level, 0}};
        ++corner;
    }
    Draw(painter, shape, face.corners.size(), face.style->look, face.style->colour);
}

/// As it would be in their own stream.
std::uint32_t QRTGLRender::FindColourOfEdges()
{
    // A colour already known for the solid spares the switching below.
    if (const std::optional<std::uint32_t> known = _drawing->GetSolid().colourOfEdges)
        return *known;
    const QRTGraphicAttributeSet own = _currentAttribute;
    // The stream is set before the attributes, on the way in and on the way back, so that the
    // colour is worked out for the stream in force. Both must be put back, as the solid is still
    // being played.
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
    if (_drawing->GetPainter().GetPasses().Draws(Pass::Drawn::Marks))
        return;
    const bool areHidden = _drawing->GetStream() == QRTHiddenEdges;
    std::vector<const ClosingFace*> faces;
    // A border is marked when it is first taken and then passed over. For hidden edges the test
    // stops before the mark, so they neither heed it nor set it.
    for (ClosingFace& face : _drawing->GetSections().GetFaces().GetAll())
        if (!face.border.empty() && (areHidden || !std::exchange(face.isBorderDrawn, true)))
            faces.push_back(&face);
    CutDrawer drawer(*this);
    // Sides that are not walls come first, in the colour of borders, then walls in the colour of
    // edges.
    for (const bool ofWalls : {false, true})
        drawer.DrawBorders(faces, ofWalls);
}

void QRTGLRender::CutDrawer::DrawBorders(std::span<const ClosingFace* const> faces, bool ofWalls)
{
    const auto getColour = [=](const ClosingFace& face) {
        return ofWalls ? face.style->colourOfEdges : face.style->colourOfBorder;
    };
    std::vector<std::array<float, 3>> places;
    // Only neighbours of like colour and look are joined, which keeps the order of the faces: red,
    // red, black, red makes three shapes.
    while (!faces.empty()) {
        const std::uint32_t colour = getColour(*faces.front());
        const Look look = GetLookOfBorder(*faces.front()->style);
        places.clear();
        std::size_t count = 0;
        // The first face is taken without a test, so count is at least 1 and the outer loop comes
        // to an end. Lines lie one level above their face, or they would share its depth.
        do
            for (const SectionFace::Side& side : faces[count]->border)
                if ((side.kind == SectionFace::Side::Wall) == ofWalls)
                    for (const QRTMathPointf& end : {side.from, side.to})
                        places.push_back(BringNearer(end, faces[count]->level + 1, _drawing.GetPainter().GetView()));
        while (++count < faces.size() && getColour(*faces[count]) == colour &&
               GetLookOfBorder(*faces[count]->style) == look);
        // This has to happen before the way out below, or a run without fitting sides would be
        // tried forever.
        faces = faces.subspan(count);
        if (places.empty())
            continue;
        Painter& painter = _drawing.GetPainter();
        Shape shape;
        shape.mode = GL_LINES;
        // The places lie in one block, so they pass as a flat list of floats, three for each
        // point.
        painter.GetStage().AddPoints(places.front().data(), places.size(), 3, shape);
        Draw(painter, shape, places.size(), look, colour);
    }
}

/// As edges have it.
Look QRTGLRender::CutDrawer::GetLookOfBorder(const ClosingStyle& style) const
{
    // Begins with a fresh look and takes over only what lines need, so the picture and the mark of
    // a cut face stay behind.
    Look look;
    look.opacity = style.look.opacity;
    look.width = style.look.width;
    look.pattern = style.look.pattern;
    look.patternRatio = style.look.patternRatio;
    look.isClosed = true;
    // Among hidden edges the width and pattern of the style are replaced, while its opacity stays.
    if (_drawing.GetStream() == QRTHiddenEdges) {
        constexpr int Dashed = 2; // as other edges are there
        look.runsOn = true;
        look.width = _render.GetWidth(1);
        std::tie(look.pattern, look.patternRatio) = _render.GetPattern(Dashed);
    }
    return look;
}

} // namespace QRTInternal
