/*
 * Keeps and draws a wire body made of faces, which share one optional look, and edges, which carry
 * one each. Primitives come in through AddGeomElt and ReplaceGeomElt, and are released when
 * replaced or when the body ends. GeomElt does the range check on which the other accessors lean.
 * DrawShading draws the body in a frame, DrawPath what a path picks out of it. Both count faces
 * first and edges after them, so a number means the same element in either. Changes of elements or
 * looks end in LookChanged.
 */
#include "reps3d/QRTMonoWireRep.h"

#include "command/QRTRecord.h"
#include "foundation/PathVisit.h"
#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRepPath.h"
#include "looks/ColorEntries.h"
#include "looks/QRTDisplayListEntry.h"
#include "reps3d/ShapeDrawing.h"

using namespace QRTInternal;

namespace {

constexpr int ChosenFace = QRTHighlightedInDepth, FurtiveFace = AsItIs; // element types
using enum QRTGraphicAttributeSet::Type;

/// Older recordings were made when faces took the type of lines.
unsigned GetTypeOfFaces()
{
    // In a replay level 1 gives LineType and level 2 PlainType. Outside a replay the level isn't
    // asked for.
    constexpr int FirstLevel = 2;
    return QRTRecord::IsReplay() && QRTRecord::GetSoftwareRecordLevel("IADRecordLevel") < FirstLevel ? LineType
                                                                                                     : PlainType;
}

/// Black is drawn in the colour that stands out from the background.
void ReplaceBlack(QRTGraphicAttributeSet& attributes)
{
    constexpr std::uint32_t OpaqueBlack = 255;
    // A direct colour counts as black while only its lowest byte is set: 128 is black too and
    // becomes 255, but 256 is left alone.
    const bool isBlack =
        attributes.GetColor() == QRTColorEntry::Black ||
        (attributes.GetColor() == QRTGraphicAttributeSet::DirectColor && attributes.GetColorWord() <= OpaqueBlack);
    if (!isBlack)
        return;
    attributes.SetColor(QRTColorEntry::Black);
    attributes.SetColorRGBA(OpaqueBlack);
}

} // namespace

// Gives back the one reference held for each primitive. The looks of edges go with their vector.
QRTMonoWireRep::~QRTMonoWireRep()
{
    const auto release = [](QRTGraphicPrimitive* primitive) {
        if (primitive) // memory may have ended while a file was read
            primitive->Release();
    };
    for (QRTGraphicPrimitive* const face : _faces)
        release(face);
    for (const Edge& edge : _edges)
        release(edge.primitive);
}

// --- Elements ----------------------------------------------------------------------------------------------------------

HRESULT QRTMonoWireRep::AddGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, QRTGraphicAttributeSet* attributes)
{
    // Must come before the look is owned: what is refused here goes on to the base class with the
    // look still the caller's to hand over.
    if (!primitive || !attributes || (type != QRTWireFaces && type != QRTWireEdges))
        return QRT3DGeomRep::AddGeomElt(type, primitive, attributes);
    // From here the look is deleted on any way out unless an edge takes it. No reference is added
    // to the primitive, so the body takes over the caller's.
    std::unique_ptr<QRTGraphicAttributeSet> own(attributes);
    if (type == QRTWireFaces)
        _faces.push_back(primitive);
    else
        _edges.push_back({primitive, std::move(own)});
    LookChanged();
    return S_OK;
}

HRESULT QRTMonoWireRep::ReplaceGeomElt(QRTGeomType type, QRTGraphicPrimitive* primitive, int i)
{
    // GeomElt answers null for a bad index or another kind, so the choice below need only tell
    // faces from edges.
    if (!primitive || !GeomElt(type, i))
        return E_FAIL;
    QRTGraphicPrimitive*& element = type == QRTWireFaces ? _faces[i] : _edges[i].primitive;
    // The slot holds the new primitive before the old one is released. The look of an edge stays
    // with its place.
    std::exchange(element, primitive)->Release();
    LookChanged();
    return S_OK;
}

int QRTMonoWireRep::GeomNumberOfElt(QRTGeomType type) const
{
    // Other kinds count 0, which makes GeomElt refuse every index for them.
    return static_cast<int>(type == QRTWireFaces ? _faces.size() : type == QRTWireEdges ? _edges.size() : 0);
}

QRTGraphicPrimitive* QRTMonoWireRep::GeomElt(QRTGeomType type, int i) const
{
    if (i < 0 || i >= GeomNumberOfElt(type))
        return nullptr;
    return type == QRTWireFaces ? _faces[i] : _edges[i].primitive;
}

const QRTGraphicAttributeSet* QRTMonoWireRep::GeomEltAttribut(QRTGeomType type) const
{
    // Null until a look is set, even if there are faces. Drawing then uses a default one.
    return type == QRTWireFaces && _faceAttributes ? &*_faceAttributes : nullptr;
}

const QRTGraphicAttributeSet* QRTMonoWireRep::GeomEltAttribut(QRTGeomType type, int i) const
{
    // GeomElt goes first, since it keeps the index within _edges.
    return type == QRTWireEdges && GeomElt(type, i) ? _edges[i].attributes.get() : nullptr;
}

HRESULT QRTMonoWireRep::GetGeomEltAttribut(QRTGeomType type, int i, QRTGraphicAttributeSet& attributes) const
{
    if (i < 0)
        return S_OK;
    // For faces the index no longer matters: 7 finds the shared look even in a body of two faces.
    const QRTGraphicAttributeSet* const found = type == QRTWireFaces ? GeomEltAttribut(type) : GeomEltAttribut(type, i);
    if (!found)
        return E_FAIL;
    attributes = *found;
    return S_OK;
}

HRESULT QRTMonoWireRep::SetGeomEltAttribut(QRTGeomType type, const QRTGraphicAttributeSet& attributes)
{
    if (type != QRTWireFaces)
        return E_FAIL;
    _faceAttributes = attributes;
    LookChanged();
    return S_OK;
}

HRESULT QRTMonoWireRep::SetGeomEltAttribut(QRTGeomType type, int i, const QRTGraphicAttributeSet& attributes)
{
    if (i < 0)
        return S_OK;
    // Any index that isn't negative changes the look of all faces.
    if (type == QRTWireFaces)
        return SetGeomEltAttribut(type, attributes);
    if (!GeomEltAttribut(type, i))
        return E_FAIL;
    *_edges[i].attributes = attributes;
    LookChanged();
    return S_OK;
}

// --- Visit -----------------------------------------------------------------------------------------------------------

QRTGraphicAttributeSet QRTMonoWireRep::GeomDrawingEdgeAttribute(QRTRender&, QRTGeomType type) const
{
    if (type == QRTWireFaces) {
        QRTGraphicAttributeSet attributes = GetFaceAttributes();
        if (_faceAttributes)
            ReplaceBlack(attributes);
        attributes.SetType(GetTypeOfFaces());
        return attributes;
    }
    constexpr std::uint32_t OpaqueBlack = 255;
    constexpr unsigned Priority = 4, UsualThickness = 2, UsualLineType = 1;
    // The first edge speaks for all of them, by its thickness and line type alone. Without edges
    // the usual values stand.
    const QRTGraphicAttributeSet* const first = GeomEltAttribut(QRTWireEdges, 0);
    QRTGraphicAttributeSet attributes(0, OpaqueBlack);
    attributes.SetPriority(Priority);
    attributes.SetThickness(UsualThickness);
    if (first)
        attributes.TakeThickness(*first);
    attributes.SetLineType(first ? first->GetLineType() : UsualLineType);
    attributes.SetColor(QRTColorEntry::Black);
    attributes.SetType(LineType);
    return attributes;
}

/// Cut to a box, the body is drawn only when one of its edges lies there.
bool QRTMonoWireRep::HasDetailInSight(QRTRender& render) const
{
    if (!IsCutToBox(render))
        return true;
    // Faces aren't asked, only edges, and the first hit ends the search.
    for (std::size_t i = _edges.size(); i-- > 0;)
        if (_edges[i].primitive->DetailCulling(&render))
            return true;
    return false;
}

void QRTMonoWireRep::DrawShading(QRTRender& render, int inside)
{
    // OkToDraw must run first, as it gets the address of `inside`, which is read after it.
    if (!OkToDraw(render, &inside) || (!inside && !HasDetailInSight(render)))
        return;
    // Faces need one of the first two modes and neither of the last two. Edges, further down, ask
    // less.
    const bool showsFaces = (render.ViewMode(Edges) || render.ViewMode(WithoutHidden)) &&
                            !render.ViewMode(WithoutFaces) && !render.ViewMode(WithoutLines);
    const QRTGraphicAttributeSet faceAttributes = GetFaceAttributes();
    for (std::size_t i = _faces.size(); showsFaces && i-- > 0;)
        if (render.IsDrawable(faceAttributes, static_cast<int>(i), 1))
            _faces[i]->Draw(render);
    if (render.ViewMode(WithoutLines) || !render.ViewMode(AnyForm))
        return;
    // With 3 faces, edge 0 goes by the number 3, just as in a path.
    for (std::size_t i = _edges.size(); i-- > 0;)
        if (render.IsDrawable(*_edges[i].attributes, static_cast<int>(_faces.size() + i), 1))
            _edges[i].primitive->Draw(render);
}

/// Elements count from the faces on.
void QRTMonoWireRep::DrawElementOfPath(QRTRender& render, int i, bool isFurtive) const
{
    // With 3 faces and 2 edges, 2 is the last face, 3 the first edge, and 5 or -1 draws nothing.
    const int faceCount = GeomNumberOfElt(QRTWireFaces), edge = i - faceCount;
    if (0 <= i && i < faceCount) {
        QRTGraphicAttributeSet attributes = GetFaceAttributes();
        ReplaceBlack(attributes);
        attributes.SetType(GetTypeOfFaces());
        // Replaces the type that DrawPath has just set. Edges keep that one.
        render.InheritElementType(isFurtive ? FurtiveFace : ChosenFace, 1);
        // Comes after ReplaceBlack so that the colour of the selection wins. A furtive path keeps
        // the face's own.
        if (!isFurtive)
            attributes.SetColor(QRTColorEntry::SelectedEdge);
        render.SetCurrentAttribute(attributes);
        _faces[i]->Draw(render);
    } else if (0 <= edge && edge < GeomNumberOfElt(QRTWireEdges)) {
        render.SetCurrentAttribute(*_edges[edge].attributes);
        _edges[edge].primitive->Draw(render);
    }
}

void QRTMonoWireRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    // Leaves before DrawRepresentation, so there is nothing to end.
    if (IsLeafSkipped(render, *this))
        return;
    void* state = nullptr;
    render.DrawRepresentation(*this, inside, state);
    const bool showsAnything = !render.ViewMode(WithoutLines);
    const bool isFurtive = path.GetFurtive();
    const auto& elements = path.GetSubElementList();
    // A path that names no elements stands for the whole body, of which only the edges are drawn.
    if (elements.IsEmpty()) {
        render.InheritElementType(AsItIs, 1);
        for (std::size_t i = _edges.size(); showsAnything && i-- > 0;)
            if (render.IsDrawable(*_edges[i].attributes))
                _edges[i].primitive->Draw(render);
        render.InheritElementType(AsItIs, 1);
    } else {
        for (int i = elements.Size(); showsAnything && i-- > 0;) {
            render.InheritElementType(path.HasSubElement() ? AsItIs
                                      : isFurtive          ? int{QRTFurtiveInDepth}
                                                           : int{QRTInDepth},
                                      1);
            DrawElementOfPath(render, *elements[i], isFurtive);
        }
    }
    // Takes the state that DrawRepresentation filled in, so no return may come between the two.
    render.EndDrawRepresentation(*this, state);
}
