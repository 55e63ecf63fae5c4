#include "environments/QRTVisInfinitePlane.h"
#include "environments/QRTVisInfinitePlaneShadow.h"
#include "environments/l_QRT3DMirroring.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/gl/DrawState.h"

#include <algorithm>
#include <cmath>
#include <tuple>

// The ground of an ambiance: a disc with its images, what it mirrors and the shadows on it, and two grids. All of it fades out
// towards the rim of the disc.

namespace QRTInternal {

namespace {

constexpr unsigned Sides = 50, Vertices = 2 * Sides;    // an inner polygon, and the rim
constexpr unsigned Inner = Sides, Ring = 2 * Sides + 2; // indices of the strips that cover them

constexpr float CoverOfScene = 0.35f;

/// Further than any surface steps back for its edges, and than depths on so large a disc are rounded.
constexpr float StepBehindSurfaces[] = {2.5f, 32};

/// On the disc: its place, how strong the shadow is there, and the coordinates in the shadow's picture.
using ShadedPoint = std::array<float, 5>;

/// What of a polygon lies in a part of the picture: left, bottom, right and top.
std::vector<ShadedPoint> CutToPicture(std::vector<ShadedPoint> polygon, const std::array<float, 4>& part)
{
    for (const int coordinate : {3, 4})
        for (const bool isUpper : {false, true}) {
            const float border = part[coordinate - 3 + 2 * isUpper];
            const auto getInside = [=](const ShadedPoint& point) {
                return isUpper ? border - point[coordinate] : point[coordinate] - border;
            };
            std::vector<ShadedPoint> kept;
            for (std::size_t i = 0; i < polygon.size(); ++i) {
                const ShadedPoint &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
                const float insideA = getInside(a), insideB = getInside(b);
                if (insideA >= 0)
                    kept.push_back(a);
                if ((insideA < 0) == (insideB < 0))
                    continue;
                const float part = insideA / (insideA - insideB);
                ShadedPoint& between = kept.emplace_back();
                for (std::size_t k = 0; k < between.size(); ++k)
                    between[k] = a[k] + part * (b[k] - a[k]);
            }
            polygon = std::move(kept);
        }
    return polygon;
}

} // namespace

/// Draws the parts of one ground. The matrix leads from its disc.
class QRTGLRender::GroundDrawer
{
public:
    GroundDrawer(QRTGLRender& render, const QRTVisInfinitePlane& plane)
        : _render(render),
          _context(*render._picture->GetContext()),
          _plane(plane),
          _toClip((Affine::FromRows(plane.GetPlaneMatrix().GetMatrix()) * render._drawing->GetSceneToEye().GetMatrix())
                      .Then(render._drawing->GetProjection()))
    {}

    bool HasDisc() const { return _plane.GetPlaneIndexSize() == Inner + Ring; }
    void DrawDepths() { DrawDisc({}); }
    void DrawNormal(bool isSeenFromBehind);
    void DrawCover();
    void DrawPicture();
    void DrawGrid(unsigned grid);

private:
    void DrawDisc(SurroundingsPainter::Mesh disc);
    void DrawColours();
    void DrawEffect();
    void DrawShadow(const QRTVisInfinitePlaneShadow& shadow);
    bool ShowsScene() const;
    Reflection GetMirror() const;

    QRTGLRender& _render;
    QRTGLContext& _context;
    const QRTVisInfinitePlane& _plane;
    const std::array<float, 16> _toClip;
};

void QRTGLRender::GroundDrawer::DrawDisc(SurroundingsPainter::Mesh disc)
{
    disc.vertices = _plane.GetPlaneVertices();
    disc.vertexCount = Vertices;
    disc.indices = _plane.GetPlaneIndex();
    for (const unsigned count : {Inner, Ring}) {
        disc.indexCount = count;
        _context.GetSurroundings().Draw(disc, _toClip.data());
        disc.indices += count;
    }
}

/// In place of the colours; the fading stays.
void QRTGLRender::GroundDrawer::DrawNormal(bool isSeenFromBehind)
{
    const std::array<float, 4> up = _render._drawing->GetSceneToEye().TurnPlane(_plane.GetCenter(), _plane.GetNormal());
    const float length = std::hypot(up[0], up[1], up[2]) * (isSeenFromBehind ? -1.f : 1.f);
    std::vector<float> normals(_plane.GetPlaneColors(), _plane.GetPlaneColors() + 4 * Vertices);
    for (unsigned i = 0; i < Vertices; ++i)
        for (int axis = 0; axis < 3; ++axis)
            normals[4 * i + axis] = up[axis] / length * 0.5f + 0.5f;
    SurroundingsPainter::Mesh disc;
    disc.colours = normals.data();
    DrawState state = CardState::Get();
    state.blending = {};
    const DrawnIn drawnIn(state);
    DrawDisc(disc);
}

/// What glows behind it doesn't come through.
void QRTGLRender::GroundDrawer::DrawCover()
{
    std::vector<float> colours(_plane.GetPlaneColors(), _plane.GetPlaneColors() + 4 * Vertices);
    for (unsigned i = 0; i < Vertices; ++i)
        std::fill_n(&colours[4 * i], 3, 0.f);
    SurroundingsPainter::Mesh disc;
    disc.colours = colours.data();
    DrawDisc(disc);
}

/// With its image, if it has one, and what it reflects.
void QRTGLRender::GroundDrawer::DrawColours()
{
    SurroundingsPainter::Mesh disc;
    disc.colours = _plane.GetPlaneColors();
    std::vector<float> coordinates;
    if (const QRTGraphicMaterial* const material = _plane.GetPlaneMaterial(); material && material->GetTextureImage()) {
        disc.texture = _render.GetPicture(*material->GetTextureImage());
        for (const float* vertex = _plane.GetPlaneVertices(); coordinates.size() < 2 * Vertices; vertex += 3)
            for (const QRTComposanteName component : {QRTComponentS, QRTComponentT}) {
                float a, b, c, d;
                material->GetPlanar(component, a, b, c, d);
                coordinates.push_back(a * vertex[0] + b * vertex[1] + d);
            }
        disc.coordinates = coordinates.data();
    }
    std::vector<float> reflecting(Vertices, 0.f);
    std::fill_n(reflecting.begin(), Sides, std::min(_plane.GetMirrorCoef(), 1.f));
    disc.reflecting = reflecting.data();
    disc.reflection = GetMirror();
    DrawDisc(disc);
}

/// The effect mixes its images, the colours of the disc and what the ground reflects.
void QRTGLRender::GroundDrawer::DrawEffect()
{
    constexpr std::array<float, 16> AsItIs = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    EffectPainter::Mesh disc;
    disc.places = {_plane.GetPlaneVertices(), 3 * Vertices};
    disc.colours = {_plane.GetPlaneColors(), 4 * Vertices};
    disc.surroundings = {EffectPlace::Ground, GetMirror()};
    const std::span<const unsigned> indices(_plane.GetPlaneIndex(), Inner + Ring);
    for (const std::span<const unsigned> strip : {indices.first(Inner), indices.last(Ring)}) {
        disc.indices = strip;
        _context.GetEffects().Draw(*_plane.GetPlaneMaterial(), disc, {AsItIs, AsItIs, AsItIs, _toClip},
                                   _render.GetEffectTextures());
    }
}

/// Its shadows and its reflection. Faces that only hide lines would let them through.
bool QRTGLRender::GroundDrawer::ShowsScene() const
{
    return !_render.ViewMode(QRTViewMode::HidingFaces);
}

/// What the ground reflects in this frame; nothing on its back.
Reflection QRTGLRender::GroundDrawer::GetMirror() const
{
    const bool isShown = _render._mirroring && _render.GetRenderMode() == Picture && ShowsScene() &&
                         _plane.IsLinkToMirror(_plane.GetMirrorData()) &&
                         _plane.ComputeDrawRatio(_render._viewpoint3D) > 0;
    return isShown ? _render.GetReflection() : Reflection();
}

/// Only what lies under the shadow's picture: most of the ground doesn't.
void QRTGLRender::GroundDrawer::DrawShadow(const QRTVisInfinitePlaneShadow& shadow)
{
    const Affine toPicture =
        Affine::FromRows(_plane.GetPlaneMatrix().GetMatrix()) * Affine::FromRows(shadow.GetMatrix().GetMatrix());
    const float strength = std::min(_plane.GetShadowIntensity(), 1.f);
    std::vector<ShadedPoint> points;
    for (const float* vertex = _plane.GetPlaneVertices(); points.size() < Vertices; vertex += 3) {
        const std::array<float, 3> place = toPicture(vertex[0], vertex[1], vertex[2]);
        points.push_back(
            {vertex[0], vertex[1], points.size() < Sides ? strength : 0, place[0] + 0.5f, place[1] + 0.5f});
    }
    std::vector<float> vertices, colours, coordinates;
    const unsigned* indices = _plane.GetPlaneIndex();
    for (const unsigned count : {Inner, Ring}) {
        for (unsigned i = 2; i < count; ++i) {
            const std::vector<ShadedPoint> seen =
                CutToPicture({points[indices[i - 2]], points[indices[i - 1]], points[indices[i]]}, shadow.GetPart());
            for (std::size_t k = 2; k < seen.size(); ++k)
                for (const ShadedPoint& corner : {seen[0], seen[k - 1], seen[k]}) {
                    vertices.insert(vertices.end(), {corner[0], corner[1], 0});
                    colours.insert(colours.end(), {1, 1, 1, corner[2]});
                    coordinates.insert(coordinates.end(), {corner[3], corner[4]});
                }
        }
        indices += count;
    }
    SurroundingsPainter::Mesh part;
    part.shape = GL_TRIANGLES;
    part.vertices = vertices.data();
    part.vertexCount = static_cast<unsigned>(vertices.size() / 3);
    part.colours = colours.data();
    part.coordinates = coordinates.data();
    part.texture = _render.GetPicture(*shadow.GetTexture());
    _context.GetSurroundings().Draw(part, _toClip.data());
}

void QRTGLRender::GroundDrawer::DrawGrid(unsigned grid)
{
    SurroundingsPainter::Mesh lines;
    lines.shape = GL_LINES;
    lines.vertices = _plane.GetGridVertices(grid);
    lines.colours = _plane.GetGridColors(grid);
    lines.vertexCount = _plane.GetGridVerticesSize(grid);
    std::vector<unsigned> ends; // from the middle to both
    for (unsigned i = 0; i + 2 < lines.vertexCount; i += 3)
        ends.insert(ends.end(), {i + 1, i, i + 1, i + 2});
    if (ends.empty())
        return;
    lines.pen.width = _render.GetWidth(_plane.GetGridWidth(grid));
    std::tie(lines.pen.pattern, lines.pen.patternRatio) = _render.GetPattern(_plane.GetGridLineType(grid));
    lines.indices = ends.data();
    lines.indexCount = static_cast<unsigned>(ends.size());
    DrawState state = CardState::Get();
    state.areLinesSmooth = true;
    const DrawnIn drawnIn(state);
    _context.GetSurroundings().Draw(lines, _toClip.data());
}

void QRTGLRender::GroundDrawer::DrawPicture()
{
    if (!HasDisc())
        return;
    if (_plane.GetPlaneMaterial() && _plane.GetPlaneMaterial()->IsShader())
        DrawEffect();
    else
        DrawColours();
    for (unsigned i = 0; const QRTVisInfinitePlaneShadow* const shadow = ShowsScene() ? _plane.GetShadow(i) : nullptr;
         ++i)
        if (shadow->IsActivated() && shadow->GetTexture())
            DrawShadow(*shadow);
}

void QRTGLRender::DrawInfinitePlane(QRTVisInfinitePlane& plane, float ratio)
{
    const QRTRenderMode mode = GetRenderMode();
    const bool isPicture = mode == Picture || mode == MirroredScene;
    const bool isDrawn = isPicture || mode == NormalAlphaMap || mode == BackgroundGlow;
    if (!_drawing || !isDrawn || !plane.IsOkToDraw() || ratio == 0 || KeepsScene())
        return;
    // One that covers the scene, since it is seen from behind, lets it through.
    const float strength = ratio < 0 && !plane.IsWithZBuffer() ? CoverOfScene * -ratio : std::abs(ratio);
    plane.InitDraw(*this);
    plane.UpdatePlaneAlpha(strength);
    plane.UpdateGridAlpha(strength);
    _drawing->Flush();
    if (mode == NormalAlphaMap) // the ground's depths count too
        CoverPart();
    DrawState state = GetStateOfSurroundings();
    state.depth.isTested = plane.IsWithZBuffer() || mode == NormalAlphaMap || (IsBehindOthers() && mode == Picture);
    state.depth.isWritten = mode == NormalAlphaMap; // else its shadows and lines, which lie in it, would flicker
    state.depth.isClamped = true;                   // or the far plane cuts the horizon
    // Sheets that lie on the ground cover it. Nothing lies below one that follows the scene.
    const bool isBehind = _stateMachine->GetPolygonOffsetFill() != 0;
    if (isBehind)
        state.offset = {StepBehindSurfaces[0], StepBehindSurfaces[1]};
    if (isBehind && isPicture && plane.IsBelowAll() && ratio > 0)
        state.depth.nearest = 1;
    const DrawnIn drawnIn(state);
    GroundDrawer ground(*this, plane);
    if (isPicture)
        ground.DrawPicture();
    else if (ground.HasDisc() && mode == NormalAlphaMap)
        ground.DrawNormal(ratio < 0);
    else if (ground.HasDisc())
        ground.DrawCover();
    const bool isSeen = ground.HasDisc() && (plane.GetPlaneColor(0).Alpha() > 0 || plane.GetMirrorCoef() > 0);
    if (isSeen && mode != NormalAlphaMap && plane.IsWithZBuffer() && !plane.IsBelowAll()) {
        DrawState ofDepths = state;
        ofDepths.depth.isWritten = true;
        ofDepths.SetChannels(0);
        const DrawnIn drawnInDepths(ofDepths);
        ground.DrawDepths();
    }
    if (isPicture)                           // after the depths: some drivers don't step back what follows smooth lines
        for (const unsigned grid : {1u, 0u}) // the finer one first
            ground.DrawGrid(grid);
}

} // namespace QRTInternal
