// Whatever a host puts into a scene is there again once it was saved and read: the same picture, bounds and hits.

#include "Scenes.h"
#include "card/QRTDriver.h"
#include "clipping/QRTVis2DModeFilter.h"
#include "clipping/QRTVisClippingProfile.h"
#include "clipping/QRTVisClippingSectionsFilter.h"
#include "clipping/QRTVisClippingTrihedron.h"
#include "files/QRTReadVrx.h"
#include "files/QRTSceneServices.h"
#include "files/QRTVizUVRStreamOptions.h"
#include "files/QRTVizXMLStreamOptions.h"
#include "files/QRTWriteVrx.h"
#include "files/QRTXMLServices.h"
#include "images/QRTPixelImage.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/HeldMaterial.h"
#include "looks/Inheritance.h"
#include "looks/QRTColorMap.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/QRTMappingOperator.h"
#include "looks/ViewModes.h"
#include "picking/QRTPickPathList.h"
#include "picking/QRTPickingRender.h"
#include "primitives2d/QRT2DBitmapGP.h"
#include "primitives2d/QRT2DGeometricTextGP.h"
#include "primitives2d/QRT2DQuadStripGP.h"
#include "primitives3d/QRT3DAnnotationTextGP.h"
#include "primitives3d/QRT3DArcCircleGP.h"
#include "primitives3d/QRT3DArrowGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFixedArrowGP.h"
#include "primitives3d/QRT3DImagePixelGP.h"
#include "primitives3d/QRT3DLightSourceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizOptimizedVertexBuffer.h"
#include "primitives3d/compact/QRTVizSimplePrimitiveSet.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTDrawRender.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DFilterBagRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRT3DScalePlaneRep.h"
#include "reps3d/QRTGroundRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "support/QRTSupport.h"
#include "system/QRTRef.h"
#include "system/QRTUnicodeString.h"
#include "tessellation/QRTVizUVServices.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "xml/QRTLightXml.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <functional>
#include <limits>
#include <numeric>
#include <string>
#include <thread>
#include <vector>

namespace {

// Width and height of all pictures. Pick needs a multiple of its step of 12, and 96 gives it 8
// places a side.
constexpr int Side = 96;
constexpr auto Plain = QRTGraphicAttributeSet::PlainType, Line = QRTGraphicAttributeSet::LineType,
               Solid = QRTGraphicAttributeSet::SolidType;

// The colour is set to DirectColor as well as to RGBA values, since otherwise it would be an entry
// of the colour map; a row below uses entry 7 in that way.
QRTGraphicAttributeSet MakeLook(unsigned type)
{
    QRTGraphicAttributeSet look;
    look.SetType(type);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(200, 90, 40, 255);
    look.SetThickness(2);
    return look;
}

// The bounds are set by hand and are the same for every primitive: a sphere of radius 12 round the
// origin. A primitive for a new row should therefore lie about there, whatever its own extent.
QRTRep* MakePart(QRTGraphicPrimitive* primitive, unsigned type)
{
    auto* const part = QRT3DCustomRep::CreateRep(primitive, MakeLook(type));
    part->SetBoundingElement({{0, 0, 0}, 12, 30});
    return part;
}

// Each face gets its look explicitly, so its colour doesn't rest on a default. ExpectSame draws
// this very body as the picture from which others must differ; a change here alters that yardstick
// too.
QRTRep* MakeSolid()
{
    QRTSurfacicRep* const body = MakeBody(12);
    for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
        body->SetGeomFaceAttribut(i, MakeLook(Solid));
    return body;
}

// The element and its look are passed on as bare pointers and not deleted here, so callers hand
// over a new element and don't use it for a second body. The look is that of a line even where the
// element is a text.
QRTRep* MakeBodyWith(QRTGeomType type, QRTGraphicPrimitive* element)
{
    auto* const body = static_cast<QRTSurfacicRep*>(MakeSolid());
    body->AddGeomElt(type, element, new QRTGraphicAttributeSet(MakeLook(Line)));
    return body;
}

/// Blue glass, of which it lends some.
QRTRep* MakeGroup(QRTRep* part, unsigned lent)
{
    QRTRep* const group = MakeBag({part});
    group->SetColor(QRTGraphicAttributeSet::DirectColor);
    group->SetColorRGBA(30, 60, 220, 90);
    group->SetTransparentMode(1);
    // The mode is a set of QRTInheritance bits. The group has colour and transparency in any case;
    // the bits decide which of them its part takes over, and 0 leaves the part as it is.
    group->SetInheritanceMode(lent);
    return group;
}

// The sheet is put into space by an origin and two axes, here those of x and y, so the drawing
// lies flat at z 0 and one unit of it is one unit of the scene.
QRTRep* MakeDrawing(QRTGraphicPrimitive* primitive)
{
    auto* const sheet = new QRT2DBagRep;
    auto* const part = new QRT2DCustomRep(primitive, MakeLook(Plain));
    part->SetBoundingElement({-10, 10, -10, 10});
    sheet->AddChild(*part);
    return QRT2DTo3DRep::CreateRep(sheet, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed);
}

// Uses up the reference that comes with a newly created filter: the bag has its own after
// AddFilter, so the one of the caller is released here. Callers pass the result of Create directly
// and must not release it again.
QRTRep* MakeFiltered(QRTVisFilter* filter)
{
    auto* const bag = QRT3DFilterBagRep::CreateRep();
    bag->AddFilter(filter);
    filter->Release();
    bag->AddChild(*MakeSolid());
    return bag;
}

// The geometry is handled as MakeFiltered handles filters: added first, released afterwards. The
// other order could destroy it before the filter has hold of it.
QRTRep* MakeCut(QRTVisClippingGeom* geometry)
{
    auto* const sections = QRTVisClippingSectionsFilter::Create();
    sections->AddClippingGeom(geometry);
    geometry->Release();
    return MakeFiltered(sections);
}

/// Their outlines are all that a view without edges shows beside them.
QRTRep* MakePackedFaces()
{
    float points[] = {-9, -9, 0, 9, -9, 0, 0, 9, 0, 0, 0, 12};
    // These are offsets into the floats of points, not numbers of points: 6 means the third point,
    // (0, 9, 0). Hence they are multiples of 3, which is also what the lambda below relies on.
    unsigned sides[][3] = {{0, 6, 3}, {0, 3, 9}, {3, 6, 9}, {6, 0, 9}};
    auto** const faces = new QRTVizPrimitive*[4];
    for (int i = 0; i < 4; ++i) {
        const auto at = [&](int k) { return QRTMathPointf(points + sides[i][k]); };
        // The cross product follows the order of the corners, so that order decides which side is
        // outside. For the base {0, 6, 3} it is (9, 18, 0) ^ (18, 0, 0) = (0, 0, -324), which
        // points down, away from the tip at z 12.
        const QRTMathDirectionf normal((at(1) - at(0)) ^ (at(2) - at(0)));
        faces[i] = new QRTViz3DFace(sides[i], 1, nullptr, 0, nullptr, nullptr, 0, nullptr, normal.Data());
    }
    QRTGraphicAttributeSet look;
    look.SetType(QRTGraphicAttributeSet::SolidType);
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(200, 130, 60, 255);
    auto** const sets = new QRTVizPrimitiveSet* [1] { new QRTVizSimplePrimitiveSet(4, faces, &look, QRTVizFaces, 0) };
    const auto buffer = QRTRef<QRTVizVertexBuffer>::Take(
        new QRTVizOptimizedVertexBuffer(4, 0, points, nullptr, nullptr, 0, nullptr, nullptr));
    auto* const rep = QRTVizVertexBufferRep::CreateRep(buffer.Get(), 1, sets);
    rep->SetBoundingElement(QRT3DBoundingSphere(QRTMathPointf(0, 0, 3), 14, 0));
    return rep;
}

/// A face without edges.
QRTSurfacicRep* MakeRedOutlined()
{
    // The normal is that of the triangle: (16, 0, 0) and (8, 16, 9) have the cross product (0,
    // -144, 256), which is (0, -0.49, 0.87) at length 1. It has to be worked out anew if a point
    // moves.
    constexpr float points[] = {-8, -8, 0, 8, -8, 0, 0, 8, 9}, normal[] = {0, -0.49f, 0.87f};
    constexpr int triangle[] = {0, 3, 6};
    constexpr char CopyArrays = 5;
    auto* const body = new QRTSurfacicRep;
    // The arrays are locals of this function while the face lives on, so it has to copy them.
    body->AddGeomFace(new QRT3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                      nullptr, 0, CopyArrays),
                      new QRTGraphicAttributeSet(MakeLook(Solid)));
    body->SetBoundingElement({{0, 0, 4}, 13, 0});
    QRTGraphicAttributeSet red = MakeLook(Line);
    red.SetColorRGBA(250, 0, 0, 255);
    // The body has no edge elements, so this red can show only in outlines. The view modes with
    // outlines in ExpectSame are what puts it to the test.
    body->SetGeomEdgesAttribut(red);
    return body;
}

/// Its outlines have the colour of the cylinder, which shows both rims.
QRTRep* MakeCylinderWithArc()
{
    float base[] = {0, 0, -4}, axis[] = {0, 0, 6};
    auto* const part = static_cast<QRT3DCustomRep*>(MakePart(new QRT3DCylinderGP(base, axis, 4, 0.1f), Solid));
    QRTGraphicAttributeSet green = MakeLook(Line);
    green.SetColorRGBA(0, 200, 0, 255);
    // The arc is a second primitive of the same part with a look of its own, so a format has to
    // keep the looks apart by primitive.
    part->AddGP(new QRT3DArcCircleGP({0, 0, 5}, {0, 0, 1}, 3, {1, 0, 0}, 0, 4, 0), green);
    QRT3DBagRep* const group = MakeBag({part});
    // Doubles everything and moves it by (1, 2, 3): the arc of radius 3 round (0, 0, 5) becomes
    // one of radius 6 round (1, 2, 13). Only the group knows of this, so roundness has to be
    // judged at the doubled size.
    group->SetMatrix({{2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {1, 2, 3}});
    return group;
}

// One row of the table below. The function is a plain pointer, so a lambda given for it can't
// capture anything, and each call builds a new scene that shares no parts with an earlier one.
struct Kind
{
    // Goes into the messages of failed checks, with the way of sending added to it.
    const char* name;
    // The result belongs to the caller; the tests put it into a bag that an OwnRep holds.
    QRTRep* (*make)();
    bool isInXML = true; ///< too
};

// Square goes round its four corners with three floats each. Corners has the same four in two
// dimensions, but in the order of a strip, where the last two are swapped; one can't stand in for
// the other.
constexpr float Square[] = {-8, -8, 0, 8, -8, 0, 8, 8, 0, -8, 8, 0}, Corners[] = {-8, -8, -8, 8, 8, -8, 8, 8},
                Up[] = {0, 0, 1};

// Each row is sent through the formats by LookTheSame and damaged by MayBeDamaged. A new row must
// look different from the plain solid, or ExpectSame reports that it doesn't show. Some names,
// such as "one of a fixed size", refer to the row before them, so rows shouldn't be moved apart.
const Kind Kinds[] = {
    {"packed faces", MakePackedFaces},
    {"an axis",
     []() -> QRTRep* {
         QRT4x4Matrix place(QRTMathVectorf(1, 2, 3));
         return QRT3DAxisRep::CreateRep(place, 10, 2);
     }},
    {"a plane of a fixed size",
     []() -> QRTRep* {
         return QRT3DPlanRep::CreateRep({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 20);
     }},
    {"one whose corners move unnoticed in a sum",
     []() -> QRTRep* {
         return QRT3DPlanRep::CreateRep({2, -1, -4}, {1, 0, 0}, {0, 1, 0}, 20);
     }},
    {"a note",
     [] {
         return MakePart(new QRT3DAnnotationTextGP({0, 0, 0}, "Bore 12", QRTAnchorBase, 0, 0), Plain);
     }},
    {"an image",
     [] {
         const auto image = QRTMake<QRTPixelImage>(9, 7, QRTPixelsRGB);
         // 9 by 7 pixels of three bytes, all of the same grey.
         std::fill_n(image->GetPixelsToModify(), 9 * 7 * 3, static_cast<unsigned char>(170));
         return MakePart(new QRT3DImagePixelGP({0, 0, 0}, image.Get(), 2, 3), Plain);
     }},
    {"a light among primitives",
     [] {
         auto* const light =
             new QRT3DLightSourceGP(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, -1}, 180, 0, 1, 0, 0);
         // A light draws nothing that could be compared, so a solid stands beside it to be lit.
         return static_cast<QRTRep*>(MakeBag({MakePart(light, Plain), MakeSolid()}));
     }},
    {"a light",
     [] {
         auto* const light = QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, -1}, 180);
         return static_cast<QRTRep*>(MakeBag({light, MakeSolid()}));
     }},
    {"a light in a turned group",
     [] {
         QRT3DBagRep* const group =
             MakeBag({QRT3DLightSourceRep::CreateRep(QRTDirectionalLight, QRTLightOfScene, {}, {0, 0, -1}, 180)});
         // A quarter turn about x: the light, which points down z in its group, shines along y in
         // the scene. Losing the matrix would shade the solid differently.
         group->SetMatrix({{1, 0, 0}, {0, 0, 1}, {0, -1, 0}, QRTMathVectorf()});
         return static_cast<QRTRep*>(MakeBag({group, MakeSolid()}));
     }},
    {"a mirror",
     []() -> QRTRep* {
         // Offsets of floats again. A strip zigzags, so the last two corners of Square, which goes
         // round, are swapped: 0, 3, 9, 6.
         const int strip[] = {0, 3, 9, 6}, length = 4;
         auto* const mirror =
             QRT3DMirrorRep::CreateRep(Square, 12, Up, nullptr, 0, strip, 1, &length, nullptr, 0, nullptr);
         mirror->SetBlurring(0.5f, 3);
         return mirror;
     }},
    {"a scale plane", []() -> QRTRep* { return QRT3DScalePlaneRep::CreateRep(0.5f, 60, 40, 10, 10); }},
    {"a ground",
     []() -> QRTRep* {
         auto* const ground = QRTGroundRep::CreateRep({0, 0, 0}, {0, 0, 1}, 12, 1, 1, 2, 1, 1);
         ground->Translate(3);
         return ground;
     }},
    {"an arrow away from its origin",
     [] {
         return MakePart(new QRT3DArrowGP({0, 0, 0}, {1, 1, 1}, 9, 2, 4), Line);
     }},
    {"one of a fixed size",
     [] {
         return MakePart(new QRT3DFixedArrowGP({0, 0, 0}, {1, 1, 1}, 9, 2, 4), Line);
     }},
    {"an arc of a fixed size",
     []() -> QRTRep* {
         auto* const arc = QRT3DArcCircleRep::CreateRep({0, 0, 0}, {0, 0, 1}, 9, {1, 0, 0}, 0, 4, 0);
         arc->FixArc(1);
         return arc;
     }},
    {"a cylinder with closed rings",
     []() -> QRTRep* {
         return new QRT3DCylinderRep({0, 0, -8}, {0, 0, 8}, 7);
     }},
    {"one with finer sides, as large as its group makes it",
     [] {
         float sag = 0.02f;
         auto* const cylinder = new QRT3DCylinderRep({0, 0, -4}, {0, 0, 4}, 3, &sag);
         cylinder->SetGraphicAttributeSet(MakeLook(Solid));
         QRT3DBagRep* const group = MakeBag({cylinder});
         // The cylinder of radius 3 appears with radius 6, so sides that suffice for its own size
         // may be too coarse for the one that is seen.
         group->SetMatrix({{2, 0, 0}, {0, 2, 0}, {0, 0, 2}, {1, 2, 3}});
         return static_cast<QRTRep*>(group);
     }},
    {"a cuboid without some faces",
     []() -> QRTRep* {
         constexpr int ThreeFacesAndAllEdges = 0x1C7;
         auto* const cuboid = QRT3DCuboidRep::CreateRep(ThreeFacesAndAllEdges);
         cuboid->Modify({-8, -8, -8}, {16, 0, 0}, {0, 12, 0}, {0, 0, 9});
         return cuboid;
     }},
    {"a mirrored cuboid",
     [] {
         auto* const cuboid = QRT3DCuboidRep::CreateRep({-8, -8, -8}, {16, 0, 0}, {0, 12, 0}, {0, 0, 9}, 7);
         QRT3DBagRep* const group = MakeBag({cuboid});
         // Negating x alone turns the sense of every triangle round, so front and back would
         // change places if that weren't taken into account.
         group->SetMatrix({{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, QRTMathVectorf()});
         return static_cast<QRTRep*>(group);
     }},
    {"a pipe whose bodies are faces",
     [] {
         const int triangles[] = {0, 3, 6, 0, 6, 9};
         constexpr char CopyArrays = 5;
         auto* const pipe = QRT3DCurvedPipeRep::CreateRep(4, 0.1f);
         // The coarsest or finest level isn't assumed to be a face: all levels but the last get
         // one, and the last gets a line.
         const int last = pipe->GetNbSags() - 1;
         for (int i = 0; i < last; ++i)
             pipe->AddLOD(i, new QRT3DFaceGP(Square, 12, Up, 3, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                             nullptr, 0, CopyArrays));
         pipe->AddLOD(last, new QRT3DPolylineGP(Square, 4, 1));
         pipe->SetBoundingElement({{0, 0, 0}, 12, 0});
         return static_cast<QRTRep*>(pipe);
     }},
    {"a cylinder with an arc, as large as its group makes them", MakeCylinderWithArc},
    {"a line of a fixed width",
     [] {
         auto* const part = static_cast<QRT3DCustomRep*>(MakePart(new QRT3DPolylineGP(Square, 4, 1), Line));
         QRTGraphicAttributeSet look = MakeLook(Line);
         look.SetFixedThickness(6);
         // Replaces the look that MakePart gave to the first primitive; its thickness of 2 gives
         // way to a fixed one of 6.
         part->SetAttribut(0, look);
         return static_cast<QRTRep*>(part);
     }},
    {"a face with an edge",
     []() -> QRTRep* {
         const int triangles[] = {0, 3, 6, 0, 6, 9};
         int rim[] = {0, 3, 6, 9};
         constexpr char CopyArrays = 5;
         auto* const face = new QRT3DPlanarFaceGP(Square, 12, Up, triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                                  nullptr, nullptr, 0, CopyArrays);
         auto* const part = static_cast<QRT3DCustomRep*>(MakePart(face, Solid));
         // The edge gets no points of its own but the face, and rim holds offsets into the points
         // of that face. Both must therefore be in the same part and stay together when saved.
         part->AddGP(new QRT3DEdgeGP(face, nullptr, rim, 4), MakeLook(Line));
         return part;
     }},
    {"colours over a drawing",
     [] {
         // Three floats for each corner: red, green, blue and yellow.
         const float colors[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 1, 0};
         return MakeDrawing(new QRT2DQuadStripGP(Corners, 4, colors));
     }},
    {"a bitmap",
     [] {
         const unsigned char bits[] = {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81};
         return MakeDrawing(new QRT2DBitmapGP(-4, -4, bits, 8, 8, 0, 1, 1, 1));
     }},
    {"a text with a background",
     [] {
         const int rgb[] = {200, 255, 100};
         auto* const text = new QRT2DGeometricTextGP(Corners, "Text", 4, 0, 0, 0, nullptr, 0, 0, 1, 1, 0, 0, 0);
         text->SetTextBackground(Corners, 4, rgb);
         return MakeDrawing(text);
     }},
    {"a drawing in a section",
     [] {
         const float origin[] = {0, 0, 9}, kept[] = {0, 0, -1};
         const int value = 3;
         QRTRep* const section = MakeFiltered(QRTVisClippingFilter::Create(1, origin, kept, &value));
         auto* const sheet = new QRT2DBagRep;
         sheet->AddChild(*new QRT2DLineRep({-8, -8}, {8, 8}));
         // The sheet lies at z 0, beside the solid and below the plane at z 9. As the direction
         // kept points down, the drawing is on the side that stays.
         section->AddChild(*QRT2DTo3DRep::CreateRep(sheet, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, QRT2DTo3DRep::Fixed));
         return section;
     }},
    {"a large body beside a small one",
     []() -> QRTRep* {
         QRT3DBagRep* const large = MakeBag({MakeBody(500)});
         large->SetMatrix(QRT4x4Matrix(QRTMathVectorf(-9, 3, 0)));
         return MakeBag({large, MakeSolid()});
     }},
    {"a line in the colour that each view has for it",
     []() -> QRTRep* {
         return QRT3DLineRep::CreateRep({-8, -8, 0}, {8, 8, 5});
     }},
    {"outlines with a colour of their own", []() -> QRTRep* { return MakeRedOutlined(); }},
    {"those of levels of detail",
     []() -> QRTRep* {
         auto* const levels = QRT3DLodRep::CreateRep();
         levels->AddLod(MakeRedOutlined(), 0.1f);
         return levels;
     }},
    {"a body with a colour of its own",
     [] {
         QRTRep* const body = MakeSolid();
         body->SetColor(QRTGraphicAttributeSet::DirectColor);
         body->SetColorRGBA(20, 200, 60, 255);
         body->SetInheritanceMode(QRTInheritance::Color);
         return body;
     }},
    {"a group that one sees through",
     [] {
         float points[] = {-9, -9, 21, 9, 9, 21};
         auto* const body = static_cast<QRTSurfacicRep*>(MakeBodyWith(QRTGeomIsos, new QRT3DPolylineGP(points, 2, 1)));
         // Three kinds of colour meet in one body: face 0 takes entry 7 of the colour map, face 1
         // has the colour of a new attribute set, and the other faces keep their direct one. The
         // group then lends its transparency to all of them.
         QRTGraphicAttributeSet ofTheMap = MakeLook(Solid), usual;
         ofTheMap.SetColor(7);
         usual.SetType(Solid);
         body->SetGeomFaceAttribut(0, ofTheMap);
         body->SetGeomFaceAttribut(1, usual);
         return MakeGroup(body, QRTInheritance::Alpha);
     }},
    {"a lowlighted body in a coloured group",
     [] {
         QRTRep* const body = MakeSolid();
         body->SetLowlightMode(1);
         return MakeGroup(body, QRTInheritance::Color);
     }},
    {"a body with a line among its edges",
     [] {
         const float points[] = {-9, -9, 21, 9, 9, 21, 9, -9, 23};
         return MakeBodyWith(QRTGeomSharpEdges, new QRT3DPolylineGP(points, 3, 1));
     }},
    {"a body that one saw through once",
     [] {
         auto* const body = static_cast<QRTSurfacicRep*>(MakeSolid());
         QRTGraphicAttributeSet look = MakeLook(Solid);
         look.SetColorRGBA(40, 90, 200, 255);
         look.SetTransparentMode(1);
         // Switching the mode on and off again leaves the look opaque, though it has been
         // transparent once. What was read must not be seen through either.
         look.SetTransparentMode(0);
         for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
             body->SetGeomFaceAttribut(i, look);
         return static_cast<QRTRep*>(body);
     }},
    {"a body with a note",
     [] {
         return MakeBodyWith(QRTGeomPoints,
                             new QRT3DAnnotationTextGP({0, 0, 22}, "Bore \u00D812 <3>", QRTAnchorBase, 0, 0));
     }},
    {"a body with an arc",
     [] {
         return MakeBodyWith(QRTGeomLines, new QRT3DArcCircleGP({0, 0, 20}, {0, 0, 1}, 5, {1, 0, 0}, 0, 4, 0));
     }},
    {"a body with an arrow",
     [] {
         return MakeBodyWith(QRTGeomLines, new QRT3DArrowGP({9, -9, 0}, {0, 0, 1}, 9, 2, 4));
     }},
    {"an edited body",
     [] {
         auto* const body = static_cast<QRTSurfacicRep*>(MakeSolid());
         body->SetEditMode(1);
         for (int i = 0; i < body->GeomNumberOfFaces(); ++i) {
             QRTVizVertexBuffer& buffer = *body->GeomFace(i)->GetVertexBuffer();
             for (unsigned k = 0; k < 3 * buffer.GetNumberOfVertices(); k += 3)
                 buffer.GetVertices()[k] *= 0.7f;
             // Comes after the loop, once all new coordinates are in the buffer.
             buffer.ResetStorage();
         }
         return static_cast<QRTRep*>(body);
     }},
    {"a highlighted body",
     [] {
         QRTRep* const body = MakeSolid();
         body->SetHighlightMode(1, 0);
         return body;
     }},
    {"a spot light",
     [] {
         auto* const light = QRT3DLightSourceRep::CreateRep(QRTSpotLight, QRTLightOfScene, {0, 0, 40}, {0, 0, -1}, 20);
         return static_cast<QRTRep*>(MakeBag({light, MakeSolid()}));
     }},
    {"a working plane",
     [] {
         return MakeFiltered(QRTVis2DModeFilter::Create({{0, 0, 0}, {0, 0, 1}}, QRTVis2DModeType{1}));
     },
     false},
    {"a section by a corner",
     [] {
         return MakeCut(QRTVisClippingTrihedron::Create({0, 0, 8}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, 1));
     },
     false},
    {"a section by a profile",
     [] {
         const float points[] = {-9, 0, 0, 0, 0, 0, 0, -9, 0};
         auto* const profile = QRTVisClippingProfile::Create({0, 0, 0}, {0, 0, 1}, 1);
         // An angle with its corner at the origin. The polygon is set before MakeCut takes the
         // profile over.
         profile->SetPolygon(3, points);
         return MakeCut(profile);
     },
     false},
};

/// From a corner, at a part round the origin.
class View
{
public:
    explicit View(QRTRep& scene) : _scene(static_cast<QRT3DRep&>(scene))
    {
        _camera->SetMain3DViewpoint(1);
        // From (30, -45, 40) along (-30, 45, -36) the view passes through (0, 0, 4). That
        // direction is about 65 long, the focus set below, so the focus lies in the middle of the
        // parts. Whoever moves the eye has to adapt both.
        _camera->Set({30, -45, 40}, {-30, 45, -36}, {0, 0, 1});
        _camera->SetFocus(65);
        _camera->SetAngle(16);
        _camera->AddRep(&_scene);
        _cameras.Append(_camera.Get());
    }
    // The scene belongs to the caller and outlives the view, so it must not stay attached to the
    // camera.
    ~View() { _camera->RemoveRep(&_scene); }

    // Gives 96 * 96 * 3 = 27648 bytes of RGB, or none if there is no support or context. Empty
    // pictures would equal each other, but ExpectSame notices them, as it also demands a
    // difference from the plain solid.
    std::vector<unsigned char> Draw(int viewMode = QRTViewMode::Shading | QRTViewMode::Edges)
    {
        const auto image = QRTMake<QRTPixelImage>(Side, Side, QRTPixelsRGB);
        QRTSupport like(Side, Side, nullptr);
        const auto support = QRTRef<QRTSupport>::Take(createSupport(&like, image.Get()));
        if (!support || !support->SetContext())
            return {};
        // Takes bits away before the wanted ones are added; in the other order it could remove
        // some of viewMode.
        support->SetViewMode(QRTViewMode::FormOfView, 0);
        support->SetViewMode(viewMode, 1);
        support->DrawSceneDirectly(_camera.Get(), 0);
        // The picture is fetched while the context is still set.
        support->GrabPixelImage(0, 0, Side, Side, image.Get(), 0);
        support->UnsetContext();
        return {image->GetPixelsToRead(), image->GetPixelsToRead() + Side * Side * 3};
    }

    /// For each place of a raster whether something is met there.
    std::string Pick()
    {
        constexpr int Step = 12, Half = 3;
        const QRTSupport support(Side, Side, nullptr);
        std::string found;
        // One number runs through the raster: the column is place % 96, the row place / 96, each
        // row being 12 pixels high. Place 108 thus means x 12 and y 12. The end at 96 * 96 / 12 =
        // 768 gives 64 places, eight in each of eight rows.
        for (int place = 0; place < Side * Side / Step; place += Step) {
            // A new list for each place, or hits of earlier places would count again.
            QRTPickPathList hits;
            QRTPickingRender(support, place % Side, place / Side * Step, Half, Half, hits).Draw(_cameras, 0, 0);
            found += hits.GetPickPathList()->IsEmpty() ? '.' : 'x';
        }
        return found;
    }

private:
    // Not owned: the scene has to live longer than the view.
    QRT3DRep& _scene;
    const QRTRef<QRT3DViewpoint> _camera = QRTMake<QRT3DViewpoint>();
    list<QRTViewpoint> _cameras;
};

// Counts bytes, not pixels, so one pixel of another colour counts up to 3. Pictures of different
// sizes give the greatest int, which no limit lets pass, and their bytes aren't compared.
int CountDifferences(const std::vector<unsigned char>& a, const std::vector<unsigned char>& b)
{
    return a.size() == b.size() ? std::inner_product(a.begin(), a.end(), b.begin(), 0, std::plus(), std::not_equal_to())
                                : std::numeric_limits<int>::max();
}

void ExpectSame(QRTRep& scene, QRTRep* read, const char* what)
{
    using namespace QRTViewMode;
    // Leaves this function if nothing was read, so that the lines below may dereference the
    // pointer. The calling test goes on with its next kind.
    ASSERT_TRUE(read) << what;
    View first(scene), second(*read);
    const auto picture = first.Draw();
    const OwnRep solid(MakeBag({MakeSolid()}));
    // Guards against rows that prove nothing: an element that draws nothing would look the same
    // before and after, whether it was saved or lost.
    EXPECT_NE(picture, View(*solid).Draw()) << what << " doesn't show";
    EXPECT_TRUE(second.Draw() == picture) << what;
    constexpr int OnePixel = 3; // where a line runs the other way
    for (const int mode : {Shading | Edges | Outlines, Outlines | Edges | HidingFaces})
        EXPECT_LE(CountDifferences(second.Draw(mode), first.Draw(mode)), OnePixel) << what << ", view mode " << mode;
    EXPECT_EQ(second.Pick(), first.Pick()) << what;
    const auto &bounds = static_cast<QRT3DRep&>(scene).GetBoundingElement(),
               &boundsRead = static_cast<QRT3DRep*>(read)->GetBoundingElement();
    EXPECT_EQ(boundsRead.IsInfinite(), bounds.IsInfinite()) << what;
    // Only the radius is compared, with room for rounding. A centre that moved would have to show
    // in the pictures or hits.
    EXPECT_NEAR(boundsRead.GetRadius(), bounds.GetRadius(), 1e-3f) << what;
}

// Gives the bytes of a file without touching the disk. The block from the writer has to be given
// back with free, which happens after the string has copied it.
std::string Save(QRTRep& scene)
{
    void* bytes = nullptr;
    int size = 0;
    EXPECT_EQ(QRTWriteVrx(&scene, bytes, size, QRTVrxUsual), 0u);
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    return {static_cast<const char*>(bytes), static_cast<std::size_t>(size)};
}

// Null means that the bytes were refused. ExpectSame reports that as a failure, while MayBeDamaged
// accepts it.
OwnRep Read(const std::string& bytes)
{
    return OwnRep(QRTReadVrx(bytes.data(), static_cast<int>(bytes.size())));
}

OwnRep SendAsFile(QRTRep& scene)
{
    return Read(Save(scene));
}
// The format chooses between the two forms that the functions below ask for. Writing must answer
// S_OK itself; reading may answer with any code of success.
OwnRep SendAsRefinable(QRTRep& scene, _QRTVizUVRFormat format)
{
    QRTVizUVRStreamOptions options(format);
    void* bytes = nullptr;
    std::size_t size = 0;
    EXPECT_EQ(QRTWriteUVR(&scene, bytes, size, options), S_OK);
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    QRTRep* read = nullptr;
    EXPECT_TRUE(SUCCEEDED(QRTReadUVR(bytes, size, read)));
    return OwnRep(read);
}
// This overload has the signature that the tables of ways need, and the type of their function
// pointer picks it out there.
OwnRep SendAsRefinable(QRTRep& scene)
{
    return SendAsRefinable(scene, QRTDmuBodies);
}
OwnRep SendAsSmooth(QRTRep& scene)
{
    return SendAsRefinable(scene, QRTUVBodies);
}
// Goes through a tree of elements in memory, which is handed from writer to reader without
// becoming text. The options are the same both ways.
OwnRep SendAsXML(QRTRep& scene)
{
    const QRTVizXMLStreamOptions options(QRTVizXMLForK);
    const auto document = QRTRef<QRTLightXmlElementItf>::Take(QRTLightXmlElementItf::Create());
    EXPECT_EQ(QRTWriteXML(&scene, document.Get(), options), S_OK);
    QRTRep* read = nullptr;
    EXPECT_EQ(QRTReadXML(document.Get(), options, read), S_OK);
    return OwnRep(read);
}

TEST(SavedScenes, LookTheSame)
{
    for (const auto& [name, make, isInXML] : Kinds) {
        // The bag makes the part a child, as in a usual scene, and frees it at the end of each
        // round.
        const OwnRep scene(MakeBag({make()}));
        ExpectSame(*scene, SendAsFile(*scene).get(), name);
        ExpectSame(*scene, SendAsRefinable(*scene).get(), (name + std::string(", refinable")).c_str());
        if (!isInXML)
            continue;
        ExpectSame(*scene, SendAsXML(*scene).get(), (name + std::string(", in XML")).c_str());
        // The same part once more, but as the root of the document instead of below a bag. This is
        // tried for bags and bodies only.
        QRTRep& part = *(*scene->GetChildren())[0];
        if (part.IsAKindOf(QRT3DBagRep::MetaObject()) || part.IsAKindOf(QRTSurfacicRep::MetaObject()))
            ExpectSame(part, SendAsXML(part).get(), (name + std::string(", alone in XML")).c_str());
    }
}

/// Their smooth form would lack these elements.
TEST(SavedScenes, KeepBodiesWithTextsAndArrowsAsTheyAre)
{
    const std::pair<const char*, QRTGraphicPrimitive*> elements[] = {
        {"a text", new QRT3DAnnotationTextGP({0, 0, 22}, "Bore 12", QRTAnchorBase, 0, 0)},
        {"an arrow", new QRT3DArrowGP({9, -9, 0}, {0, 0, 1}, 9, 2, 4)},
    };
    for (const auto& [name, element] : elements) {
        const OwnRep scene(MakeBag({MakeBodyWith(QRTGeomLines, element)}));
        QRTRep& body = *(*scene->GetChildren())[0];
        // The body carries a material besides its element, so this has to be kept along with it.
        body.SetGraphicMaterial(new QRTGraphicMaterial);
        ExpectSame(*scene, SendAsSmooth(*scene).get(), name);
        ExpectSame(body, SendAsSmooth(body).get(), (name + std::string(" of a body alone")).c_str());
    }
}

/// Seen from so near that they are cut finer.
TEST(SavedScenes, KeepSmoothBodiesSmooth)
{
    // The quality holds for the whole program, hence the usual one is remembered and restored in
    // the last line. The checks between are all EXPECT, which carry on after a failure; an ASSERT
    // would return early and leave the finest quality to later tests.
    const float finest = 0.25f, usual = QRTVizGetUVQuality();
    const float points[] = {-9, 0, 25, 0, 9, 25, 9, 0, 25};
    auto* const wire = QRTMonoWireRep::CreateRep();
    wire->AddGeomElt(QRTWireEdges, new QRT3DPolylineGP(points, 3, 1), new QRTGraphicAttributeSet(MakeLook(Line)));
    wire->SetBoundingElement({{0, 0, 25}, 10, 0});
    // The smooth scene is made from the ordinary one while the usual quality still holds, so that
    // only what was saved as curves can become finer afterwards.
    const OwnRep ordinary(MakeBag({MakeSolid(), wire})), scene(SendAsSmooth(*ordinary));
    QRTVizSetUVQuality(finest);
    // Proves that the smooth scene really follows the quality. If both looked the same, the
    // comparisons below would say nothing about curves.
    EXPECT_NE(View(*ordinary).Draw(), View(*scene).Draw());
    // The whole scene, the body and the wire, the last two each as a root of its own.
    for (QRTRep* const rep : {scene.get(), (*scene->GetChildren())[0], (*scene->GetChildren())[1]}) {
        const OwnRep read = SendAsSmooth(*rep);
        ExpectSame(*rep, read.get(), rep->IsA());
        // The class has to survive too, since an ordinary body could look alike at this quality.
        EXPECT_STREQ(read->IsA(), rep->IsA());
    }

    // Files that know no curves make ordinary ones of them, which are as round.
    const auto isAlike = [](int one, int other) { return std::abs(one - other) <= 2; }; // but for a shade
    // Counts pixels in which at least one channel is off by more than 2. The smooth picture is
    // drawn once, when the lambda is made, and serves all its calls.
    const auto countOthers = [&, smooth = View(*scene).Draw()](QRTRep& rep) {
        const auto picture = View(rep).Draw();
        int count = 0;
        for (std::size_t i = 0; i < smooth.size(); i += 3)
            count += !std::equal(&smooth[i], &smooth[i] + 3, &picture[i], isAlike);
        return count;
    };
    const struct
    {
        const char* name;
        OwnRep (*send)(QRTRep&);
    } ways[] = {{"file", SendAsFile}, {"refinable", SendAsRefinable}, {"XML", SendAsXML}};
    for (const auto& [name, send] : ways) {
        const OwnRep read = send(*scene);
        // What was read may differ in less than an eighth of the pixels in which the ordinary
        // scene does. If that one differs in 400, at most 49 are allowed. The division drops the
        // rest, so below 8 the limit would be 0 and nothing could pass.
        EXPECT_LT(countOthers(*read), countOthers(*ordinary) / 8) << name;
        EXPECT_EQ(View(*read).Pick(), View(*scene).Pick()) << name;
    }
    // Only after the last picture, since View draws with whatever quality is set at that moment.
    QRTVizSetUVQuality(usual);
}

TEST(SavedScenes, KeepWhatTheApplicationSaysOfParts)
{
    const struct
    {
        const char* name;
        OwnRep (*send)(QRTRep&);
    } ways[] = {{"file", SendAsFile}, {"refinable", SendAsRefinable}, {"smooth", SendAsSmooth}, {"XML", SendAsXML}};
    QRTRep* const part = MakeSolid();
    part->SetGeometricModelId(4711);
    part->SetLayerNumber(12);
    part->SetRepPickMode(2, 1);
    part->SetPickMode(1);
    part->SetLowlightMode(1);
    // Copied after the modes above were set, because they are kept in the attribute set as well,
    // as the checks below show. Putting back a copy made earlier would undo them.
    QRTGraphicAttributeSet look = part->GetGraphicAttributeSet();
    look.SetPriority(9);
    part->SetGraphicAttributeSet(look);
    const OwnRep scene(MakeBag({part}));
    for (const auto& [name, send] : ways) {
        const OwnRep read = send(*scene);
        const QRTRep& found = *(*read->GetChildren())[0];
        EXPECT_EQ(found.GetGeometricModelId(), 4711u) << name;
        EXPECT_EQ(found.GetLayerNumber(), 12) << name;
        // The mask ~0 asks for all bits, so this also fails if reading added one to the 2 that was
        // set.
        EXPECT_EQ(found.GetRepPickMode(~0), 2) << name;
        EXPECT_TRUE(found.GetGraphicAttributeSet().IsNotPickable()) << name;
        EXPECT_TRUE(found.GetGraphicAttributeSet().IsLowlighted()) << name;
        EXPECT_EQ(found.GetGraphicAttributeSet().GetPriority(), 9u) << name;
    }
}

TEST(SavedScenes, KeepTheLooksOfPartsBelowThoseThatGroupsLend)
{
    // The group covers the orange of its part with its blue. A writer that stored only the colour
    // seen would pass the first check below but fail the second, where the orange has to come
    // back.
    const OwnRep plain(MakeBag({MakeSolid()})),
        lent(MakeBag({MakeGroup(MakeSolid(), QRTInheritance::Color | QRTInheritance::Alpha)})), read = SendAsXML(*lent);
    EXPECT_TRUE(View(*read).Draw() == View(*lent).Draw());
    (*read->GetChildren())[0]->SetInheritanceMode(0);
    EXPECT_TRUE(View(*read).Draw() == View(*plain).Draw()) << "once the group lends nothing any more";
}

// Searches depth first and gives the first match in the order of the document, or null. The
// element passed in isn't compared itself, only what is below it: with a, which contains b,
// followed by c, the order is a, b, c.
QRTRef<QRTLightXmlElementItf> Find(const QRTLightXmlElementItf& element, const char* name)
{
    QRTRef<QRTLightXmlElementItf> found;
    // Take adopts the reference that each getter hands out, so moving on to the next sibling lets
    // go of the one before. The loop ends at the first match, even if that was found further down.
    for (auto child = QRTRef<QRTLightXmlElementItf>::Take(element.GetFirstChild()); child && !found;
         child = QRTRef<QRTLightXmlElementItf>::Take(child->GetNextSibling())) {
        QRTUnicodeString own;
        child->GetName(own);
        found = own == name ? child : Find(*child, name);
    }
    return found;
}

TEST(SavedScenes, ShowWhatOtherProgramsChangedInXML)
{
    const OwnRep scene(MakeBag({MakeCylinderWithArc()}));
    const QRTVizXMLStreamOptions options(QRTVizXMLForK);
    const auto document = QRTRef<QRTLightXmlElementItf>::Take(QRTLightXmlElementItf::Create());
    ASSERT_EQ(QRTWriteXML(scene.get(), document.Get(), options), S_OK);
    const auto look = Find(*document, "SurfaceAttributes");
    ASSERT_TRUE(look);
    // Changes nothing but this text, as another program might. If the reader took the colour from
    // elsewhere in the document, the two pictures would stay equal and the check below would fail.
    look->SetAttribute("color", "20 60 250 255");
    QRTRep* read = nullptr;
    EXPECT_EQ(QRTReadXML(document.Get(), options, read), S_OK);
    const OwnRep changed(read);
    EXPECT_NE(View(*changed).Draw(), View(*scene).Draw());
}

// The colour map isn't given to the reader, so an entry that the application changed would mean
// another colour there. It has to arrive as a direct colour, while an untouched entry may stay a
// number of the map.
TEST(SavedScenes, KeepColoursThatTheApplicationChanged)
{
    constexpr unsigned Changed = 10, Usual = 11;
    QRTColorMap map;
    map.SetColor(Changed, 250, 20, 30);
    const OwnRep scene(MakeBag({MakeSolid(), MakeSolid()}));
    for (const unsigned i : {0, 1})
        (*scene->GetChildren())[static_cast<int>(i)]->SetColor(i ? Usual : Changed);
    void* bytes = nullptr;
    int size = 0;
    // Written here rather than by Save, which passes no map.
    ASSERT_EQ(QRTWriteVrx(scene.get(), bytes, size, QRTVrxUsual, &map), 0u);
    const std::unique_ptr<void, decltype(&std::free)> block(bytes, std::free);
    const OwnRep read(QRTReadVrx(bytes, size));
    const auto& parts = *read->GetChildren();
    EXPECT_EQ(parts[0]->GetGraphicAttributeSet().GetColor(), QRTGraphicAttributeSet::DirectColor);
    // 250, 20 and 30 are FA, 14 and 1E, followed by an opaque FF.
    EXPECT_EQ(parts[0]->GetGraphicAttributeSet().GetColorWord(), 0xFA141EFFu);
    EXPECT_EQ(parts[1]->GetGraphicAttributeSet().GetColor(), Usual);
}

/// Scenes of several threads may share what lays their textures.
TEST(SavedScenes, LayTheirTexturesInTurnsWithThoseThatAreDrawn)
{
    struct Mapping : QRTMappingOperator
    {
        void ComputeTextureCoordinates(const float*, int, const float*, int, const float*, int, float*) const override
        {
            // Counts those who are inside at the same time and keeps the highest number. The pause
            // of a millisecond makes it likely that a second thread comes in meanwhile if nothing
            // holds it back. The counters are mutable because the method is const.
            mostUsers = std::max<int>(mostUsers, ++users);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            --users;
        }
        mutable std::atomic<int> users = 0, mostUsers = 0;
    };
    // This pointer is used again in the last check, so the material, which lives to the end of the
    // test, has to keep the mapping alive until then.
    auto* const mapping = new Mapping;
    const QRTInternal::HeldMaterial material(new QRTGraphicMaterial);
    material->SetTextureImage(new QRTTexturePixelImage(2, 2, QRTPixelsRGB));
    material->SetMappingOperator(mapping);
    const OwnRep saved(MakeBag({MakeSolid()})), drawn(MakeBag({MakeSolid()}));
    for (const OwnRep* const scene : {&saved, &drawn}) {
        (*scene)->SetGraphicMaterial(material.Get());
        (*scene)->SetMaterialInheritance(1);
    }
    std::atomic<bool> isDrawn = false;
    std::thread saver([&] {
        // Saves over and over while the other scene is drawn, so that the two threads have many
        // chances to meet in the mapping that both scenes share.
        while (!isDrawn)
            Save(*saved);
    });
    View(*drawn).Draw(QRTViewMode::Shading | QRTViewMode::Materials);
    isDrawn = true;
    // Needed before the counter is read and before the thread object goes: destroying one that can
    // still be joined ends the program.
    saver.join();
    // Exactly 1: with 0 the mapping was never used and the test would prove nothing, with 2 both
    // threads were in it at once.
    EXPECT_EQ(mapping->mostUsers, 1);
}

/// STEP=1 takes every single byte.
TEST(SavedScenes, MayBeDamaged)
{
    const char* const wish = std::getenv("STEP");
    for (const auto& [name, make, isInXML] : Kinds) {
        const OwnRep scene(MakeBag({make()}));
        const std::string whole = Save(*scene);
        // Without STEP about 40 places are tried whatever the size: 4000 bytes give 1 + 100 = 101.
        // The added 1 keeps the step above 0 for short files; a value in STEP has to be above 0 as
        // well, or the loop wouldn't advance.
        const std::size_t step = wish ? std::strtoul(wish, nullptr, 10) : 1 + whole.size() / 40;
        for (std::size_t i = 0; i < whole.size(); i += step) {
            std::string bytes = whole;
            // Flips the highest bit and one that changes with the place: 0x88 for i = 3, but 0x80
            // alone for i = 7, where both are the same. The mask is never 0, so the byte does
            // change.
            bytes[i] = static_cast<char>(bytes[i] ^ (1 << i % 8 | 0x80));
            // There is nothing to expect here: the bytes may be refused or read as something else.
            // What counts is that reading returns and that whatever it gives can be drawn.
            if (const OwnRep read = Read(bytes))
                View(*read).Draw();
        }
    }
}

} // namespace
