#include "support/QRTSupport.h"

#include "foundation/QRTColorMap.h"
#include "foundation/QRTGraphicMaterial.h"
#include "foundation/QRTRepPath.h"
#include "mathematics/QRTMathPlane.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTPassContainer.h"
#include "support/QRTVizDisplayContext.h"
#include "support/l_QRTSupport.h"
#include "tessellation/QRTVizGetValidViewerViewMode.h"
#include "viewpoints/QRTViewpoint.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <numeric>
#include <utility>

QRTCharacterFont* QRTSupport::_characterFont = nullptr;
int QRTSupport::_MaxNbLight = 0;

namespace {

constexpr unsigned BackgroundEntry = 254; // of the colour map
constexpr int SeeThruView = 11;
constexpr int HiddenLineView = 0x10, WireframeView = 0x80; // bits of a view mode

void Hold(QRTGraphicMaterial*& held, QRTGraphicMaterial* material)
{
    if (material)
        material->AddReference();
    if (QRTGraphicMaterial* const former = std::exchange(held, material)) {
        former->SubReference();
        former->Destroy();
    }
}

void CopyPlane(std::unique_ptr<QRTMathPlane>& own, const QRTMathPlane& plane)
{
    own = std::make_unique<QRTMathPlane>(plane);
}

std::unique_ptr<QRTMathPlane> CopyOf(const std::unique_ptr<QRTMathPlane>& plane)
{
    return plane ? std::make_unique<QRTMathPlane>(*plane) : nullptr;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTSupport::QRTSupport(int width, int height, const void* display)
    : _display(display),
      _size{static_cast<float>(width), static_cast<float>(height)},
      _light{.viewerMode = QRTGetLightViewerMode(), .materialProperties = {1, 1, std::bit_cast<float>(0x3F160008)}},
      _colorMap(std::make_unique<QRTColorMap>()),
      _letter(new l_QRTSupport(*this))
{
    ComputeVideoSize();
}

QRTSupport::QRTSupport(const QRTSupport& other)
    : QRTCallbackManager(other),
      _display(other._display),
      _viewpoints(other._viewpoints),
      _size(other._size),
      _precision(other._precision),
      _modes(other._modes),
      _2DMode{other._2DMode.type, CopyOf(other._2DMode.plane)},
      _clipping(other._clipping),
      _clippingBox(other._clippingBox),
      _light(other._light),
      _lineTypes(other._lineTypes),
      _colorMap(std::make_unique<QRTColorMap>(*other._colorMap)),
      _letter(new l_QRTSupport(*this))
{
    for (QRTViewpoint* viewpoint : _viewpoints)
        viewpoint->AddRef();
    _size.scaleX = _size.scaleY = 1;
    const Modes usual;
    _modes.stereo = usual.stereo;
    _modes.stereoValue = usual.stereoValue;
    _modes.occlusion = usual.occlusion;
    _light.count = 0;
    _sprites.isOn = other._sprites.isOn;
    SetDisplayContext(other._displayContext);
    SetGraphicMaterial(other._material);
}

QRTSupport::~QRTSupport()
{
    for (QRTViewpoint* viewpoint : _viewpoints)
        viewpoint->Release();
    ResetSpritesList();
    ResetGraphicMaterial();
    SetDefaultFxMaterial(nullptr);
    SetDisplayContext(nullptr);
    _letter->Release();
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTSupport::AddViewpoint(QRTViewpoint* viewpoint, int afterEqual)
{
    if (!viewpoint || _viewpoints.Contains(viewpoint))
        return;
    _viewpoints.Append(viewpoint);
    const int priority = viewpoint->GetPriority();
    for (int i = _viewpoints.Size() - 1; i > 0; --i) {
        const int before = _viewpoints[i - 1]->GetPriority();
        if (before < priority || (before == priority && afterEqual))
            break;
        _viewpoints.Replace(i, _viewpoints[i - 1]);
        _viewpoints.Replace(i - 1, viewpoint);
    }
}

void QRTSupport::RemoveViewpoint(QRTViewpoint* viewpoint)
{
    if (!viewpoint)
        return;
    _viewpoints.RemoveItem(viewpoint);
    viewpoint->Modify();
}

void QRTSupport::InitViewpoints()
{
    for (QRTViewpoint* viewpoint : _viewpoints)
        if (!viewpoint->IsInitDone())
            viewpoint->Reframe(_size.width, _size.height, _size.pixelsPerMillimetre, _size.pixelRatio);
}

void QRTSupport::ResetDL(const list<QRTViewpoint>& viewpoints)
{
    for (QRTViewpoint* viewpoint : viewpoints) {
        for (QRTPooledDisplayList* displayList : viewpoint->GetFilledDisplayList())
            QRTPooledDisplayList::GiveBack(displayList);
        viewpoint->ResetFilledDisplayListList();
    }
}

QRTCharacterFont* QRTSupport::GetCharacterFont() const
{
    return _characterFont;
}

// --- Size ------------------------------------------------------------------------------------------------------------

void QRTSupport::GetWidthAndHeight(float& width, float& height) const
{
    width = _size.width;
    height = _size.height;
}

void QRTSupport::SetWidthAndHeight(float width, float height)
{
    _size.width = width;
    _size.height = height;
}

void QRTSupport::GetScale(float& x, float& y) const
{
    x = _size.scaleX;
    y = _size.scaleY;
}

void QRTSupport::SetScale(float x, float y)
{
    _size.scaleX = x;
    _size.scaleY = y;
}

void QRTSupport::ComputeVideoSize()
{
    constexpr float UsualPixelsPerMillimetre = 3.6f;
    _size.pixelsPerMillimetre = UsualPixelsPerMillimetre;
    _size.pixelRatio = 1;
}

// --- View mode ---------------------------------------------------------------------------------------------------------

int QRTSupport::ViewMode(int mask) const
{
    return (_seeThru.isOn ? SeeThruView : _modes.view) & mask;
}

void QRTSupport::SetViewMode(int mode, int flags)
{
    const int former = _modes.view;
    _modes.view = QRTVizGetValidViewerViewMode(mode, flags, former);
    _modes.formerView = former;
    if ((_modes.view ^ former) & HiddenLineView)
        SetUpdatePassAlgoFlag(1);
    _modes.polygon = !_seeThru.isOn && _modes.view & WireframeView;
}

void QRTSupport::SetSeeThruPlane(const QRTMathPlane* plane)
{
    if (plane)
        CopyPlane(_seeThru.plane, *plane);
}

void QRTSupport::Set2DMode(QRTVis2DModeType type)
{
    _2DMode.type = type;
    if (type == QRT2DModeOff)
        _2DMode.plane.reset();
}

void QRTSupport::Set2DModePlane(const QRTMathPlane& plane)
{
    CopyPlane(_2DMode.plane, plane);
}

void QRTSupport::FillRenderWithFilter(QRTRepRender&) {}

// --- Clipping ----------------------------------------------------------------------------------------------------------

int QRTSupport::IsClipped(float** points, float** normals, int* mode)
{
    if (!points || !normals || !mode)
        return 0;
    *points = _clipping.points;
    *normals = _clipping.normals;
    *mode = _clipping.mode;
    return _clipping.count;
}

void QRTSupport::AddClippingPlane(int count, const float* points, const float* normals, int mode)
{
    if (count < 0 || count > MostClippingPlanes)
        return;
    _clipping.count = count;
    _clipping.mode = mode;
    if (points && normals) {
        std::copy_n(points, 3 * count, _clipping.points);
        std::copy_n(normals, 3 * count, _clipping.normals);
    }
}

void QRTSupport::RemoveClippingPlane()
{
    _clipping.count = 0;
}

void QRTSupport::GetBoxPointAndNormal(QRTMathPointf** points, QRTMathDirectionf** normals)
{
    *points = _clippingBox.points;
    *normals = _clippingBox.normals;
}

void QRTSupport::SetBoxPointAndNormal(int count, const float* points, const float* normals)
{
    _clippingBox.count = count == MostClippingPlanes ? count : 0;
    for (int i = 0; i < _clippingBox.count; ++i) {
        _clippingBox.points[i] = QRTMathPointf(points + 3 * i);
        _clippingBox.normals[i] = QRTMathDirectionf::Stored(normals[3 * i], normals[3 * i + 1], normals[3 * i + 2]);
    }
}

// --- Colours and lights ------------------------------------------------------------------------------------------------

void QRTSupport::SetBackgroundColor(float red, float green, float blue)
{
    _colorMap->SetColor(BackgroundEntry, red, green, blue);
}

void QRTSupport::GetBackgroundColor(float* red, float* green, float* blue) const
{
    _colorMap->GetColor(BackgroundEntry, red, green, blue);
}

void QRTSupport::SetGlobalAmbientLight(float red, float green, float blue)
{
    _light.ambient[0] = red;
    _light.ambient[1] = green;
    _light.ambient[2] = blue;
}

void QRTSupport::GetGlobalAmbientLight(float* red, float* green, float* blue) const
{
    if (!red || !green || !blue)
        return;
    *red = _light.ambient[0] * _light.isAmbientOn;
    *green = _light.ambient[1] * _light.isAmbientOn;
    *blue = _light.ambient[2] * _light.isAmbientOn;
}

void QRTSupport::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    Hold(_material, material);
}

void QRTSupport::SetDefaultFxMaterial(QRTGraphicMaterial* material)
{
    Hold(_defaultFxMaterial, material);
}

void QRTSupport::GetDefaultMaterialProperties(float& a, float& b, float& c) const
{
    a = _light.materialProperties[0];
    b = _light.materialProperties[1];
    c = _light.materialProperties[2];
}

void QRTSupport::SetDefaultMaterialProperties(float a, float b, float c)
{
    _light.materialProperties[0] = a;
    _light.materialProperties[1] = b;
    _light.materialProperties[2] = c;
}

// --- Lines -------------------------------------------------------------------------------------------------------------

void QRTSupport::SetDisplayContext(QRTVizDisplayContext* context)
{
    if (context)
        context->AddRef();
    if (QRTVizDisplayContext* const former = std::exchange(_displayContext, context))
        former->Release();
}

void QRTSupport::GetLinetypeTable(int counts[7], float lengths[7][16]) const
{
    std::copy_n(_lineTypes.counts, 7, counts);
    std::copy_n(&_lineTypes.lengths[0][0], 7 * 16, &lengths[0][0]);
}

void QRTSupport::SetLinetypeTable(const int counts[7], const float lengths[7][16])
{
    std::copy_n(counts, 7, _lineTypes.counts);
    std::copy_n(&lengths[0][0], 7 * 16, &_lineTypes.lengths[0][0]);
}

// --- Other modes -------------------------------------------------------------------------------------------------------

void QRTSupport::SetStereoMode(int mode, float value)
{
    _modes.stereo = mode;
    _modes.stereoValue = value;
}

void QRTSupport::GetStereoMode(int* mode, float* value) const
{
    if (!mode || !value)
        return;
    *mode = _modes.stereo;
    *value = _modes.stereoValue;
}

/// Small pictures and those for two eyes aren't worth the maps.
short QRTSupport::GetOcclusionMode() const
{
    constexpr float LeastSize = 128;
    return _modes.stereo || _size.width < LeastSize || _size.height < LeastSize ? 0 : _modes.occlusion;
}

void QRTSupport::SetOcclusionMode(short mode)
{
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
    constexpr int layers[] = {-1, 5, 6};
    if (0 <= mode && mode < 3)
        _modes.displayLayer = layers[mode];
}

int QRTSupport::GetNbJitteringSamples() const
{
    return std::max(_modes.jitteringSamples, 1);
}

int QRTSupport::Is_Super_Sampling_FSAA(int& samples) const
{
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
    ResetSpritesList();
    _sprites.paths.Swap(paths);
}

void QRTSupport::ResetSpritesList()
{
    for (QRTRepPath* path : _sprites.paths)
        path->Release();
    _sprites.paths.RemoveAll();
}

void QRTSupport::GetOcclusionMaps(float** size128, float** size64, float** size32, float** size16, float** size8)
{
    constexpr int sides[] = {128, 64, 32, 16, 8};
    constexpr float NothingNearer = 1;
    if (_occlusionMaps.empty()) {
        const auto addSquare = [](int sum, int side) { return sum + side * side; };
        _occlusionMaps.assign(std::accumulate(std::begin(sides), std::end(sides), 0, addSquare), NothingNearer);
    }
    float** const maps[] = {size128, size64, size32, size16, size8};
    float* next = _occlusionMaps.data();
    for (int i = 0; i < 5; ++i) {
        *maps[i] = next;
        next += sides[i] * sides[i];
    }
}

void QRTSupport::SetUpdatePassAlgoFlag(short on)
{
    if (_passes.lockCount == 0)
        _passes.mustUpdate = on;
}

void QRTSupport::SwitchBack()
{
    _modes.drawsToFront = 0;
}

void QRTSupport::SwitchBackLeft()
{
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

// --- What drivers give a meaning ---------------------------------------------------------------------------------------

void QRTSupport::Clear(int, const QRTVisColorf&) {}
void QRTSupport::Clear(int) {}
void QRTSupport::Clear() {}
void QRTSupport::ClearStencil(int) {}
void QRTSupport::EnableStencil() {}
void QRTSupport::DisableStencil() {}
void QRTSupport::FilterDrawToWindow(short, short, short, short) {}
void QRTSupport::Swap() {}
void QRTSupport::SwapBackBuffer() {}
void QRTSupport::SaveRenderBuffer() {}
void QRTSupport::RestoreRenderBuffer() {}
void QRTSupport::SetViewportSize(int, int) {}
void QRTSupport::WriteZBuffer(int, void*) {}
void QRTSupport::RendertoPixelBuffer(int) {}
void QRTSupport::SetMultiThreadCullingMode(int) {}
void QRTSupport::DrawMapToWindow(int, float, float, float, float) {}
void QRTSupport::DrawMapToWindow(QRTVisuTexture*, float, float, float, float) {}
void QRTSupport::GrabZToTexture(int, int, int, int, QRTVisuTexture*) {}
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
    return _visuContext;
}

HRESULT QRTSupport::GivePBuffer(int&, int&)
{
    return E_FAIL;
}

short QRTSupport::SetContext()
{
    return 1;
}

unsigned QRTSupport::PolyhedralHLR()
{
    return 0;
}
