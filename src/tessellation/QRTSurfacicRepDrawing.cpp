// How a body is drawn in shading and as edges.

#include "command/QRTRecord.h"
#include "looks/ColorEntries.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/DrawnBody.h"
#include "support/QRTSupport.h"
#include "tessellation/SurfacicRepDrawing.h"

#include <algorithm>
#include <limits>
#include <utility>

using namespace QRTInternal;

namespace {

using Attributes = QRTGraphicAttributeSet;

// A thickness beyond the largest is not cut down to it but replaced by Thin: 55 stays 55, while 56
// becomes 1.
constexpr unsigned OpaqueBlack = 255, Thin = 1, LargestThickness = 55;

using enum QRTGraphicAttributeSet::Type;

struct BorderEdges
{
    Attributes look;
    int mode = 0;
};
BorderEdges& GetBorderEdges()
{
    // Made at the first call and shared by all bodies, so a change through the setters below shows
    // on every body drawn afterwards.
    static BorderEdges edges = [] {
        BorderEdges green;
        green.look.SetColor(Attributes::DirectColor);
        green.look.SetColorRGBA(0, 255, 0, 255);
        green.look.SetType(LineType);
        green.look.SetThickness(UsualThickness);
        return green;
    }();
    return edges;
}

/// Half of its colour, and half of the other's.
void Blend(Attributes& look, const Attributes& other)
{
    // Whole numbers are halved, so 255 and 0 give 127. The result is always a direct, opaque
    // colour, even if the look named an entry of the colour table before.
    int mine[3], others[3];
    look.GetColorRGBA(&mine[0], &mine[1], &mine[2], nullptr);
    other.GetColorRGBA(&others[0], &others[1], &others[2], nullptr);
    look.SetColor(Attributes::DirectColor);
    look.SetColorRGBA((mine[0] + others[0]) / 2, (mine[1] + others[1]) / 2, (mine[2] + others[2]) / 2, 255);
}

/// Recordings of old versions are played with the rules of their time.
bool IsReplayBefore(int level)
{
    // Read once and kept for the rest of the run. Without a replay it is the largest int, so no
    // level lies above it and the current rules hold.
    static const int recorded =
        QRTRecord::IsReplay() ? QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") : std::numeric_limits<int>::max();
    return recorded < level;
}
// Levels to compare a recording with: one of level 8 is played without what came with 9, but with
// what came with 8.
constexpr int ShowsHiddenIsos = 8, HasSmoothEdgesBySetting = 9, KeepsTypeIsoLines = 14, FirstWithTypes = 2;

} // namespace

QRTGraphicAttributeSet QRTSurfacicRep::Drawing::MakeHidden(QRTGraphicAttributeSet look)
{
    // The type is changed before GetLookWhereHidden sees the look; recordings below the level pass
    // it on with the type it had.
    if (!IsReplayBefore(KeepsTypeIsoLines))
        look.SetType(PlainType);
    return GetLookWhereHidden(look);
}

// Looks ----------------------------------------------------------------------------------------------------------------

const QRTGraphicAttributeSet& QRTSurfacicRep::GetBorderEdgeAttributeSet()
{
    return GetBorderEdges().look;
}

void QRTSurfacicRep::SetBorderEdgeAttributeSet(const QRTGraphicAttributeSet& look)
{
    // Colour and thickness given here are replaced by the global settings when
    // GeomDrawingEdgeAttribute uses this look; its line type and its type remain.
    GetBorderEdges().look = look;
}

void QRTSurfacicRep::SetBorderEdgeMode(int mode)
{
    GetBorderEdges().mode = mode;
}

/// Colour, thickness and line type of what stands on a body, each from the first who has one: the elements themselves,
/// the body's edges, its faces.
QRTGraphicAttributeSet QRTSurfacicRep::GeomDrawingEdgeAttribute(QRTRender& render, QRTGeomType type,
                                                                const QRTGraphicAttributeSet** dominant) const
{
    // With this mode on, the global settings win even over a look that the set has itself, and the
    // caller's dominant look is left untouched.
    if (type == QRTGeomBorderEdges && QRTGetBorderEdgesMode()) {
        unsigned red, green, blue;
        QRTGetBorderEdgesRGB(&red, &green, &blue);
        // A component beyond 255 becomes 0 on its own, without touching the others: 300, 20, 30
        // gives 0, 20, 30.
        const auto orBlack = [](unsigned value) { return value < 256 ? static_cast<int>(value) : 0; };
        // The cast turns a negative thickness into a huge number, so the check against the largest
        // one catches it as well and Thin is used.
        const auto thickness = static_cast<unsigned>(QRTGetBorderEdgesThickness());
        Attributes look = GetBorderEdges().look;
        look.SetColor(Attributes::DirectColor);
        look.SetColorRGBA(orBlack(red), orBlack(green), orBlack(blue), 255);
        look.SetThickness(thickness <= LargestThickness ? thickness : Thin);
        return look;
    }

    bool hasColor;
    Attributes look = GetLookOfSet(type, &hasColor);
    if (!hasColor) {
        // Edges over lit faces must not take the colour of these, or they could not be told apart.
        // Without edges of the body to follow, the black from GetLookOfSet stays.
        if (render.ViewMode(Shading) && !render.ViewMode(WithoutHidden | HidingFaces)) {
            if (!_edges.empty())
                TakeColor(look, _edgesLook);
        } else if (type == QRTGeomSmoothEdges && render.ViewMode(BlendedEdges) && render.GetSupport()) {
            // Smooth edges start from the background here, and DrawEdgeSet then mixes in half of
            // the inherited or dominant colour. Components are cut, not rounded: 0.5 gives 127.
            float rgb[3] = {};
            render.GetSupport()->GetBackgroundColor(&rgb[0], &rgb[1], &rgb[2]);
            look.SetColor(Attributes::DirectColor);
            look.SetColorRGBA(static_cast<int>(rgb[0] * 255), static_cast<int>(rgb[1] * 255),
                              static_cast<int>(rgb[2] * 255), 255);
        } else {
            // The caller's pointer works both ways: a look found earlier is used again, and one
            // found here is written back, so that the next set need not search the faces.
            const Attributes* found = dominant ? *dominant : nullptr;
            // While a highlight is inherited the faces are not searched, but a look that the
            // caller already brought is still used.
            if (!found && !render.HighlightInheritance())
                found = DominantAttribute();
            if (dominant)
                *dominant = found;
            const QRTSupport* const support = render.GetSupport();
            // Needs the mode in both the render and its support. A decided colour of the body's
            // lines then goes before that of the faces, as with areAlike in GetEdgeLooks.
            const bool areAlike = render.ViewMode(HidingFaces) && support && support->ViewMode(WithoutHidden);
            if (const Attributes own = GetLineLook(false); areAlike && !IsToBeDecided(own)) // as once they are computed
                TakeColor(look, own);
            else if (found)
                TakeColor(look, *found);
        }
    }
    return look;
}

QRTGraphicAttributeSet QRTSurfacicRep::GetLookOfSet(QRTGeomType type, bool* hasColor) const
{
    Attributes look;
    // The look of the whole set comes first, and that of its first element stands in for it. Looks
    // of further elements are not asked for.
    const Attributes* own = GeomEltAttribut(type);
    if (!own)
        own = GeomEltAttribut(type, 0);
    if (own)
        look = *own;
    else {
        const Attributes* const lines = GeomEltAttribut(QRTGeomLines, 0);
        // Only for a set without any look. Line type and thickness come from the body's edges;
        // failing these, a body without faces takes them from its first line, and one with faces
        // gets the usual values.
        const Attributes* const from = !_edges.empty() ? &_edgesLook : _faces.empty() ? lines : nullptr;
        look.SetLineType(from ? from->GetLineType() : UsualLineType);
        look.SetThickness(from ? from->GetThickness() : UsualThickness);
        if (look.GetThickness() > LargestThickness)
            look.SetThickness(Thin);
    }
    // A look may exist and still leave its colour open. Callers learn this through hasColor and
    // must replace the black set below if they want another colour.
    const bool isDecided = own && !IsToBeDecided(look);
    if (hasColor)
        *hasColor = isDecided;
    if (!isDecided) {
        // Entry and components are both set, since some readers go by the entry and others by the
        // components.
        look.SetColor(QRTColorEntry::Black);
        look.SetColorRGBA(OpaqueBlack);
    }
    // Just the first three kinds of isos count. The fourth, which DrawIsoSet treats as hidden,
    // gets LineType like the edges.
    const bool isIso = type >= QRTGeomIsos && type < QRTGeomIsos + 3;
    look.SetType(isIso && !IsReplayBefore(FirstWithTypes) ? PlainType : LineType);
    return look;
}

const Attributes* QRTSurfacicRep::Drawing::GetDominant() const
{
    // Only a look that was found is kept. A body without one is searched again at the next call.
    if (!_dominant)
        _dominant = _rep.DominantAttribute();
    return _dominant;
}

/// Where the host chose lines for all bodies, the outlines of a ball are like the edges of others.
Attributes QRTSurfacicRep::GetLineLook(bool areFacesLit) const
{
    Attributes look = _edgesLook;
    // The kept look is no line look and there are no edges it could belong to, so a fresh one is
    // built. Its colour is black, and only outside lit views does its thickness come from the kept
    // look.
    if (_edges.empty() && _edgesLook.GetType() != LineType) {
        look = Attributes();
        look.SetColor(QRTColorEntry::Black);
        if (areFacesLit)
            look.SetThickness(UsualThickness);
        else
            look.TakeThickness(_edgesLook);
    }
    if (_edges.empty() || !areFacesLit)
        look.SetType(LineType); // so that faces hide them
    return look;
}

Attributes QRTSurfacicRep::Drawing::GetBodyLook(bool evenInShading) const
{
    const bool areFacesLit = _render.ViewMode(Shading) && !_render.ViewMode(WithoutHidden | HidingFaces);
    Attributes look = _rep.GetLineLook(areFacesLit);
    // GetDominant stands last because it may search all faces, which is needed only when the
    // colour is still open.
    if ((evenInShading || !areFacesLit) && IsToBeDecided(look) && GetDominant())
        TakeColor(look, *GetDominant());
    return look;
}

Attributes QRTSurfacicRep::Drawing::GetFaceLook(int i) const
{
    // Level 0 is the full geometry, so level 1 finds its look at index 0 of the further levels,
    // and i plays no part there.
    const Attributes* const own = _level ? _rep.LODFaceAttribut(_level - 1) : _rep.GeomFaceAttribut(i);
    Attributes look = own ? *own : Attributes();
    // Opaque faces of an open body get the surface type; transparent ones keep theirs.
    if (_isOpen && !look.IsTransparent())
        look.SetType(SurfaceType);
    return look;
}

Attributes QRTSurfacicRep::Drawing::GetOutlineLook() const
{
    // Without edges of the body, the first kind that has elements decides: border, then sharp,
    // then smooth. GetLeafContent must choose the same way, or outlines change their look with the
    // way of drawing.
    if (_rep._edges.empty())
        for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges})
            if (_rep.GeomNumberOfElt(type) > 0)
                return _rep.GeomDrawingEdgeAttribute(_render, type, &_dominant);
    return GetBodyLook(false);
}

int QRTSurfacicRep::Drawing::GetSmoothEdgesMode() const
{
    if (IsReplayBefore(HasSmoothEdgesBySetting))
        return QRTGetSharpeSmoothEdgesRatio();
    // 0 draws smooth edges like others, 1 blends them, 2 leaves them out except for picking. If
    // both view modes are set, blending wins.
    return _render.ViewMode(BlendedEdges) ? 1 : _render.ViewMode(WithoutBlendedEdges) ? 2 : 0;
}

// Shading --------------------------------------------------------------------------------------------------------------

int QRTSurfacicRep::Drawing::ChooseLevel() const
{
    const int count = _rep.NumberOfLODs();
    // More levels than MostLevels would overrun the array below, so such a body is drawn in full.
    if (count < 1 || count > MostLevels)
        return 0;
    // The full geometry is entry 0 and level i is entry i + 1. With two further levels three sags
    // go to the render, and its answer is held between 0 and 2.
    float sags[MostLevels + 1] = {_rep.GeomSag()};
    for (int i = 0; i < count; ++i)
        sags[i + 1] = _rep._levels[i].sag;
    return std::clamp(_render.Get3DLODNumber(_rep.GetBoundingElement(), count + 1, sags), 0, count);
}

bool QRTSurfacicRep::Drawing::HasVisibleDetail() const
{
    // Faces alone decide where there are any. A body without them is judged by all its elements,
    // or one made of lines would never count as visible.
    const int count = _rep._faces.empty() ? _rep.GetElementCount() : _rep.GeomNumberOfFaces();
    for (int i = 0; i < count; ++i)
        if (QRTGraphicPrimitive* const element = _rep.GetGeomElement(i); element && element->DetailCulling(&_render))
            return true;
    return false;
}

/// Many edges go to the render in one call, where its driver takes them.
void QRTSurfacicRep::Drawing::DrawEdges(const Attributes& look) const
{
    if (_rep._edges.empty() || !_render.IsDrawable(look))
        return;
    // Elements are numbered through the body, first faces and then edges: with 6 faces, edge 0 is
    // number 6. They are drawn one by one, the last first.
    for (int i = _rep.GeomNumberOfEdges(); i-- > 0;)
        if (_rep._edges[i] && _render.IsDrawable(_rep.GeomNumberOfFaces() + i))
            _rep._edges[i]->Draw(_render);
}

/// Of two faces the smaller one gives its colour.
Attributes QRTSurfacicRep::Drawing::GetLookOfFaces(const Attributes& look, QRT3DEdgeGP& edge) const
{
    QRT3DBoundingGP *first = nullptr, *second = nullptr;
    edge.GetBoundingGPs(&first, &second);
    // Null for a missing face, one that is not among the body's faces, and one without a look. The
    // choice below treats all three alike.
    const auto find = [&](const QRT3DBoundingGP* face) -> const Attributes* {
        const auto found = std::ranges::find(_rep._faces, face, &FaceOfBody::face);
        return face && found != _rep._faces.end() ? found->look.get() : nullptr;
    };
    const Attributes *from = find(first), *const other = find(second);
    // The second face wins if the first has no look, or if both have one and its sphere is no
    // larger. Radii 5 and 3 give the second, 3 and 5 the first, 4 and 4 the second.
    if (!from || (other && second->GetSphereRadius() <= first->GetSphereRadius()))
        from = other ? other : from;
    Attributes result = look;
    result.SetColor(Attributes::DirectColor);
    int red = 0, green = 0, blue = 0;
    // A colour named by its entry is looked up in the map of the render. Without a map the
    // components of the look are read, and without a look the edge becomes black.
    if (from && from->GetColor() != Attributes::DirectColor && _render.GetQRTColorMap())
        _render.GetQRTColorMap()->GetColor(static_cast<int>(from->GetColor()), &red, &green, &blue);
    else if (from)
        from->GetColorRGBA(&red, &green, &blue, nullptr);
    result.SetColorRGBA(red, green, blue, 255);
    return result;
}

void QRTSurfacicRep::Drawing::DrawEdgesLikeTheirFaces(const Attributes& look) const
{
    // The look is made anew for each edge, but only its colour differs: thickness and line type
    // stay those of the body.
    for (int i = _rep.GeomNumberOfEdges(); i-- > 0;)
        if (QRT3DEdgeGP* const edge = _rep._edges[i];
            edge && _render.IsDrawable(GetLookOfFaces(look, *edge), _rep.GeomNumberOfFaces() + i, 0))
            edge->Draw(_render);
}

void QRTSurfacicRep::Drawing::DrawEdgeSet(QRTGeomGPSet& set, int first) const
{
    const QRTGeomType type = set.GetType();
    const int smooth = type == QRTGeomSmoothEdges ? GetSmoothEdgesMode() : 0;
    // Picking goes on although the edges are not shown, so they can still be selected.
    if (smooth == 2 && !_picks)
        return;
    Attributes look = _rep.GeomDrawingEdgeAttribute(_render, type, &_dominant);
    if (smooth == 1) {
        // An inherited colour goes before that of the faces. Without either, the look is left
        // unmixed.
        if (_render.ColorInheritance())
            Blend(look, _render.GetInheritedColor());
        else if (GetDominant())
            Blend(look, *GetDominant());
    }
    // With face colours every edge brings a look of its own further down, so the common look is
    // not asked first.
    const bool likeFaces = _render.ViewMode(EdgesInFaceColor);
    const auto draw = [&](const Attributes& shown, bool isHidden) {
        if (!likeFaces && !_render.IsDrawable(shown))
            return;
        for (int i = set.GetSize(); i-- > 0;) {
            QRTGraphicPrimitive* const edge = set.GetGP(i);
            if (!edge || !_render.IsDrawable(first + i))
                continue;
            // The number was accepted just above. This second call is there to hand over the look
            // of the edge, and its result is not needed.
            if (likeFaces && !isHidden && edge->IsAKindOf(QRT3DEdgeGP::MetaObject()))
                _render.IsDrawable(GetLookOfFaces(shown, static_cast<QRT3DEdgeGP&>(*edge)));
            edge->Draw(_render);
        }
    };
    draw(look, false);
    // While outlines are shown too, border edges are left out of the hidden pass.
    if (_render.ViewMode(HiddenEdges) && (!_render.ViewMode(Outlines) || type != QRTGeomBorderEdges))
        DrawAmong(_render, QRTHiddenEdges, [&] { draw(MakeHidden(look), true); });
}

void QRTSurfacicRep::Drawing::DrawIsoSet(QRTGeomGPSet& set, int first) const
{
    constexpr int HiddenIsos = QRTGeomIsos + 3; // of the last kind: they can only be picked
    const bool isLastKind = set.GetType() == HiddenIsos;
    const int smooth = GetSmoothEdgesMode();
    // Hidden isos are passed over except in picking. Recordings below the level still show them,
    // unless their smooth edges are switched off.
    if (isLastKind && !_picks && (!IsReplayBefore(ShowsHiddenIsos) || smooth == 2))
        return;
    Attributes look = _rep.GeomDrawingEdgeAttribute(_render, set.GetType(), &_dominant);
    // The mode of smooth edges governs isos of every kind here, and unlike in DrawEdgeSet an
    // inherited colour is not considered.
    if (smooth == 1 && GetDominant())
        Blend(look, *GetDominant());
    const auto draw = [&] {
        if (_render.IsDrawable(look))
            for (int i = set.GetSize(); i-- > 0;)
                if (QRTGraphicPrimitive* const line = set.GetGP(i); line && _render.IsDrawable(first + i))
                    line->Draw(_render);
    };
    if (_render.ViewMode(HiddenEdges) && _picks)
        DrawAmong(_render, QRTHiddenEdges, draw);
    else
        draw();
}

void QRTSurfacicRep::Drawing::DrawElements(QRTGeomGPSet& set, int first) const
{
    for (int i = set.GetSize(); i-- > 0;) {
        // A set has either a look for each element or one for all. An element that ends up without
        // a look is not drawn.
        const Attributes* const look = set.WithGAS() ? set.GetGAS(i) : set.GetGAS();
        QRTGraphicPrimitive* const element = set.GetGP(i);
        if (look && element && _render.IsDrawable(*look, first + i, 1))
            element->Draw(_render);
    }
}

void QRTSurfacicRep::Drawing::DrawSets() const
{
    // Leaves out more than lines: if the body has a set of lines, none of its sets is drawn, edges
    // included.
    if (_render.ViewMode(WithoutLines) && _rep._sets && _rep._sets->Get(QRTGeomLines))
        return;
    int first = _rep.GeomNumberOfFaces() + _rep.GeomNumberOfEdges();
    // The number moves on in the head of the loop, past sets that are not drawn too, so an element
    // has the same number in all views. With 6 faces, 12 edges and a first set of 4, the second
    // set starts at 22.
    for (QRTGeomGPSet* set = _rep._sets; set; first += set->GetSize(), set = set->GetNext()) {
        const int type = set->GetType();
        if (IsEdgeKind(type)) {
            // Edge kinds have been sorted out above, so a type below points can only be an iso.
            // Their order in the enumeration matters for this.
            if (_render.ViewMode(Edges) && set->GetSize() > 0)
                DrawEdgeSet(*set, first);
        } else if (type < QRTGeomPoints) {
            if (_render.ViewMode(Edges | WithoutHidden) && !_render.ViewMode(WithoutFaces) && set->GetSize() > 0)
                DrawIsoSet(*set, first);
        } else if (_render.ViewMode(AnyForm) && !(type == QRTGeomPoints && _render.ViewMode(WithoutPoints)))
            DrawElements(*set, first);
    }
}

void QRTSurfacicRep::Drawing::DrawIsos() const
{
    if (!_render.ViewMode(IsoLines))
        return;
    // Groups are numbered after all elements, one number for a whole group, so its lines are
    // accepted or refused together.
    const int first = _rep.GetElementCount();
    for (int i = _rep.GeomNumberOfIsos(); i-- > 0;) {
        const IsoGroup& group = _rep._isos[i];
        if (_render.IsDrawable(*group.look, first + i, 1))
            for (int line = group.count; line-- > 0;)
                group.lines[line]->Draw(_render);
    }
}

/// Renders of outlines take the faces, and make lines of them; or those that the body keeps.
void QRTSurfacicRep::Drawing::DrawOutlineFaces() const
{
    const Attributes look = GetOutlineLook();
    // The kept outline does not serve where cut borders are made or the body is being edited, as
    // its faces may change meanwhile.
    const bool isKept = _render.TakesWholeOutlines() && !_render.MakesCutBorders() && !_rep._isEdited;
    const auto draw = [&](bool besideEdges) {
        if (isKept)
            _rep.GetOutline(look, besideEdges, _render.LineTypeInheritance() != 0).Draw(_render);
        else
            _render.AddInstance(&_rep);
    };
    // Must end with this method, since DrawFaces comes later and tests Shading itself.
    const ViewModeSwitch withoutShading(_render, Shading);
    if (_render.IsDrawable(look)) {
        // For a kept outline the count starts at 0 and no face is drawn, as draw then has all it
        // needs. Otherwise the faces have to reach the render before the instance is added.
        for (int i = isKept ? 0 : _rep.GeomNumberOfFaces(); i-- > 0;)
            if (_rep._faces[i].face)
                _rep._faces[i].face->Draw(_render);
        draw(_render.ViewMode(Edges) != 0);
    }
    if (_render.ViewMode(HiddenEdges))
        DrawAmong(_render, QRTHiddenEdges, [&] {
            // The hidden pass passes false even if edges are shown, so the kept outline is drawn
            // there without the sides of the edges.
            if (_render.IsDrawable(MakeHidden(look)))
                draw(false);
        });
}

void QRTSurfacicRep::Drawing::DrawFaces() const
{
    // A body of faces alone would show nothing in a view of edges, so its faces are drawn as wire
    // there. Shading or outlines already make it visible and turn this off.
    const bool asWire = !_rep._faces.empty() && !_hasEdges && _render.ViewMode(Edges) &&
                        !_render.ViewMode(Shading | Outlines) && _render.Get2DModeState() != 1;
    if (!asWire && !_render.ViewMode(Shading))
        return;
    const ViewModeSwitch withoutOutlines(_render, Outlines);
    const bool isCut = IsCutToBox(_render), areMeasured = !_rep._isEdited; // whoever writes there tells no spheres
    const auto draw = [&] {
        ForEachShownFace([&](QRT3DFaceGP& face, const Attributes& look, int i) {
            // The sphere of a face is tested only if the body is not known to lie inside, no box
            // cuts it and it is not being edited. While it is, spheres may be out of date until
            // SetEditMode computes them again.
            const bool isShown = i < 0 ? _render.IsDrawable(look)
                                 : _isInside || isCut || !areMeasured
                                     ? _render.IsDrawable(look, i, isCut)
                                     : _render.IsDrawable(look, face.GetSphereCenter(), face.GetSphereRadius(), i);
            if (isShown)
                face.Draw(_render);
        });
    };
    if (asWire)
        DrawAmong(_render, QRTInDepth, [&] { DrawAsWire(_render, draw); });
    else
        draw();
}

void QRTSurfacicRep::Drawing::DrawAll()
{
    if (!_rep._edges.empty()) {
        // Found once for both passes. The hidden pass uses this look even if the visible edges
        // have the colours of their faces.
        const Attributes look = GetBodyLook(false);
        if (_render.ViewMode(EdgesInFaceColor))
            DrawEdgesLikeTheirFaces(look);
        else if (_render.ViewMode(Edges))
            DrawEdges(look);
        if (_render.ViewMode(HiddenEdges))
            DrawAmong(_render, QRTHiddenEdges, [&] { DrawEdges(MakeHidden(look)); });
    }
    DrawSets();
    DrawIsos();
    if (HasOutline(_render, _rep))
        DrawOutlineFaces();
    DrawFaces();
    // Comes after everything else, so the render has the elements of the body before it is given
    // the body as a whole, with the look of its lines.
    if (_render.ViewMode(WithoutHidden) && !_rep._faces.empty() && _render.IsDrawable(GetBodyLook(false)))
        _render.AddInstance(&_rep);
}

void QRTSurfacicRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw may change this copy. The caller's value is kept apart, to be put back at the end
    // for whatever is drawn next.
    int insideNow = inside;
    if (!OkToDraw(render, &insideNow))
        return;
    render.SetInside(insideNow);
    Drawing drawing(*this, render, insideNow);
    // Where views are cut to a box, a body that is not wholly inside is skipped if none of the
    // elements asked has detail to show.
    if (insideNow || !IsCutToBox(render) || drawing.HasVisibleDetail())
        drawing.DrawAll();
    render.SetInside(inside);
}
