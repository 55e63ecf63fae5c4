#pragma once

#include "primitives3d/QRT3DFaceGP.h"

namespace QRTInternal {

/// A face that was cut finer for a view, with a normal for each corner of its triangles. Where some are cut finer than others, or
/// normals are a little off, they make steps that the surface doesn't have. So outlines ask how that turns.
class RefinedSurface : public QRT3DFaceGP
{
    QRTDeclareClass(RefinedSurface, QRT3DFaceGP)
public:
    using QRT3DFaceGP::QRT3DFaceGP;
};

} // namespace QRTInternal
