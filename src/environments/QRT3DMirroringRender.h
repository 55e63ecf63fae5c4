#pragma once

#include "foundation/QRTRepPath.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT4x4Matrix.h"
#include "system/QRTRef.h"

#include <vector>

class QRT3DBagRep;
class QRT3DMirrorData;

/// Walks a scene once and notes its mirrors and lights, however small or far. Nothing is drawn.
class QRT3DMirroringRender : public QRTRepRender
{
public:
    /// `mirrors` and `lightBag` stay the caller's, who also gets a reference of each new mirror. For each light the bag gets a
    /// rep that shows the path to it.
    QRT3DMirroringRender(const QRTSupport& support, QRTList<QRT3DMirrorData>* mirrors, QRT3DBagRep* lightBag);

    int FilterRepresentation(QRTRep& rep) override;
    void EndFilterRepresentation(QRTRep& rep) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    void Draw3DMirror(QRT3DMirrorGP& mirror) override;
    void DrawLightSource(QRT3DLightSourceGP& light) override;

    int IsDrawable(const QRTList<int>&) override { return 1; }
    int IsDrawable(int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, QRTGraphicMaterial*) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRTRep&, QRTGraphicMaterial*) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRTList<int>&) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRTList<int>&, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, int, int) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet&, const float*, float, int) override { return 1; }
    int IsDrawable(float, float, float) override { return 1; }
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere, const QRTRep& rep,
                   QRTGraphicMaterial* material) override; ///< 0 for what is everywhere
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, int) override { return 0; }
    int IsDrawable(const QRTGraphicAttributeSet&, const QRT2DBoundingBox&, const QRTRep&) override { return 0; }
    int IsInside(const QRT3DBoundingSphere&) override { return 0; }
    int IsInside(const QRT2DBoundingBox&) override { return 1; }
    int IsToSmall(const QRT3DBoundingSphere&) override { return 0; }
    int IsToSmall(const QRT2DBoundingBox&) override { return 1; }
    int IsSeen(const float*, const float*) override { return 1; }
    int Get3DLODNumber(const QRT3DBoundingSphere&, int, const float*) override { return 0; }

private:
    QRTList<QRT3DMirrorData>* _mirrors;
    QRT3DBagRep* _lightBag;
    std::vector<QRT4x4Matrix> _matrices;
    QRTRepPath _path; // to the rep that is visited
};
