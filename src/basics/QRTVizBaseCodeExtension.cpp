// The extensions and their registrations, which share one table and one lock.

#include "basics/QRTVizBaseCodeExtension.h"

#include "basics/QRTVizBaseCodeExtensionID.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTLibraries.h"
#include "system/QRTRef.h"
#include "system/QRTReferences.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

int CodeExtensionUseMultiPro = 0;

namespace {

constinit std::mutex registryMutex; // nobody else's code runs under it

/// By protocol and extended class, the latest registration last.
using Registrations = std::vector<QRTVizBaseCodeExtensionID*>;
using Registry = std::map<std::string, std::map<std::string, Registrations, std::less<>>, std::less<>>;

Registry& GetRegistry()
{
    static Registry& registry = *new Registry; // registrations of other libraries may outlive ours
    return registry;
}

/// Which registration served the objects of a class for a protocol, null for none. Answers are good until somebody
/// registers or the tables of the libraries change.
class Answers
{
public:
    using Question = std::pair<const QRTMetaClass*, const char*>;

    /// Grows with each change.
    static unsigned GetTime() { return _registrations + QRTCountEntryPointChanges(); }
    static void NoteRegistration() { ++_registrations; }

    std::optional<QRTVizBaseCodeExtensionID*> Find(const Question& question)
    {
        std::lock_guard lock(_mutex);
        if (_time != GetTime())
            return {};
        const auto found = _known.find(question);
        return found == _known.end() ? std::nullopt : std::optional(found->second);
    }

    /// Found at some time, and kept if that is still now.
    void Keep(const Question& question, QRTVizBaseCodeExtensionID* registration, unsigned time)
    {
        std::lock_guard lock(_mutex);
        if (_time != time)
            _known.clear();
        _time = time;
        _known[question] = registration;
    }

private:
    static inline std::atomic<unsigned> _registrations = 0;
    std::mutex _mutex;
    std::map<Question, QRTVizBaseCodeExtensionID*> _known;
    unsigned _time = 0;
};

Answers& GetAnswers()
{
    static Answers& answers = *new Answers;
    return answers;
}

} // namespace

QRTVizBaseCodeExtensionID::QRTVizBaseCodeExtensionID(const char* extensionClass, const char* extendedClass,
                                                     const char* protocol, Creator create)
    : _extensionClass(extensionClass), _extendedClass(extendedClass), _protocol(protocol), _create(create)
{
    if (_extendedClass && _protocol) {
        std::lock_guard lock(registryMutex);
        GetRegistry()[_protocol][_extendedClass].push_back(this);
        Answers::NoteRegistration();
    }
}

QRTVizBaseCodeExtensionID::~QRTVizBaseCodeExtensionID()
{
    std::lock_guard lock(registryMutex);
    Connect(nullptr); // it was never counted here, so it is not released either
    Answers::NoteRegistration();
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
    auto made = QRTRef<QRTVizBaseCodeExtension>::Take(_create ? _create() : nullptr);
    std::lock_guard lock(registryMutex);
    if (QRTVizBaseCodeExtension* const living = GetLiving())
        return living; // another thread was faster
    if (made)
        Connect(made.Get());
    return made.Detach();
}

void QRTVizBaseCodeExtensionID::SetInstance(QRTVizBaseCodeExtension* extension)
{
    std::lock_guard lock(registryMutex);
    Connect(extension);
    Answers::NoteRegistration();
}

void QRTVizBaseCodeExtensionID::Connect(QRTVizBaseCodeExtension* extension)
{
    if (_instance)
        _instance->_registration = nullptr;
    _instance = extension;
    if (_instance)
        _instance->_registration = this;
}

unsigned QRTVizBaseCodeExtension::CountChanges()
{
    return Answers::GetTime();
}

QRTVizBaseCodeExtension::~QRTVizBaseCodeExtension()
{
    std::lock_guard lock(registryMutex);
    if (_registration)
        _registration->Connect(nullptr);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::Serve(QRTVizBaseCodeExtensionID* registration, void* object)
{
    QRTVizBaseCodeExtension* const extension = registration ? registration->GetInstance() : nullptr;
    if (extension)
        extension->SetImpl(object);
    return extension;
}

/// Another one for each thread that lives.
static const void* GetThread()
{
    static thread_local char mark;
    return &mark;
}

void* QRTVizBaseCodeExtension::GetImpl() const
{
    std::lock_guard lock(registryMutex);
    const auto own = std::ranges::find(_served, GetThread(), &Served::thread);
    return own != _served.end() ? own->object : _served.empty() ? nullptr : _served.back().object;
}

void QRTVizBaseCodeExtension::SetImpl(void* object)
{
    std::lock_guard lock(registryMutex);
    const auto own = std::ranges::find(_served, GetThread(), &Served::thread);
    if (own != _served.end())
        own->object = object;
    else
        _served.push_back({GetThread(), object});
}

/// Without a registration, the library that the catalogue names is loaded, and registers.
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForClass(const char* className, const char* protocolName,
                                                               void* object)
{
    const auto retrieve = [=] { return QRTVizBaseCodeExtensionID::RetrieveID(className, protocolName); };
    if (QRTVizBaseCodeExtension* const extension = Serve(retrieve(), object))
        return extension;
    const char* library = nullptr;
    if (FAILED(QRTSysGetLibNameFromCtlg(className, protocolName, &library)) || !library)
        return nullptr;
    QRTGetEntryPoint(library);
    return Serve(retrieve(), object);
}

template <class Object>
QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindForObject(const QRTVizBaseCodeExtensionID* protocol,
                                                                Object* object)
{
    if (!protocol || !protocol->GetProtocolId() || !object)
        return nullptr;
    const Answers::Question question(object->GetMetaObject(), protocol->GetProtocolId());
    if (const auto known = GetAnswers().Find(question)) {
        if (!*known)
            return nullptr;
        if (QRTVizBaseCodeExtension* const extension = Serve(*known, object))
            return extension;
    }
    const unsigned time = Answers::GetTime();
    const auto [objectClass, protocolName] = question;
    QRTVizBaseCodeExtension* extension = nullptr;
    QRTVizBaseCodeExtensionID* registration = nullptr;
    bool isLasting = true; // a registration without an extension may have one later
    for (const QRTMetaClass* kind = objectClass; kind && !extension; kind = kind->GetBase()) {
        extension = FindForClass(kind->GetName(), protocolName, object);
        registration = QRTVizBaseCodeExtensionID::RetrieveID(kind->GetName(), protocolName);
        isLasting = isLasting && (extension || !registration);
    }
    if (isLasting)
        GetAnswers().Keep(question, registration, time);
    return extension;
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

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::FindRegistered(const QRTVizBaseCodeExtensionID* protocol,
                                                                 const char* className, void* object)
{
    if (!protocol || !object)
        return nullptr;
    return Serve(QRTVizBaseCodeExtensionID::RetrieveID(className, protocol->GetProtocolId()), object);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         const char* className, QRTBaseUnknown* object)
{
    return FindRegistered(protocol, className, object);
}

QRTVizBaseCodeExtension* QRTVizBaseCodeExtension::GetExt(const QRTVizBaseCodeExtensionID* protocol,
                                                         const char* className, QRTVizBaseIUnknown* object)
{
    return FindRegistered(protocol, className, object);
}
