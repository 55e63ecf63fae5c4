#pragma once

#include "basics/list.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTMonoWireRep;
class QRTRep;
class QRTSurfacicRep;
class QRTUVDecoder;
class QRTVizMeasurableIterator;
class QRTVizMonoWireRep;
class QRTVizRefinementLevel;
class QRTVizUV3DRep;

// How many pixels triangles may lie beside the true surface before bodies are refined. This is for the whole process
float QRTVizGetUVQuality(); ///< 4 at first
void QRTVizSetUVQuality(float pixels);
HRESULT QRTVizIncreaseUVQuality(); ///< halves the distance; E_FAIL: it is 1 or less already
HRESULT QRTVizDecreaseUVQuality(); ///< doubles the distance; E_FAIL: it is 32 or more already

// Read files of such bodies by a plug-in. E_FAIL or null: there is no plug-in that can read them
HRESULT QRTReadUV(const char** names, unsigned count, QRTRep** reps);
HRESULT QRTReadUV(const char* name, QRTUVDecoder& decoder);
QRTRep* QRTReadUV(const char* name);
HRESULT QRTWriteUV(const char* name, QRTRep* rep, float sag, unsigned options);

// Refine whole bodies by a refiner that the host brings (QRTMeshRefiner.h). E_FAIL: there is none
HRESULT QRTVizCreateMesh0RefinementLevel(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level);
HRESULT QRTVizUVRefine(QRTVizUV3DRep& rep, QRTVizRefinementLevel& refined, float& quality);
HRESULT QRTVizUVRefine(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& refined, float& quality);

// Make ordinary bodies, whose exact shapes can be measured. They take over the primitives of the level
HRESULT QRTVizCreateSurfacicRepFromRefinedUVRep(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level,
                                                QRTSurfacicRep*& made);
HRESULT QRTVizCreateMonoWireRepFromRefinedUVRep(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& level,
                                                QRTMonoWireRep*& made);
QRTRep* QRTVizConvertUVRepToStdRep(QRTRep& rep, float& quality); ///< null: it failed, or the rep is of another kind

struct QRTVizRepInfo
{
    std::uint32_t curvedFaces, flatFaces, edges;
    std::uint32_t borderEdges, darkEdges, blendedEdges, wires;
    std::uint32_t points, points2, points3, curves, curves2, others;
};
/// E_FAIL: the rep is of another kind, and all of `info` is 0.
HRESULT QRTVizGetRepInfo(QRTRep& rep, QRTVizRepInfo& info);
HRESULT QRTVizIsABody(QRTRep& rep); ///< S_OK: the rep is a body or wire that can be refined

/// Tells what can be measured on the elements with these numbers, in their order. Null: there is nothing. Faces have the first
/// numbers, then the sets from QRTVizBorderEdges to QRTVizOthers. A wire has numbers for its two ends and for itself. Edges of the
/// set QRTVizEdges have no number here: their GetGeometry() tells the circle or line. The caller deletes what it gets.
HRESULT GetCanonicalInformation(QRTRep& rep, QRTList<int>& elements, QRTList<QRTVizMeasurableIterator>& found);
