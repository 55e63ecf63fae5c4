/*
 * Provides a bounding shape's default answers, which describe no surface: the getters set their
 * outputs to null or 0, and the setters for texture coordinates and the vertex buffer do nothing.
 * Clear and ClearUV take back the variables that Get and GetUV filled, and delete arrays only
 * where `allocated` is set. SetBox fits the box to points; the record holds that box and the
 * sphere.
 */
#include "primitives3d/QRT3DBoundingGP.h"

#include "basics/QRTVizMetaClass.h"
#include "geometry/BoxRound.h"
#include "geometry/CreateBoundingSphere.h"
#include "mathematics/QRTMathPoint.h"
#include "streams/QRTStreamer.h"

#include <limits>

namespace {

// Gives each output the empty value of its own type, null for pointers and 0 for numbers. Each
// argument is written to, so none may be null.
template <class... Outputs>
void ClearAll(Outputs*... outputs)
{
    ((*outputs = Outputs{}), ...);
}

} // namespace

const QRTVizMetaClass& QRT3DBoundingGP::MetaClass() const
{
    return QRTVizMetaBounding;
}

const char* QRT3DBoundingGP::VizIsA() const
{
    return "QRT3DBoundingGP";
}

void QRT3DBoundingGP::Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                          int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths,
                          int** fans, int* nbFans, int** fanLengths)
{
    // This sets `allocated` to 0 as well, so a Clear that follows returns at once.
    ClearAll(allocated, vertices, nbVertexCoords, normals, nbNormalCoords, triangles, nbTriangles, strips, nbStrips,
             stripLengths, fans, nbFans, fanLengths);
}

void QRT3DBoundingGP::GetUV(int* allocated, float** uv, int* count)
{
    ClearAll(allocated, uv, count);
}

void QRT3DBoundingGP::GetVertices(int* allocated, float** vertices, int* count)
{
    ClearAll(allocated, vertices, count);
}

void QRT3DBoundingGP::GetTextureCoordinates(float** coordinates, int* dimension) const
{
    ClearAll(coordinates, dimension);
}

void QRT3DBoundingGP::GetTextureCoordinates(float** coordinates) const
{
    *coordinates = nullptr;
}

void QRT3DBoundingGP::SetTextureCoordinates(float*, int) {}
void QRT3DBoundingGP::SetVertexBuffer(QRTVizVertexBuffer*) {}

void QRT3DBoundingGP::Clear(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                            int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths,
                            int** fans, int* nbFans, int** fanLengths) const
{
    // Without this mark the arrays don't belong to the caller and must stay.
    if (!*allocated)
        return;
    // The count decides whether an array is deleted, so it must still be the one that came with
    // the array. Pointers are not reset: a second call with the same variables would delete them
    // twice.
    if (*nbVertexCoords)
        delete[] * vertices;
    if (*nbNormalCoords)
        delete[] * normals;
    if (*nbTriangles)
        delete[] * triangles;
    // One count stands for two arrays here, the indices and the lengths.
    if (*nbStrips) {
        delete[] * strips;
        delete[] * stripLengths;
    }
    if (*nbFans) {
        delete[] * fans;
        delete[] * fanLengths;
    }
}

void QRT3DBoundingGP::ClearUV(int* allocated, float** uv, int* count) const
{
    if (*allocated && *count)
        delete[] * uv;
}

void QRT3DBoundingGP::SetBox(const float* points, int count)
{
    QRTInternal::BoxRound<QRTMathPointf> box;
    // The count is of floats, not points: 7 gives the points at 0 and 3, and the last float is
    // ignored.
    for (int i = 0; i + 3 <= count; i += 3)
        if (QRTInternal::HasPlace(points + i))
            box.Add(QRTMathPointf(points + i));
    for (int axis = 0; axis < 3; ++axis) {
        // Dimensions are half lengths: from 2 to 10 the centre is 6 and the dimension 4. Without a
        // usable point both are 0. The sphere is left alone.
        _bounds.boxCenter[axis] = box.IsEmpty() ? 0 : (box.high[axis] + box.low[axis]) / 2;
        _bounds.boxDimensions[axis] = box.IsEmpty() ? 0 : (box.high[axis] - box.low[axis]) / 2;
    }
}

void QRT3DBoundingGP::Stream(QRTStreamer& streamer, int)
{
    // No tag is written here, whatever the second argument says.
    QRTGraphicPrimitive::Stream(streamer, 0);
    streamer.WriteFloat(_bounds.boxCenter, 3);
    streamer.WriteFloat(_bounds.boxDimensions, 3);
    streamer.WriteFloat(_bounds.sphereCenter, 3);
    streamer.WriteFloat(_bounds.sphereRadius);
}

void QRT3DBoundingGP::UnStream(QRTStreamer& streamer)
{
    QRTGraphicPrimitive::UnStream(streamer);
    // The order is that of Stream: box, then sphere.
    streamer.ReadFloat(_bounds.boxCenter, 3);
    streamer.ReadFloat(_bounds.boxDimensions, 3);
    streamer.ReadFloat(_bounds.sphereCenter, 3);
    streamer.ReadFloat(_bounds.sphereRadius);
}
