#pragma once

#include <atomic>

class QRTVisPolyhedronVertex;

/// A body of the partition, with plane faces.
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
    virtual int BelongToPolyhedron(const QRTVisPolyhedronVertex* vertex) const = 0; ///< 0: no

protected:
    QRTVisPolyhedron() = default;
    virtual ~QRTVisPolyhedron() = default;

private:
    std::atomic<unsigned> _references = 1;
};
