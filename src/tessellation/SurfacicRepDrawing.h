/*
 * Holds what drawing and highlighting a body have in common: small helpers that set a state of the
 * render around an action, and the class that carries one pass of a body through one render. The
 * constructor of Drawing settles once whether there are edges, whether the inside can be seen and
 * which level is shown, and the other methods go by these members. ForEachShownFace turns the
 * chosen level into faces with their looks, so its callers needn't know whether they get a level
 * or the faces themselves.
 */
#pragma once

#include "foundation/QRTGeomGPSet.h"
#include "looks/ColorEntries.h"
#include "looks/TakeColor.h"
#include "looks/ViewModes.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "reps3d/ShapeDrawing.h"
#include "settings/QRTVisualizationSettings.h"
#include "tessellation/QRTSurfacicRep.h"

// What drawing and highlighting a body share.

namespace QRTInternal {

constexpr unsigned UsualThickness = 2, UsualLineType = 1;
constexpr int MostLevels = 8;

// Relies on the order of the enumeration: whatever stands up to QRTGeomSmoothEdges counts as a
// kind of edge.
inline bool IsEdgeKind(int type)
{
    return type <= QRTGeomSmoothEdges;
}

/// Black stands for "no colour of its own".
inline bool IsToBeDecided(const QRTGraphicAttributeSet& look)
{
    // The lowest byte of a direct colour is ignored: 0x000000FF still counts as black, 0x00000100
    // doesn't.
    return look.GetColor() == QRTColorEntry::Black ||
           (look.GetColor() == QRTGraphicAttributeSet::DirectColor && (look.GetColorWord() >> 8) == 0);
}

/// An element type for as long as something is drawn.
template <class Action>
void DrawAmong(QRTRender& render, int type, Action draw)
{
    render.InheritElementType(type, 1);
    draw();
    render.InheritElementType(type, 0);
}

// The mode goes back to 0 and not to what it was before, so a call within another ends the wire
// mode for both.
template <class Action>
void DrawAsWire(QRTRender& render, Action draw)
{
    render.SetPolygonMode(1);
    draw();
    render.SetPolygonMode(0);
}

} // namespace QRTInternal

/// One drawing of a body by one render.
class QRTSurfacicRep::Drawing
{
public:
    Drawing(QRTSurfacicRep& rep, QRTRender& render, int inside)
        : _rep(rep),
          _render(render),
          _isInside(inside),
          _picks(render.IsAPickingRender()),
          _isOpen(rep.GetGraphicAttributeSet().GetType() == QRTGraphicAttributeSet::SolidType &&
                  !render.ClosesSolids() && rep.HasTransparentFace() && !(render.ViewMode(QRTInternal::HidingFaces) && QRTGetOpaqueFaces()))
    {
        // Edges of the body itself or a single filled set of an edge kind are enough; empty sets
        // don't count.
        _hasEdges = !rep._edges.empty();
        for (const QRTGeomGPSet* set = rep._sets; set; set = set->GetNext())
            _hasEdges |= QRTInternal::IsEdgeKind(set->GetType()) && set->GetSize() > 0;
        // Comes last, when the other members have their values.
        _level = ChooseLevel();
    }

    bool HasVisibleDetail() const;
    void DrawAll();

    /// Furtive bodies without edges are in each view: they would show nothing.
    bool IsOutlined(const QRTRepPath& path) const
    {
        return _render.ViewMode(QRTInternal::Outlines) ||
               (path.GetFurtive() && !path.HasSubElement() && !_hasEdges && !_picks);
    }
    void HighlightAll(const QRTRepPath& path);
    void HighlightElement(int number, const QRTRepPath& path, bool highlightsFaces);
    void FindOutlines(const QRTRepPath& path);

    static QRTGraphicAttributeSet MakeHidden(QRTGraphicAttributeSet look); ///< thin and dashed

private:
    int ChooseLevel() const;
    QRTGraphicAttributeSet GetBodyLook(bool evenInShading) const;
    QRTGraphicAttributeSet GetFaceLook(int i) const;
    const QRTGraphicAttributeSet* GetDominant() const;
    QRTGraphicAttributeSet GetOutlineLook() const;
    int GetSmoothEdgesMode() const;

    void DrawEdges(const QRTGraphicAttributeSet& look) const;
    void DrawEdgesLikeTheirFaces(const QRTGraphicAttributeSet& look) const;
    QRTGraphicAttributeSet GetLookOfFaces(const QRTGraphicAttributeSet& look, QRT3DEdgeGP& edge) const;
    void DrawSets() const;
    void DrawEdgeSet(QRTGeomGPSet& set, int first) const;
    void DrawIsoSet(QRTGeomGPSet& set, int first) const;
    void DrawElements(QRTGeomGPSet& set, int first) const;
    void DrawIsos() const;
    void DrawOutlineFaces() const;
    void DrawFaces() const;
    template <class Use>
    void ForEachShownFace(Use use) const;
    void FillFace(QRT3DFaceGP& face, const QRTGraphicAttributeSet& look) const;
    void HighlightFace(QRT3DFaceGP& face, const QRTGraphicAttributeSet& look, bool asWire) const;
    void HighlightFaceElement(int i, const QRTRepPath& path) const;
    void HighlightArrow() const;
    void DrawBorder(const QRT3DFaceGP* face) const;
    bool ShowsOutlineOfFaces(const QRTRepPath& path) const;
    void DrawOutlines(int face) const;
    const QRTInternal::DrawnBody* FindKeptOutline(bool isFurtive) const;

    // The drawing refers to body and render, so it must not outlive either.
    QRTSurfacicRep& _rep;
    QRTRender& _render;
    const bool _isInside, _picks;
    const bool _isOpen; // a transparent face lets the eye inside: the others are drawn from both sides
    bool _hasEdges;
    // Level n stands for LODFace(n - 1).
    int _level; // 0: the faces themselves
    const QRTInternal::DrawnBody* _keptOutline = nullptr; // of the whole body, in place of what the builder finds
    // Mutable, so that const methods can set it; null until then.
    mutable const QRTGraphicAttributeSet* _dominant = nullptr;
};

// Hands over each face with its look and its number. A level is one face, which takes the look of
// face 0 and the number -1; if that face is null, nothing is shown.
template <class Use>
void QRTSurfacicRep::Drawing::ForEachShownFace(Use use) const
{
    if (_level) {
        if (QRT3DFaceGP* const face = _rep.LODFace(_level - 1))
            use(*face, GetFaceLook(0), -1);
        return;
    }
    // Runs from the last face to the first, so three faces come as 2, 1, 0. Empty slots are passed
    // over.
    for (int i = _rep.GeomNumberOfFaces(); i-- > 0;)
        if (_rep._faces[i].face)
            use(*_rep._faces[i].face, GetFaceLook(i), i);
}
