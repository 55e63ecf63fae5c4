#pragma once

#include "reps3d/QRT3DBagRep.h"

class QRT3DCustomRep;

/// A cube round a sphere, or round the bounding sphere of another rep. It has lines, and a mark at each corner. For a box that fits
/// tightly call CreateBox with the sizes that ComputeBoundingBoxFromRep measures.
class QRT3DBoundingBoxRep : public QRT3DBagRep
{
    QRTDeclareClass(QRT3DBoundingBoxRep, QRT3DBagRep)
    friend class QRTDmuAccess;

public:
    QRT3DBoundingBoxRep() = default;
    explicit QRT3DBoundingBoxRep(QRT3DBoundingSphere* sphere); ///< for a sphere without a finite size there is no box
    QRT3DBoundingBoxRep(QRT3DRep* rep, QRTRepPath* path);      ///< the path leads to the rep, and tells where it stands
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
