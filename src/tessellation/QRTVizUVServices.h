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

// How far curves and surfaces may be off on the screen before they are refined, in pixels, for the whole process.
float QRTVizGetUVQuality(); ///< 4 at first
void QRTVizSetUVQuality(float pixels);
HRESULT QRTVizIncreaseUVQuality(); ///< half of it; E_FAIL: it is 1 or less
HRESULT QRTVizDecreaseUVQuality(); ///< twice; E_FAIL: it is 32 or more

// Files of such bodies, by way of their coding plug-in: E_FAIL, or null, as long as it has no reader for them
HRESULT QRTReadUV(const char** names, unsigned count, QRTRep** reps);
HRESULT QRTReadUV(const char* name, QRTUVDecoder& decoder);
QRTRep* QRTReadUV(const char* name);
HRESULT QRTWriteUV(const char* name, QRTRep* rep, float sag, unsigned options);

// Whole bodies made finer by the host's mesh refiner (QRTMeshRefiner.h). E_FAIL: there is none
HRESULT QRTVizCreateMesh0RefinementLevel(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level);
HRESULT QRTVizUVRefine(QRTVizUV3DRep& rep, QRTVizRefinementLevel& refined, float& quality);
HRESULT QRTVizUVRefine(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& refined, float& quality);

// As ordinary bodies, with their exact shapes to be measured. They take the primitives of the level
HRESULT QRTVizCreateSurfacicRepFromRefinedUVRep(QRTVizUV3DRep& rep, QRTVizRefinementLevel& level,
                                                QRTSurfacicRep*& made);
HRESULT QRTVizCreateMonoWireRepFromRefinedUVRep(QRTVizMonoWireRep& rep, QRTVizRefinementLevel& level,
                                                QRTMonoWireRep*& made);
QRTRep* QRTVizConvertUVRepToStdRep(QRTRep& rep, float& quality); ///< null: another kind of rep, or a failure

struct QRTVizRepInfo
{
    std::uint32_t curvedFaces, flatFaces, edges;
    std::uint32_t borderEdges, darkEdges, blendedEdges, wires;
    std::uint32_t points, points2, points3, curves, curves2, others;
};
HRESULT QRTVizGetRepInfo(QRTRep& rep, QRTVizRepInfo& info); ///< E_FAIL: another kind of rep, and zeros
HRESULT QRTVizIsABody(QRTRep& rep);                         ///< S_OK: a body or wire that can be refined

/// What can be measured on the elements with these numbers, in the order of the numbers; null where there is none. Faces
/// come first, then the sets of the kinds from QRTVizBorderEdges to QRTVizOthers; of a wire its ends and itself. The edges of the
/// set QRTVizEdges have no number here: their GetGeometry() answers the circle or line. The caller deletes what it gets.
HRESULT GetCanonicalInformation(QRTRep& rep, QRTList<int>& elements, QRTList<QRTVizMeasurableIterator>& found);
