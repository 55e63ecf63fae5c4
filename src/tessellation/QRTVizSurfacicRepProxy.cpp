/*
 * Builds light drawable forms of tessellated bodies, and lets a coarse one get finer while others
 * go on holding the same object. BuildFrom turns a body's primitives and looks into sets over its
 * vertex buffer; GatherDrawn later turns those sets into the lists of which a DrawnBody is made.
 * Finer geometry arrives through TakeGeometryOf, which swaps primitives and their ownership, so
 * that the finer form carries the former geometry away when it is destroyed. GetLeafContent makes
 * the DrawnBody on first demand and keeps it in an atomic pointer, which several threads may race
 * to fill.
 */
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepWeakRef.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizExtendedPrimitiveSet.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DGeomRep.h"
#include "system/As.h"
#include "tessellation/QRTSurfacicRep.h"
#include "tessellation/QRTVRXRep.h"

#include <algorithm>
#include <utility>

using namespace QRTInternal;

namespace {

/// Packed primitives of one kind, on their way into a set.
class Gathered
{
public:
    template <class GetPrimitive>
    Gathered(int count, GetPrimitive getPrimitive)
    {
        for (int i = 0; i < count; ++i)
            _primitives.push_back(getPrimitive(i));
    }

    QRTVizPrimitiveSet* WithOneLook(int type, const QRTGraphicAttributeSet* look) const
    {
        return new QRTVizSimplePrimitiveSet(GetCount(), GetArray(), look, static_cast<QRTVizGeomType>(type), 0);
    }
    template <class GetLook>
    QRTVizPrimitiveSet* WithLooks(int type, GetLook getLook) const
    {
        // The arrays go to the set, and nothing here frees them. A primitive without a look keeps
        // the default one at its place, so that primitive i and look i still belong together.
        auto* const looks = new QRTGraphicAttributeSet[GetCount()];
        for (unsigned i = 0; i < GetCount(); ++i)
            if (const QRTGraphicAttributeSet* const look = getLook(static_cast<int>(i)))
                looks[i] = *look;
        return new QRTVizExtendedPrimitiveSet(GetCount(), GetArray(), looks, static_cast<QRTVizGeomType>(type), 0);
    }

private:
    unsigned GetCount() const { return static_cast<unsigned>(_primitives.size()); }
    QRTVizPrimitive** GetArray() const
    {
        auto* const array = new QRTVizPrimitive*[_primitives.size()];
        std::copy(_primitives.begin(), _primitives.end(), array);
        return array;
    }

    std::vector<QRTVizPrimitive*> _primitives;
};

} // namespace

QRTVizSurfacicRepProxy::~QRTVizSurfacicRepProxy()
{
    // The order counts. The DrawnBody was made of pointers to the primitives, so it goes before
    // them; the body goes last, because the primitives that were not made for this form are its
    // own.
    LeaveLoader();
    delete _drawn.load();
    for (QRTVizPrimitive* const primitive : _madeForUs)
        primitive->Destroy();
    if (_body)
        _body->Destroy();
}

// --- From a body -------------------------------------------------------------------------------------------------------

QRTVizPrimitive* QRTVizSurfacicRepProxy::Take(QRTGraphicPrimitive* primitive, bool duplicate)
{
    int isNew = 0;
    QRTVizPrimitive* const packed = primitive ? primitive->GetVizPrimitive(isNew) : nullptr;
    if (!packed)
        return nullptr;
    // A packed form that this very call has made has no other owner: without duplicate it is noted
    // for the destructor, with duplicate it serves as the copy itself. One that the primitive had
    // before is given out as it is, or duplicated.
    if (isNew && !duplicate)
        _madeForUs.push_back(packed);
    return duplicate && !isNew ? packed->Duplicate() : packed;
}

void QRTVizSurfacicRepProxy::TakeLevels(const QRT3DGeomRep& source, bool duplicate)
{
    SetSag(source.GeomSag());
    for (int i = 0; i < source.NumberOfLODs(); ++i) {
        const QRTGraphicAttributeSet* const look = source.LODFaceAttribut(i);
        AddLOD(static_cast<QRTViz3DFace*>(Take(source.LODFace(i), duplicate)), look ? *look : QRTGraphicAttributeSet(),
               source.LODSag(i));
    }
}

void QRTVizSurfacicRepProxy::BuildFrom(QRT3DGeomRep* source, int duplicate)
{
    if (!source || GetNbSets() > 0)
        return;
    const bool isCopied = duplicate != 0;
    SetVertexBuffer(source->GetVertexBuffer());
    TakeLook(*source);
    TakeLevels(*source, isCopied);

    std::vector<QRTVizPrimitiveSet*> sets;
    if (const int count = source->GeomNumberOfFaces(); count > 0)
        sets.push_back(Gathered(count, [&](int i) {
                           return Take(source->GeomFace(i), isCopied);
                       }).WithLooks(QRTVizFaces, [&](int i) { return source->GeomFaceAttribut(i); }));
    if (const int count = source->GeomNumberOfEdges(); count > 0)
        sets.push_back(Gathered(count, [&](int i) {
                           return Take(source->GeomEdge(i), isCopied);
                       }).WithOneLook(QRTVizEdges, source->GeomEdgeAttributes()));
    // Goes through the enumerators by number, so they must stay in a row, with the kinds that
    // share one look before QRTGeomPoints.
    for (int kind = QRTGeomBorderEdges; kind <= QRTGeomFaces; ++kind) {
        const auto type = static_cast<QRTGeomType>(kind);
        const int count = source->GeomNumberOfElt(type);
        if (count <= 0)
            continue;
        const Gathered elements(count, [&](int i) { return Take(source->GeomElt(type, i), isCopied); });
        if (type >= QRTGeomPoints) {
            sets.push_back(elements.WithLooks(type, [&](int i) { return source->GeomEltAttribut(type, i); }));
            continue;
        }
        const QRTGraphicAttributeSet* const own = source->GeomEltAttribut(type);
        const auto* const body = As<QRTSurfacicRep>(source);
        const QRTGraphicAttributeSet asOfBody = body ? body->GetLookOfSet(type) : QRTGraphicAttributeSet();
        // The look of the elements themselves wins. Without one, a QRTSurfacicRep lends its look
        // for this kind; for another sort of source the set gets null.
        sets.push_back(elements.WithOneLook(type, own || !body ? own : &asOfBody));
    }
    auto* const array = new QRTVizPrimitiveSet*[sets.size()];
    std::copy(sets.begin(), sets.end(), array);
    SetSets(static_cast<unsigned>(sets.size()), array);
    SetAllocMode(isCopied);
}

QRTVizSurfacicRepProxy* QRTVizSurfacicRepProxy::CreateFrom(QRTSurfacicRep& body)
{
    body.SetEditMode(0); // light forms stand over one vertex buffer
    QRTVizSurfacicRepProxy* const made = CreateRep();
    made->BuildFrom(&body, 0);
    made->_body = &body;
    // The kinds must be there before GetLeafContent is called: a form that is neither coarse nor
    // has kinds answers from its sets and makes no DrawnBody.
    made->SetKinds(made->GetKinds());
    QRTLeafContent content;
    made->GetLeafContent(content); // what it draws is made here
    return made;
}

// --- Finer by and by -----------------------------------------------------------------------------------------------------

void QRTVizSurfacicRepProxy::SetLoader(BodyLoader* loader)
{
    // Null ends only the coarse state. _loader and _number stay, so that SwitchToFull can still
    // read the body through the loader.
    _isCoarse = loader != nullptr;
    if (!loader)
        return; // the former one still has its body
    // The former loader has to be left while _loader still points to it, since the number means
    // something to that loader alone.
    LeaveLoader();
    _loader = QRTRef(loader);
    _number = _loader->Enter(*this);
}

void QRTVizSurfacicRepProxy::LeaveLoader()
{
    if (_number != NoNumber)
        _loader->Leave(std::exchange(_number, NoNumber));
}

void QRTVizSurfacicRepProxy::TakeGeometryOf(QRTVizSurfacicRepProxy& finer)
{
    // The sags must be saved while the form is still coarse. Once SetLoader(nullptr) has run,
    // GetSagsOfDrawn gives back nothing but _sags.
    if (_drawn)
        _sags = GetSagsOfDrawn();
    SetLoader(nullptr);
    SwapGeometry(finer);
    SetIsValidTC(0); // textures lie on what it showed before
    // Ownership has to follow the geometry. Otherwise, destroying the finer form would destroy
    // primitives that this one now draws.
    std::swap(_madeForUs, finer._madeForUs);
    std::swap(_body, finer._body);
    DrawnBody *const drawn = _drawn, *const finerDrawn = finer._drawn;
    // If the DrawnBody can take the finer geometry in, it stays the same object for those who hold
    // it, and the saved sags go with its levels. If it can't, or the finer form has none, the
    // pointers change places: the old DrawnBody ends with the finer form, and the sags are dropped
    // with its levels.
    if (!drawn || (finerDrawn && drawn->TakeGeometryOf(*finerDrawn)))
        return;
    _drawn = finerDrawn;
    finer._drawn = drawn;
    _sags.clear();
    LookChanged();
}

void QRTVizSurfacicRepProxy::TakeWholeGeometry()
{
    auto* const body = static_cast<QRTSurfacicRep*>(_loader->Read(*this));
    if (!body) {
        SetLoader(nullptr); // there is nothing finer
        return;
    }
    QRTVizSurfacicRepProxy* const finer = CreateFrom(*body);
    TakeGeometryOf(*finer);
    // By now this one holds the former geometry, while the body that was just read lives on in the
    // form that stays.
    finer->Destroy();
}

void QRTVizSurfacicRepProxy::DrawShading(QRTRender& render, int inside)
{
    // Must come before the base class draws, so that this very render meets the real faces. The
    // file is read within the call, and only when all three tests pass.
    if (IsCoarse() && render.GetSemanticLevel() == Measuring && IsDrawableNow(render))
        TakeWholeGeometry();
    QRTVizVertexBufferRep::DrawShading(render, inside);
}

// --- As one among many -----------------------------------------------------------------------------------------------------

struct QRTVizSurfacicRepProxy::Drawn
{
    std::vector<DrawnBody::Face> faces;
    std::vector<DrawnBody::Edge> edges;
    std::vector<DrawnBody::Face> levels;
    std::vector<QRTGraphicAttributeSet> edgeLooks; // each for several edges in a row
    bool isAll = true;                             // else some of it needs a visit
};

QRTVizSurfacicRepProxy::Drawn QRTVizSurfacicRepProxy::GatherDrawn() const
{
    Drawn drawn;
    QRTVizVertexBuffer* const points = GetVertexBuffer();
    drawn.isAll = points && points->GetVertices();
    // The edges point into this vector, so it must not grow beyond its reserve; one look at most
    // is added for each set. For the same reason a Drawn may be moved but not copied, as the edges
    // of a copy would point into the original.
    drawn.edgeLooks.reserve(GetNbSets());
    for (unsigned s = 0; drawn.isAll && s < GetNbSets(); ++s) {
        const QRTVizPrimitiveSet* const set = GetSet(s);
        const QRTVizGeomType type = set ? set->GetGeomType() : QRTVizNoGeomType;
        const bool areEdges = type <= QRTVizBlendedEdges || type == QRTVizEdges;
        // A set that is neither faces nor edges with one common look ends the gathering. The lists
        // may be half full then, so callers check isAll before they use them.
        drawn.isAll = type == QRTVizFaces || (areEdges && !set->WithGAS());
        if (!drawn.isAll)
            break;
        if (areEdges)
            drawn.edgeLooks.push_back(GetEdgeLook(*set, 0, true, nullptr));
        for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
            QRTVizPrimitive* const primitive = set->GetPrimitive(i);
            const QRTGraphicAttributeSet* const look = set->GetGraphicAttributeSet(i);
            if (primitive && areEdges)
                drawn.edges.push_back({static_cast<QRTViz3DEdge*>(primitive), &drawn.edgeLooks.back(), points});
            else if (primitive && look)
                drawn.faces.push_back({static_cast<QRTViz3DFace*>(primitive), look, points});
        }
    }
    if (IsCoarse() && drawn.faces.size() == 1 && NumberOfLODs() > 0) {
        drawn.levels = drawn.faces; // finer ones will take the place of these
        for (unsigned i = 0; i < NumberOfLODs(); ++i)
            drawn.levels.push_back({LODFace(i), LODAttribute(i), points});
    }
    return drawn;
}

std::vector<DrawnBody::Kind> QRTVizSurfacicRepProxy::GetKinds() const
{
    const Drawn drawn = GatherDrawn();
    return drawn.isAll ? DrawnBody::GetKinds({drawn.faces, drawn.edges}) : std::vector<DrawnBody::Kind>();
}

/// The light form's own geometry is the second level, whatever finer one is the first.
std::vector<float> QRTVizSurfacicRepProxy::GetSagsOfDrawn() const
{
    const DrawnBody* const drawn = _drawn;
    if (!IsCoarse() || !drawn || drawn->GetLevels().empty())
        return _sags;
    // With one face and two LODs, GatherDrawn lists 1 + 2 = 3 levels, and this gives 4 sags: 0,
    // GetSag(), LODSag(0), LODSag(1). The 0 is for the finer geometry that takes the first place.
    std::vector<float> sags = {0, GetSag()};
    for (unsigned i = 0; i < NumberOfLODs(); ++i)
        sags.push_back(LODSag(i));
    return sags;
}

const DrawnBody& QRTVizSurfacicRepProxy::GetDrawn(const Drawn& content) const
{
    auto* const made = new DrawnBody({content.faces, content.edges, {}, content.levels}, _kinds);
    DrawnBody* first = nullptr; // another thread may have been faster
    // On failure the exchange writes the other thread's pointer into first. The one made here is
    // deleted then, so that all threads share a single DrawnBody.
    if (_drawn.compare_exchange_strong(first, made))
        return *made;
    delete made;
    return *first;
}

bool QRTVizSurfacicRepProxy::GetLeafContent(QRTLeafContent& content) const
{
    if (!IsCoarse() && _kinds.empty()) // nothing finer takes its place
        return GetContentOfSets(content);
    if (!content.areFacesLit)
        return false;
    const DrawnBody* drawn = _drawn;
    if (!drawn) {
        const Drawn gathered = GatherDrawn();
        if (!gathered.isAll)
            return false;
        drawn = &GetDrawn(gathered);
    }
    content.pieces.assign(drawn->GetPieces().begin(), drawn->GetPieces().end());
    // Levels go out only if there is exactly one more sag than levels. With 1 piece, 3 levels and
    // 4 sags, levelEnds gets 1, 2, 3, 4, each the end of a level in pieces.
    if (std::vector<float> sags = GetSagsOfDrawn(); sags.size() == drawn->GetLevels().size() + 1) {
        content.sags = std::move(sags);
        content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
        for (const QRTLeafPiece& level : drawn->GetLevels()) {
            content.pieces.push_back(level);
            content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
        }
    }
    return true;
}

// --- Back to the body ----------------------------------------------------------------------------------------------------

/// It may hang elsewhere by now, also below another file.
QRTRep* QRTVizSurfacicRepProxy::SwitchToFull()
{
    if (_loader) {
        QRTRep* const body = QRTVRXRep::ReadInPlaceOf(*this, *_loader);
        return body ? body : this;
    }
    // Follows the first parent only, up to the nearest QRTVRXRep.
    QRTRep* file = GetRepParents(0);
    while (file && !file->IsAKindOf(QRTVRXRep::MetaObject()))
        file = file->GetRepParents(0);
    if (!file)
        return nullptr;
    QRTRep* const body = static_cast<QRTVRXRep*>(file)->SwitchToFull(*this);
    return body ? body : this;
}
