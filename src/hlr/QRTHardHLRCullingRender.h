#pragma once

#include "hlr/QRTHRVCallbacks.h"
#include "hlr/QRTOutlineCullingRender.h"

#include <optional>

/// Asks its caller for a number for each primitive, and records it in that colour: who reads the picture back knows what is
/// seen at each pixel. Some edges draw themselves for this render alone, which they know by its name.
class QRTHardHLRCullingRender : public QRTOutlineCullingRender
{
    QRTDeclareClass(QRTHardHLRCullingRender, QRTCullingRender)

public:
    using QRTOutlineCullingRender::SetCurrentAttribute;

    /// `records`: 0 only asks. The attribute gives lines and marks their width; null: the usual one.
    QRTHardHLRCullingRender(const QRTSupport& support, const QRTHRVCallbacks& callbacks, int records,
                            const QRTGraphicAttributeSet* attribute, unsigned options = 0);
    ~QRTHardHLRCullingRender() override;

    virtual void SetTransparencyMode(int mode) { _transparencyMode = mode; } ///< 1: glass is drawn last
    QRTPooledDisplayList* GetDisplayList() const { return _displayList; }

    void Draw(QRTList<QRTViewpoint>& viewpoints, int, float) override;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    int IsSeen(const float*, const float*) override { return 1; }
    void AddInstance(QRTRep* rep) override;
    bool TakesWholeOutlines() const override { return false; } // hosts hear of each outline

    void Draw3DMarker(QRT3DMarkerGP& marker) override;
    void Draw3DLine(QRT3DLineGP& line) override;
    void Draw3DEdge(QRT3DEdgeGP& edge) override;
    void Draw3DEdges(QRT3DEdgeGP** edges, int count, int) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DEdge(QRTViz3DEdge* edge) override;
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTVizUV3DFace(QRTVizUV3DFace* face) override;
    void DrawQRTVizUV3DEdge(QRTVizUV3DEdge* edge) override;
    void DrawQRTVizUV3DLine(QRTVizUV3DLine* line) override;
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override;

    // Nothing may change the colours, and the rest has none of its own
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override { _own = attributes; }
    void InheritAttributes(const QRTGraphicAttributeSet*, int) override {}
    void SetCurrentMaterial(QRTGraphicMaterial*) override {}
    void SetInside(int) override {}
    void SetFilterRepViewMode(int) override {}
    void UnSetFilterRepViewMode() override {}
    void SetColorMask(int) override {}
    void SetPolygonMode(int) override {}
    void SetClippingMode(int) override {}
    void DrawScissor(float*, const QRTGraphicAttributeSet&) override {}
    void EndDrawScissor() override {}
    void DrawLightSource(QRT3DLightSourceGP&) override {}
    void DrawDynamicGP(QRTDynamicGP&) override {}
    void Draw2DMarker(QRT2DMarkerGP&) override {}
    void Draw2DLine(QRT2DLineGP&) override {}
    void Draw2DRectangle(QRT2DRectangleGP&) override {}
    void Draw2DQuadStrip(QRT2DQuadStripGP&) override {}
    void Draw2DPolygon(QRT2DPolygonGP&) override {}
    void Draw2DGeometricText(QRT2DGeometricTextGP&) override {}
    void Draw2DArcCircle(QRT2DArcCircleGP&) override {}
    void Draw2DArcEllipse(QRT2DArcEllipseGP&) override {}

private:
    using Look = QRTGraphicAttributeSet;

    template <class Primitive>
    bool IsWanted(Primitive& primitive, unsigned type, bool isSurface = false);
    template <class Surface>
    bool IsSurfaceWanted(Surface& surface);
    unsigned GetLineType() const { return _options & QRTHRVLinesInDepth ? Look::LineType : _own.GetType(); }

    const QRTHRVCallbacks _callbacks;
    const bool _records;
    const unsigned _options;
    const QRTGraphicAttributeSet _lineLook;
    int _transparencyMode = 1;
    QRTGraphicAttributeSet _own;                   // of what is drawn now
    std::optional<QRTGraphicAttributeSet> _ofBody; // for its lines and marks
    QRTRep *_rep = nullptr, *_root = nullptr;
    int _isCurve = 0;
    bool _isOutline = false;
};
