#pragma once

#include "system/QRTMetaClass.h"

#include <atomic>

/// Base of objects that count their references. A new object has one reference. Whoever keeps a pointer to it calls AddRef, and
/// Release when the pointer isn't needed any more. The last Release ends the object.
class QRTBaseUnknown
{
    QRTDeclareClass(QRTBaseUnknown, QRTNoBase)
public:
    QRTBaseUnknown() = default;
    QRTBaseUnknown(const QRTBaseUnknown&) {}                           ///< the copy has one reference
    QRTBaseUnknown& operator=(const QRTBaseUnknown&) { return *this; } ///< both objects keep their own references
    virtual ~QRTBaseUnknown();

    virtual std::uint32_t AddRef();  ///< answers how many references there are now
    virtual std::uint32_t Release(); ///< answers how many references are left. With 0 the object has ended

    /// The caller gets a reference. E_NOINTERFACE: the object hasn't this interface, and `out` becomes null.
    virtual HRESULT QueryInterface(const QRTGUID& id, void** out);
    /// Finds the interface by its name; null: the object hasn't it.
    QRTBaseUnknown* QueryInterface(const char* name);
    /// Asks a class, not an object.
    static QRTBaseUnknown* QueryInterface(const char* className, const char* interfaceName);

    /// The object itself, or the one for which this one only forwards calls.
    virtual QRTBaseUnknown* GetImpl(int = 0) const;
    virtual int IsEqual(const QRTBaseUnknown* other) const; ///< 1: both are the same object
    virtual int IsNull() const;                             ///< always 0 here

protected:
    std::atomic<std::uint32_t> _references = 1; // some classes end themselves late and write it
};
