#pragma once

#include "hlr/bodies/LeafReader.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"

namespace QRTInternal {

/// Tells how much there is to compute for a rep without looking at it: the corners of its triangles, more or less.
class SurfaceSize : public LeafReader
{
public:
    explicit SurfaceSize(const QRTSupport& support) : LeafReader(support) {}

    std::size_t Get(QRTRep& rep)
    {
        _size = 1;
        rep.Draw(*this, 1);
        return _size;
    }

    void Draw3DFace(QRT3DFaceGP& face) override
    {
        if (const auto* const packed = face.GetCompactFace())
            _size += packed->GetNVert();
    }
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override { Draw3DFace(face); }
    void DrawQRTViz3DFace(QRTViz3DFace* face) override { _size += face ? face->GetNVert() : 0; }

private:
    std::size_t _size = 0;
};

} // namespace QRTInternal
