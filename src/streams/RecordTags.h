#pragma once

/// The byte that stands before the record of a graphic primitive or filter, where the reader cannot know what follows.
/// Reps have numbers of the same row, 97 to 179: QRTStreamerClassNames.cpp lists them.
namespace QRTRecordTag {

enum Tag : unsigned char {
    Face3D = 80,
    PlanarFace3D = 81,
    Line3D = 82,
    Marker3D = 84,
    FixedArrow3D = 85,
    FixedPlane3D = 86,
    Cylinder3D = 87,
    CurvedPipe3D = 88,
    AnnotationText3D = 89,
    Edge3D = 96,
    GeometricText2D = 105,
    Arrow3D = 119,
    ArcCircle2D = 121,
    ArcEllipse2D = 128,
    Line2D = 129,
    Marker2D = 130,
    Polygon2D = 131,
    Rectangle2D = 132,
    SmoothEdge3D = 134,
    ArrowSymbol2D = 135,
    Symbol2D = 136,
    LightSource = 144,
    LayerFilter = 155,
    ArcEllipse3D = 156,
    ArcCircle3D = 157,
    Image3D = 160,
    EdgeWithParameters3D = 162,
    AnnotationText2D = 164,
    FixedArrow2D = 165,
    Image2D = 166,
    NurbsCurve2D = 167,
    PolyBezier2D = 168,
    PolyPolygon2D = 169,
    ClippingPlanes = 177,
    Scissor = 178,
    PerforatedPolygon2D = 180,
    NoRecord = 255 ///< the primitive has no form in this version, or nothing to tell
};

} // namespace QRTRecordTag
