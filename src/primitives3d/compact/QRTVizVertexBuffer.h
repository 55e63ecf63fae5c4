#pragma once

#include "foundation/CardStorage.h"
#include "system/QRTResult.h"

#include <atomic>
#include <cstdint>

class QRTBaseUnknown;
class QRTMappingOperator;
class QRTStreamer;
class QRTViz3DFace;

/// The vertices that faces and edges share. Each has a position, and may have a normal, a tangent, a binormal and texture
/// coordinates, with three floats each, and a place on its surface ("UV") with two.
///
/// The buffer counts its references, and starts with one.
class QRTVizVertexBuffer
{
    friend class QRTDmuAccess;

public:
    /// Hears when vertices change, since it keeps something that was made of them.
    class Listener
    {
    public:
        Listener() = default;
        Listener(const Listener&) = delete;
        Listener& operator=(const Listener&) = delete;
        /// Listens to this buffer alone. Call it with null before the listener ends.
        void ListenTo(QRTVizVertexBuffer* buffer);

    protected:
        ~Listener() = default;

    private:
        friend QRTVizVertexBuffer;
        virtual void VerticesChanged() = 0;

        Listener* _next = nullptr;
        Listener** _toThis = nullptr; // the pointer before, of the buffer or of another listener
    };

    virtual ~QRTVizVertexBuffer(); ///< gives the storage on the card up

    /// Makes room for so many vertices, which replace the former ones. After a failure the buffer is empty.
    virtual HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int withTextures, int textureDimension,
                             int withUV, int withTangents, int zeroFill) = 0;

    virtual unsigned AddRef();  ///< answers how many references there are now
    virtual unsigned Release(); ///< answers how many are left. With 0 the buffer ends, once no frame reads it any more
    virtual unsigned GetRefCount() const { return _references; }

    virtual unsigned GetNumberOfVertices() const = 0;
    virtual unsigned GetNumberOfNormals() const = 0;
    virtual unsigned GetNumberOfTextures() const = 0;
    virtual unsigned GetNumberOfTextureCoordinates() const = 0; ///< how many texture coordinates each vertex has
    virtual unsigned GetNumberOfUV() const = 0;
    virtual unsigned GetNumberOfTangents() const = 0;
    virtual unsigned GetNumberOfBinormals() const = 0;

    virtual float* GetVertices() const = 0;
    virtual float* GetNormals() const = 0;
    virtual float* GetTextures() const = 0;
    virtual float* GetUV() const = 0;
    virtual float* GetTangents() const = 0;
    virtual float* GetBinormals() const = 0;

    virtual int HasVertices() const = 0;
    virtual int HasNormals() const = 0;
    virtual int HasTextures() const = 0;
    virtual int HasUV() const = 0;
    virtual int HasTangents() const = 0;
    virtual int HasBinormals() const = 0;

    virtual HRESULT SetTextures(const float* coordinates, int dimension, int mode);
    virtual HRESULT ComputeTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object,
                                    const float* normal);
    virtual HRESULT ComputeTangentBinormal(QRTViz3DFace* face);
    virtual HRESULT SetUV(const float* uv, int mode);

    virtual void Empty() = 0;
    virtual void EmptyVBO(unsigned& emptied) = 0;
    virtual int TCsHaveBeenUpdated() const { return 0; }
    virtual void SetTCsHaveBeenUpdated(int /*on*/) {}

    unsigned GetStorageID() const { return _storage.GetNumber(); }
    void SetStorageID(unsigned number) { _storage.SetNumber(number); }
    int StorageIDisValid() const { return _storage.IsValid(); }
    int GetIsEmpty() const { return _storage.IsAlone(); } ///< 1: only the graphics card has the data
    /// Call it after changes in the arrays, so that the next frame shows them.
    void ResetStorage();
    std::uint32_t GetChangeCount() const { return _changeCount; } ///< how often ResetStorage was called

    /// Tells which buffer was made later. Where two surfaces lie in the same place, one sees that of the later buffer.
    std::uint32_t GetOrder() const { return _order; }
    /// Call it where this buffer replaces the other one.
    void TakeOrderOf(const QRTVizVertexBuffer& other) { _order = other._order; }

    void Stream(QRTStreamer& streamer) const;
    /// Where the file is damaged, the buffer is empty afterwards, and the stream marked as corrupted.
    void UnStream(QRTStreamer& streamer);

protected:
    QRTVizVertexBuffer() = default;
    QRTVizVertexBuffer(const QRTVizVertexBuffer&) {} ///< a copy has one reference, and no storage yet
    QRTVizVertexBuffer& operator=(const QRTVizVertexBuffer&) { return *this; }

private:
    static std::uint32_t GetNextOrder();

    QRTInternal::CardStorage _storage = QRTInternal::CardStorage::NoNumber;
    std::atomic<std::uint32_t> _references = 1, _changeCount = 0;
    std::uint32_t _order = GetNextOrder();
    Listener* _firstListener = nullptr;
};
