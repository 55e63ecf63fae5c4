/*
 * Shows a box as marks and polylines within one custom rep, which becomes a child of this bag.
 * Both constructors go through ShowSphere, which derives the sizes of a cube for CreateBox. The
 * one with a path then sets a matrix, so that the cube stands where the measured rep stands.
 */
#include "reps3d/QRT3DBoundingBoxRep.h"

#include "foundation/QRTRepPath.h"
#include "primitives3d/QRT3DMarkerGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps3d/QRT3DCustomRep.h"

#include <numbers>

QRT3DBoundingBoxRep::QRT3DBoundingBoxRep(QRT3DBoundingSphere* sphere)
{
    if (sphere)
        ShowSphere(*sphere);
}

QRT3DBoundingBoxRep::QRT3DBoundingBoxRep(QRT3DRep* rep, QRTRepPath* path)
{
    if (!rep)
        return;
    const QRT3DBoundingSphere& sphere = rep->GetBoundingElement();
    ShowSphere(sphere);
    if (!path || !sphere.HasFinitePart())
        return;
    QRT4x4Matrix place;
    // The walk goes from the leaf upwards, so the matrix of the innermost bag comes first and
    // those further up are multiplied on in turn. Another order would place the box elsewhere.
    path->InitToLeafRep();
    path->NextFatherRep(); // the leaf itself
    while (QRTRep* const above = path->NextFatherRep())
        if (above->IsAKindOf(QRT3DBagRep::MetaObject()))
            if (const QRT4x4Matrix* const matrix = static_cast<QRT3DBagRep*>(above)->GetMatrix())
                place *= *matrix;
    SetMatrix(place);
}

/// When the bag ended with its children, or somebody took the box out, there is nothing left to end.
QRT3DBoundingBoxRep::~QRT3DBoundingBoxRep()
{
    if (_box && GetChildren()->Contains(_box))
        _box->Destroy();
}

void QRT3DBoundingBoxRep::ShowSphere(const QRT3DBoundingSphere& sphere)
{
    if (!sphere.HasFinitePart()) {
        // The bag takes over such bounds although it shows nothing.
        SetBoundingElement(sphere);
        return;
    }
    QRTMathPointf centre = sphere.GetCenter();
    const float size = 2 * sphere.GetRadius();
    CreateBox(centre, size, size, size);
    // The corners of the cube lie outside the sphere. A radius of 2 gives sides of 4 and corners
    // at 2 * sqrt(3), about 3.46, from the centre.
    SetBoundingElement(QRT3DBoundingSphere(centre, sphere.GetRadius() * std::numbers::sqrt3_v<float>, 0));
}

void QRT3DBoundingBoxRep::CreateBox(QRTMathPointf& centre, float sizeX, float sizeY, float sizeZ)
{
    constexpr auto Corner = static_cast<QRTSymbolType>(6);
    constexpr unsigned Thickness = 3, CornerColor = 20, LineColor = 100;
    constexpr int Around[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
    float rings[2][5][3]; // the last corner is the first one again
    for (int level = 0; level < 2; ++level)
        for (int i = 0; i < 5; ++i) {
            rings[level][i][0] = centre.x + Around[i][0] * sizeX / 2;
            rings[level][i][1] = centre.y + Around[i][1] * sizeY / 2;
            rings[level][i][2] = centre.z + (level ? sizeZ : -sizeZ) / 2;
        }

    QRTGraphicAttributeSet look;
    look.SetPickMode(1);
    look.SetThickness(Thickness);
    look.SetColor(CornerColor);
    _box = new QRT3DCustomRep;
    // Four marks for each ring, as the fifth point would put a second one on the first corner.
    for (const auto& ring : rings)
        for (int i = 0; i < 4; ++i)
            _box->AddGP(new QRT3DMarkerGP(ring[i], 1, Corner, 1), look);
    look.SetColor(LineColor);
    _box->AddGP(new QRT3DPolylineGP(rings[0][0], 5, 1), look);
    // The upright edges join corners with the same index in both rings.
    for (int i = 0; i < 4; ++i) {
        float edge[2][3];
        std::copy_n(rings[0][i], 3, edge[0]);
        std::copy_n(rings[1][i], 3, edge[1]);
        _box->AddGP(new QRT3DPolylineGP(edge[0], 2, 1), look);
    }
    _box->AddGP(new QRT3DPolylineGP(rings[1][0], 5, 1), look);
    _box->SetPickMode(1);
    _box->SetBoundingElement(
        QRT3DBoundingSphere(centre, std::hypot(sizeX, sizeY, sizeZ) / 2, 0)); // else it were everywhere
    AddChild(*_box);
    SetPickMode(1);
}
