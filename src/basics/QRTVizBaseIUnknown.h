#pragma once

#include "system/QRTMetaClass.h"

#include <atomic>

/// The library's light counted base: a count without the interfaces of QRTBaseUnknown.
/// An object starts with one reference and is deleted with its last one; embedded objects just keep theirs.
class QRTVizBaseIUnknown
{
    QRTDeclareClass(QRTVizBaseIUnknown, QRTNoBase)

public:
    QRTVizBaseIUnknown() = default;
    QRTVizBaseIUnknown(const QRTVizBaseIUnknown&) {}                           ///< a copy starts with one reference
    QRTVizBaseIUnknown& operator=(const QRTVizBaseIUnknown&) { return *this; } ///< the count stays
    virtual ~QRTVizBaseIUnknown() = default;

    virtual HRESULT QueryInterface(const QRTGUID& id, void** out); ///< E_FAIL, out null: there are no interfaces
    virtual std::uint32_t AddRef();                                ///< the new count
    virtual std::uint32_t Release();                               ///< the new count
    virtual int IsNull() const { return 0; }

protected:
    std::atomic<std::uint32_t> _references = 1;
};
