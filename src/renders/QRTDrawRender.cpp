/*
 * Carries the state of drawing through nested matrices, borrowed views and passes. Pushing a
 * matrix enters the child level, which takes over the look and the inheritance of the level above,
 * and popping it brings only the look back. A 4x4 matrix moves the view when it is first asked
 * for, a 3x3 matrix moves it at once. Primitives that depend on the view are drawn under one
 * shared lock, and InView swaps the view and the scales around them when the caller names another
 * view. The last part holds neutral answers for whatever a driver does not override.
 */
#include "renders/QRTDrawRender.h"

#include "card/QRTVisuContext.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "environments/l_QRT3DMirroring.h"
#include "environments/l_QRTVisAdvancedHighlight.h"
#include "environments/l_QRTVisInfiniteEnvironment.h"
#include "foundation/QRTDynamicGP.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives2d/QRT2DArcCircleGP.h"
#include "primitives2d/QRT2DArcEllipseGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "renders/DynamicLock.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisBaseEnv.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/ScaleInView.h"

#include <algorithm>
#include <mutex>

// Levels, and what passes set. Frames stand in QRTDrawRenderFrames.cpp, the player in QRTDrawRenderPlayer.cpp, colours in
// QRTDrawRenderColors.cpp, planes without end in QRTDrawRenderEnvironment.cpp.

constinit thread_local double _X_CurrentPixelJitteringValue = 0, _Y_CurrentPixelJitteringValue = 0;

namespace {

// Swaps one counted reference for another. The new object is counted before the old one is
// released, so an old object that holds the last other reference to the new one cannot take it
// down. Null on either side is allowed: giving null only releases.
template <class Counted>
void Hold(Counted*& held, Counted* given)
{
    if (given == held)
        return;
    if (given)
        given->AddRef();
    if (held)
        held->Release();
    held = given;
}

// Materials count through other calls than the template above, and this overload wins for them
// because it is not a template. There is no test for the same material: since the reference is
// added first, giving the one already held raises its count by one and lowers it again before
// Destroy is called.
void Hold(QRTGraphicMaterial*& held, QRTGraphicMaterial* given)
{
    if (given)
        given->AddReference();
    if (held) {
        held->SubReference();
        held->Destroy();
    }
    held = given;
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTDrawRender::QRTDrawRender(const QRTSupport& support)
    : QRTRender(support), _sampleCount(std::max(static_cast<int>(QRTVisBaseEnv::Get_Nb_Samples_FSAA()), 1))
{
    _isDrawing = 1;
    // Without a context the state machine stays null until SetVisuStateMachine gives one.
    if (QRTVisuContext* const context = _support->GetVisuContext())
        _stateMachine = context->GetStateMachine();
    float ambient, diffuse, specular;
    support.GetDefaultMaterialProperties(ambient, diffuse, specular);
    Hold(_defaultMaterial, new QRTGraphicMaterial);
    _defaultMaterial->SetCoefficient(QRTSpecularCoefficient, diffuse);
    _defaultMaterial->SetCoefficient(QRTShininess, specular);
}

// Makes a level below the parent. The links between levels, the matrix and the flag of the view
// are not listed, so they start from their defaults and EnterLevel and PushMatrix fill them in.
// The state machine and the clipping filter are copied as plain pointers, without a reference.
QRTDrawRender::QRTDrawRender(const QRTDrawRender& parent)
    : QRTRender(parent),
      _stateMachine(parent._stateMachine),
      _referenceValue(parent._referenceValue),
      _playedType(parent._playedType),
      _color(parent._color),
      _subSupport(parent._subSupport),
      _sampleCount(parent._sampleCount),
      _renderMode(parent._renderMode),
      _isFSAAActive(parent._isFSAAActive),
      _filtersDialog(parent._filtersDialog),
      _clippingSections(parent._clippingSections)
{
    _isDrawing = 1;
    // Each level takes references of its own, because the destructor of each level gives them
    // back. Copying these pointers in the list above would release them once too often.
    Hold(_defaultMaterial, parent._defaultMaterial);
    SetInfiniteEnvironment(parent._infiniteEnvironment);
    SetAdvancedHighlight(parent._advancedHighlight);
    SetMirroring(parent._mirroring);
}

// Gives back what this level counted. The child goes afterwards, with the members, and gives back
// its own references in the same way.
QRTDrawRender::~QRTDrawRender()
{
    Hold(_defaultMaterial, nullptr);
    Hold(_blendingShadowMaterial, nullptr);
    SetInfiniteEnvironment(nullptr);
    SetAdvancedHighlight(nullptr);
    SetMirroring(nullptr);
}

// --- Levels ----------------------------------------------------------------------------------------------------------

std::unique_ptr<QRTDrawRender> QRTDrawRender::CreateLevel() const
{
    // The copy constructor is protected, so std::make_unique could not reach it.
    return std::unique_ptr<QRTDrawRender>(new QRTDrawRender(*this));
}

// The child is made at the first matrix and used again for each later one at this depth. Its
// constructor therefore runs only once, and state that may differ from one matrix to the next has
// to be handed over here at each entry.
QRTDrawRender& QRTDrawRender::EnterLevel()
{
    if (!_child) {
        _child = CreateLevel();
        _child->_parent = this;
    }
    _child->TakeLook(*this);
    _child->_inheritanceDepth = _inheritanceDepth;
    _child->_inheritanceState = _inheritanceState;
    _child->_inheritedColor = _inheritedColor;
    _child->_inheritedASMColor = _inheritedASMColor;
    _child->_savedLook = _savedLook;
    _child->_viewMode = _viewMode;
    _child->_playedType = _playedType;
    _child->_allElementsInZ = _allElementsInZ;
    _child->_furtive = _furtive;
    _child->_toleranceScale = _toleranceScale;
    _child->_inside = _inside;
    _child->_refinement = _refinement;
    _child->_quality = _quality;
    _child->_currentVertexBuffer = _currentVertexBuffer;
    _child->_clippingSections = _clippingSections;
    return *_child;
}

// Serves both ways: EnterLevel calls it on the child, PopMatrix on the parent. Whatever is added
// here therefore also flows back up when a matrix ends.
void QRTDrawRender::TakeLook(const QRTDrawRender& other)
{
    _currentAttribute = other._currentAttribute;
    _currentMaterial = other._currentMaterial;
    _referenceValue = other._referenceValue;
    _color = other._color;
    _isColorToggled = other._isColorToggled;
    _areTexturesOff = other._areTexturesOff;
}

QRTRender* QRTDrawRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    QRTDrawRender& level = EnterLevel();
    // Only the address is kept, so the matrix must outlive the drawing on this level: UpdateView
    // reads it later, and perhaps never.
    level._matrix = &matrix;
    level._isViewCurrent = false;
    return &level;
}

QRTRender* QRTDrawRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    QRTDrawRender& level = EnterLevel();
    // With no matrix, UpdateView leaves the view of this level alone, so the one moved below stays
    // as it is.
    level._matrix = nullptr;
    if (_viewpoint2D && _viewport2D && level._viewpoint2D && level._viewport2D) {
        // The view is cloned afresh at each push. The child is used again, so without this the
        // matrix would be applied on top of that of the group before.
        _viewpoint->Clone(&level._viewpoint);
        _viewport->Clone(&level._viewport);
        level *= matrix;
    }
    return &level;
}

void QRTDrawRender::PopMatrix(QRTRender* child)
{
    // A render that is not the child of this level is ignored, null included. The child itself is
    // kept for the next push.
    if (child && child == _child.get())
        TakeLook(*_child);
}

/// The view moves into the frame of a matrix when somebody asks for it there.
void QRTDrawRender::UpdateView() const
{
    // The topmost level keeps this flag true, as only PushMatrix clears it, and only on a child.
    // That is why the parent can be used below without a test for null.
    if (_isViewCurrent)
        return;
    _isViewCurrent = true;
    // The parent brings its own view up to date first, so nested matrices add up from the top
    // level down.
    const QRT3DViewpoint* const viewpoint = _parent->Get3DViewpoint();
    const QRT3DViewport* const viewport = _parent->Get3DViewport();
    if (!_matrix || !viewpoint || !viewport || !_viewpoint3D || !_viewport3D)
        return;
    // Clone takes the address of a base class pointer, and the address of a pointer to the derived
    // class does not convert to that.
    QRTViewpoint* ownViewpoint = _viewpoint3D;
    QRTViewport* ownViewport = _viewport3D;
    viewpoint->Clone(&ownViewpoint);
    viewport->Clone(&ownViewport);
    QRT4x4Matrix inverse;
    // The view moves the opposite way, so that the geometry can keep its own coordinates. Under a
    // matrix that shifts things by 10 along x, an eye at x = 30 stands at x = 20.
    _matrix->GetInvertedMatrix(inverse);
    *_viewpoint3D *= inverse;
    *_viewport3D *= inverse;
}

QRT3DViewpoint* QRTDrawRender::Get3DViewpoint() const
{
    UpdateView();
    return _viewpoint3D;
}

QRT3DViewport* QRTDrawRender::Get3DViewport() const
{
    UpdateView();
    return _viewport3D;
}

void QRTDrawRender::GetViewDirection(float plane[4]) const
{
    QRT4x4Matrix projection;
    // Get3DViewpoint rather than the field, because the view may not have been moved into the
    // frame of the current matrix yet. Without a 3D viewpoint the plane comes from the matrix as
    // it was constructed.
    const QRT3DViewpoint* const viewpoint = Get3DViewpoint();
    if (viewpoint) {
        viewpoint->ComputeProjectionMatrix(_width, _height, _pixelRatio, projection);
        projection = viewpoint->GetInverseMatrix() * projection;
    }
    projection.ComputeInverseTransposeThirdColumnNormalized(plane);
}

int QRTDrawRender::GetInheritedKinds() const
{
    const PerLook& depth = _inheritanceDepth;
    // The order must match QRTInheritance::OpeningOrder entry by entry. If only the depth of color
    // is above zero, at index 3, the result is OpeningOrder[3].
    const int ofKinds[] = {depth.lineWidth, depth.lineType, depth.asmColor, depth.color, depth.alpha, depth.highlight};
    int kinds = 0;
    for (std::size_t i = 0; i < std::size(ofKinds); ++i)
        kinds |= ofKinds[i] ? QRTInheritance::OpeningOrder[i] : 0;
    return kinds;
}

// --- Primitives that depend on the view ------------------------------------------------------------------------------

/// Draws as seen in another view, until the scope ends.
class QRTDrawRender::InView
{
public:
    // The old values are saved in the initialiser list, before the body overwrites them. Both
    // pointers must be set, as the viewpoint is dereferenced here; the callers test them.
    InView(QRTDrawRender& render, QRTViewpoint* viewpoint, QRTViewport* viewport)
        : _render(render),
          _viewpoint(render._viewpoint),
          _viewport(render._viewport),
          _scaleFactor(render._scaleFactor),
          _modelCulling(render._modelCulling),
          _modelSag(render._modelSag),
          _isViewCurrent(render._isViewCurrent)
    {
        // Marks the borrowed view as current. Otherwise UpdateView could replace it with the view
        // of the level above while the primitive is drawn.
        render._isViewCurrent = true;
        render.TakeView(viewpoint, viewport);
        const float scale = QRTInternal::GetScaleInView(*viewpoint, render._width, render._height,
                                                        render._pixelsPerMillimetre, render._pixelRatio);
        render._scaleFactor = scale;
        // Turns precisions into model lengths. With a scale of 0.5 and a culling precision of 4,
        // the limit is 2. The sag of a 2D view also takes the scaling of its matrix: 0.5 times a
        // precision of 0.2 times a scaling of 3 gives 0.3.
        render._modelCulling = scale * render._cullingPrecision;
        render._modelSag = scale * render._sagPrecision;
        if (render._viewpoint2D)
            render._modelSag *= render._viewpoint2D->GetMatrix().GetScaling();
    }
    InView(const InView&) = delete;
    InView& operator=(const InView&) = delete;
    ~InView()
    {
        _render.TakeView(_viewpoint, _viewport);
        _render._scaleFactor = _scaleFactor;
        _render._modelCulling = _modelCulling;
        _render._modelSag = _modelSag;
        // If the view was still waiting to be moved before the scope began, it waits again, and
        // the next request computes it.
        _render._isViewCurrent = _isViewCurrent;
    }

private:
    QRTDrawRender& _render;
    QRTViewpoint* const _viewpoint;
    QRTViewport* const _viewport;
    const float _scaleFactor, _modelCulling, _modelSag;
    const bool _isViewCurrent;
};

void QRTDrawRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    const std::lock_guard guard(QRTInternal::GetDynamicLock());
    // The fields are handed over directly below, not through Get3DViewpoint, so the view has to be
    // brought up to date here.
    UpdateView();
    // Cleared first, so that a mark left by an earlier primitive does not cause a needless
    // restore.
    _choosesColour = false;
    primitive.ImmediateDraw(*this, _viewpoint, _viewport);
    if (_choosesColour)
        RestoreLook();
}

/// A symbol may leave another colour behind than the one that it came with; the next element doesn't tell its own again.
void QRTDrawRender::RestoreLook()
{
    const QRTGraphicAttributeSet look = _currentAttribute;
    // Every bit of both words is inverted, so the remembered look differs from the wanted one in
    // all its parts; a byte 0x0F becomes 0xF0. SetCurrentAttribute then cannot take any part of
    // the look as already set.
    _currentAttribute = QRTGraphicAttributeSet(~look.GetLookWord(), ~look.GetColorWord());
    SetCurrentAttribute(look);
}

void QRTDrawRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    const std::lock_guard guard(QRTInternal::GetDynamicLock());
    UpdateView();
    primitive.ImmediateDraw(*this, _viewpoint, _viewport);
}

void QRTDrawRender::DrawDynamicGP(QRTDynamicGP& primitive, QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    if (!viewpoint || !viewport)
        return;
    // The object needs its name: an unnamed one would be destroyed at the end of this line and put
    // the old view back before the drawing. The call below goes to the virtual overload, so a
    // driver's own version also sees the given view.
    const InView view(*this, viewpoint, viewport);
    DrawDynamicGP(primitive);
}

void QRTDrawRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive, QRTViewpoint* viewpoint,
                                               QRTViewport* viewport)
{
    if (!viewpoint || !viewport)
        return;
    const InView view(*this, viewpoint, viewport);
    DrawQRTVizDynamicPrimitive(primitive);
}

void QRTDrawRender::Draw2DGeometricText(QRT2DGeometricTextGP& text, QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    DrawDynamicGP(text, viewpoint, viewport);
}

void QRTDrawRender::Draw2DArcCircle(QRT2DArcCircleGP& arc, QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    DrawDynamicGP(arc, viewpoint, viewport);
}

void QRTDrawRender::Draw2DArcEllipse(QRT2DArcEllipseGP& arc, QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    DrawDynamicGP(arc, viewpoint, viewport);
}

// --- What passes set -------------------------------------------------------------------------------------------------

void QRTDrawRender::SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment* environment)
{
    Hold(_infiniteEnvironment, environment);
}

void QRTDrawRender::SetMirroring(l_QRT3DMirroring* mirroring)
{
    Hold(_mirroring, mirroring);
}

void QRTDrawRender::SetAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight)
{
    Hold(_advancedHighlight, highlight);
}

void QRTDrawRender::SetBlendingShadowMaterial(QRTGraphicMaterial* material)
{
    Hold(_blendingShadowMaterial, material);
}

int QRTDrawRender::IsAdvancedHighlightActivated() const
{
    return _advancedHighlight ? _advancedHighlight->IsActive() : 0;
}

QRTDataShadowMapping* QRTDrawRender::GetShadowMappingData(int i) const
{
    // A negative index gives null as well.
    return 0 <= i && i < _shadowData.Size() ? _shadowData[i] : nullptr;
}

void QRTDrawRender::GetGlobalAmbientLight(float& red, float& green, float& blue) const
{
    red = _globalAmbientLight.Red();
    green = _globalAmbientLight.Green();
    blue = _globalAmbientLight.Blue();
}

// Cuts the rectangle of the view with the part of the support. A part at (100, 50) of 400 by 300
// and a view at (300, 200) of 400 by 300 give x = 300, y = 200, width = 200, height = 150, dx =
// 200 and dy = 150.
void QRTDrawRender::GetGLViewportInSubSupportContext(QRTViewpoint* viewpoint, int& x, int& y, int& width, int& height,
                                                     int& dx, int& dy) const
{
    float partX, partY, partWidth, partHeight;
    _subSupport.GetSubSupportPositionAndSize(partX, partY, partWidth, partHeight);
    const int left = static_cast<int>(partX), bottom = static_cast<int>(partY);
    x = left;
    y = bottom;
    width = static_cast<int>(partWidth);
    height = static_cast<int>(partHeight);
    int viewX = 0, viewY = 0, viewWidth = 0, viewHeight = 0;
    if (viewpoint)
        viewpoint->GetGLViewport(viewX, viewY, viewWidth, viewHeight);
    // A missing viewpoint, or one whose viewport is empty, leaves the whole part, with dx and dy
    // at 0.
    if (viewWidth >= 1 && viewHeight >= 1) {
        // The far edges are taken before x and y move, since they are measured from the old
        // corner.
        const int right = std::min(x + width, viewX + viewWidth), top = std::min(y + height, viewY + viewHeight);
        x = std::max(x, viewX);
        y = std::max(y, viewY);
        width = right - x;
        height = top - y;
        // Where the two do not overlap, width or height stays zero or negative, so callers must
        // expect that. The offsets below are then measured to the corner outside.
        if (width <= 0 || height <= 0) {
            x = static_cast<int>(_width);
            y = static_cast<int>(_height);
        }
    }
    dx = x - left;
    dy = y - bottom;
}

void QRTDrawRender::DrawClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    // No reference is taken: the filter must live until EndDrawClippingSections. Levels below
    // receive it in EnterLevel.
    _clippingSections = filter;
}

void QRTDrawRender::EndDrawClippingSections(l_QRTVisClippingSectionsFilter*)
{
    // Whatever filter is passed, the one that is kept is forgotten.
    _clippingSections = nullptr;
}

void QRTDrawRender::SetDefaultFxMaterial(QRTGraphicMaterial* material)
{
    // A plain pointer, unlike the blending shadow material: the caller keeps the material alive
    // until it is reset or replaced.
    _defaultFxMaterial = material;
}

void QRTDrawRender::ResetDefaultFxMaterial()
{
    _defaultFxMaterial = nullptr;
}

// --- What drivers draw -------------------------------------------------------------------------------------------------

void QRTDrawRender::BeginDrawLeft(QRTViewpoint&, int, float) {}
void QRTDrawRender::BeginDrawRight(QRTViewpoint&, int, float) {}
void QRTDrawRender::BeginDrawDL(QRTVizElementType) {}
void QRTDrawRender::EndDrawDL(QRTVizElementType) {}
void QRTDrawRender::EndJitteringDraw(unsigned) {}
void QRTDrawRender::DrawHardwareShadowing(QRT3DViewpoint*) {}
void QRTDrawRender::DrawShaderShadowing(QRT3DViewpoint*) {}
void QRTDrawRender::DrawDualMapShadowing(QRT3DViewpoint*) {}
void QRTDrawRender::SetColor(float, float, float, float) {}
void QRTDrawRender::SetRepViewMode(QRTVizElementType, int) {}
void QRTDrawRender::DrawClippingPlanes(float*) {}
void QRTDrawRender::DrawClippingPlanesPass2(float*) {}
void QRTDrawRender::EndDrawClippingPlanes(float*) {}
void QRTDrawRender::DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter*) {}
void QRTDrawRender::DrawSubClippingSections(l_QRTVisClippingSectionsFilter*, int) {}
void QRTDrawRender::DrawSubClippingSectionsPass2(l_QRTVisClippingSectionsFilter*, int) {}
void QRTDrawRender::EndDrawSubClippingSections(l_QRTVisClippingSectionsFilter*) {}
void QRTDrawRender::DrawInfiniteBackgrounds(const list<QRTVisInfiniteBackground>&) {}
void QRTDrawRender::DrawInfinitePlane(QRTVisInfinitePlane&, float) {}
void QRTDrawRender::DrawGlowing(QRTVisGlowing*) {}
void QRTDrawRender::DrawSSAO(QRTVisSSAO*) {}
void QRTDrawRender::DrawAdvancedHighlight(l_QRTVisAdvancedHighlight*) {}
void QRTDrawRender::GetClippingVolumeDomains(float*& vertices, float*& normals, int& floats, int*& indices,
                                             int*& triangles, int& zones)
{
    // Without a filter none of the outputs is written, so the caller has to initialise them.
    if (_clippingSections)
        _clippingSections->GetClippingVolumeDomains(vertices, normals, floats, indices, triangles, zones);
}
void QRTDrawRender::Draw3DMirror(QRT3DMirrorGP&, unsigned) {}
void QRTDrawRender::BlendShadowOnScene() {}
void QRTDrawRender::BindShaderShadowTexture() {}
void QRTDrawRender::UnbindShaderShadowTexture() {}
void QRTDrawRender::SetAlphaTransparency(int) {}
std::size_t QRTDrawRender::DrawLeaves(std::span<const QRTLeafRun>)
{
    // None was drawn, so the first leaf of the run comes alone.
    return 0;
}

bool QRTDrawRender::DrawBagAgain(const QRTWholeBag&)
{
    return false;
}

void QRTDrawRender::EndBag(const QRTWholeBag&, bool) {}

int QRTDrawRender::IsHardwareShadowingEnabled()
{
    return 0;
}

int QRTDrawRender::IsShaderShadowingEnabled()
{
    return 0;
}

int QRTDrawRender::IsDualMapShadowingEnabled()
{
    return 0;
}

int QRTDrawRender::FxUpdatePass(bool, int&, int*&, void**&)
{
    // The index, the types and the values stay as the caller passed them.
    return 1;
}

int QRTDrawRender::CgFxUpdatePass(bool, int&, int*&, void**&)
{
    return 1;
}

int QRTDrawRender::IsClippingSectionsPass2Activated()
{
    return 0;
}

int QRTDrawRender::DrawsLeaves(QRTVizElementType)
{
    return 0;
}

int QRTDrawRender::DrawsPages(QRTVizElementType)
{
    return 0;
}

// Reports nothing back, unlike DrawLeaves. A driver whose DrawsPages answers other than 0 must
// override this too, or its pages are lost.
void QRTDrawRender::DrawPages(std::span<const QRTSheetRun>) {}
