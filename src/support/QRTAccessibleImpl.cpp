/*
 * Answers the questions of assistive tools about a drawing area with fixed facts, except for the
 * place, which comes from the last focus rectangle. Queries about a child first check that it is
 * given as a number: 0 means the area itself, and other numbers mean the graphic in it. The
 * rectangle is stored in the parent's client coordinates and converted to the screen only when it
 * is asked for.
 */
#include "support/QRTAccessibleImpl.h"

#include "window/CWnd.h"

namespace {

constexpr HRESULT NoSuchMember = QRTResult(0x80020003);
constexpr std::int32_t Client = 10, Graphic = 40; // roles
constexpr std::int32_t Selected = 2, Focused = 4; // states

bool IsNumber(const VARIANT& child)
{
    return child.vt == VT_I4;
}

HRESULT GiveNumber(std::int32_t value, VARIANT* out)
{
    // A null target is reported by S_FALSE and not written to.
    if (!out)
        return S_FALSE;
    VariantInit(out);
    out->vt = VT_I4;
    out->lVal = value;
    return S_OK;
}

} // namespace

void QRTAccessibleImpl::ChangFocus(float x, float y, float w, float h)
{
    // The sum goes to the top and y to the bottom: x 10, y 20, w 30, h 5 store left 10, top 25,
    // right 40, bottom 20. accLocation then gives the height as 20 - 25 = -5.
    SetRect(&_focus, static_cast<int>(x), static_cast<int>(y + h), static_cast<int>(x + w), static_cast<int>(y));
}

HRESULT QRTAccessibleImpl::QueryInterface(const IID& id, void** out)
{
    // The three interfaces share one pointer, since IAccessible derives from the other two. The
    // out pointer is cleared for other ids.
    if (id != IID_IUnknown && id != IID_IDispatch && id != IID_IAccessible) {
        *out = nullptr;
        return E_NOTIMPL;
    }
    *out = static_cast<IAccessible*>(this);
    AddRef();
    return S_OK;
}

HRESULT QRTAccessibleImpl::get_accParent(IDispatch** out)
{
    *out = nullptr;
    return S_FALSE;
}

HRESULT QRTAccessibleImpl::get_accChildCount(std::int32_t* out)
{
    *out = 1;
    return S_OK;
}

HRESULT QRTAccessibleImpl::get_accChild(VARIANT child, IDispatch** out)
{
    if (!IsNumber(child))
        return E_INVALIDARG;
    *out = this;
    return S_OK;
}

HRESULT QRTAccessibleImpl::get_accName(VARIANT child, BSTR* out)
{
    if (!IsNumber(child))
        return E_INVALIDARG;
    *out = SysAllocString(child.lVal == 0 ? u"Parent" : u"Gamin");
    return S_OK;
}

HRESULT QRTAccessibleImpl::get_accValue(VARIANT child, BSTR*)
{
    return IsNumber(child) ? NoSuchMember : E_INVALIDARG;
}

HRESULT QRTAccessibleImpl::get_accRole(VARIANT child, VARIANT* out)
{
    return IsNumber(child) ? GiveNumber(child.lVal == 0 ? Client : Graphic, out) : E_INVALIDARG;
}

HRESULT QRTAccessibleImpl::get_accState(VARIANT child, VARIANT* out)
{
    return IsNumber(child) ? GiveNumber(Selected | Focused, out) : E_INVALIDARG;
}

HRESULT QRTAccessibleImpl::get_accKeyboardShortcut(VARIANT child, BSTR*)
{
    return IsNumber(child) ? S_FALSE : E_INVALIDARG;
}

HRESULT QRTAccessibleImpl::accSelect(std::int32_t, VARIANT child)
{
    return IsNumber(child) ? E_NOTIMPL : E_INVALIDARG;
}

HRESULT QRTAccessibleImpl::accLocation(std::int32_t* left, std::int32_t* top, std::int32_t* width, std::int32_t* height,
                                       VARIANT child)
{
    if (!IsNumber(child))
        return E_INVALIDARG;
    // A copy, because the conversion below changes the corners in place. Converting the stored
    // rectangle would shift it again at each query.
    RECT place = _focus;
    // Without a parent the client coordinates are given as they are.
    if (_parent) {
        _parent->ClientToScreen(place.left, place.top);
        _parent->ClientToScreen(place.right, place.bottom);
    }
    *left = place.left;
    *top = place.top;
    *width = place.right - place.left;
    *height = place.bottom - place.top;
    return S_OK;
}
