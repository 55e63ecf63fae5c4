#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "primitives3d/QRT3DLineGP.h"

#include <vector>

/// Lines over points that they share: an array of vertices, and indices into it.
class QRT3DIndexedLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DIndexedLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    enum VertexOwner : int { Caller = 0, Copied = 1, TakenOver = 2 }; ///< arrays that it takes over come from new[]

    QRT3DIndexedLineGP() = default;
    /// Indices are copied. They are numbers of vertices, or else places among their floats. For line types see
    /// QRT3DLineGP.
    QRT3DIndexedLineGP(const float* vertices, unsigned nbVertices, unsigned nbIndices, const unsigned* indices,
                       unsigned char vertexNumbers, int lineType, int copy);
    QRT3DIndexedLineGP(const QRT3DIndexedLineGP& other);
    QRT3DIndexedLineGP& operator=(const QRT3DIndexedLineGP&) = delete;
    ~QRT3DIndexedLineGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override; ///< as a plain line, which it is from then on
    void UnStream(QRTStreamer&) override {}
    void Draw(QRTRender& render) override;

    // Storage on the graphics card, for the kind that has some
    static constexpr unsigned NoStorage = 0x7FFFFFFF; ///< 0 means the same
    virtual void SetStorageIDVBO(unsigned) {}
    virtual unsigned GetStorageIDVBO() const { return NoStorage; }
    virtual void SetStorageIDIBO(unsigned) {}
    virtual unsigned GetStorageIDIBO() const { return NoStorage; }
    virtual int StorageIDVBOisValid() const { return 0; }
    virtual int StorageIDIBOisValid() const { return 0; }

    void GetVertices(float*& vertices, unsigned& count) const;
    void GetIndices(void*& indices, unsigned& count, unsigned char& vertexNumbers,
                    unsigned char& width) const; ///< always 2: of 32 bits
    int GetLineType() const { return _marks.lineType; }

protected:
    bool HasVertices() const { return _vertices; }
    bool HasIndices() const { return _indices; }
    void DropVertices(); ///< the counts stay
    void DropIndices();

private:
    struct Marks
    {
        std::uint8_t lineType : 2 = 0;
        std::uint8_t owner : 2 = Caller;
        std::uint8_t vertexNumbers : 1 = 0;
    };

    float* _vertices = nullptr;
    unsigned* _indices = nullptr; // own
    unsigned _vertexCount = 0, _indexCount = 0;
    Marks _marks;
};
