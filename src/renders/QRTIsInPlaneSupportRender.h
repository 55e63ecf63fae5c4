#pragma once

#include "renders/UnculledRender.h"

/// Draws nothing: a rep that draws itself into it learns whether all that it shows lies in a plane. Points of lines and
/// markers and the anchors of texts are looked at; surfaces, edges and images are never in the plane, and what hangs below a
/// matrix isn't visited. It serves one question.
class QRTIsInPlaneSupportRender : public UnculledRender
{
    QRTDeclareClass(QRTIsInPlaneSupportRender, QRTRepRender)
public:
    using QRTRepRender::BeginDraw;
    using UnculledRender::IsDrawable;

    explicit QRTIsInPlaneSupportRender(const QRTRepRender& walk); ///< as that one stands; without a view

    void SetPlane(const QRTMathVectorf& normal, const QRTMathPointf& point);
    long IsOnPlane() const; ///< 0: all of it lies there, 1: it doesn't

    void BeginDraw(QRTViewpoint& viewpoint) override; ///< texts need it
    QRTRender* PushMatrix(const QRT3x3Matrix&) override { return nullptr; }
    QRTRender* PushMatrix(const QRT4x4Matrix&) override { return nullptr; }
    void operator*=(const QRT3x3Matrix&) override {}
    void operator*=(const QRT4x4Matrix&) override {}

    int IsDrawable(float, float, float) override { return 1; }

    void Draw3DEdge(QRT3DEdgeGP&) override { MeetSolid(); }
    void Draw3DFace(QRT3DFaceGP&) override { MeetSolid(); }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP&) override { MeetSolid(); }
    void Draw3DCylinder(QRT3DCylinderGP&, int) override { MeetSolid(); }
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP&) override { MeetSolid(); }
    void DrawQRTViz3DFace(QRTViz3DFace*) override { MeetSolid(); }
    void DrawQRTViz3DEdge(QRTViz3DEdge*) override { MeetSolid(); }
    void DrawQRTViz3DLine(QRTViz3DLine* line) override;
    void DrawQRTViz3DMarker(QRTViz3DMarker* marker) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void DrawPrimitiveSet(QRTVizPrimitiveSet* set) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;
    void ImmediateDraw3DAnnotationText(const float* point, const QRTUnicodeString& text, QRTAnchorPoint anchor,
                                       float size, int flag) override;
    void ImmediateDraw3DImagePixel(const float*, const QRTPixelImage*, int, int, int) override { _isSolid = true; }

protected:
    void MeetSolid() { _isSolid = _hasElements = true; }
    void Test(const float* points, int count);

private:
    QRTMathVectorf _normal{1, 0, 0};
    QRTMathPointf _point;
    bool _isSolid = false;     // something can't lie in a plane
    bool _hasElements = false; // primitives with geometry of their own, and
    bool _hasDynamic = false;  // those that draw themselves
    bool _isOn = false, _isOff = false;
};
