#pragma once

#include "primitives3d/CurveValues.h"
#include "primitives3d/QRT3DLineGP.h"

/// A line that lies on a curve, with the curve's parameter at each point. Streams hold the line alone.
class QRT3DLineGPWithCrvParams : public QRT3DLineGP
{
    QRTDeclareClass(QRT3DLineGPWithCrvParams, QRT3DLineGP)
    friend class QRTDmuAccess;

public:
    using QRT3DLineGP::IsAKindOf;

    using QRT3DLineGP::Get;

    QRT3DLineGPWithCrvParams() = default;
    QRT3DLineGPWithCrvParams(const float* points, int count, int copy, int lineType, float* crvParams)
        : QRT3DLineGP(points, count, copy, lineType), _curve(crvParams, count)
    {}

    const char* VizIsA() const override { return "QRT3DLineGPWithCrvParams"; }
    void Get(float** points, int* count, int* lineType, float** crvParams)
    {
        Get(points, count, lineType);
        GetCrvParams(crvParams);
    }
    virtual HRESULT GetCrvParams(float** parameters) { return _curve.GetParameters(parameters); }
    virtual HRESULT GetTangents(float** tangents) { return _curve.GetTangents(tangents); }
    virtual HRESULT SetTangents(float* tangents, int copy) ///< without `copy` it takes the array over
    {
        _curve.SetTangents(tangents, GetNbPoints(), copy);
        return S_OK;
    }

private:
    QRTInternal::CurveValues _curve;
};
