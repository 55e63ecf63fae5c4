#pragma once

#include "primitives3d/CurveValues.h"
#include "primitives3d/QRT3DEdgeGP.h"

/// An edge that lies on a curve, with the curve's parameter at each of its points. Streams keep the tangents alone.
class QRT3DEdgeGPWithCrvParams : public QRT3DEdgeGP
{
    QRTDeclareClass(QRT3DEdgeGPWithCrvParams, QRT3DEdgeGP)
    friend class QRTDmuAccess;

public:
    using QRT3DEdgeGP::IsAKindOf;

    using QRT3DEdgeGP::Get;

    QRT3DEdgeGPWithCrvParams() = default;
    QRT3DEdgeGPWithCrvParams(QRT3DBoundingGP* first, QRT3DBoundingGP* second, int* indices, int count, float* crvParams)
        : QRT3DEdgeGP(first, second, indices, count), _curve(crvParams, count)
    {}

    const char* VizIsA() const override { return "QRT3DEdgeGPWithCrvParams"; }
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    HRESULT GetCrvParams(float** parameters) override { return _curve.GetParameters(parameters); }
    HRESULT GetTangents(float** tangents) override { return _curve.GetTangents(tangents); }
    HRESULT SetTangents(float* tangents, int copy) override; ///< E_FAIL: there is nothing to copy

    void Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count,
             float** crvParams)
    {
        Get(first, second, vertices, indices, count);
        GetCrvParams(crvParams);
    }

private:
    QRTInternal::CurveValues _curve;
};
