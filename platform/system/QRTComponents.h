#pragma once

#include "system/QRTBaseUnknown.h"

// An interface is an abstract class that derives from QRTBaseUnknown alone, and has an identifier. The dictionary knows which class
// offers which interface.

inline constexpr QRTGUID IID_IUnknown = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

/// Makes the object that offers an interface, with one reference. `object` is null where somebody has asked by the name of the
/// class.
using QRTTieCreator = QRTBaseUnknown* (*)(QRTBaseUnknown* object);

void QRTFillDictionary(const QRTGUID& id, QRTMetaClass* interfaceClass); ///< enters an interface
void QRTFillDictionary(QRTMetaClass* implementer, QRTMetaClass* interfaceClass,
                       QRTTieCreator create); ///< replaces a former entry

/// Makes the component with this name, and asks it for an interface. E_NOINTERFACE: there is no such component, as is often the
/// case, and `out` becomes null.
HRESULT QRTInstantiateComponent(const char* name, const QRTGUID& id, void** out);
void QRTRegisterComponent(const char* name, QRTBaseUnknown* (*create)()); ///< enters a component; null removes it

class QRTICreateInstance : public QRTBaseUnknown
{
    QRTDeclareClass(QRTICreateInstance, QRTBaseUnknown)
public:
    virtual HRESULT CreateInstance(void** out) = 0;
};

class QRTISearchObject : public QRTBaseUnknown
{
    QRTDeclareClass(QRTISearchObject, QRTBaseUnknown)
public:
    virtual HRESULT Search(const QRTGUID& id, void** out) = 0;
};

class QRTISysSettingController : public QRTBaseUnknown
{
    QRTDeclareClass(QRTISysSettingController, QRTBaseUnknown)
public:
    virtual HRESULT Commit(int) = 0;
    virtual HRESULT ResetToAdminValues(const char* const* parameters, int count) = 0;
    virtual HRESULT Rollback() = 0;
    virtual HRESULT SaveRepository(const char* file) = 0;
};
