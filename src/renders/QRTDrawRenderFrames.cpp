/*
 * Runs a frame from its samples down to single streams. Draw repeats the viewpoints for the
 * samples and eyes, DrawView tells flat, main and other ones apart, and DrawMainViewpoint chooses
 * between shadows, see-through, depth and the standard way, which sends the streams in a fixed
 * order. DrawFurtive adds the furtive streams and reuses the _sampleCount that Draw has left.
 * _sample and _sceneNumber are set on the way down and tell the ambient occlusion which view it is
 * working on.
 */
#include "card/QRTVisuStateMachine.h"
#include "environments/QRTVisInfinitePlane.h"
#include "environments/QRTVisSSAO.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "looks/QRTGraphicMaterial.h"
#include "mathematics/QRTMathPlane.h"
#include "renders/QRTDrawRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisBaseEnv.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <utility>

// The order in which a frame is drawn.

namespace {

/// Which streams a support shows.
enum Layer { OpaqueLayer = 1, PriorityLayer = 2, HighlightLayer = 4, FlatLayer = 8, FurtiveFlatLayer = 16 };

constexpr int ClearEverything = 0x4500; // colours, depths and stencil
constexpr unsigned EveryAttribute = 0xFFFFF;

// A place inside a pixel, whose borders are at 0 and 1.
struct Offset
{
    double x, y;
};
// In each of these tables x and y average 0.5, so that samples blended evenly do not shift the
// picture: in Two, (0.25 + 0.75) / 2 = 0.5.
constexpr Offset One[] = {{0.5, 0.5}};
constexpr Offset Two[] = {{0.25, 0.75}, {0.75, 0.25}};
constexpr Offset Four[] = {{0.375, 0.25}, {0.125, 0.75}, {0.875, 0.25}, {0.625, 0.75}};
// No two of these eight share an x or a y, so edges that are nearly upright or level still get
// eight steps.
constexpr Offset Eight[] = {{0.5625, 0.4375}, {0.0625, 0.9375}, {0.3125, 0.6875}, {0.6875, 0.8125},
                            {0.8125, 0.1875}, {0.9375, 0.5625}, {0.4375, 0.0625}, {0.1875, 0.3125}};
constexpr Offset Sixteen[] = {{0.375, 0.4375}, {0.625, 0.0625}, {0.875, 0.1875}, {0.125, 0.0625},
                              {0.375, 0.6875}, {0.875, 0.4375}, {0.625, 0.5625}, {0.375, 0.9375},
                              {0.625, 0.3125}, {0.125, 0.5625}, {0.125, 0.8125}, {0.375, 0.1875},
                              {0.875, 0.9375}, {0.875, 0.6875}, {0.125, 0.3125}, {0.625, 0.8125}};

// Picks the table whose size is exactly the count: 4 gives Four, 3 gives an empty span. The spans
// point to constants that outlive the call.
std::span<const Offset> GetOffsets(int count)
{
    for (const std::span<const Offset> offsets :
         {std::span<const Offset>(One), std::span<const Offset>(Two), std::span<const Offset>(Four),
          std::span<const Offset>(Eight), std::span<const Offset>(Sixteen)})
        if (static_cast<int>(offsets.size()) == count)
            return offsets;
    return {};
}

/// A viewpoint whose streams are cut short when the user moves on.
bool IsInterrupted(const QRTViewpoint& viewpoint, const QRTSupport& support)
{
    // The cast is valid because Is3D is asked first.
    return viewpoint.Is3D() && static_cast<const QRT3DViewpoint&>(viewpoint).IsMain3DViewpoint() &&
           support.GetInterruptDraw();
}

} // namespace

// --- Frames ----------------------------------------------------------------------------------------------------------

void QRTDrawRender::BeginDraw(QRTViewpoint& viewpoint)
{
    // The first list speaks for the whole viewpoint. Without a list, the clipping planes set
    // before stay in force.
    const list<QRTPooledDisplayList>& displayLists = viewpoint.GetFilledDisplayList();
    if (!displayLists.IsEmpty()) {
        const float *points, *normals;
        int mode;
        const int count = displayLists[0]->GetClippingPlanes(&points, &normals, &mode);
        SetClippingPlanes(count, points, normals, mode);
        ActivateSprites(displayLists[0]->GetSpritesMode());
    }
    _furtive = 0;
    QRTRender::BeginDraw(viewpoint);
}

int QRTDrawRender::GetSampleCount() const
{
    const bool isMoving = _support->GetLetter()->IsDrawnInHaste();
    if (isMoving && !QRTVisBaseEnv::Is_FSAA_While_Moving())
        return 1;
    // At least 1, so that the loop in Draw runs even if the support asks for 0 samples.
    return std::max(_support->GetNbJitteringSamples(), 1);
}

// The sample must be below the count. A count without a table, such as 3, leaves the former offset
// in place.
void QRTDrawRender::SetSample(int sample, int count) const
{
    const std::span<const Offset> offsets = GetOffsets(count);
    if (offsets.empty())
        return;
    _X_CurrentPixelJitteringValue = offsets[sample].x;
    _Y_CurrentPixelJitteringValue = offsets[sample].y;
}

// In stereo the left eye gets the samples; the right eye is drawn once, with the offset of the
// last sample still set.
void QRTDrawRender::Draw(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    if (!_support)
        return;
    const bool drawsToBack = _support->GetDrawBuffer() == 0;
    if (stereo) {
        if (drawsToBack) {
            _support->SwitchBackLeft();
            _support->Clear();
        } else {
            _support->SwitchFrontLeft();
        }
    }
    // With _sampleInParts one call draws one sample, so _sampleCount must have been set before and
    // is left alone.
    if (!_sampleInParts)
        _sampleCount = _renderMode == Picture ? GetSampleCount() : 1;
    // A part of 2 gives first 2 and end 3, one turn of the loop; without parts, 4 samples run from
    // 0 to 3.
    const int first = _sampleInParts.value_or(0), end = _sampleInParts ? first + 1 : _sampleCount;
    for (int sample = first; sample < end; ++sample) {
        // The first sample relies on buffers cleared earlier; later ones must not be drawn over
        // the sample before them.
        if (sample > first)
            _support->Clear(ClearEverything);
        SetSample(sample, _sampleCount);
        _sample = sample;
        BeginSample(viewpoints);
        _isBehindOthers = false;
        _sceneNumber = 0;
        for (QRTViewpoint* viewpoint : viewpoints) {
            if (!viewpoint)
                continue;
            if (stereo)
                BeginDrawLeft(*viewpoint, stereo, value);
            else
                BeginDraw(*viewpoint);
            DrawView(*viewpoint, sample == _sampleCount - 1, false);
            EndDraw(*viewpoint);
        }
        if (!_sampleInParts)
            EndJitteringDraw(sample);
    }
    if (!stereo)
        return;
    if (drawsToBack) {
        _support->SwitchBackRight();
        _support->Clear();
    } else {
        _support->SwitchFrontRight();
    }
    // Starts again, so that a scene has the same number for both eyes.
    _sceneNumber = 0;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        BeginDrawRight(*viewpoint, stereo, value);
        DrawView(*viewpoint, false, true);
        EndDraw(*viewpoint);
    }
}

void QRTDrawRender::DrawView(QRTViewpoint& viewpoint, bool isLastSample, bool isRightEye)
{
    // Flat viewpoints return here without setting _isBehindOthers, which marks that a 3D viewpoint
    // went before.
    if (!viewpoint.Is3D()) {
        if (_support->GetDisplayLayerType() & FlatLayer)
            DrawStream(viewpoint, QRTFlat);
        return;
    }
    auto& view = static_cast<QRT3DViewpoint&>(viewpoint);
    if (view.IsMain3DViewpoint())
        DrawMainViewpoint(view, isLastSample, isRightEye);
    else
        DrawStandard3DViewpoint(view);
    _isBehindOthers = true;
}

void QRTDrawRender::DrawMainViewpoint(QRT3DViewpoint& viewpoint, bool isLastSample, bool isRightEye)
{
    DrawInfiniteEnvironment();
    // Shadows are tried first and the other ways exclude one another. ShadowBlending has a pass of
    // its own for the last sample alone, and LightDepth has one except for the right eye;
    // otherwise both fall back to the standard way.
    if (!DrawWithShadows(viewpoint)) {
        if (_support->GetSeeThruMode())
            DrawSeeThru(viewpoint);
        else if (_renderMode == ShadowBlending && isLastSample)
            DrawShadowInScene(viewpoint);
        else if (_renderMode == LightDepth && !isRightEye)
            DrawZ(viewpoint);
        else
            DrawStandard3DViewpoint(viewpoint);
    }
    EndDrawInfiniteEnvironment();
    // Raised after the scene is done, since DrawStandard3DViewpoint hands the number to
    // ChooseView.
    ++_sceneNumber;
}

// True means that the scene has been drawn here and the caller must not draw it again. Versions 1
// to 3 go to hardware shadows and 4 to the shader. If the kind that belongs to the version is
// disabled, the answer is false; the other kind is not tried.
bool QRTDrawRender::DrawWithShadows(QRT3DViewpoint& viewpoint)
{
    constexpr int ShaderVersion = 4;
    if (!_support->GetAllowAdvancedDrawingCapabilities() || !_shadowStage)
        return false;
    const int version = _support->GetShadowVersion();
    if (0 < version && version < ShaderVersion && IsHardwareShadowingEnabled()) {
        DrawHardwareShadowing(&viewpoint);
        return true;
    }
    if (version == ShaderVersion && IsShaderShadowingEnabled()) {
        DrawShaderShadowing(&viewpoint);
        return true;
    }
    return false;
}

void QRTDrawRender::DrawFurtive(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    if (_renderMode != Picture) { // maps and shadows are of the scene alone
        // Both streams are still opened and closed, though empty, just as DrawStream does with
        // skipped ones.
        for (const QRTVizElementType type : {QRTFurtiveInDepth, QRTFurtive}) {
            BeginDrawDL(type);
            EndDrawDL(type);
        }
        return;
    }
    if (!_support)
        return;
    _furtive = 0;
    const bool drawsToBack = _support->GetDrawBuffer() == 0;
    if (stereo)
        drawsToBack ? _support->SwitchBackLeft() : _support->SwitchFrontLeft();
    SetSample(_sampleCount - 1, _sampleCount); // where the picture below was drawn last
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        if (stereo)
            BeginDrawLeft(*viewpoint, stereo, value);
        else
            BeginDraw(*viewpoint);
        DrawFurtiveView(*viewpoint);
        EndDraw(*viewpoint);
    }
    if (!stereo)
        return;
    drawsToBack ? _support->SwitchBackRight() : _support->SwitchFrontRight();
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        BeginDrawRight(*viewpoint, stereo, value);
        DrawFurtiveView(*viewpoint);
        EndDraw(*viewpoint);
    }
}

void QRTDrawRender::DrawFurtiveView(QRTViewpoint& viewpoint)
{
    // In 3D the two furtive streams follow the highlight layer; flat viewpoints have a layer of
    // their own for them.
    const int layers = _support->GetDisplayLayerType();
    if (viewpoint.Is3D() && layers & HighlightLayer)
        DrawStreams(viewpoint, QRTFurtiveInDepth, QRTFurtive);
    else if (!viewpoint.Is3D() && layers & FurtiveFlatLayer)
        DrawStream(viewpoint, QRTFurtive);
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTDrawRender::DrawStream(const QRTViewpoint& viewpoint, int type, bool isSkipped)
{
    const auto stream = static_cast<QRTVizElementType>(type);
    BeginDrawDL(stream);
    // Skipping and interruption leave out the lists alone: BeginDrawDL and EndDrawDL run as a pair
    // in either case.
    if (!isSkipped && !IsInterrupted(viewpoint, *_support))
        DrawDLL(viewpoint.GetFilledDisplayList(), stream);
    EndDrawDL(stream);
}

// Both ends are included, and so is whatever lies between them. The callers thus depend on the
// order of QRTVizElementType: a value inserted there joins the ranges around it.
void QRTDrawRender::DrawStreams(const QRTViewpoint& viewpoint, int first, int last, bool isSkipped)
{
    for (int type = first; type <= last; ++type)
        DrawStream(viewpoint, type, isSkipped);
}

/// Faces that only hide leave the colours of those behind them as they are: these must not have been drawn before.
void QRTDrawRender::HideBehindFaces(const QRTViewpoint& viewpoint)
{
    // One list that mixes faces is enough, and null entries are passed over. Otherwise the extra
    // pass over solids and surfaces is saved.
    const list<QRTPooledDisplayList>& lists = viewpoint.GetFilledDisplayList();
    if (std::ranges::none_of(lists, [](const QRTPooledDisplayList* each) { return each && each->MixesFaces(); }))
        return;
    DrawWithoutColors(viewpoint, QRTSurfaces);
}

void QRTDrawRender::DrawWithoutColors(const QRTViewpoint& viewpoint, int last)
{
    // With the colour mask at 0 the streams leave their depths but no colours. Mask and flag must
    // both be set back, or the visible pass that follows would show nothing.
    SetColorMask(0);
    _onlyHides = true;
    DrawStreams(viewpoint, QRTSolids, last);
    _onlyHides = false;
    SetColorMask(1);
}

/// What one sees through keeps its own light, whatever lies behind it.
void QRTDrawRender::BlendShadowUnderGlass(const QRTViewpoint& viewpoint)
{
    // Glass is split in two. Its opaque share is drawn before the shadow is blended, so the shadow
    // falls on it; its clear share waits for the transparent stream in DrawStandard3DViewpoint,
    // which then sets _glassShare back to All. Without _shadowStage the glass is drawn whole in
    // that stream.
    if (_shadowStage) {
        _glassShare = GlassShare::Opaque;
        DrawStream(viewpoint, QRTTransparent);
        _glassShare = GlassShare::Clear;
    }
    BlendShadowOnScene();
}

// Solids and surfaces come first because the rest is laid over them: shade, shadow, glass, edges,
// glow, and last the priority and highlighted streams. The layers of the support decide which of
// these groups are drawn.
void QRTDrawRender::DrawStandard3DViewpoint(QRT3DViewpoint& viewpoint)
{
    if (!_support)
        return;
    const int layers = _support->GetDisplayLayerType();
    const bool isMain = viewpoint.IsMain3DViewpoint();
    // Null for the other viewpoints, which turns off the steps below that ask the environment.
    l_QRTVisInfiniteEnvironment* const environment = isMain ? _infiniteEnvironment : nullptr;
    const bool isShadow = _renderMode == GroundShadow; // of surfaces
    bool isSkipped = false;
    if (layers & OpaqueLayer) {
        DrawStream(viewpoint, QRTLights);
        // Ground that hides what lies below goes first if seen from the front. A ratio above 0
        // also proves that the plane exists, so the pointer is not tested.
        const bool isGroundFirst = environment && _planeRatios[0] > 0 && environment->GetPlane(0)->HidesWhatLiesBelow();
        if (ViewMode(QRTViewMode::HidingFaces) || isGroundFirst) // fences let it through
            DrawPendingPlane(0);
        if (isMain && _renderMode == Picture)
            HideBehindFaces(viewpoint);
        DrawStream(viewpoint, QRTSolids);
        DrawStream(viewpoint, QRTSurfaces);
        // Does nothing if the ground was drawn further up, since its ratio is 0 by then.
        DrawPendingPlane(0);
        // The view must be chosen before DrawSSAO works on it.
        if (environment && environment->GetSSAO() && _renderMode == Picture)
            environment->GetSSAO()->ChooseView(_sceneNumber, _sample);
        if (environment && _renderMode != NormalAlphaMap)
            DrawSSAO(environment->GetSSAO());
        isSkipped = _renderMode == NormalAlphaMap || _renderMode == OcclusionMap; // shade falls on surfaces alone

        if (isMain && !ViewMode(QRTViewMode::HidingFaces))
            BlendShadowUnderGlass(viewpoint);
        // DrawStream is written out here because the second plane has to come after the glass, yet
        // before the stream is closed. The plane is drawn even where the glass is skipped.
        BeginDrawDL(QRTTransparent);
        if (!isSkipped && !IsInterrupted(viewpoint, *_support))
            DrawDLL(viewpoint.GetFilledDisplayList(), QRTTransparent);
        DrawSecondPlane();
        EndDrawDL(QRTTransparent);
        _glassShare = GlassShare::All;

        // Glow modes draw the glass but skip the later streams; the maps, already skipped above,
        // stay so.
        isSkipped |= _renderMode == SceneGlow || _renderMode == BackgroundGlow;
        DrawStreams(viewpoint, QRTInDepth, QRTHiddenEdges, isSkipped || isShadow);
    }
    if (environment)
        DrawGlowing(environment->GetGlow());
    if (layers & PriorityLayer)
        DrawStreams(viewpoint, QRTDefaultIn2DMode, QRTLastPriority, isSkipped || isShadow);
    if (layers & HighlightLayer) {
        // isShadow is not asked here, so highlighted elements still take part in a ground shadow.
        DrawStreams(viewpoint, QRTHighlightedInDepth, QRTHighlighted, isSkipped);
        if (isMain)
            DrawAdvancedHighlight(_advancedHighlight);
    }
}

/// Depths alone, as a light sees the scene.
void QRTDrawRender::DrawZ(QRT3DViewpoint& viewpoint)
{
    if (!_stateMachine)
        return;
    const list<QRTPooledDisplayList>& displayLists = viewpoint.GetFilledDisplayList();
    _stateMachine->PushAttrib(EveryAttribute);
    _stateMachine->SetLighting(0);
    _stateMachine->SetBlend(0);
    _stateMachine->SetDepthTest(1);
    // The depths are the whole result of this pass, so writing them must be on whatever was set
    // before.
    _stateMachine->DepthMask(1);
    _stateMachine->ColorMask(0, 0, 0, 0);
    DrawDLL(displayLists, QRTLights);
    // A closed solid needs one side of its faces; surfaces are open and can be seen from both
    // sides, so culling is off for them.
    _stateMachine->SetCullFace(1);
    DrawDLL(displayLists, QRTSolids);
    _stateMachine->SetCullFace(0);
    DrawDLL(displayLists, QRTSurfaces);
    _stateMachine->PopAttrib();
}

/// One side of a plane as it is, and the lines of the other one, through which the eye looks.
void QRTDrawRender::DrawSeeThru(QRT3DViewpoint& viewpoint)
{
    const QRTMathPlane* const plane = _support->GetSeeThruPlane();
    if (!plane)
        return;
    const QRTMathPointf origin(plane->GetOrigin());
    const QRTMathVectorf normal(plane->GetNormal()), back = normal * -1.f;
    // Drops the plane together with the viewport held for it. The member is emptied before the
    // release, so that it does not go on pointing to an object that may be gone.
    const auto forgetPlane = [this] {
        SetClippingPlanes(0, nullptr, nullptr, 0);
        if (_clippingViewport)
            std::exchange(_clippingViewport, nullptr)->Release();
    };
    SetClippingPlanes(1, origin.Data(), normal.Data(), 0);
    DrawStreams(viewpoint, QRTLights, QRTTransparent);

    // The first plane has to go before the opposite one is set: with normal (0, 0, 1), the second
    // half is clipped with (0, 0, -1).
    forgetPlane();
    SetClippingPlanes(1, origin.Data(), back.Data(), 0);
    if (_viewport3D && _clippingViewport)
        *_viewport3D = *_clippingViewport;

    const float white[] = {1, 1, 1, 1};
    constexpr float SeeThrough = 0.7f;
    auto* const glass = new QRTGraphicMaterial(white, white, white, 1, 1, 1, 1, SeeThrough, 0);
    // Held by a reference of its own while it is current. The former material comes back before
    // that reference is dropped, so that _currentMaterial does not point to a destroyed one.
    glass->AddReference();
    QRTGraphicMaterial* const former = _currentMaterial;
    SetCurrentMaterial(glass);
    // Under the lock elements cannot bring their own material, so the whole stream looks like
    // glass.
    LockMaterialChg(1);
    DrawStream(viewpoint, QRTInDepth);
    UnlockMaterialChg();
    SetCurrentMaterial(former);
    glass->SubReference();
    glass->Destroy();
    // The opposite plane is still set, so these streams too show the far half alone.
    DrawStreams(viewpoint, QRTHiddenEdges, QRTHighlighted);
    forgetPlane();
}

void QRTDrawRender::DrawShadowInScene(QRT3DViewpoint& viewpoint)
{
    if (!_blendingShadowMaterial || !_stateMachine)
        return;
    const list<QRTPooledDisplayList>& displayLists = viewpoint.GetFilledDisplayList();
    _stateMachine->PushAttrib(EveryAttribute);
    // Lights are set up before the shadow material is put in place and locked.
    DrawDLL(displayLists, QRTLights);
    SetCurrentMaterial(_blendingShadowMaterial);
    BindShaderShadowTexture();
    LockMaterialChg(1);
    _stateMachine->SetCullFace(1);
    DrawDLL(displayLists, QRTSolids);
    _stateMachine->SetCullFace(0);
    DrawDLL(displayLists, QRTSurfaces);
    // Glass receives the shadow as well, unlike in DrawZ, where it leaves no depth.
    DrawDLL(displayLists, QRTTransparent);
    _stateMachine->SetCullFace(1);
    // The lock is lifted before the default material is set, which it would hold off; popping the
    // attributes last also puts culling back as it was.
    UnlockMaterialChg();
    UnbindShaderShadowTexture();
    ResetDefaultFxMaterial();
    SetCurrentMaterial(_defaultMaterial);
    _stateMachine->PopAttrib();
}
