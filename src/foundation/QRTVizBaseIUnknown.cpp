#include "foundation/QRTVizBaseIUnknown.h"

HRESULT QRTVizBaseIUnknown::QueryInterface(const GUID&, void** out)
{
    if (out)
        *out = nullptr;
    return E_FAIL;
}

std::uint32_t QRTVizBaseIUnknown::AddRef()
{
    return _references.fetch_add(1, std::memory_order_relaxed) + 1;
}

std::uint32_t QRTVizBaseIUnknown::Release()
{
    const std::uint32_t left = _references.fetch_sub(1, std::memory_order_acq_rel) - 1;
    if (left == 0) {
        _references = 1; // who holds the object for a moment while it ends does not end it again
        delete this;
    }
    return left;
}
