#pragma once

#include "reps3d/QRTRoundRep.h"

/// A tube along a curve. Give it a body for each sag, then a line that is seen from afar, and its bounds. The sag tells how far the
/// faces may lie beside the true surface:
///
///     auto* const pipe = new QRT3DCurvedPipeRep(radius, sag);
///     const int last = pipe->GetNbSags() - 1;
///     for (int i = 0; i < last; ++i)
///         pipe->AddLOD(i, MakeTube(pipe->GetSag(i)));
///     pipe->AddLOD(last, new QRT3DLineGP(spine, points, 1, QRT3DLineGP::Polyline));
///     pipe->SetBoundingElement(QRT3DBoundingSphere(middle, reach, 0));
///
/// Where a body is missing, the pipe isn't seen from the distance at which that would be shown.
class QRT3DCurvedPipeRep : public QRTRoundRep
{
    QRTDeclareClass(QRT3DCurvedPipeRep, QRT3DRep)
    friend class QRTDmuAccess;

public:
    QRT3DCurvedPipeRep() = default; ///< has no bodies yet
    QRT3DCurvedPipeRep(float radius, float sag) { ComputeSag(sag, radius); }
    static QRT3DCurvedPipeRep* CreateRep() { return new QRT3DCurvedPipeRep; }
    static QRT3DCurvedPipeRep* CreateRep(float radius, float sag) { return new QRT3DCurvedPipeRep(radius, sag); }

    QRTGraphicPrimitive* GeomCurvedPipe() const { return GetLevel(0); } ///< the finest body
    int GetNbSags() const { return GetLevelCount(); }
    float GetSag(int i) const { return 0 <= i && i < GetLevelCount() ? GetSags()[i] : 0; }
    void AddLOD(int index, QRTGraphicPrimitive* gp); ///< takes it over. An index that doesn't exist changes nothing

protected:
    std::array<Ring, 2> GetEnds(QRTGraphicPrimitive& body) const override;
    std::unique_ptr<QRTOutlineBuilder> MakeOutlineBuilder() const override;
    unsigned GetTypeOfHiddenPath() const override { return 0; }
};
