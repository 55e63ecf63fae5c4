/*
 * Applies an effect to a texture that is found in the frame by its name, by drawing with it and
 * copying the picture back into the same texture. By default one face is drawn that covers the
 * whole texture; CoverPicture builds it anew when the size changes. Subclasses may replace the
 * render or the viewpoints, and prepare each iteration. Execute culls once, draws as often as
 * asked, and then takes the texture out of the frame.
 */
#include "effects/QRTPassPostEffect.h"

#include "card/QRTVisuTexture.h"
#include "frames/QRTFrameData.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "looks/QRTVisEffectResourceCache.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <memory>

using namespace QRTInternal;

// The count is kept from 1 to 100, so 0 becomes 1 and 250 becomes 100. SetIterationCount cuts only
// the upper end.
QRTPassPostEffect::QRTPassPostEffect(const char* texture, const char* effectFile, unsigned iterations,
                                     QRTSupport* support, const char* name)
    : QRTPass(support, name),
      _texture(texture),
      _file(effectFile),
      _iterations(std::clamp(iterations, 1u, MostIterations)),
      _view(QRTMake<QRT3DViewpoint>())
{
    // The destructor has the matching RemoveUser, so both must run even for a pass without a
    // support.
    QRTVisEffectResourceCache::AddUser();
    _view->SetProjectionType(QRTParallelProjection);
    if (support) {
        _toLock.Append(QRTVisualizationResource::Context());
        _toUnlock.Append(QRTVisualizationResource::Context());
    }
}

QRTPassPostEffect::~QRTPassPostEffect()
{
    // The effect came from the cache, so it is given up before this pass stops being a user of
    // that.
    _effect = {};
    if (_face) {
        _view->RemoveRep(_face);
        _face->Destroy();
    }
    QRTVisEffectResourceCache::RemoveUser();
}

QRTGraphicMaterial* QRTPassPostEffect::GetEffectMaterial()
{
    QRTVisEffectResourceCache* const cache = QRTVisEffectResourceCache::GetInstance();
    // The effect is loaded at the first need. While it is missing, each call tries again.
    if (!_effect && cache)
        _effect = HeldMaterial::Take(cache->GetShader(_file, 1));
    return _effect.Get();
}

/// One unit is one pixel.
void QRTPassPostEffect::CoverPicture(int width, int height)
{
    // The face is kept as long as the size stays. Both start at -1, so the first call always gets
    // past this test.
    if (width == _width && height == _height)
        return;
    if (_face) {
        _view->RemoveRep(_face);
        std::exchange(_face, nullptr)->Destroy();
    }
    _width = width;
    _height = height;
    if (width <= 0 || height <= 0)
        return;
    const float w = static_cast<float>(width), h = static_cast<float>(height);
    // The eye stands over the middle of the face and looks down on it. For a height of 600 the
    // zoom is 1/300, the inverse of half the height, so the face fills the picture from edge to
    // edge.
    _view->Set(QRTMathPointf(w / 2, h / 2, 1), QRTMathDirectionf(0, 0, -1), QRTMathDirectionf(0, 1, 0));
    _view->SetZoom(2 / h);
    const float corners[] = {0, 0, 0, w, 0, 0, w, h, 0, 0, h, 0}, normal[] = {0, 0, 1};
    // The strip holds places in the array of floats, not numbers of corners: 0, 3, 9, 6 are lower
    // left, lower right, upper left, upper right. That zigzag makes two triangles that fill the
    // rectangle.
    const int strip[] = {0, 3, 9, 6}, length = 4;
    auto* const face = new QRT3DPlanarFaceGP(corners, 12, normal, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr,
                                             nullptr, 0, QRTViz3DFaceVertexBuffer::CopyVertices);
    auto* const look = new QRTGraphicAttributeSet;
    look->SetType(QRTGraphicAttributeSet::SurfaceType);
    _face = QRTSurfacicRep::CreateRep();
    _face->AddGeomFace(face, look);
    // The radius is half the diagonal: 500 for a picture of 800 by 600.
    _face->SetBoundingElement(QRT3DBoundingSphere({w / 2, h / 2, 0}, std::hypot(w, h) / 2, 0));
    if (QRTGraphicMaterial* const effect = GetEffectMaterial()) {
        _face->SetGraphicMaterial(effect);
        _face->SetMaterialInheritance(1);
    }
    _view->AddRep(_face);
}

QRTDrawRender* QRTPassPostEffect::CreateDrawRender(QRTFrameData*)
{
    QRTDrawRender* const render = _support ? _support->CreateDrawingRender() : nullptr;
    if (render)
        render->SetRenderMode(QRTDrawRender::PostEffect);
    return render;
}

void QRTPassPostEffect::AddViewpoints(::list<QRTViewpoint>& views, QRTFrameData*)
{
    // Execute releases all views in the list at its end, so the pass must add a reference to keep
    // its own.
    _view->AddRef();
    views.Append(_view.Get());
}

bool QRTPassPostEffect::HasTexture(QRTFrameData& frame) const
{
    QRTVisuTexture* lent = nullptr;
    frame.GetVisuTexture(_texture, lent);
    // The frame hands out a reference of its own with the texture; Take adopts it, and it is
    // released right after the test.
    return QRTRef<QRTVisuTexture>::Take(lent).Get() != nullptr;
}

void QRTPassPostEffect::Execute(QRTFrameData* frame)
{
    constexpr int Modes = QRTViewMode::Shading | QRTViewMode::Materials;
    constexpr char DeclaredName[] = "advancedEffectOnTexture";
    QRTGraphicMaterial* const effect = _support && frame ? GetEffectMaterial() : nullptr;
    QRTVisuTexture* lent = nullptr;
    if (effect)
        frame->GetVisuTexture(_texture, lent);
    const auto texture = QRTRef<QRTVisuTexture>::Take(lent);
    QRTVisuContext* const context = texture ? _support->GetVisuContext() : nullptr;
    if (!context || !_support->SetContext())
        return;
    int width, height;
    texture->GetDimension(width, height);
    CoverPicture(width, height);
    float wholeWidth, wholeHeight; // the texture may be of a part
    _support->GetWidthAndHeight(wholeWidth, wholeHeight);
    effect->setParameterColor(effect->getParameter("windowSize"), wholeWidth, wholeHeight, 0, 0);

    ::list<QRTViewpoint> views;
    AddViewpoints(views, frame);
    // Viewpoints of a subclass show the scene and need the size of the whole picture. The pass's
    // own face is as large as the texture and needs that size instead.
    const bool areOfScene = !views.IsEmpty() && views[0] != _view.Get(); // a tile shows a part of them
    const auto prepare = [&](QRTRender& render) {
        render.SetWidthAndHeight(areOfScene ? wholeWidth : static_cast<float>(width),
                                 areOfScene ? wholeHeight : static_cast<float>(height));
        render.SetGPUStorageManager(frame->GetGPUStorageManager());
        render.SetTexturesStorageManager(frame->GetTexturesStorageManager());
        render.SetViewMode(QRTViewMode::FormOfView, 0);
        render.SetViewMode(Modes, 1);
    };
    // The culling fills the display lists of the views, and all iterations below draw from them.
    if (const std::unique_ptr<QRTCullingRender> culling(_support->CreateCullingRender()); culling) {
        prepare(*culling);
        culling->Draw(views, 0, 0);
    }
    if (const std::unique_ptr<QRTDrawRender> render(CreateDrawRender(frame)); render) {
        prepare(*render);
        const int input = effect->getParameter("inputTexture");
        // The effect finds its input by this name, under which DeclareToFx makes the texture known
        // below. The length leaves out the closing null: 24 - 1 = 23.
        effect->setParameterString(input, DeclaredName, sizeof DeclaredName - 1);
        texture->Bind(context);
        texture->DeclareToFx(DeclaredName, context);
        // The grab at the end of each round overwrites the input, so the next round works on the
        // result of the last one. Three iterations apply the effect three times over.
        for (unsigned i = 0; i < _iterations; ++i) {
            PrepareIteration(static_cast<int>(i), frame);
            render->Draw(views, 0, 0);
            texture->Bind(context);
            texture->GrabRGBA(0, 0, width, height);
            texture->UnBind(context);
        }
        // The effect lives on in this pass, so it must not keep the name of a texture that is no
        // longer declared.
        texture->RemoveFromFx();
        effect->setParameterString(input, "", 0);
    }
    _support->ResetDL(views);
    for (QRTViewpoint* view : views)
        view->Release();
    // Only the entry in the frame goes; the local reference holds the texture until the end of
    // this method.
    frame->RemoveVisuTexture(_texture);
    _support->UnsetContext();
}
