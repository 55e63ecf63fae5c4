#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "system/QRTResult.h"

class QRT3DBoundingGP;
class QRTViz3DEdge;
class QRTVizVertexBuffer;

/// An edge between two faces made of triangles. It is a polyline through vertices of the first face.
///
/// An edge takes 64 bytes, with what the heap adds. Its indices stand in a QRTViz3DEdge, which takes 32 bytes more for up to four
/// of them.
class QRT3DEdgeGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DEdgeGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    QRT3DEdgeGP() = default;
    /// An index is the place of a vertex's x among the floats of the first face: 0, 3, 6 …; they are copied.
    QRT3DEdgeGP(QRT3DBoundingGP* first, QRT3DBoundingGP* second, int* indices, int count);
    QRT3DEdgeGP(const QRT3DEdgeGP& other);
    QRT3DEdgeGP& operator=(const QRT3DEdgeGP& other);
    ~QRT3DEdgeGP() override;

    const QRTVizMetaClass& MetaClass() const override;
    const char* VizIsA() const override;
    void Stream(QRTStreamer& streamer,
                int withTag) override; ///< writes the line without its faces, to which its body links it again
    void UnStream(QRTStreamer& streamer) override;
    static void Skip(QRTStreamer& streamer); ///< reads past an edge of an old file
    void Draw(QRTRender& render) override;
    void Empty() override;
    int DetailCulling(QRTRender* render) override;
    QRTVizPrimitive* GetVizPrimitive(int& created) override; ///< the compact edge, which stays its own
    QRTViz3DEdge* GetCompactEdge() const { return _edge; }   ///< its line. Null: it has none
    void SetVizPrimitive(QRTVizPrimitive* primitive, int copy) override;

    virtual void DrawM(QRTRender& render, QRT3DEdgeGP** edges, int count, int first); ///< draws many edges at once
    /// Answers E_NOTIMPL: an edge has no parameters.
    virtual HRESULT GetCrvParams(float** parameters);
    virtual HRESULT GetTangents(float** tangents);
    virtual HRESULT SetTangents(float* tangents, int copy);

    /// Tells the faces, and the line as indices into the vertices of the first one. Where that face has no vertices of its own,
    /// the line is null, and its count 0.
    void Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count);
    void Get(QRT3DBoundingGP** first, QRT3DBoundingGP** second, float** vertices, int** indices, int* count,
             void** unused) ///< null
    {
        *unused = nullptr;
        Get(first, second, vertices, indices, count);
    }
    void GetBoundingGPs(QRT3DBoundingGP** first, QRT3DBoundingGP** second) const;
    /// E_FAIL: the first face has no vertices, so the edge is empty now.
    HRESULT SetBoundingGPs(QRT3DBoundingGP* first, QRT3DBoundingGP* second);
    QRTVizVertexBuffer* GetVertexBuffer() const;
    int GetSize() const; ///< the number of indices

    // An edge has no storage of its own on the graphics card, and its number there is always 0
    unsigned GetStorageID() const { return 0; }
    void SetStorageID(unsigned) {}
    int StorageIDisValid() const { return 0; }
    /// A number that the graphics driver keeps with the edge. The driver hears when the edge changes or ends.
    std::uint32_t GetDriverHandle() const { return _driverHandle; }
    void SetDriverHandle(std::uint32_t handle) { _driverHandle = handle; }
    virtual void ResetStorage(); ///< call it after changes in the QRTViz3DEdge, so that the next frame shows them

private:
    void LetFacesGo();
    void StreamOldForm(QRTStreamer& streamer);
    void UnStreamOldForm(QRTStreamer& streamer);

    QRT3DBoundingGP *_first = nullptr, *_second = nullptr; // counted
    QRTViz3DEdge* _edge = nullptr;                         // own
    std::uint32_t _driverHandle = 0;
};
