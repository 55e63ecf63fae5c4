/*
 * Keeps a list of clipping geometries and turns it into a tree of sections that renders can ask.
 * The filter holds the geometries themselves; its letter holds frozen copies, so a later change to
 * a geometry can't reach a letter in use. Each change of the list ends in OnGeometryChanged, which
 * replaces the letter. The letter makes its tree once, when it is first needed, and keeps the
 * parts that remain beside it. Its manager is used under a lock.
 */
#include "clipping/QRTVisClippingSectionsFilter.h"

#include "basics/QRTVizIntList.h"
#include "clipping/QRTVisClippingGeom.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisClippingGeom.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT3DBoundingSphere.h"

#include <algorithm>
#include <cstdio>

using namespace QRTInternal;

// --- The filter ------------------------------------------------------------------------------------------------------

QRTVisClippingSectionsFilter* QRTVisClippingSectionsFilter::Create()
{
    auto* const filter = new QRTVisClippingSectionsFilter;
    // Makes the first letter, over an empty list. GetSections reads the letter without a check, so
    // a filter must not be handed out before this.
    filter->OnGeometryChanged();
    return filter;
}

QRTVisClippingSectionsFilter::~QRTVisClippingSectionsFilter()
{
    for (QRTVisClippingGeom* geometry : _geometries) {
        // The geometry may live on with other owners and would then call a filter that is gone. It
        // is unlinked before Release, since that may end the geometry.
        std::erase(geometry->_filters, this);
        geometry->Release();
    }
}

l_QRTVisClippingSectionsFilter& QRTVisClippingSectionsFilter::GetSections() const
{
    return static_cast<l_QRTVisClippingSectionsFilter&>(*GetLetter());
}

// Call it after the list has changed, as the new letter freezes what stands in the list at that
// moment.
void QRTVisClippingSectionsFilter::OnGeometryChanged()
{
    SetLetter(QRTMake<l_QRTVisClippingSectionsFilter>(_geometries).Get());
}

HRESULT QRTVisClippingSectionsFilter::AddClippingGeom(QRTVisClippingGeom* geometry)
{
    // A geometry stands in the list once at most, so one AddRef here matches one Release on
    // removal.
    if (!geometry || _geometries.Contains(geometry))
        return E_FAIL;
    geometry->AddRef();
    geometry->_filters.push_back(this);
    _geometries.Append(geometry);
    OnGeometryChanged();
    return S_OK;
}

HRESULT QRTVisClippingSectionsFilter::RemoveClippingGeom(QRTVisClippingGeom* geometry)
{
    if (!geometry || !_geometries.Contains(geometry))
        return E_FAIL;
    _geometries.RemoveItem(geometry);
    std::erase(geometry->_filters, this);
    geometry->Release();
    OnGeometryChanged();
    return S_OK;
}

HRESULT QRTVisClippingSectionsFilter::RemoveAllClippingGeom()
{
    ::list<QRTVisClippingGeom> former;
    // The list is emptied before the geometries are released, so it never holds one that is
    // already gone.
    former.Swap(_geometries);
    for (QRTVisClippingGeom* geometry : former) {
        std::erase(geometry->_filters, this);
        geometry->Release();
    }
    OnGeometryChanged();
    return S_OK;
}

HRESULT QRTVisClippingSectionsFilter::GetClippingGeom(int i, QRTVisClippingGeom*& geometry) const
{
    if (i < 0 || i >= _geometries.Size())
        return E_FAIL;
    // No reference is added: the caller borrows the geometry, which the filter may release on its
    // next change. On failure the argument stays as it was.
    geometry = _geometries[i];
    return S_OK;
}

HRESULT QRTVisClippingSectionsFilter::GetClippingGeomCount(int& count) const
{
    count = _geometries.Size();
    return S_OK;
}

HRESULT QRTVisClippingSectionsFilter::GetTetraedronList(::list<QRTVisTetrahedron>& tetrahedra) const
{
    return GetSections().GetTetraedronList(tetrahedra);
}

// --- Its letter ------------------------------------------------------------------------------------------------------

namespace {

constexpr double OnPlane = 0.004; // what lies so little beyond a section still belongs to what it keeps

bool IsCutting(const QRTVisClippingGeom* geometry)
{
    return std::ranges::any_of(geometry->GetLetter()->GetSections(), &l_QRTVisClippingGeom::Section::IsCutting);
}

} // namespace

l_QRTVisClippingSectionsFilter::l_QRTVisClippingSectionsFilter(const ::list<QRTVisClippingGeom>& geometries)
    : CuttingLetter(OnPlane)
{
    // Each frozen copy belongs to this letter and is released in its destructor. The tree isn't
    // made here but on the first call of GetTree.
    for (QRTVisClippingGeom* geometry : geometries)
        _geometries.Append(geometry->Freeze());
    _manager.SetClippingGeomList(_geometries);
}

l_QRTVisClippingSectionsFilter::l_QRTVisClippingSectionsFilter(QRTSectionTree tree)
    : CuttingLetter(OnPlane), _cutsAll(true)
{
    // Runs through the same flag as GetTree, which then finds the work done and never asks the
    // manager. The tree must be in place before GetParts reads it.
    std::call_once(_isTreeMade, [&] {
        _tree = std::move(tree);
        _kept = GetParts(_tree);
    });
}

l_QRTVisClippingSectionsFilter::~l_QRTVisClippingSectionsFilter()
{
    for (QRTVisClippingGeom* geometry : _geometries)
        geometry->Release();
}

const QRTSectionTree& l_QRTVisClippingSectionsFilter::GetTree() const
{
    // Several threads may ask at once: one makes the tree, the others wait. The lock is also
    // needed, as other methods use the manager outside of this flag; those hold it themselves, so
    // they must not call GetTree. A failure isn't tried again, and the message comes only if some
    // geometry has a section that cuts.
    std::call_once(_isTreeMade, [&] {
        const std::scoped_lock lock(_lock);
        if (_manager.GetTree(_tree) != S_OK && std::ranges::any_of(_geometries, IsCutting))
            std::fputs("QRTViz: a filter's sections divide nothing, so it cuts nothing\n", stderr);
        _kept = GetParts(_tree);
    });
    return _tree;
}

const std::vector<CuttingLetter::ConvexPart>& l_QRTVisClippingSectionsFilter::GetKept() const
{
    // Called for its side effect: it fills the kept parts along with the tree.
    GetTree();
    return _kept;
}

HRESULT l_QRTVisClippingSectionsFilter::GetClippingGeomCount(int& count) const
{
    count = _geometries.Size();
    return S_OK;
}

HRESULT l_QRTVisClippingSectionsFilter::GetClippingGeom(int i, QRTVisClippingGeom*& geometry) const
{
    if (i < 0 || i >= _geometries.Size())
        return E_FAIL;
    geometry = _geometries[i];
    return S_OK;
}

HRESULT l_QRTVisClippingSectionsFilter::GetTetraedronList(::list<QRTVisTetrahedron>& tetrahedra) const
{
    const std::scoped_lock lock(_lock);
    return _manager.GetTetrahedronList(tetrahedra);
}

HRESULT l_QRTVisClippingSectionsFilter::GetClippingVolumeDomains(float*& vertices, float*& normals, int& floats,
                                                                 int*& indices, int*& triangles, int& zones) const
{
    const std::scoped_lock lock(_lock);
    return _manager.ComputeFullZoneSurfaces(vertices, normals, floats, indices, triangles, zones);
}

HRESULT l_QRTVisClippingSectionsFilter::ComputeScreenBasedPartitioning(
    QRT3DViewpoint* viewpoint, QRT3DViewport* viewport, const QRT4x4Matrix& matrix, float width, float height,
    float pixelsPerMillimetre, float ratio, float*& triangles, int& triangleCount, int*& sectionCounts,
    int& sectionTotal, int*& frontAttributes, float*& planes) const
{
    const std::scoped_lock lock(_lock);
    return _manager.ComputeScreenBasedPartitioning(viewpoint, viewport, matrix, width, height, pixelsPerMillimetre,
                                                   ratio, triangles, triangleCount, sectionCounts, sectionTotal,
                                                   frontAttributes, planes);
}

/// Renders that draw get the letter alone: nothing stops their walk at each leaf.
void l_QRTVisClippingSectionsFilter::Push(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    // Makes the tree now if no one has needed it yet, whether or not this render asks for places.
    GetTree();
    if (IsAsked(render))
        PushWithPlace(render, stack);
    if (!_geometries.IsEmpty() && !render.GetFiltersApply())
        render.AddClippingSections(this);
}

void l_QRTVisClippingSectionsFilter::Pop(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    // Takes back in reverse order what Push did, under the same conditions. The answers of the
    // render must therefore not change between the two calls, or the stack would lose its balance.
    if (!_geometries.IsEmpty() && !render.GetFiltersApply())
        render.RemoveClippingSections(this);
    if (IsAsked(render))
        stack.PopLetter();
}

QRTSectionTree::Answer l_QRTVisClippingSectionsFilter::Ask(const QRTMathPoint& center, double radius) const
{
    return GetTree().Ask(center, radius);
}

int l_QRTVisClippingSectionsFilter::IsPolygonFiltered(const QRTVizIntList&, QRTVizIntList&, QRTRepRender&)
{
    return -1; // triangle by triangle
}
