#include "environments/QRTVisGlowing.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "looks/QRTGraphicMaterial.h"
#include "opengl/driver/QRTGLContext.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "opengl/shaders/ShaderTexts.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace QRTInternal {

// What mirrors show comes from a texture that covers the view. Its passes mark where each mirror is seen, draw the scene
// behind it there, and blur that.

/// Its number, from 1 on; 0: none of the known ones. A rep under several bags is as many mirrors, and the one that is drawn
/// now lies in its own plane, and begins in the same place.
unsigned QRTGLRender::FindMirror(QRT3DMirrorGP& mirror) const
{
    int allocated, count;
    float* corners;
    mirror.GetVertices(&allocated, &corners, &count);
    unsigned found = 0;
    float least = std::numeric_limits<float>::infinity();
    for (int i = 0; const QRT3DMirrorData* const known = (*_mirroring)[i]; ++i) {
        if (!known->IsLinkToGP(&mirror))
            continue;
        QRTMathPointf point;
        QRTMathVectorf normal;
        known->GetClippingPlane(point, normal);
        const WayToEye& toEye = _drawing->GetSceneToEye();
        const std::array<float, 4> plane = toEye.TurnPlane(point.Data(), normal.Data());
        const std::array<float, 3> start = toEye(point.x, point.y, point.z);
        float distance = 0;
        for (int k = 0; k < count; k += 3) {
            const std::array<float, 3> corner = GetToEye()(corners[k], corners[k + 1], corners[k + 2]);
            if (k == 0)
                distance = std::hypot(corner[0] - start[0], corner[1] - start[1], corner[2] - start[2]);
            distance = std::max(
                distance, std::abs(plane[0] * corner[0] + plane[1] * corner[1] + plane[2] * corner[2] + plane[3]));
        }
        if (distance < least) {
            least = distance;
            found = i + 1;
        }
    }
    return found;
}

/// What the mirrors of this frame show, or others that are seen in them.
Reflection QRTGLRender::GetReflection() const
{
    QRTVisuTexture* const texture = _mirroring->GetVisuTexture();
    if (!texture)
        return {};
    QRTGLContext& context = *_picture->GetContext();
    int width, height;
    texture->GetDimension(width, height);
    const int pixel = _mirroring->GetPixelSize() / GetPixelSize();
    const auto scale = [pixel](int size) { return 1 / static_cast<float>(pixel * size); };
    const Reflection reflection = {texture->Bind(&context), {scale(width), scale(height)}};
    texture->UnBind(&context);
    return reflection;
}

/// Of the picture, in those of what is drawn now: reflections may be coarser.
int QRTGLRender::GetPixelSize() const
{
    const bool isReflection = GetRenderMode() == MirrorMarks || GetRenderMode() == MirroredScene;
    return isReflection && _mirroring ? _mirroring->GetPixelSize() : 1;
}

/// Things have it at once: the glow that is laid over the picture knows nothing of mirrors.
void QRTGLRender::ShowGlowInMirror()
{
    const QRTVisGlowing* const glow = _infiniteEnvironment ? _infiniteEnvironment->GetGlow() : nullptr;
    const l_QRTSupport& letter = *GetSupport()->GetLetter();
    const QRTVisGlowQualityData most = letter.GetDynamicRenderingQuality().glowOnScene;
    const bool isOff = letter.IsDrawnInHaste() && (most.isOff || most.mostPasses == 0);
    if (glow && glow->GetData()._activationOnScene && !isOff)
        _drawing->GetScene().SetGlow(glow->GetData()._effectCoefOnScene, glow->GetData()._glowObjectsCoef);
}

void QRTGLRender::BeginMirrors()
{
    if (!_mirroring)
        return;
    QRTGLStateMachine& state = _picture->GetContext()->GetState();
    if (GetRenderMode() == MirrorMarks) {
        state.ColorMask(0, 0, 0, 0);
        state.StencilMask(_mirroring->GetStencilBitsMask());
        state.StencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
        state.SetStencilTest(1);
    } else if (GetRenderMode() == MirroredScene) {
        ShowGlowInMirror();
        _drawing->GetPixels().KeepTo({.test = GL_EQUAL,
                                      .mark = static_cast<GLint>(_mirroring->GetCurrentStencilID()),
                                      .tested = _mirroring->GetStencilBitsMask()});
        // What lies behind the mirror would stand before the eye
        QRTMathPointf point;
        QRTMathVectorf normal;
        _mirroring->GetCurrentClippingPlane(point, normal);
        const QRTMathVectorf towardsEye = _viewpoint3D->GetOrigin() - point;
        const double side = towardsEye * normal > 0 ? -1 : 1;
        const double equation[] = {side * normal.x, side * normal.y, side * normal.z,
                                   -side * (normal * (point - QRTMathPointf()))};
        if (state.GetClippingID(_mirrorPlane)) {
            state.SetClippingPlane(_mirrorPlane, equation);
            state.SetClippingTest(_mirrorPlane, 1);
            // … and faces in its plane would flicker. Those that go through it stay whole: one would see into their body
            const std::array<float, 4> plane = _drawing->GetSceneToEye().TurnPlane(point.Data(), normal.Data());
            const auto ofSide = static_cast<float>(side);
            _drawing->GetScene().SetMirror({ofSide * plane[0], ofSide * plane[1], ofSide * plane[2]},
                                           2e-4f * towardsEye.Length());
        }
    } else if (GetRenderMode() == MirrorSmoothing) {
        float width, height;
        GetWidthAndHeight(width, height);
        _mirroring->UpdateAdvancedMaterialSizes(width, height, 0, 0);
        CardState::Modify([](DrawState& now) { now.depth.isClamped = true; }); // the ground has no end
    }
}

void QRTGLRender::EndMirrors()
{
    if (!_mirroring)
        return;
    QRTGLStateMachine& state = _picture->GetContext()->GetState();
    if (GetRenderMode() == MirrorMarks || GetRenderMode() == MirroredScene)
        _drawing->GetPixels().KeepTo({});
    if (GetRenderMode() == MirrorMarks || GetRenderMode() == MirrorSmoothing)
        state.ColorMask(1, 1, 1, 1);
    if (GetRenderMode() == MirrorSmoothing)
        CardState::Modify([](DrawState& now) { now.depth.isClamped = false; });
    if (_mirrorPlane >= 0) {
        _drawing->GetScene().SetMirror({}, 0);
        state.SetClippingTest(_mirrorPlane, 0);
        state.ReleaseClippingID(std::exchange(_mirrorPlane, -1));
    }
}

/// In the scene. False: no mirrored scene is drawn.
bool QRTGLRender::FindMirrorPlane(QRTMathPointf& point, QRTMathVectorf& normal) const
{
    if (GetRenderMode() != MirroredScene || !_mirroring)
        return false;
    _mirroring->GetCurrentClippingPlane(point, normal);
    return true;
}

/// In the frame of the eye behind the mirror: what is fixed to the true eye stands there reflected.
Affine QRTGLRender::GetReflectionOfEye() const
{
    Affine reflection;
    QRTMathPointf point;
    QRTMathVectorf normal;
    if (!FindMirrorPlane(point, normal))
        return reflection;
    const std::array<float, 4> plane = _drawing->GetSceneToEye().TurnPlane(point.Data(), normal.Data());
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 4; ++k)
            reflection.columns[i][k] -= 2 * plane[i] * plane[k];
    return reflection;
}

/// The surroundings that chrome shows stand upright before the eye. A wall leaves them so; in a mirror that lies flat they hang.
Affine QRTGLRender::GetReflectionOfSurroundings() const
{
    Affine reflection;
    QRTMathPointf point;
    QRTMathVectorf normal;
    if (!FindMirrorPlane(point, normal))
        return reflection;
    constexpr float Steepest = 0.7f; // the cosine
    if (std::abs(normal * QRTMathVectorf(_viewpoint3D->GetGravityDirection())) < Steepest * normal.Length())
        return reflection;
    const std::array<float, 4> plane = _drawing->GetSceneToEye().TurnPlane(point.Data(), normal.Data());
    const float squaredLength = plane[0] * plane[0] + plane[1] * plane[1]; // as one sees the vertical in the picture
    for (int i = 0; i < 2 && squaredLength > 0; ++i)
        for (int k = 0; k < 2; ++k)
            reflection.columns[i][k] -= 2 * plane[i] * plane[k] / squaredLength;
    return reflection;
}

/// For what is drawn without the painter: over what is there, and in a mirror within that.
DrawState QRTGLRender::GetStateOfSurroundings() const
{
    DrawState state = CardState::GetPlain();
    state.isKeptToPart = true; // the view may be a part of the picture
    state.BlendOver();
    if (GetRenderMode() == MirroredScene && _mirroring && _mirroring->GetStencilBitsMask())
        state.stencil = CardState::Get().stencil;
    return state;
}

/// Smoothed pictures show a mirror in parts of pixels, too, but each pixel has one reflection: it reaches a little beyond the
/// border, where no other mirror is seen.
void QRTGLRender::MarkBorder(QRT3DMirrorGP& mirror)
{
    constexpr float BothSides = 3;
    _drawing->Flush();
    DrawState state = CardState::Get();
    state.depth.nearest = 1;
    const DrawnIn drawnIn(state);
    _drawing->GetPainter().SetWireWidth(BothSides);
    const GLenum filling = std::exchange(_now->look.filling, GL_LINE);
    _now->looks.surface.Forget();
    Draw3DFace(mirror);
    _drawing->Flush();
    _now->look.filling = filling;
    _now->looks.surface.Forget();
}

void QRTGLRender::Draw3DMirror(QRT3DMirrorGP& mirror, unsigned)
{
    if (!_mirroring || _drawing->IsSilent()) {
        Draw3DFace(mirror);
        return;
    }
    QRTGLContext& context = *_picture->GetContext();
    QRTGLStateMachine& state = context.GetState();
    switch (GetRenderMode()) {
    case MirrorMarks:
        state.StencilFunc(GL_ALWAYS, _mirroring->GetStencilID(FindMirror(mirror)), _mirroring->GetStencilBitsMask());
        Draw3DFace(mirror);
        MarkBorder(mirror);
        return;
    case MirroredScene:
        if (FindMirror(mirror) == _mirroring->GetCurrentID()) // one doesn't see it in itself
            return;
        break; // another one shows what surrounds the scene
    case MirrorSmoothing: {
        const bool isBlurred = _currentMaterial && _mirroring->UpdateAdvancedMaterial(mirror);
        const std::uint32_t writes = isBlurred;
        state.ColorMask(writes, writes, writes, writes);
        if (isBlurred)
            DrawWithEffect(GetShape(mirror), *_currentMaterial);
        else
            Draw3DFace(mirror); // it hides what lies behind it
        _drawing->Flush();      // the next one is blurred in another way
        return;
    }
    default:
        break;
    }
    const bool isWire = _now->look.filling != GL_FILL; // which has the mirror's own colour
    const Reflection reflection = IsSeen() && !isWire ? GetReflection() : Reflection();
    if (!reflection.texture || !FindMirror(mirror)) {
        Draw3DFace(mirror);
        return;
    }
    const std::uint32_t number = GetShape(mirror);
    Painter& painter = context.GetPainter(); // as it is: the number holds
    if (painter.GetStage().GetShape(number).count == 0)
        return;
    const Look own = _now->look;
    _now->look.picture = reflection.texture;
    _now->look.sampler = 0;
    _now->look.rule = TextureRule::Reflection;
    std::fill_n(_now->look.pictureFrame, 16, 0.f);
    for (const int axis : {0, 1})
        _now->look.pictureFrame[5 * axis] = reflection.scale[axis];
    constexpr std::uint32_t Kind = ProgramKind::Textured | ProgramKind::MadeCoordinates;
    painter.Draw(number, GetLook(painter, Drawn::Surface, Kind), GetInstance(painter));
    _now->look = own;
    _now->looks.surface.Forget();
}

void QRTGLRender::DrawWithEffect(std::uint32_t number, const QRTGraphicMaterial& effect, bool isHighlighted)
{
    const auto toRows = [](const Affine& matrix) {
        std::array<float, 16> rows;
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                rows[4 * row + column] = column < 3 ? matrix.columns[column][row] : row == 3;
        return rows;
    };
    const float* const projection = _drawing->GetProjection();
    EffectShapes::Part part{&effect,
                            _picture->GetContext()->GetPainter().GetStage().GetShape(number),
                            {},
                            isHighlighted,
                            {},
                            toRows(GetToEye().GetMatrix()),
                            GetEffectTextures()};
    for (int i = 0; i < 4; ++i)
        part.colour[i] = static_cast<float>(_now->colour >> 8 * i & 255) / 255;
    part.matrices.world = toRows(GetToEye().GetMatrix() * _drawing->GetSceneToEye().GetMatrix().Inverse());
    part.matrices.view = toRows(_drawing->GetSceneToEye().GetMatrix());
    std::copy_n(projection, 16, part.matrices.projection.begin());
    part.matrices.whole = GetToEye().GetMatrix().Then(projection);
    _picture->GetContext()->GetEffectShapes().Draw(part);
}

} // namespace QRTInternal
