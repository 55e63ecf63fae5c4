#include "tessellation/QRTVizUV3DLine.h"

#include "foundation/QRTRender.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTUVLine.h"

using namespace QRTInternal;

namespace {

float* GetPoints(const QRTViz3DLine& line, unsigned& count)
{
    float* points;
    unsigned kind;
    line.Get(&points, &count, &kind);
    return points;
}

} // namespace

unsigned QRTVizUV3DLine::GetPointCount() const
{
    unsigned count;
    GetPoints(*this, count);
    return count;
}

QRTUVGeometry* QRTVizUV3DLine::GetGeometry() const
{
    unsigned count;
    const float* const points = GetPoints(*this, count);
    return count == 2 ? new QRTUVLine(QRTMathPointf(points), QRTMathPointf(points + Dimension)) : nullptr;
}

void QRTVizUV3DLine::Draw(QRTRender& render)
{
    render.DrawQRTVizUV3DLine(this);
}

void QRTVizUV3DLine::Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    render.DrawQRTVizUV3DLine(this, viewpoint, viewport);
}

QRTUVGeometry* QRTVizUV3DCanonicalLine::GetGeometry() const
{
    return QRTRef(_geometry).Detach();
}

HRESULT QRTVizUV3DCanonicalLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, int makeNew)
{
    const float* const points = GetPoints(*this, count);
    isNew = 0;
    if (!_geometry || !points || !(makeNew || tangents)) {
        count = 0;
        return E_FAIL;
    }
    if (makeNew) {
        tangents = new float[Dimension * count];
        isNew = 1;
    }
    return _geometry->ComputeTangents(points, count, tangents);
}

void QRTVizUV3DStdLine::SetTangents(const float* tangents)
{
    _tangents.assign(tangents, tangents + Dimension * GetPointCount());
}

HRESULT QRTVizUV3DStdLine::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, int)
{
    const bool isWhole = !_tangents.empty() && _tangents.size() == Dimension * GetPointCount();
    tangents = isWhole ? _tangents.data() : nullptr;
    count = isWhole ? GetPointCount() : 0;
    isNew = 0;
    return isWhole ? S_OK : E_FAIL;
}

// clang-format off
QRTVizPrimitive* QRTVizUV3DLine::Duplicate() const { return new QRTVizUV3DLine(*this); }
QRTVizPrimitive* QRTVizUV3DCanonicalLine::Duplicate() const { return new QRTVizUV3DCanonicalLine(*this); }
QRTVizPrimitive* QRTVizUV3DStdLine::Duplicate() const { return new QRTVizUV3DStdLine(*this); }
QRTVizPrimitive* QRTVizUV3DStdLineWithPolarTangents::Duplicate() const { return new QRTVizUV3DStdLineWithPolarTangents(*this); }
// clang-format on
