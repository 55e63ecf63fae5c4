/*
 * Holds the state that decides how a support's picture looks, and answers the questions that
 * renders ask about it while they draw. Setters do more than store a value: they refresh the
 * filters derived from it, drop shadow maps that no longer fit, or ask for a new tree of passes.
 * Background colour, ambient light and material are first offered to the ambiance in force, and
 * are kept here only if it doesn't take them. The list of views stays sorted by priority as views
 * are added, and each entry stands for one reference, which the destructor releases.
 */
#include "support/QRTSupport.h"

#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "card/QRTVisuContext.h"
#include "card/QRTVisuTextureCache.h"
#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisContextFilter.h"
#include "environments/QRTVisAdvancedHighlight.h"
#include "environments/QRTVisInfiniteEnvironmentStack.h"
#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "frames/QRTPassContainer.h"
#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTVizGetValidViewerViewMode.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathPlane.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisualizationSettings.h"
#include "settings/QRTVizDisplayContext.h"
#include "support/QRTCharacterFont.h"
#include "support/l_QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <mutex>
#include <numeric>
#include <utility>

using namespace QRTInternal;

// What renders and passes read while they draw, and how a support is copied. How it is drawn stands in
// QRTSupportDrawing.cpp; its other modes in QRTSupportModes.cpp, shadows and mirrors in QRTSupportShadows.cpp, and what
// surrounds the scene in QRTSupportEnvironment.cpp.

QRTCharacterFont* QRTSupport::_characterFont = nullptr;
int QRTSupport::_MaxNbLight = 0;

namespace {

// Stands in for the stored view mode while the scene is seen through a plane; see ViewMode().
constexpr int SeeThruView = Shading | Edges | Materials;
// Any one of these bits makes FillRenderWithFilter() hand out the filter of the view mode.
constexpr int ContextualViews = WithoutLines | WithoutPlanes | WithoutPoints;

// The copy is complete before the former plane is freed, so a caller may pass back the very plane
// that a getter gave out. Pointers from earlier getter calls dangle afterwards.
void CopyPlane(std::unique_ptr<QRTMathPlane>& own, const QRTMathPlane& plane)
{
    own = std::make_unique<QRTMathPlane>(plane);
}

// No plane stays no plane. Otherwise each support gets a plane of its own, so moving one doesn't
// move the other.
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
    // Virtual, but within a constructor the version of a derived driver doesn't run yet.
    ComputeVideoSize();
    // Both constructors count a user and the destructor takes it off again. A new constructor has
    // to do the same, or the count no longer balances.
    QRTVisuTextureCache::AddUser();
}

// The tree of passes, the driver's context and the frame buffer name are not taken over: they
// start with their initial values, as in a new support.
QRTSupport::QRTSupport(const QRTSupport& other)
    : QRTCallbackManager(other),
      _display(other._display),
      _viewpoints(other._viewpoints),
      _size(other._size),
      _pace(other._pace),
      _modes(other._modes),
      _2DMode{other._2DMode.type, CopyOf(other._2DMode.plane)},
      _clipping(other._clipping),
      _cullingBox(other._cullingBox),
      _light(other._light),
      _lineTypes(other._lineTypes),
      _filters(other._filters),
      _driverData(other._driverData),
      _colorMap(std::make_unique<QRTColorMap>(*other._colorMap)),
      _letter(new l_QRTSupport(*other._letter, *this)),
      _material(other._material),
      _displayContext(other._displayContext),
      _isCardMemoryReset(other._isCardMemoryReset)
{
    // The destructors of both supports release these views, so the copy needs references of its
    // own.
    for (QRTViewpoint* viewpoint : _viewpoints)
        viewpoint->AddRef();
    _size.scaleX = _size.scaleY = 1;
    // Supplies the initial values from the declaration, so they aren't repeated here: stereo 0
    // with a value of 0.5, occlusion 0, and drawing to the back buffer.
    const Modes usual;
    _modes.stereo = usual.stereo;
    _modes.stereoValue = usual.stereoValue;
    _modes.occlusion = usual.occlusion;
    _modes.drawsToFront = usual.drawsToFront;
    // AddLight() counts up from here, so the copy must not begin with the lamps of the other
    // support.
    _light.count = 0;
    // Only the switch is taken, not the list of paths, which each support resets for itself in its
    // destructor.
    _sprites.isOn = other._sprites.isOn;
    // The filter came in with the initializers and not through SetViewModeContextualFilter(),
    // which otherwise switches the watcher on.
    if (_filters.ofViewMode)
        _letter->UseUpdateWatcher(1);
    TakeShadowsOf(other);
    if (other._highlight)
        ActivateAdvancedHighlight(1, other._highlight->GetData());
    _surroundings.TakeAllOf(other._surroundings);
    QRTVisuTextureCache::AddUser();
}

QRTSupport::~QRTSupport()
{
    _surroundings.End(); // they give the support back what was its own
    for (QRTViewpoint* viewpoint : _viewpoints)
        viewpoint->Release();
    ResetSpritesList();
    _letter->Release();
    QRTVisuTextureCache::RemoveUser();
}

/// All that its picture needs, but the views.
void QRTSupport::TakeSettingsOf(const QRTSupport& other)
{
    // The scale is the one part of the size that stays this support's own.
    const Size former = _size;
    _size = other._size;
    _size.scaleX = former.scaleX;
    _size.scaleY = former.scaleY;
    _pace.TakePrecisionOf(other._pace);
    _seeThru = {other._seeThru.isOn, CopyOf(other._seeThru.plane)};
    _2DMode = {other._2DMode.type, CopyOf(other._2DMode.plane)};
    // The filter is derived from the type and the plane, so it follows once both are in place.
    Update2DModeFilter();
    SetViewModeContextualFilter(other._filters.ofViewMode.Get());
    _clipping = other._clipping;
    _cullingBox = other._cullingBox;
    _lineTypes = other._lineTypes;
    _displayContext = other._displayContext;
    _colorMap = std::make_unique<QRTColorMap>(*other._colorMap);
    SetGraphicMaterial(other._material.Get());

    // The count belongs to the lamps added to this support. It is saved, since the assignment
    // overwrites the whole struct.
    const int lights = _light.count;
    _light = other._light;
    _light.count = lights;

    // Taken one by one, because others stay with this support, such as the mirror, the draw
    // buffer, the pixel buffer and the culling threads. A new mode that the picture depends on has
    // to be added here by hand.
    _modes.view = other._modes.view;
    _modes.polygon = other._modes.polygon;
    _modes.background3D = other._modes.background3D;
    _modes.antiAliasing = other._modes.antiAliasing;
    _modes.jitteringSamples = other._modes.jitteringSamples;
    _modes.transparency = other._modes.transparency;
    _modes.fog = other._modes.fog;
    _modes.stereo = other._modes.stereo;
    _modes.stereoValue = other._modes.stereoValue;
    _modes.occlusion = other._modes.occlusion;
    _modes.blankingPolygon = other._modes.blankingPolygon;
    _modes.displayLayer = other._modes.displayLayer;

    if (other._highlight)
        ActivateAdvancedHighlight(1, other._highlight->GetData());
    TakeShadowsOf(other);
    _surroundings.TakeAllOf(other._surroundings);
}

// --- Views -----------------------------------------------------------------------------------------------------------

void QRTSupport::AddViewpoint(QRTViewpoint* viewpoint, int afterEqual)
{
    // A view stands in the list at most once; adding it again doesn't move it, even if its
    // priority has changed.
    if (!viewpoint || _viewpoints.Contains(viewpoint))
        return;
    _viewpoints.Append(viewpoint);
    const int priority = viewpoint->GetPriority();
    // Moves the new view forward from the end until its priority fits. With priorities 1, 3, 3, 5
    // and a new 3, afterEqual puts it behind the other two, at index 3; without afterEqual it
    // passes them and lands at index 1.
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
    // The list's reference has gone to the caller, so the view still exists here. This also runs
    // for a view that wasn't in the list.
    viewpoint->Modify();
}

// Counts no references: the one on the new view must be handed in, and the one on the former goes
// back to the caller. The list isn't sorted again, so the new view needs a priority that suits the
// place, and it must not be null, as other loops here call it unchecked.
void QRTSupport::ReplaceViewpoint(QRTViewpoint* former, QRTViewpoint* viewpoint)
{
    for (int i = 0; i < _viewpoints.Size(); ++i)
        if (_viewpoints[i] == former)
            _viewpoints.Replace(i, viewpoint);
}

QRT3DViewpoint* QRTSupport::GetMain3DViewpoint() const
{
    // Should several qualify, the one with the lowest priority value wins, as the list is in
    // ascending order. The cast relies on Is3D() being asked first.
    for (QRTViewpoint* viewpoint : _viewpoints)
        if (viewpoint->Is3D() && static_cast<QRT3DViewpoint*>(viewpoint)->IsMain3DViewpoint())
            return static_cast<QRT3DViewpoint*>(viewpoint);
    return nullptr;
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
        if (!viewpoint)
            continue;
        for (QRTPooledDisplayList* displayList : viewpoint->GetFilledDisplayList())
            QRTPooledDisplayList::GiveBack(displayList);
        // Follows the loop, which still needs the entries. Without it the view would keep pointers
        // to lists that the pools may already have lent to others.
        viewpoint->ResetFilledDisplayListList();
    }
}

QRTCharacterFont* QRTSupport::GetCharacterFont() const
{
    // Null until MakeCharacterFont() has run.
    return _characterFont;
}

void QRTSupport::MakeCharacterFont()
{
    static std::mutex mutex;
    // Check and creation happen under one lock, so threads that arrive together still make a
    // single font. All supports share it, and their destructor leaves it alone.
    const std::lock_guard lock(mutex);
    if (!_characterFont)
        _characterFont = new QRTCharacterFont;
}

// --- View mode ---------------------------------------------------------------------------------------------------------

int QRTSupport::ViewMode(int mask) const
{
    // The stored mode is set aside, not overwritten, and is back once see-through ends. Until then
    // ViewMode(Edges) answers yes even if the stored mode has no edges.
    return (_seeThru.isOn ? SeeThruView : _modes.view) & mask;
}

void QRTSupport::SetViewMode(int bits, int on)
{
    const int former = _modes.view;
    _modes.view = QRTVizGetValidViewerViewMode(bits, on, former);
    // Has to come before the next line: it compares the new mode, the former one and the one
    // before that, which formerView still holds.
    ResetCardMemory(former);
    _modes.formerView = former;
    // The exclusive or leaves the bits that differ, so the passes are asked for anew both when
    // hidden parts are switched on and when they are switched off.
    if ((_modes.view ^ former) & WithoutHidden)
        SetUpdatePassAlgoFlag(1);
    // Comes out as 0 or 1, since & binds tighter than &&. It stands before the early return
    // because see-through may have been switched since the last call, and SetSeeThruMode() doesn't
    // update it.
    _modes.polygon = !_seeThru.isOn && _modes.view & Wireframe;
    if (_modes.view == former)
        return;
    _shadows.ForgetMaps(); // materials make parts see-through, and these throw no shadow
    if (auto* const ambiances = _surroundings.FindAmbiances())
        ambiances->InvalidShadows();
}

/// What lies on the graphics card was packed for the materials, or without them.
void QRTSupport::ResetCardMemory(int former)
{
    static QRTDriverSwitch mergesFaces(110), mergedThemBefore(3);
    // Switching to a mode of 0 doesn't count as leaving the materials.
    const bool hasLeft = former & Materials && !(_modes.view & Materials) && _modes.view;
    // Materials must be missing from the last two modes. Going from materials to none and straight
    // back doesn't count, as formerView still has the bit.
    const bool hasCome = _modes.view & Materials && !(former & Materials) && !(_modes.formerView & Materials);
    if (_isCardMemoryReset || (!hasLeft && !hasCome))
        return;
    QRTVisuContext* const context = GetVisuContext();
    QRTVisGPUStorageManager* const storages = context ? context->GetGPUStorageManager() : nullptr;
    // Returning here leaves _isCardMemoryReset as it was, so a later change of mode can still do
    // the reset.
    if (!storages || (DrawMenb(0) == 1 && !mergesFaces.IsOn() && !mergedThemBefore.IsOn()))
        return;
    storages->SetResetFlag(1);
    // Only the arrival of materials sets this, and from then on the check above returns early.
    // After materials have left it stays false, so their return can still cause a reset.
    _isCardMemoryReset = hasCome;
}

void QRTSupport::SetSeeThruPlane(const QRTMathPlane* plane)
{
    if (plane)
        CopyPlane(_seeThru.plane, *plane);
}

void QRTSupport::Set2DMode(QRTVis2DModeType type)
{
    _2DMode.type = type;
    // Switching the mode on again therefore needs a new plane before there is a filter.
    if (type == QRT2DModeOff)
        _2DMode.plane.reset();
    Update2DModeFilter();
}

void QRTSupport::Set2DModePlane(const QRTMathPlane& plane)
{
    CopyPlane(_2DMode.plane, plane);
    Update2DModeFilter();
}

// --- Filters -----------------------------------------------------------------------------------------------------------

/// Renders are made on many threads: they find the filter ready.
void QRTSupport::Update2DModeFilter()
{
    // Type and plane may be set in either order: the filter exists only once both are there.
    if (_2DMode.type == QRT2DModeOff || !_2DMode.plane) {
        _filters.of2DMode = nullptr;
    } else if (_filters.of2DMode) {
        _filters.of2DMode->SetPlane(*_2DMode.plane);
        _filters.of2DMode->Set2DModeType(_2DMode.type);
    } else {
        _filters.of2DMode = QRTRef<QRTVis2DModeFilter>::Take(QRTVis2DModeFilter::Create(*_2DMode.plane, _2DMode.type));
    }
}

void QRTSupport::SetViewModeContextualFilter(QRTVisContextFilter* filter)
{
    // Compares only whether there is a filter, before the old one is replaced. From none to A the
    // watcher is switched on; from A to B it is left alone, so each on is matched by one off.
    const bool isChange = !_filters.ofViewMode != !filter;
    _filters.ofViewMode = QRTRef(filter);
    if (isChange)
        _letter->UseUpdateWatcher(filter != nullptr);
}

void QRTSupport::FillRenderWithFilter(QRTRepRender& render)
{
    // The filter may be set long before it is used: it takes part only while the view mode hides
    // something, and not during see-through.
    if (!_seeThru.isOn && _modes.view & ContextualViews)
        render.AddFilterForMainViewpoints(_filters.ofViewMode.Get());
    render.AddFilterForMainViewpoints(_filters.of2DMode.Get());
}

// --- Clipping ----------------------------------------------------------------------------------------------------------

int QRTSupport::IsClipped(float** points, float** normals, int* mode)
{
    return _clipping.Get(points, normals, mode);
}

void QRTSupport::AddClippingPlane(int count, const float* points, const float* normals, int mode)
{
    // A count out of range leaves the planes in force untouched; 0 is accepted.
    if (count < 0 || count > CuttingPlanes::Most)
        return;
    if (auto* const ambiances = _surroundings.FindAmbiances())
        ambiances->CheckClippingPlanes(this, count, points, normals);
    // Comparing with the former planes keeps the shadow maps when a host sets the same ones again,
    // as it may do for each frame.
    const CuttingPlanes former = _clipping;
    _clipping.Set(count, points, normals, mode);
    if (_clipping != former)
        _shadows.ForgetMaps();
}

void QRTSupport::RemoveClippingPlane()
{
    // Ambiances hear of the removal as a count of 0 without arrays, so they must not read the
    // pointers then.
    if (auto* const ambiances = _surroundings.FindAmbiances())
        ambiances->CheckClippingPlanes(this, 0, nullptr, nullptr);
    const CuttingPlanes former = _clipping;
    _clipping.Clear();
    if (_clipping != former)
        _shadows.ForgetMaps();
}

void QRTSupport::GetBoxPointAndNormal(QRTMathPointf** points, QRTMathDirectionf** normals)
{
    _cullingBox.Get(points, normals);
}

void QRTSupport::SetBoxPointAndNormal(int count, const float* points, const float* normals)
{
    _cullingBox.Set(count, points, normals);
}

// --- Colours and lights ------------------------------------------------------------------------------------------------

void QRTSupport::SetBackgroundColor(float red, float green, float blue)
{
    // A nonzero answer means that the ambiance has taken the colour, and the colour map is then
    // left alone.
    if (auto* const ambiances = _surroundings.FindAmbiances();
        !ambiances || !ambiances->SetBackgroundColor(red, green, blue))
        _colorMap->SetColor(QRTColorEntry::Background, red, green, blue);
}

void QRTSupport::GetBackgroundColor(float* red, float* green, float* blue) const
{
    // Reads the colour map alone; the ambiance isn't asked.
    _colorMap->GetColor(QRTColorEntry::Background, red, green, blue);
}

void QRTSupport::SetGlobalAmbientLight(float red, float green, float blue)
{
    if (auto* const ambiances = _surroundings.FindAmbiances();
        ambiances && ambiances->SetGlobalAmbientLight(red, green, blue))
        return;
    _light.ambient[0] = red;
    _light.ambient[1] = green;
    _light.ambient[2] = blue;
}

void QRTSupport::GetGlobalAmbientLight(float* red, float* green, float* blue) const
{
    // All three are needed: if one is null, the others aren't written either.
    if (!red || !green || !blue)
        return;
    *red = _light.ambient[0] * _light.isAmbientOn;
    *green = _light.ambient[1] * _light.isAmbientOn;
    *blue = _light.ambient[2] * _light.isAmbientOn;
}

void QRTSupport::SetAmbientActivation(unsigned on)
{
    // Used as a factor by GetGlobalAmbientLight(), so it should be 0 or 1: with 0.5 stored, 1
    // gives 0.5 and 0 gives 0, while 2 would give 1. The stored light survives being switched off.
    if (auto* const ambiances = _surroundings.FindAmbiances(); !ambiances || !ambiances->SetAmbientActivation(on))
        _light.isAmbientOn = on;
}

void QRTSupport::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    if (auto* const ambiances = _surroundings.FindAmbiances(); !ambiances || !ambiances->SetSupportMaterial(material))
        _material = HeldMaterial(material);
}

void QRTSupport::SetDefaultFxMaterial(QRTGraphicMaterial* material)
{
    // Unlike the graphic material, this one isn't offered to the ambiance.
    _defaultFxMaterial = HeldMaterial(material);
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
    _displayContext = QRTRef(context);
}

void QRTSupport::GetLinetypeTable(int counts[7], float lengths[7][16]) const
{
    std::copy_n(_lineTypes.counts, 7, counts);
    // The rows lie one behind the other, so all 112 values are copied in one go: lengths[2][1],
    // 1.5 at first, is value 2 * 16 + 1 = 33. Both arrays must be there, as nothing checks them
    // here.
    std::copy_n(&_lineTypes.lengths[0][0], 7 * 16, &lengths[0][0]);
}

void QRTSupport::SetLinetypeTable(const int counts[7], const float lengths[7][16])
{
    // Counts and lengths belong together, so if either is missing the whole table stays as it is.
    if (!counts || !lengths)
        return;
    std::copy_n(counts, 7, _lineTypes.counts);
    std::copy_n(&lengths[0][0], 7 * 16, &_lineTypes.lengths[0][0]);
}
