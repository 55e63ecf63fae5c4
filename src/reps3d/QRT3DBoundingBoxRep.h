#pragma once

#include "reps3d/QRT3DBagRep.h"

class QRT3DCustomRep;

/// The cube round a sphere, or round that of another rep, as lines with a mark at each corner. A tight box has the sizes that
/// ComputeBoundingBoxFromRep measures, by CreateBox.
class QRT3DBoundingBoxRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DBoundingBoxRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRT3DBoundingBoxRep() = default;
    explicit QRT3DBoundingBoxRep(QRT3DBoundingSphere* sphere); ///< one without a finite size has no box
    QRT3DBoundingBoxRep(QRT3DRep* rep, QRTRepPath* path);      ///< placed by the bags above the path's leaf
    ~QRT3DBoundingBoxRep() override;
    static QRT3DBoundingBoxRep* CreateRep() { return new QRT3DBoundingBoxRep; }
    static QRT3DBoundingBoxRep* CreateRep(QRT3DBoundingSphere* sphere) { return new QRT3DBoundingBoxRep(sphere); }
    static QRT3DBoundingBoxRep* CreateRep(QRT3DRep* rep, QRTRepPath* path)
    {
        return new QRT3DBoundingBoxRep(rep, path);
    }

    void CreateBox(QRTMathPointf& centre, float sizeX, float sizeY, float sizeZ);

private:
    void ShowSphere(const QRT3DBoundingSphere& sphere);

    QRT3DCustomRep* _box = nullptr;
};
