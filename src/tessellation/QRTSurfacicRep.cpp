/*
 * Keeps the faces, edges, further element sets, isoparametric lines and coarser levels of one
 * triangulated body together with their looks, and gives them up in the destructor. FindElement
 * turns a running number into a kind and an index; the methods that take such a number switch on
 * its answer, while those by kind index the lists directly. Setters end in GeometryChanged or
 * LookChanged, which drop what the body has derived and cached, so a new setter has to call one of
 * them too. Primitives are taken over with the caller's reference, without adding one.
 */
#include "tessellation/QRTSurfacicRep.h"

#include "foundation/QRTGeomGPSet.h"
#include "looks/ShadowChanges.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/DrawnBody.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// Negative indices fail here, so callers can pass on whatever they were given and need no check of
// their own.
template <class Items>
bool Has(const Items& items, int i)
{
    return 0 <= i && i < static_cast<int>(items.size());
}

// A missing look leaves the output untouched, so callers must test the result before they use it.
HRESULT CopyLook(const QRTGraphicAttributeSet* look, QRTGraphicAttributeSet& out)
{
    if (!look)
        return E_FAIL;
    out = *look;
    return S_OK;
}

// Slots can be null: SetGeomElement stores what it gets, also a null edge.
void ReleaseIfAny(QRTGraphicPrimitive* primitive)
{
    if (primitive)
        primitive->Release();
}

} // namespace

QRTSurfacicRep::QRTSurfacicRep() = default;

QRTSurfacicRep::QRTSurfacicRep(QRTModelIdentificator& identificator, void* controller)
    : QRT3DGeomRep(identificator, controller)
{}

// Each kind ends differently: faces, edges and lines lose one reference, levels go through Destroy
// in CleanLODs, and looks end with the lists that hold them.
QRTSurfacicRep::~QRTSurfacicRep()
{
    for (const FaceOfBody& face : _faces)
        ReleaseIfAny(face.face);
    for (QRT3DEdgeGP* const edge : _edges)
        ReleaseIfAny(edge);
    delete _sets;
    for (const IsoGroup& group : _isos) {
        // The array itself belongs to the body as well, so whoever calls AddGeomIso must have made
        // it with new[].
        std::for_each(group.lines, group.lines + group.count, ReleaseIfAny);
        delete[] group.lines;
    }
    CleanLODs();
    for (auto& drawn : _drawn)
        delete drawn.exchange(nullptr);
    delete _edgesOfFaces.exchange(nullptr);
    if (_vertexBuffer)
        _vertexBuffer->Release();
}

QRTSurfacicRep* QRTSurfacicRep::CreateRep()
{
    return new QRTSurfacicRep;
}

int QRTSurfacicRep::IsSurfacic() const
{
    return 1;
}

// For changes of shape or of the element lists. The outlines and the table of edges by face depend
// on geometry alone, so they go here and survive a mere change of look.
void QRTSurfacicRep::GeometryChanged()
{
    _outlineBuilder.reset();
    delete _edgesOfFaces.exchange(nullptr);
    LookChanged();
}

// Whatever depends on looks is dropped, not rebuilt: the next one who asks makes it again.
// References to a drawn body that were obtained before this call are dead afterwards.
void QRTSurfacicRep::LookChanged()
{
    for (auto& drawn : _drawn)
        delete drawn.exchange(nullptr);
    // Minus one means not computed yet. Zero would be a valid answer for both: the first face, or
    // no glass.
    _dominantFace = _hasGlass = -1;
    QRT3DGeomRep::LookChanged();
}

// All elements by number -----------------------------------------------------------------------------------------------

QRTSurfacicRep::Element QRTSurfacicRep::FindElement(int number) const
{
    // Each step subtracts the elements it has passed, so the rest is an index into the next list.
    // With 3 faces, 5 edges and one set of 4, number 9 becomes 6, then 1: the second element of
    // the set. Number 12 becomes 9, 4, then 0: the first group of isoparametric lines.
    if (number < 0)
        return {Element::Nothing, 0, nullptr};
    if (Has(_faces, number))
        return {Element::Face, number, nullptr};
    number -= GeomNumberOfFaces();
    if (Has(_edges, number))
        return {Element::Edge, number, nullptr};
    number -= GeomNumberOfEdges();
    for (QRTGeomGPSet* set = _sets; set; set = set->GetNext()) {
        if (number < set->GetSize())
            return {Element::OfSet, number, set};
        number -= set->GetSize();
    }
    return Has(_isos, number) ? Element{Element::Iso, number, nullptr} : Element{Element::Nothing, 0, nullptr};
}

// Groups of isoparametric lines are left out on purpose: their numbers begin at this count, and
// FindElement relies on the same sum.
int QRTSurfacicRep::GetElementCount() const
{
    int count = GeomNumberOfFaces() + GeomNumberOfEdges();
    for (const QRTGeomGPSet* set = _sets; set; set = set->GetNext())
        count += set->GetSize();
    return count;
}

QRTGraphicPrimitive* QRTSurfacicRep::GetGeomElement(int number)
{
    const Element element = FindElement(number);
    switch (element.kind) {
    case Element::Face:
        return _faces[element.i].face;
    case Element::Edge:
        return _edges[element.i];
    case Element::OfSet:
        return element.set->GetGP(element.i);
    // A group of isoparametric lines is an array and not one primitive, so its number gives null
    // here; GeomIso returns it.
    default:
        return nullptr;
    }
}

// The reverse of FindElement, by comparing pointers in the same order: faces, edges, sets. It is a
// linear search, so a loop over all elements that calls it grows with the square of their count.
int QRTSurfacicRep::GetGeomIndex(const QRTGraphicPrimitive* primitive) const
{
    if (const auto face = std::ranges::find(_faces, primitive, &FaceOfBody::face); face != _faces.end())
        return static_cast<int>(face - _faces.begin());
    if (const auto edge = std::ranges::find(_edges, primitive); edge != _edges.end())
        return GeomNumberOfFaces() + static_cast<int>(edge - _edges.begin());
    int first = GeomNumberOfFaces() + GeomNumberOfEdges();
    for (QRTGeomGPSet* set = _sets; set; set = set->GetNext()) {
        for (int i = 0; i < set->GetSize(); ++i)
            if (set->GetGP(i) == primitive)
                return first + i;
        first += set->GetSize();
    }
    return -1;
}

// The casts don't check anything: the caller must give a primitive of the kind that stands at this
// number. Numbers of isoparametric lines and numbers out of range change nothing, and the caches
// stay.
void QRTSurfacicRep::SetGeomElement(int number, QRTGraphicPrimitive* primitive)
{
    const Element element = FindElement(number);
    switch (element.kind) {
    case Element::Face:
        ReplaceFace(element.i, static_cast<QRT3DFaceGP*>(primitive));
        break;
    case Element::Edge:
        // The new edge is in its slot before the former one loses its reference.
        ReleaseIfAny(std::exchange(_edges[element.i], static_cast<QRT3DEdgeGP*>(primitive)));
        break;
    case Element::OfSet:
        element.set->SetGP(element.i, primitive);
        break;
    default:
        return;
    }
    GeometryChanged();
}

// Elements of sets take their dimension from the kind of the set; kinds that are neither lines nor
// faces count as points, 0. Groups of isoparametric lines give -1, like numbers that don't exist.
int QRTSurfacicRep::GetGPDimension(int number) const
{
    const Element element = FindElement(number);
    switch (element.kind) {
    case Element::Face:
        return 2;
    case Element::Edge:
        return 1;
    case Element::OfSet:
        break;
    default:
        return -1;
    }
    switch (element.set->GetType()) {
    case QRTGeomBorderEdges:
    case QRTGeomSharpEdges:
    case QRTGeomSmoothEdges:
    case QRTGeomLines:
        return 1;
    case QRTGeomFaces:
        return 2;
    default:
        return 0;
    }
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GetGraphicAttribut(int number) const
{
    const Element element = FindElement(number);
    switch (element.kind) {
    case Element::Face:
        return _faces[element.i].look.get();
    case Element::Edge:
        return &_edgesLook;
    case Element::OfSet:
        // A set has either a look for each element or one for all of them; WithGAS tells which,
        // and the wrong getter must not be asked.
        return element.set->WithGAS() ? element.set->GetGAS(element.i) : element.set->GetGAS();
    default:
        return nullptr;
    }
}

HRESULT QRTSurfacicRep::GetGraphicAttribut(int number, QRTGraphicAttributeSet& look) const
{
    return CopyLook(GetGraphicAttribut(number), look);
}

HRESULT QRTSurfacicRep::SetGraphicAttribut(int number, const QRTGraphicAttributeSet& look)
{
    const Element element = FindElement(number);
    switch (element.kind) {
    case Element::Face:
        return SetGeomFaceAttribut(element.i, look);
    case Element::Edge:
        // All edges share one look, so the number of a single edge repaints every edge in the
        // list.
        return SetGeomEdgesAttribut(look);
    case Element::OfSet:
        return SetGeomEltAttribut(element.set->GetType(), element.i, look);
    default:
        return E_FAIL;
    }
}

// Faces and edges ------------------------------------------------------------------------------------------------------

int QRTSurfacicRep::GeomNumberOfFaces() const
{
    return static_cast<int>(_faces.size());
}

QRT3DFaceGP* QRTSurfacicRep::GeomFace(int i) const
{
    return Has(_faces, i) ? _faces[i].face : nullptr;
}

HRESULT QRTSurfacicRep::AddGeomFace(QRT3DFaceGP* face, QRTGraphicAttributeSet* look)
{
    // Owning the look before the checks means that each return below ends it, also when the face
    // is refused.
    Look own(look);
    if (!face || !look) {
        ReleaseIfAny(face);
        return E_FAIL;
    }
    // A face over another buffer means that one buffer no longer serves the whole body, so the
    // shared arrangement is given up before the face joins.
    if (_vertexBuffer && face->GetVertexBuffer() != _vertexBuffer)
        ExplodeGeometry();
    _faces.push_back({face, std::move(own)});
    GeometryChanged();
    return S_OK;
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GeomFaceAttribut(int i) const
{
    return Has(_faces, i) ? _faces[i].look.get() : nullptr;
}

HRESULT QRTSurfacicRep::GetGeomFaceAttribut(int i, QRTGraphicAttributeSet& look) const
{
    return CopyLook(GeomFaceAttribut(i), look);
}

/// A level has one look. A face that leaves it keeps its own as long as one sees it, and the last one takes the level along.
HRESULT QRTSurfacicRep::SetGeomFaceAttribut(int i, const QRTGraphicAttributeSet& look)
{
    if (!GeomFaceAttribut(i))
        return E_FAIL;
    // This needs the former look and the new one, so it has to come before the exchange.
    QRTInternal::NoteOpacity(*_faces[i].look, look);
    const QRTGraphicAttributeSet former = std::exchange(*_faces[i].look, look);
    // Looks are compared by value: each face has its own object, and equal ones count as the same
    // look.
    const auto hasFormer = [&](const FaceOfBody& face) { return face.look && *face.look == former; };
    for (Level& level : _levels) {
        // Painting with an equal look must end here: the face would seem to leave the level, and
        // the sag would grow with each call.
        if (!(*level.look == former) || former == look)
            continue;
        // The level now shows this face wrongly, so its sag grows by the face's diameter as the
        // hypotenuse: sag 0.3 and radius 0.2 give 0.5. Searching from the back finds an unpainted
        // face at once when all are painted in order. Once none has the former look, the level
        // takes the new one and keeps the sag it has reached.
        if (std::any_of(_faces.rbegin(), _faces.rend(), hasFormer)) // whoever paints all begins at the first
            level.sag = std::hypot(level.sag, _faces[i].face ? 2 * _faces[i].face->GetSphereRadius() : 0);
        else
            *level.look = look;
    }
    LookChanged();
    return S_OK;
}

int QRTSurfacicRep::GeomNumberOfEdges() const
{
    return static_cast<int>(_edges.size());
}

QRT3DEdgeGP* QRTSurfacicRep::GeomEdge(int i) const
{
    return Has(_edges, i) ? _edges[i] : nullptr;
}

HRESULT QRTSurfacicRep::AddGeomEdge(QRT3DEdgeGP* edge)
{
    // Unlike a face, an edge brings no look: it takes the one that all edges share.
    if (!edge)
        return E_FAIL;
    _edges.push_back(edge);
    GeometryChanged();
    return S_OK;
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GeomEdgeAttributes() const
{
    return &_edgesLook;
}

HRESULT QRTSurfacicRep::GetGeomEdgesAttribut(QRTGraphicAttributeSet& look) const
{
    look = _edgesLook;
    return S_OK;
}

HRESULT QRTSurfacicRep::SetGeomEdgesAttribut(const QRTGraphicAttributeSet& look)
{
    _edgesLook = look;
    LookChanged();
    return S_OK;
}

// Further elements by kind ----------------------------------------------------------------------------------------------

QRTGeomGPSet* QRTSurfacicRep::GetGeomGPSet() const
{
    return _sets;
}

// The former chain is neither ended nor returned, so fetch it with GetGeomGPSet first. Handing in
// the same chain again is a way to drop the caches after changing it directly.
HRESULT QRTSurfacicRep::SetGeomGPSet(QRTGeomGPSet* sets)
{
    _sets = sets;
    GeometryChanged();
    return S_OK;
}

int QRTSurfacicRep::GeomNumberOfElt(QRTGeomType type) const
{
    const QRTGeomGPSet* const set = _sets ? _sets->Get(type) : nullptr;
    return set ? set->GetSize() : 0;
}

QRTGraphicPrimitive* QRTSurfacicRep::GeomElt(QRTGeomType type, int i) const
{
    // Without sets the count is 0, so the range check also keeps the null chain from being
    // followed.
    return 0 <= i && i < GeomNumberOfElt(type) ? _sets->Get(type)->GetGP(i) : nullptr;
}

HRESULT QRTSurfacicRep::AddGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* look)
{
    Look own(look);
    if (!primitive)
        return E_FAIL;
    QRTGeomGPSet* set = _sets ? _sets->Get(type) : nullptr;
    if (!set) {
        std::unique_ptr<QRTGeomGPSet> created(QRTGeomGPSet::Allocate(1, type));
        if (!created) {
            primitive->Release();
            return E_FAIL;
        }
        // The chain is kept by rising type, and a set that belongs before the first becomes the
        // new head. This order decides the element numbers: a new element shifts those of all
        // later sets by one.
        if (!_sets || type < _sets->GetType()) {
            created->SetNext(_sets);
            _sets = created.get();
        } else if (FAILED(_sets->Insert(created.get()))) {
            primitive->Release();
            return E_FAIL;
        }
        // Until here the pointer still owned the set, so that a failed Insert ends it. From now on
        // the chain does.
        set = created.release();
    } else if (const HRESULT result = set->Resize(set->GetSize() + 1); FAILED(result)) {
        primitive->Release();
        return result;
    }
    // A new set was allocated with one slot and an existing one has just grown by one, so in both
    // cases the last slot is the free one.
    const int last = set->GetSize() - 1;
    const HRESULT result = set->SetGP(last, primitive);
    if (FAILED(result))
        return result;
    // In a set with one common look, the look given here replaces it for the elements added
    // earlier too. Without a look the set keeps what it has.
    if (look)
        set->WithGAS() ? set->SetGAS(last, own.release()) : set->SetGAS(own.release());
    GeometryChanged();
    return S_OK;
}

HRESULT QRTSurfacicRep::ReplaceGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, int i)
{
    // Only an existing slot can be filled; AddGeomElt is what makes a set longer.
    if (!primitive || i < 0 || i >= GeomNumberOfElt(type))
        return E_FAIL;
    GeometryChanged();
    return _sets->Get(type)->SetGP(i, primitive);
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GeomEltAttribut(QRTGeomType type) const
{
    QRTGeomGPSet* const set = _sets ? _sets->Get(type) : nullptr;
    return set ? set->GetGAS() : nullptr;
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GeomEltAttribut(QRTGeomType type, int i) const
{
    if (i < 0 || i >= GeomNumberOfElt(type))
        return nullptr;
    QRTGeomGPSet* const set = _sets->Get(type);
    return set->WithGAS() ? set->GetGAS(i) : set->GetGAS();
}

HRESULT QRTSurfacicRep::GetGeomEltAttribut(QRTGeomType type, int i, QRTGraphicAttributeSet& look) const
{
    return CopyLook(GeomEltAttribut(type, i), look);
}

HRESULT QRTSurfacicRep::SetGeomEltAttribut(QRTGeomType type, const QRTGraphicAttributeSet& look)
{
    QRTGeomGPSet* const set = _sets ? _sets->Get(type) : nullptr;
    // A set with a look for each element is refused, as one look can't stand for them. A set that
    // has no look yet gets its first one here.
    if (!set || set->WithGAS())
        return E_FAIL;
    LookChanged();
    return set->SetGAS(new QRTGraphicAttributeSet(look));
}

HRESULT QRTSurfacicRep::SetGeomEltAttribut(QRTGeomType type, int i, const QRTGraphicAttributeSet& look)
{
    // This refuses an element without a look as well as one out of range, so it can't give a set
    // its first look.
    if (!GeomEltAttribut(type, i))
        return E_FAIL;
    QRTGeomGPSet* const set = _sets->Get(type);
    LookChanged();
    // Where the set has one look, naming a single element repaints the whole set.
    return set->WithGAS() ? set->SetGAS(i, new QRTGraphicAttributeSet(look))
                          : set->SetGAS(new QRTGraphicAttributeSet(look));
}

// Isoparametric lines --------------------------------------------------------------------------------------------------

int QRTSurfacicRep::GeomNumberOfIsos() const
{
    return static_cast<int>(_isos.size());
}

QRT3DLineGP** QRTSurfacicRep::GeomIso(int i, int* count) const
{
    const bool exists = Has(_isos, i);
    if (count)
        *count = exists ? _isos[i].count : 0;
    return exists ? _isos[i].lines : nullptr;
}

HRESULT QRTSurfacicRep::AddGeomIso(QRT3DLineGP** lines, QRTGraphicAttributeSet* look, int count)
{
    // The order matters: the search for null lines runs only once the array exists and the count
    // isn't negative. A count of 0 passes, and makes an empty group.
    const bool isWhole = lines && look && count >= 0 && std::find(lines, lines + count, nullptr) == lines + count;
    if (!isWhole)
        return QRT3DGeomRep::AddGeomIso(lines, look, count); // ends them
    _isos.push_back({lines, count, Look(look)});
    GeometryChanged();
    return S_OK;
}

const QRTGraphicAttributeSet* QRTSurfacicRep::GeomIsoAttribut(int i) const
{
    return Has(_isos, i) ? _isos[i].look.get() : nullptr;
}

HRESULT QRTSurfacicRep::GetGeomIsoAttribut(int i, QRTGraphicAttributeSet& look) const
{
    return CopyLook(GeomIsoAttribut(i), look);
}

HRESULT QRTSurfacicRep::SetGeomIsoAttribut(int i, const QRTGraphicAttributeSet& look)
{
    if (!GeomIsoAttribut(i))
        return E_FAIL;
    *_isos[i].look = look;
    LookChanged();
    return S_OK;
}

// Levels ---------------------------------------------------------------------------------------------------------------

int QRTSurfacicRep::NumberOfLODs() const
{
    return static_cast<int>(_levels.size());
}

QRT3DFaceGP* QRTSurfacicRep::LODFace(int i) const
{
    return Has(_levels, i) ? _levels[i].face : nullptr;
}

float QRTSurfacicRep::LODSag(int i) const
{
    return Has(_levels, i) ? _levels[i].sag : 0;
}

const QRTGraphicAttributeSet* QRTSurfacicRep::LODFaceAttribut(int i) const
{
    return Has(_levels, i) ? _levels[i].look.get() : nullptr;
}

HRESULT QRTSurfacicRep::GetLODFaceAttribut(int i, QRTGraphicAttributeSet& look) const
{
    return CopyLook(LODFaceAttribut(i), look);
}

HRESULT QRTSurfacicRep::SetLODFaceAttribut(int i, const QRTGraphicAttributeSet& look)
{
    if (!LODFaceAttribut(i))
        return E_FAIL;
    *_levels[i].look = look;
    LookChanged();
    return S_OK;
}

// Levels are appended as they come and not sorted, so the caller adds them by rising sag.
HRESULT QRTSurfacicRep::AddLOD(QRT3DFaceGP* face, QRTGraphicAttributeSet* look, float sag)
{
    Look own(look);
    // Written as a negation so that a sag that is not a number is refused along with negative
    // ones.
    if (!face || !look || !(sag >= 0)) {
        ReleaseIfAny(face);
        return E_FAIL;
    }
    if (_vertexBuffer && face->GetVertexBuffer() != _vertexBuffer)
        ExplodeGeometry();
    _levels.push_back({face, std::move(own), sag});
    GeometryChanged();
    return S_OK;
}

void QRTSurfacicRep::CleanLODs()
{
    // The list is emptied before the faces end, so the body no longer names a level that is being
    // destroyed. The looks end with the temporary list, after the loop.
    for (const Level& level : std::exchange(_levels, {}))
        QRTGraphicPrimitive::Destroy(level.face);
    LookChanged();
}
