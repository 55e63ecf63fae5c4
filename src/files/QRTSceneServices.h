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

// A scene as one stream in memory, without containers around it. Custom reps go along where the setting asks for them.
// S_FALSE: saved, with bodies coarse or missing, as status 33 of QRTWriteVrx.h tells
HRESULT QRTWriteSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting); ///< bytes for free
HRESULT QRTWriteTargetReleaseSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting,
                                        QRTVizTargetVRX target);
QRTRep* QRTReadSceneGraph(const void* bytes, int size); ///< the caller's; null: none, or damaged

// XML that other programs draw too: bags, bodies, lines, points, lights. The matrices of bags are worked into the points below
// them: a body in two places comes back as two. Texts, images, drawings, axes and what else keeps its size on the screen stand
// there as records, for this library alone, and so do filters. Materials, and with them textures, take a component of the host's.
// XAML is only written, and has faces alone. Smooth edges inside bodies, QRT3DInternalSmoothEdgeGP, stay out
// Faces, edges and lines of bodies keep their SetGeometricModelId and SetDecoration, but for the exact shapes of
// QRTVisMeasurableGP
// What stands alone is a bag, a body or a light: E_FAIL for others, which a bag takes
// QRTStgDamaged of QRTStorage.h comes with a scene that lacks what couldn't be read, and is the caller's too
HRESULT QRTWriteXML(QRTRep* rep, const char* path, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions& options, QRTRep*& read);

// Scenes whose bodies can be refined, with the options that say how these are coded. Bytes for free; a failed write
// leaves a file as it was. What can be refined already stays so with QRTUVBodies; QRTDmuBodies makes ordinary bodies of it,
// as QRTWriteVrx does. Elements keep their SetGeometricModelId, with QRTUVBodies as QRTVizUV3DRep tells, and there no
// SetDecoration but exact shapes. Faces bend there as the normals of their vertices tell: three flat sides in a row that share
// smooth ones, and turn the same way, become an arc. Two stay flat. S_FALSE is status 33
// of QRTWriteVrx.h, E_FAIL also 34
HRESULT QRTWriteUVR(QRTRep* rep, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVR(QRTRep* rep, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVR(QRTRep* rep, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options);
// Only what the application keeps of a model
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, const QRTUnicodeString& path, QRTVizUVRStreamOptions& options);
HRESULT QRTWriteUVRNoGeometry(QRTBaseUnknown* model, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options);
// As in XML, QRTStgDamaged comes with what could be read. S_FALSE: all is read, and applications keep nothing beside it
HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTRep*& read);
HRESULT QRTReadUVR(QRTILockBytes2* bytes, QRTVizUVRStreamOptions& options, QRTRep*& read);
HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTRep*& read);
HRESULT QRTReadUVR(const QRTUnicodeString& path, QRTVizUVRStreamOptions& options, QRTRep*& read);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTRep*& read);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTVizUVRStreamOptions& options, QRTRep*& read);

/// A plain scene stream from a file or an address, without its first byte; -1: it is none. The caller calls free.
int QRTLoadPlainVrxBuffer(const char* path, char*& bytes, int& size, unsigned char& first, void* = nullptr);
/// Scenes of the oldest kind. Their library doesn't exist any more: null.
QRTRep* QRTReadMarshalledVrx(const char* path, QRTSettingVrx setting);
/// Moves a stream that was taken from a container by name to its content.
void QRTSkipContainerStreamHeader(QRTStreamer& streamer);
