#include "tessellation/QRTVizUV3DFace.h"

#include "foundation/QRTRender.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTVizUV3DEdge.h"

#include <algorithm>

QRTVizUV3DFace::QRTVizUV3DFace(const QRTVizUV3DFace& other)
    : QRTViz3DFace(other), _refinementLevel(other._refinementLevel), _id(other._id)
{}

QRTVizUV3DFace& QRTVizUV3DFace::operator=(const QRTVizUV3DFace& other)
{
    if (this != &other) {
        QRTViz3DFace::operator=(other);
        SetNumberOfEdges(0);
        SetRims({});
        _refinementLevel = other._refinementLevel;
        _id = other._id;
    }
    return *this;
}

void QRTVizUV3DFace::Empty()
{
    QRTViz3DFace::Empty();
    SetNumberOfEdges(0);
    SetRims({});
    _id = 0;
}

// --- Its edges -------------------------------------------------------------------------------------------------------

void QRTVizUV3DFace::SetNumberOfEdges(unsigned count)
{
    _edges = count > 0 ? std::make_unique<QRTVizUV3DEdge*[]>(count) : nullptr;
    _edgeRoom = count;
    _edgeCount = 0;
}

void QRTVizUV3DFace::AddEdge(QRTVizUV3DEdge* edge)
{
    if (_edgeCount < _edgeRoom)
        _edges[_edgeCount++] = edge;
}

QRTVizUV3DEdge** QRTVizUV3DFace::GetEdges(unsigned& count) const
{
    count = _edgeCount;
    return _edges.get();
}

HRESULT QRTVizUV3DFace::GetBorderEdges(unsigned& count, QRTViz3DEdge**& edges)
{
    edges = reinterpret_cast<QRTViz3DEdge**>(GetEdges(count)); // an edge begins with its base
    return S_OK;
}

void QRTVizUV3DFace::SetRims(const std::vector<Rim>& rims)
{
    _rimCount = static_cast<std::uint32_t>(rims.size());
    _rims = rims.empty() ? nullptr : std::make_unique<Rim[]>(rims.size());
    std::ranges::copy(rims, _rims.get());
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRTVizUV3DFace::Draw(QRTRender& render)
{
    render.DrawQRTVizUV3DFace(this);
}

void QRTVizUV3DFace::Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    render.DrawQRTVizUV3DFace(this, viewpoint, viewport);
}

const char* QRTVizUV3DFace::VizIsA() const
{
    return "QRTVizUV3DFace";
}

QRTVizPrimitive* QRTVizUV3DFace::Duplicate() const
{
    return new QRTVizUV3DFace(*this);
}

// --- On an exact surface ---------------------------------------------------------------------------------------------

QRTUVGeometry* QRTVizUV3DCanonicalFace::GetGeometry() const
{
    const float* const normal = GetNormal();
    if (!normal)
        return QRTRef(_geometry).Detach();
    if (!_offset)
        return nullptr;
    const float equation[] = {normal[0], normal[1], normal[2], *_offset};
    return new QRTUVPlane(equation);
}

void QRTVizUV3DCanonicalFace::SetGeometry(QRTUVGeometry* geometry)
{
    const float* const normal = GetNormal();
    _offset.reset();
    _geometry = normal ? nullptr : QRTRef(geometry);
    if (!normal || !geometry)
        return;
    if (const auto plane = QRTRef<QRTUVPlane>::Take(geometry->GetPlane())) {
        QRTMathPoint origin;
        QRTMathDirection x, y, z;
        plane->GetAxisSystem(origin, x, y, z);
        _offset = static_cast<float>(-(QRTMathVector(QRTMathVectorf(normal)) * QRTMathVector(origin)));
    }
}

void QRTVizUV3DCanonicalFace::Empty()
{
    QRTVizUV3DFace::Empty();
    _geometry = nullptr;
    _offset.reset();
}

const char* QRTVizUV3DCanonicalFace::VizIsA() const
{
    return "QRTVizUV3DCanonicalFace";
}

QRTVizPrimitive* QRTVizUV3DCanonicalFace::Duplicate() const
{
    return new QRTVizUV3DCanonicalFace(*this);
}
