#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "system/QRTResult.h"

class QRT3DBoundingGP;
class QRTViz3DEdge;
class QRTVizVertexBuffer;

/// The stored form of an edge between two tessellated faces: a polyline through the vertices of the first one.
/// It takes 64 bytes with what the heap adds, and its compact edge (QRTViz3DEdge.h) 32 with up to four narrow indices.
class QRT3DEdgeGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DEdgeGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT3DEdgeGP() = default;
    QRT3DEdgeGP(QRT3DBoundingGP* first, QRT3DBoundingGP* second, int* indices,
                int count); ///< places of vertices among the floats of the first face; copied
    QRT3DEdgeGP(const QRT3DEdgeGP& other);
    QRT3DEdgeGP& operator=(const QRT3DEdgeGP& other);
    ~QRT3DEdgeGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer,
                int withTag) override; ///< without the faces: who holds the edge links them again
    void UnStream(QRTStreamer& streamer) override;
    static void Skip(QRTStreamer& streamer); ///< over a record of before the compact forms
    void Draw(QRTRender& render) override;
    void Empty() override;
    int DetailCulling(QRTRender* render) override;
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< the compact edge; not the caller's
    void SetVizPrimitive(QRTVizPrimitive* primitive, int copy) override;

    virtual void DrawM(QRTRender& render, QRT3DEdgeGP** edges, int count, int first); ///< many edges in one call
    virtual HRESULT GetCrvParams(float** parameters);                                 ///< E_NOTIMPL
    virtual HRESULT GetTangents(float** tangents);
    virtual HRESULT SetTangents(float* tangents, int copy);

    /// The faces, and the line: null and 0 when the first face has no vertices of its own to name.
    void Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count);
    void Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count,
             void** unused) ///< null
    {
        *unused = nullptr;
        Get(first, second, vertices, indices, count);
    }
    void GetBoundingGPs(QRT3DBoundingGP** first, QRT3DBoundingGP** second) const;
    HRESULT SetBoundingGPs(QRT3DBoundingGP* first,
                           QRT3DBoundingGP* second); ///< E_FAIL: the first one lacks vertices, and the edge is empty
    QRTVizVertexBuffer* GetVertexBuffer() const;
    int GetSize() const; ///< the number of indices

    // Edges have no storage of their own on the graphics card
    unsigned GetStorageID() const { return 0; }
    void SetStorageID(unsigned) {}
    int StorageIDisValid() const { return 0; }
    /// … but room for what a driver hangs on them, which gets it back when the edge changes or ends.
    std::uint32_t GetDriverHandle() const { return _driverHandle; }
    void SetDriverHandle(std::uint32_t handle) { _driverHandle = handle; }
    virtual void ResetStorage(); ///< after changes in the compact edge: the card's data is old

private:
    void LetFacesGo();
    void StreamOldForm(QRTStreamer& streamer);
    void UnStreamOldForm(QRTStreamer& streamer);

    QRT3DBoundingGP *_first = nullptr, *_second = nullptr; // counted
    QRTViz3DEdge* _edge = nullptr;                         // own
    std::uint32_t _driverHandle = 0;
};
