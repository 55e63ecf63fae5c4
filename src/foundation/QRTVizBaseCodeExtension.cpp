// The extensions and their registrations, which share one table and one lock.

#include "foundation/QRTVizBaseCodeExtension.h"

#include "foundation/QRTVizBaseCodeExtensionID.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTLibraries.h"
#include "threads/QRTMutex.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace {

// Recursive: loading a library registers, and making an extension may ask for others.
constinit QRTMutex registryMutex;

/// By protocol and extended class, the latest registration last.
using Registrations = std::vector<QRTVizBaseCodeExtensionID*>;
using Registry = std::map<std::string, std::map<std::string, Registrations, std::less<>>, std::less<>>;

Registry& GetRegistry()
{
    static Registry& registry = *new Registry; // registrations of other libraries may outlive ours
    return registry;
}

} // namespace

QRTVizBaseCodeExtensionID::QRTVizBaseCodeExtensionID(const char* extensionClass, const char* extendedClass,
                                                     const char* protocol, Creator create)
    : _extensionClass(extensionClass), _extendedClass(extendedClass), _protocol(protocol), _create(create)
{
    if (_extendedClass && _protocol) {
        std::lock_guard lock(registryMutex);
        GetRegistry()[_protocol][_extendedClass].push_back(this);
    }
}

QRTVizBaseCodeExtensionID::~QRTVizBaseCodeExtensionID()
{
    std::lock_guard lock(registryMutex);
    SetInstance(nullptr); // it was never counted here, so it is not released either
    if (_extendedClass && _protocol)
        std::erase(GetRegistry()[_protocol][_extendedClass], this);
}

QRTVizBaseCodeExtensionID* QRTVizBaseCodeExtensionID::RetrieveID(const char* extendedClass, const char* protocol)
{
    if (!extendedClass || !protocol)
        return nullptr;
    std::lock_guard lock(registryMutex);
    const Registry& registry = GetRegistry();
    const auto classes = registry.find(protocol);
    if (classes == registry.end())
        return nullptr;
    const auto found = classes->second.find(extendedClass);
    return found == classes->second.end() || found->second.empty() ? nullptr : found->second.back();
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtensionID::GetInstance()
{
    std::lock_guard lock(registryMutex);
    if (_instance)
        _instance->AddRef();
    else if (_create)
        SetInstance(_create()); // its first reference is the caller's
    return _instance;
}

void QRTVizBaseCodeExtensionID::SetInstance(QRTVizBaseCodeExtension* extension)
{
    std::lock_guard lock(registryMutex);
    if (_instance)
        _instance->_registration = nullptr;
    _instance = extension;
    if (_instance)
        _instance->_registration = this;
}

QRTVizBaseCodeExtension::~QRTVizBaseCodeExtension()
{
    std::lock_guard lock(registryMutex);
    if (_registration)
        _registration->SetInstance(nullptr);
}

std::uint32_t QRTVizBaseCodeExtension::Release()
{
    std::lock_guard lock(registryMutex); // nobody is handed an extension that is about to end
    return QRTVizBaseIUnknown::Release();
}

/// Without a registration, the library that the catalogue names is loaded, and registers.
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForClass(const char* className, const char* protocolName,
                                                               void* object)
{
    const auto find = [&]() -> QRTVizBaseCodeExtension* {
        std::lock_guard lock(registryMutex);
        QRTVizBaseCodeExtensionID* const registration = QRTVizBaseCodeExtensionID::RetrieveID(className, protocolName);
        QRTVizBaseCodeExtension* const extension = registration ? registration->GetInstance() : nullptr;
        if (extension)
            extension->SetImpl(object);
        return extension;
    };
    if (QRTVizBaseCodeExtension* const extension = find())
        return extension;
    const char* library = nullptr;
    if (FAILED(QRTSysGetLibNameFromCtlg(className, protocolName, &library)) || !library)
        return nullptr;
    QRTGetEntryPoint(library);
    return find();
}

template <class Object>
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForObject(const QRTVizBaseCodeExtensionID* protocol,
                                                                Object* object)
{
    if (!protocol || !protocol->GetProtocolId() || !object)
        return nullptr;
    for (const QRTMetaClass* kind = object->GetMetaObject(); kind; kind = kind->GetBase())
        if (QRTVizBaseCodeExtension* const extension = FindForClass(kind->GetName(), protocol->GetProtocolId(), object))
            return extension;
    return nullptr;
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         QRTBaseUnknown* object)
{
    return FindForObject(protocol, object);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         QRTVizBaseIUnknown* object)
{
    return FindForObject(protocol, object);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         const char* className)
{
    if (!protocol || !protocol->GetProtocolId() || !className)
        return nullptr;
    return FindForClass(className, protocol->GetProtocolId(), nullptr);
}
