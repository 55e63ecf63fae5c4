/*
 * Keeps the modes of a support and gives plain bodies to the methods that depend on a driver. Most
 * modes are just stored, but a change of occlusion or sprites also marks the tree of passes as
 * due, so that it is built again before a later picture. That mark can't change while the lock
 * count isn't 0. The plain bodies do nothing or answer null, 0 or failure, except that SetContext
 * answers 1, so code shared by all supports can call them.
 */
#include "card/QRTVisuContext.h"
#include "card/QRTVisuTexture.h"
#include "foundation/QRTRepPath.h"
#include "frames/QRTPassContainer.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <numeric>

// Modes that stand for themselves, and what drivers give a meaning.

void QRTSupport::SetStereoMode(int mode, float value)
{
    _modes.stereo = mode;
    _modes.stereoValue = value;
}

void QRTSupport::GetStereoMode(int* mode, float* value) const
{
    // Both or neither: if one pointer is null, the other value isn't written either.
    if (!mode || !value)
        return;
    *mode = _modes.stereo;
    *value = _modes.stereoValue;
}

/// Small pictures and those for two eyes aren't worth the maps.
short QRTSupport::GetOcclusionMode() const
{
    constexpr float LeastSize = 128;
    // A support of 100 by 600 gets 0 because of its width, one of 128 by 128 gets the stored mode.
    // The stored mode isn't changed, so it counts again once the support is large enough and
    // stereo is off.
    return _modes.stereo || _size.width < LeastSize || _size.height < LeastSize ? 0 : _modes.occlusion;
}

void QRTSupport::SetOcclusionMode(short mode)
{
    // Compares with the stored mode, not with what GetOcclusionMode answers, and spares a new tree
    // when nothing changes.
    if (mode == _modes.occlusion)
        return;
    _modes.occlusion = mode;
    SetUpdatePassAlgoFlag(1);
}

void QRTSupport::SetLogicalOperation(int operation)
{
    _modes.logicalOperation = operation;
}

void QRTSupport::Set2DLayoutPrintMode(int mode)
{
    // Mode 0 gives layer -1, mode 1 gives 5 and mode 2 gives 6; with another mode the layer stays
    // as it was.
    constexpr int Layers[] = {-1, 5, 6};
    if (0 <= mode && mode < 3)
        _modes.displayLayer = Layers[mode];
}

int QRTSupport::GetNbJitteringSamples() const
{
    // A stored count of 0 becomes 1, so a caller can loop over the samples or divide by them.
    return std::max(_modes.jitteringSamples, 1);
}

int QRTSupport::Is_Super_Sampling_FSAA(int& samples) const
{
    // The count as it is stored, which may be 0 here, unlike in GetNbJitteringSamples.
    samples = _modes.jitteringSamples;
    return Is_Super_Sampling_FSAA();
}

int QRTSupport::GetFullScreenParameter(int* a, int* b, int* c, int* d) const
{
    if (!a || !b || !c || !d)
        return 0;
    *a = _modes.fullScreen[0];
    *b = _modes.fullScreen[1];
    *c = _modes.fullScreen[2];
    *d = _modes.fullScreen[3];
    // The four values are written in any case; the answer is 1 only if the last two aren't 0. So
    // 0, 0, 800, 600 gives 1, and 0, 0, 800, 0 gives 0.
    return *c && *d;
}

void QRTSupport::SetFullScreenParameter(int a, int b, int c, int d)
{
    _modes.fullScreen[0] = a;
    _modes.fullScreen[1] = b;
    _modes.fullScreen[2] = c;
    _modes.fullScreen[3] = d;
}

void QRTSupport::ActivateSprites(int on)
{
    if (on == _sprites.isOn)
        return;
    _sprites.isOn = on;
    _sprites.mustUpdateMaps = 1;
    SetUpdatePassAlgoFlag(1);
    EmptySprites();
}

void QRTSupport::SetSpritesList(list<QRTRepPath>& paths)
{
    // The former paths are released first, so the swap hands the caller an empty list. The support
    // takes over the references in the caller's list and releases them at the next reset.
    ResetSpritesList();
    _sprites.paths.Swap(paths);
}

void QRTSupport::ResetSpritesList()
{
    // Must come before RemoveAll, after which the pointers are gone and their references couldn't
    // be given back.
    for (QRTRepPath* path : _sprites.paths)
        path->Release();
    _sprites.paths.RemoveAll();
}

void QRTSupport::GetOcclusionMaps(float** size128, float** size64, float** size32, float** size16, float** size8)
{
    constexpr int Sides[] = {128, 64, 32, 16, 8};
    constexpr float NothingNearer = 1;
    // Made and filled with 1 at the first call only; later calls answer the same memory with what
    // has been written to it since. All five maps share one block of 16384 + 4096 + 1024 + 256 +
    // 64 = 21824 floats.
    if (_occlusionMaps.empty()) {
        const auto addSquare = [](int sum, int side) { return sum + side * side; };
        _occlusionMaps.assign(std::accumulate(std::begin(Sides), std::end(Sides), 0, addSquare), NothingNearer);
    }
    float** const maps[] = {size128, size64, size32, size16, size8};
    // The maps start at 0, 16384, 20480, 21504 and 21760. They belong to the support, so the
    // caller mustn't free them, and all five pointers must be given.
    float* next = _occlusionMaps.data();
    for (int i = 0; i < 5; ++i) {
        *maps[i] = next;
        next += Sides[i] * Sides[i];
    }
}

void QRTSupport::SetUpdatePassAlgoFlag(short on)
{
    // While the lock count isn't 0, the flag can be neither raised nor cleared.
    if (_passes.lockCount == 0)
        _passes.mustUpdate = on;
}

void QRTSupport::SwitchBack()
{
    _modes.drawsToFront = 0;
}

void QRTSupport::SwitchBackLeft()
{
    // One flag serves both eyes, so left and right do the same.
    SwitchBack();
}

void QRTSupport::SwitchBackRight()
{
    SwitchBack();
}

void QRTSupport::SwitchFront()
{
    _modes.drawsToFront = 1;
}

void QRTSupport::SwitchFrontLeft()
{
    SwitchFront();
}

void QRTSupport::SwitchFrontRight()
{
    SwitchFront();
}

// --- With the graphics context -----------------------------------------------------------------------------------------

void QRTSupport::EnableStencil()
{
    QRTVisuContext* const context = GetVisuContext();
    // Without a context or its state machine the call does nothing.
    if (context && context->GetStateMachine())
        context->GetStateMachine()->SetStencilTest(1);
}

void QRTSupport::DisableStencil()
{
    QRTVisuContext* const context = GetVisuContext();
    if (context && context->GetStateMachine())
        context->GetStateMachine()->SetStencilTest(0);
}

void QRTSupport::GrabZToTexture(int x, int y, int width, int height, QRTVisuTexture* texture)
{
    // The context has to be set before the texture is bound, and UnsetContext is called only if
    // that worked.
    if (!texture || !SetContext())
        return;
    texture->Bind(GetVisuContext());
    texture->GrabZ(x, y, width, height);
    texture->UnBind(GetVisuContext());
    UnsetContext();
}

// --- What drivers give a meaning ---------------------------------------------------------------------------------------

void QRTSupport::Clear(int, const QRTVisColorf&) {}
void QRTSupport::Clear(int) {}
void QRTSupport::Clear() {}
void QRTSupport::ClearStencil(int) {}
void QRTSupport::FilterDrawToWindow(short, short, short, short) {}
void QRTSupport::Swap() {}
void QRTSupport::SwapBackBuffer() {}
// DrawWithRender calls this on any support after a drawing render, so it needs a body even where
// there is no buffer to keep.
void QRTSupport::SaveRenderBuffer() {}
void QRTSupport::RestoreRenderBuffer() {}
void QRTSupport::SetViewportSize(int, int) {}
void QRTSupport::WriteZBuffer(int, void*) {}
void QRTSupport::RendertoPixelBuffer(int) {}
void QRTSupport::SetMultiThreadCullingMode(int) {}
void QRTSupport::DrawMapToWindow(int, float, float, float, float) {}
void QRTSupport::DrawMapToWindow(QRTVisuTexture*, float, float, float, float) {}
// ActivateSprites calls this after each change of its switch.
void QRTSupport::EmptySprites() {}
void QRTSupport::ReadSprites(int) {}
void QRTSupport::GetSprites(void**, void**) {}
void QRTSupport::UnsetContext() {}
void QRTSupport::SetShadowOffset() {}
void QRTSupport::UnsetShadowOffset() {}
void QRTSupport::DrawSpot(float, float, QRT4x4Matrix) {}

void* QRTSupport::GetContextId()
{
    return nullptr;
}

void* QRTSupport::GetLocalContextId()
{
    return nullptr;
}

void* QRTSupport::GetSupportId()
{
    return nullptr;
}

void* QRTSupport::ReadZBuffer(int)
{
    return nullptr;
}

QRTPixelImage* QRTSupport::GrabPixelImage(int, int, int, int, QRTPixelImage*, int)
{
    return nullptr;
}

QRTPixelImage* QRTSupport::GrabPixelZImage(int, int, int, int, QRTTexturePixelImage*, int)
{
    return nullptr;
}

QRTVisuContext* QRTSupport::GetVisuContext()
{
    // May be null, which EnableStencil and DisableStencil test for.
    return _visuContext;
}

HRESULT QRTSupport::GivePBuffer(int&, int&)
{
    // The two arguments are left untouched, so they mean nothing after this failure.
    return E_FAIL;
}

short QRTSupport::SetContext()
{
    // Not 0, which tells callers such as GrabZToTexture to go on.
    return 1;
}

unsigned QRTSupport::PolyhedralHLR()
{
    return 0;
}
