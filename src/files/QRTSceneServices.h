#pragma once

#include "streams/QRTDescribeVrx.h"
#include "system/QRTResult.h"

#include <cstddef>

class QRTRep;
class QRTStreamer;
class QRTVizUVRStreamOptions;
class QRTVizXMLStreamOptions;

// A scene as one stream in memory, without containers around it
HRESULT QRTWriteSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting); ///< bytes for free
HRESULT QRTWriteTargetReleaseSceneGraph(QRTRep* rep, void*& bytes, int& size, QRTSettingVrx setting,
                                        QRTVizTargetVRX target);
QRTRep* QRTReadSceneGraph(const void* bytes, int size); ///< the caller's; null: none, or damaged

HRESULT QRTWriteXML(QRTRep* rep, const char* path, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions& options, QRTRep*& read);
HRESULT QRTWriteUVR(QRTRep* rep, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions& options);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTVizUVRStreamOptions& options, QRTRep*& read);

/// A plain scene stream from a file or an address, without its first byte; -1: it is none. The caller calls free.
int QRTLoadPlainVrxBuffer(const char* path, char*& bytes, int& size, unsigned char& first, void* = nullptr);
/// Scenes of the oldest kind. Their library doesn't exist any more: null.
QRTRep* QRTReadMarshalledVrx(const char* path, QRTSettingVrx setting);
/// Moves a stream that was taken from a container by name to its content.
void QRTSkipContainerStreamHeader(QRTStreamer& streamer);
