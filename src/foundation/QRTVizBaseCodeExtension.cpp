// The extensions and their registrations, which share one table and one lock.

#include "foundation/QRTVizBaseCodeExtension.h"

#include "foundation/QRTVizBaseCodeExtensionID.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "system/QRTReferences.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace {

// Not recursive, so a method that holds it must not end an extension or a registration: both
// destructors take it again.
constinit std::mutex registryMutex; // nobody else's code runs under it

/// By protocol and extended class, the latest registration last.
using Registrations = std::vector<QRTVizBaseCodeExtensionID*>;
using Registry = std::map<std::string, std::map<std::string, Registrations, std::less<>>, std::less<>>;

Registry& GetRegistry()
{
    static Registry& registry = *new Registry; // registrations of other libraries may outlive ours
    return registry;
}

} // namespace

// An ID without an extended class or a protocol is left out of the table, since null can't be a
// key, and RetrieveID won't find it.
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
    // The vector may stay behind empty, which RetrieveID allows for. An earlier registration of
    // the same pair counts again: with A, then B registered, B is found until it ends, and A after
    // that.
    std::lock_guard lock(registryMutex);
    Connect(nullptr); // it was never counted here, so it is not released either
    if (_extendedClass && _protocol)
        std::erase(GetRegistry()[_protocol][_extendedClass], this);
}

QRTVizBaseCodeExtensionID* QRTVizBaseCodeExtensionID::RetrieveID(const char* extendedClass, const char* protocol)
{
    if (!extendedClass || !protocol)
        return nullptr;
    std::lock_guard lock(registryMutex);
    const Registry& registry = GetRegistry();
    // Looks up with find, as [] would add an entry for each pair that is merely asked about.
    const auto classes = registry.find(protocol);
    if (classes == registry.end())
        return nullptr;
    const auto found = classes->second.find(extendedClass);
    return found == classes->second.end() || found->second.empty() ? nullptr : found->second.back();
}

// Call with registryMutex held. The instance isn't counted here, so its last reference may be gone
// already; its memory is still there, because its destructor must pass the same lock to
// disconnect. An instance that can't be given a further reference is treated as absent.
QRTVizBaseCodeExtension* QRTVizBaseCodeExtensionID::GetLiving() const
{
    return _instance && QRTAddReferenceToLiving(_instance->_references) ? _instance : nullptr;
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtensionID::GetInstance()
{
    {
        std::lock_guard lock(registryMutex);
        if (QRTVizBaseCodeExtension* const living = GetLiving())
            return living;
    }
    // The creator runs without the lock, as it may register or end extensions itself. Two threads
    // can therefore both get here; the second to lock drops what it made. `made` is declared
    // before the lock so that it is released after it: the destructor of the extension would
    // otherwise wait for a lock that its own thread holds.
    auto made = QRTRef<QRTVizBaseCodeExtension>::Take(_create ? _create() : nullptr);
    std::lock_guard lock(registryMutex);
    if (QRTVizBaseCodeExtension* const living = GetLiving())
        return living; // another thread was faster
    if (made)
        Connect(made.Get());
    // The caller gets a counted reference, here as from GetLiving; the registration keeps a bare
    // pointer. Null if nothing was made.
    return made.Detach();
}

void QRTVizBaseCodeExtensionID::SetInstance(QRTVizBaseCodeExtension* extension)
{
    std::lock_guard lock(registryMutex);
    Connect(extension);
}

// Call with registryMutex held. Both pointers change together: the former instance forgets this
// registration, so that its destructor won't disconnect the one that took its place.
void QRTVizBaseCodeExtensionID::Connect(QRTVizBaseCodeExtension* extension)
{
    if (_instance)
        _instance->_registration = nullptr;
    _instance = extension;
    if (_instance)
        _instance->_registration = this;
}

// Clears the pointer in the registration before the memory goes, so that GetLiving can't read an
// ended instance.
QRTVizBaseCodeExtension::~QRTVizBaseCodeExtension()
{
    std::lock_guard lock(registryMutex);
    if (_registration)
        _registration->Connect(nullptr);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindRegistered(const char* className, const char* protocolName,
                                                                 void* object)
{
    QRTVizBaseCodeExtensionID* const registration = QRTVizBaseCodeExtensionID::RetrieveID(className, protocolName);
    QRTVizBaseCodeExtension* const extension = registration ? registration->GetInstance() : nullptr;
    // The instance may have been made for an earlier object, so it is told of the present one at
    // each find.
    if (extension)
        extension->SetImpl(object);
    return extension;
}

/// Without a registration, the library that the catalogue names is loaded, and registers.
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForClass(const char* className, const char* protocolName,
                                                               void* object)
{
    if (QRTVizBaseCodeExtension* const extension = FindRegistered(className, protocolName, object))
        return extension;
    const char* library = nullptr;
    if (FAILED(QRTSysGetLibNameFromCtlg(className, protocolName, &library)) || !library)
        return nullptr;
    // No lock is held here, since the constructors of the registrations in that library take it.
    QRTGetEntryPoint(library);
    return FindRegistered(className, protocolName, object);
}

template <class Object>
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForObject(const QRTVizBaseCodeExtensionID* protocol,
                                                                Object* object)
{
    if (!protocol || !protocol->GetProtocolId() || !object)
        return nullptr;
    // The nearest class wins: for each class both the table and the catalogue are asked before its
    // base gets a turn. The object becomes a void pointer as the type it was passed in, not as its
    // most derived one.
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

// A bare name has no meta class to climb, so base classes are not tried, and the extension is
// given a null object.
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         const char* className)
{
    if (!protocol || !protocol->GetProtocolId() || !className)
        return nullptr;
    return FindForClass(className, protocol->GetProtocolId(), nullptr);
}
