/*
 * Draws a body whose sets of faces, edges, points and others share one vertex buffer. A render
 * gets it in one of two ways: by a visit, through DrawShading or, for highlights, DrawPath, or as
 * a list of pieces from GetLeafContent. Each visit first lets the rep refine itself, then sets the
 * vertex buffer, and only then makes a short-lived Drawing that ties the rep to the render. The
 * list comes from DrawnBody objects, which are made when first asked for and kept in _drawn, with
 * and without lit faces, and the outlines there are built from the faces of the former. Both ways
 * take the looks of edges and outlines from the same methods of the rep, so that they agree.
 */
#include "basics/QRTVizMetaClass.h"
#include "foundation/OwnPrimitive.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRender.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/TakeColor.h"
#include "looks/ViewModes.h"
#include "outlines/OutlineFeeding.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/DrawnBody.h"
#include "reps3d/DrawnLines.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "reps3d/ShapeDrawing.h"
#include "reps3d/SharedOutlines.h"
#include "settings/QRTVisBaseEnv.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <deque>
#include <iterator>

using namespace QRTInternal;

namespace {

using Look = QRTGraphicAttributeSet;

/// InheritElementType takes the streams of a display list, and this for what is highlighted or has no stream of its own.
constexpr int InFront = 47;

// For edges that have no look of their own, in a rep whose set of edges gives none either.
constexpr unsigned UsualColor = QRTColorEntry::Black, UsualThickness = 2, UsualLineType = 1;
constexpr unsigned Opaque = 255;

// Wires are not among them: they are drawn in all views, while these kinds need a view that shows
// edges. GetGroup puts both into one group for numbering.
bool IsEdgeKind(QRTVizGeomType type)
{
    return type == QRTVizBorderEdges || type == QRTVizDarkEdges || type == QRTVizBlendedEdges || type == QRTVizEdges;
}

/// Primitives are numbered group after group.
enum Group { FaceGroup, EdgeGroup, PointGroup, OtherGroup };

// Whatever is neither face, edge, wire nor other counts as a point, curves too.
Group GetGroup(QRTVizGeomType type)
{
    if (IsEdgeKind(type) || type == QRTVizWires)
        return EdgeGroup;
    return type == QRTVizFaces ? FaceGroup : type == QRTVizOthers ? OtherGroup : PointGroup;
}

/// Half of its colour, and half of the other's.
void AddHalf(Look& look, const Look* other)
{
    // The zeros stand for black, so a null other look darkens: 200, 100, 50 becomes 100, 50, 25.
    // Each half is rounded down by itself, so 255 with 255 gives 254.
    int mine[3], others[3] = {};
    look.GetColorRGBA(&mine[0], &mine[1], &mine[2], nullptr);
    if (other)
        other->GetColorRGBA(&others[0], &others[1], &others[2], nullptr);
    // The mixture is given as red, green and blue, so the look must no longer name a colour entry.
    look.SetColor(Look::DirectColor);
    look.SetColorRGBA(mine[0] / 2 + others[0] / 2, mine[1] / 2 + others[1] / 2, mine[2] / 2 + others[2] / 2, Opaque);
}

// Modes for as long as something is drawn

template <class Action>
void DrawAmong(QRTRender& render, int type, int after, Action draw)
{
    // The type in force before is not asked for. The caller names in after the one for the closing
    // call, mostly the same type.
    render.InheritElementType(type, 1);
    draw();
    render.InheritElementType(after, 0);
}

// Ends with mode 0 whatever was set before. After a nested call the outer one therefore has no
// wire mode left.
template <class Action>
void DrawAsWire(QRTRender& render, Action draw)
{
    render.SetPolygonMode(1);
    draw();
    render.SetPolygonMode(0);
}

template <class Action>
void WithViewMode(QRTRender& render, int bits, int on, Action draw)
{
    // What was set is put back, not simply turned off, so a caller may have switched the same bits
    // already.
    const int before = render.ViewMode(bits);
    render.SetViewMode(bits, on);
    draw();
    render.SetViewMode(bits, before);
}

/// Faces or edges, and none that is refined for the view.
bool IsPlain(const QRTVizPrimitiveSet& set)
{
    // A set of points or others passes only if it holds no primitive. Faces and edges pass if they
    // are of the expected class and GetGeometry gives null for them. Null primitives don't count.
    const Group group = GetGroup(set.GetGeomType());
    const QRTVizMetaClass& kind = group == FaceGroup ? QRTVizMetaFace : QRTVizMetaEdge;
    for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i)
        if (const QRTVizPrimitive* const primitive = set.GetPrimitive(i);
            primitive &&
            (group == PointGroup || group == OtherGroup || !primitive->IsAKindOf(kind) || primitive->GetGeometry()))
            return false;
    return true;
}

/// A solid with a transparent face is open to the eye: its other faces are drawn from both sides.
bool IsOpen(const QRTVizVertexBufferRep& rep, const QRTVizPrimitiveSet& faces)
{
    // Without a look for each face, no single face can be the transparent one among opaque others,
    // so the loop is spared.
    if (!faces.WithGAS() || rep.GetGraphicAttributeSet().GetType() != Look::SolidType)
        return false;
    for (unsigned i = 0; i < faces.GetNumberOfPrimitives(); ++i)
        if (const Look* const look = faces.GetGraphicAttributeSet(i); look && look->IsTransparent())
            return true;
    return false;
}

} // namespace

/// One drawing of a rep by one render.
class QRTVizVertexBufferRep::Drawing
{
public:
    // Must be made after ActivateRefinement, as it looks at the sets here and keeps the answer. It
    // holds mere references, so it may not outlive the call that made it.
    Drawing(QRTVizVertexBufferRep& rep, QRTRender& render)
        : _rep(rep), _render(render), _picks(render.IsAPickingRender())
    {
        // Wires don't count: they are drawn in any view. A rep with only faces and wires still has
        // its faces drawn as wire where a view wants edges without shading.
        for (const QRTVizGeomType type : {QRTVizBorderEdges, QRTVizDarkEdges, QRTVizBlendedEdges, QRTVizEdges})
            if (const QRTVizPrimitiveSet* const edges = rep.GetSet(type)) // an empty one has the look of outlines
                _hasEdges |= edges->GetNumberOfPrimitives() > 0;
    }

    bool HasVisibleDetail() const;
    void DrawFaces() const;
    void DrawEdges(bool withHidden) const;
    void DrawPoints() const;
    void DrawOthers() const;
    void AddInstance() const;
    void DrawOutline(bool withLines = true) const;   ///< without them only the borders of cuts, where these are wanted
    void DrawOutlineOf(QRTVizPrimitive& face) const; ///< as if it stood alone: with its whole border
    std::shared_ptr<const DrawnBody> FindShownOutline(const Look& look) const;
    std::vector<float> GetShownSides() const; ///< of all edges

    void HighlightAll(const QRTRepPath& path) const;
    void HighlightElement(int number, const QRTRepPath& path) const;

private:
    Look GetLook(const QRTVizPrimitiveSet& set, unsigned i) const;
    Look GetEdgeLook(const QRTVizPrimitiveSet& set, unsigned i) const;
    // For debugging; otherwise it gives the look back unchanged.
    Look Mark(Look look, const QRTVizPrimitiveSet& set, unsigned i) const;

    template <class Use>
    void ForEachSet(Group group, Use use) const;
    // getLook is called with the index of a primitive within the set, or with 0 for the whole set.
    template <class Choose>
    void DrawSet(QRTVizPrimitiveSet& set, Choose getLook) const;
    void DrawHiddenEdges(QRTVizPrimitiveSet& set) const;
    bool DrawCoarserFace() const;
    void DrawElement(QRTVizPrimitiveSet& set, unsigned i, const Look& look) const;
    void DrawFaceElement(QRTVizPrimitiveSet& set, unsigned i) const;

    // Faces stand in for the edges that the rep lacks.
    bool HighlightsFacesAsWire() const { return !_hasEdges && !QRTGetNoZBufferSelectionMode() && !_picks; }
    // False only if the rep has edges, the render doesn't pick, and the mode without Z buffer is
    // off.
    bool HighlightsFaces() const { return QRTGetNoZBufferSelectionMode() || _picks || HighlightsFacesAsWire(); }
    /// Edges that are seen already need no highlight in front of everything.
    bool ShowsEdgesAlready(bool isFurtive) const { return _render.ViewMode(Edges) && !isFurtive; }

    QRTVizVertexBufferRep& _rep;
    QRTRender& _render;
    bool _picks;
    bool _hasEdges = false;
};

// --- Looks -----------------------------------------------------------------------------------------------------------

Look QRTVizVertexBufferRep::Drawing::GetLook(const QRTVizPrimitiveSet& set, unsigned i) const
{
    // A primitive without a look gets the default one, never null.
    const Look* const look = set.GetGraphicAttributeSet(i);
    return look ? *look : Look();
}

Look QRTVizVertexBufferRep::Drawing::GetEdgeLook(const QRTVizPrimitiveSet& set, unsigned i) const
{
    // Faces that only hide what lies behind them don't count: edges then keep the colour of the
    // faces, as in a view without shading.
    const bool areOverFaces = _render.ViewMode(Shading) && !_render.ViewMode(WithoutHidden | HidingFaces);
    const Look* const ofFaces = _rep.DominantAttribute();
    Look look = _rep.GetEdgeLook(set, i, areOverFaces, ofFaces);
    // Mixed here and not in the method of the rep, since it depends on the view mode. Without
    // dominant look there is nothing to mix with.
    if (set.GetGeomType() == QRTVizBlendedEdges && ofFaces && _render.ViewMode(BlendedEdges))
        AddHalf(look, ofFaces);
    return look;
}

// Works in steps, of which later ones override earlier ones: the own look, a colour in place of
// black, thickness and line type if there is no own look, then what the kind of the set demands.
// It asks no render, so lists and visits can share it.
Look QRTVizVertexBufferRep::GetEdgeLook(const QRTVizPrimitiveSet& set, unsigned i, bool areOverFaces,
                                        const Look* ofFaces) const
{
    // Values above FixedThickness become 1; FixedThickness itself is kept.
    const auto orThin = [](unsigned thickness) { return thickness > Look::FixedThickness ? 1 : thickness; };
    const QRTVizGeomType type = set.GetGeomType();
    const Look* const own = set.GetGraphicAttributeSet(i);
    const QRTVizPrimitiveSet* const edges = GetSet(QRTVizEdges);
    const Look* const ofEdges = edges ? edges->GetGraphicAttributeSet(0) : nullptr;

    Look look = own ? *own : Look();
    // The lowest byte of the word is the opacity, and is shifted out: 0x000000FF is black,
    // 0x010000FF is not.
    const bool isBlack = look.GetColor() == Look::DirectColor && look.GetColorWord() >> 8 == 0;
    // Black counts as no choice of colour, whether it is named by its entry or given directly. Any
    // other own colour stays.
    if (!own || look.GetColor() == UsualColor || isBlack) {
        // Over faces, edges follow the first look of the set of edges so that they stand out.
        // Elsewhere they show which body they belong to by the colour of its faces.
        const Look* const source = areOverFaces ? ofEdges : ofFaces;
        look.SetColor(source ? source->GetColor() : UsualColor);
        // Entry and word are both taken, since the entry alone doesn't tell a direct colour.
        // Opaque as a whole word is black with full opacity.
        look.SetColorRGBA(source ? source->GetColorWord() : Opaque);
    }
    // An own look keeps its thickness and line type, even where its black was replaced above.
    if (!own) {
        look.SetThickness(ofEdges ? orThin(ofEdges->GetThickness()) : UsualThickness);
        look.SetLineType(ofEdges ? ofEdges->GetLineType() : UsualLineType);
    }
    // Must come after the colour has been settled: an edge that took 200, 100, 40 from the faces
    // is drawn with 100, 50, 20.
    if (type == QRTVizDarkEdges) {
        AddHalf(look, nullptr);
    } else if (type == QRTVizBorderEdges && QRTGetBorderEdgesMode()) {
        // The setting wins over the colour and thickness found so far, own ones included; the line
        // type stays.
        unsigned red, green, blue;
        QRTGetBorderEdgesRGB(&red, &green, &blue);
        look.SetColor(Look::DirectColor);
        look.SetColorRGBA(static_cast<int>(red), static_cast<int>(green), static_cast<int>(blue), Opaque);
        look.SetThickness(orThin(static_cast<unsigned>(QRTGetBorderEdgesThickness())));
    }
    // Wires keep the type of their look in any view, and so do edges over faces.
    if (!areOverFaces && type != QRTVizWires)
        look.SetType(Look::LineType); // faces hide them, as they do those of bodies
    return look;
}

/// For whoever looks for a fault: the colour tells the kind of the set.
Look QRTVizVertexBufferRep::Drawing::Mark(Look look, const QRTVizPrimitiveSet& set, unsigned i) const
{
    using enum QRTColorEntry::Entry;
    // The kind of the set is the index, so the order must follow QRTVizGeomType.
    constexpr unsigned Colors[QRTVizNoGeomType] = {Yellow, Blue,  Magenta, Yellow, Blue, Magenta,
                                                   Green,  White, Green,   Cyan,   Red,  White};
    const QRTVizGeomType type = set.GetGeomType();
    // Almost every look passes through here before it is drawn, so without the debug setting this
    // must change nothing. The range is tested because the kind is used as an index.
    if (!QRTVisBaseEnv::IsDebugLightSceneGraph() || type < 0 || type >= QRTVizNoGeomType)
        return look;
    const auto* const face = type == QRTVizFaces ? static_cast<QRTViz3DFace*>(set.GetPrimitive(i)) : nullptr;
    // A face that gives a normal is black, which tells it from the others in the same set.
    look.SetColor(face && face->GetNormal() ? unsigned{Black} : Colors[type]);
    return look;
}

// --- Sets ------------------------------------------------------------------------------------------------------------

template <class Use>
void QRTVizVertexBufferRep::Drawing::ForEachSet(Group group, Use use) const
{
    // Goes by the order of the array, as the numbers do within a group. Null entries are skipped.
    for (unsigned i = 0; i < _rep.GetNbSets(); ++i)
        if (QRTVizPrimitiveSet* const set = _rep.GetSet(i); set && GetGroup(set->GetGeomType()) == group)
            use(*set);
}

// Adds up all sets of earlier groups, wherever they stand in the array, and those of the same
// group that stand before this one. With 3 edges, 10 faces and 2 wires in this order, the faces
// start at 0, the edges at 10 and the wires at 13.
int QRTVizVertexBufferRep::GetFirstNumber(const QRTVizPrimitiveSet& set) const
{
    unsigned first = 0;
    const Group group = GetGroup(set.GetGeomType());
    bool isBefore = true;
    for (unsigned i = 0; i < _setCount; ++i) {
        const QRTVizPrimitiveSet* const other = GetSet(i);
        // Turns false at the set itself and stays so, which also keeps its own primitives out of
        // the sum.
        isBefore &= other != &set;
        if (!other)
            continue;
        const Group otherGroup = GetGroup(other->GetGeomType());
        if (otherGroup < group || (otherGroup == group && isBefore))
            first += other->GetNumberOfPrimitives();
    }
    return static_cast<int>(first);
}

// Null for a number that no set has; i then means nothing.
QRTVizPrimitiveSet* QRTVizVertexBufferRep::FindSet(int number, unsigned& i) const
{
    for (unsigned s = 0; s < _setCount; ++s) {
        QRTVizPrimitiveSet* const set = GetSet(s);
        // A number before the set wraps to a huge value, so the one comparison below tests both
        // ends. If edges start at 10, number 9 gives 4294967295 there and is found among the
        // faces; number 11 gives edge 1.
        i = set ? static_cast<unsigned>(number - GetFirstNumber(*set)) : 0;
        if (set && i < set->GetNumberOfPrimitives())
            return set;
    }
    return nullptr;
}

/// At once, where the set has one look. Renders that pick get every primitive with its number.
template <class Choose>
void QRTVizVertexBufferRep::Drawing::DrawSet(QRTVizPrimitiveSet& set, Choose getLook) const
{
    // Drawing the set at once passes no numbers, so a render that picks could not tell which
    // primitive was hit.
    if (!set.WithGAS() && !_picks) {
        // Draw calls carry no look: it reaches the render through IsDrawable, which therefore must
        // come right before them.
        if (_render.IsDrawable(Mark(getLook(0), set, 0)))
            _render.DrawPrimitiveSet(&set);
        return;
    }
    // Counted over the whole rep, so that a pick gives the number that FindSet and paths
    // understand.
    const int first = _rep.GetFirstNumber(set);
    for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
        QRTVizPrimitive* const primitive = set.GetPrimitive(i);
        if (primitive && _render.IsDrawable(Mark(getLook(i), set, i), first + static_cast<int>(i)))
            primitive->Draw(_render);
    }
}

/// Sets are asked from the last one to the first: points and edges are tested faster than faces.
bool QRTVizVertexBufferRep::Drawing::HasVisibleDetail() const
{
    // The first primitive that passes the test ends the search. Null sets count as empty.
    for (unsigned s = _rep.GetNbSets(); s-- > 0;) {
        const QRTVizPrimitiveSet* const set = _rep.GetSet(s);
        for (unsigned i = set ? set->GetNumberOfPrimitives() : 0; i-- > 0;)
            if (QRTVizPrimitive* const primitive = set->GetPrimitive(i);
                primitive && primitive->DetailCulling(&_render))
                return true;
    }
    return false;
}

// --- Ordinary drawing ------------------------------------------------------------------------------------------------

/// True: the rep is so small that a coarser face stands for it.
bool QRTVizVertexBufferRep::Drawing::DrawCoarserFace() const
{
    const Levels* const levels = _rep._levels.get();
    if (!levels)
        return false;
    // The first sag is that of the rep itself, so level 0 means its own faces and level n means
    // faces[n - 1]. With three sags, level 2 draws the second coarser face.
    const int level =
        _render.Get3DLODNumber(_rep.GetBoundingElement(), static_cast<int>(levels->sags.size()), levels->sags.data());
    if (level < 1 || level >= static_cast<int>(levels->sags.size()))
        return false;
    if (levels->faces[level - 1] && _render.IsDrawable(levels->attributes[level - 1]))
        levels->faces[level - 1]->Draw(_render);
    // Also when the level has no face or its look isn't drawable: the fine faces must not appear
    // in its place.
    return true;
}

void QRTVizVertexBufferRep::Drawing::DrawFaces() const
{
    using enum QRTGraphicAttributeSet::Type;
    QRTVizPrimitiveSet* const faces = _rep.GetSet(QRTVizFaces);
    // Without edges, a view that shows only edges would leave the rep empty; its faces are then
    // drawn as wire.
    const bool asWire = !_hasEdges && _render.ViewMode(Edges) && !_render.ViewMode(Shading);
    if (!faces || (!asWire && !_render.ViewMode(Shading)))
        return;

    // Found once for the whole set, since one transparent face changes how all the opaque ones are
    // drawn.
    const bool isOpen = !_render.ClosesSolids() && IsOpen(_rep, *faces);
    const auto getFaceLook = [&](unsigned i) {
        Look look = GetLook(*faces, i);
        // As a surface and no longer part of a solid, the face is seen from behind too.
        // Transparent faces keep their type.
        if (isOpen && !look.IsTransparent())
            look.SetType(SurfaceType);
        return look;
    };
    const auto draw = [&] {
        if (!DrawCoarserFace())
            DrawSet(*faces, getFaceLook);
    };
    // Outlines are off meanwhile, as DrawOutline handles them for the rep as a whole.
    WithViewMode(_render, Outlines, 0, [&] {
        if (asWire)
            DrawAmong(_render, QRTInDepth, InFront, [&] { DrawAsWire(_render, draw); });
        else
            draw();
    });
}

void QRTVizVertexBufferRep::Drawing::DrawEdges(bool withHidden) const
{
    ForEachSet(EdgeGroup, [&](QRTVizPrimitiveSet& set) {
        const QRTVizGeomType type = set.GetGeomType();
        // If a view asks both to leave blended edges out and to show them, showing wins.
        const bool isOmitted =
            type == QRTVizBlendedEdges && _render.ViewMode(WithoutBlendedEdges) && !_render.ViewMode(BlendedEdges);
        if (type == QRTVizWires || (_render.ViewMode(Edges) && !isOmitted))
            DrawSet(set, [&](unsigned i) { return GetEdgeLook(set, i); });
        // Depends on withHidden and the view mode alone, and follows the visible pass of the same
        // set.
        if (withHidden && _render.ViewMode(HiddenEdges))
            DrawAmong(_render, QRTHiddenEdges, QRTHiddenEdges, [&] { DrawHiddenEdges(set); });
    });
}

// Hidden edges look like the visible ones, but thin and dotted. They go one by one, so that each
// comes with its number.
void QRTVizVertexBufferRep::Drawing::DrawHiddenEdges(QRTVizPrimitiveSet& set) const
{
    constexpr unsigned Thin = 1, Dotted = 2;
    const auto getHiddenLook = [&](unsigned i) {
        Look look = GetEdgeLook(set, i);
        look.SetThickness(Thin);
        look.SetLineType(Dotted);
        return Mark(look, set, i);
    };
    // With one look for the set it is passed once here, and the loop then passes only numbers. If
    // it isn't drawable, no edge of the set is.
    if (!set.WithGAS() && !_render.IsDrawable(getHiddenLook(0)))
        return;
    const int first = _rep.GetFirstNumber(set);
    for (unsigned i = 0; i < set.GetNumberOfPrimitives(); ++i) {
        QRTVizPrimitive* const edge = set.GetPrimitive(i);
        const int number = first + static_cast<int>(i);
        if (edge && (set.WithGAS() ? _render.IsDrawable(getHiddenLook(i), number) : _render.IsDrawable(number)))
            edge->Draw(_render);
    }
}

void QRTVizVertexBufferRep::Drawing::DrawPoints() const
{
    // A pick reaches points even in views that don't show them.
    bool areShown = _picks || _render.ViewMode(Edges);
    ForEachSet(PointGroup, [&](QRTVizPrimitiveSet& set) {
        areShown &= _picks || set.GetGeomType() != QRTVizCurves;
        if (areShown)
            DrawSet(set, [&](unsigned i) { return GetLook(set, i); });
    });
}

// No view mode is asked: others are drawn in each view.
void QRTVizVertexBufferRep::Drawing::DrawOthers() const
{
    if (QRTVizPrimitiveSet* const others = _rep.GetSet(QRTVizOthers))
        DrawSet(*others, [&](unsigned i) { return GetLook(*others, i); });
}

/// Of all faces as the view shows them.
std::shared_ptr<const DrawnBody> QRTVizVertexBufferRep::Drawing::FindShownOutline(const Look& look) const
{
    // Holds the references while the bare pointers in surfaces are in use; without it each surface
    // would be gone before the search.
    std::vector<QRTRef<QRT3DFaceGP>> made;
    std::vector<QRT3DBoundingGP*> surfaces;
    // The rep must have a set of faces; DrawOutline makes sure of it before it calls.
    const QRTVizPrimitiveSet& faces = *_rep.GetSet(QRTVizFaces);
    for (unsigned i = 0; i < faces.GetNumberOfPrimitives(); ++i)
        if (QRTVizPrimitive* const face = faces.GetPrimitive(i))
            surfaces.push_back(made.emplace_back(_rep.MakeSurface(_render, *face)).Get());
    std::shared_ptr<DrawnLines> outline = SharedOutlines::Get().Find(surfaces, false);
    // The lock guards _shownOutline, which drawings of the same rep share. It is taken after the
    // search, so that others need not wait for that.
    const std::lock_guard guard(GetOutlineLock());
    // A body is made only if the outline is another one than last time. The caller gets a share in
    // it, so it stays alive even when a later drawing replaces it.
    if (!_rep._shownOutline || _rep._shownOutline->GetOutline() != outline.get())
        _rep._shownOutline = std::make_shared<DrawnBody>(std::move(outline), look);
    return _rep._shownOutline;
}

std::vector<float> QRTVizVertexBufferRep::Drawing::GetShownSides() const
{
    std::vector<float> sides;
    ForEachSet(EdgeGroup, [&](const QRTVizPrimitiveSet& set) {
        // Wires are left out, and so is whatever isn't an edge, because the cast below relies on
        // the class.
        for (unsigned i = 0; set.GetGeomType() != QRTVizWires && i < set.GetNumberOfPrimitives(); ++i)
            if (QRTVizPrimitive* const edge = set.GetPrimitive(i); edge && edge->IsAKindOf(QRTVizMetaEdge))
                std::ranges::copy(_rep.GetSides(_render, static_cast<QRTViz3DEdge&>(*edge)), std::back_inserter(sides));
    });
    return sides;
}

/// The render works it out, or takes what the body keeps. Who passes by with the mouse has none made.
void QRTVizVertexBufferRep::Drawing::DrawOutline(bool withLines) const
{
    const bool areFacesLit = _render.ViewMode(Shading) && !_render.ViewMode(HidingFaces);
    // True if a finished outline can be drawn, instead of feeding the faces to the render. While
    // furtive, that holds only if the outline exists already: index 2 is the one without light, 3
    // the one with lit faces.
    const bool isKept = withLines && _render.TakesWholeOutlines() && !_render.MakesCutBorders() &&
                        (!_render.GetFurtive() || _rep._drawn[2 + areFacesLit]) && _rep._vertexBuffer &&
                        _rep._vertexBuffer->GetVertices();
    const QRTVizPrimitiveSet* const faces = _rep.GetSet(QRTVizFaces);
    // The faces are fed only for their outline, so Shading is off; DrawFaces shades them.
    WithViewMode(_render, Shading, 0, [&] {
        for (unsigned i = 0; faces && !isKept && i < faces->GetNumberOfPrimitives(); ++i)
            if (QRTVizPrimitive* const face = faces->GetPrimitive(i))
                _render.Draw3DFace(*_rep.MakeSurface(_render, *face));
    });
    // For the borders of cuts alone it is enough to have fed the faces.
    if (!faces || !withLines)
        return;
    // A derived class may show other faces than the rep holds, so what is kept in _drawn can't be
    // used for it.
    const bool mayBeRefined = _rep.GetMetaObject() != MetaObject();
    const bool showsEdges = _render.ViewMode(Edges) != 0, takesLineType = _render.LineTypeInheritance() != 0;
    const Look look = _rep.GetOutlineLook(areFacesLit);
    const std::shared_ptr<const DrawnBody> shown = isKept && mayBeRefined ? FindShownOutline(look) : nullptr;
    // Not kept: the render works on the faces fed above. Kept and never refined: the rep's own
    // outline. Refined: the outline of the faces shown now, without the parts along edges if
    // dashes could meet there.
    DrawAlsoHidden(_render, look, _render.ViewMode(HiddenEdges) != 0, Look::LineType, [&] {
        if (!isKept)
            _render.AddInstance(&_rep);
        else if (!mayBeRefined)
            _rep.GetOutline(areFacesLit, showsEdges, takesLineType).Draw(_render);
        else if (showsEdges && (takesLineType || look.GetLineType() != UsualLineType))
            shown->GetBeside([this] { return GetShownSides(); }).Draw(_render);
        else
            shown->Draw(_render);
    });
}

void QRTVizVertexBufferRep::Drawing::DrawOutlineOf(QRTVizPrimitive& face) const
{
    // Held until the end, as the builder gets only a reference to it.
    const QRTRef<QRT3DFaceGP> surface = _rep.MakeSurface(_render, face);
    QRTOutlineBuilder builder;
    SetOutlineView(builder, _render);
    builder.SetLooksOnce(true);
    builder.AddSurface(*surface);
    builder.ComputeOutlines();
    const OwnPrimitive<DrawnLines> outline(DrawnLines::MakeSeenOutline(builder));
    // Used where lines are shown alone, hence the look without lit faces. The outline is null if
    // there is nothing to draw.
    if (outline && _render.IsDrawable(_rep.GetOutlineLook(false)))
        outline->Draw(_render);
}

/// Others compute which of its lines are seen.
void QRTVizVertexBufferRep::Drawing::AddInstance() const
{
    // Without a set of edges, the first face goes through the same rules for its lines.
    const QRTVizPrimitiveSet *const faces = _rep.GetSet(QRTVizFaces), *const edges = _rep.GetSet(QRTVizEdges);
    if (faces && _render.IsDrawable(GetEdgeLook(edges ? *edges : *faces, 0)))
        _render.AddInstance(&_rep);
}

// Outlines come first, then faces, edges, points and others. In a view without hidden lines the
// outline and the hidden edges are left out, and AddInstance hands the rep over instead.
void QRTVizVertexBufferRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw gets a copy, as it may change the value. The changed one goes to the refinement and
    // decides whether details are tested.
    int insideNow = inside;
    if (!OkToDraw(render, &insideNow))
        return;
    render.SetInside(inside);
    // Must come before the two lines below: refining may exchange the sets and the buffer, and
    // Drawing looks at the sets at once.
    ActivateRefinement(render, insideNow);
    render.SetCurrentVertexBuffer(_vertexBuffer);
    const Drawing drawing(*this, render);
    const QRTSupport* const support = render.GetSupport();
    // Details are tested one by one only if the rep isn't wholly inside and the support has a box
    // with six planes. Otherwise it is drawn without asking.
    const bool isCut = !insideNow && support && support->GetBoxNbPlane() == 6;
    if (!isCut || drawing.HasVisibleDetail()) {
        if (HasOutline(render, *this) && !render.ViewMode(WithoutHidden))
            drawing.DrawOutline(); // where faces only hide what lies behind them, they are cut in the same colour
        drawing.DrawFaces();
        drawing.DrawEdges(!render.ViewMode(WithoutHidden));
        drawing.DrawPoints();
        drawing.DrawOthers();
        if (render.ViewMode(WithoutHidden))
            drawing.AddInstance();
    }
    render.SetInside(insideNow);
}

// --- Highlighting ----------------------------------------------------------------------------------------------------

void QRTVizVertexBufferRep::Drawing::DrawElement(QRTVizPrimitiveSet& set, unsigned i, const Look& look) const
{
    // A null primitive draws nothing. No number is passed, since the path knows the element
    // already.
    if (QRTVizPrimitive* const primitive = set.GetPrimitive(i); primitive && _render.IsDrawable(Mark(look, set, i)))
        primitive->Draw(_render);
}

/// Faces that know the edges around them are shown by these.
void QRTVizVertexBufferRep::Drawing::DrawFaceElement(QRTVizPrimitiveSet& set, unsigned i) const
{
    // The cast needs a set of faces; HighlightElement calls this for no other group.
    auto* const face = static_cast<QRTViz3DFace*>(set.GetPrimitive(i));
    QRTViz3DEdge** edges = nullptr;
    unsigned edgeCount = 0;
    // If the edges can't be had, or there are none, the face itself is drawn.
    if (!face || FAILED(face->GetBorderEdges(edgeCount, edges)) || edgeCount == 0) {
        DrawElement(set, i, GetLook(set, i));
        return;
    }
    Look look;
    look.SetType(QRTGraphicAttributeSet::LineType);
    // A lower limit: with edge sets of thickness 1 and 4 the highlight gets 4, with only 1 it gets
    // 2. The first look of each set speaks for all of it.
    look.SetThickness(UsualThickness);
    ForEachSet(EdgeGroup, [&](QRTVizPrimitiveSet& shown) { // they are covered wholly
        look.SetThickness(std::max(look.GetThickness(), GetEdgeLook(shown, 0).GetThickness()));
    });
    // One look serves all edges around the face, so it is passed once before them.
    if (_render.IsDrawable(Mark(look, set, i)))
        std::for_each(edges, edges + edgeCount, [&](QRTViz3DEdge* edge) { edge->Draw(_render); });
}

// A number that no set has draws nothing. Faces have several ways, tried in order, and return;
// edges, points and others share the end of the method.
void QRTVizVertexBufferRep::Drawing::HighlightElement(int number, const QRTRepPath& path) const
{
    const bool isFurtive = path.GetFurtive();
    unsigned i = 0;
    QRTVizPrimitiveSet* const set = _rep.FindSet(number, i);
    if (!set)
        return;

    const Group group = GetGroup(set->GetGeomType());
    if (group == FaceGroup) {
        const auto draw = [&] { DrawFaceElement(*set, i); };
        const auto drawAsWire = [&] { DrawAsWire(_render, draw); };
        if (ShowsLinesAlone(_render)) {
            // Lasts until the end of this block, so that the outline is drawn without its hidden
            // lines.
            const ViewModeSwitch withoutHidden(_render, HiddenEdges);
            const int stream = GetStreamOfPath(isFurtive);
            if (QRTVizPrimitive* const face = set->GetPrimitive(i))
                DrawAmong(_render, stream, stream, [&] { DrawOutlineOf(*face); });
        } else if (path.GetPSOFaceZ() && !_picks) {
            // Draws the face itself, and not the edges around it as the cases below do.
            FillOverScene(_render, isFurtive, [&] { DrawElement(*set, i, GetLookAlone(_render, GetLook(*set, i))); });
        } else if (isFurtive || !HighlightsFaces()) {
            // A pick gets here only if the path is furtive, as HighlightsFaces holds for every
            // pick.
            const int type = _picks ? QRTSolids : isFurtive ? QRTFurtiveInDepth : QRTHighlighted;
            DrawAmong(_render, type, type, drawAsWire);
        } else if (HighlightsFacesAsWire()) {
            DrawAmong(_render, QRTInDepth, QRTInDepth, drawAsWire);
        } else {
            // Left for picks and for the mode without Z buffer, with a path that isn't furtive.
            DrawAmong(_render, QRTSurfaces, QRTSurfaces, draw);
        }
        return;
    }
    if (group == EdgeGroup) {
        _render.InheritElementType(_picks ? QRTInDepth : GetStreamOfPath(isFurtive), 1);
        // Left out only if the render doesn't pick, the edge is seen already and the mode without
        // Z buffer is on. Edges is switched on because the view may not show them.
        if (_picks || !ShowsEdgesAlready(isFurtive) || !QRTGetNoZBufferSelectionMode())
            WithViewMode(_render, Edges, 1, [&] { DrawElement(*set, i, GetLook(*set, i)); });
    }
    // Stands between the two: edges are drawn by now, while points and others need this stream
    // before they are drawn.
    _render.InheritElementType(InFront, !_picks);
    if (group != EdgeGroup)
        DrawElement(*set, i, GetLook(*set, i));
}

void QRTVizVertexBufferRep::Drawing::HighlightAll(const QRTRepPath& path) const
{
    const bool isFurtive = path.GetFurtive();
    // Under the mouse, a rep without edges would show nothing, so it gets its outline even if the
    // view has none.
    const bool showsNothingElse = isFurtive && !_hasEdges;
    const bool isOutlined =
        (_render.ViewMode(Outlines) || showsNothingElse) && !_picks && HasOutlineOfPath(_render, _rep, path);
    const bool hasBorders = ShowsBorders(_render);
    const auto drawFaces = [&] { DrawFaces(); };
    // The helper is told whether the rep lacks edges, since its faces must then stand for them.
    switch (ShowFaces(_render, path, !_hasEdges)) {
    case FacesOfPath::Filled:
        FillOverScene(_render, isFurtive, drawFaces);
        break;
    case FacesOfPath::Wires:
        DrawAmong(_render, QRTInDepth, QRTInDepth, [&] { DrawAsWire(_render, drawFaces); });
        break;
    case FacesOfPath::AsInScene:
        DrawAmong(_render, QRTSurfaces, QRTSurfaces, drawFaces);
        break;
    case FacesOfPath::None:
        break;
    }
    // Outline and borders of cuts share one call. If only the borders are wanted, isOutlined is
    // false and DrawOutline stops after feeding the faces.
    if (isOutlined || hasBorders) {
        const int stream = GetStreamOfPath(isFurtive);
        const ViewModeSwitch withoutHidden(_render, HiddenEdges), withOutlines(_render, Outlines, 1);
        DrawAmong(_render, stream, stream, [&] { DrawOutline(isOutlined); });
    }
    _render.InheritElementType(GetStreamOfPath(isFurtive), 1);
    // Left out only if the edges are seen already and the render picks or works without Z buffer.
    // Under the mouse, hidden edges are not added.
    if (!ShowsEdgesAlready(isFurtive) || !(_picks || QRTGetNoZBufferSelectionMode()))
        WithViewMode(_render, Edges, 1, [&] { DrawEdges(!isFurtive); });
    // Leaves this stream in force for what is highlighted next.
    _render.InheritElementType(InFront, 1);
}

// Elements of the path are highlighted from the last to the first. The rep as a whole is
// highlighted only if the path names none.
void QRTVizVertexBufferRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    ActivateRefinement(render, inside);
    render.SetCurrentVertexBuffer(_vertexBuffer);
    // Filled by DrawRepresentation and handed back at the end, which is called even if nothing was
    // to be drawn.
    void* state = nullptr;
    if (render.DrawRepresentation(*this, inside, state)) {
        const Drawing drawing(*this, render);
        const list<int>& elements = path.GetSubElementList();
        for (int i = elements.Size(); i-- > 0;)
            drawing.HighlightElement(*elements[i], path);
        if (!path.HasSubElement())
            drawing.HighlightAll(path);
    }
    render.EndDrawRepresentation(*this, state);
}

// Nothing to refine here; derived reps override it.
HRESULT QRTVizVertexBufferRep::ActivateRefinement(QRTRender&, int)
{
    return S_OK;
}

// The render is not used, since this class shows the same faces in each view. Derived reps that
// refine must override this, or outlines won't fit what is seen.
QRTRef<QRT3DFaceGP> QRTVizVertexBufferRep::MakeSurface(const QRTRender&, QRTVizPrimitive& face) const
{
    auto surface = QRTMake<QRT3DFaceGP>();
    surface->SetVizPrimitive(&face, 1);
    surface->SetVertexBuffer(_vertexBuffer);
    return surface;
}

std::vector<float> QRTVizVertexBufferRep::GetSides(const QRTRender&, QRTViz3DEdge& edge) const
{
    // Needed only to fill the struct: the sides depend on the edge and its vertices. They are
    // returned by value, so nothing refers to these locals afterwards.
    const Look look;
    const DrawnBody::Edge drawn = {&edge, &look, _vertexBuffer};
    return DrawnBody({.faces = {}, .edges = {&drawn, 1}}).GetSidesOfEdges();
}

// --- As one among many -------------------------------------------------------------------------------------------------

DrawnBody QRTVizVertexBufferRep::MakeDrawn(bool areFacesLit) const
{
    // Coarser faces and wires have lists of their own, as they are treated apart from faces and
    // edges.
    std::vector<DrawnBody::Face> faces, levels;
    std::vector<DrawnBody::Edge> edges, wires;
    // The lists hold pointers to these looks. A deque leaves its elements in place when it grows
    // at the end; a vector would move them.
    std::deque<Look> looks; // that stay where they are
    // GetEdgeLook asks for it only where edges aren't over faces.
    const Look* const ofFaces = areFacesLit ? nullptr : DominantAttribute();
    for (unsigned s = 0; s < _setCount; ++s) {
        const QRTVizPrimitiveSet* const set = GetSet(s);
        // A null set is treated as others, and so is skipped below before it is used.
        const Group group = set ? GetGroup(set->GetGeomType()) : OtherGroup;
        if (group != FaceGroup && group != EdgeGroup)
            continue;
        for (unsigned i = 0; i < set->GetNumberOfPrimitives(); ++i) {
            QRTVizPrimitive* const primitive = set->GetPrimitive(i);
            if (!primitive)
                continue;
            const Look* const own = set->GetGraphicAttributeSet(i);
            if (group == FaceGroup)
                faces.push_back(
                    {static_cast<QRTViz3DFace*>(primitive), &looks.emplace_back(own ? *own : Look()), _vertexBuffer});
            else if (primitive->IsAKindOf(QRTVizMetaEdge)) // lines come with a visit
                (set->GetGeomType() == QRTVizWires ? wires : edges)
                    .push_back({static_cast<QRTViz3DEdge*>(primitive),
                                &looks.emplace_back(GetEdgeLook(*set, i, areFacesLit, ofFaces)), _vertexBuffer});
        }
    }
    // Levels without a face are left out, so the result may have fewer than _levels;
    // GetContentOfSets compares the two counts.
    for (std::size_t i = 0; _levels && i < _levels->faces.size(); ++i)
        if (_levels->faces[i])
            levels.push_back({_levels->faces[i], &_levels->attributes[i], _vertexBuffer});
    return DrawnBody({faces, edges, wires, levels});
}

// The flag is the index: 0 without light, 1 with lit faces. MakeDrawn runs only when the slot has
// to be filled.
const DrawnBody& QRTVizVertexBufferRep::GetDrawn(bool areFacesLit) const
{
    return DrawnBody::Get(_drawn[areFacesLit], [=, this] { return MakeDrawn(areFacesLit); });
}

/// As its edges are drawn. Without any it is black on lit faces, and elsewhere of their colour.
Look QRTVizVertexBufferRep::GetOutlineLook(bool areFacesLit) const
{
    const QRTVizPrimitiveSet* const edges = GetSet(QRTVizEdges);
    const Look* const ofFaces = DominantAttribute();
    Look look;
    // The set counts even if it is empty, for it still carries the look of outlines.
    if (edges) {
        look = GetEdgeLook(*edges, 0, areFacesLit, ofFaces);
    } else if (!areFacesLit && ofFaces) {
        // Only the colour comes from the faces; thickness and line type stay those of a default
        // look.
        TakeColor(look, *ofFaces);
    } else {
        look.SetColor(UsualColor);
        look.SetThickness(UsualThickness);
    }
    // Over lit faces GetEdgeLook leaves the type as it was, but an outline must be a line in each
    // case.
    look.SetType(Look::LineType);
    return look;
}

/// Of its faces, as they are drawn.
const DrawnBody& QRTVizVertexBufferRep::GetOutline(bool areFacesLit, bool showsEdges, bool takesLineType) const
{
    // Filling this slot asks GetDrawn, and so fills the matching slot of faces first.
    const DrawnBody& outline = DrawnBody::Get(_drawn[2 + areFacesLit], [&] {
        std::vector<QRT3DBoundingGP*> faces;
        for (const QRTLeafPiece& piece : GetDrawn(areFacesLit).GetPieces())
            if (piece.opcode == QRTDrawFace3D)
                faces.push_back(const_cast<QRT3DFaceGP*>(static_cast<const QRT3DFaceGP*>(piece.primitive)));
        const Look look = GetOutlineLook(areFacesLit);
        return DrawnBody({.faces = {}, .edges = {}, .outlined = faces, .lookOfOutline = &look});
    });
    const std::span<const QRTLeafPiece> lines = outline.GetPieces();
    // All lines of the outline have one look, so the first tells for the rest. The test for empty
    // comes first, as there may be no line at all.
    const bool mayBeDashed = takesLineType || (!lines.empty() && lines.front().look.GetLineType() != UsualLineType);
    // Dashes on top of an edge would fill each other's gaps, so only the part beside the edges is
    // taken. Solid lines may lie on them.
    return mayBeDashed && showsEdges ? outline.GetBeside([=, this] { return GetDrawn(areFacesLit).GetSidesOfEdges(); })
                                     : outline;
}

// Derived classes are refused, since they may draw more or other things. Those that draw nothing
// but their sets can call GetContentOfSets themselves.
bool QRTVizVertexBufferRep::GetLeafContent(QRTLeafContent& content) const
{
    return GetMetaObject() == MetaObject() && GetContentOfSets(content);
}

std::vector<QRTLeafPiece> QRTVizVertexBufferRep::GetHeldFaces() const
{
    std::vector<QRTLeafPiece> faces;
    // Without vertices the result is empty. Whether faces are lit matters only for the looks of
    // edges, which are dropped here.
    if (_vertexBuffer && _vertexBuffer->GetVertices())
        std::ranges::copy_if(GetDrawn(true).GetPieces(), std::back_inserter(faces),
                             [](const QRTLeafPiece& piece) { return piece.opcode == QRTDrawFace3D; });
    return faces;
}

/// All that plain shading shows, with edges or without. Points only a visit shows.
bool QRTVizVertexBufferRep::GetContentOfSets(QRTLeafContent& content) const
{
    const QRTVizPrimitiveSet* const faces = GetSet(QRTVizFaces);
    // The debug colours are put on by Drawing alone, so a list would miss them.
    if (!_vertexBuffer || !_vertexBuffer->GetVertices() || QRTVisBaseEnv::IsDebugLightSceneGraph())
        return false;
    // A second set of faces is refused too: a visit draws only the first one, while the list would
    // hold both.
    for (unsigned i = 0; i < _setCount; ++i)
        if (const QRTVizPrimitiveSet* const set = GetSet(i);
            set && (!IsPlain(*set) || (set != faces && set->GetGeomType() == QRTVizFaces)))
            return false;
    const bool areFacesLit = content.areFacesLit;
    const DrawnBody& drawn = GetDrawn(areFacesLit);
    const std::span<const QRTLeafPiece> pieces = drawn.GetPieces();
    // Replaces what content held. A false further down can therefore leave it partly filled, and
    // only true makes it valid.
    content.pieces.assign(pieces.begin(), pieces.end());
    if (content.withOutlines && faces)
        std::ranges::copy(GetOutline(areFacesLit, content.showsEdges, content.takesLineType).GetPieces(),
                          std::back_inserter(content.pieces));
    // Without coarser faces, sags and levelEnds are left as they are.
    if (drawn.GetLevels().empty() || !faces)
        return true;
    // A level without a face is missing from the list, and the sags would then belong to the wrong
    // faces.
    if (drawn.GetLevels().size() != _levels->faces.size())
        return false;
    // Edges, wires and outlines are copied first, because content.pieces grows in the loop below.
    std::vector<QRTLeafPiece> lines; // each level shows them
    std::ranges::copy_if(content.pieces, std::back_inserter(lines),
                         [](const QRTLeafPiece& piece) { return piece.opcode != QRTDrawFace3D; });
    content.sags = _levels->sags;
    // Each entry is the end of one level in pieces, the finest first. With 4 faces, 3 lines and
    // two coarser faces the ends are 7, 11 and 15.
    content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
    for (const QRTLeafPiece& level : drawn.GetLevels()) {
        content.pieces.push_back(level);
        content.pieces.insert(content.pieces.end(), lines.begin(), lines.end());
        content.levelEnds.push_back(static_cast<std::uint32_t>(content.pieces.size()));
    }
    return true;
}
