/*
 * Manages the texts and variants of the accessibility interfaces: texts are arrays from new[], and
 * a variant owns its text until it is cleared. Focus notices go nowhere.
 */
#include "window/QRTAccessibility.h"

#include <algorithm>
#include <string>

BSTR SysAllocString(const char16_t* text)
{
    if (!text)
        return nullptr;
    const std::size_t size = std::char_traits<char16_t>::length(text) + 1;
    // copy_n answers the end of the copy, so subtracting size leads back to its first character.
    return std::copy_n(text, size, new char16_t[size]) - size;
}

void SysFreeString(BSTR text)
{
    delete[] text;
}

void VariantInit(VARIANT* variant)
{
    *variant = {};
}

HRESULT VariantClear(VARIANT* variant)
{
    if (variant->vt == VT_BSTR)
        SysFreeString(variant->bstrVal);
    VariantInit(variant);
    return S_OK;
}

void SetRect(RECT* rect, int left, int top, int right, int bottom)
{
    *rect = {left, top, right, bottom};
}

void QRTNotifyFocus(HWND, std::int32_t, std::int32_t) {}
