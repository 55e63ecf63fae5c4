/*
 * Gives measuring code one view of quite different primitives: the exact geometry, if there is
 * one, and a plain list of points. Everything is gathered in the constructor, which finds out the
 * kind of primitive and copies its points, either from the shared vertex buffer by index or from
 * the primitive itself. The other methods only answer from that copy and from the geometry held,
 * so later changes to the vertices do not show.
 */
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceTrianglesIterator.h"
#include "primitives3d/compact/QRTViz3DLine.h"
#include "primitives3d/compact/QRTViz3DMarker.h"
#include "primitives3d/compact/QRTVizIndexed3DMarker.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "system/QRTRef.h"
#include "tessellation/QRTUVCircle.h"
#include "tessellation/QRTUVCone.h"
#include "tessellation/QRTUVCylinder.h"
#include "tessellation/QRTUVLine.h"
#include "tessellation/QRTUVPlane.h"
#include "tessellation/QRTUVSphere.h"
#include "tessellation/QRTUVTore.h"
#include "tessellation/QRTVizMeasurableIterator.h"

#include <algorithm>
#include <vector>

namespace {

/// Of a primitive that others own: it is read once.
class Measurable : public QRTVizMeasurableIterator
{
public:
    // The buffer may be null: lines and plain markers bring their own points, while the other
    // kinds need its vertices and otherwise add none. The buffer itself is not kept.
    Measurable(QRTVizPrimitive& primitive, QRTVizVertexBuffer* buffer)
        : _geometry(QRTRef<QRTUVGeometry>::Take(primitive.GetGeometry()))
    {
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        const auto addVertex = [&](unsigned number) { Add(vertices + std::size_t{3} * number, 1); };
        if (auto* const face = dynamic_cast<QRTViz3DFace*>(&primitive); face && vertices) {
            const QRTViz3DFaceTrianglesIterator numbers(face);
            std::vector<unsigned> own;
            for (unsigned i = 0; i < numbers.GetNbIndices(); ++i)
                own.push_back(numbers.GetIndex(i));
            // Triangles share corners, so each vertex is kept once: two triangles with a common
            // side have six indices but give four points. The points come in the order of the
            // buffer, not of the triangles.
            std::sort(own.begin(), own.end());
            own.erase(std::unique(own.begin(), own.end()), own.end());
            std::for_each(own.begin(), own.end(), addVertex);
        } else if (auto* const edge = dynamic_cast<QRTViz3DEdge*>(&primitive); edge && vertices) {
            const QRTViz3DEdgeIndicesIterator numbers(edge);
            for (unsigned i = 0; i < numbers.GetNbIndices(); ++i)
                addVertex(numbers.GetIndex(i));
        } else if (const auto* const line = dynamic_cast<QRTViz3DLine*>(&primitive)) {
            float* points;
            unsigned count, kind;
            line->Get(&points, &count, &kind);
            Add(points, count);
        } else if (auto* const marker = dynamic_cast<QRTViz3DMarker*>(&primitive)) {
            float* points;
            int count;
            QRTSymbolType symbol;
            marker->Get(&points, &count, &symbol);
            Add(points, static_cast<std::size_t>(count));
        } else if (const auto* const vertex = dynamic_cast<QRTVizIndexed3DMarker*>(&primitive);
                   vertex && vertices && vertex->FitsInto(*buffer)) {
            unsigned index;
            QRTSymbolType symbol;
            vertex->Get(index, &symbol);
            addVertex(index);
        }
    }

    QRTVisMeasurableType GetType() const override
    {
        // Calls one of the getters below and takes over the reference it returns, which is let go
        // again at once; only whether there was one counts. Without a geometry each question is
        // answered with no, which ends in the unknown shape.
        const auto is = [this](auto ask) {
            return _geometry && QRTRef<QRTUVGeometry>::Take((_geometry.Get()->*ask)());
        };
        // The first getter that returns something decides, so the order matters if a geometry
        // answers to more than one.
        return is(&QRTUVGeometry::GetPlane)      ? QRTPlaneShape
               : is(&QRTUVGeometry::GetCylinder) ? QRTCylinderShape
               : is(&QRTUVGeometry::GetCone)     ? QRTConeShape
               : is(&QRTUVGeometry::GetSphere)   ? QRTSphereShape
               : is(&QRTUVGeometry::GetTore)     ? QRTTorusShape
               : is(&QRTUVGeometry::GetCircle)   ? QRTCircleShape
               : is(&QRTUVGeometry::GetLine)     ? QRTLineShape
                                                 : QRTUnknownShape;
    }
    // The copy holds a reference of its own, which Detach hands to the caller to release. The
    // member stays as it is.
    QRTUVGeometry* GetGeometry() const override { return QRTRef(_geometry).Detach(); }
    unsigned GetNumberOfPoints() const override { return static_cast<unsigned>(_points.size() / 3); }
    HRESULT GetPoint(unsigned i, float* point) const override
    {
        // Points count from 0. Beyond the last one the target is left untouched.
        if (i >= GetNumberOfPoints())
            return E_FAIL;
        std::copy_n(_points.data() + std::size_t{3} * i, 3, point);
        return S_OK;
    }

private:
    // Counts points, not floats: a count of 2 adds six floats.
    void Add(const float* points, std::size_t count) { _points.insert(_points.end(), points, points + 3 * count); }

    QRTRef<QRTUVGeometry> _geometry;
    std::vector<float> _points;
};

} // namespace

extern "C" QRTVizMeasurableIterator* CreateMeasurableIterator(QRTVizPrimitive* primitive, QRTVizVertexBuffer* buffer)
{
    return primitive ? new Measurable(*primitive, buffer) : nullptr;
}
