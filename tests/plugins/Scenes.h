/*
 * Builds scene trees for tests: a small solid body, one 3D tree and one 2D tree that mix many
 * kinds of rep, and a text that shows the shape of a tree. The builders return raw pointers, so a
 * caller has to hand the root to OwnRep or call Destroy itself. The 3D tree is put together bottom
 * up: the parts are made and filled first, then gathered under one root bag, which gets its own
 * matrix, colour and inheritance mode last. Describe walks a finished tree through GetChildren.
 */
#pragma once

#include "clipping/QRTVisClippingFilter.h"
#include "clipping/QRTVisLayerFilter.h"
#include "clipping/QRTVisPolygonalScissorFilter.h"
#include "primitives2d/QRT2DMarkerGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DPolylineGP.h"
#include "reps2d/QRT2DAnnotationTextRep.h"
#include "reps2d/QRT2DArcCircleRep.h"
#include "reps2d/QRT2DArrowSymbolRep.h"
#include "reps2d/QRT2DBagRep.h"
#include "reps2d/QRT2DCustomRep.h"
#include "reps2d/QRT2DLineRep.h"
#include "reps2d/QRT2DPerforatedPolygonRep.h"
#include "reps2d/QRT2DPointRep.h"
#include "reps2d/QRT2DPolygonRep.h"
#include "reps2d/QRT2DScissorBagRep.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DArcCircleRep.h"
#include "reps3d/QRT3DAxisRep.h"
#include "reps3d/QRT3DAxisSystemRep.h"
#include "reps3d/QRT3DBagRepWithToleranceScale.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCustomRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DFilterBagRepWithToleranceScale.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRT3DLodRep.h"
#include "reps3d/QRT3DPlanRep.h"
#include "reps3d/QRT3DPointRep.h"
#include "reps3d/QRT3DSemanticBagRep.h"
#include "reps3d/QRTMonoWireRep.h"
#include "reps3d/QRTVizVoxelRep.h"
#include "tessellation/Cylinder.h"
#include "tessellation/QRTVizSurfacicRepProxy.h"

#include <memory>
#include <string>

/* Deleter for OwnRep: a rep is given up through Destroy, where the default deleter of unique_ptr
   would use delete. */
struct DestroyRep
{
    void operator()(QRTRep* rep) const { rep->Destroy(); }
};
using OwnRep = std::unique_ptr<QRTRep, DestroyRep>;

/* Children are dereferenced without a check, so no pointer in the list may be null. An empty list
   gives an empty bag. */
inline QRT3DBagRep* MakeBag(std::initializer_list<QRTRep*> children)
{
    auto* const bag = QRT3DBagRep::CreateRep();
    for (QRTRep* const child : children)
        bag->AddChild(*child);
    return bag;
}

inline QRTSurfacicRep* MakeBody(int sideCount)
{
    auto* const body = MakeCylinder(sideCount, false);
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    /* The same look is set on each face by its index, since the attribute belongs to a face and
       not to the body as a whole. */
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, look);
    /* The centre lies on the z axis at half of Height, in the middle of the cylinder. */
    body->SetBoundingElement({{0, 0, Height / 2}, 15, 0});
    return body;
}

inline QRT3DBagRep* MakeEverything3D(float scale = 0.25f)
{
    const QRTMathPointf a{0, 0, 0}, b{10, 20, 30};
    QRT4x4Matrix place(QRTMathVectorf{1, 2, 3});
    /* Four points of x, y, z. The curve below takes all four, the wire only the first three. */
    float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 5, 5, 5};

    auto* const lod = QRT3DLodRep::CreateRep();
    lod->AddLod(QRT3DLineRep::CreateRep(a, b), 0.1f);
    lod->AddLod(MakeBag({QRT3DPointRep::CreateRep(b, QRTSymbolType{})}), 5);
    auto* const curve = QRT3DCurveRep::CreateRep();
    curve->AddWireframeLOD(0, new QRT3DPolylineGP(points, 4, 1), 0.5f);
    auto* const wire = QRTMonoWireRep::CreateRep();
    wire->AddGeomElt(QRTWireEdges, new QRT3DPolylineGP(points, 3, 1), new QRTGraphicAttributeSet);
    auto* const filtered = QRT3DFilterBagRepWithToleranceScale::CreateRep();
    /* One byte per layer number, and only layer 7 is switched on. */
    unsigned char shown[1024] = {};
    shown[7] = 1;
    auto* const filter = QRTVisLayerFilter::Create(shown, QRTLayersMerge);
    filtered->AddFilter(filter);
    /* Gives up the reference that came from Create, once the filter has been added. The local
       pointer is not used after this; the other two filters follow the same order. */
    filter->Release();
    /* The fence holds x, y pairs: (0, 0), (10, 0) and (0, 10), which matches the count of 3 passed
       with it. */
    const float point[] = {0, 0, 5}, normal[] = {0, 0, 1}, fence[] = {0, 0, 10, 0, 0, 10};
    const int value = 0;
    auto* const cut = QRTVisClippingFilter::Create(1, point, normal, &value);
    filtered->AddFilter(cut);
    cut->Release();
    auto* const scissor = QRTVisPolygonalScissorFilter::Create(3, fence, a, {1, 0, 0}, {0, 1, 0}, {});
    filtered->AddFilter(scissor);
    scissor->Release();
    filtered->SetToleranceScale(scale);
    auto* const scaled = QRT3DBagRepWithToleranceScale::CreateRep();
    scaled->SetToleranceScale(scale);
    scaled->AddChild(*QRT3DPlanRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}, 3));
    auto* const custom = QRT3DCustomRep::CreateRep(new QRT3DMarkerGP, {});
    custom->SetLayerNumber(12);
    custom->SetGeometricModelId(4711);
    auto* const proxy = QRTVizSurfacicRepProxy::CreateRep();
    auto* const source = MakeBody(12);
    proxy->BuildFrom(source, 1);
    /* The source only serves to build the proxy and never enters the tree, so nothing else would
       destroy it. */
    source->Destroy();

    auto* const places = MakeBag({});
    /* One body becomes the child of five bags, so the tree has a shared node: a walk from the root
       meets it five times. */
    auto* const shape = MakeBody(8);
    for (int i = 0; i < 5; ++i) {
        auto* const placed = MakeBag({shape});
        placed->SetMatrix(place);
        places->AddChild(*placed);
    }
    /* The count has to agree with the length of the masks array, here one byte with its lowest and
       highest bits set. */
    auto* const root = new _QRTVizVoxelLevel{.count = 1, .masks = new std::uint8_t[1]{0x81}};
    QRTVizPtrList<_QRTVizVoxelLevel> levels;
    levels.Append(root);

    QRT3DBagRep* const all = MakeBag({
        new QRTVizVoxelRep(a, 8, levels),
        places,
        lod,
        curve,
        wire,
        filtered,
        scaled,
        custom,
        proxy,
        MakeBody(16),
        QRT3DAxisRep::CreateRep(place, 10, 2),
        new QRT3DCylinderRep(a, b, 3),
        QRT3DArcEllipseRep::CreateRep(a, {0, 0, 1}, 5, 3, {1, 0, 0}, 0, 2, 0),
        QRT3DArcCircleRep::CreateRep(a, {0, 0, 1}, 5, {1, 0, 0}, 0, 2, 0),
        QRT3DAxisSystemRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
        QRT3DAxisSystemRep::CreateRep(a, {1, 0, 0}, {0, 1, 0}),
        QRT3DSemanticBagRep::CreateRep(QRT3DSemanticBagRep::Planes),
    });
    all->SetMatrix(place);
    all->SetColorRGBA(10, 20, 30, 255);
    all->SetInheritanceMode(4);
    return all;
}

inline QRT2DBagRep* MakeEverything2D()
{
    /* Seven x, y pairs: the first four are a square with sides of 10, the last three a triangle
       inside it. The sizes 4 and 3 split them for the perforated polygon, while the scissor and
       the plain polygon read only the square. */
    const float centre[] = {1, 2}, points[] = {0, 0, 10, 0, 10, 10, 0, 10, 2, 2, 8, 2, 5, 8};
    const int sizes[] = {4, 3};
    auto* const all = new QRT2DBagRep;
    auto* const scissor = new QRT2DScissorBagRep(4, points, 1);
    scissor->ActivateScissor(1);
    for (QRTRep* const child : std::initializer_list<QRTRep*>{
             scissor, new QRT2DPointRep({3, 4}, QRTSymbolType{}), new QRT2DLineRep({0, 0}, {5, 5}),
             new QRT2DArcCircleRep(centre, 5, 0, 2, 0, 0), new QRT2DArcEllipseRep(centre, 5, 3, 0, 2, 1, 0, 0),
             new QRT2DPolygonRep(points, 4, 1), new QRT2DPerforatedPolygonRep(2, sizes, points, 2),
             new QRT2DArrowSymbolRep(centre, points + 2, 4, 0.5f, QRTSymbolType{}, 0),
             new QRT2DCustomRep(new QRT2DMarkerGP, {})})
        all->AddChild(*child);
    all->SetMatrix(QRT3x3Matrix(QRTMathVector2Df{3, 4}));
    return all;
}

/* Gives the class name, followed by the children in brackets if GetChildren returns a list. Each
   child is followed by a space, so a bag A with leaves B and C reads "A(B C )". An empty list
   still gives "A()", a null one just "A". */
inline std::string Describe(QRTRep& rep)
{
    std::string text = rep.IsA();
    if (const auto* const children = rep.GetChildren()) {
        text += '(';
        for (QRTRep* const child : *children)
            text += Describe(*child) + ' ';
        text += ')';
    }
    return text;
}
