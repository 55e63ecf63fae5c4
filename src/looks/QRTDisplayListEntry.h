#pragma once

#include "looks/QRTGraphicAttributeSet.h"

#include <cstdint>

/// The streams of a display list: which kind of element goes where. They are played in ascending order, but for what a
/// drawing render puts between them.
enum QRTVizElementType : std::int32_t {
    QRTOccluderSolids = 0,   ///< copies of the two streams of the same order, for occlusion passes
    QRTOccluderSurfaces = 1, //
    QRTLights = 2,
    QRTSolids = 3,          ///< closed: their backs are never seen
    QRTSurfaces = 4,        ///< open
    QRTTransparent = 5,     //
    QRTInDepth = 6,         ///< edges, lines, marks and texts
    QRTHiddenEdges = 7,     //
    QRTDefaultIn2DMode = 8, ///< the first of the priorities, 8 to 41
    QRTFirstPriority = 9,
    QRTDefault = 26,
    QRTLastPriority = 41,
    QRTHighlightedInDepth = 42,
    QRTHighlighted = 43,
    QRTFurtiveInDepth = 44,
    QRTFurtive = 45,
    QRTFlat = 46 ///< everything of a 2D view
};
inline constexpr int QRTStreamCount = 47;

namespace QRTInternal {
/// QRTRender::InheritElementType(QRTHighlightedInDepth, …): highlights cover those of the scene, but for what one sees through
/// and what stands before all else.
inline constexpr int InDepthAlone = 3;
} // namespace QRTInternal

// An entry of a stream is a value of 64 bits and an opcode of 32, in two arrays side by side:
//
//     values   | matrix* | 0x000000FF | 0xFD040430 | face* | face* |   0   |
//     types    |   49    |     53     |     54     |  12   |  12   |  51   |
//                 push     colour word   look word   two faces      pop
//
// The operations that draw a primitive: name, opcode, class of the value, and the call with which the player draws it:
// `render` is the current render, `value` the primitive, `view` and `port` the view for which it is drawn, `view3D` and
// `port3D` the same of a 3D view.

// clang-format off
#define QRT_DISPLAY_LIST_PRIMITIVES(Entry)                                                                                  \
    Entry(Marker3D,              0, QRT3DMarkerGP,           render.Draw3DMarker(value))                                    \
    Entry(VizMarker3D,           1, QRTViz3DMarker,          render.DrawQRTViz3DMarker(&value))                             \
    Entry(VizIndexedMarker3D,    2, QRTVizIndexed3DMarker,   render.DrawQRTVizIndexed3DMarker(&value))                      \
    Entry(Line3D,                3, QRT3DLineGP,             render.Draw3DLine(value))                                      \
    Entry(VizLine3D,             4, QRTViz3DLine,            render.DrawQRTViz3DLine(&value))                               \
    Entry(VizUVLine3D,           5, QRTVizUV3DLine,          render.DrawQRTVizUV3DLine(&value, view3D, port3D))                 \
    Entry(IndexedLine3D,         6, QRT3DIndexedLineGP,      render.Draw3DIndexedLine(value))                               \
    Entry(BufferedIndexedLine3D, 7, QRT3DIndexedLineGPVBO,   render.Draw3DBufferedIndexedLine(value))                       \
    Entry(Edge3D,                8, QRT3DEdgeGP,             render.Draw3DEdge(value))                                      \
    Entry(VizEdge3D,             9, QRTViz3DEdge,            render.DrawQRTViz3DEdge(&value))                               \
    Entry(VizUVEdge3D,          10, QRTVizUV3DEdge,          render.DrawQRTVizUV3DEdge(&value, view3D, port3D))                 \
    Entry(BufferedEdge3D,       11, QRT3DEdgeGP,             render.Draw3DBufferedEdge(value))                              \
    Entry(Face3D,               12, QRT3DFaceGP,             render.Draw3DFace(value))                                      \
    Entry(Face3D1D,             13, QRT3DFaceGP,             render.Draw3DFace1DTexture(value))                             \
    Entry(Face3D2D,             14, QRT3DFaceGP,             render.Draw3DFace2DTexture(value))                             \
    Entry(VizFace3D,            15, QRTViz3DFace,            render.DrawQRTViz3DFace(&value))                               \
    Entry(VizFace3D1D,          16, QRTViz3DFace,            render.DrawQRTViz3DFace1DTexture(&value))                      \
    Entry(VizFace3D2D,          17, QRTViz3DFace,            render.DrawQRTViz3DFace2DTexture(&value))                      \
    Entry(VizUVFace3D,          18, QRTVizUV3DFace,          render.DrawQRTVizUV3DFace(&value, view3D, port3D))                 \
    Entry(BufferedFace3D,       21, QRT3DFaceGP,             render.Draw3DBufferedFace(value, TakeFaceIndex()))             \
    Entry(BufferedFace3D1D,     22, QRT3DFaceGP,             render.Draw3DBufferedFace1DTexture(value, TakeFaceIndex()))    \
    Entry(BufferedFace3D2D,     23, QRT3DFaceGP,             render.Draw3DBufferedFace2DTexture(value, TakeFaceIndex()))    \
    Entry(PlanarFace3D,         24, QRT3DPlanarFaceGP,       render.Draw3DPlanarFace(value))                                \
    Entry(PlanarFace3D1D,       25, QRT3DPlanarFaceGP,       render.Draw3DPlanarFace1DTexture(value))                       \
    Entry(PlanarFace3D2D,       26, QRT3DPlanarFaceGP,       render.Draw3DPlanarFace2DTexture(value))                       \
    Entry(Cylinder3D,           27, QRT3DCylinderGP,         render.Draw3DCylinder(value, GetPendingValue()))               \
    Entry(Cylinder3D1D,         28, QRT3DCylinderGP,         render.Draw3DCylinder1DTexture(value, GetPendingValue()))      \
    Entry(Cylinder3D2D,         29, QRT3DCylinderGP,         render.Draw3DCylinder2DTexture(value, GetPendingValue()))      \
    Entry(CurvedPipe3D,         30, QRT3DCurvedPipeGP,       render.Draw3DCurvedPipe(value))                                \
    Entry(CurvedPipe3D1D,       31, QRT3DCurvedPipeGP,       render.Draw3DCurvedPipe1DTexture(value))                       \
    Entry(CurvedPipe3D2D,       32, QRT3DCurvedPipeGP,       render.Draw3DCurvedPipe2DTexture(value))                       \
    Entry(Mirror3D,             33, QRT3DMirrorGP,           DrawMirror(value, 0))                                          \
    Entry(Mirror3D1D,           34, QRT3DMirrorGP,           DrawMirror(value, 1))                                          \
    Entry(Mirror3D2D,           35, QRT3DMirrorGP,           DrawMirror(value, 2))                                          \
    Entry(Dynamic,              36, QRTDynamicGP,            render.DrawDynamicGP(value, view, port))              \
    Entry(VizDynamic,           37, QRTVizDynamicPrimitive,  render.DrawQRTVizDynamicPrimitive(value, view, port)) \
    Entry(PrimitiveSet,         38, QRTVizPrimitiveSet,      render.DrawPrimitiveSet(&value, view3D, port3D))                   \
    Entry(Marker2D,             39, QRT2DMarkerGP,           render.Draw2DMarker(value))                                    \
    Entry(Line2D,               40, QRT2DLineGP,             render.Draw2DLine(value))                                      \
    Entry(Rectangle2D,          41, QRT2DRectangleGP,        render.Draw2DRectangle(value))                                 \
    Entry(Polygon2D,            42, QRT2DPolygonGP,          render.Draw2DPolygon(value))                                   \
    Entry(GeometricText2D,      43, QRT2DGeometricTextGP,    render.Draw2DGeometricText(value, view, port))        \
    Entry(QuadStrip2D,          44, QRT2DQuadStripGP,        render.Draw2DQuadStrip(value))                                 \
    Entry(ArcEllipse2D,         45, QRT2DArcEllipseGP,       render.Draw2DArcEllipse(value, view, port))           \
    Entry(ArcCircle2D,          46, QRT2DArcCircleGP,        render.Draw2DArcCircle(value, view, port))            \
    Entry(SurfaceAtCut,         47, QRT3DBoundingGP,         render.DrawSurfaceAtCut(value))                                \
    Entry(LightSource,          68, QRT3DLightSourceGP,      render.DrawLightSource(value))
// clang-format on

enum QRTDisplayListOpcode : std::uint32_t {
#define QRT_OPCODE(Name, Code, ...) QRTDraw##Name = Code,
    QRT_DISPLAY_LIST_PRIMITIVES(QRT_OPCODE)
#undef QRT_OPCODE

        QRTPushMatrix4 = 49,   ///< a QRT4x4Matrix
    QRTPushMatrix3 = 50,       ///< a QRT3x3Matrix
    QRTPopMatrix = 51,         //
    QRTReferenceValue = 52,    //
    QRTColorWord = 53,         ///< pending, until a look word or an inheritance takes it
    QRTLookWord = 54,          //
    QRTPendingValue = 55,      //
    QRTRefinement = 56,        //
    QRTQuality = 57,           ///< a float
    QRTBufferedFaceIndex = 58, ///< of the next buffered face
    QRTVertexBuffer = 59,      //
    QRTToleranceScale = 60,    ///< from 1 on as it is, a fraction as negative millionths
    QRTPolygonMode = 61,       //
    QRTPolygonOffset = 62,     //
    QRTClippingMode = 63,      //
    QRTAllElementsInZ = 64,    //
    QRTViewDirection = 65,     ///< four floats
    QRTFurtiveFlag = 66,       //
    QRTMaterial = 67,          ///< 1: none; 2: stays as it is
    QRTViewpointCopy = 69,     //
    QRTViewportCopy = 70,      //
    QRTTextCounter = 71,       //
    QRTColorMask = 72,         //
    QRTDialog = 73,            ///< 1 opens, 0 closes
    QRTClusterBlock = 74,      ///< 0 opens, 1 closes
    QRTClusterSphere = 75,     ///< four floats
    QRTEndClusterSphere = 76,  //
    QRTInside = 77,            //
    QRTRepViewMode = 78,       ///< -1 closes
    QRTEndScissor = 79,        //
    QRTEndClippingPlanes = 80, ///< a record of planes
    QRTEndClippingSections = 81,
    QRTEndSubClippingSections = 82,
    QRTScissor = 83,          ///< a polygon, its number of points first
    QRTClippingPlanes = 84,   ///< a record of planes
    QRTClippingSections = 85, ///< a filter
    QRTSubClippingSections = 86,
    QRTInheritedLookWord = 87,
    QRTInheritedKinds = 88, ///< kinds of QRTInheritance
    QRTLeaves = 89,         ///< leaves of blocks; this and the next two only in streams as they were recorded
    QRTBagAsAWhole = 90,    ///< all that a bag draws
    QRTSheetPages = 91,     ///< pages of a drawing
    QRTCutSolid = 92,       ///< begins in a cut: its key in QRTInternal::CutOrder
    QRTCutWalls = 93        ///< the same, behind it: QRTInternal::SolidWalls of several colours
};

constexpr bool QRTIsPrimitive(std::uint32_t opcode)
{
    return opcode < QRTPushMatrix4 || opcode == QRTDrawLightSource;
}

/// Or a text, or an image.
constexpr bool QRTMayBeMark(std::uint32_t opcode)
{
    return opcode <= QRTDrawVizIndexedMarker3D || opcode == QRTDrawDynamic || opcode == QRTDrawVizDynamic;
}

/// What an entry keeps of attributes: of the colour word only a direct colour.
inline QRTGraphicAttributeSet QRTGetRecordedLook(const QRTGraphicAttributeSet& attributes)
{
    return attributes.HasDirectColor()
               ? attributes
               : QRTGraphicAttributeSet(attributes.GetLookWord(), QRTGraphicAttributeSet().GetColorWord());
}
