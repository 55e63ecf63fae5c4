/*
 * Declares the COM interfaces and value types through which a window describes itself to assistive
 * tools. A tool's question arrives at an IAccessible, which names the element in a VARIANT and
 * answers through out pointers, with an HRESULT for success or failure. Texts travel as BSTR, made
 * and freed by the functions here.
 */
#pragma once

#include "system/QRTComponents.h"
#include "window/QRTMessage.h"

// What assistive tools ask a window for. No desktop service stands behind it yet.

using BSTR = char16_t*;

BSTR SysAllocString(const char16_t* text); ///< a copy; null for null
// For texts from SysAllocString, since it uses delete[]; null does nothing.
void SysFreeString(BSTR text);

inline constexpr std::uint16_t VT_EMPTY = 0, VT_I4 = 3, VT_BSTR = 8;

struct VARIANT
{
    // Tells which member of the union holds. Set it together with the member: VariantClear frees
    // bstrVal whenever this is VT_BSTR.
    std::uint16_t vt;
    union
    {
        std::int32_t lVal; // VT_I4
        BSTR bstrVal;      // VT_BSTR, owned
    };
};
// Overwrites without freeing, so a variant that still owns a text needs VariantClear instead.
void VariantInit(VARIANT* variant);
HRESULT VariantClear(VARIANT* variant); ///< frees a text; the type becomes VT_EMPTY

struct RECT
{
    std::int32_t left, top, right, bottom;
};
void SetRect(RECT* rect, int left, int top, int right, int bottom);

// As in COM, QueryInterface gives the caller a reference of its own, to be returned with Release.
class IUnknown
{
public:
    virtual HRESULT QueryInterface(const QRTGUID& id, void** out) = 0;
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

protected:
    // Protected and not virtual: nobody can delete an object through an interface pointer, so its
    // life ends through Release.
    ~IUnknown() = default;
};

// Declared without a body, which is enough for the pointers below.
struct ITypeInfo;
struct DISPPARAMS;
struct EXCEPINFO;

inline constexpr QRTGUID IID_IDispatch = "{00020400-0000-0000-C000-000000000046}"_iid;

class IDispatch : public IUnknown
{
public:
    virtual HRESULT GetTypeInfoCount(std::uint32_t* count) = 0;
    virtual HRESULT GetTypeInfo(std::uint32_t index, std::uint32_t locale, ITypeInfo** out) = 0;
    virtual HRESULT GetIDsOfNames(const QRTGUID& id, char16_t** names, std::uint32_t count, std::uint32_t locale,
                                  std::int32_t* ids) = 0;
    virtual HRESULT Invoke(std::int32_t member, const QRTGUID& id, std::uint32_t locale, std::uint16_t flags,
                           DISPPARAMS* parameters, VARIANT* result, EXCEPINFO* exception, std::uint32_t* argument) = 0;

protected:
    ~IDispatch() = default;
};

inline constexpr QRTGUID IID_IAccessible = "{618736E0-3C3D-11CF-810C-00AA00389B71}"_iid;

// A child is passed by value, which copies the pointer of a text but not the text; two variants
// then share it, and only one may clear it. By convention a VT_I4 of 0 means the object itself.
class IAccessible : public IDispatch
{
public:
    virtual HRESULT get_accParent(IDispatch** out) = 0;
    virtual HRESULT get_accChildCount(std::int32_t* out) = 0;
    virtual HRESULT get_accChild(VARIANT child, IDispatch** out) = 0;
    virtual HRESULT get_accName(VARIANT child, BSTR* out) = 0;
    virtual HRESULT get_accValue(VARIANT child, BSTR* out) = 0;
    virtual HRESULT get_accDescription(VARIANT child, BSTR* out) = 0;
    virtual HRESULT get_accRole(VARIANT child, VARIANT* out) = 0;
    virtual HRESULT get_accState(VARIANT child, VARIANT* out) = 0;
    virtual HRESULT get_accHelp(VARIANT child, BSTR* out) = 0;
    virtual HRESULT get_accHelpTopic(BSTR* file, VARIANT child, std::int32_t* topic) = 0;
    virtual HRESULT get_accKeyboardShortcut(VARIANT child, BSTR* out) = 0;
    virtual HRESULT get_accFocus(VARIANT* out) = 0;
    virtual HRESULT get_accSelection(VARIANT* out) = 0;
    virtual HRESULT get_accDefaultAction(VARIANT child, BSTR* out) = 0;
    virtual HRESULT accSelect(std::int32_t flags, VARIANT child) = 0;
    virtual HRESULT accLocation(std::int32_t* left, std::int32_t* top, std::int32_t* width, std::int32_t* height,
                                VARIANT child) = 0;
    virtual HRESULT accNavigate(std::int32_t direction, VARIANT start, VARIANT* end) = 0;
    virtual HRESULT accHitTest(std::int32_t left, std::int32_t top, VARIANT* child) = 0;
    virtual HRESULT accDoDefaultAction(VARIANT child) = 0;
    virtual HRESULT put_accName(VARIANT child, BSTR name) = 0;
    virtual HRESULT put_accValue(VARIANT child, BSTR value) = 0;

protected:
    ~IAccessible() = default;
};

void QRTNotifyFocus(HWND window, std::int32_t object, std::int32_t child); ///< nobody listens
