#pragma once

#include "streams/QRTDescribeVrx.h"
#include "system/QRTResult.h"

#include <cstddef>

class QRTBaseUnknown;
class QRTILockBytes2;
class QRTRep;
class QRTStreamer;
class QRTUnicodeString;
class QRTVizUVRStreamOptions;
class QRTVizXMLStreamOptions;

// These functions write a scene into memory, and read it. Reps of classes of the host are written where the setting asks for them.
// S_FALSE: saved, but some bodies are coarse or missing, as with the status 33 of QRTWriteVrx.h
/// The caller ends the bytes by free.
HRESULT QRTWriteSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting);
HRESULT QRTWriteTargetReleaseSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting,
                                        QRTVizTargetVRX target);
QRTRep* QRTReadSceneGraph(const void* bytes, int size); ///< the scene belongs to the caller; null: it can't be read

// These functions write scenes as XML, which other programs can draw, and read them. Other programs see groups, bodies, lines,
// points and lights. Only this library reads texts, images, drawings, filters, and axes and others with a fixed size on the screen.
// Materials and textures need a component of the host.
//
// Points are written in the coordinates of the scene, so that a body in two places comes back as two bodies. Smooth edges inside of
// bodies (QRT3DInternalSmoothEdgeGP) are left out. XAML holds faces alone, and can't be read back. Faces, edges and lines of bodies
// keep what SetGeometricModelId and SetDecoration gave them, except the exact shapes of QRTVisMeasurableGP.
//
// The rep to be written must be a group, a body or a light. E_FAIL: it is something else; put that into a group. QRTStgDamaged of
// QRTStorage.h: parts of the scene couldn't be read. The rest is there, and belongs to the caller
HRESULT QRTWriteXML(QRTRep* rep, const char* path, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions& options, QRTRep*& read);

// These functions write scenes whose bodies stay smooth from everywhere. The options tell how bodies are coded: QRTUVBodies keeps
// them smooth, and QRTDmuBodies writes ordinary ones, as QRTWriteVrx does. The caller ends the bytes by free. A save that fails
// leaves the old file as it was.
//
// With QRTUVBodies faces of ordinary bodies become round where their normals are smooth: three flat sides in a row that turn the
// same way become an arc, while two stay flat. Elements keep their SetGeometricModelId as QRTVizUV3DRep tells, but no SetDecoration
// except exact shapes.
//
// S_FALSE stands for the status 33 of QRTWriteVrx.h, E_FAIL also for 34
HRESULT QRTWriteUVR(QRTRep* rep, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVR(QRTRep* rep, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVR(QRTRep* rep, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options);
// Writes only the data that the application keeps with a model
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options);
// QRTStgDamaged: parts of the scene couldn't be read, and the rest is there. S_FALSE: all is read, and there are no data of an
// application
HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTRep*& read);
HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options, QRTRep*& read);
HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTRep*& read);
HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTVizUVRStreamOptions& options, QRTRep*& read);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTRep*& read);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTVizUVRStreamOptions& options, QRTRep*& read);

/// Reads the bytes of a scene that was saved without containers, without the first one. -1: the file is of another kind. The caller
/// ends the bytes by free.
int QRTLoadPlainVrxBuffer(const char* path, char*& bytes, int& size, unsigned char& first, void* = nullptr);
/// Always null: the library that read the oldest scenes doesn't exist any more.
QRTRep* QRTReadMarshalledVrx(const char* path, QRTSettingVrx setting);
/// Moves a stream that came from a container by its name to the beginning of its content.
void QRTSkipContainerStreamHeader(QRTStreamer& streamer);
