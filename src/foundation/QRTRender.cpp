/*
 * Holds the state that drawing shares, such as sizes, precisions, modes, materials and the current
 * view, and gives derived renders defaults to override. BeginDraw clones the caller's viewpoint
 * and works out the scale, and EndDraw lets the clones go. For a matrix, PushMatrix makes a child
 * render with a cloned view of its own and moves that view by the inverse; PopMatrix deletes the
 * child. TakeView overwrites the view pointers without releasing them, so the old views must be
 * ended first.
 */
#include "foundation/QRTRender.h"

#include "card/QRTVisGPUStorageManager.h"
#include "foundation/QRTRep.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/ColorEntries.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/ViewModes.h"
#include "mathematics/QRTMathDirection.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "support/l_QRTSupport.h"
#include "system/As.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"
#include "viewpoints/ScaleInView.h"
#include "viewpoints/WayOfDepth.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace QRTInternal;

namespace {

constexpr int ForcedForm = Shading | Materials;

template <class View>
void EndView(View*& view)
{
    if (view)
        view->Release();
    view = nullptr;
}

} // namespace

/// Renders draw on their support: they clear it, switch its buffers and count its lights.
QRTRender::QRTRender(const QRTSupport& support)
    : _support(const_cast<QRTSupport*>(&support)),
      _colorMap(support.GetQRTColorMap()),
      _characterFont(support.GetCharacterFont()),
      _cullingPrecision(static_cast<float>(support.GetCullingPrecision())),
      _sagPrecision(support.GetSagPrecision()),
      _modelCulling(_cullingPrecision),
      _modelSag(_sagPrecision),
      _pixelRatio(support.GetRatioWH()),
      _pixelsPerMillimetre(support.GetMMInSupportUnit()),
      _viewMode(support.GetViewMode()),
      _polygonMode(support.GetPolygonMode()),
      _backFaceCullingMode(QRTGetBackFaceCullingMode()),
      _background3DViewMode(support.GetBackground3DViewMode()),
      _lightingDisabled(support.IsLightingDisabled()),
      _spritesActivated(support.GetLetter()->DrawsSpritesAlone())
{
    _savedLook.SetColor(QRTColorEntry::White);
    support.GetWidthAndHeight(_width, _height);
    float stereoValue;
    support.GetStereoMode(&_stereoMode, &stereoValue);
    float *points = nullptr, *normals = nullptr;
    int mode = 0;
    // The count also tells whether there is clipping. SetClippingPlanes keeps the two addresses
    // and not the numbers, so the arrays must outlive this render and its copies.
    if (const int count = _support->IsClipped(&points, &normals, &mode))
        SetClippingPlanes(count, points, normals, mode);
}

QRTRender::QRTRender(const QRTRender& parent)
    : _support(parent._support), _colorMap(parent._colorMap), _characterFont(parent._characterFont)
{
    CopyState(parent);
}

QRTRender& QRTRender::operator=(const QRTRender& other)
{
    if (this != &other) {
        // The old views must go first: CopyState overwrites their pointers, and gets a new
        // clipping viewport only where none is left.
        EndViews();
        _support = other._support;
        _colorMap = other._colorMap;
        _characterFont = other._characterFont;
        CopyState(other);
    }
    return *this;
}

/// What a render hands to the child that it makes for a matrix. Inherited looks are counted anew there, but for highlight
/// and filter.
void QRTRender::CopyState(const QRTRender& parent)
{
    showSpace = parent.showSpace;
    insideHiddenBag = parent.insideHiddenBag;
    // These are clones because operator*= changes the view of a child in place, while the parent
    // goes on with its own.
    TakeView(parent._viewpoint ? parent._viewpoint->Clone() : nullptr,
             parent._viewport ? parent._viewport->Clone() : nullptr);
    _inverseMatrix = QRT4x4Matrix();

    _clippingPlaneCount = 0;
    if (parent._clippingPlaneCount)
        SetClippingPlanes(parent._clippingPlaneCount, parent._clippingPoints, parent._clippingNormals,
                          parent._clippingMode);

    _cullingPrecision = parent._cullingPrecision;
    _sagPrecision = parent._sagPrecision;
    _scaleFactor = parent._scaleFactor;
    _modelCulling = parent._modelCulling;
    _modelSag = parent._modelSag;
    _width = parent._width;
    _height = parent._height;
    _pixelRatio = parent._pixelRatio;
    _pixelsPerMillimetre = parent._pixelsPerMillimetre;
    _toleranceScale = parent._toleranceScale;
    _quality = parent._quality;

    _currentAttribute = parent._currentAttribute;
    _currentMaterial = parent._currentMaterial;
    _viewMode = parent._viewMode;
    _savedViewMode = parent._savedViewMode;
    _plmViewMode = parent._plmViewMode;
    _polygonMode = parent._polygonMode;
    _backFaceCullingMode = parent._backFaceCullingMode;
    _background3DViewMode = parent._background3DViewMode;
    _stereoMode = parent._stereoMode;
    _allElementsInZ = parent._allElementsInZ;
    _drawingLeft = parent._drawingLeft;
    _inside = parent._inside;
    _multiThreadMode = parent._multiThreadMode;
    _lightingDisabled = parent._lightingDisabled;
    _spritesActivated = parent._spritesActivated;
    _advancedPriority = parent._advancedPriority;
    _refinement = parent._refinement;
    _sizeOfDots = parent._sizeOfDots;
    _semanticLevel = parent._semanticLevel;
    _2DMode = parent._2DMode;
    _2DModeState = parent._2DModeState;
    _2DModeLocks = parent._2DModeLocks;

    _inheritanceDepth = {};
    _inheritanceDepth.highlight = parent._inheritanceDepth.highlight;
    _inheritanceDepth.filter = parent._inheritanceDepth.filter;
    _inheritanceState = parent._inheritanceState;
    _inheritedColor = parent._inheritedColor;
    _inheritedASMColor = parent._inheritedASMColor;
    _savedLook = parent._savedLook;

    _currentVertexBuffer = parent._currentVertexBuffer;
    _gpuStorageManager = parent._gpuStorageManager;
    _texturesStorageManager = parent._texturesStorageManager;
}

QRTRender::~QRTRender()
{
    EndViews();
}

// --- The view --------------------------------------------------------------------------------------------------------

void QRTRender::TakeView(QRTViewpoint* viewpoint, QRTViewport* viewport)
{
    // At most one of the 2D and 3D pointers is set for each view, and the methods below tell the
    // kind of view by it. What isn't 3D is taken for 2D; null clears both.
    const bool is3D = viewpoint && viewpoint->Is3D();
    _viewpoint = viewpoint;
    _viewpoint3D = is3D ? static_cast<QRT3DViewpoint*>(viewpoint) : nullptr;
    _viewpoint2D = is3D ? nullptr : static_cast<QRT2DViewpoint*>(viewpoint);
    _viewport = viewport;
    _viewport3D = QRTInternal::As<QRT3DViewport>(viewport);
    _viewport2D = viewport && !_viewport3D ? static_cast<QRT2DViewport*>(viewport) : nullptr;
}

void QRTRender::EndViews()
{
    EndView(_viewpoint);
    EndView(_viewport);
    // The 2D and 3D pointers still name the views just released; this clears them.
    TakeView(nullptr, nullptr);
    EndView(_clippingViewport);
}

void QRTRender::BeginDraw(QRTViewpoint& viewpoint)
{
    _scaleFactor = GetScaleInView(viewpoint, _width, _height, _pixelsPerMillimetre, _pixelRatio);
    // The precisions are scaled to the model for this view: with a scale of 0.5 a sag precision of
    // 2 becomes 1.
    _modelCulling = _scaleFactor * _cullingPrecision;
    _modelSag = _scaleFactor * _sagPrecision;

    EndView(_viewpoint);
    EndView(_viewport);
    QRTViewpoint* const view = viewpoint.Clone();
    QRTViewport* const viewport = view->GetViewport();
    // The render keeps the viewport apart from the viewpoint and releases each with its own
    // EndView, so the clone must give it up.
    view->SetViewport(nullptr);
    TakeView(view, viewport);
    // Clipping replaces the contents of the viewport for the main 3D viewpoint alone; other
    // viewpoints keep theirs.
    if (_clippingPlaneCount && _clippingViewport && _viewport3D && _viewpoint3D && _viewpoint3D->IsMain3DViewpoint())
        *_viewport3D = *_clippingViewport;

    _plmViewMode = viewpoint.GetPLMViewMode();
    if (_plmViewMode >= 0) {
        // A PLM view mode of 0 or more forces shading with materials. Only the bits of FormOfView
        // are saved and replaced; the other bits of the view mode stay.
        _savedViewMode = _viewMode & FormOfView;
        _viewMode = (_viewMode & ~FormOfView) | ForcedForm;
    }
}

void QRTRender::EndDraw(QRTViewpoint&)
{
    if (_plmViewMode >= 0) {
        // Puts back the saved bits alone, so that other bits set while drawing survive. The -1
        // keeps a second EndDraw from doing it again.
        _viewMode = (_viewMode & ~FormOfView) | _savedViewMode;
        _plmViewMode = -1;
    }
    EndView(_viewpoint);
    EndView(_viewport);
    TakeView(nullptr, nullptr);
}

void QRTRender::Draw(list<QRTViewpoint>&, int, float) {}
void QRTRender::DrawFurtive(list<QRTViewpoint>&, int, float) {}
void QRTRender::DrawDialog(list<QRTViewpoint>&, int, float) {}

QRT3DViewpoint* QRTRender::Get3DViewpoint() const
{
    return _viewpoint3D;
}

QRT3DViewport* QRTRender::Get3DViewport() const
{
    return _viewport3D;
}

int QRTRender::GetCurrentMatrix(QRT4x4Matrix&) const
{
    return 0;
}

QRTRender* QRTRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    // The caller owns the child and gives it back to PopMatrix. It is a plain QRTRender, so what a
    // derived render overrides has no effect in it.
    auto* const child = new QRTRender(*this);
    *child *= matrix;
    return child;
}

QRTRender* QRTRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    auto* const child = new QRTRender(*this);
    *child *= matrix;
    return child;
}

void QRTRender::PopMatrix(QRTRender* child)
{
    delete child;
}

/// The view moves into the frame of what hangs below the matrix, and the geometry stays as it is.
void QRTRender::operator*=(const QRT4x4Matrix& matrix)
{
    // A matrix that moves the children by 10 along x moves the eye by -10: an eye at 30 stands at
    // 20 in the child's frame, just as far from the geometry. A 2D view isn't touched.
    matrix.GetInvertedMatrix(_inverseMatrix);
    if (_viewport3D)
        *_viewport3D *= _inverseMatrix;
    if (_viewpoint3D)
        *_viewpoint3D *= _inverseMatrix;
}

void QRTRender::operator*=(const QRT3x3Matrix& matrix)
{
    const QRT3x3Matrix inverse = matrix.GetInvertedMatrix();
    if (_viewport2D)
        *_viewport2D *= inverse;
    if (_viewpoint2D)
        *_viewpoint2D *= inverse;
}

void QRTRender::SetClippingPlanes(int count, const float* points, const float* normals, int mode)
{
    _clippingPlaneCount = count;
    _clippingPoints = points;
    _clippingNormals = normals;
    _clippingMode = mode;
    // An existing clipping viewport stays until EndViews lets it go. A count of 0 leaves it too,
    // but BeginDraw then passes it over.
    if (count <= 0 || _clippingViewport)
        return;
    const int used = std::min(count, QRT3DViewport::FrustumPlanes);
    QRTMathPointf planePoints[QRT3DViewport::FrustumPlanes];
    QRTMathDirectionf planeNormals[QRT3DViewport::FrustumPlanes];
    // Each plane takes three floats, so plane 2 starts at index 6. The viewport gets the normals
    // turned round, while the array kept above has them as they came. Planes beyond FrustumPlanes
    // don't reach the viewport.
    for (int i = 0; i < used; ++i) {
        planePoints[i] = QRTMathPointf(points + 3 * i);
        planeNormals[i] = QRTMathDirectionf(-QRTMathVectorf(normals + 3 * i));
    }
    _clippingViewport = new QRT3DViewport(used, planePoints, planeNormals);
}

// --- Sizes -----------------------------------------------------------------------------------------------------------

void QRTRender::GetWidthAndHeight(float& width, float& height) const
{
    width = _width;
    height = _height;
}

void QRTRender::SetWidthAndHeight(float width, float height)
{
    _width = width;
    _height = height;
}

void QRTRender::SetDomeWH(float size)
{
    SetWidthAndHeight(size, size);
    _pixelRatio = 1;
}

float QRTRender::GetPixelFromModelRatio() const
{
    // With a scale of 4 and a matrix scaling of 0.5 the ratio is 2. Without a 2D viewpoint it is
    // 1.
    return _viewpoint2D ? _scaleFactor * _viewpoint2D->GetMatrix().GetScaling() : 1;
}

/// Below a group that scales unevenly it is a mean of all directions.
float QRTRender::GetPixelFromModelRatio(const QRTMathPointf& at) const
{
    float distance = 1;
    if (const QRT3DViewpoint* const viewpoint = Get3DViewpoint()) {
        // In perspective the ratio depends on how deep the point lies before the eye; otherwise
        // the focus distance holds for all points. With a scaling of 1, a depth of 20 and a scale
        // of 0.5 the result is 10. A point behind the eye has a negative depth, hence the absolute
        // value below. Without a 3D viewpoint the distance stays 1, and the scale alone is the
        // answer.
        distance =
            viewpoint->GetMatrix().GetScaling() * (viewpoint->GetProjectionType() == QRTPerspectiveProjection
                                                       ? (at - viewpoint->GetOrigin()) * GetWayOfDepth(*viewpoint)
                                                       : viewpoint->GetFocusDistance());
        if (distance == 0)
            return 1;
    }
    return std::abs(distance) * _scaleFactor;
}

float QRTRender::GetMMFromModelRatio() const
{
    return GetPixelFromModelRatio() * _pixelsPerMillimetre;
}

float QRTRender::GetMMFromModelRatio(const QRTMathPointf& at) const
{
    return GetPixelFromModelRatio(at) * _pixelsPerMillimetre;
}

// --- Modes -----------------------------------------------------------------------------------------------------------

void QRTRender::SetViewMode(int bits, int on)
{
    // Other bits stay: with mode 5 and bits 3, on gives 7 and off gives 4.
    _viewMode = on ? _viewMode | bits : _viewMode & ~bits;
}

void QRTRender::Set2DModeState(int state)
{
    // Locks even when the state is refused, so that each call can be paired with one Unlock2DMode.
    Lock2DMode();
    if (state == -1 || state == 1)
        _2DModeState = state;
}

void QRTRender::Unlock2DMode()
{
    // With two locks the first call leaves the state alone, and the second one clears it.
    if (--_2DModeLocks == 0)
        _2DModeState = 0;
}

QRTVizVertexBuffer* QRTRender::SetCurrentVertexBuffer(QRTVizVertexBuffer* buffer)
{
    return std::exchange(_currentVertexBuffer, buffer);
}

void QRTRender::UpdateFrameCounterOnGPUStorage(unsigned identifier, unsigned space)
{
    if (_gpuStorageManager)
        _gpuStorageManager->UpdateFrameCounterOnStorage(identifier, space);
}

// --- Materials -------------------------------------------------------------------------------------------------------

void QRTRender::SetCurrentMaterial(QRTGraphicMaterial* material)
{
    if (QRTGraphicMaterial* const properties = material ? material : _defaultMaterial)
        SetMaterialProperties(*properties);
    // The old material must be dealt with before _currentMaterial changes, as that still names it
    // here. SetTexture gets 0 for the old one and 1 for the new. Null takes the properties of the
    // default material but not its texture, and leaves no current material.
    if (_currentMaterial && _currentMaterial->GetTextureImage())
        SetTexture(0, *_currentMaterial);
    if (material && material->GetTextureImage())
        SetTexture(1, *material);
    _currentMaterial = material;
}

QRTGraphicMaterial* QRTRender::SetCurrentMaterialShader(QRTGraphicMaterial* material, const QRTBoundingElement*)
{
    return SetCurrentMaterialShader(material);
}

QRTGraphicMaterial* QRTRender::SetCurrentMaterialShader(QRTGraphicMaterial* material)
{
    if (QRTGraphicMaterial* const properties = material ? material : _defaultMaterial)
        SetMaterialProperties(*properties);
    if (_currentMaterial && _currentMaterial->HasTextureOrEffect())
        SetTexture(0, *_currentMaterial);
    if (material && material->HasTextureOrEffect())
        SetTexture(1, *material);
    _currentMaterial = material;
    // A material that isn't a shader has become current all the same; null only tells the caller
    // that there is no shader to use.
    return material && material->IsShader() ? material : nullptr;
}

bool QRTRender::ShowsMaterialOf(const QRTRep& rep) const
{
    return _currentMaterial && _currentMaterial == rep.GetGraphicMaterial();
}

void QRTRender::SetMaterialProperties(QRTGraphicMaterial&) {}
void QRTRender::SetTexture(int, QRTGraphicMaterial&) {}

// --- What derived renders give a meaning -------------------------------------------------------------------------------

void QRTRender::DrawRepresentation(QRTRep&) {}

int QRTRender::DrawRepresentation(QRTRep& rep, int, void*&)
{
    // Passes on to the simple form, so that a derived render that overrides that one alone is
    // reached from both.
    DrawRepresentation(rep);
    return 1;
}

int QRTRender::EndDrawRepresentation(QRTRep&, void*&)
{
    return 1;
}

int QRTRender::FilterRepresentation(QRTRep&)
{
    return 0;
}

bool QRTRender::ChooseChildren(QRTRep&, std::vector<std::uint32_t>&)
{
    return false;
}

bool QRTRender::DrawLeavesOf(QRTRep&, int)
{
    return false;
}

// These do nothing, so that a derived render needs to override only what it uses.
void QRTRender::EndFilterRepresentation(QRTRep&) {}
void QRTRender::PushFilter(QRTVisFilter*) {}
void QRTRender::PopFilter(QRTVisFilter*) {}
void QRTRender::AddInstance(QRTRep*) {}
void QRTRender::PushReference() {}
void QRTRender::PopReference() {}
void QRTRender::InheritElementType(int, int) {}
void QRTRender::SetForeground(const int&) {}
void QRTRender::SetForegroundRGBA(int) {}
void QRTRender::SetLineAttributes(const int&, const int&) {}
void QRTRender::SetPolygonOffset(int) {}
void QRTRender::SetPolygonMode(int) {}
void QRTRender::SetClippingMode(int) {}
void QRTRender::SetColorMask(int) {}
void QRTRender::SetFurtive(int) {}
void QRTRender::SetMultiThreadMode(int) {}
