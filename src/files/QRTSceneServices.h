#pragma once

#include "streams/QRTDescribeVrx.h"
#include "system/QRTResult.h"

#include <cstddef>

class QRTRep;
class QRTVizUVRStreamOptions;
class QRTVizXMLStreamOptions;

HRESULT QRTWriteSceneGraph(QRTRep*, void*& bytes, int& size, QRTSettingVrx);
QRTRep* QRTReadSceneGraph(const void* bytes, int size);
HRESULT QRTWriteXML(QRTRep*, const char* path, const QRTVizXMLStreamOptions&);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions&, QRTRep*& read);
HRESULT QRTWriteUVR(QRTRep*, void*& bytes, std::size_t& size, QRTVizUVRStreamOptions&);
HRESULT QRTReadUVR(const void* bytes, std::size_t size, QRTVizUVRStreamOptions&, QRTRep*& read);
