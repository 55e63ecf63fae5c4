#pragma once

/// The versions that changed a form of scene streams, seven digits each. Writers and readers ask alike, so that old files
/// stay readable and older programs can be written for:
///
///     if (streamer.GetCurrentVersion() >= QRTStreamVersion::NamingContexts)
///
/// Numbers above the current one are forms that are read and written already, but not yet by default.
namespace QRTStreamVersion {

enum Version : int {
    CompactIndices = 1000501,  ///< indices of faces and edges in the streamer's compact forms
    ShortNormals = 1000801,    ///< normals of faces take 16 bits a component
    ModelIds = 1100200,        ///< primitives know their geometric model
    MaterialKinds = 1100500,   ///< reps tell how they hand their material on
    CompactIntegers = 1100600, ///< integers, class names and small indices of one byte; faces and edges count vertices
    PlainModelIds = 1100700,   ///< in 32 bits, no longer compact. Faces have an orientation
    Decorations = 1100800,     ///< of primitives. Reps have an identifier and a layer
    TextureMark = 1100821,     ///< one more byte in faces
    EdgeBase = 1100910,        ///< edges begin like all primitives. Fixed planes have a visual mode
    Headers = 1101000,         ///< files have a header record
    NamingContexts = 1101020,  ///< of reps
    NormalsByAxis = 1101221,   ///< arrays of normals, coded by their largest component
    ContainerVersions = 1101310, ///< a container tells its version …
    ContainerOrder = 1101320,    ///< … and that of its stream before it
    ScreenSizes = 1101330,       ///< of 2D boxes. Headers tell wire gaps and the smoothness of edges
    MainStreams = 1101340,       ///< the data of a container stand in a stream of their own
    PackedGeometry = 1101410, ///< of faces, edges, lines and marks, which may lack it; compact unsigned integers
    ArrowPlaces = 1101411,       ///< arrow symbols know their place, size and symbol
    PackedOrientation = 1101430, ///< of packed faces. The oldest version that can still be written
    TextOptions = 1101600,       ///< of geometric texts
    Arcs = 1101700,              ///< 3D circles and ellipses
    Images = 1101720,            ///< 3D images
    FontVersions = 1101730,      ///< of geometric texts
    SessionScales = 1101800,     ///< headers tell the scale of the session
    Annotations = 1101810,       ///< 2D annotation texts, arrows, curves, images and polygons of several outlines
    CuttingFilters = 1101820,    ///< clipping planes and scissors
    PolygonPoints = 1101840, ///< polygons of several outlines count the points that the filling added
    LineKinds = 1101850,     ///< 2D lines tell how they are meant
    PolygonHoles = 1101860,  ///< polygons with holes keep their outlines
    FilledPoints = 1101900,  ///< all polygons count the points that the filling added
    LongStrips = 1101910,    ///< lengths of strips and fans are integers, no longer indices
    Current = LongStrips,
    BlockOrder = 1101911 ///< of compressed images
};

} // namespace QRTStreamVersion
