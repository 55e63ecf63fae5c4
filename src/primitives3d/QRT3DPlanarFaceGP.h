/*
 * Narrows the general face to one that has a single normal, and overrides how it is tagged in
 * streams and drawn. Index lists, vertices and texture coordinates are handled by the base class.
 */
#pragma once

#include "primitives3d/QRT3DFaceGP.h"

/// A flat face with one normal. It can't be seen from behind.
class QRT3DPlanarFaceGP : public QRT3DFaceGP
{
    QRTDeclareClass(QRT3DPlanarFaceGP, QRT3DFaceGP)
    friend class QRTDmuAccess;

public:
    using QRT3DFaceGP::IsAKindOf;

    QRT3DPlanarFaceGP() = default;
    // The 3 behind the normal is its number of floats, so one normal serves the whole face,
    // however many vertices there are.
    QRT3DPlanarFaceGP(const float* vertices, int nbVertexCoords, const float* normal, const int* triangles,
                      int nbTriangles, const int* strips, int nbStrips, const int* stripLengths, const int* fans,
                      int nbFans, const int* fanLengths, const float* textureCoordinates, int textureDimension,
                      char allocMode, float scale = 1)
        : QRT3DFaceGP(vertices, nbVertexCoords, normal, 3, triangles, nbTriangles, strips, nbStrips, stripLengths, fans,
                      nbFans, fanLengths, textureCoordinates, textureDimension, allocMode, nullptr, scale)
    {}

    void Stream(QRTStreamer& streamer, int withTag) override;
    void Draw(QRTRender& render) override;
};
