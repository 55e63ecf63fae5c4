#pragma once

#include "foundation/QRTDynamicGP.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTMathPoint.h"

/// A square in a plane of the model that always has the same size on the screen, or a mark at one of its corners.
class QRT3DFixedPlanGP : public QRTDynamicGP
{
    QRTDeclareClass(QRT3DFixedPlanGP, QRTBaseUnknown) // hosts ask for this base
    friend class QRTDmuAccess;

public:
    using QRTDynamicGP::IsAKindOf;

    QRT3DFixedPlanGP() = default;
    QRT3DFixedPlanGP(QRTMathPointf origin, QRTMathDirectionf first, QRTMathDirectionf second,
                     float size); ///< the sides have these two directions. `size` is the length of a diagonal

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    void ImmediateDraw(QRTRender& render, const QRTViewpoint* viewpoint, const QRTViewport* viewport) override;
    int DetailCulling(QRTRender* render) override; ///< 0 where the render is null
    QRTVizPrimitive* GetVizPrimitive(int& created) override;
    void SetVizPrimitive(QRTVizPrimitive* plan, int keep) override;

    /// The directions are those of the diagonals.
    void Get(QRTMathPointf& origin, QRTMathDirectionf& first, QRTMathDirectionf& second) const;
    void SetLengthInMM(int length) { _size = static_cast<float>(length); }
    void SetVisuMode(int mode) { _visuMode = mode; } ///< 1: shows the mark
    int GetVisuMode() const { return _visuMode; }

private:
    std::int32_t _visuMode = 0;
    QRTMathPointf _origin;
    QRTMathDirectionf _first, _second;
    float _size = 0;
};
