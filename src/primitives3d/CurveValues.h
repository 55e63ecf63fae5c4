#pragma once

#include "system/QRTResult.h"

#include <algorithm>
#include <vector>

namespace QRTInternal {

/// What lines and edges that lie on a curve know of it: the curve's parameter at each point, and its tangents.
class CurveValues
{
public:
    CurveValues() = default;
    CurveValues(const float* parameters, int count)
    {
        if (parameters && count > 0)
            _parameters.assign(parameters, parameters + count);
    }

    HRESULT GetParameters(float** parameters) { return Answer(_parameters, parameters); }
    HRESULT GetTangents(float** tangents) { return Answer(_tangents, tangents); }
    const std::vector<float>& GetTangents() const { return _tangents; }

    /// Takes three floats for each point. Without `copy` the array, which was made by new[], is this object's from now on.
    void SetTangents(float* tangents, int pointCount, int copy)
    {
        _tangents.clear();
        if (tangents)
            _tangents.assign(tangents, tangents + 3 * std::max(pointCount, 0));
        if (!copy)
            delete[] tangents;
    }
    void SetTangents(std::vector<float> tangents) { _tangents = std::move(tangents); }

private:
    static HRESULT Answer(std::vector<float>& values, float** out) ///< null for none
    {
        *out = values.empty() ? nullptr : values.data();
        return S_OK;
    }

    std::vector<float> _parameters, _tangents;
};

} // namespace QRTInternal
