#pragma once

#include "picking/QRTPickingNoOutsideRender.h"

/// Finds the faces of which some vertex lies in the window, each as a hit at the vertex that lies nearest to the eye.
class QRTDecodeFacesInSelectionTrapRender : public QRTPickingNoOutsideRender
{
    QRTDeclareClass(QRTDecodeFacesInSelectionTrapRender, QRTPickingNoOutsideRender)
public:
    using QRTPickingNoOutsideRender::IsDrawable;
    using QRTPickingNoOutsideRender::QRTPickingNoOutsideRender;

    int IsDrawable(const QRTGraphicAttributeSet& attributes, int element) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, int element, int usesDepth) override;
    int IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius, int element) override;
    void DrawQRTViz3DFace(QRTViz3DFace* face) override;

protected:
    QRTDecodeFacesInSelectionTrapRender(const QRTDecodeFacesInSelectionTrapRender&) = default;
    std::unique_ptr<QRTPickingRender> MakeChild() const override;
    bool KnowsByBounds() const override { return false; }
    bool ChoosesReps() const override { return false; }
};
