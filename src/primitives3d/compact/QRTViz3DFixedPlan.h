/*
 * Declares a primitive that carries only its placement, length and mode, and makes its figure when
 * it is drawn. It can be filled by the constructor, or built empty and then filled by UnStream.
 */
#pragma once

#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"
#include "primitives3d/compact/QRTVizDynamicPrimitive.h"

/// A square whose size on the screen stays the same, or the chevron at one of its corners.
class QRTViz3DFixedPlan : public QRTVizDynamicPrimitive
{
    friend class QRTDmuAccess;

public:
    // The record keeps this as a byte of 0 or 1, so a third mode would need a change in Stream.
    enum VisuMode : int { Square, Chevron };

    QRTViz3DFixedPlan() = default;
    QRTViz3DFixedPlan(const QRTMathPointf& origin, const QRTMathDirectionf& first, const QRTMathDirectionf& second,
                      float lengthInMM, int visuMode);

    void Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second, int& visuMode,
             float& lengthInMM) const;
    int GetVisuMode() const { return _visuMode; }
    void SetVisuMode(int mode) { _visuMode = mode; }
    // Takes whole millimetres only; the constructor and the stream also carry fractions.
    void SetLengthInMM(int length) { _lengthInMM = static_cast<float>(length); }

    QRTVizPrimitive* Duplicate() const override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    bool HasStreamRecord() const override { return true; }
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;

private:
    int _visuMode = Square;
    QRTMathPointf _origin;
    QRTMathDirectionf _first, _second; // the diagonals of the square
    float _lengthInMM = 0;
};
