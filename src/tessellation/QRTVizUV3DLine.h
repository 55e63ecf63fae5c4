#pragma once

#include "primitives3d/compact/QRTViz3DLine.h"
#include "system/QRTRef.h"
#include "tessellation/QRTUVGeometry.h"
#include "tessellation/QRTVizUV3DEdge.h"

#include <cstdint>
#include <vector>

/// A wire with points of its own. As among edges, the kinds that know their tangents can be refined.
class QRTVizUV3DLine : public QRTViz3DLine
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DLine::Draw;
    using QRTViz3DLine::QRTViz3DLine;

    QRTUVGeometry* GetGeometry() const override; ///< of two points: their line, the caller's
    int GetId() const override { return static_cast<int>(_id); }
    void SetId(unsigned id) { _id = id; }

    QRTVizPrimitive* Duplicate() const override;
    void Draw(QRTRender& render) override;
    void Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;

protected:
    unsigned GetPointCount() const;

private:
    std::uint32_t _id = 0;
};

class QRTVizUV3DCanonicalLine : public QRTVizUV3DLine
{
public:
    using QRTVizUV3DLine::QRTVizUV3DLine;

    void SetGeometry(QRTUVGeometry* geometry) { _geometry = QRTRef(geometry); } ///< one more reference, both ways
    QRTUVGeometry* GetGeometry() const override;
    HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, int makeNew) override;
    QRTVizPrimitive* Duplicate() const override;

private:
    QRTRef<QRTUVGeometry> _geometry;
};

class QRTVizUV3DStdLine : public QRTVizUV3DLine
{
public:
    using QRTVizUV3DLine::QRTVizUV3DLine;

    void SetTangents(const float* tangents); ///< each of length 1, for the points that it has; copied
    HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, int makeNew) override;
    QRTVizPrimitive* Duplicate() const override;

private:
    std::vector<float> _tangents;
};

class QRTVizUV3DStdLineWithPolarTangents : public QRTVizUV3DLine
{
public:
    using QRTVizUV3DLine::ComputeTangents;
    using QRTVizUV3DLine::QRTVizUV3DLine;

    void SetTangents(const float* tangents) { _tangents.Set(tangents, GetPointCount()); }
    HRESULT ComputeTangents(float* tangents, int normalise) const { return _tangents.Decode(tangents, normalise); }
    HRESULT ComputeTangents(double* tangents) const { return _tangents.Decode(tangents); }
    QRTVizPrimitive* Duplicate() const override;

private:
    QRTPolarTangents _tangents;
};
