/*
 * Declares free functions through which a host gets fonts, their data and the parts of a text. The
 * font and text classes are only forward declared, so a host can pass pointers and references to
 * them without including their headers. Results are written to reference parameters, and the
 * returned HRESULT tells whether the call succeeded.
 */
#pragma once

#include "system/QRTCollection.h"
#include "system/QRTResult.h"
#include "system/QRTUnicodeString.h"

class QRT2DGeometricTextGP;
class QRTFont;
class QRTString;
struct QRTFontMetrics;

// Fonts and what they tell about themselves, for hosts.

HRESULT QRTFontGetFont(const QRTUnicodeString& name, QRTFont*& font);
HRESULT QRTFontGetFontForVersion(const char* name, QRTFont*& font, int version);
// The pointer goes in and comes out: it may be exchanged for another font.
HRESULT QRTFontCheckFontForVersion(QRTFont*& font, int version);
HRESULT QRTFontGetFontList(QRTListValQRTUnicodeString& names);
HRESULT QRTFontGetFontGeneralInformation(QRTFont* font, QRTString& name, int& fileKind, QRTString& language);
HRESULT QRTFontGetFontMetrics(QRTFont* font, QRTFontMetrics& metrics);
HRESULT QRTFontGetFontNames(QRTFont* font, QRTUnicodeString& name, QRTUnicodeString& path);
HRESULT QRTFontGetFontOtherGeneralInformation(QRTFont* font, QRTString& familyName, QRTString& displayName, int& bold,
                                              int& italic, QRTString& shortFamilyName, int& proportional,
                                              float& italicAngle, QRTString& style, QRTString& fullName,
                                              QRTString& postScriptName);
HRESULT QRTGetTextPartsByFont(QRT2DGeometricTextGP* text, QRTRawCollPV& parts); ///< the caller owns the parts
