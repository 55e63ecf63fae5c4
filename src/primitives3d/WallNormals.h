#pragma once

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"
#include "primitives3d/compact/PackedIndices.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>

namespace QRTInternal {

/// What the normals of a surface say of its triangles. All three corners are asked: at a sharp edge the normal of one may lie
/// in the triangle, and point to either side.
class WallNormals
{
public:
    WallNormals(const float* ofAll, const float* normals, unsigned normalFloats)
        : _ofAll(ofAll), _normals(normals), _count(normals ? normalFloats : 0)
    {}
    WallNormals(const QRTViz3DFace& face, const QRTVizVertexBuffer& buffer)
        : WallNormals(face.GetNormal(), buffer.GetNormals(), FloatsOfVertex * buffer.GetNumberOfNormals())
    {}

    /// Of any length; 0 where they tell nothing.
    QRTMathVectorf GetOutwards(unsigned i, unsigned j, unsigned k) const
    {
        if (_ofAll)
            return QRTMathVectorf(_ofAll);
        return std::max({i, j, k}) < _count
                   ? QRTMathVectorf(_normals + i) + QRTMathVectorf(_normals + j) + QRTMathVectorf(_normals + k)
                   : QRTMathVectorf();
    }
    /// `area`: the normal of the triangle, as it turns.
    bool PointAgainst(const QRTMathVector& area, unsigned i, unsigned j, unsigned k) const
    {
        return area * QRTMathVector(GetOutwards(i, j, k)) < 0;
    }

private:
    const float *_ofAll, *_normals;
    unsigned _count; // of floats
};

} // namespace QRTInternal
