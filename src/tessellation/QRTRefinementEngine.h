#pragma once

#include "system/QRTResult.h"

#include <atomic>
#include <cstdint>

class QRTVizUV3DLine;

class QRT3DViewpoint;
class QRT3DViewport;
class QRTVizUV3DEdge;
class QRTVizUV3DFace;
class QRTVizVertexBuffer;

enum QRTEngineType : std::int32_t { QRTUsualEngine = 0 };
enum QRTEngineSafety : std::int32_t { QRTSharedEngine = 0, QRTOwnEngine = 1 };

/// Cuts what is too coarse for a view, and hands it over piece by piece: curves and surfaces through the points, normals
/// and tangents that are there. Edges and wires without tangents stay as they are.
///
/// An engine serves one caller at a time. The shared one is shared by the callers of one thread.
class QRTRefinementEngine
{
public:
    struct MeshCBData ///< good for the call alone
    {
        std::uint32_t triangleCount;
        const void* triangles;
        std::uint32_t indexType; ///< numbers of vertices: 0 bytes, 1 of 16 bits, 2 of 32
        const float* vertices;
        const float* normals;
        const float* textures;   ///< normals, textures: or null
        const float* faceNormal; ///< one for all, or null
        std::uint32_t flags;     ///< bits 0 and 1: floats of a texture coordinate
    };
    struct BarsCBData
    {
        std::uint32_t count;
        const void* indices;
        std::uint32_t indexType; ///< null: the points in their order
        const float* points;
        std::uint32_t dimension;
        std::uint32_t topology; ///< 0 in pairs, 1 one after the other
    };
    using MeshCallback = void (*)(void* client, MeshCBData&);
    using BarsCallback = void (*)(void* client, BarsCBData&);

    static QRTRefinementEngine* GetEngine(QRTEngineType, QRTEngineSafety); ///< one reference for the caller, or null
    unsigned AddRef() { return ++_references; }
    unsigned Release();

    virtual HRESULT RefineLine(QRTVizUV3DLine*) = 0; ///< failure: draw or pick it as it is
    virtual HRESULT RefineEdge(QRTVizUV3DEdge*, QRTVizVertexBuffer*) = 0;
    virtual HRESULT RefineFace(QRTVizUV3DFace*, QRTVizVertexBuffer*) = 0;

    void SetQuality(float quality) { _quality = quality; } ///< the greatest deviation of the mesh from its shape
    /// The length in the model of a pixel at distance 1, as the viewpoint's GetScaleFactor answers it.
    void SetScale(float scale) { _scale = scale; }
    /// Sets one length for all pixels, wherever they lie. It replaces the scale and the quality; 0: these hold again.
    void SetPixel(float pixel) { _pixel = pixel; }
    void SetViewpoint(QRT3DViewpoint* viewpoint) { _viewpoint = viewpoint; }
    /// Neither the viewport nor the viewpoint gets a reference. Without both each function answers E_FAIL. Where nothing is to be
    /// left out a new QRT3DViewport will do.
    void SetViewport(QRT3DViewport* viewport) { _viewport = viewport; }
    void SetTextureDimension(unsigned dimension)
    {
        _textureDimension = dimension;
    }                                                                          ///< 0: no texture coordinates; most 3
    void ActivateFrustumCulling(unsigned char on) { _cullsFrustum = on != 0; } ///< leaves out what is not seen
    void SetMeshCallback(MeshCallback callback, void* client)
    {
        _meshCallback = callback;
        _meshClient = client;
    }
    void SetBarsCallback(BarsCallback callback, void* client)
    {
        _barsCallback = callback;
        _barsClient = client;
    }

protected:
    QRTRefinementEngine() = default;
    virtual ~QRTRefinementEngine() = default;
    float _quality = 0, _scale = 0, _pixel = 0;
    QRT3DViewpoint* _viewpoint = nullptr;
    QRT3DViewport* _viewport = nullptr;
    MeshCallback _meshCallback = nullptr;
    void* _meshClient = nullptr;
    BarsCallback _barsCallback = nullptr;
    void* _barsClient = nullptr;
    unsigned _textureDimension = 0;
    bool _cullsFrustum = true;

private:
    friend class QRTComputeHRV;
    static void SetHRVEngine(QRTRefinementEngine*);
    static void ResetHRVEngine(); ///< every GetEngine answers it meanwhile
    std::atomic<std::uint32_t> _references = 1;
};
