/*
 * Walks the reps of a view and parts them: what needs no computing of hidden lines goes on to the
 * base class to be recorded, and what does is put into _instances with its place, look and cuts.
 * DrawRepresentation notes the visited rep, its body and its sheet view; primitives and cuts that
 * arrive during the visit rely on these notes, and AddInstance turns them into an entry. Cuts open
 * and close in pairs, and an instance is tested against those open at that moment. _instances,
 * _listed and _lastListed share their indexes, so they grow and are emptied together.
 */
#include "hlr/QRTHLRCullingRender.h"

#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "foundation/QRTDynamicGP.h"
#include "geometry/TurnNormal.h"
#include "hlr/SelfDrawnShape.h"
#include "mathematics/QRTTolerance.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

using namespace QRTInternal;

QRTHLRCullingRender::QRTHLRCullingRender(const QRTSupport& support) : QRTCullingRender(support)
{
    _viewMode = static_cast<unsigned>(WithoutHidden |
                                      support.ViewMode(WithoutFaces | WithoutLines | WithoutPlanes | WithoutPoints));
    DisableMain3DHighlight(); // it is drawn over the lines
}

QRTHLRCullingRender::~QRTHLRCullingRender() = default;

HRESULT QRTHLRCullingRender::ClearDLs()
{
    // _lastListed and _listed hold indexes into _instances: to empty one without the others would
    // leave chains that lead to other reps. ListNothing ends here, while ListEdges and ListAll
    // stay in force.
    _instances.Clear();
    _listed.clear();
    _lastListed.Clear();
    _listsInstances = true;
    _hasPushed.clear();
    _hasLeftOut = false;
    return S_OK;
}

// --- The walk --------------------------------------------------------------------------------------------------------

void QRTHLRCullingRender::BeginDraw(QRTViewpoint& viewpoint, unsigned channel)
{
    float *points = nullptr, *normals = nullptr;
    int mode = 0;
    const int count = _support->IsClipped(&points, &normals, &mode);
    _sphere = {}; // for what cuts the whole view
    for (const QRTRep* rep : viewpoint.GetRepList())
        if (rep && rep->IsA3DRep())
            _sphere += static_cast<const QRT3DRep*>(rep)->GetBoundingElement();
    // Pushed before any rep opens a cut, these planes lie lowest and hold for the whole walk.
    if (count > 0 && !_furtive && viewpoint.Is3D())
        PushPlanes(count, points, normals, nullptr, _sphere, QRT4x4Matrix());
    QRTCullingRender::BeginDraw(viewpoint, channel);
}

int QRTHLRCullingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _visited = &rep;
    const QRTModelIdentificator* const model = rep.GetIdentificator();
    // Only sheet views count in the depth, and only the outermost takes a number: with one inside
    // another the depth goes 0, 1, 2 while _sheetView stays 1. EndDrawRepresentation must test the
    // same condition, or the depth never returns to 0.
    if (model && model->IsSheetView() && _sheetViewDepth++ == 0) {
        _sheetView = ++_sheetViewCount;
        _isSheetViewEmpty = true;
    }
    if (rep.IsA3DRep()) {
        _sphere = static_cast<QRT3DRep&>(rep).GetBoundingElement();
        _sphere *= GetProduct();
    }
    constexpr unsigned char Body = 2;
    // A rep listed beneath such a bag without an id of its own takes the bag's identity, see
    // AddInstance. With ListAll there is no body, so that each leaf can get its own entry.
    if (!_listsAll && model && model->GetIntId() && rep.IsAKindOf(QRT3DSemanticBagRep::MetaObject()) &&
        static_cast<QRT3DSemanticBagRep&>(rep).GetType() == Body)
        _body = &rep;
    const int answer = QRTCullingRender::DrawRepresentation(rep, inside, state);
    LookAtInterruption();
    // With ListAll a rep with children is walked on, and its leaves are listed in its place.
    const bool isListed = answer && _listsAll && rep.IsA3DRep() && !rep.GetChildren();
    if (isListed)
        ListVisitedRep();
    return isListed || _isInterrupted ? 0 : answer;
}

void QRTHLRCullingRender::LookAtInterruption()
{
    constexpr unsigned Many = 1024; // visits take a millisecond
    // Asked at every 1024th visit, and no more once it has said yes.
    if (_isOver && !_isInterrupted && ++_visitCount % Many == 0)
        _isInterrupted = _isOver();
}

int QRTHLRCullingRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    const int answer = QRTCullingRender::EndDrawRepresentation(rep, state);
    if (&rep == _body) {
        _body = nullptr;
        _isBodyListed = false;
    }
    const QRTModelIdentificator* const model = rep.GetIdentificator();
    if (model && model->IsSheetView() && --_sheetViewDepth == 0) {
        // A view that listed nothing gives its number back, so that the numbers have no gaps: if
        // the second of three is empty, the third gets 2.
        _sheetViewCount -= _isSheetViewEmpty ? 1 : 0;
        _sheetView = 0;
    }
    return answer;
}

void QRTHLRCullingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    // A colour from above goes before one of the assembly, and both before the rep's own.
    _attribute = _inheritanceState.color      ? _inheritedColor
                 : _inheritanceState.asmColor ? _inheritedASMColor
                                              : attributes;
    if (_attribute.IsHighlighted() && _attribute.IsLowlighted()) { // neither counts
        _attribute.SetHighlightMode(0);
        _attribute.SetLowlightMode(0);
    }
    QRTCullingRender::SetCurrentAttribute(attributes);
}

// --- Instances -------------------------------------------------------------------------------------------------------

double QRTHLRCullingRender::GetTolerance() const
{
    return _toleranceScale * QRTGetDefaultTolerance().merge;
}

/// In which a place lies that is shifted along all axes. Parts mostly stand at round numbers: no border lies there, where
/// one had to look on both sides.
QRTHLRCullingRender::Cell QRTHLRCullingRender::GetCell(const QRT4x4Matrix& position, double shift) const
{
    // Cells are 1000 tolerances wide. With a tolerance of 0.001 a part at 5 gives 5.3809 and
    // 5.3829 for the two shifts, both in cell 5; without the addend they would lie in 4 and 5.
    constexpr double BesideRoundNumbers = 0.3819;
    const double perLength = 1 / (1000 * GetTolerance());
    const float* const place = position.GetMatrix() + 12;
    Cell cell;
    for (int i = 0; i < 3; ++i)
        cell[i] = std::floor((place[i] + shift) * perLength + BesideRoundNumbers);
    return cell;
}

std::uint64_t QRTHLRCullingRender::GetKey(const QRTRep& rep, const Cell& cell) const
{
    // Different reps may get the same key; that costs only time, as IsListed compares rep, volume
    // and place again.
    std::uint64_t key =
        reinterpret_cast<std::uintptr_t>(&rep) ^ reinterpret_cast<std::uintptr_t>(_instances.GetLastClippingVolume());
    for (const double number : cell) {
        // The bits of -0.0 and 0.0 differ though both name the same cell; adding 0.0 makes them
        // alike.
        key = (key ^ std::bit_cast<std::uint64_t>(number + 0.0)) * 0x9E3779B97F4A7C15u; // one zero
        key ^= key >> 32; // whole numbers differ in their highest bits alone
    }
    return key;
}

/// By how much the axes of two places may differ that are the same within a tolerance: the farther a rep reaches from its
/// origin, the farther a turn moves it.
static double GetToleranceOfAxes(const QRTRep& rep, double tolerance)
{
    const double asRounded = QRTGetDefaultTolerance().angle;
    if (!rep.IsA3DRep())
        return asRounded;
    const QRT3DBoundingSphere& sphere = static_cast<const QRT3DRep&>(rep).GetBoundingElement();
    const double reach = (sphere.GetCenter() - QRTMathPointf()).Length() + sphere.GetRadius();
    // With a tolerance of 0.1 and a reach of 50 an element of the axes may differ by 0.002, or by
    // the default angle if that is larger. A reach below 1 counts as 1, which also avoids a
    // division by zero.
    return std::max(asRounded, tolerance / std::max(reach, 1.0));
}

/// The same rep at the same place, cut by the same. Places count as the same within a tolerance: a place is entered by the
/// cell in which it lies, and looked for in all cells that the tolerance reaches.
bool QRTHLRCullingRender::IsListed(const QRTRep& rep, const QRT4x4Matrix& position) const
{
    constexpr double OfRadius = 1e-3; // in a model in metres sheets lie nearer to each other than the tolerance
    const double radius =
        rep.IsA3DRep() ? double{static_cast<const QRT3DRep&>(rep).GetBoundingElement().GetRadius()} : 0;
    // With 0.01 and a radius of 2 it is 0.002. It never exceeds GetTolerance, from which the width
    // of the cells follows.
    const double tolerance = radius > 0 ? std::min(GetTolerance(), OfRadius * radius) : GetTolerance();
    const auto isSame = [&](std::uint32_t i) {
        if (_instances.GetInstanceRep(i) != &rep || _listed[i].volume != _instances.GetLastClippingVolume())
            return false;
        const float *const place = position.GetMatrix(), *const other = _instances.GetInstancePosition(i).GetMatrix();
        const auto areNear = [&](int begin, int end, double most) {
            return std::equal(place + begin, place + end, other + begin,
                              [&](float a, float b) { return std::abs(a - b) <= most; });
        };
        constexpr int Translation = 12;
        return areNear(Translation, 16, tolerance) && areNear(0, Translation, GetToleranceOfAxes(rep, tolerance));
    };
    // The two shifts lie at most two tolerances apart, far less than a cell, so they touch at most
    // two cells along each axis and eight in all.
    const Cell low = GetCell(position, -tolerance), high = GetCell(position, tolerance);
    for (int corner = 0; corner < 8; ++corner) {
        Cell cell = low;
        bool isNew = true;
        for (int i = 0; i < 3; ++i)
            if (corner >> i & 1) {
                // Where low and high agree along a chosen axis, this corner repeats a cell that is
                // searched anyway.
                isNew &= low[i] != high[i];
                cell[i] = high[i];
            }
        if (!isNew)
            continue;
        // The table gives the newest instance with this key, and before leads to the older ones.
        for (std::uint32_t i = _lastListed.Find(GetKey(rep, cell)); i != QRTInternal::NumberTable::Absent;
             i = _listed[i].before)
            if (isSame(i))
                return true;
    }
    return false;
}

void QRTHLRCullingRender::AddInstance(QRTRep* rep)
{
    if (!rep || !_listsInstances)
        return;
    const QRT4x4Matrix position = GetProduct();
    // Asked before the body is looked at: a rep that comes again, as for each of its faces, isn't
    // left out but already there.
    if (IsListed(*rep, position))
        return;
    if (_isBodyListed) {
        _hasLeftOut = true;
        return;
    }
    unsigned inherited = 0;
    // Counts as lent from above like a colour, as it lowlights the instance below and keeps an
    // inherited highlight from it.
    const bool isOffPlane = _inheritanceDepth.mode2D > 0;
    if (_inheritanceState.color || _inheritanceState.asmColor || isOffPlane)
        inherited |= QRTHLRDisplayList::Color;
    if (_inheritanceState.lineWidth) {
        inherited |= QRTHLRDisplayList::Thickness;
        _attribute.TakeThickness(_savedLook);
    }
    if (_inheritanceState.lineType) {
        inherited |= QRTHLRDisplayList::LineType;
        _attribute.SetLineType(_savedLook.GetLineType());
    }
    // Any of these three flags keeps the list from judging by the material. Opaque stands for a
    // transparency lent from above through which one doesn't see.
    if (const bool isGlass = AreSurfacesSeenThrough(); (isGlass || _inheritedTransparency) && !QRTGetOpaqueFaces())
        inherited |= isGlass ? QRTHLRDisplayList::Glass : QRTHLRDisplayList::Opaque;
    else if (rep->GetGraphicMaterial())
        inherited |= QRTHLRDisplayList::Looks; // a rep above may have replaced it
    if (isOffPlane)
        _attribute.SetLowlightMode(1);
    if (_inheritanceState.highlight && !isOffPlane)
        _attribute.SetHighlightMode(1);
    const QRTModelIdentificator* const own = rep->GetIdentificator();
    const bool isBody = _body && !(own && own->GetIntId());
    _instances.AddInstance(rep, position, _attribute, inherited, isBody ? _body->GetIdentificator() : nullptr,
                           _sheetView);
    // _listed must not grow when the list refused the rep. The new entry becomes the head of its
    // chain: if instance 0 had this key and the count is now 3, last becomes 2 and before 0. The
    // cell is that of the unshifted place, as IsListed searches to both sides.
    if (const unsigned count = _instances.NbInstances(); count > _listed.size()) { // no cut took it away
        std::uint32_t& last = _lastListed[GetKey(*rep, GetCell(position, 0))];
        _listed.push_back({_instances.GetLastClippingVolume(), std::exchange(last, count - 1)});
    }
    _isBodyListed = isBody;
    _isSheetViewEmpty = false;
}

// --- Reps that know nothing of hidden lines --------------------------------------------------------------------------

void QRTHLRCullingRender::ListVisitedRep()
{
    const QRTGraphicAttributeSet look = _currentAttribute;
    // This also sets _attribute, which AddInstance takes, so it has to come first. The former look
    // is put back for what the rep still draws.
    SetCurrentAttribute(GetLookOfOutline(*_visited));
    AddInstance(_visited);
    SetCurrentAttribute(look);
}

/// What is drawn over the scene, or as wires, stays as it is.
bool QRTHLRCullingRender::IsInScene() const
{
    return _displayList && _visited && !_furtive && !_elementTypeOverride;
}

/// The engine draws its lines, and who fills the depths comes by himself.
bool QRTHLRCullingRender::IsListedSurface()
{
    // True means that the caller must not record. With ListNothing it is true as well: such a
    // surface is neither listed nor recorded. A rep that draws ten faces comes here ten times, and
    // once it is listed IsListed stops the others.
    if (!IsInScene() || _currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType)
        return false;
    ListVisitedRep();
    return true;
}

/// A class that derives from custom reps may draw others than those that it holds.
void QRTHLRCullingRender::Draw3DEdge(QRT3DEdgeGP& edge)
{
    if (_listsEdges && IsInScene() && _currentAttribute.GetType() == QRTGraphicAttributeSet::LineType &&
        _visited->GetMetaObject() == QRT3DCustomRep::MetaObject())
        ListVisitedRep();
    else
        QRTCullingRender::Draw3DEdge(edge);
}

void QRTHLRCullingRender::Draw3DFace(QRT3DFaceGP& face)
{
    if (!IsListedSurface())
        QRTCullingRender::Draw3DFace(face);
}

void QRTHLRCullingRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    if (!IsListedSurface())
        QRTCullingRender::Draw3DPlanarFace(face);
}

void QRTHLRCullingRender::Draw3DMirror(QRT3DMirrorGP& mirror)
{
    if (!IsListedSurface())
        QRTCullingRender::Draw3DMirror(mirror);
}

void QRTHLRCullingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    if (!IsListedSurface())
        QRTCullingRender::Draw3DCylinder(cylinder, 0);
}

void QRTHLRCullingRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    if (!IsListedSurface())
        QRTCullingRender::Draw3DCurvedPipe(pipe);
}

void QRTHLRCullingRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    if (!IsListedSurface())
        QRTCullingRender::DrawQRTViz3DFace(face);
}

/// What draws itself is recorded too, and only hides.
template <class Primitive, class Base>
void QRTHLRCullingRender::RecordSelfDrawn(Primitive& primitive, Base record)
{
    if (_currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType || !_displayList || !_visited ||
        SelfDrawnShape(*this, primitive, _viewport3D).IsEmpty())
        return record();
    ListVisitedRep();
    // The bracket holds just this primitive; left open, it would take in what is recorded next.
    _displayList->Open(QRTDisplayList::Bracket::HidingFaces, {0, QRTColorMask}, {1, QRTColorMask},
                       QRTDisplayList::Surfaces);
    record();
    _displayList->Close(QRTDisplayList::Bracket::HidingFaces);
}

void QRTHLRCullingRender::DrawDynamicGP(QRTDynamicGP& primitive)
{
    RecordSelfDrawn(primitive, [&] { QRTCullingRender::DrawDynamicGP(primitive); });
}

void QRTHLRCullingRender::DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive)
{
    RecordSelfDrawn(primitive, [&] { QRTCullingRender::DrawQRTVizDynamicPrimitive(primitive); });
}

// --- Cuts ------------------------------------------------------------------------------------------------------------

/// Planes that keep the whole sphere are left out.
void QRTHLRCullingRender::PushPlanes(int count, const float* points, const float* normals, const int* identifiers,
                                     const QRT3DBoundingSphere& sphere, const QRT4x4Matrix& position)
{
    QRTVizPtrList<QRTMathPlane> planes;
    std::vector<int> kept;
    for (int i = 0; i < count; ++i) {
        // A normal doesn't turn as a point does when the matrix scales, hence TurnNormal.
        const QRTMathPlane plane(QRTMathPoint(position * QRTMathPointf(points + 3 * i)),
                                 QRTMathVector(QRTInternal::TurnNormal(QRTMathVectorf(normals + 3 * i), position)));
        // With a radius of 3 a centre 5 inside the plane isn't cut, one 2 inside is. A sphere
        // wholly outside keeps its plane, as that takes everything away. Empty or infinite spheres
        // prove nothing, so all planes stay.
        if (sphere.HasFinitePart() && !sphere.HasInfinitePart() &&
            plane.SignedDistanceTo(QRTMathPoint(sphere.GetCenter())) >= sphere.GetRadius())
            continue;
        planes.Append(new QRTMathPlane(plane));
        kept.push_back(identifiers ? identifiers[i] : 0);
    }
    _hasPushed.push_back(planes.Size() > 0);
    if (_hasPushed.back())
        _instances.PushClippingVolume(
            new QRTVisHLRClippingVolumeByPlanes(planes, sphere, identifiers ? kept.data() : nullptr));
}

void QRTHLRCullingRender::PopVolume()
{
    if (_hasPushed.empty())
        return;
    // Each open cut has an entry, even if all its planes were left out: such a cut must not pop
    // the volume of one around it.
    if (_hasPushed.back())
        _instances.PopClippingVolume();
    _hasPushed.pop_back();
}

void QRTHLRCullingRender::AddClippingPlanes(const float* record)
{
    // A null record opens nothing, and RemoveClippingPlanes closes nothing for it; both tests have
    // to stay alike.
    if (record) {
        const QRTVisClippingPlanes planes = QRTVisClippingPlanes::Of(record);
        PushPlanes(planes.count, planes.points[0], planes.normals[0], planes.secondValues, _sphere, GetProduct());
    }
    QRTCullingRender::AddClippingPlanes(record);
}

void QRTHLRCullingRender::RemoveClippingPlanes(const float* record)
{
    if (record)
        PopVolume();
    QRTCullingRender::RemoveClippingPlanes(record);
}

void QRTHLRCullingRender::AddClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    constexpr std::size_t Many = 24;
    if (filter) {
        QRT4x4Matrix fromScene;
        GetProduct().GetInvertedMatrix(fromScene);
        QRTSectionTree tree;
        filter->GetTree().MoveTo(fromScene, tree);
        // From 25 nodes on this is reported, but the sections still cut.
        _hasLeftOut |= tree.nodes.size() > Many;
        _hasPushed.push_back(!tree.nodes.empty());
        if (_hasPushed.back())
            _instances.PushClippingVolume(new QRTVisHLRClippingVolumeBySections(std::move(tree), _sphere));
    }
    QRTCullingRender::AddClippingSections(filter);
}

void QRTHLRCullingRender::RemoveClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    if (filter)
        PopVolume();
    QRTCullingRender::RemoveClippingSections(filter);
}

void QRTHLRCullingRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes)
{
    // EndDrawScissor can't tell whether something was pushed, so each scissor makes an entry, even
    // with a null polygon.
    _hasPushed.push_back(polygon && _viewpoint3D);
    if (_hasPushed.back())
        _instances.PushClippingVolume(new QRTVisHLRClippingVolumeBy2DProfile(
            static_cast<unsigned>(std::abs(polygon[0])), polygon + 1, GetProduct(), _sphere, *_viewpoint3D));
    QRTCullingRender::DrawScissor(polygon, attributes);
    // The first number is the count, and its sign tells about the border: 4 cuts with a border, -4
    // cuts alike without one.
    const bool hasBorder = polygon && polygon[0] >= 1;
    if (!hasBorder || !_displayList)
        return;
    auto* const nothing = new QRT3DLineGP; // borders come with the first primitive inside, and listed bodies leave none
    _displayList->Keep(*nothing);
    _displayList->AddGeometry(QRTInDepth, nothing, QRTDrawLine3D);
}

void QRTHLRCullingRender::EndDrawScissor()
{
    PopVolume();
    QRTCullingRender::EndDrawScissor();
}
