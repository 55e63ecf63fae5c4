#include "hlr/QRTOutlineCullingRender.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "foundation/OwnPrimitive.h"
#include "foundation/QRTDynamicGP.h"
#include "hlr/SelfDrawnShape.h"
#include "outlines/OutlineFeeding.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/DrawnLines.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "reps3d/ShapeDrawing.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

// --- Outlines ----------------------------------------------------------------------------------------------------------

void QRTOutlineCullingRender::EnterOutlines(QRTRep& rep)
{
    if (!(_viewMode & Outlines) && !_furtive)
        return;
    _outlinedRep = &rep;
    _outlineLook = {};
    _knowsView = _keepsOutlines = _isOutlineDue = false;
    _builder.ClearOutlinesTables();
}

void QRTOutlineCullingRender::LeaveOutlines()
{
    if (_outlineLock.owns_lock())
        _outlineLock.unlock();
    _outlinedRep = nullptr;
}

QRTOutlineBuilder* QRTOutlineCullingRender::GetBuilder()
{
    if (!_outlinedRep || !_outlinedRep->IsA3DRep())
        return nullptr;
    if (!_outlineLock.owns_lock())
        _outlineLock = std::unique_lock(GetOutlineLock());
    QRTOutlineBuilder* builder = static_cast<QRT3DRep*>(_outlinedRep)->GetOutlineBuilder();
    const bool isHovered = _furtive && _elementTypeOverride;
    if (!builder &&
        (_viewMode & HidingFaces || isHovered || _outlinedRep->IsAKindOf(QRTVizVertexBufferRep::MetaObject())))
        builder = &_builder;
    if (builder)
        builder->SetToleranceScale(_toleranceScale);
    return builder;
}

QRTOutlineBuilder* QRTOutlineCullingRender::GetReadyBuilder()
{
    QRTOutlineBuilder* const builder = GetBuilder();
    if (builder && !_knowsView && Get3DViewpoint()) {
        SetOutlineView(*builder, *this);
        const bool looksOnce = _furtive && (builder != &_builder || // others show their sharp edges, too
                                            _outlinedRep->IsAKindOf(QRTVizVertexBufferRep::MetaObject()));
        const bool isOverPicture = _support->GetDrawPathMode(); // the view turns in frames alone
        builder->SetLooksOnce(looksOnce, isOverPicture);
        _knowsView = true;
    }
    _isOutlineDue |= builder == &_builder && _viewMode & HidingFaces;
    return builder;
}

void QRTOutlineCullingRender::AddMesh(QRT3DBoundingGP& surface)
{
    if (QRTOutlineBuilder* const builder = GetReadyBuilder())
        builder->AddSurface(surface);
}

/// What draws itself as a surface is another one in each frame, so it needs the builder that forgets.
template <class Primitive>
bool QRTOutlineCullingRender::IsSelfDrawnOutline(Primitive& primitive)
{
    if (!(_viewMode & HidingFaces) || !(_viewMode & Outlines) ||
        _currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType)
        return false;
    if (GetReadyBuilder() == &_builder) {
        const SelfDrawnShape shape(*this, primitive, _viewport3D);
        std::vector<int> corners(shape.GetPoints().size() / 3);
        for (std::size_t i = 0; i < corners.size(); ++i)
            corners[i] = static_cast<int>(3 * i);
        _builder.AddTesselation(shape.GetPoints().data(), corners.data(), static_cast<int>(corners.size() / 3), nullptr,
                                nullptr, 0, nullptr, nullptr, 0, nullptr);
    }
    return !(_viewMode & Shading);
}

/// Points and lines show, also those with the look of a surface.
void QRTOutlineCullingRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    if (IsSelfDrawnOutline(primitive))
        return;
    const QRTGraphicAttributeSet former = _currentAttribute;
    const bool isShown = _viewMode & HidingFaces && former.GetType() >= QRTGraphicAttributeSet::SurfaceType &&
                         SelfDrawnShape(*this, primitive, _viewport3D).IsEmpty();
    if (isShown) {
        QRTGraphicAttributeSet look = former;
        look.SetType(QRTGraphicAttributeSet::LineType);
        SetCurrentAttribute(look);
    }
    QRTCullingRender::DrawDynamicGP(primitive);
    if (isShown)
        SetCurrentAttribute(former);
}

void QRTOutlineCullingRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    if (!IsSelfDrawnOutline(primitive))
        QRTCullingRender::DrawQRTVizDynamicPrimitive(primitive);
}

/// Without shading a surface only gives its outlines.
bool QRTOutlineCullingRender::IsOnlyOutlined(QRT3DBoundingGP& surface)
{
    if (!(_viewMode & Outlines))
        return false;
    AddMesh(surface);
    ShowCutBorder(surface);
    return !(_viewMode & Shading);
}

void QRTOutlineCullingRender::Draw3DFace(QRT3DFaceGP& face)
{
    if (!IsOnlyOutlined(face))
        QRTCullingRender::Draw3DFace(face);
}

void QRTOutlineCullingRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    if (!IsOnlyOutlined(face))
        QRTCullingRender::Draw3DPlanarFace(face);
}

void QRTOutlineCullingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    if (!IsOnlyOutlined(cylinder))
        QRTCullingRender::Draw3DCylinder(cylinder, 0);
}

void QRTOutlineCullingRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    if (!IsOnlyOutlined(pipe))
        QRTCullingRender::Draw3DCurvedPipe(pipe);
}

/// Where hidden lines are dashed a rep asks twice, with another attribute the second time.
void QRTOutlineCullingRender::AddInstance(QRTRep* rep)
{
    QRTOutlineBuilder* const builder = rep && rep == _outlinedRep ? GetBuilder() : nullptr;
    if (!builder)
        return;
    _isOutlineDue = false;
    if (!_keepsOutlines)
        builder->ComputeOutlines();
    if (_viewMode & HiddenEdges)
        _keepsOutlines = !_keepsOutlines;
    const OwnPrimitive<DrawnLines> outline(
        _displayList ? DrawnLines::MakeSeenOutline(*builder, nullptr, _opacityOfOutlines) : nullptr);
    if (outline)
        Draw3DLine(*outline);
    if (builder == &_builder && rep->IsAKindOf(QRT3DCustomRep::MetaObject()) &&
        !static_cast<QRT3DCustomRep*>(rep)->HasLines())
        DrawSharpEdges();
    if (!_keepsOutlines)
        builder->ClearOutlines();
}

/// Of the surfaces that were outlined last, and have no other edges.
void QRTOutlineCullingRender::DrawSharpEdges()
{
    std::vector<float> edges;
    _builder.ForEachSharpEdge([&](const std::array<QRTMathPointf, 2>& ends) {
        for (const QRTMathPointf& end : ends)
            edges.insert(edges.end(), end.Data(), end.Data() + 3);
    });
    const OwnPrimitive<QRT3DLineGP> line(
        new QRT3DLineGP(edges.data(), static_cast<int>(edges.size() / 3), 1, QRT3DLineGP::Segments));
    if (!edges.empty())
        Draw3DLine(*line);
}

/// Reps that know nothing of hidden lines show their surfaces, and that is all. Where these are sharp they have an edge.
void QRTOutlineCullingRender::DrawDueOutlines(QRTRep& rep)
{
    if (!_isOutlineDue || &rep != _outlinedRep || !HasOutline(*this, rep))
        return;
    const QRTGraphicAttributeSet look = GetLookOfOutline(rep);
    DrawAlsoHidden(*this, look, (_viewMode & HiddenEdges) != 0, QRTGraphicAttributeSet::LineType, [&] {
        AddInstance(&rep);
        DrawSharpEdges();
    });
}

// --- Borders of cuts ---------------------------------------------------------------------------------------------------

/// A path may show single faces of a rep. They belong to its solid, and not to the one that was closed last.
void QRTOutlineCullingRender::InheritElementType(int type, int on)
{
    QRTCullingRender::InheritElementType(type, on);
    if (on && type == QRTHighlightedInDepth && !_openCuts.empty())
        HasCutBorder();
}

/// Of a highlighted or furtive element, whose faces don't show. The driver draws them where it closes solids.
void QRTOutlineCullingRender::ShowCutBorder(QRT3DBoundingGP& surface)
{
    const bool isInDepth = _elementType == QRTHighlightedInDepth || _elementType == QRTFurtiveInDepth;
    if (MakesCutBorders() && isInDepth && HasCutBorder())
        Record(&surface, QRTDrawSurfaceAtCut, _elementType);
}

bool QRTOutlineCullingRender::HasCutBorder()
{
    const QRTRep* const rep = std::exchange(_newRep, nullptr);
    if (!rep)
        return _hasCutBorder;
    const QRT3DBoundingSphere* const sphere =
        rep->IsA3DRep() ? &static_cast<const QRT3DRep*>(rep)->GetBoundingElement() : nullptr;
    const bool isKnown = sphere && sphere->HasFinitePart() && !sphere->HasInfinitePart();
    _hasCutBorder = std::ranges::any_of(_openCuts, [&](const OpenCut& cut) {
        QRTSectionTree here;
        cut.tree.MoveTo(GetProduct() * cut.fromScene, here);
        return !isKnown ||
               here.Ask(QRTMathPoint(sphere->GetCenter()), double{sphere->GetRadius()}) == QRTSectionTree::Cut;
    });
    BeginSolid(*rep); // cut or not, its faces come when solids are closed
    return _hasCutBorder;
}

// --- View modes of reps and filters ------------------------------------------------------------------------------------

/// Whether the view lets a rep or a filter below it have this mode. One without hidden lines doesn't, also where the depths
/// tell which ones these are.
bool QRTOutlineCullingRender::MayChange(int mode) const
{
    if (_repSavedViewMode & HidingFaces && _support->ViewMode(WithoutHidden))
        return false;
    return !(_repSavedViewMode & (WithoutHidden | Wireframe | IsoLines | FacesAlone)) &&
           (mode & IsoLines || !(mode & Outlines) || _repSavedViewMode & Outlines);
}

/// Faces show their colours unless they only hide what lies behind them, whatever the view does with all others.
bool QRTOutlineCullingRender::ChangesColours(int mode) const
{
    return (mode ^ _repSavedViewMode) & HidingFaces && IsMainView();
}

void QRTOutlineCullingRender::OpenViewMode(int mode)
{
    _displayList->SetRepViewMode(mode);
    if (!ChangesColours(mode))
        return;
    _displayList->MixFaces();
    const unsigned isShown = mode & HidingFaces ? 0 : 1;
    _displayList->Open(QRTDisplayList::Bracket::HidingFaces, {isShown, QRTColorMask}, {1 - isShown, QRTColorMask},
                       QRTDisplayList::Surfaces);
}

void QRTOutlineCullingRender::CloseViewMode(int mode)
{
    if (ChangesColours(mode))
        _displayList->Close(QRTDisplayList::Bracket::HidingFaces);
    _displayList->SetRepViewMode(-1);
}

void QRTOutlineCullingRender::EnterViewMode(int mode)
{
    if (!MayChange(mode))
        return;
    const int shown = mode & IsoLines ? 0 : mode & AnyForm;
    _viewMode = (_viewMode & ~AnyForm) | shown;
    if (shown && _viewModeRep && _displayList)
        OpenViewMode(mode);
    if (mode & Wireframe) {
        _formerPolygonMode = _polygonMode;
        _polygonMode = 1;
    }
    if (_repSavedViewMode & Materials && _currentMaterial) {
        _formerMaterial = _currentMaterial;
        SetCurrentMaterial(nullptr);
    }
}

void QRTOutlineCullingRender::LeaveViewMode(int mode, bool isMarked)
{
    if (!MayChange(mode))
        return;
    _viewMode = (_viewMode & ~AnyForm) | _repSavedViewMode;
    if (_repSavedViewMode & Materials && _formerMaterial)
        SetCurrentMaterial(std::exchange(_formerMaterial, nullptr));
    if (mode & Wireframe)
        _polygonMode = std::exchange(_formerPolygonMode, 0);
    if (isMarked && !(mode & IsoLines) && _displayList)
        CloseViewMode(mode);
}

int QRTOutlineCullingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    if (!_support)
        return 0;
    _newRep = &rep;
    EnterOutlines(rep);
    if (!InitDrawRepresentation(rep))
        return 0;
    const int former = _viewMode & AnyForm;
    if (_filterViewModeState == Pending) {
        _filterViewModeState = Applied;
        if (former & RepsDecide && _filterViewMode > 0) {
            _repSavedViewMode = former;
            EnterViewMode(_filterViewMode);
        }
    } else if (_filterViewModeState == Idle && !_viewModeRep) {
        int needsPermission = 1;
        const int mode = rep.ViewMode(AnyForm, &needsPermission);
        if (mode > 0 && (former & RepsDecide || !needsPermission)) {
            _repSavedViewMode = former;
            _viewModeRep = &rep; // those below it have no say
            EnterViewMode(mode);
        }
    }
    return ExitDrawRepresentation(rep, inside, state);
}

int QRTOutlineCullingRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    if (!_support)
        return 0;
    DrawDueOutlines(rep);
    const int answer = InitEndDrawRepresentation(rep, state);
    if (_filterViewModeState == Idle && _viewModeRep == &rep) {
        LeaveViewMode(rep.ViewMode(AnyForm, nullptr), true);
        _viewModeRep = nullptr;
    }
    _newRep = nullptr;
    _hasCutBorder = false;
    ExitEndDrawRepresentation(rep);
    LeaveOutlines();
    return answer;
}

void QRTOutlineCullingRender::SetFilterRepViewMode(int mode)
{
    ++_filterNesting;
    if (_viewModeRep || _filterNesting != 1 || _filterViewModeState != Idle)
        return;
    _filterViewModeState = Pending;
    _filterViewMode = mode;
    _repSavedViewMode = _viewMode & AnyForm;
    if (_displayList && _repSavedViewMode & RepsDecide && mode > 0 && MayChange(mode & ~IsoLines))
        OpenViewMode(mode);
}

/// Before the visit of the bag ends, which takes its own material back in the view mode in which it began. If nothing was
/// shown below the filter, its mode has not begun either.
void QRTOutlineCullingRender::UnSetFilterRepViewMode()
{
    if (--_filterNesting != 0 || _filterViewModeState == Idle)
        return;
    const bool hasBegun = std::exchange(_filterViewModeState, Idle) == Applied;
    const int mode = std::exchange(_filterViewMode, 0);
    if (!(_repSavedViewMode & RepsDecide) || mode <= 0)
        return;
    if (_displayList && MayChange(mode & ~IsoLines))
        CloseViewMode(mode);
    if (hasBegun)
        LeaveViewMode(mode, false);
}

bool QRTOutlineCullingRender::IsMainView() const
{
    return _viewpoint3D && _viewpoint3D->IsMain3DViewpoint();
}

/// Where faces only hide what lies behind them they fill the depths, and show no colour. The planes of the view close the
/// solids that they cut, as those of filters do. Views beside the scene stay shaded, as without hidden lines.
void QRTOutlineCullingRender::BeginDraw(QRTViewpoint& viewpoint, unsigned channel)
{
    _viewModeOfSupport = _viewMode;
    if (_viewMode & HidingFaces && viewpoint.Is3D() && !static_cast<QRT3DViewpoint&>(viewpoint).IsMain3DViewpoint())
        SetViewMode(HidingFaces | Outlines, 0);
    QRTCullingRender::BeginDraw(viewpoint, channel);
    if (!_displayList || !IsMainView() || !(_viewMode & (Shading | HidingFaces)))
        return;
    if (_viewMode & HidingFaces)
        _displayList->Open(QRTDisplayList::Bracket::HidingFaces, {0, QRTColorMask}, {1, QRTColorMask},
                           QRTDisplayList::Surfaces);
    const float *points = nullptr, *normals = nullptr;
    int mode = 0;
    if (const int count = _displayList->GetClippingPlanes(&points, &normals, &mode); count > 0 && !_furtive) {
        const std::vector<int> values(count);
        _cut = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(count, points, normals, values.data()));
        _displayList->SetClippingPlanes(0, nullptr, nullptr, 0);
        _placeOfCut = _displayList->GetOpenCount();
        PushFilter(_cut.Get());
    }
}

/// Off for what the planes of the view don't cut, such as grounds.
void QRTOutlineCullingRender::SetClippingMode(int mode)
{
    QRTCullingRender::SetClippingMode(mode);
    if (_displayList && _cut)
        _displayList->LeaveOut(_placeOfCut, mode == 0);
}

void QRTOutlineCullingRender::EndDraw(QRTViewpoint& viewpoint)
{
    PopFilter(_cut.Get());
    _cut = nullptr;
    QRTCullingRender::EndDraw(viewpoint);
    _viewMode = _viewModeOfSupport;
}

// --- Tests ---------------------------------------------------------------------------------------------------------------

/// Faces that one sees through are left out of views that show all else, but for their outlines and the borders of their cuts.
/// Nobody sees the colour of faces here: they bring that of their rep's lines, for the rims of cuts.
bool QRTOutlineCullingRender::IsShownAnyway(const QRTGraphicAttributeSet& attributes)
{
    const bool isGlass = attributes.GetType() >= QRTGraphicAttributeSet::SurfaceType && attributes.IsTransparent();
    const bool isFace = isGlass || (attributes.GetType() >= QRTGraphicAttributeSet::SurfaceType && !IsInDrawing());
    if (isGlass && !QRTGetOpaqueFaces() && !(_viewMode & Outlines) && !(_displayList && _displayList->IsCutOpen()))
        return false;
    QRTGraphicAttributeSet look = attributes;
    if (isFace) {
        look.SetColor(_outlineLook.GetColor());
        look.SetColorRGBA(_outlineLook.GetColorWord());
    } else if (_viewMode & Outlines) { // of all lines before the faces they come last
        _outlineLook = look;
    }
    SetCurrentAttribute(look);
    return true;
}

int QRTOutlineCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes)
{
    return _viewMode & HidingFaces ? IsShownAnyway(attributes) : QRTCullingRender::IsDrawable(attributes);
}

int QRTOutlineCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element)
{
    return _viewMode & HidingFaces ? IsShownAnyway(attributes) : QRTCullingRender::IsDrawable(attributes, element);
}

/// Beyond one plane of the view may lie the wall that ends a solid behind the cut face of another one.
int QRTOutlineCullingRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius,
                                        int element)
{
    return _cut || _viewMode & HidingFaces ? IsDrawable(attributes, element)
                                           : QRTCullingRender::IsDrawable(attributes, center, radius, element);
}

int QRTOutlineCullingRender::IsSeen(const float* point, const float* normal)
{
    return _viewMode & Outlines ? 1 : QRTCullingRender::IsSeen(point, normal);
}
