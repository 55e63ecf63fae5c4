#pragma once

#include "system/QRTMetaClass.h"

#include <atomic>

/// Base of the counted objects: an object starts with one reference and ends with its last one.
class QRTBaseUnknown
{
    QRTDeclareClass(QRTBaseUnknown, QRTNoBase)
public:
    QRTBaseUnknown() = default;
    QRTBaseUnknown(const QRTBaseUnknown&) {}                           ///< a copy starts with one reference
    QRTBaseUnknown& operator=(const QRTBaseUnknown&) { return *this; } ///< the count stays
    virtual ~QRTBaseUnknown();

    virtual std::uint32_t AddRef();  ///< the new count
    virtual std::uint32_t Release(); ///< the new count; at 0 the object is deleted

    virtual HRESULT QueryInterface(const QRTGUID& id,
                                   void** out);       ///< adds a reference; failure: E_NOINTERFACE, out null
    QRTBaseUnknown* QueryInterface(const char* name); ///< the same by name, or null
    static QRTBaseUnknown* QueryInterface(const char* className, const char* interfaceName); ///< without an object

    virtual QRTBaseUnknown* GetImpl(int = 0) const;         ///< the object itself, or the one behind a forwarder
    virtual int IsEqual(const QRTBaseUnknown* other) const; ///< the same implementation
    virtual int IsNull() const;                             ///< 0

protected:
    std::atomic<std::uint32_t> _references = 1; // some classes end themselves late and write it
};
