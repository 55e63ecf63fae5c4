#pragma once

#include "primitives3d/compact/QRTViz3DEdge.h"
#include "system/QRTRef.h"
#include "tessellation/QRTUVGeometry.h"

#include <cstdint>
#include <vector>

class QRT3DViewpoint;
class QRT3DViewport;
class QRTRender;
class QRTViz3DFace;
class QRTVizPrimitive;
class QRTVizUV3DFace;

/// An edge between two faces, with the numbers that its points have in each. Those in the second face are kept only where
/// they differ. Edges that know the tangents of their curve can be refined; this one stays a polyline.
class QRTVizUV3DEdge : public QRTViz3DEdge
{
    friend class QRTDmuAccess;

public:
    using QRTViz3DEdge::Allocate;
    using QRTViz3DEdge::Draw;
    using QRTViz3DEdge::QRTViz3DEdge;

    QRTVizUV3DEdge() = default;
    QRTVizUV3DEdge(const QRTVizUV3DEdge& other); ///< without the second list
    QRTVizUV3DEdge& operator=(const QRTVizUV3DEdge& other);
    ~QRTVizUV3DEdge() override;

    HRESULT SetAdjacentFaces(QRTVizUV3DFace* first, QRTVizUV3DFace* second); ///< not owned
    HRESULT GetAdjacentFaces(QRTViz3DFace*& first, QRTViz3DFace*& second) override;
    QRTVizUV3DFace* GetFace1() const { return _first; }
    void SetFace1(QRTVizUV3DFace* face) { _first = face; }
    QRTVizUV3DFace* GetFace2() const { return _second; }
    void SetFace2(QRTVizUV3DFace* face) { _second = face; }

    /// Null, 0, 0: not its face.
    void GetIndicesInFace(const QRTVizUV3DFace* face, const void*& indices, unsigned& count, unsigned& indexType);
    const void* GetIndicesInFace2() const;                                 ///< null: the same as in the first one
    HRESULT ChangeIndicesInFace2(const void* indices, unsigned indexType); ///< as many as the edge has; copied
    HRESULT ChangeIndices(const void* indices, unsigned count, unsigned indexType) override; ///< in the first face
    HRESULT ConvertIndicesTo(unsigned indexType, int check) override;
    unsigned Allocate(unsigned count, void*& indices, void*& inSecondFace, unsigned indexType,
                      unsigned char packed) override;

    unsigned GetRefinementLevel() const; ///< of its faces
    virtual int HasExplicitTangents() const { return 0; }
    virtual int IsCanonical() const { return 0; }
    int GetId() const override { return static_cast<int>(_id); }
    void SetId(unsigned id) { _id = id; }

    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;
    void Empty() override;
    void Unpack() override;
    bool FitsInto(const QRTVizVertexBuffer& buffer) const override;
    void Draw(QRTRender& render) override;
    void Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport) override;

protected:
    unsigned GetMaxIndex() const override;

private:
    void ReplaceSecond(const QRTInternal::PackedIndices& indices, unsigned indexType);

    QRTVizUV3DFace *_first = nullptr, *_second = nullptr;
    Store _inSecond; // empty: as in the first face; else of the same width
    std::uint32_t _id = 0;
};

/// An edge on a circle or another exact curve.
class QRTVizUV3DCanonicalEdge : public QRTVizUV3DEdge
{
public:
    using QRTVizUV3DEdge::QRTVizUV3DEdge;

    void SetGeometry(QRTUVGeometry* geometry);   ///< one more reference; null changes nothing
    QRTUVGeometry* GetGeometry() const override; ///< one more reference

    HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer* buffer,
                            int makeNew) override;
    int IsCanonical() const override { return 1; }
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    QRTRef<QRTUVGeometry> _geometry;
};

class QRTVizUV3DLinearEdge : public QRTVizUV3DEdge
{
public:
    using QRTVizUV3DEdge::QRTVizUV3DEdge;

    QRTUVGeometry* GetGeometry() const override; ///< a line, the caller's
    QRTVizPrimitive* Duplicate() const override;
};

/// An edge that keeps the tangent of each point. Its length must be 1, as for all edges and wires with tangents: a longer one
/// bends the curve too far.
class QRTVizUV3DStdEdge : public QRTVizUV3DEdge
{
public:
    using QRTVizUV3DEdge::QRTVizUV3DEdge;

    void SetTangents(const float* tangents); ///< each of length 1, for the indices that it has; copied
    HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer* buffer,
                            int makeNew) override; ///< its own array
    int HasExplicitTangents() const override { return 1; }
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    std::vector<float> _tangents;
};

/// An edge that keeps the tangent of each point in six bytes, good to 0.002 degrees.
class QRTVizUV3DStdEdgeWithShortTangents : public QRTVizUV3DEdge
{
public:
    using QRTVizUV3DEdge::QRTVizUV3DEdge;

    void SetTangents(const float* tangents);
    HRESULT ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer* buffer,
                            int makeNew) override;
    int HasExplicitTangents() const override { return 1; }
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    std::vector<std::int16_t> _tangents;
};

/// Tangents as codes of 35 bits (QRTVizNormalCodes.h), for edges that are kept but not refined.
class QRTPolarTangents
{
public:
    void Set(const float* tangents, unsigned count);
    HRESULT Decode(float* tangents, int normalise) const; ///< E_FAIL: there are none
    HRESULT Decode(double* tangents) const;

private:
    std::vector<std::uint16_t> _angles; // two for each tangent
    std::vector<std::uint8_t> _flags;
};

class QRTVizUV3DStdEdgeWithPolarTangents : public QRTVizUV3DEdge
{
public:
    using QRTVizUV3DEdge::ComputeTangents;
    using QRTVizUV3DEdge::QRTVizUV3DEdge;

    void SetTangents(const float* tangents) { _tangents.Set(tangents, GetSize()); }
    HRESULT ComputeTangents(float* tangents, int normalise) const { return _tangents.Decode(tangents, normalise); }
    HRESULT ComputeTangents(double* tangents) const { return _tangents.Decode(tangents); }
    int HasExplicitTangents() const override { return 1; }
    const char* VizIsA() const override;
    QRTVizPrimitive* Duplicate() const override;

private:
    QRTPolarTangents _tangents;
};
