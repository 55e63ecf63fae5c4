/*
 * Draws what surrounds the scene: backgrounds, the ground with its mirror image, shadows and
 * grids, and effects laid over the view. The methods called for these check the drawing and the
 * render mode first, then flush what waits, so that it is drawn before the state changes. Meshes
 * go to the context's SurroundingsPainter, effects to its EffectPainter; occlusion, glow and
 * highlight share DrawOverView. GL state is set directly within the scope of a KeptState, though
 * the ground also puts some of it back by hand.
 */
#include "environments/QRTVisGlowing.h"
#include "environments/QRTVisInfiniteBackground.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/QRTVisInfinitePlaneShadow.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathConstants.h"
#include "opengl/QRTGLContext.h"
#include "opengl/QRTGLRender.h"
#include "opengl/SupportPicture.h"
#include "opengl/card/KeptState.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

namespace {

void BlendOver()
{
    glEnable(GL_SCISSOR_TEST); // the view may be a part of the picture
    glEnable(GL_BLEND);
    // Alpha gathers coverage instead of being multiplied by itself: 0.5 over 0.5 gives 0.75.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

} // namespace

/// Backgrounds turn with the eye and never move with it. They are drawn in perspective also where the scene isn't, or a sky
/// would be one colour; pictures that show a part of the view show the same part of them.
std::array<float, 16> QRTGLRender::GetBackgroundProjection() const
{
    constexpr double HalfAngle = 20 * QRTDegreeToRadian; // of a parallel view
    const float* const shown = _drawing->GetProjection();
    float width, height;
    GetWidthAndHeight(width, height);
    // The projection of the full view, to be compared with the one in use, which may show a part
    // of it.
    QRT4x4Matrix whole;
    _viewpoint3D->ComputeProjectionMatrix(width, height, GetPixelRatioWH(), whole);
    const float* const all = whole.GetMatrix();
    const bool isPerspective = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection;
    const int depth = isPerspective ? 8 : 12; // the row whose share moves the picture sideways
    std::array<float, 16> result = {};
    // This makes w the distance in front of the eye. The entries for depth stay 0, so neither the
    // near nor the far plane cuts a background.
    result[11] = -1;
    for (int axis = 0; axis < 2; ++axis) {
        const int size = 5 * axis;
        // Scale and shift tell how the part lies in the whole view. For its left half, x becomes
        // 2x + 1: scale 2, shift 1. The division by the entry for w makes this hold for both kinds
        // of projection.
        const float scale = all[size] != 0 ? shown[size] / all[size] : 1;
        const float shift = (shown[depth + axis] - scale * all[depth + axis]) / all[depth + 3];
        // For a parallel view the height gets 1 / tan 20°, about 2.75, and the width the same
        // times the ratio of the two scales: 0.5 gives about 1.37.
        const double usual = 1 / std::tan(HalfAngle) * (axis == 0 && all[5] != 0 ? all[0] / all[5] : 1);
        result[size] = scale * (isPerspective ? all[size] : static_cast<float>(usual));
        // The shift is subtracted because w is -z here: multiplied by z, it comes out as shift
        // times w.
        result[8 + axis] = (isPerspective ? scale * all[8 + axis] : 0) - shift;
    }
    return result;
}

void QRTGLRender::DrawInfiniteBackgrounds(const list<QRTVisInfiniteBackground>& backgrounds)
{
    const bool isGlow = GetRenderMode() == BackgroundGlow;
    const bool isSeen = GetRenderMode() == Picture || GetRenderMode() == MirroredScene;
    if (!_drawing || !_viewpoint3D || !(isSeen || isGlow))
        return;
    _drawing->Flush();
    const KeptState state;
    BlendOver();
    LimitToMirror();
    // Backgrounds leave no depth behind, so they can't hide what is drawn after them.
    glDepthMask(GL_FALSE);
    Affine toEye = _drawing->GetSceneToEye();
    // The last entry of each column is the translation; without it just the turn is left.
    for (auto& column : toEye.columns)
        column[3] = 0;
    const std::array<float, 16> toClip = toEye.Then(GetBackgroundProjection().data());
    for (QRTVisInfiniteBackground* const background : backgrounds) {
        // For the glow each background is replaced by its glowing counterpart, and one without it
        // is left out.
        QRTVisInfiniteBackground* const shown = isGlow ? background->GetGlowBackground() : background;
        if (!shown)
            continue;
        // Has to come before the arrays of the background are read.
        shown->UpdateBeforeDraw();
        DrawInfiniteBackground(*shown, toClip.data());
    }
}

void QRTGLRender::DrawInfiniteBackground(const QRTVisInfiniteBackground& background, const float* toClip)
{
    constexpr float AsItIs[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    constexpr unsigned CornersOfCube = 8, CornersOfFace = 4;
    SurroundingsPainter& painter = _picture->GetContext()->GetSurroundings();
    SurroundingsPainter::Mesh mesh;
    // The mesh borrows these arrays, so the background must not change until it is drawn.
    mesh.vertices = background.GetVertices();
    mesh.colours = background.GetColors();
    mesh.coordinates = background.GetTextureCoords();
    mesh.indices = background.GetIndex();
    mesh.indexCount = background.GetSize();
    const auto getPicture = [&](unsigned i) {
        const QRTGraphicMaterial* const material = background.GetMaterial(i);
        return material && material->GetTextureImage() ? GetPicture(*material->GetTextureImage()) : 0;
    };
    switch (background.GetType()) {
    case QRTVisInfiniteBackground::SixFaces:
        mesh.vertexCount = CornersOfFace;
        // Each face has 4 corners of its own, with 12 floats of places and 8 of coordinates. A
        // face without a picture isn't drawn, but the pointers still move on, or the next one
        // would get its corners.
        for (unsigned face = 0; face < 6 && !mesh.indices; ++face) {
            mesh.texture = getPicture(face);
            if (mesh.texture)
                painter.Draw(mesh, toClip);
            mesh.vertices += 3 * CornersOfFace;
            mesh.coordinates += 2 * CornersOfFace;
        }
        break;
    case QRTVisInfiniteBackground::ColoredStrip:
        // The arrays don't tell their length, so the largest index does: 0 1 2 2 1 3 needs 4
        // vertices.
        if (mesh.indices && mesh.indexCount > 0)
            mesh.vertexCount = 1 + *std::max_element(mesh.indices, mesh.indices + mesh.indexCount);
        painter.Draw(mesh, toClip);
        break;
    case QRTVisInfiniteBackground::OneColor:
        if (const QRTGraphicMaterial* const material = background.GetMaterial(0)) {
            material->GetColor(QRTDiffuseColor, mesh.colour[0], mesh.colour[1], mesh.colour[2]);
            // Opacity is what transparency leaves: 0.25 gives 0.75.
            mesh.colour[3] = 1 - material->GetCoefficient(QRTTransparency);
            mesh.vertexCount = CornersOfCube;
            painter.Draw(mesh, toClip);
        }
        break;
    case QRTVisInfiniteBackground::Image:
        mesh.texture = getPicture(0);
        mesh.vertexCount = CornersOfFace;
        // The corners are taken as places in the view already, so the image stays put when the eye
        // turns.
        if (mesh.texture)
            painter.Draw(mesh, AsItIs);
        break;
    case QRTVisInfiniteBackground::Effect:
        if (const QRTGraphicMaterial* const material = background.GetMaterial(0); material && mesh.indices) {
            const unsigned count = 1 + *std::max_element(mesh.indices, mesh.indices + mesh.indexCount);
            EffectPainter::Matrices matrices;
            // The effect gets the full way to the view in one matrix, and the other three stay
            // neutral. It finds no declared textures, as the lookup answers 0 for any name.
            matrices.world = matrices.view = matrices.projection = matrices.whole = std::to_array(AsItIs);
            std::copy_n(toClip, 16, matrices.whole.begin());
            EffectPainter::Mesh strip;
            strip.places = {mesh.vertices, 3 * std::size_t{count}};
            strip.indices = {mesh.indices, mesh.indexCount};
            _picture->GetContext()->GetEffects().Draw(*material, strip, matrices, [](const std::string&) { return 0; });
        }
        break;
    }
}

/// The view as a square, for effects that work on pictures.
void QRTGLRender::DrawOverView(const QRTGraphicMaterial& effect, bool isAdded)
{
    constexpr float Corners[] = {-1, -1, 0, 1, -1, 0, -1, 1, 0, 1, 1, 0};
    constexpr std::array<float, 16> AsItIs = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    EffectPainter& effects = _picture->GetContext()->GetEffects();
    // The corners already lie in the view, so the matrix for them is neutral, but the effect still
    // gets the real projection.
    EffectPainter::Matrices matrices{AsItIs, AsItIs, {}, AsItIs};
    std::copy_n(_drawing->GetProjection(), 16, matrices.projection.begin());
    EffectPainter::Mesh square;
    square.places = Corners;
    const KeptState state;
    glEnable(GL_SCISSOR_TEST);
    if (isAdded) {
        glEnable(GL_BLEND);
        glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE); // where nothing is drawn stays clear
    }
    // Textures are looked up by name among the declared ones, so a caller has to declare them
    // before this call and may remove them after it, as BlendPictureOfShadow does.
    effects.Draw(effect, square, matrices, [&](const std::string& name) { return effects.FindDeclared(name); });
}

void QRTGLRender::DrawSSAO(QRTVisSSAO* shade)
{
    if (!_drawing || !shade || !_viewpoint3D || (GetRenderMode() != Picture && GetRenderMode() != OcclusionMap))
        return;
    float width, height;
    GetWidthAndHeight(width, height);
    QRTVisuContext* const context = _picture->GetContext();
    _drawing->Flush();
    // When Bind fails nothing is drawn, and UnBind isn't called either. The highlight and each
    // part of the glow keep to the same rule.
    if (!shade->Bind(context, static_cast<int>(width), static_cast<int>(height)))
        return;
    QRTGraphicMaterial& effect = *shade->GetMaterial();
    const float near = _viewpoint3D->GetNearPlane(), far = _viewpoint3D->GetFarPlane(), depth = far - near;
    const bool isPerspective = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection;
    effect.setParameterColor(effect.getParameter("windowSize"), width, height, 0, 0);
    // Two numbers that lead from a depth d between 0 and 1 back to a distance. Near 2 and far 10
    // give 1.25 and 2.5 in perspective, and 2.5 / (1.25 - d) is 2 at d = 0 and 10 at d = 1. A
    // parallel view gets -8 and -2, and -8d - 2 runs from -2 to -10.
    effect.setParameterColor(effect.getParameter("transpo"), isPerspective ? far / depth : -depth,
                             isPerspective ? far * near / depth : -near, 0, 0);
    DrawOverView(effect);
    shade->UnBind(context);
}

void QRTGLRender::DrawGlowing(QRTVisGlowing* glow)
{
    if (!_drawing || !glow || GetRenderMode() != Picture)
        return;
    float width, height;
    GetWidthAndHeight(width, height);
    QRTVisuContext* const context = _picture->GetContext();
    _drawing->Flush();
    // Two parts are added to the picture one after the other; if one can't be bound, the other is
    // still tried.
    for (const unsigned kind : {0u, 1u}) {
        if (!glow->Bind(context, kind))
            continue;
        QRTGraphicMaterial& effect = *glow->GetMaterial();
        effect.setParameterColor(effect.getParameter("windowSize"), width, height, 0, 0);
        DrawOverView(effect, true);
        glow->UnBind(context, kind);
    }
}

void QRTGLRender::DrawAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight)
{
    if (!_drawing || !highlight || GetRenderMode() != Picture || !IsAdvancedHighlightActivated())
        return;
    QRTVisuContext* const context = _picture->GetContext();
    _drawing->Flush();
    if (!highlight->Bind(0, 0, 0, 0, context))
        return;
    DrawOverView(*highlight->GetMaterial());
    highlight->UnBind(context);
}

/// It fades out as the ground does.
void QRTGLRender::DrawGroundMirror(const QRTVisInfinitePlane& plane, const float* toClip)
{
    // Null unless there is a mirroring and the plane is linked to it; the ground then goes without
    // its mirror image.
    QRTVisuTexture* const texture =
        _mirroring && plane.IsLinkToMirror(plane.GetMirrorData()) ? _mirroring->GetVisuTexture() : nullptr;
    if (!texture || GetRenderMode() != Picture)
        return;
    // Numbers of indices for the two draws below. Inner is also half the number of vertices: the
    // first 50 carry the strength, at most 1, and the other 50 are clear, which makes the fading.
    constexpr unsigned Inner = 50, Ring = 102;
    QRTGLContext& context = *_picture->GetContext();
    std::vector<float> colours;
    for (unsigned i = 0; i < 2 * Inner; ++i)
        colours.insert(colours.end(), {1, 1, 1, i < Inner ? std::min(plane.GetMirrorCoef(), 1.f) : 0});
    SurroundingsPainter::Mesh mesh;
    mesh.vertices = plane.GetPlaneVertices();
    mesh.vertexCount = 2 * Inner;
    mesh.colours = colours.data();
    mesh.texture = texture->Bind(&context);
    mesh.isOverPicture = true;
    mesh.indices = plane.GetPlaneIndex();
    for (const unsigned count : {Inner, Ring}) {
        mesh.indexCount = count;
        context.GetSurroundings().Draw(mesh, toClip);
        mesh.indices += count;
    }
}

/// Over the disc, whose vertices tell where they lie in the shadow's picture. It fades out as the ground does.
void QRTGLRender::DrawGroundShadow(const QRTVisInfinitePlane& plane, const QRTVisInfinitePlaneShadow& shadow,
                                   const float* toClip)
{
    constexpr unsigned Inner = 50, Ring = 102;
    QRTGLContext& context = *_picture->GetContext();
    // Takes a vertex from the plane to the scene first, and from there to the picture of the
    // shadow.
    const Affine toPicture =
        Affine::FromRows(plane.GetPlaneMatrix().GetMatrix()) * Affine::FromRows(shadow.GetMatrix().GetMatrix());
    const float* const vertices = plane.GetPlaneVertices();
    std::vector<float> colours, coordinates;
    for (unsigned i = 0; i < 2 * Inner; ++i) {
        const std::array<float, 3> place = toPicture(vertices[3 * i], vertices[3 * i + 1], vertices[3 * i + 2]);
        // Moves the middle of the shadow from 0 to the middle of its texture: -0.5 to 0.5 becomes
        // 0 to 1.
        coordinates.insert(coordinates.end(), {place[0] + 0.5f, place[1] + 0.5f});
        colours.insert(colours.end(), {1, 1, 1, i < Inner ? std::min(plane.GetShadowIntensity(), 1.f) : 0});
    }
    SurroundingsPainter::Mesh mesh;
    mesh.vertices = vertices;
    mesh.vertexCount = 2 * Inner;
    mesh.colours = colours.data();
    mesh.coordinates = coordinates.data();
    // The caller has made sure that there is a texture.
    mesh.texture = GetPicture(*shadow.GetTexture());
    mesh.endsWithTexture = true;
    mesh.indices = plane.GetPlaneIndex();
    for (const unsigned count : {Inner, Ring}) {
        mesh.indexCount = count;
        context.GetSurroundings().Draw(mesh, toClip);
        mesh.indices += count;
    }
}

/// The disc first, then the finer grid, and the other one over it.
void QRTGLRender::DrawInfinitePlane(QRTVisInfinitePlane& plane, float ratio)
{
    // A ratio of 0 draws nothing. Otherwise its size sets the fading, and its sign matters just
    // for the side to which the normals point.
    const bool isDrawn =
        GetRenderMode() == Picture || GetRenderMode() == MirroredScene || GetRenderMode() == NormalAlphaMap;
    if (!_drawing || !isDrawn || !plane.IsOkToDraw() || ratio == 0)
        return;
    // These bring the colours of disc and grids up to date, so they must run before the meshes
    // take them.
    plane.InitDraw(*this);
    plane.UpdatePlaneAlpha(std::abs(ratio));
    plane.UpdateGridAlpha(std::abs(ratio));
    _drawing->Flush();
    // Kept here and set again at the end, after the scope of the KeptState, because the depth
    // function may change in between.
    GLint depthTest;
    glGetIntegerv(GL_DEPTH_FUNC, &depthTest);
    {
        const KeptState state;
        BlendOver();
        LimitToMirror();
        glEnable(GL_DEPTH_CLAMP); // or the far plane cuts the horizon
        const bool showsNormal = GetRenderMode() == NormalAlphaMap;
        // Normals are tested against the depth even if the plane itself does without it. In the
        // other case the ground writes no depth.
        if (plane.IsWithZBuffer() || showsNormal) {
            glEnable(GL_DEPTH_TEST);
            glDepthFunc(GL_LEQUAL);
        } else {
            glDepthMask(GL_FALSE);
        }
        // From the plane to the scene, then to the eye.
        const Affine toEye = Affine::FromRows(plane.GetPlaneMatrix().GetMatrix()) * _drawing->GetSceneToEye();
        const std::array<float, 16> toClip = toEye.Then(_drawing->GetProjection());
        SurroundingsPainter& painter = _picture->GetContext()->GetSurroundings();

        constexpr unsigned Inner = 50, Ring = 102;
        // With any other number of indices the disc is left out, together with its mirror image
        // and shadows, but the grids are still drawn.
        if (plane.GetPlaneIndexSize() == Inner + Ring) {
            SurroundingsPainter::Mesh disc;
            disc.vertices = plane.GetPlaneVertices();
            disc.colours = plane.GetPlaneColors();
            disc.vertexCount = 2 * Inner;
            std::vector<float> normals; // in place of the colours; the fading stays
            if (showsNormal) {
                // Alpha carries the fading as a value to be stored here, so it must not blend the
                // normal with what is there.
                glDisable(GL_BLEND);
                const std::array<float, 4> up =
                    _drawing->GetSceneToEye().TurnPlane(plane.GetCenter(), plane.GetNormal());
                const float length = std::hypot(up[0], up[1], up[2]), side = ratio < 0 ? -1.f : 1.f;
                // Each part of the normal goes from -1 to 1 into 0 to 1: (0, 0, 1) becomes (0.5,
                // 0.5, 1), and with a negative ratio (0.5, 0.5, 0).
                for (unsigned i = 0; i < disc.vertexCount; ++i)
                    for (int k = 0; k < 4; ++k)
                        normals.push_back(k == 3 ? disc.colours[4 * i + 3] : side * up[k] / length * 0.5f + 0.5f);
                disc.colours = normals.data();
            }
            std::vector<float> coordinates;
            if (const QRTGraphicMaterial* const material = showsNormal ? nullptr : plane.GetPlaneMaterial();
                material && material->GetTextureImage()) {
                disc.texture = GetPicture(*material->GetTextureImage());
                // S and T alternate for each vertex, computed from its first two coordinates in
                // the plane. The vector has to live until both parts of the disc are drawn.
                for (unsigned i = 0; i < disc.vertexCount; ++i)
                    for (const QRTComposanteName component : {QRTComponentS, QRTComponentT}) {
                        float a, b, c, d;
                        material->GetPlanar(component, a, b, c, d);
                        coordinates.push_back(a * disc.vertices[3 * i] + b * disc.vertices[3 * i + 1] + d);
                    }
                disc.coordinates = coordinates.data();
            }
            disc.indices = plane.GetPlaneIndex();
            disc.indexCount = Inner;
            painter.Draw(disc, toClip.data());
            disc.indices += Inner;
            disc.indexCount = Ring;
            painter.Draw(disc, toClip.data());
            // Mirror image and shadows lie over the disc and must follow it. The shadows end at
            // the first null one; those that are off or have no texture are passed over.
            if (!showsNormal)
                DrawGroundMirror(plane, toClip.data());
            for (unsigned i = 0;
                 const QRTVisInfinitePlaneShadow* const shadow = showsNormal ? nullptr : plane.GetShadow(i); ++i)
                if (shadow->IsActivated() && shadow->GetTexture())
                    DrawGroundShadow(plane, *shadow, toClip.data());
        }
        glEnable(GL_LINE_SMOOTH);
        for (const unsigned grid : {1u, 0u}) {
            if (showsNormal)
                break;
            SurroundingsPainter::Mesh lines;
            lines.shape = GL_LINES;
            lines.vertices = plane.GetGridVertices(grid);
            lines.colours = plane.GetGridColors(grid);
            lines.vertexCount = plane.GetGridVerticesSize(grid);
            std::vector<unsigned> ends; // from one end to the middle, and on to the other
            // Three vertices make one line of the grid, and 0 1 2 becomes the pairs 0 1 and 1 2,
            // so that colours can fade from the middle to both ends. An incomplete group at the
            // end is dropped.
            for (unsigned i = 0; i + 2 < lines.vertexCount; i += 3)
                ends.insert(ends.end(), {i, i + 1, i + 1, i + 2});
            lines.indices = ends.data();
            lines.indexCount = static_cast<unsigned>(ends.size());
            if (!ends.empty())
                painter.Draw(lines, toClip.data());
        }
        glDisable(GL_LINE_SMOOTH);
        glDisable(GL_DEPTH_CLAMP);
    }
    glDepthFunc(static_cast<GLenum>(depthTest));
}

} // namespace QRTInternal
