#pragma once

#include "mathematics/QRTMathVector.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "system/QRTRef.h"
#include "tessellation/QRTUVGeometry.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

class QRT3DViewpoint;
class QRT3DViewport;
class QRTRender;
class QRTViz3DEdge;
class QRTVizPrimitive;
class QRTVizUV3DEdge;

/// A face that can be refined: it knows the edges around it, so that neighbours cut their common side alike.
class QRTVizUV3DFace : public QRTViz3DFace
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DFace::Draw;
    using QRTViz3DFace::QRTViz3DFace;

    QRTVizUV3DFace() = default;
    QRTVizUV3DFace(const QRTVizUV3DFace& other); ///< without the edges
    QRTVizUV3DFace& operator=(const QRTVizUV3DFace& other);

    void SetNumberOfEdges(unsigned count); ///< room for them, in place of those that it had
    void AddEdge(QRTVizUV3DEdge* edge);    ///< not owned; one without room is ignored
    QRTVizUV3DEdge** GetEdges(unsigned& count) const;
    HRESULT GetBorderEdges(unsigned& count, QRTViz3DEdge**& edges) override;

    /// A side of a triangle at the face's border, and how the curve that it stands for runs at both ends.
    struct Rim
    {
        std::array<std::uint32_t, 2> vertices;
        std::array<QRTMathVectorf, 2> tangents;
    };
    /// The places where it meets another face, or itself, without an edge of its own.
    std::span<const Rim> GetRims() const { return {_rims.get(), _rimCount}; }
    void SetRims(const std::vector<Rim>& rims);

    unsigned GetRefinementLevel() const { return _refinementLevel; }
    void SetRefinementLevel(unsigned level) { _refinementLevel = level; } ///< 0 to 7
    int GetId() const override { return static_cast<int>(_id); }
    void SetId(unsigned id) { _id = id; }

    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;
    void Draw(QRTRender& render) override;
    void Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;

private:
    std::unique_ptr<QRTVizUV3DEdge*[]> _edges;
    std::uint32_t _edgeRoom = 0;
    std::uint32_t _edgeCount : 29 = 0;
    std::uint32_t _refinementLevel : 3 = 0;
    std::uint32_t _id = 0;
    std::uint32_t _rimCount = 0;
    std::unique_ptr<Rim[]> _rims;
};

/// A face on a plane, cylinder or another exact surface.
class QRTVizUV3DCanonicalFace : public QRTVizUV3DFace
{
public:
    using QRTVizUV3DFace::QRTVizUV3DFace;

    QRTUVGeometry* GetGeometry() const override; ///< one more reference
    /// One more reference. A face with one normal takes planes alone, and keeps their distance.
    void SetGeometry(QRTUVGeometry* geometry);

    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;

private:
    QRTRef<QRTUVGeometry> _geometry;
    std::optional<float> _offset; // of the plane
};
