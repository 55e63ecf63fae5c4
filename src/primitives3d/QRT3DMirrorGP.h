/*
 * Adds a blurring level and a number of passes to a planar face and draws it through a render call
 * of its own. The geometry, its storage and its streaming stay with the base classes.
 */
#pragma once

#include "primitives3d/QRT3DPlanarFaceGP.h"

/// The surface of a mirror, which shows the scene before it, more or less sharply.
class QRT3DMirrorGP : public QRT3DPlanarFaceGP
{
    QRTDeclareClass(QRT3DMirrorGP, QRT3DPlanarFaceGP)
    friend class QRTDmuAccess;

public:
    using QRT3DPlanarFaceGP::IsAKindOf;

    QRT3DMirrorGP() = default;
    // The caller can't choose the allocation mode: CopiesAll is passed on, and the scale keeps its
    // default of 1.
    QRT3DMirrorGP(const float* vertices, int nbVertexCoords, const float* normal, const int* triangles, int nbTriangles,
                  const int* strips, int nbStrips, const int* stripLengths, const int* fans, int nbFans,
                  const int* fanLengths, const float* textureCoordinates, int textureDimension)
        : QRT3DPlanarFaceGP(vertices, nbVertexCoords, normal, triangles, nbTriangles, strips, nbStrips, stripLengths,
                            fans, nbFans, fanLengths, textureCoordinates, textureDimension, CopiesAll)
    {}

    void Draw(QRTRender& render) override;

    // Both values are stored as they come. Until this is called the level is 0 with one pass.
    void SetBlurring(float level, unsigned numPass)
    {
        _blurringLevel = level;
        _blurringPasses = numPass;
    }
    float GetBlurringLevel() const { return _blurringLevel; }
    unsigned GetBlurringNumPass() const { return _blurringPasses; }

private:
    static constexpr char CopiesAll = 1 | 4 | 16;

    float _blurringLevel = 0;
    unsigned _blurringPasses = 1;
};
