/*
 * Draws what surrounds a scene and the effects that work on the view as a whole: skies and other
 * backgrounds, occlusion shading, glow and highlights. Backgrounds get a projection of their own,
 * without the eye's position, and go to the painter that fits their type. The three effects share
 * one course: flush the drawing, bind the effect, set parameters on its material, draw a square
 * over the view, unbind. The material is used only after Bind has succeeded, and UnBind follows
 * only then. Textures that effects name are looked up through a function handed along with the
 * draw.
 */
#include "environments/QRTVisGlowing.h"
#include "environments/QRTVisInfiniteBackground.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "mathematics/QRTMathConstants.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/gl/DrawState.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace QRTInternal {

/// Backgrounds turn with the eye and never move with it. They are drawn in perspective also where the scene isn't, or a sky
/// would be one colour; pictures that show a part of the view show the same part of them.
std::array<float, 16> QRTGLRender::GetBackgroundProjection() const
{
    constexpr double HalfAngle = 20 * QRTDegreeToRadian; // of a parallel view
    // These matrices multiply row vectors, with element 4 * row + column: 0 and 5 scale x and y, 8
    // and 9 shift them with depth, 12 and 13 shift them in a parallel view. Comparing the matrix
    // in use with that of the whole view tells which part of it is shown.
    const float* const shown = _drawing->GetProjection();
    float width, height;
    GetWidthAndHeight(width, height);
    QRT4x4Matrix whole;
    _viewpoint3D->ComputeProjectionMatrix(width, height, GetPixelRatioWH(), whole);
    const float* const all = whole.GetMatrix();
    const bool isPerspective = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection;
    const int depth = isPerspective ? 8 : 12; // the row whose share moves the picture sideways
    std::array<float, 16> result = {};
    // This makes w = -z, hence a perspective. Nothing is written to the column of clip depth, so
    // it is 0 for each point and distance plays no part in it.
    result[11] = -1;
    for (int axis = 0; axis < 2; ++axis) {
        const int size = 5 * axis;
        const float scale = all[size] != 0 ? shown[size] / all[size] : 1;
        // What is shown follows from the whole by x' = scale * x + shift. For the right half of a
        // view that is x' = 2x - 1. The divisor is the share of w, -1 in perspective and 1 in a
        // parallel view, and takes its sign out of the shift.
        const float shift = (shown[depth + axis] - scale * all[depth + axis]) / all[depth + 3];
        // 1 / tan(20 degrees) is about 2.75 for the height. The width follows the proportions of
        // the whole view: where all[0] / all[5] is 0.5 it gets about 1.37, so that nothing is
        // stretched.
        const double usual = 1 / std::tan(HalfAngle) * (axis == 0 && all[5] != 0 ? all[0] / all[5] : 1);
        result[size] = scale * (isPerspective ? all[size] : static_cast<float>(usual));
        // The shift is subtracted because this row is multiplied by z while w is -z.
        result[8 + axis] = (isPerspective ? scale * all[8 + axis] : 0) - shift;
    }
    return result;
}

// Backgrounds are drawn in the order of the list. In the glow pass each one is replaced by its
// glow background, and one that has none is left out.
void QRTGLRender::DrawInfiniteBackgrounds(const list<QRTVisInfiniteBackground>& backgrounds)
{
    const bool isGlow = GetRenderMode() == BackgroundGlow;
    if (!_drawing || !_viewpoint3D || !(IsSeen() || isGlow) || KeepsScene())
        return;
    _drawing->Flush();
    const auto isPlain = [](const QRTVisInfiniteBackground* each) { return each->GetType() == each->OneColor; };
    // An empty list counts as plain, since all_of holds for no elements. With plain ones alone, a
    // part that shares its background needs no drawing here; a single sky among them is enough to
    // go on.
    const bool hasSky = !std::ranges::all_of(backgrounds, isPlain),
               coversPicture = hasSky && _parts.IsOverPicture(*_viewpoint3D);
    if (!hasSky && _parts.SharesBackground(*_viewpoint3D))
        return;
    if (coversPicture)
        CoverPart();
    DrawState state = GetStateOfSurroundings();
    if (coversPicture && GetRenderMode() == Picture) {
        constexpr GLint Mark = WindowParts::OfOthers;
        // glClearBufferiv heeds the stencil's write mask, so the clear sets the bits of OfOthers
        // and leaves the others as they were. The mask stays in this state for the backgrounds
        // drawn below.
        state.stencil.written = WindowParts::OfOthers;
        const DrawnIn drawnIn(state);
        glClearBufferiv(GL_STENCIL, 0, &Mark);
    }
    // Depths are tested but not written, so the background leaves none behind that could hide what
    // is drawn later.
    if (IsBehindOthers() && GetRenderMode() == Picture) // where nothing stands yet
        state.depth = {.isTested = true, .isWritten = false, .nearest = 1};
    const DrawnIn drawnIn(state);
    Affine toEye = _drawing->GetSceneToEye().GetMatrix();
    // The fourth entry of a column is its translation. Were it kept, an eye far from the origin
    // would find itself outside the sky.
    for (auto& column : toEye.columns)
        column[3] = 0;
    const std::array<float, 16> toClip = toEye.Then(GetBackgroundProjection().data());
    for (QRTVisInfiniteBackground* const background : backgrounds) {
        QRTVisInfiniteBackground* const shown = isGlow ? background->GetGlowBackground() : background;
        if (!shown)
            continue;
        // This has to come before DrawInfiniteBackground, which reads the vertices, colours and
        // indices of the background as they are at that moment.
        shown->UpdateBeforeDraw();
        DrawInfiniteBackground(*shown, toClip.data());
    }
}

/// Images that are shown larger than they are need no smaller ones, and to look for these takes long without a card.
GLuint QRTGLRender::GetSkySampler(const QRTVisInfiniteBackground& background) const
{
    // The image of the first material alone is measured, and the sampler chosen by it serves all
    // six faces. Without an image the height stays 0, which counts as enlarged.
    int width = 0, height = 0;
    if (const QRTGraphicMaterial* const material = background.GetMaterial(0); material && material->GetTextureImage())
        material->GetTextureImage()->GetSize(width, height);
    const auto heightOfView = static_cast<float>(CardState::Get().view.height);
    // A cube's face seen from the middle reaches from -1 to 1 at distance 1, which covers
    // projection[5] * height pixels. With 2.75 and a view 1000 pixels high that is 2750: an image
    // of 2048 is enlarged and read linearly, one of 4096 needs its smaller levels.
    const bool isEnlarged = static_cast<float>(height) <= GetBackgroundProjection()[5] * heightOfView;
    return _picture->GetContext()->GetSamplers().Get(
        {QRTTextureClamp, QRTTextureClamp, QRTTextureLinear, isEnlarged ? QRTTextureLinear : QRTTextureTrilinear});
}

// One mesh is filled with pointers into the background's arrays and then completed as its type
// needs. The background must therefore stay unchanged until the painter has returned.
void QRTGLRender::DrawInfiniteBackground(const QRTVisInfiniteBackground& background, const float* toClip)
{
    constexpr float AsItIs[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    constexpr unsigned CornersOfCube = 8, CornersOfFace = 4;
    SurroundingsPainter& painter = _picture->GetContext()->GetSurroundings();
    SurroundingsPainter::Mesh mesh;
    mesh.vertices = background.GetVertices();
    mesh.colours = background.GetColors();
    mesh.coordinates = background.GetTextureCoords();
    mesh.indices = background.GetIndex();
    mesh.indexCount = background.GetSize();
    const QRTGraphicMaterial* const material = background.GetMaterial(0);
    const float opacity = material ? 1 - material->GetCoefficient(QRTTransparency) : 1;
    mesh.colour[3] = opacity;
    const auto getPicture = [&](unsigned i) {
        const QRTGraphicMaterial* const material = background.GetMaterial(i);
        // 0 stands for no picture; the cases below draw nothing for it.
        return material && material->GetTextureImage() ? GetPicture(*material->GetTextureImage()) : 0;
    };
    switch (background.GetType()) {
    case QRTVisInfiniteBackground::SixFaces:
        mesh.vertexCount = CornersOfFace;
        mesh.sampler = GetSkySampler(background);
        for (unsigned face = 0; face < 6 && !mesh.indices; ++face) {
            mesh.texture = getPicture(face);
            // A texture other than 0 proves that getPicture found a material and an image, so both
            // can be followed here without another check. An image with alpha or a transparent
            // material makes the face count as not opaque.
            mesh.isOpaque = mesh.texture && opacity == 1 &&
                            background.GetMaterial(face)->GetTextureImage()->GetFormat() == QRTPixelsRGB;
            if (mesh.texture)
                painter.Draw(mesh, toClip);
            // The corners of all faces lie one after another. The pointers move on past a face
            // without a picture, too, so face 2 begins at float 24 of the vertices and float 16 of
            // the coordinates in any case.
            mesh.vertices += 3 * CornersOfFace;
            mesh.coordinates += 2 * CornersOfFace;
        }
        break;
    case QRTVisInfiniteBackground::ColoredStrip:
        // The number of vertices follows from the largest index: 0, 1, 2 and 5 need six of them.
        if (mesh.indices && mesh.indexCount > 0)
            mesh.vertexCount = 1 + *std::max_element(mesh.indices, mesh.indices + mesh.indexCount);
        painter.Draw(mesh, toClip);
        break;
    case QRTVisInfiniteBackground::OneColor:
        if (material) {
            // Red, green and blue are filled in here; the fourth value keeps the opacity set
            // above. Without a material there is no colour and nothing is drawn.
            material->GetColor(QRTDiffuseColor, mesh.colour[0], mesh.colour[1], mesh.colour[2]);
            mesh.vertexCount = CornersOfCube;
            painter.Draw(mesh, toClip);
        }
        break;
    case QRTVisInfiniteBackground::Image:
        mesh.texture = getPicture(0);
        mesh.vertexCount = CornersOfFace;
        // With the unit matrix the vertices count as clip coordinates, so the image keeps its
        // place on the view however the eye turns.
        if (mesh.texture)
            painter.Draw(mesh, AsItIs);
        break;
    case QRTVisInfiniteBackground::Effect:
        if (material && mesh.indices) {
            const unsigned count = 1 + *std::max_element(mesh.indices, mesh.indices + mesh.indexCount);
            EffectPainter::Matrices matrices;
            // The whole way from vertex to clip coordinates goes into one matrix, and the other
            // three stay unit matrices.
            matrices.world = matrices.view = matrices.projection = matrices.whole = std::to_array(AsItIs);
            std::copy_n(toClip, 16, matrices.whole.begin());
            EffectPainter::Mesh strip;
            // Places are counted in floats, three for a vertex.
            strip.places = {mesh.vertices, 3 * std::size_t{count}};
            strip.indices = {mesh.indices, mesh.indexCount};
            strip.surroundings = {EffectPlace::Background, {}, opacity};
            _picture->GetContext()->GetEffects().Draw(*material, strip, matrices, GetEffectTextures());
        }
        break;
    }
}

/// Effects name their textures: as passes have declared them, or by their files. Some bring the pictures along.
std::function<GLuint(const std::string&, QRTTexturePixelImage*)> QRTGLRender::GetEffectTextures()
{
    // A picture that is passed along comes before a declared texture, and that one before the
    // cache. The function holds on to this render and must not outlive it.
    return [this](const std::string& name, QRTTexturePixelImage* picture) {
        if (picture)
            return GetPicture(*picture);
        if (const GLuint declared = _picture->GetContext()->GetEffects().FindDeclared(name))
            return declared;
        QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
        // The image is held while its texture is fetched. Without a cache, or with a name it
        // doesn't know, the effect gets 0.
        const auto image = InUse<QRTTexturePixelImage>::Take(cache ? cache->GetTexture(name.c_str()) : nullptr);
        return image ? GetPicture(*image.Get()) : 0;
    };
}

/// The view as a square, for effects that work on pictures.
void QRTGLRender::DrawOverView(const QRTGraphicMaterial& effect, bool isAdded)
{
    constexpr float Corners[] = {-1, -1, 0, 1, -1, 0, -1, 1, 0, 1, 1, 0};
    constexpr std::array<float, 16> AsItIs = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    EffectPainter& effects = _picture->GetContext()->GetEffects();
    // The corners are clip coordinates already, so the matrix for the whole way is the unit
    // matrix. The projection is that of the scene, for effects that work out places from it.
    EffectPainter::Matrices matrices{AsItIs, AsItIs, {}, AsItIs};
    std::copy_n(_drawing->GetProjection(), 16, matrices.projection.begin());
    EffectPainter::Mesh square;
    square.places = Corners;
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true;
    // Colours are added while the alpha below is kept: (0.5, 0, 0, 1) drawn on (0.25, 0, 0, 0)
    // gives (0.75, 0, 0, 0).
    if (isAdded)
        state.blending = {1, GL_ONE, GL_ONE, GL_ZERO, GL_ONE}; // where nothing is drawn stays clear
    const DrawnIn drawnIn(state);
    effects.Draw(effect, square, matrices, GetEffectTextures());
}

// Runs for the picture and for the occlusion map, and does nothing in other modes. The size and
// origin handed to the effect are those of the view, not of the part that is drawn.
void QRTGLRender::DrawSSAO(QRTVisSSAO* shade)
{
    if (!_drawing || !shade || !_viewpoint3D || (GetRenderMode() != Picture && GetRenderMode() != OcclusionMap))
        return;
    QRTVisuContext* const context = _picture->GetContext();
    _drawing->Flush();
    const PixelRectangle view = CardState::Get().view; // which may reach beyond the picture
    if (!shade->Bind(context, view.width, view.height))
        return;
    QRTGraphicMaterial& effect = *shade->GetMaterial();
    const float near = _viewpoint3D->GetStartOfDepths(), far = _viewpoint3D->GetEndOfDepths(), depth = far - near;
    const bool isPerspective = _viewpoint3D->GetProjectionType() == QRTPerspectiveProjection;
    effect.setParameterColor(effect.getParameter("windowSize"), static_cast<float>(view.width),
                             static_cast<float>(view.height), static_cast<float>(view.x), static_cast<float>(view.y));
    // From these two numbers the eye's z follows for a depth d between 0 and 1. In perspective it
    // is y / (d - x): near 1 and far 101 make both 1.01, so d = 0 gives -1 and d = 1 gives -101.
    // In a parallel view it is x * d + y, here -100 * d - 1.
    effect.setParameterColor(effect.getParameter("transpo"), isPerspective ? far / depth : -depth,
                             isPerspective ? far * near / depth : -near, 0, 0);
    DrawOverView(effect);
    shade->UnBind(context);
}

// The two kinds of the effect run one after the other, and both are added to the picture. If one
// can't be bound, the other is still tried.
void QRTGLRender::DrawGlowing(QRTVisGlowing* glow)
{
    if (!_drawing || !glow || GetRenderMode() != Picture)
        return;
    float width, height;
    GetWidthAndHeight(width, height);
    QRTVisuContext* const context = _picture->GetContext();
    _drawing->Flush();
    const PixelRectangle part = CardState::Get().part;
    for (const unsigned kind : {0u, 1u}) {
        if (!glow->Bind(context, kind))
            continue;
        QRTGraphicMaterial& effect = *glow->GetMaterial();
        effect.setParameterColor(effect.getParameter("windowSize"), width, height, 0, 0);
        // The part is handed over by its edges, not by its size: x = 100 with a width of 50
        // becomes 100 and 150.
        effect.setParameterColor(effect.getParameter("part"), static_cast<float>(part.x), static_cast<float>(part.y),
                                 static_cast<float>(part.x + part.width), static_cast<float>(part.y + part.height));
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
    const QRTVisAdvancedHighlightData& data = highlight->GetData();
    constexpr float Outline = 3, Largest = 1000;
    // The order of the arguments matters: std::max returns its first one when the comparison
    // fails, so a size that is not a number becomes 0.
    const float size = std::min(std::max(0.f, data._haloSize), Largest); // hosts may give anything
    // A size of 2 with 3 passes reaches 2 * (2 + 3) = 10 pixels. With the outline that makes 13,
    // or 26 at a pixel scale of 2.
    const float halo = size * (2 + static_cast<float>(std::clamp(data._haloPasses, 1, 100)));
    QRTGraphicMaterial& effect = *highlight->GetMaterial();
    effect.setParameterFloat(effect.getParameter("pixelScale"), GetPixelScale());
    DrawState state = CardState::Get();
    // The square would cover the whole view; this confines it to where the halo can reach. A
    // border that is too small would cut the halo off.
    state.part = FindOnView(highlight->GetBounds(), (halo + Outline) * GetPixelScale(), state.part);
    {
        const DrawnIn drawnIn(state);
        DrawOverView(effect);
    }
    highlight->UnBind(context);
}

/// Where a sphere of the scene may be seen within a part of the picture, with a border of some pixels.
PixelRectangle QRTGLRender::FindOnView(const QRT3DBoundingSphere& sphere, float border,
                                       const PixelRectangle& within) const
{
    const PixelRectangle& view = CardState::Get().view;
    const int start[] = {view.x, view.y}, size[] = {view.width, view.height};
    const std::array<float, 16> toClip = _drawing->GetSceneToEye().GetMatrix().Then(_drawing->GetProjection());
    const float radius = sphere.GetRadius();
    float low[2] = {std::numeric_limits<float>::max(), std::numeric_limits<float>::max()},
          high[2] = {std::numeric_limits<float>::lowest(), std::numeric_limits<float>::lowest()};
    for (int corner = 0; corner < 8; ++corner) { // of a box around it
        const QRTMathPointf& centre = sphere.GetCenter();
        const float point[] = {centre.x + (corner & 1 ? radius : -radius), centre.y + (corner & 2 ? radius : -radius),
                               centre.z + (corner & 4 ? radius : -radius), 1};
        float clip[4] = {};
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                clip[column] += point[row] * toClip[4 * row + column];
        // A corner that isn't in front of the eye has no usable place on the view, so the full
        // part is returned. The negated comparison also catches a w that is not a number.
        if (sphere.IsInfinite() || !(clip[3] > 0)) // beside or behind the eye
            return within;
        for (int axis = 0; axis < 2; ++axis) {
            // From -1..1 to pixels of the view: 0.5 in a view that starts at 100 and is 800 wide
            // gives 100 + 0.75 * 800 = 700.
            const float pixel =
                static_cast<float>(start[axis]) + (clip[axis] / clip[3] * 0.5f + 0.5f) * static_cast<float>(size[axis]);
            low[axis] = std::min(low[axis], pixel - border);
            high[axis] = std::max(high[axis], pixel + border);
        }
    }
    // The limits are applied while the value is still a float, because converting one beyond the
    // range of int is undefined.
    const auto clamp = [](float pixel, int start, int size) {
        return static_cast<int>(std::clamp(pixel, static_cast<float>(start), static_cast<float>(start + size)));
    };
    PixelRectangle part;
    // Rounding goes outwards, so pixels that are touched in part stay in. A sphere wholly to one
    // side ends with no width: 900 to 950 within 0 to 800 gives x = 800 and width 0.
    part.x = clamp(std::floor(low[0]), within.x, within.width);
    part.y = clamp(std::floor(low[1]), within.y, within.height);
    part.width = clamp(std::ceil(high[0]), within.x, within.width) - part.x;
    part.height = clamp(std::ceil(high[1]), within.y, within.height) - part.y;
    return part;
}

} // namespace QRTInternal
