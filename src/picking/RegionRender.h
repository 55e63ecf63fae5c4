#pragma once

#include "clipping/PolygonCuts.h"
#include "outlines/EdgeTable.h"
#include "outlines/PointNumbers.h"
#include "picking/QRTPickingRender.h"

class QRT3DBoundingGP;

namespace QRTInternal {

/// What the styles have in common that choose whole reps by the window. While a leaf is visited its points, lines and areas
/// are looked at until one of them answers the style's question:
///
///                     looks for a piece that is
///                     outside         inside
///     none is there   Inside          Outside        a hit when it is left
///     one is there    NotInside       NotOutside     a hit as soon as it is found
///
/// Points that a cut hides are neither inside nor outside; what is hidden is not inside as a whole.
class RegionRender : public QRTPickingRender
{
public:
    using QRTPickingRender::DrawRepresentation;
    using QRTPickingRender::ImmediateDraw2DQuadStrip;
    using QRTPickingRender::IsDrawable;
    using QRTPickingRender::IsInside;

    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    bool DrawLeavesOf(QRTRep& bag, int inside) override { return IsByBounds() && PickWholeParts(bag, inside); }
    void DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes) override;
    void EndDrawScissor() override;

    int IsDrawable(const QRTList<int>&) override { return 1; }
    int IsDrawable(int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet& attributes) override { return IsPickable(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>&) override
    {
        return IsPickable(attributes);
    }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int) override { return IsPickable(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTList<int>&, int) override
    {
        return IsPickable(attributes);
    }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int, int) override { return IsPickable(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float*, float, int) override
    {
        return IsPickable(attributes);
    }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox&, int) override
    {
        return IsPickable(attributes);
    }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT2DBoundingBox& box, const QRTRep& rep) override;
    int IsToSmall(const QRT2DBoundingBox&) override { return 0; }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsInside(const QRT2DBoundingBox&) override { return 0; }

    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw2DGeometricText(QRT2DGeometricTextGP& text) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override;
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet* frameAttributes) override;
    void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                   int dy) override;

protected:
    enum Piece { OutsidePiece, InsidePiece };
    enum Hit { WhenNoneIsFound, WhenOneIsFound };
    RegionRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight, QRTPickPathList& list,
                 Piece piece, Hit hit);
    RegionRender(const RegionRender&) = default;
    bool LooksOutsideOfWindow() const override { return (_wanted == OutsidePiece) == (_hit == WhenOneIsFound); }
    void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors, const unsigned char&) override;

    // The region: the window, or what else a style makes of it
    virtual int IsInside3D(const float* point) { return IsInWindow(point); }
    virtual int IsInside2D(const float* point) { return !IsOutside2DViewport(QRTMathPoint2Df(point)); }
    virtual bool IsConvex() const { return true; } ///< else lines between points inside may leave it
    virtual bool IsLineInside3D(const float*, const float*) { return true; }
    virtual bool IsLineInside2D(const float*, const float*) { return true; }
    virtual bool ChoosesReps() const { return true; } ///< else the visits make the hits
    /// Else what lies inside as a whole is a hit only with geometry.
    virtual bool KnowsByBounds() const { return true; }
    enum Place { Outside, Crossing, Inside };
    virtual Place FindPlace(const QRT3DBoundingSphere& sphere); ///< crossing: its geometry tells
    bool HoldsWhole(const QRT3DBoundingSphere& sphere) override { return FindPlace(sphere) == Inside; }

    std::unique_ptr<QRTPickingRender> MakeChild() const override = 0;
    void TakeStyle(const QRTPickingRender& parent) override;
    void GiveStyle(QRTPickingRender& parent) const override;

private:
    /// What lies inside as a whole is a hit.
    bool IsByBounds() const { return ChoosesReps() && KnowsByBounds() && !LooksOutsideOfWindow(); }
    int IsPickable(const QRTGraphicAttributeSet& attributes);
    int RefuseRep();
    int EnterRep(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, Place place, const QRTMathPointf& center,
                 bool mayBeHidden);

    bool IsSettled() const { return _isFound || (_isWhole && _isSeen); } ///< no other piece changes the answer

    /// A further piece there changes nothing, be it hidden or not.
    bool HasToldAll(bool isInside) const
    {
        return _isSeen && isInside == (_wanted == OutsidePiece) && (_wanted == InsidePiece || _hit == WhenOneIsFound);
    }

    // Each does nothing then
    bool IsHidden(const QRTMathPointf& point); ///< by what cuts, but for planes
    void Judge(bool isInside, bool isHidden);
    void LookAt3D(const float* point);
    void LookAtLine3D(const float* a, const float* b);
    bool IsWantedOn(const float* a, const float* b); ///< between two points something answers the question
    /// Where scissors take both ends, what stays may leave the region.
    bool LooksBetweenHiddenEnds() const { return _hit == WhenOneIsFound && !_scissors.empty(); }
    void LookAtTriangle3D(const float* a, const float* b, const float* c, const float* outwards = nullptr);
    void EndSurface();
    std::vector<KeptStretch> FindPieces(const QRTMathPoint& from, const QRTMathPoint& to) const;
    void LookAtCutOf(const float* a, const float* b, const float* c);
    void LookAtCutEdge(const QRTMathPointf& a, const QRTMathPointf& b);
    void LookAtRoundShape(const QRT3DBoundingGP& shape);
    template <class GetPoint>
    void LookAtPolyline(int count, int kind, GetPoint getPoint);
    template <class Test>
    bool IsSomeOf(const QRTMathPointf& a, const QRTMathPointf& b, Test test) const;

    // In a 2D view, or placed in space
    void LookAt2D(const float* point);
    void LookAtLine2D(const float* a, const float* b);
    void LookAtTriangle2D(const float* a, const float* b, const float* c);
    std::vector<Polygon> GetClippedView() const;
    Polygon GetPixels(Polygon shape) const;
    void LookAtFencedPart(const Polygon& shape);
    void LookAtArea(const std::optional<Corners>& corners);
    void PickRectangle(const Corners& corners) override { LookAtArea(corners); }
    void NoteGone() override;

    const std::shared_ptr<void> _bulk; // where hits are made, see BulkHeap
    const Piece _wanted;               // what is looked for
    const Hit _hit;
    // Of the rep that is visited
    bool _isLeaf = false, _isFound = false;
    bool _isSeen = false;       // something of it isn't hidden
    bool _isWhole = false;      // its bounds lie inside, and nothing hides a part of it
    bool _isCutThrough = false; // a cut goes through it
    bool _isOfSolid = false;    // the element that is visited

    std::vector<std::vector<Polygon>> _fenced; // what each open scissor leaves of the view: convex, in pixels

    struct // triangles in the region, of the surface that is visited
    {
        PointNumbers points;
        std::vector<EdgeTable::Triangle> triangles;
        std::vector<std::uint8_t> sides; // those that lie there have a bit
    } _surface;
};

} // namespace QRTInternal
