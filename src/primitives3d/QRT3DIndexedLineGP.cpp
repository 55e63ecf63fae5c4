/*
 * Holds lines whose vertices are shared through an index list. The indices are copied here each
 * time, while the vertices are borrowed, copied or taken over as the owner mark says. Both
 * constructors set the index count from what Copy returned, so a failed copy gives an empty list
 * and not a count without an array. For drawing the object itself goes to the render, and for
 * streaming the indices are resolved and written out as a plain QRT3DLineGP.
 */
#include "primitives3d/QRT3DIndexedLineGP.h"

#include "foundation/QRTRender.h"

#include <algorithm>
#include <limits>
#include <new>

namespace {

constexpr std::size_t MostNumbers = std::numeric_limits<int>::max(); // what is more was negative

template <class T>
T* Copy(const T* values, std::size_t count) ///< null: there is no memory
{
    // A count of -1 arrives as 4,294,967,295, which is above 2,147,483,647, so the answer is null
    // and nothing is read from `values`.
    if (count > MostNumbers)
        return nullptr;
    T* const copy = count ? new (std::nothrow) T[count] : nullptr;
    if (copy)
        std::copy_n(values, count, copy);
    return copy;
}

} // namespace

QRT3DIndexedLineGP::QRT3DIndexedLineGP(const float* vertices, unsigned nbVertices, unsigned nbIndices,
                                       const unsigned* indices, unsigned char vertexNumbers, int lineType, int copy)
    : _vertices(const_cast<float*>(vertices)),
      _indices(Copy(indices, nbIndices)),
      _vertexCount(nbVertices),
      _indexCount(_indices ? nbIndices : 0)
{
    _marks.lineType = lineType;
    // Only the lowest bit counts, as the mark is one bit wide: 1 and 3 mean numbers, 0 and 2 mean
    // places.
    _marks.vertexNumbers = vertexNumbers & 1;
    _marks.owner = copy;
    if (!(copy & Copied))
        return;
    _vertices = Copy(vertices, 3 * std::size_t{nbVertices});
    if (!_vertices) {
        _marks.owner = Caller;
        _vertexCount = 0;
    }
}

// An array that was taken over is copied like an own one, so each object deletes its own; a
// borrowed one is shared. The null checks matter after DropVertices or DropIndices, which leave
// the old counts. The counts can look at the new pointers because these are declared first.
QRT3DIndexedLineGP::QRT3DIndexedLineGP(const QRT3DIndexedLineGP& other)
    : QRTGraphicPrimitive(other),
      _vertices(other._marks.owner ? Copy(other._vertices, other._vertices ? 3 * std::size_t{other._vertexCount} : 0)
                                   : other._vertices),
      _indices(Copy(other._indices, other._indices ? other._indexCount : 0)),
      _vertexCount(_vertices ? other._vertexCount : 0),
      _indexCount(_indices ? other._indexCount : 0),
      _marks(other._marks)
{}

QRT3DIndexedLineGP::~QRT3DIndexedLineGP()
{
    DropVertices();
    DropIndices();
}

void QRT3DIndexedLineGP::DropVertices()
{
    if (_marks.owner)
        delete[] _vertices;
    _vertices = nullptr;
}

void QRT3DIndexedLineGP::DropIndices()
{
    delete[] _indices;
    _indices = nullptr;
}

void QRT3DIndexedLineGP::GetVertices(float*& vertices, unsigned& count) const
{
    vertices = _vertices;
    count = _vertexCount;
}

void QRT3DIndexedLineGP::GetIndices(void*& indices, unsigned& count, unsigned char& vertexNumbers,
                                    unsigned char& width) const
{
    constexpr unsigned char Of32Bits = 2;
    indices = _indices;
    count = _indexCount;
    vertexNumbers = _marks.vertexNumbers;
    width = Of32Bits;
}

void QRT3DIndexedLineGP::Draw(QRTRender& render)
{
    render.Draw3DIndexedLine(*this);
}

void QRT3DIndexedLineGP::Stream(QRTStreamer& streamer, int withTag)
{
    std::vector<float> points;
    if (_vertices && _indices)
        for (unsigned i = 0; i < _indexCount; ++i) {
            // With index 4 the point starts at float 12 if indices are vertex numbers, and at
            // float 4 if they are places.
            const float* const vertex = _vertices + (_marks.vertexNumbers ? 3 * std::size_t{_indices[i]} : _indices[i]);
            points.insert(points.end(), vertex, vertex + 3);
        }
    // The line only borrows the points, which is enough as both end with this call. Without
    // vertices or indices it is written with no points.
    QRT3DLineGP line(points.data(), static_cast<int>(points.size() / 3), 0, _marks.lineType);
    line.Stream(streamer, withTag);
}
