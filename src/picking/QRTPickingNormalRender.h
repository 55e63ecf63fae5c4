#pragma once

#include "picking/QRTPickingRender.h"

class QRT3DBoundingGP;

/// Finds the surfaces under the cursor, and their normals. Each place where the line of sight meets a face is a hit. A flat face is
/// hit once. Where vertices have normals of their own, the normal is blended from them, and the surface comes once more at a depth
/// of 1.
class QRTPickingNormalRender : public QRTPickingRender
{
    QRTDeclareClass(QRTPickingNormalRender, QRTPickingRender)
public:
    QRTPickingNormalRender(const QRTSupport& support, float x, float y, float halfWidth, float halfHeight,
                           QRTPickPathList& list);

    int DrawRepresentation(QRTRep& rep, int inside, void*& state) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;

protected:
    QRTPickingNormalRender(const QRTPickingNormalRender&) = default;
    std::unique_ptr<QRTPickingRender> MakeChild() const override;
    void TakeStyle(const QRTPickingRender& parent) override;
    int PickTriangle3D(const float* a, const float* b, const float* c, const float* normal, int element) override;
    void PickRectangle(const Corners& corners) override;
    bool HasOneHitForEachFace() const override { return false; }
    bool FindsFarSides() const override { return true; }

private:
    template <class ForEachTriangle>
    void PickSurface(ForEachTriangle forEachTriangle, const float* vertices, unsigned vertexFloats,
                     const float* normals, unsigned normalFloats, const float* normal);
    void PickShape(QRT3DBoundingGP& shape);
    struct Place
    {
        double depth, rounding; // in parts of the ray
        bool isLeaving;
    };
    bool IsNewPlace(const QRTInternal::TriangleOnRay& triangle, Place place, const float* outwards);

    const float* _normals[3] = {}; // of the triangle that is tested; null: it has none
    std::vector<Place> _places;    // of the rep that is visited
};
