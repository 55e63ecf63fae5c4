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

// Scenes in XML: KVXML, which can be read back, and XAML for other programs. What stands inside of the frame is written by
// the library QRTVisXMLStream, which has an extension for each class of reps that it knows.
// QRTSceneServices.h tells what comes back.

HRESULT QRTWriteXML(QRTRep* rep, QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options);
HRESULT QRTWriteXML(QRTRep* rep, const char* path, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXML(const QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options, QRTRep*& rep);
HRESULT QRTReadXML(const char* path, const QRTVizXMLStreamOptions& options, QRTRep*& rep);
HRESULT QRTWriteXMLLight(QRT3DLightSourceRep* light, QRTLightXmlElementItf* element,
                         const QRTVizXMLStreamOptions& options);
HRESULT QRTWriteXMLLight(QRTVizViewer* viewer, QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options);
HRESULT QRTReadXMLLight(const QRTLightXmlElementItf* element, const QRTVizXMLStreamOptions& options,
                        QRT3DLightSourceRep*& light);

// The attribute "xsi:type" names classes in a way of its own; empty: not a class that documents know.
QRTUnicodeString QRTVizXMLConvertToXSIType(const QRTString& className);
QRTString QRTVizXMLConvertFromXSIType(const QRTUnicodeString& type);

QRTUnicodeString QRTVizXMLFormatString(int value);
QRTUnicodeString QRTVizXMLFormatString(unsigned value);
QRTUnicodeString QRTVizXMLFormatString(float value);
void QRTVizXMLFormatValue(const QRTUnicodeString& text, int& value); ///< 0 for what is no number
void QRTVizXMLFormatValue(const QRTUnicodeString& text, unsigned& value);
void QRTVizXMLFormatValue(const QRTUnicodeString& text, float& value);

/// The first child of that name, with a reference. E_FAIL: none, and null.
HRESULT QRTVizXMLGetChild(const QRTLightXmlElementItf* element, const QRTUnicodeString& name,
                          QRTLightXmlElementItf*& child);
