#pragma once

#include "system/QRTResult.h"

#include <cstdint>

class QRT3DLightSourceRep;
class QRTLightXmlElementItf;
class QRTRep;
class QRTString;
class QRTUnicodeString;
class QRTVizViewer;
class QRTVizXMLStreamOptions;

// Help for plug-ins that write scenes as XML: KVXML, which can be read back, and XAML for other programs. QRTSceneServices.h has
// the functions for hosts, and tells what comes back.

HRESULT QRTWriteXML(QRTRep* rep, QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options);
HRESULT QRTWriteXML(QRTRep* rep, const char* path, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXML(const QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options, QRTRep*& rep);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions& options, QRTRep*& rep);
HRESULT QRTWriteXMLLight(QRT3DLightSourceRep* light, QRTLightXmlElementItf* element,
                         const QRTVizXMLStreamOptions& options);
HRESULT QRTWriteXMLLight(QRTVizViewer* viewer, QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXMLLight(const QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options,
                        QRT3DLightSourceRep*& light);

// The names of classes in the attribute "xsi:type". Empty: documents don't know this class.
QRTUnicodeString QRTVizXMLConvertToXSIType(const QRTString& className);
QRTString QRTVizXMLConvertFromXSIType(const QRTUnicodeString& type);

QRTUnicodeString QRTVizXMLFormatString(int value);
QRTUnicodeString QRTVizXMLFormatString(unsigned value);
QRTUnicodeString QRTVizXMLFormatString(float value);
void QRTVizXMLFormatValue(const QRTUnicodeString& text, int& value); ///< the value is 0 where the text is no number
void QRTVizXMLFormatValue(const QRTUnicodeString& text, unsigned& value);
void QRTVizXMLFormatValue(const QRTUnicodeString& text, float& value);

/// Finds the first child with that name. The caller gets a reference. E_FAIL: there is none, and the result is null.
HRESULT QRTVizXMLGetChild(const QRTLightXmlElementItf* element, const QRTUnicodeString& name,
                          QRTLightXmlElementItf*& child);
