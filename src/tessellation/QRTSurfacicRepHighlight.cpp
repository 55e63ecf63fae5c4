// How a body is drawn as a highlighted part, and how its elements are.

#include "foundation/OwnPrimitive.h"
#include "foundation/PathVisit.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "reps3d/DrawnBody.h"
#include "reps3d/DrawnLines.h"
#include "system/As.h"
#include "tessellation/SurfacicRepDrawing.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <utility>

using namespace QRTInternal;

namespace {

using Attributes = QRTGraphicAttributeSet;
using enum QRTGraphicAttributeSet::Type;

constexpr int ArrowElement = 0x7FFFFFFF; // in a path: the process's arrow
QRT3DFixedArrowGP* arrow = nullptr;      // the process's, for directions on chosen elements

} // namespace

// Takes over the new arrow and destroys the one it replaces. Null leaves the process without an
// arrow, and HighlightElement then skips ArrowElement.
void QRTSurfacicRep::setArrowGP(QRT3DFixedArrowGP* newArrow)
{
    if (QRT3DFixedArrowGP* const former = std::exchange(arrow, newArrow))
        QRTGraphicPrimitive::Destroy(former);
}

/// The lines that a highlight of the whole body covers. Null: no view has shown them, and who passes by with the mouse has none made.
const DrawnBody* QRTSurfacicRep::Drawing::FindKeptOutline(bool isFurtive) const
{
    // Null sends FindOutlines to the outline builder instead, as for a body under edit, whose
    // lines are not taken from the kept ones.
    if (!_render.TakesWholeOutlines() || _rep._isEdited)
        return nullptr;
    // The furtive path only reads what is already stored, so it alone can give null here; the
    // other takes the address of a reference.
    return isFurtive ? _rep._drawn[static_cast<std::size_t>(DrawnPart::Outline)].load()
                     : &_rep.GetDrawn(DrawnPart::Outline);
}

/// Else the lines round a face stay as they are, outlines as edges.
bool QRTSurfacicRep::Drawing::ShowsOutlineOfFaces(const QRTRepPath& path) const
{
    // False only for a path with GetPSOFaceZ set, while nothing is picked and the render shows
    // more than lines.
    return !path.GetPSOFaceZ() || _picks || ShowsLinesAlone(_render);
}

/// On the way the render draws the borders of cuts, where these are wanted.
void QRTSurfacicRep::Drawing::FindOutlines(const QRTRepPath& path)
{
    // Cuts are wanted only for the whole body, whereas outlines may also be wanted for chosen
    // faces, if ShowsOutlineOfFaces agrees.
    const bool hasOutlines = _render.ViewMode(Outlines) && (!path.HasSubElement() || ShowsOutlineOfFaces(path)),
               withCuts = !path.HasSubElement() && ShowsBorders(_render);
    if (hasOutlines && !path.HasSubElement())
        _keptOutline = FindKeptOutline(path.GetFurtive());
    // With a kept outline the faces need to be run through only if the render closes solids.
    // Without one, they are needed as soon as outlines or borders of cuts are wanted.
    if (_keptOutline ? !_render.ClosesSolids() : !hasOutlines && !withCuts)
        return;
    _render.InheritElementType(GetStreamOfPath(path.GetFurtive()), withCuts);
    const ViewModeSwitch withoutShading(_render, Shading), withOutlines(_render, Outlines, 1);
    for (int i = _rep.GeomNumberOfFaces(); i-- > 0;) // the builder gets them in the same order from DrawOutlineFaces
        if (_rep._faces[i].face)
            _rep._faces[i].face->Draw(_render);
    // The faces have been drawn by now, so the builder can compute. Its tolerance scale has to be
    // set before that, and it stays null when only cuts were wanted.
    if (QRTOutlineBuilder* const builder = hasOutlines ? _rep.GetOutlineBuilder() : nullptr) {
        float scale = 1;
        _render.GetToleranceScale(scale);
        builder->SetToleranceScale(scale);
        builder->ComputeOutlines();
    }
}

/// Those of one face; -1: all.
void QRTSurfacicRep::Drawing::DrawOutlines(int face) const
{
    if (!_render.ViewMode(Outlines) || !_render.IsDrawable(GetOutlineLook()))
        return;
    // The kept outline covers the whole body and cannot be split, so a single face goes on to the
    // builder, with the face itself as the owner of the lines sought. A null owner stands for all
    // faces.
    if (face < 0 && _keptOutline)
        return _keptOutline->Draw(_render);
    const void* const owner = face < 0 ? nullptr : _rep.GeomFace(face);
    if (const OwnPrimitive<QRT3DLineGP> seen(DrawnLines::MakeSeenOutline(*_rep.GetOutlineBuilder(), owner)); seen)
        seen->Draw(_render);
}

// Draws one face with shading switched on and outlines switched off, whatever the view says. It
// leaves its element type set in the render, so callers put AsItIs back when they are through.
void QRTSurfacicRep::Drawing::HighlightFace(QRT3DFaceGP& face, const Attributes& look, bool asWire) const
{
    const ViewModeSwitch withoutOutlines(_render, Outlines);
    const ViewModeSwitch withShading(_render, Shading, 1);
    if (!_render.IsDrawable(look))
        return;
    _render.InheritElementType(asWire ? int{QRTInDepth} : PlaceSurface(look, MaterialKind::None, {}), 1);
    if (asWire)
        DrawAsWire(_render, [&] { face.Draw(_render); });
    else
        face.Draw(_render);
}

// Sets neither element type nor view mode, unlike HighlightFace, since its callers run it inside
// FillOverScene.
void QRTSurfacicRep::Drawing::FillFace(QRT3DFaceGP& face, const Attributes& look) const
{
    if (_render.IsDrawable(look))
        face.Draw(_render);
}

// Draws hidden edges first, then faces, edges, the sets of lines and edges, and the outline. Last
// come the elements of sets that have a look of their own, so these are drawn after the common
// highlight.
void QRTSurfacicRep::Drawing::HighlightAll(const QRTRepPath& path)
{
    const bool isFurtive = path.GetFurtive();
    const Attributes look = GetBodyLook(true);
    if (_render.ViewMode(HiddenEdges) && !isFurtive)
        DrawAmong(_render, QRTHiddenEdges, [&] { DrawEdges(MakeHidden(look)); });

    // The last argument is true when the body has no edges to draw and the view shows no outlines.
    const FacesOfPath faces = ShowFaces(_render, path, !_hasEdges && !_render.ViewMode(Outlines));
    if (faces == FacesOfPath::Filled) {
        FillOverScene(_render, isFurtive, [&] {
            ForEachShownFace([&](QRT3DFaceGP& face, const Attributes& own, int) { FillFace(face, own); });
        });
    } else if (faces != FacesOfPath::None) {
        const bool asWire = faces == FacesOfPath::Wires;
        ForEachShownFace([&](QRT3DFaceGP& face, const Attributes& own, int) { HighlightFace(face, own, asWire); });
        _render.InheritElementType(AsItIs, 1);
    }

    // This replaces the type left by the faces, for the edges, sets and outline that follow. While
    // picking, no stream of the path is chosen.
    if (_picks)
        _render.InheritElementType(AsItIs, 0);
    else
        _render.InheritElementType(GetStreamOfPath(isFurtive), 1);
    // The edges are left out only if the view hides them, the path is not furtive and the mode
    // without Z buffer is on.
    if (_render.ViewMode(Edges) || isFurtive || !QRTGetNoZBufferSelectionMode())
        DrawEdges(look);
    const bool hasLines = _rep._sets && _rep._sets->Get(QRTGeomLines);
    int first = _rep.GeomNumberOfFaces() + _rep.GeomNumberOfEdges();
    // The walk ends at the first set of points or of a later type, so it counts on the list being
    // ordered by type.
    for (QRTGeomGPSet* set = _rep._sets; set && set->GetType() < QRTGeomPoints; set = set->GetNext()) {
        // WithoutLines silences these sets, those of edges included, only in a body that has a set
        // of QRTGeomLines. Other bodies still show theirs.
        if (!_render.ViewMode(WithoutLines) || !hasLines) {
            const Attributes own = _rep.GeomDrawingEdgeAttribute(_render, set->GetType(), &_dominant);
            const auto draw = [&](const Attributes& shown) {
                if (_render.IsDrawable(shown))
                    for (int i = set->GetSize(); i-- > 0;)
                        if (set->GetGP(i))
                            set->GetGP(i)->Draw(_render);
            };
            draw(own);
            // Edge kinds are drawn a second time as hidden ones. The type is then set anew, and it
            // holds for the sets after this one and for the outline.
            if (IsEdgeKind(set->GetType()) && !isFurtive && _render.ViewMode(HiddenEdges)) {
                DrawAmong(_render, QRTHiddenEdges, [&] { draw(MakeHidden(own)); });
                _render.InheritElementType(QRTHighlightedInDepth, 1);
            }
        }
        first += set->GetSize();
    }
    if (HasOutlineOfPath(_render, _rep, path))
        DrawOutlines(-1);

    _render.InheritElementType(AsItIs, 1);
    // Each kind is paired with the view mode that leaves it out; faces have an empty bit, so no
    // mode is named for them. Elements without an attribute of their own are passed over.
    for (const auto& [type, omitted] :
         {std::pair{QRTGeomLines, WithoutLines}, {QRTGeomPoints, WithoutFaces}, {QRTGeomFaces, QRTViewMode::Bit{}}})
        if (QRTGeomGPSet* const set = _rep._sets ? _rep._sets->Get(type) : nullptr; set && !_render.ViewMode(omitted))
            for (int i = set->GetSize(); i-- > 0;)
                if (const Attributes* const own = _rep.GeomEltAttribut(type, i);
                    own && set->GetGP(i) && _render.IsDrawable(*own))
                    set->GetGP(i)->Draw(_render);
    _render.InheritElementType(AsItIs, 1);
}

// Needs a non-null arrow, which HighlightElement checks. The attribute found on entry is kept so
// that the inherited line type can be set again from it after drawing.
void QRTSurfacicRep::Drawing::HighlightArrow() const
{
    const Attributes before = _render.GetCurrentAttribute();
    _render.InheritElementType(QRTFurtive, 1);
    Attributes look;
    look.SetType(PlainType);
    look.SetLineType(UsualLineType);
    look.SetThickness(UsualThickness);
    look.SetColor(QRTColorEntry::Black);
    _render.InheritAttributes(&look, 2 * QRTInheritance::LineType);
    _render.SetCurrentAttribute(look);
    arrow->Draw(_render);
    Attributes after = before;
    constexpr int FirstUnknownLineType = 64;
    // The preselection setting doubles as a line type if it is below 64: 5 is taken as line type
    // 5, while 64 gives UsualLineType.
    const int lineType = static_cast<int>(QRTGetPreselectedElement());
    after.SetLineType(lineType < FirstUnknownLineType ? static_cast<unsigned>(lineType) : UsualLineType);
    _render.InheritAttributes(&after, QRTInheritance::LineType);
}

/// With the faces that they end, by these. Threads may ask at once.
const std::vector<QRTSurfacicRep::EdgeOfFace>& QRTSurfacicRep::GetEdgesOfFaces() const
{
    // The acquire makes sure that a list published by another thread is seen complete.
    if (const std::vector<EdgeOfFace>* const known = _edgesOfFaces.load(std::memory_order_acquire))
        return *known;
    auto made = std::make_unique<std::vector<EdgeOfFace>>();
    // An edge gives one entry for each face that it bounds. With the same face on both sides it
    // gives a single entry, or DrawBorder would draw it twice.
    const auto add = [&](QRT3DEdgeGP* edge) {
        QRT3DBoundingGP *first = nullptr, *second = nullptr;
        if (edge)
            edge->GetBoundingGPs(&first, &second);
        if (first)
            made->push_back({first, edge});
        if (second && second != first)
            made->push_back({second, edge});
    };
    std::ranges::for_each(_edges, add);
    for (const QRTGeomType type : {QRTGeomBorderEdges, QRTGeomSharpEdges, QRTGeomSmoothEdges})
        for (int i = GeomNumberOfElt(type); i-- > 0;)
            add(As<QRT3DEdgeGP>(GeomElt(type, i)));
    // DrawBorder finds the edges of a face by binary search, which needs this order by address.
    // Being stable, the sort keeps the edges of one face in the order they were added.
    std::ranges::stable_sort(*made, std::less<>(), &EdgeOfFace::face);
    const std::vector<EdgeOfFace>* first = nullptr;
    // The first thread to get here publishes its list and gives up ownership of it. A later one
    // finds the published list in first, returns that, and its own is freed with made.
    return _edgesOfFaces.compare_exchange_strong(first, made.get()) ? *made.release() : *first;
}

/// The edges that end it.
void QRTSurfacicRep::Drawing::DrawBorder(const QRT3DFaceGP* face) const
{
    if (!face || !_render.IsDrawable(GetBodyLook(true)))
        return;
    // The search must compare addresses just as the sort in GetEdgesOfFaces does.
    for (const EdgeOfFace& side :
         std::ranges::equal_range(_rep.GetEdgesOfFaces(), face, std::less<const void*>(), &EdgeOfFace::face))
        side.edge->Draw(_render);
}

void QRTSurfacicRep::Drawing::HighlightFaceElement(int i, const QRTRepPath& path) const
{
    const bool isFurtive = path.GetFurtive(), inDepth = path.GetPSOFaceZ();
    if (ShowsLinesAlone(_render)) {
        _render.InheritElementType(GetStreamOfPath(isFurtive), 1);
        DrawOutlines(i);
        DrawBorder(_rep.GeomFace(i));
        return;
    }
    if (ShowsOutlineOfFaces(path))
        DrawOutlines(i);
    QRT3DFaceGP* const face = _level ? _rep.LODFace(_level - 1) : _rep.GeomFace(i);
    if (!face)
        return;
    const Attributes look = GetLookAlone(_render, GetFaceLook(i));
    const auto asSurface = [&] { HighlightFace(*_rep.GeomFace(i), look, false); };
    // Without Z buffer, a lasting highlight is a surface. Otherwise, unless picking, the face is
    // filled if inDepth is set and drawn as wires if not. While picking it is a surface again,
    // except on a furtive path without inDepth, which draws nothing.
    if (QRTGetNoZBufferSelectionMode() == 1 && !isFurtive)
        asSurface();
    else if (!inDepth && !_picks) {
        // Wires are given up for paths with two or more chosen elements, and in views that show
        // outlines or have WithoutHidden set.
        if (path.HasSubElement() >= 2 || _render.ViewMode(Outlines | WithoutHidden))
            return;
        const ViewModeSwitch withoutOutlines(_render, Outlines);
        const ViewModeSwitch withShading(_render, Shading, 1);
        _render.InheritElementType(isFurtive ? QRTFurtiveInDepth : QRTHighlighted, 1);
        if (_render.ViewMode(Edges)) // which are wider than wires
            DrawBorder(_rep.GeomFace(i));
        if (_render.IsDrawable(look))
            DrawAsWire(_render, [&] { face->Draw(_render); });
    } else if (inDepth && !_picks)
        FillOverScene(_render, isFurtive, [&] { FillFace(*face, look); });
    else if (!isFurtive || inDepth)
        asSurface();
}

void QRTSurfacicRep::Drawing::HighlightElement(int number, const QRTRepPath& path, bool highlightsFaces)
{
    if (number == ArrowElement) {
        if (arrow)
            HighlightArrow();
        return;
    }
    const Element element = _rep.FindElement(number);
    if (element.kind == Element::Nothing || element.kind == Element::Iso || !_render.IsDrawable(number))
        return;
    _render.InheritElementType(AsItIs, !_picks);
    if (element.kind == Element::Face) {
        HighlightFaceElement(element.i, path);
        _render.InheritElementType(AsItIs, 1);
        return;
    }
    // Edges held outside the sets count as sharp ones, so the test of IsEdgeKind below treats both
    // sorts alike.
    const int type = element.kind == Element::OfSet ? element.set->GetType() : int{QRTGeomSharpEdges};
    Attributes look = element.kind == Element::Edge ? GetBodyLook(true)
                      : type < QRTGeomPoints
                          ? _rep.GeomDrawingEdgeAttribute(_render, element.set->GetType(), &_dominant)
                          : *_rep.GetGraphicAttribut(number);
    // Chosen edges get the colour of selected edges only if no face is chosen in the same path;
    // beside a face they keep the look found above.
    if (IsEdgeKind(type) && !path.GetFurtive() && !highlightsFaces && !_picks) {
        _render.InheritElementType(QRTHighlighted, 1);
        look.SetColor(QRTColorEntry::SelectedEdge);
    }
    _render.SetCurrentAttribute(look);
    if (QRTGraphicPrimitive* const primitive = _rep.GetGeomElement(number))
        primitive->Draw(_render);
    _render.InheritElementType(AsItIs, 1);
}

void QRTSurfacicRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (IsLeafSkipped(render, *this))
        return;
    // With sprites the body is simply shaded and the path has no say.
    if (render.AreSpritesActivated()) {
        DrawShading(render, inside);
        return;
    }
    // Filled by DrawRepresentation and handed to EndDrawRepresentation, which is called even if
    // the drawing was refused.
    void* state = nullptr;
    if (render.DrawRepresentation(*this, inside, state)) {
        Drawing drawing(*this, render, inside);
        // Lives to the end of this block, so FindOutlines, the highlights and the clearing below
        // all see the same setting.
        const ViewModeSwitch outlines(render, Outlines, drawing.IsOutlined(path));
        drawing.FindOutlines(path);
        const ::list<int>& elements = path.GetSubElementList();
        if (!path.HasSubElement())
            drawing.HighlightAll(path);
        bool highlightsFaces = false;
        // Faces have the lowest numbers. In a body of 6 faces, the path 2, 9 holds face 2, so edge
        // 9 does not get the colour of selected edges.
        for (int i = 0; i < elements.Size(); ++i)
            highlightsFaces |= *elements[i] < GeomNumberOfFaces();
        for (int i = elements.Size(); i-- > 0;)
            drawing.HighlightElement(*elements[i], path, highlightsFaces);
        // Only now may the outlines go, since DrawOutlines reads them for the whole body and for
        // each chosen face.
        if (render.ViewMode(Outlines)) {
            GetOutlineBuilder()->ClearOutlines();
            if (_outlineBuilder && !_outlineBuilder->KeepsEdges()) // thousands of empty ones would scatter the memory
                _outlineBuilder.reset();
        }
    }
    render.EndDrawRepresentation(*this, state);
}
