#pragma once

#include "foundation/QRTGraphicPrimitive.h"
#include "primitives3d/QRT3DLineGP.h"

#include <vector>

/// Lines in space that share their points: it has vertices, and indices of them.
class QRT3DIndexedLineGP : public QRTGraphicPrimitive
{
    QRTDeclareClass(QRT3DIndexedLineGP, QRTGraphicPrimitive)
    friend class QRTDmuAccess;

public:
    using QRTGraphicPrimitive::IsAKindOf;

    /// What it does with the vertices. Arrays that it takes over must come from new[].
    enum VertexOwner : int { Caller = 0, Copied = 1, TakenOver = 2 };

    QRT3DIndexedLineGP() = default;
    /// Copies the indices. They are numbers of vertices, or places among their floats. The line types are those of QRT3DLineGP.
    QRT3DIndexedLineGP(const float* vertices, unsigned nbVertices, unsigned nbIndices, const unsigned* indices,
                       unsigned char vertexNumbers, int lineType, int copy);
    QRT3DIndexedLineGP(const QRT3DIndexedLineGP& other);
    QRT3DIndexedLineGP& operator=(const QRT3DIndexedLineGP&) = delete;
    ~QRT3DIndexedLineGP() override;

    void Stream(QRTStreamer& streamer, int withTag) override; ///< writes a QRT3DLineGP, as which it comes back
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
