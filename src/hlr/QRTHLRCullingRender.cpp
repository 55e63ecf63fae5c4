#include "hlr/QRTHLRCullingRender.h"

#include "clipping/QRTVisClippingPlanes.h"
#include "foundation/QRTDynamicGP.h"
#include "hlr/SelfDrawnShape.h"
#include "mathematics/QRTTolerance.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

using namespace QRTInternal;

QRTHLRCullingRender::QRTHLRCullingRender(const QRTSupport& support) : QRTCullingRender(support)
{
    _viewMode = static_cast<unsigned>(WithoutHidden |
                                      support.ViewMode(WithoutFaces | WithoutLines | WithoutPlanes | WithoutPoints));
}

QRTHLRCullingRender::~QRTHLRCullingRender() = default;

HRESULT QRTHLRCullingRender::ClearDLs()
{
    _instances.Clear();
    _known.clear();
    _hasPushed.clear();
    _hasSections = false;
    return S_OK;
}

// --- The walk --------------------------------------------------------------------------------------------------------

void QRTHLRCullingRender::BeginDraw(QRTViewpoint& viewpoint, unsigned channel)
{
    float *points = nullptr, *normals = nullptr;
    int mode = 0;
    const int count = _support->IsClipped(&points, &normals, &mode);
    if (count > 0 && !_furtive && viewpoint.Is3D()) {
        QRT3DBoundingSphere sphere;
        for (const QRTRep* rep : viewpoint.GetRepList())
            if (rep && rep->IsA3DRep())
                sphere += static_cast<const QRT3DRep*>(rep)->GetBoundingElement();
        PushPlanes(count, points, normals, nullptr, sphere, QRT4x4Matrix());
    }
    QRTCullingRender::BeginDraw(viewpoint, channel);
}

int QRTHLRCullingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _visited = &rep;
    const QRTModelIdentificator* const model = rep.GetIdentificator();
    if (model && model->IsSheetView() && _sheetViewDepth++ == 0) {
        _sheetView = ++_sheetViewCount;
        _isSheetViewEmpty = true;
    }
    if (rep.IsA3DRep()) {
        _sphere = static_cast<QRT3DRep&>(rep).GetBoundingElement();
        _sphere *= GetProduct();
    }
    constexpr unsigned char Body = 2;
    if (model && model->GetIntId() && rep.IsAKindOf(QRT3DSemanticBagRep::MetaObject()) &&
        static_cast<QRT3DSemanticBagRep&>(rep).GetType() == Body)
        _body = &rep;
    return QRTCullingRender::DrawRepresentation(rep, inside, state);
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
        _sheetViewCount -= _isSheetViewEmpty ? 1 : 0;
        _sheetView = 0;
    }
    return answer;
}

void QRTHLRCullingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    _attribute = _inheritanceState.color      ? _inheritedColor
                 : _inheritanceState.asmColor ? _inheritedASMColor
                                              : attributes;
    QRTCullingRender::SetCurrentAttribute(attributes);
}

// --- Instances -------------------------------------------------------------------------------------------------------

/// The same rep at the same place, cut by the same. Places count as the same within a tolerance: a place is entered by the
/// cell in which it lies, and looked for in all cells that the tolerance reaches.
bool QRTHLRCullingRender::IsKnown(const QRTRep& rep, const QRT4x4Matrix& position)
{
    const double tolerance = _toleranceScale * QRTGetDefaultTolerance().merge, perLength = 1 / (1000 * tolerance);
    const QRTVisHLRClippingVolume* const volume = _instances.GetLastClippingVolume();
    const float* const place = position.GetMatrix() + 12;
    const auto getKey = [&](const std::array<double, 3>& cell) {
        std::size_t key = reinterpret_cast<std::uintptr_t>(&rep) ^ reinterpret_cast<std::uintptr_t>(volume);
        for (const double number : cell)
            key = key * 0x9E3779B97F4A7C15u + std::bit_cast<std::uint64_t>(number + 0.0); // one zero
        return key ^ key >> 32;
    };
    const auto isSame = [&](const Known& known) {
        return known.rep == &rep && known.volume == volume &&
               std::equal(position.GetMatrix(), position.GetMatrix() + 16, known.position.GetMatrix(),
                          [&](float a, float b) { return std::abs(a - b) <= tolerance; });
    };
    std::array<double, 3> own, low, high;
    for (int i = 0; i < 3; ++i) {
        own[i] = std::floor(place[i] * perLength);
        low[i] = std::floor((place[i] - tolerance) * perLength);
        high[i] = std::floor((place[i] + tolerance) * perLength);
    }
    for (int corner = 0; corner < 8; ++corner) {
        std::array<double, 3> cell = low;
        bool isNew = true;
        for (int i = 0; i < 3; ++i)
            if (corner >> i & 1) {
                isNew &= low[i] != high[i];
                cell[i] = high[i];
            }
        if (!isNew)
            continue;
        const auto [first, last] = _known.equal_range(getKey(cell));
        if (std::any_of(first, last, [&](const auto& entry) { return isSame(entry.second); }))
            return true;
    }
    _known.emplace(getKey(own), Known{&rep, volume, position});
    return false;
}

void QRTHLRCullingRender::AddInstance(QRTRep* rep)
{
    if (!rep || _isBodyListed)
        return;
    const QRT4x4Matrix position = GetProduct();
    if (IsKnown(*rep, position))
        return;
    constexpr unsigned Thicknesses = 56, LineTypes = 64;
    unsigned inherited = 0;
    if (_inheritanceState.lineWidth) {
        inherited |= QRTHLRDisplayList::Thickness;
        const unsigned thickness = _savedLook.GetThickness();
        _attribute.SetThickness(thickness < Thicknesses ? thickness : 1);
    }
    if (_inheritanceState.lineType) {
        inherited |= QRTHLRDisplayList::LineType;
        const unsigned type = _savedLook.GetLineType();
        _attribute.SetLineType(type < LineTypes ? type : 1);
    }
    if (_inheritanceState.highlight)
        _attribute.SetHighlightMode(1);
    const QRTModelIdentificator* const own = rep->GetIdentificator();
    const bool isBody = _body && !(own && own->GetIntId());
    _instances.AddInstance(rep, position, _attribute, inherited, isBody ? _body->GetIdentificator() : nullptr,
                           _sheetView);
    _isBodyListed = isBody;
    _isSheetViewEmpty = false;
}

// --- Reps that know nothing of hidden lines --------------------------------------------------------------------------

void QRTHLRCullingRender::ListVisitedRep()
{
    const QRTGraphicAttributeSet look = _currentAttribute;
    SetCurrentAttribute({}); // that of outlines
    AddInstance(_visited);
    SetCurrentAttribute(look);
}

/// The engine draws its lines, and who fills the depths comes by himself. What is drawn over the scene, or as wires, stays as
/// it is.
bool QRTHLRCullingRender::IsListedSurface()
{
    if (!_displayList || !_visited || _furtive || _elementTypeOverride ||
        _currentAttribute.GetType() < QRTGraphicAttributeSet::SurfaceType)
        return false;
    ListVisitedRep();
    return true;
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
        const QRTMathPlane plane(QRTMathPoint(position * QRTMathPointf(points + 3 * i)),
                                 QRTMathVector(position * QRTMathVectorf(normals + 3 * i)));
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
    if (_hasPushed.back())
        _instances.PopClippingVolume();
    _hasPushed.pop_back();
}

void QRTHLRCullingRender::AddClippingPlanes(const float* record)
{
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
    _hasSections |= filter != nullptr;
    QRTCullingRender::AddClippingSections(filter);
}

void QRTHLRCullingRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes)
{
    _hasPushed.push_back(polygon && _viewpoint3D);
    if (_hasPushed.back())
        _instances.PushClippingVolume(new QRTVisHLRClippingVolumeBy2DProfile(
            static_cast<unsigned>(std::abs(polygon[0])), polygon + 1, GetProduct(), _sphere, *_viewpoint3D));
    QRTCullingRender::DrawScissor(polygon, attributes);
}

void QRTHLRCullingRender::EndDrawScissor()
{
    PopVolume();
    QRTCullingRender::EndDrawScissor();
}
