/*
 * Sorts the draw calls of a culling render into two groups. Flat primitives, light sources and the
 * indexed and UV primitives end in empty overrides, while faces, cylinders and pipes lead to one
 * private method that records them.
 */
#pragma once

#include "renders/QRTCullingRender.h"

/// Records only what can hide something: surfaces, without their textures, for maps of depths.
class QRTHardOcclusionMapCullingRender : public QRTCullingRender
{
public:
    explicit QRTHardOcclusionMapCullingRender(const QRTSupport& support);

    // The empty body is what drops the primitive: without the override the call would reach the
    // version of the base class.
    void Draw2DMarker(QRT2DMarkerGP&) override {}
    void Draw2DLine(QRT2DLineGP&) override {}
    void Draw2DRectangle(QRT2DRectangleGP&) override {}
    void Draw2DQuadStrip(QRT2DQuadStripGP&) override {}
    void Draw2DPolygon(QRT2DPolygonGP&) override {}
    void Draw2DGeometricText(QRT2DGeometricTextGP&) override {}
    void Draw2DArcCircle(QRT2DArcCircleGP&) override {}
    void Draw2DArcEllipse(QRT2DArcEllipseGP&) override {}
    void DrawLightSource(QRT3DLightSourceGP&) override {}
    void DrawQRTVizIndexed3DMarker(QRTVizIndexed3DMarker*) override {}
    void DrawQRTVizUV3DEdge(QRTVizUV3DEdge*) override {}
    void DrawQRTVizUV3DLine(QRTVizUV3DLine*) override {}
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;

private:
    // The surface loses its type here, so the opcode must match the class of the object that is
    // passed.
    void RecordOccluder(const void* surface, QRTDisplayListOpcode opcode, int value = 0);
};
