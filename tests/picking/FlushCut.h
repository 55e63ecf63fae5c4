#pragma once

#include "opengl/Boxes.h"
#include "picking/PickedView.h"

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "tessellation/QRTSurfacicRep.h"

/// Cuts whose plane a face of a part lies in.
namespace FlushCut {

constexpr float Shoulder = 2; ///< the height of the step's

/// A box and a narrow one through it that is twice as high, with their edges.
inline QRT3DRep* MakeStep(bool isInsideOut)
{
    QRTSurfacicRep* const step = QRTSurfacicRep::CreateRep();
    for (const QRTMathVectorf& size : {QRTMathVectorf(1, 1, 1), QRTMathVectorf(0.2f, 0.9f, 2)}) {
        auto* const box = static_cast<QRT3DCustomRep*>(Boxes::MakeBoxByNormals(isInsideOut, size));
        for (int i = 0; i < 6; ++i) {
            auto* const face = new QRT3DFaceGP(*static_cast<QRT3DFaceGP*>(box->GetGP(i)));
            step->AddGeomFace(face, new QRTGraphicAttributeSet(Boxes::faceLook));
            int border[] = {0, 3, 9, 6, 0};
            step->AddGeomEdge(new QRT3DEdgeGP(face, nullptr, border, 5));
        }
        box->Destroy();
    }
    step->SetGeomEdgesAttribut(Boxes::edgeLook);
    step->SetBoundingElement(QRT3DBoundingSphere({}, 8, 0));
    return step;
}

enum By { ByFilter, BySection, ByView };

/// `way`: up or down, to what stays. The view's plane goes with it.
inline void Add(By by, float height, float way, QRT3DFilterBagRep& scene, PickedView& view)
{
    const float point[] = {0, 0, height}, kept[] = {0, 0, way}, line[] = {-1, 0, height, 1, 0, height};
    const int unused = 0;
    if (by == ByView) {
        const QRT4x4Matrix* const toWorld = scene.GetMatrix();
        const QRTMathPointf inWorld = toWorld ? *toWorld * QRTMathPointf(point) : QRTMathPointf(point);
        return view.support.AddClippingPlane(1, inWorld.Data(), kept, 0);
    }
    if (by == ByFilter) {
        const auto planes = QRTRef<QRTVisFilter>::Take(QRTVisClippingFilter::Create(1, point, kept, &unused));
        scene.AddFilter(planes.Get());
        return;
    }
    const auto profile =
        QRTRef<QRTVisClippingProfile>::Take(QRTVisClippingProfile::Create({}, {0, 1, 0}, static_cast<int>(way)));
    profile->SetPolygon(2, line);
    const auto section = QRTRef<QRTVisClippingSectionsFilter>::Take(QRTVisClippingSectionsFilter::Create());
    section->AddClippingGeom(profile.Get());
    scene.AddFilter(section.Get());
}

} // namespace FlushCut
