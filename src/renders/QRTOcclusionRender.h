#pragma once

#include "renders/QRTCullingRender.h"

/// Records what hides others: opaque surfaces of parts that are large for their distance, and a copy of each for the
/// occlusion maps. Small parts aren't even visited.
class QRTOcclusionRender : public QRTCullingRender
{
public:
    using QRTCullingRender::IsDrawable;
    using QRTCullingRender::IsToSmall;
    using QRTCullingRender::SetCurrentAttribute;

    explicit QRTOcclusionRender(const QRTSupport& support);

    void DrawFurtive(QRTList<QRTViewpoint>&, int, float) override {} // what may go at any time hides nothing,
    void DrawDialog(QRTList<QRTViewpoint>&, int, float) override {}  // nor does what is half transparent

    bool DrawLeavesOf(QRTRep& bag, int inside) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRTRep& rep, QRTGraphicMaterial* material) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override;
    int IsToSmall(const QRT3DBoundingSphere& sphere) override;

    // Of a primitive. It may be of glass in a solid part
    int IsDrawable(const QRTGraphicAttributeSet& attributes) override { return Take(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int) override { return Take(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, QRTGraphicMaterial*) override { return Take(attributes); }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float*, float, int) override
    {
        return Take(attributes);
    }

    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;
    void SetPolygonMode(int mode) override;
    void SetFilterRepViewMode(int) override { ++_filterNesting; }
    void UnSetFilterRepViewMode() override { --_filterNesting; }
    void SetInside(int) override {}
    void SetFurtive(int) override {}

    void Draw2DMarker(QRT2DMarkerGP&) override {}
    void Draw2DLine(QRT2DLineGP&) override {}
    void Draw2DRectangle(QRT2DRectangleGP&) override {}
    void Draw2DQuadStrip(QRT2DQuadStripGP&) override {}
    void Draw2DPolygon(QRT2DPolygonGP&) override {}
    void Draw2DGeometricText(QRT2DGeometricTextGP&) override {}
    void Draw2DArcCircle(QRT2DArcCircleGP&) override {}
    void Draw2DArcEllipse(QRT2DArcEllipseGP&) override {}
    void Draw3DMarker(QRT3DMarkerGP&) override {}
    void Draw3DLine(QRT3DLineGP&) override {}
    void Draw3DEdge(QRT3DEdgeGP&) override {}
    void Draw3DEdges(QRT3DEdgeGP**, int, int) override {}
    void DrawLightSource(QRT3DLightSourceGP&) override {}
    void DrawDynamicGP(QRTDynamicGP&) override {}

private:
    class Distances;

    int Choose(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep);
    int Take(const QRTGraphicAttributeSet& attributes);
    bool CoversAll() const;
    void VisitLarge(const QRT3DBagRep& bag, QRTLeafPacker& packer, int inside);

    bool _isLarge = false; // the leaf that is visited
    bool _isWire = false;
};
