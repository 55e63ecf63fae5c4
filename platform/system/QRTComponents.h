#pragma once

#include "system/QRTBaseUnknown.h"

// An interface is an abstract class that derives from QRTBaseUnknown alone, with its own identifier.
// The dictionary knows which class offers which interface.

inline constexpr QRTGUID IID_IUnknown = {0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

/// Makes the implementing object, with one reference; `object` is null when the question came by class name.
using QRTTieCreator = QRTBaseUnknown* (*)(QRTBaseUnknown* object);

void QRTFillDictionary(const QRTGUID& id, QRTMetaClass* interfaceClass); ///< an interface
void QRTFillDictionary(QRTMetaClass* implementer, QRTMetaClass* interfaceClass,
                       QRTTieCreator create); ///< last one wins

/// Makes the component of that name and asks it for the interface: a registered one, else what the class `name` or a
/// code extension of it creates. A missing component is a normal case: E_NOINTERFACE, out null, no message.
HRESULT QRTInstantiateComponent(const char* name, const QRTGUID& id, void** out);
void QRTRegisterComponent(const char* name, QRTBaseUnknown* (*create)()); ///< for programs and tests; null takes out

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
