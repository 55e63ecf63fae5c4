/*
 * Leaves the counting to the shared reference helpers, which get the object along for its last
 * release, and turns down interface requests.
 */
#include "basics/QRTVizBaseIUnknown.h"

#include "system/QRTReferences.h"

HRESULT QRTVizBaseIUnknown::QueryInterface(const GUID&, void** out)
{
    if (out)
        *out = nullptr;
    return E_FAIL;
}

std::uint32_t QRTVizBaseIUnknown::AddRef()
{
    return QRTAddReference(_references);
}

std::uint32_t QRTVizBaseIUnknown::Release()
{
    return QRTDropReference(_references, this);
}
