#pragma once

#include "mathematics/QRTMathVector.h"
#include "tessellation/QRTRefinementEngine.h"
#include "tessellation/RefinementPatterns.h"

#include <vector>

namespace QRTInternal {

/// Each piece is judged by how far its curve or surface bends away from it on the screen, at each end of each side. So two
/// triangles cut a common side alike, and no gap opens between them.
class DefaultRefinementEngine : public QRTRefinementEngine
{
public:
    HRESULT RefineLine(QRTVizUV3DLine* line) override;
    HRESULT RefineEdge(QRTVizUV3DEdge* edge, QRTVizVertexBuffer* buffer) override;
    HRESULT RefineFace(QRTVizUV3DFace* face, QRTVizVertexBuffer* buffer) override;

private:
    class Judge;
    struct Side;
    class FaceWork;
    struct BorderTangent // of the border at a vertex, on the way to the next one
    {
        QRTMathVectorf tangent;
        std::uint32_t towards, next; // the number of another one at the same vertex, from 1 on
    };

    HRESULT RefineCurve(const float* points, const float* tangents);
    void ReadBorder(const QRTVizUV3DFace& face, QRTVizVertexBuffer* buffer);
    const float* FindBorderTangent(std::uint32_t vertex, std::uint32_t towards) const;
    void ForgetBorder();

    // Work room, which is kept between calls
    std::vector<std::uint32_t> _numbers; // of the vertices of the face or edge, in its order
    std::vector<std::uint32_t> _kept;    // of the pieces that stay as they are
    std::vector<float> _tangents;
    std::vector<std::uint32_t> _borderOfVertex; // the first of its tangents; 0: none
    std::vector<BorderTangent> _border;
    std::vector<float> _vertices, _normals, _textures; // of one refined piece
};

} // namespace QRTInternal
