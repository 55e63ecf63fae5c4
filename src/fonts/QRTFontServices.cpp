#include "fonts/QRTFontServices.h"

#include "system/QRTString.h"

HRESULT QRTFontGetFont(const QRTUnicodeString&, QRTFont*&)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontForVersion(const char*, QRTFont*&, int)
{
    return E_FAIL;
}

HRESULT QRTFontCheckFontForVersion(QRTFont*&, int)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontList(QRTListValQRTUnicodeString&)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontGeneralInformation(QRTFont*, QRTString&, int&, QRTString&)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontMetrics(QRTFont*, QRTFontMetrics&)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontNames(QRTFont*, QRTUnicodeString&, QRTUnicodeString&)
{
    return E_FAIL;
}

HRESULT QRTFontGetFontOtherGeneralInformation(QRTFont*, QRTString&, QRTString&, int&, int&, QRTString&, int&, float&,
                                              QRTString&, QRTString&, QRTString&)
{
    return E_FAIL;
}

HRESULT QRTGetTextPartsByFont(QRT2DGeometricTextGP*, QRTRawCollPV&)
{
    return E_FAIL;
}
