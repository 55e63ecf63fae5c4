/*
 * Declares the accessible object of a drawing area, which the area keeps up to date through its
 * focus rectangle and its parent window. Queries with a real answer are implemented apart; the
 * rest refuse with E_NOTIMPL and leave their out parameters as they were. Reference counting never
 * ends the object's life, so its owner must keep it for as long as a tool may call it.
 */
#pragma once

#include "window/QRTAccessibility.h"

class CWnd;

/// Describes a drawing area to assistive tools: a client with one graphic in it, which has the focus. The area owns it;
/// its references are only counted.
class QRTAccessibleImpl : public IAccessible
{
public:
    virtual ~QRTAccessibleImpl() = default;

    void ChangFocus(float x, float y, float w, float h); ///< y is the upper edge less the height
    // Gives the stored rectangle itself, so a caller can change it without ChangFocus and then has
    // to keep the same order of edges.
    RECT& GetRect() { return _focus; }
    // Only the pointer is kept. accLocation calls through it, so it must be valid or null whenever
    // a tool asks for the place.
    void SetParent(CWnd* parent) { _parent = parent; }

    HRESULT QueryInterface(const QRTGUID& id, void** out) override;
    std::uint32_t AddRef() override { return ++_references; }
    // Reaching 0 deletes nothing.
    std::uint32_t Release() override { return --_references; }

    HRESULT get_accParent(IDispatch** out) override;
    HRESULT get_accChildCount(std::int32_t* out) override;
    HRESULT get_accChild(VARIANT child, IDispatch** out) override;
    HRESULT get_accName(VARIANT child, BSTR* out) override;
    HRESULT get_accValue(VARIANT child, BSTR* out) override;
    HRESULT get_accRole(VARIANT child, VARIANT* out) override;
    HRESULT get_accState(VARIANT child, VARIANT* out) override;
    HRESULT get_accKeyboardShortcut(VARIANT child, BSTR* out) override;
    HRESULT accSelect(std::int32_t flags, VARIANT child) override;
    HRESULT accLocation(std::int32_t* left, std::int32_t* top, std::int32_t* width, std::int32_t* height,
                        VARIANT child) override; ///< of the focus, on the screen: the height is below 0

    // clang-format off
    HRESULT GetTypeInfoCount(std::uint32_t*) override { return E_NOTIMPL; }
    // Although QueryInterface hands out IDispatch, calls by name or number are refused here and
    // below; tools have to call the IAccessible methods directly.
    HRESULT GetTypeInfo(std::uint32_t, std::uint32_t, ITypeInfo**) override { return E_NOTIMPL; }
    HRESULT GetIDsOfNames(const QRTGUID&, char16_t**, std::uint32_t, std::uint32_t, std::int32_t*) override { return E_NOTIMPL; }
    HRESULT Invoke(std::int32_t, const QRTGUID&, std::uint32_t, std::uint16_t, DISPPARAMS*, VARIANT*, EXCEPINFO*, std::uint32_t*) override { return E_NOTIMPL; }
    HRESULT get_accDescription(VARIANT, BSTR*) override { return E_NOTIMPL; }
    HRESULT get_accHelp(VARIANT, BSTR*) override { return E_NOTIMPL; }
    HRESULT get_accHelpTopic(BSTR*, VARIANT, std::int32_t*) override { return E_NOTIMPL; }
    // A tool learns of the focus from get_accState instead, which reports it for the area and the
    // graphic alike.
    HRESULT get_accFocus(VARIANT*) override { return E_NOTIMPL; }
    HRESULT get_accSelection(VARIANT*) override { return E_NOTIMPL; }
    HRESULT get_accDefaultAction(VARIANT, BSTR*) override { return E_NOTIMPL; }
    HRESULT accNavigate(std::int32_t, VARIANT, VARIANT*) override { return E_NOTIMPL; }
    HRESULT accHitTest(std::int32_t, std::int32_t, VARIANT*) override { return E_NOTIMPL; }
    HRESULT accDoDefaultAction(VARIANT) override { return E_NOTIMPL; }
    // Name and value can't be changed from outside.
    HRESULT put_accName(VARIANT, BSTR) override { return E_NOTIMPL; }
    HRESULT put_accValue(VARIANT, BSTR) override { return E_NOTIMPL; }
    // clang-format on

private:
    // In client coordinates of the parent; holds until the first ChangFocus.
    RECT _focus = {0, 0, 10, 10};
    CWnd* _parent = nullptr;
    // The count starts with the owner's own reference.
    std::uint32_t _references = 1;
};
