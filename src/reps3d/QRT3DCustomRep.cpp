/*
 * Draws a list of primitives, each with its own look, as part of the scene or as a highlighted
 * path, and can also hand them over as pieces for packed leaves. DrawShading chooses by the view
 * mode between DrawOutline, DrawOutlines and DrawAll. DrawPath draws the parts that the path
 * names, and after them an outline where the view needs one. These ways share the parts and a kept
 * outline, which GetOutline provides. When a primitive or its look is changed, PartsChanged drops
 * that outline.
 */
#include "reps3d/QRT3DCustomRep.h"

#include "foundation/PathVisit.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "reps3d/DrawnBody.h"
#include "reps3d/Picture.h"
#include "reps3d/ShapeDrawing.h"
#include "settings/QRTVisualizationSettings.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

using namespace QRTInternal;

namespace {

using enum QRTGraphicAttributeSet::Type;

// Asking the render with this default look also takes away the colour that parts drawn before may
// have left.
const QRTGraphicAttributeSet UsualAttributes;

// Derived kinds count too, unlike in GetLeafContent, which compares the exact class.
template <class Kind>
bool Is(const QRTGraphicPrimitive& primitive)
{
    return primitive.IsAKindOf(Kind::MetaObject());
}

bool IsLine(const QRTGraphicPrimitive& primitive)
{
    return Is<QRT3DLineGP>(primitive) || Is<QRT3DEdgeGP>(primitive);
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DCustomRep::QRT3DCustomRep()
{
    // Adding primitives doesn't measure them. Until somebody sets the bounds, the rep counts as
    // being everywhere.
    _bounds.SetInfinite();
}

QRT3DCustomRep::QRT3DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
    : QRT3DCustomRep()
{
    QRT3DCustomRep::AddGP(primitive, attributes);
}

QRT3DCustomRep::QRT3DCustomRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes,
                               QRTModelIdentificator& identificator, void* controller)
    : QRT3DRep(identificator, controller)
{
    // The base takes the identificator here, so this constructor can't delegate to the default one
    // and has to set the bounds itself.
    _bounds.SetInfinite();
    QRT3DCustomRep::AddGP(primitive, attributes);
}

QRT3DCustomRep* QRT3DCustomRep::CreateRep()
{
    return new QRT3DCustomRep;
}

QRT3DCustomRep* QRT3DCustomRep::CreateRep(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
{
    return new QRT3DCustomRep(primitive, attributes);
}

QRT3DCustomRep::~QRT3DCustomRep()
{
    delete _outline.load();
}

// --- Primitives ------------------------------------------------------------------------------------------------------

void QRT3DCustomRep::PartsChanged()
{
    // The exchange empties the field and yields the former outline in one step, so that it is
    // deleted only once. It comes before the news, so that whoever asks for the outline in answer
    // to that gets a new one.
    delete _outline.exchange(nullptr);
    LookChanged();
}

/// The outline has the colour of what has no picture.
void QRT3DCustomRep::SetGraphicMaterial(QRTGraphicMaterial* material)
{
    // Has to be read before the base class changes the material. One picture in place of another
    // keeps the outline.
    const bool hadPicture = HasPicture(*this);
    QRT3DRep::SetGraphicMaterial(material);
    if (HasPicture(*this) != hadPicture)
        PartsChanged();
}

void QRT3DCustomRep::AddGP(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
{
    // When the list reports no change, the outline stays and nobody is told.
    if (_parts.Add(primitive, attributes))
        PartsChanged();
}

void QRT3DCustomRep::RemoveGP(QRTGraphicPrimitive* primitive)
{
    if (_parts.Remove(primitive))
        PartsChanged();
}

void QRT3DCustomRep::Modify(QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                            QRTGraphicAttributeSet* attributes)
{
    if (_parts.Replace(former, primitive, attributes))
        PartsChanged();
}

QRTGraphicPrimitive* QRT3DCustomRep::GetGP(int i) const
{
    return _parts.GetPrimitive(i);
}

const QRTGraphicAttributeSet& QRT3DCustomRep::GetAttribut(int i) const
{
    return _parts.GetLook(i);
}

void QRT3DCustomRep::SetAttribut(int i, const QRTGraphicAttributeSet& attributes)
{
    if (_parts.SetLook(i, attributes))
        PartsChanged();
}

void QRT3DCustomRep::SetPickMode(unsigned notPickable)
{
    // The parts have looks of their own, so each must get the mode. Parts that are added later
    // keep the mode they bring along.
    for (auto& part : _parts)
        part.attributes.SetPickMode(notPickable);
    QRT3DRep::SetPickMode(notPickable);
}

void QRT3DCustomRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    if (!mapping)
        return;
    for (const auto& part : _parts)
        part.primitive->ComputeTextureCoordinates(*mapping);
}

// --- Visit -----------------------------------------------------------------------------------------------------------

bool QRT3DCustomRep::IsWanted(int i, QRTRender& render) const
{
    // Only in this naming context can a view leave out points or planes. Elsewhere every part is
    // wanted.
    constexpr int OfDrawings = 2;
    if (GetNamingContext() != OfDrawings)
        return true;
    const QRTGraphicPrimitive& primitive = *_parts[i].primitive;
    return !(render.ViewMode(WithoutPoints) && Is<QRT3DMarkerGP>(primitive)) &&
           !(render.ViewMode(WithoutPlanes) && primitive.IsAKindOf("QRT3DFixedPlanGP"));
}

void QRT3DCustomRep::DrawPart(int i, QRTRender& render)
{
    if (_parts.IsDrawable(i, render))
        _parts[i].primitive->Draw(render);
}

bool QRT3DCustomRep::HasDetailInSight(QRTRender& render) const
{
    return _parts.HasDetailInSight(render);
}

void QRT3DCustomRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw gets the address of `inside` and may change it, so it must run before `inside` is
    // read. Where that isn't 0, the search for visible detail is spared.
    if (!OkToDraw(render, &inside) || (!inside && !HasDetailInSight(render)) || !render.ViewMode(AnyForm))
        return;
    const bool asEdges = !render.ViewMode(Shading) && render.ViewMode(Edges);
    if (render.ViewMode(Outlines)) {
        // Hidden edges matter only if faces hide something. After this branch the parts are still
        // drawn below, whereas the next branch ends the method.
        const bool hides = render.ViewMode(HidingFaces) != 0, withHidden = hides && render.ViewMode(HiddenEdges);
        if (HasOutline(render, *this))
            DrawOutline(render, hides, withHidden);
        if (withHidden)
            DrawHiddenLines(render);
    } else if (render.ViewMode(WithoutHidden) && render.IsDrawable(UsualAttributes)) {
        DrawOutlines(render);
        return;
    }
    // The outlines are done by now, so the parts are drawn with that mode off.
    const ViewModeSwitch withoutOutlines(render, Outlines);
    DrawAll(render, asEdges);
}

/// Of its surfaces. `hides`: they show no colour.
void QRT3DCustomRep::DrawOutline(QRTRender& render, bool hides, bool withHidden)
{
    const bool isKept = hides && IsOutlineKept(render);
    if (!isKept) {
        // The surfaces are drawn without shading to give the render what it needs, and AddInstance
        // below then makes the outline from it. A kept outline needs no such pass. Types from
        // SurfaceType upwards count as surfaces, here and below, so the order of the enumerators
        // matters.
        const ViewModeSwitch withoutShading(render, Shading);
        for (int i = 0; i < GetGPSize(); ++i)
            if (_parts[i].attributes.GetType() >= SurfaceType && IsWanted(i, render)) // lines come below
                DrawPart(i, render);
    }
    // Where the faces show no colour, the outline takes one from the parts; otherwise it has the
    // look of the rep.
    DrawAlsoHidden(render, hides ? GetOutlineLook() : GetGraphicAttributeSet(), withHidden, LineType,
                   [&] { isKept ? GetOutline().Draw(render) : render.AddInstance(this); });
}

bool QRT3DCustomRep::HasLines() const
{
    return std::ranges::any_of(_parts, [](const auto& part) { return IsLine(*part.primitive); });
}

/// White faces keep the colours of their picture: that is no colour for lines, which would be gone on paper.
static bool IsWhite(const QRTGraphicAttributeSet& look)
{
    // The lowest byte of a direct colour doesn't count: 0xFFFFFF80 is shifted to 0xFFFFFF and is
    // white as well.
    return look.HasDirectColor() ? look.GetColorWord() >> 8 == 0xFFFFFF : look.GetColor() == QRTColorEntry::White;
}

QRTGraphicAttributeSet QRT3DCustomRep::GetOutlineLook() const
{
    QRTGraphicAttributeSet look;
    look.SetType(LineType);
    const bool hasLines = HasLines();
    // If the rep has lines, the first one of LineType gives the colour, otherwise the first face
    // does. Without a match the default colour remains.
    for (const auto& part : _parts)
        if (hasLines ? part.attributes.GetType() == LineType && IsLine(*part.primitive)
                     : Is<QRT3DBoundingGP>(*part.primitive)) {
            if (hasLines || !HasPicture(*this) || !IsWhite(part.attributes)) {
                look.SetColor(part.attributes.GetColor());
                look.SetColorRGBA(part.attributes.GetColorWord());
            }
            // The first match decides even when its white was refused, so a later face with
            // another colour isn't tried.
            break;
        }
    return look;
}

/// Dashed. What has no dashes would look as if it stood before the faces.
void QRT3DCustomRep::DrawHiddenLines(QRTRender& render)
{
    for (const auto& part : _parts)
        if (part.attributes.GetType() == LineType && !Is<QRT3DMarkerGP>(*part.primitive) &&
            !Is<QRT3DAnnotationTextGP>(*part.primitive) && !Is<QRT3DImagePixelGP>(*part.primitive)) {
            const auto draw = [&] { part.primitive->Draw(render); };
            DrawOnlyHidden(render, part.attributes, LineType, draw);
        }
}

/// Without shading the surfaces show their edges.
void QRT3DCustomRep::DrawAll(QRTRender& render, bool asEdges)
{
    for (int i = 0; i < GetGPSize(); ++i) {
        if (!IsWanted(i, render))
            continue;
        DrawWithEdges(render, asEdges && _parts[i].attributes.GetType() >= SurfaceType, [&] { DrawPart(i, render); });
    }
}

/// The render works out the outlines of surfaces, unless all of them are plain elements. Furtive lines come and go: they
/// hide nothing, so that the others stay as they are.
void QRT3DCustomRep::DrawOutlines(QRTRender& render)
{
    // Each part falls into one of three groups. Kinds without an outline are drawn at once, plain
    // ones are collected, and the others only set the flag. A surface and a plain line thus lead
    // to one AddInstance for the whole rep, while two plain lines are drawn one by one, provided
    // that not all elements are in depth.
    const bool allInDepth = QRTGetAllZBufferElementMode();
    std::vector<int> plain;
    bool hasOutlines = false;
    for (int i = 0; i < GetGPSize(); ++i) {
        const QRTGraphicPrimitive& primitive = *_parts[i].primitive;
        const bool isLine = Is<QRT3DLineGP>(primitive), hasOutline = isLine || Is<QRT3DFaceGP>(primitive) ||
                                                                     Is<QRT3DCylinderGP>(primitive) ||
                                                                     Is<QRT3DCurvedPipeGP>(primitive);
        if (!hasOutline) {
            if (IsWanted(i, render))
                DrawPart(i, render);
        } else if ((allInDepth || _parts[i].attributes.GetType() != PlainType) && !(isLine && render.GetFurtive())) {
            hasOutlines = true;
        } else {
            plain.push_back(i);
        }
    }
    if (hasOutlines) {
        if (render.IsDrawable(UsualAttributes)) // marks may have left their colour
            render.AddInstance(this);
    } else
        for (const int i : plain)
            DrawPart(i, render);
}

/// Else the render works out what is seen of it now.
bool QRT3DCustomRep::IsOutlineKept(const QRTRender& render) const
{
    // GetOutline gathers faces by the kind of primitive, but DrawOutline chooses surfaces by the
    // type of the look. The comparison makes sure that both mean the same parts: a face with a
    // line look, or a line with a surface look, rules the kept outline out. So does a hidden part,
    // which GetOutline would include.
    return render.TakesWholeOutlines() && !render.MakesCutBorders() &&
           std::ranges::all_of(_parts, [](const auto& part) {
               return !part.attributes.IsHidden() &&
                      Is<QRT3DBoundingGP>(*part.primitive) == (part.attributes.GetType() >= SurfaceType);
           });
}

/// Of its surfaces.
const DrawnBody& QRT3DCustomRep::GetOutline() const
{
    // The field goes along with the function that makes its content. PartsChanged empties it, and
    // all that the function reads comes from the parts and from whether there is a picture.
    return DrawnBody::Get(_outline, [this] {
        std::vector<QRT3DBoundingGP*> faces;
        for (const auto& part : _parts)
            if (Is<QRT3DBoundingGP>(*part.primitive))
                faces.push_back(static_cast<QRT3DBoundingGP*>(part.primitive));
        const QRTGraphicAttributeSet look = GetOutlineLook();
        // Sharp edges of the faces are asked for only if the rep has no lines of its own.
        return DrawnBody(
            {.faces = {}, .edges = {}, .outlined = faces, .lookOfOutline = &look, .showsSharpEdges = !HasLines()});
    });
}

// --- Paths -----------------------------------------------------------------------------------------------------------

/// Highlighted parts lie over the scene; surfaces show through it as a grid, or are filled.
void QRT3DCustomRep::DrawPartOfPath(int i, QRTRender& render, const QRTRepPath& path)
{
    const bool isFurtive = path.GetFurtive(), isChosen = path.HasSubElement();
    QRTGraphicAttributeSet look = _parts[i].attributes;
    if (isChosen && Is<QRT3DFaceGP>(*_parts[i].primitive))
        look = GetLookAlone(render, look);
    if (!render.IsDrawable(look, i) || !IsWanted(i, render))
        return;
    // Surfaces without faces in this view and filled ones are dealt with first. What remains are
    // lines, surfaces as in the scene, and surfaces shown as a grid.
    const unsigned type = look.GetType();
    const FacesOfPath faces = ShowFaces(render, path, true);
    if (type >= SurfaceType && faces == FacesOfPath::None)
        return; // it has an outline
    if (type >= SurfaceType && faces == FacesOfPath::Filled)
        return FillOverScene(render, isFurtive, [&] { _parts[i].primitive->Draw(render); });
    const PiecePlace place =
        type >= SurfaceType && faces == FacesOfPath::AsInScene
            ? PiecePlace{PlaceSurface(look, MaterialKind::None, {.opacity = PieceView::Opaque})}
            : PlacePiece(look, MaterialKind::None, {.lit = PieceView::LitLines, .isFurtive = isFurtive});
    // This stays in force after the method. DrawPath sets it back once all parts are drawn.
    render.InheritElementType(type == PlainType ? AsItIs : int{place.stream}, 1);
    if (place.isWire)
        render.SetPolygonMode(1);
    // The polygon mode holds for this one primitive. Left on, it would turn the surfaces after it
    // into grids too.
    _parts[i].primitive->Draw(render);
    if (place.isWire)
        render.SetPolygonMode(0);
}

/// Of all surfaces that the path names.
void QRT3DCustomRep::DrawOutlineOfPath(QRTRender& render, const QRTRepPath& path)
{
    // The indices may come from the path, which can name parts that don't exist, so they are
    // checked here.
    const auto feed = [&](int i) {
        if (0 <= i && i < GetGPSize() && _parts[i].attributes.GetType() >= SurfaceType && IsWanted(i, render) &&
            !Is<QRT3DMirrorGP>(*_parts[i].primitive)) // which has none
            DrawPart(i, render);
    };
    const bool isFurtive = path.GetFurtive();
    const ViewModeSwitch withoutShading(render, Shading), withoutHidden(render, HiddenEdges),
        withOutlines(render, Outlines, 1);
    render.InheritElementType(GetStreamOfPath(isFurtive), 1);
    // The kept outline belongs to all surfaces together, so it can't serve a path that names
    // single parts.
    if (!path.HasSubElement() && IsOutlineKept(render)) {
        if (render.IsDrawable(GetOutlineLook()))
            GetOutline().Draw(render);
        return;
    }
    if (path.HasSubElement())
        for (const int* element : path.GetSubElementList())
            feed(*element);
    else
        for (int i = 0; i < GetGPSize(); ++i)
            feed(i);
    // Asked only after the parts, as drawing them leaves their own looks in the render.
    if (render.IsDrawable(GetOutlineLook()))
        render.AddInstance(this);
}

void QRT3DCustomRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (IsLeafSkipped(render, *this))
        return;
    // EndDrawRepresentation gets this state back, and is called also when DrawRepresentation
    // refuses the rep.
    void* state = nullptr;
    if (render.DrawRepresentation(*this, inside, state)) {
        const BackgroundLeave background(render, *this);
        if (OkToDraw(render, &inside)) {
            // What begins here is ended below with the matching value, unless it is 0.
            const int inheritance = GetInheritanceOfPath(*this);
            render.InheritAttributes(&GetGraphicAttributeSet(), inheritance);
            if (path.HasSubElement()) {
                for (const int* element : path.GetSubElementList())
                    if (0 <= *element && *element < GetGPSize())
                        DrawPartOfPath(*element, render, path);
            } else {
                for (int i = 0; i < GetGPSize(); ++i)
                    DrawPartOfPath(i, render, path);
            }
            // A furtive path on a rep without lines gets an outline, except when picking. For
            // single parts, only a view that shows nothing but lines leads to one.
            const bool showsNothingElse = path.GetFurtive() && !HasLines() && !render.IsAPickingRender();
            if ((ShowsLinesAlone(render) || ((showsNothingElse || ShowsBorders(render)) && !path.HasSubElement())) &&
                HasOutlineOfPath(render, *this, path))
                DrawOutlineOfPath(render, path);
            render.InheritElementType(AsItIs, 1);
            if (inheritance)
                render.InheritAttributes(&GetGraphicAttributeSet(), QRTInheritance::End(inheritance));
        }
    }
    render.EndDrawRepresentation(*this, state);
}

// --- Packed leaves -----------------------------------------------------------------------------------------------------

/// Only primitives whose draw operation does nothing but hand them to the render.
bool QRT3DCustomRep::GetLeafContent(QRTLeafContent& content) const
{
    // A derived class may draw in another way, so only this exact class is packed.
    if (GetMetaObject() != MetaObject())
        return false;
    for (const auto& part : _parts) {
        const auto is = [&](const QRTMetaClass* kind) { return part.primitive->GetMetaObject() == kind; };
        const int opcode = is(QRT3DFaceGP::MetaObject())     ? int{QRTDrawFace3D}
                           : is(QRT3DEdgeGP::MetaObject())   ? int{QRTDrawEdge3D}
                           : is(QRT3DLineGP::MetaObject())   ? int{QRTDrawLine3D}
                           : is(QRT3DMarkerGP::MetaObject()) ? int{QRTDrawMarker3D}
                                                             : -1;
        // One unsuitable part refuses the whole rep. Pieces of the parts before it are in the
        // content already, so the content means something only if the answer is true.
        if (opcode < 0 || part.attributes.IsHidden())
            return false;
        content.pieces.push_back({part.primitive, static_cast<std::uint8_t>(opcode), 0, part.attributes});
    }
    const auto isFace = [](const auto& part) { return Is<QRT3DFaceGP>(*part.primitive); };
    // The outline is added only on demand and if there is a face. Its pieces come from the kept
    // body, which the next PartsChanged deletes.
    if (content.areAllOutlined && std::ranges::any_of(_parts, isFace))
        std::ranges::copy(GetOutline().GetPieces(), std::back_inserter(content.pieces));
    return true;
}
