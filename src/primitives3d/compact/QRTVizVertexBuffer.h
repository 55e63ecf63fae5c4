#pragma once

#include "foundation/CardStorage.h"
#include "system/QRTResult.h"

#include <atomic>
#include <cstdint>

class QRTBaseUnknown;
class QRTMappingOperator;
class QRTStreamer;
class QRTViz3DFace;

/// What packed faces and edges share for each vertex: positions, normals, tangents and binormals in three floats each,
/// texture coordinates in three, places on the surface ("UV") in two. All but the positions may be missing.
///
/// Counted: it starts with one reference. It also keeps the number under which the graphics card knows its data.
class QRTVizVertexBuffer
{
    friend class QRTDmuAccess;

public:
    /// Keeps copies of the vertices, and hears when they change.
    class Listener
    {
    public:
        Listener() = default;
        Listener(const Listener&) = delete;
        Listener& operator=(const Listener&) = delete;
        void ListenTo(QRTVizVertexBuffer* buffer); ///< and to no other; to null before it ends

    protected:
        ~Listener() = default;

    private:
        friend QRTVizVertexBuffer;
        virtual void VerticesChanged() = 0;

        Listener* _next = nullptr;
        Listener** _toThis = nullptr; // the pointer before, of the buffer or of another listener
    };

    virtual ~QRTVizVertexBuffer(); ///< gives the storage on the card up

    /// Room for so many elements, in place of what was there. A failure leaves the buffer empty.
    virtual HRESULT Allocate(unsigned vertexCount, unsigned normalCount, int withTextures, int textureDimension,
                             int withUV, int withTangents, int zeroFill) = 0;

    virtual unsigned AddRef();  ///< the new count
    virtual unsigned Release(); ///< the new count; at 0 the buffer ends, after the frames that may still read it
    virtual unsigned GetRefCount() const { return _references; }

    virtual unsigned GetNumberOfVertices() const = 0;
    virtual unsigned GetNumberOfNormals() const = 0;
    virtual unsigned GetNumberOfTextures() const = 0;
    virtual unsigned GetNumberOfTextureCoordinates() const = 0; ///< of each vertex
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
    int GetIsEmpty() const { return _storage.IsAlone(); } ///< the data is on the graphics card alone
    void ResetStorage(); ///< after changes in the arrays: the card's data is old, and so is what reps made of them
    std::uint32_t GetChangeCount() const { return _changeCount; } ///< of those that were told so

    /// Of surfaces in the same place that one is seen whose buffer was made last, whatever was drawn or changed before.
    std::uint32_t GetOrder() const { return _order; }
    void TakeOrderOf(const QRTVizVertexBuffer& other) { _order = other._order; } ///< it is drawn in its place

    void Stream(QRTStreamer& streamer) const;
    void UnStream(QRTStreamer& streamer); ///< damage leaves the buffer empty and the stream corrupted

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
