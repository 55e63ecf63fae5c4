/*
 * Passes modes, quality, lights and materials on to the window, and does without when there is
 * none: setters then do nothing to it and getters return zero or null. The viewer's own state
 * keeps what it must answer for itself, namely the outline mode, the full screen flag, both
 * qualities and up to two lights. Those lights belong to the viewer: SetLightSourceReps puts them
 * into the main 3D viewpoint and destroys the ones they replace, UpdateLights adds them to main 3D
 * viewpoints, and EndLights destroys them.
 */
#include "looks/QRTNeonMap.h"
#include "looks/ViewModes.h"
#include "renders/QRTLightSourceCountRender.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "support/QRTClusterEngine.h"
#include "viewers/ViewerState.h"

#include <algorithm>
#include <utility>

// The looks of a viewer: most of them are its window's.

using namespace QRTInternal;

// --- Modes -------------------------------------------------------------------------------------------------------------

void QRTVizViewer::SetViewMode(int bits, int on)
{
    if (_state->window)
        _state->window->SetViewMode(bits, on);
    // Sent even without a window. SetMesh, SetEdge and the like go straight to the window, so
    // listeners hear nothing of those.
    GetCallbackManager()->DispatchCallbacks(VIEWER_VIEWMODE_CHANGED());
}

int QRTVizViewer::ViewMode(int mask) const
{
    return _state->window ? _state->window->ViewMode(mask) : 0;
}

void QRTVizViewer::SetMesh(int on)
{
    if (_state->window)
        _state->window->SetViewMode(Shading, on);
}

void QRTVizViewer::SetEdge(int on)
{
    if (_state->window)
        _state->window->SetViewMode(Edges, on);
}

void QRTVizViewer::SetOutLine(int on)
{
    if (_state->window)
        _state->window->SetViewMode(Outlines, on);
}

void QRTVizViewer::SetMaterialRep(int on)
{
    if (_state->window)
        _state->window->SetViewMode(Materials, on);
}

void QRTVizViewer::SetHLR(int on)
{
    if (_state->window)
        _state->window->SetViewMode(WithoutHidden, on);
}

void QRTVizViewer::SetOutlineMode(int mode)
{
    // The viewer keeps this itself, so it holds without a window too; nothing is redrawn here.
    _state->looks.outlineMode = mode;
}

int QRTVizViewer::GetOutlineMode() const
{
    return _state->looks.outlineMode;
}

void QRTVizViewer::SetTransparencyMode(int mode)
{
    if (_state->window)
        _state->window->SetTransparencyMode(mode);
}

int QRTVizViewer::GetTransparencyMode() const
{
    return _state->window ? _state->window->GetTransparencyMode() : 0;
}

void QRTVizViewer::SetAntiAliasingMode(int mode)
{
    if (_state->window)
        _state->window->SetAntiAliasingMode(mode);
}

int QRTVizViewer::GetAntiAliasingMode() const
{
    return _state->window ? _state->window->GetAntiAliasingMode() : 0;
}

void QRTVizViewer::SetStereoMode(int mode, float value)
{
    if (_state->window)
        _state->window->SetStereoMode(mode, value);
    Draw();
}

void QRTVizViewer::GetStereoMode(int* mode, float* value) const
{
    // The outputs are filled together or not at all: one null pointer, or no window, leaves the
    // other untouched.
    if (_state->window && mode && value)
        _state->window->GetStereoMode(mode, value);
}

void QRTVizViewer::SetPolygonDrawingMode(int mode)
{
    if (_state->window)
        _state->window->SetPolygonDrawingMode(mode);
}

void QRTVizViewer::SetLogicalOperation(int operation)
{
    if (_state->window)
        _state->window->SetLogicalOperation(operation);
}

void QRTVizViewer::SetOcclusionMode(int mode)
{
    // The window takes a short, so the mode has to fit into one.
    if (_state->window)
        _state->window->SetOcclusionMode(static_cast<short>(mode));
}

int QRTVizViewer::GetOcclusionMode() const
{
    return _state->window ? _state->window->GetOcclusionMode() : 0;
}

void QRTVizViewer::ActivateSprites(int on)
{
    if (_state->window)
        _state->window->ActivateSprites(on);
    Draw();
}

int QRTVizViewer::AreSpritesActivated() const
{
    return _state->window ? _state->window->AreSpritesActivated() : 0;
}

void QRTVizViewer::EmptySprites()
{
    if (_state->window)
        _state->window->EmptySprites();
}

void QRTVizViewer::SetFullScreen(int on)
{
    // Kept whether or not there is a cluster engine to act on it, so IsFullScreen tells what was
    // asked for, not what the screen shows.
    _state->looks.isFullScreen = on;
    if (QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine(); engine && _state->window)
        engine->SetFullScreen(_state->window.Get(), on);
}

int QRTVizViewer::IsFullScreen() const
{
    return _state->looks.isFullScreen;
}

QRTVizDisplayContext* QRTVizViewer::GetDisplayContext() const
{
    return _state->window ? _state->window->GetDisplayContext() : nullptr;
}

void QRTVizViewer::SetDisplayContext(QRTVizDisplayContext* context)
{
    if (_state->window)
        _state->window->SetDisplayContext(context);
}

void QRTVizViewer::GetLinetypeTable(int counts[7], float lengths[7][16]) const
{
    if (_state->window)
        _state->window->GetLinetypeTable(counts, lengths);
}

// --- Quality -----------------------------------------------------------------------------------------------------------

void QRTVizViewer::SetStaticQuality(float sag, int pixels)
{
    // Remembered first, so that GetStaticQuality answers the same with or without a window.
    _state->looks.atRest = {sag, pixels};
    if (!_state->window)
        return;
    _state->window->SetSagPrecision(sag);
    _state->window->SetCullingPrecision(pixels);
}

void QRTVizViewer::GetStaticQuality(float& sag, int& pixels) const
{
    sag = _state->looks.atRest.sag;
    pixels = _state->looks.atRest.pixels;
}

void QRTVizViewer::SetDynamicQuality(float sag, int pixels)
{
    // Unlike the quality at rest, this is only remembered and does not reach the window from here.
    _state->looks.inMotion = {sag, pixels};
}

void QRTVizViewer::GetDynamicQuality(float& sag, int& pixels) const
{
    sag = _state->looks.inMotion.sag;
    pixels = _state->looks.inMotion.pixels;
}

// --- Lights and materials ----------------------------------------------------------------------------------------------

void QRTVizViewer::SetLightSourceReps(QRT3DLightSourceRep* first, QRT3DLightSourceRep* second)
{
    // A single light always takes the first place: (null, B) becomes (B, null).
    if (!first)
        std::swap(first, second);
    QRT3DLightSourceRep* const lights[] = {first, second};
    for (QRT3DLightSourceRep*& former : _state->looks.lights)
        if (former && former != first && former != second) {
            _main3DViewpoint->RemoveRep(former);
            former->Destroy();
        }
    std::ranges::copy(lights, _state->looks.lights);
    for (QRT3DLightSourceRep* const light : lights)
        if (light) {
            light->SetBoundingElement({}); // beside the scene, whose bounds it leaves alone
            _main3DViewpoint->AddRep(light);
            light->SetApplicativeMode(1);
        }
}

void QRTVizViewer::EndLights()
{
    // Each place is emptied before its light is destroyed, so GetLightSourceReps cannot return a
    // dying light and a second call finds nothing to do.
    for (QRT3DLightSourceRep*& light : _state->looks.lights)
        if (QRT3DLightSourceRep* const own = std::exchange(light, nullptr))
            own->Destroy();
}

void QRTVizViewer::GetLightSourceReps(const QRT3DLightSourceRep*& first, const QRT3DLightSourceRep*& second) const
{
    first = _state->looks.lights[0];
    second = _state->looks.lights[1];
}

void QRTVizViewer::UpdateLights(QRT3DViewpoint* viewpoint)
{
    // Null stands for all 3D viewpoints of the window. The method calls itself once for each, and
    // the test of Is3D is what makes the cast valid.
    if (!viewpoint) {
        if (_state->window)
            for (QRTViewpoint* const shown : _state->window->GetListOfViewpoint())
                if (shown->Is3D())
                    UpdateLights(static_cast<QRT3DViewpoint*>(shown));
        return;
    }
    // Other 3D viewpoints are passed over and get no lights from the viewer.
    if (viewpoint->IsMain3DViewpoint())
        for (QRT3DLightSourceRep* const light : _state->looks.lights)
            viewpoint->AddRep(light);
}

void QRTVizViewer::SetLightSourceTexture()
{
    // The plain pointer is needed again at the end for the direction of the light; neon stays in
    // scope until then.
    auto* const map = new QRTNeonMap;
    const HeldMaterial neon(map);
    if (_state->window) {
        float own, ignored;
        // Only the first of the three properties is used, for the diffuse and ambient coefficients
        // alike; the other two go into a variable that nobody reads.
        _state->window->GetDefaultMaterialProperties(own, ignored, ignored);
        neon->SetCoefficient(QRTDiffuseCoefficient, own);
        neon->SetCoefficient(QRTAmbientCoefficient, own);
        _state->window->SetGraphicMaterial(neon.Get());
    }
    // The null in second place makes this the only light: the viewer's former ones are destroyed
    // in the call.
    SetLightSourceReps(
        QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfEye, QRTMathPointf(), map->GetDirection(), 180),
        nullptr);
}

void QRTVizViewer::UpdateActiveLightSource()
{
    if (!_state->window)
        return;
    // Must come before the drawing below, which goes through the main 3D reps afresh; after it,
    // the reset would undo the result.
    _state->window->ResetLight();
    QRTLightSourceCountRender render(*_state->window);
    _main3DViewpoint->GetBag().Draw(render, 0);
}

void QRTVizViewer::SetGlobalAmbientLight(float red, float green, float blue)
{
    if (_state->window)
        _state->window->SetGlobalAmbientLight(red, green, blue);
}

void QRTVizViewer::GetGlobalAmbientLight(float* red, float* green, float* blue) const
{
    if (_state->window)
        _state->window->GetGlobalAmbientLight(red, green, blue);
}

void QRTVizViewer::SetAmbientActivation(unsigned on)
{
    if (_state->window)
        _state->window->SetAmbientActivation(on);
}

void QRTVizViewer::SetDefaultMaterialProperties(float ambient, float diffuse, float specular)
{
    if (_state->window)
        _state->window->SetDefaultMaterialProperties(ambient, diffuse, specular);
}

void QRTVizViewer::SetTexture(QRTGraphicMaterial* material)
{
    if (_state->window)
        _state->window->SetGraphicMaterial(material);
}

QRTGraphicMaterial* QRTVizViewer::GetTexture() const
{
    // Null without a window, so callers have to check before they use the material.
    return _state->window ? _state->window->GetGraphicMaterial() : nullptr;
}

void QRTVizViewer::ResetTexture()
{
    if (_state->window)
        _state->window->ResetGraphicMaterial();
}
