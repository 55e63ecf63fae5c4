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
// With QRTVrxUsual the file holds visible parts alone, and hidden ones are lost. Highlighted parts come back highlighted.
//
// The file lacks what only the running program knows, and the error stream names it: reps, primitives and filters of the program's
// own classes, filters by its model, and the list of parts that a mirror reflects. Rendering styles and the parameters along curves
// are lost too.
//
// Wires and bodies that can be refined come back as ordinary ones. They are as fine as the 3D accuracy of the session asks for, and
// small ones look round when one fills the view. QRTWriteUVR with QRTUVBodies keeps them smooth from everywhere.
//
// Textures come back in their places, but without the QRTMappingOperator that laid them there. Camera and lights of a viewer are
// saved with a QRTVrxHeader, and an ambiance by QRTVisInfiniteEnvironment::SaveToSettings.
//
// Data that the application keeps beside the scene (QRTVRXAdhesion.h) are saved with it, if the top rep has a QRTModelIdentificator
// with a model.
//
// To save several scenes in one file, write the bytes of each into a stream of a QRTStorage, and read them by
// QRTReadVrx(bytes, size).
//
// Applications that changed colours in the colour map of their viewer pass it: `viewer->GetQRTColormap()`.
//
// Each function answers a status. A save that fails leaves the old file as it was.
//
//     0           done
//     1, 5        the rep is null; the path is
//     2           the file can't be made: there is no such folder, or no right to write there
//     3 to 19     a part of the file can't be made. 10, 15 and 19: the plug-in that writes scenes may be missing
//     20          memory ended, or the scene is too deep or too large
//     21          its parts have several scales (QRT3DBagRepWithToleranceScale.h), and no session could read it
//     22          the scene takes more bytes than an int can count
//     29          the file can't be written to its end, as when the disk is full
//     30 to 32    refused: the session doesn't save scenes for others, the target is too old, or the accuracy isn't allowed
//     33          saved, but some bodies are coarse or missing, since the file from which they were read lightly is damaged or was
//                 overwritten meanwhile
//     34          refused: bodies as with 33 would be lost, since this save would replace the file from which they come. Save the
//                 scene under another name
//
// QRTWriteTargetVRX answers S_FALSE for 33, and E_FAIL for the others.
std::uint32_t QRTWriteVrx(QRTRep*, void*& bytes, int& size, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVrxHeader* = nullptr); ///< the caller ends the bytes by free
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap*, QRTVrxHeader*,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, const QRTVRXSetting*, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, const char* path, QRTVrxHeader*, const QRTVRXSetting*, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect);
std::uint32_t QRTWriteVrx(QRTRep*, QRTStorage*, QRTSettingVrx, QRTColorMap* = nullptr,
                          QRTVizVRXAccessMode = QRTVrxDirect); ///< the storage is committed and closed
std::uint32_t QRTWriteTargetReleaseVrx(QRTRep*, const char* path, QRTSettingVrx, QRTColorMap*, QRTVizTargetVRX,
                                       QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, QRTILockBytes2*, QRTSettingVrx, QRTVizTargetVRX, QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, void*& bytes, std::uint64_t& size, QRTSettingVrx, QRTVizTargetVRX,
                          QRTVizVRXAccessMode = QRTVrxDirect);
HRESULT QRTWriteTargetVRX(QRTRep*, const char* path, QRTSettingVrx, QRTVizTargetVRX,
                          QRTVizVRXAccessMode = QRTVrxDirect);
