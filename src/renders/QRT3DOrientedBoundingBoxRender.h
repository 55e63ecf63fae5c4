#pragma once

#include "mathematics/QRTMathMatrix.h"
#include "renders/QRT3DBoundingBoxRender.h"

class QRT3DRep;

/// Finds the frame along the principal axes of a part's vertices, and its box there. It turns with the part, but is not always
/// the smallest one: many vertices at one side tilt it. The part draws itself into it first. It must still exist when the
/// box is asked for.
class QRT3DOrientedBoundingBoxRender : public QRT3DBoundingBoxRender
{
public:
    explicit QRT3DOrientedBoundingBoxRender(const QRTSupport& support);

    /// The corners are in the axes of `frame`, the one that the part is thinnest along first. S_FALSE: nothing was drawn;
    /// E_FAIL: it has no extent.
    HRESULT Compute(QRTMathPointf& low, QRTMathPointf& high, QRT4x4Matrix& frame);

    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw3DIndexedLine(QRT3DIndexedLineGP& line) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType symbol) override;
    void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag flag) override;

private:
    class FlatFaces;
    class Outline;

    void AddSurface(QRT3DBoundingGP& surface);
    template <class Walk>
    void AddTriangles(const float* vertices, unsigned end, Walk forEach);
    void AddVertex(const float* vertex);
    void TurnAxes(const double (&spreads)[3], QRTMathDirection (&axes)[3]);
    void TurnAxesAround(int normal, QRTMathDirection (&axes)[3]);

    QRT3DRep* _root = nullptr;
    double _count = 0;
    QRTMathPoint _mean;
    QRTMath3x3Matrix _scatter;       // around it
    FlatFaces* _flatFaces = nullptr; // further walks fill one of these
    Outline* _outline = nullptr;     //
    std::vector<unsigned> _places;   // of the vertices that a face uses
};

/// The box of a part by itself, along its principal axes.
HRESULT QRTVizGetOrientedBoundingBox(QRT3DRep* rep, QRTMathPointf& low, QRTMathPointf& high, QRT4x4Matrix& frame);
