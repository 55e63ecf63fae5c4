#pragma once

#include "geometry/BoxRound.h"
#include "geometry/QRT4x4Matrix.h"
#include "renders/ScreenBoxes.h"
#include "renders/UnculledRender.h"

#include <limits>

class QRT3DBoundingGP;
class l_QRTVisClippingFilter;
class l_QRTVisFilter;
class l_QRTVisScissorFilter;

/// Draws nothing: the reps that draw themselves into it are measured, element by element, along the axes of a frame. Those
/// out of sight count too. It serves one measurement.
///
/// Before elements of the size of the screen, and 2D reps, can be measured it needs a view: BeginDraw.
class QRT3DBoundingBoxRender : public UnculledRender
{
    QRTDeclareClass(QRT3DBoundingBoxRender, QRTRepRender)
public:
    using QRTRepRender::AddClippingPlanes;
    using QRTRepRender::DrawPrimitiveSet;
    using QRTRepRender::DrawRepresentation;
    using QRTRepRender::IsInside;
    using QRTRepRender::IsToSmall;
    using QRTRepRender::RemoveClippingPlanes;
    using UnculledRender::IsDrawable;

    QRT3DBoundingBoxRender(const QRTSupport& support, const QRTMathTransformation& frame);
    QRT3DBoundingBoxRender(const QRT3DBoundingBoxRender&) = delete;
    QRT3DBoundingBoxRender& operator=(const QRT3DBoundingBoxRender&) = delete;
    ~QRT3DBoundingBoxRender() override;

    // What is measured. Without these calls that is everything
    void DisableDynamicElements() { _measuresDynamic = false; }
    void DisableMarkerElements() { _measuresMarkers = false; }
    void DisableLineicElements() { _measuresLines = false; }
    int GetFiltersApply() const override { return _filtersApply; }
    /// 1: only what the filters of the reps leave is measured.
    virtual void SetFiltersApply(int on) { _filtersApply = on & 1; }
    int GetfiltersComputing() const;                            ///< 1: that is so, and there is a filter now
    virtual int GetEnable2DReps() const { return _measures2D; } ///< 0
    virtual void SetEnable2DReps(int on) { _measures2D = on; }
    void SetMatrix(const QRTMathTransformation& frame); ///< boxes lie along the axes of this frame
    void SetMatrix(const QRT4x4Matrix& matrix);         ///< leads from the reps to the space in which they are measured
    int GetCurrentMatrix(QRT4x4Matrix& matrix) const override;

    // E_FAIL: nothing was measured, and the corners are zero
    HRESULT GetBoundingBox(QRTMathPointf& low, QRTMathPointf& high) const;
    HRESULT GetBoundingBox(QRTMathPoint& low, QRTMathPoint& high) const;
    HRESULT GetBoundingBoxd(QRTMathPoint& low, QRTMathPoint& high) const { return GetBoundingBox(low, high); }
    HRESULT GetBoundingBox3D(QRTMathPointf& low, QRTMathPointf& high) const; ///< the box of surfaces alone
    void Reset();

    /// Brings the filter up to date, since maybe no frame has come before.
    void PushFilter(QRTVisFilter* filter) override;

    // For clients that cut without filters. Remove first what was added last
    void AddClippingPlanes(const float* record) override;
    void RemoveClippingPlanes(const float* record) override;
    void AddScissor(l_QRTVisScissorFilter* letter);
    void RemoveScissor(l_QRTVisScissorFilter* letter);
    void AddClippingPlanes(l_QRTVisClippingFilter* letter);
    void RemoveClippingPlanes(l_QRTVisClippingFilter* letter);
    void AddClippingSections(l_QRTVisClippingSectionsFilter* letter) override;
    void RemoveClippingSections(l_QRTVisClippingSectionsFilter* letter) override;

    /// Begins the boxes anew, with the point whose first coordinate stands at `index`.
    virtual void InitializeExtremities(const float* points, int index);
    virtual void EvaluateAsNewExtremityPoint(const float* points, int index);

    // The walk: everything is entered that could widen the boxes
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere& sphere, const QRTRep&,
                   QRTGraphicMaterial*) override;
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, int) override { return _measures2D != 0; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override
    {
        return _measures2D != 0;
    }
    int IsToSmall(const QRT2DBoundingBox&) override { return _measures2D == 0; }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsInside(const QRT2DBoundingBox&) override { return 1; }
    int IsInside(const QRT3DBoundingSphere&) override { return 0; }
    int IsOutside(float, float, float) const override { return 0; }

    // Primitives
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void Draw2DLine(QRT2DLineGP& line) override;
    void Draw2DRectangle(QRT2DRectangleGP& rectangle) override;
    void Draw2DPolygon(QRT2DPolygonGP& polygon) override;
    void Draw2DArcCircle(QRT2DArcCircleGP& arc) override;
    void Draw2DArcEllipse(QRT2DArcEllipseGP& arc) override;
    void Draw2DGeometricText(QRT2DGeometricTextGP& text) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag) override;
    void ImmediateDraw3DImagePixel(const float* point, const QRTPixelImage* image, int dx, int dy,
                                   int alphaMode) override;
    void ImmediateDraw2DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw2DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag, const QRTGraphicAttributeSet* textAttributes,
                                       const QRTGraphicAttributeSet* frameAttributes) override;
    void ImmediateDraw2DImagePixel(const float* point, const QRTPixelImage* image, int alphaMode, int dx,
                                   int dy) override;
    void ImmediateDraw2DPolygon(const float* points, int count, int fill, int groups, const int* types,
                                const int* sizes, const int* indices, TessFlag flag) override;
    void ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) override;
    void ImmediateDrawTriangle(float* a, float* b, float* c) override;

protected:
    QRTMathPoint Carry(const QRTMathPoint& point) const; ///< carries the point to the space in which it is measured

private:
    enum class Element { Surface, Line, Marker };
    using Box = QRTInternal::BoxRound<QRTMathPoint>;
    struct Level // what holds outside of a matrix
    {
        QRT4x4Matrix matrix;
        bool hasMatrix;
        QRTViewpoint* viewpoint = nullptr; // copies, in slots that serve every push
        QRTViewport* viewport = nullptr;
    };

    Level& Enter();
    bool IsKnown(const QRTMathPoint& measured, Element element) const;
    bool IsFiltered(const QRTMathPointf& point);
    void Add(const QRTMathPoint& measured, Element element);
    void AddPoint(const float* point, Element element);
    bool AddSegment(const float* a, const float* b);
    /// Like AddSegment it answers false, so that walks go on.
    bool AddTriangle(const float* a, const float* b, const float* c);
    bool IsBoxKnown(QRT3DBoundingGP& surface) const;
    void AddSurface(QRT3DBoundingGP& surface);
    void Legacy_Draw3DFace(QRT3DFaceGP& face);
    void AddFlatPoints(const float* points, int count);
    void AddCorners(const QRTInternal::ScreenBox& box);
    template <std::size_t Corners, class Ask>
    void AddPieces(const float* const (&corners)[Corners], Element element, Ask ask);
    template <class Primitive>
    void MeasureDynamic(Primitive& primitive);
    void Push(l_QRTVisFilter* letter);
    void Pop(l_QRTVisFilter* letter);

    Box _all, _surfaces;
    HRESULT _status = S_OK;
    QRT4x4Matrix _matrix; // from the coordinates of the present rep to those of the boxes
    bool _hasMatrix = false;
    std::vector<Level> _levels;
    std::size_t _depth = 0;    // how many of them hold
    bool _areBoxesOld = false; // of a body whose vertices somebody moves
    bool _measuresDynamic = true, _measuresMarkers = true, _measuresLines = true;
    int _filtersApply = 0, _measures2D = 0;
};

/// The box of what a support would draw of a rep if nothing were cut. A QRT3DBoundingBoxRender with SetFiltersApply(1) gives
/// that of what its filters leave.
HRESULT ComputeBoundingBoxFromRep(QRTSupport& support, QRTRep& rep, QRTMathPointf& low, QRTMathPointf& high);
