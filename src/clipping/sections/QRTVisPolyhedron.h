#pragma once

#include <atomic>

class QRTVisPolyhedronVertex;

/// A solid with flat faces, one of those into which sections divide space.
class QRTVisPolyhedron
{
public:
    QRTVisPolyhedron(const QRTVisPolyhedron&) = delete;
    QRTVisPolyhedron& operator=(const QRTVisPolyhedron&) = delete;

    virtual unsigned AddRef() { return ++_references; }
    virtual unsigned Release()
    {
        const unsigned count = --_references;
        if (count == 0)
            delete this;
        return count;
    }
    virtual int GetNumberOfVertices() const = 0;
    virtual double GetVolume() const = 0;
    virtual int BelongToPolyhedron(const QRTVisPolyhedronVertex* vertex) const = 0; ///< 0: it isn't one of the vertices

protected:
    QRTVisPolyhedron() = default;
    virtual ~QRTVisPolyhedron() = default;

private:
    std::atomic<unsigned> _references = 1;
};
