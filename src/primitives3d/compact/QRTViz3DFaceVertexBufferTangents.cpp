/*
 * Computes a tangent and a binormal for each corner of a face's triangles, strips and fans, from
 * the way its texture coordinates change along the sides. ComputeTangentBinormal gets the index
 * lists from the face and feeds them to TangentFrames, which writes into the buffer's tangent
 * array. Nothing is averaged: where triangles share a vertex, the last corner written wins. As the
 * current frame also carries over to corners without a usable texture, the order of the lists
 * affects the result.
 */
#include "mathematics/QRTMathVector.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

constexpr float Smallest = 1e-5f; // lengths and determinants up to here count as 0

// The second argument comes back unchanged for a tiny vector, which avoids a division by nearly 0.
QRTMathVectorf Normalised(const QRTMathVectorf& vector, const QRTMathVectorf& ifTiny)
{
    const float length = vector.Length();
    return length > Smallest ? vector / length : ifTiny;
}

/// The frames of a face's vertices, one corner of a triangle after the other. A corner whose texture does not vary keeps
/// the frame of the one before it.
class TangentFrames
{
public:
    TangentFrames(const float* vertices, const float* normals, const float* faceNormal, const float* textures,
                  float* tangents, float* binormals)
        : _vertices(vertices),
          _normals(normals),
          _faceNormal(faceNormal),
          _textures(textures),
          _tangents(tangents),
          _binormals(binormals)
    {}

    void AddTriangle(unsigned a, unsigned b, unsigned c)
    {
        AddCorner(a, b, c);
        AddCorner(b, c, a);
        AddCorner(c, a, b);
    }

    /// Indices are places, which are the same for positions, normals, textures and frames.
    void AddCorner(unsigned corner, unsigned next, unsigned last)
    {
        // Places count floats, so vertex 2 is place 6. This works for textures because the buffer
        // stores three floats for each vertex, though only the first two are used here.
        const float* const t = _textures + corner;
        const float* const tNext = _textures + next;
        const float* const tLast = _textures + last;
        const float u1 = tNext[0] - t[0], v1 = tNext[1] - t[1];
        const float u2 = tLast[0] - t[0], v2 = tLast[1] - t[1];
        const float determinant = u1 * v2 - u2 * v1;
        if (std::abs(determinant) > Smallest) {
            const QRTMathVectorf point(_vertices + corner);
            const QRTMathVectorf side1 = QRTMathVectorf(_vertices + next) - point;
            const QRTMathVectorf side2 = QRTMathVectorf(_vertices + last) - point;
            // Solves side1 = u1 T + v1 B and side2 = u2 T + v2 B. With texture steps (2, 0) and
            // (0, 1) the determinant is 2, T is side1 / 2 and B is side2.
            _tangent = (side1 * v2 - side2 * v1) / determinant;
            _binormal = (side2 * u1 - side1 * u2) / determinant;
        }
        _tangent = Normalised(_tangent, _tangent);
        _binormal = Normalised(_binormal, _binormal);
        // The tangent vanishes, for example, when all three points coincide while their texture
        // coordinates differ.
        if (std::max({std::abs(_tangent.x), std::abs(_tangent.y), std::abs(_tangent.z)}) < Smallest)
            SetFrameOf(corner);
        std::copy_n(_tangent.Data(), 3, _tangents + corner);
        std::copy_n(_binormal.Data(), 3, _binormals + corner);
    }

private:
    /// Any frame that goes with the normal.
    void SetFrameOf(unsigned corner)
    {
        const QRTMathVectorf none;
        const float* const normal = _faceNormal ? _faceNormal : _normals ? _normals + corner : none.Data();
        const QRTMathVectorf unit = Normalised(QRTMathVectorf(normal), none);
        // The axis furthest from the normal keeps the cross product well away from 0. Normal (0,
        // 0, 1) picks y, which gives tangent (-1, 0, 0) and binormal (0, -1, 0).
        int smallest = std::abs(unit.x) < std::abs(unit.y) ? 0 : 1;
        if (std::abs(unit.z) < std::abs(unit[smallest]))
            smallest = 2;
        QRTMathVectorf axis;
        axis[smallest] = 1;
        _tangent = Normalised(unit ^ axis, none);
        _binormal = Normalised(unit ^ _tangent, none);
    }

    const float *_vertices, *_normals, *_faceNormal, *_textures;
    float *_tangents, *_binormals;
    QRTMathVectorf _tangent{1, 0, 0}, _binormal{0, 1, 0};
};

} // namespace

HRESULT QRTViz3DFaceVertexBuffer::ComputeTangentBinormal(QRTViz3DFace* face)
{
    if (!HasTextures() || !HasVertices() || !face)
        return S_OK;
    // Tangents that are already there are overwritten in place, even if they are the caller's. New
    // ones belong to the buffer whatever its mode.
    if (!HasTangents()) {
        float* const tangents = NewArray(Tangents);
        if (!tangents)
            return E_FAIL;
        Set(Tangents, tangents, true);
    }
    void *triangles, *strips, *fans;
    unsigned triangleCount, stripCount, fanCount, indexType;
    unsigned *stripLengths, *fanLengths;
    face->Get(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, indexType, 1);

    TangentFrames frames(GetVertices(), GetNormals(), face->GetNormal(), GetTextures(), GetTangents(), GetBinormals());
    const PackedIndices corners(triangles, indexType, std::size_t{3} * triangleCount);
    for (std::size_t i = 0; i < std::size_t{3} * triangleCount; i += 3)
        frames.AddTriangle(corners.Get(i), corners.Get(i + 1), corners.Get(i + 2));

    // Every second triangle of a strip has all of its vertices but the last one in its neighbours.
    std::size_t first = 0;
    for (unsigned s = 0; s < stripCount; first += stripLengths[s++]) {
        // Indices are counted from the start of the first strip, so the view has to reach to the
        // end of this one.
        const PackedIndices strip(strips, indexType, first + stripLengths[s]);
        for (unsigned i = 0; i + 2 < stripLengths[s]; i += 2) {
            const std::size_t at = first + i;
            frames.AddTriangle(strip.Get(at), strip.Get(at + 1), strip.Get(at + 2));
            // An even length leaves the last vertex over: 6 vertices give triangles 0 1 2 and 2 3
            // 4, then corner 5 alone. With 5 vertices nothing is left.
            if (i + 4 == stripLengths[s])
                frames.AddCorner(strip.Get(at + 3), strip.Get(at + 2), strip.Get(at + 1));
        }
    }
    first = 0;
    for (unsigned f = 0; f < fanCount; first += fanLengths[f++]) {
        const PackedIndices fan(fans, indexType, first + fanLengths[f]);
        // A fan of 5 gives 0 1 2, 0 2 3 and 0 3 4. Fewer than 3 vertices give nothing.
        for (unsigned i = 1; i + 1 < fanLengths[f]; ++i)
            frames.AddTriangle(fan.Get(first), fan.Get(first + i), fan.Get(first + i + 1));
    }
    return S_OK;
}
