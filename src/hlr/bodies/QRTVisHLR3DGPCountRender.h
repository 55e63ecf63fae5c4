#pragma once

#include "hlr/bodies/LeafReader.h"

/// Counts the primitives of a rep that polyhedral bodies are made of.
class QRTVisHLR3DGPCountRender : public QRTInternal::LeafReader
{
    QRTDeclareClass(QRTVisHLR3DGPCountRender, QRTRepRender)
public:
    explicit QRTVisHLR3DGPCountRender(const QRTSupport& support) : LeafReader(support) {}

    void Count(QRTRep& rep);
    int GetNumberOfSurfaceGPs() const { return _surfaces; }
    int GetNumberOfLineGPs() const { return _lines; } ///< of reps that hold lines by themselves, not of bodies

    using LeafReader::DrawRepresentation;
    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    int EndDrawRepresentation(QRTRep& rep, void*& state) override;
    void Draw3DFace(QRT3DFaceGP&) override { ++_surfaces; }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP&) override { ++_surfaces; }
    void Draw3DCylinder(QRT3DCylinderGP&, int) override { ++_surfaces; }
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP&) override { ++_surfaces; }
    void DrawQRTViz3DFace(QRTViz3DFace*) override { ++_surfaces; }
    void Draw3DLine(QRT3DLineGP&) override { _lines += _isAmongLines; }
    void ImmediateDraw3DPolyline(const float*, int, TessFlag) override {}

private:
    int _surfaces = 0, _lines = 0;
    bool _isAmongLines = false;
};
