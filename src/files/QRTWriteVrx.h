#pragma once

#include "streams/QRTDescribeVrx.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTColorMap;
class QRTILockBytes2;
class QRTRep;
class QRTStorage;
class QRTVRXSetting;
class QRTVrxHeader;

// A scene goes into a file, and comes back whole (QRTReadVrx.h):
//
//     if (QRTWriteVrx(scene, "pump.vrx", QRTVrxShowAndNoShow) == 0)
//         copy = QRTReadVrx("pump.vrx", QRTVrxUsual);
//
// With QRTVrxUsual the file holds what is shown alone, and hidden parts are lost. What is highlighted comes back so. What
// only the running program knows is left out, as the error stream tells: reps, primitives and filters of its own classes,
// filters by its model, and the choice of what a mirror reflects. Rendering styles, which are numbers in lists of the
// process, and the parameters along curves don't come back either. Wires and bodies that can be refined come back as
// ordinary ones, cut as finely as the 3D accuracy of the session asks for, and small ones so that they look round when one
// fills the view: QRTWriteUVR keeps them smooth from wherever one looks, with QRTUVBodies. Triangles and lines to a vertex
// that is no number, which no view shows, don't come back. Textures stay where a QRTMappingOperator laid them, and come
// back without it. The viewer's camera and lights go along in a QRTVrxHeader, surroundings in the settings
// (QRTVisInfiniteEnvironment::SaveToSettings).
//
// What the application keeps beside the scene (QRTVRXAdhesion.h) goes along where the top rep has a
// QRTModelIdentificator with a model.
//
// Scenes are read from the root of a file, not from a storage inside. Several in one file are bytes, each in a stream
// of a QRTStorage, and QRTReadVrx(bytes, size) reads them.
//
// A colour map is that of the viewer, `GetQRTColormap()`, where the application changed colours in it.
//
// Answers are statuses. A save that fails leaves the old file as it was.
//
//     0           done
//     1, 5        no rep; no path
//     2           the file can't be made: there is no such folder, or no right to write there
//     3 to 19     a part of the file can't be made. 10, 15 and 19: the plug-in that writes scenes may be missing
//     20          memory ended, or the scene is too deep or too large
//     21          its parts have several scales (QRT3DBagRepWithToleranceScale.h), with which no session would read it
//     22          more bytes than the size can tell
//     29          the file can't be written to its end, as when the disk is full
//     30 to 32    refused: the session shows no scene for others, the target is too old, or the accuracy isn't allowed
//     33          saved, but some bodies are coarse or missing: the file from which they were read lightly is damaged, or was
//                 overwritten meanwhile. Bytes are there, too
//     34          refused, for such a save would replace that very file: save it elsewhere
//
// QRTWriteTargetVRX answers S_FALSE for 33, and E_FAIL for the others.
std::uint32_t QRTWriteVrx(QRTRep*, void*& bytes, int& size, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVrxHeader* = nullptr); ///< bytes for free
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap*, QRTVrxHeader*,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, const QRTVRXSetting*, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTVrxHeader*, const QRTVRXSetting*, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, QRTStorage*, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect); ///< committed and closed
std::uint32_t QRTWriteTargetReleaseVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap*, QRTVizTargetVRX,
                                       QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, QRTILockBytes2*, QRTSettingVrx, QRTVizTargetVRX, QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, void*& bytes, std::uint64_t& size, QRTSettingVrx, QRTVizTargetVRX,
                          QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, const char* path, QRTSettingVrx, QRTVizTargetVRX,
                          QRTVizVRXAccessMode = QRTVrxDirect);
