/*
 * Keeps two tables for the whole process: which class offers which interface or component, and
 * which ties of an object are alive. A request by name tries the registered components first, then
 * the factory of the class with that name, then those of its extensions. Each table has its own
 * mutex, which is released before any creator runs, because a creator may come back to the same
 * table.
 */
#include "system/QRTComponents.h"
#include "system/ClassRegistry.h"
#include "system/Dictionary.h"
#include "system/QRTRef.h"
#include "system/QRTReferences.h"
#include "system/QRTTie.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <vector>

using namespace QRTInternal;

namespace {

struct Dictionary
{
    std::shared_mutex mutex;
    std::vector<IID> interfaces;
    std::map<const QRTMetaClass*, std::map<const QRTMetaClass*, QRTTieCreator>> offers; // by class, then by interface
    std::map<std::string, QRTBaseUnknown* (*)(), std::less<>> components;
};

Dictionary& GetDictionary()
{
    // Never deleted, so objects that end late in the process can still ask it.
    static Dictionary& dictionary = *new Dictionary;
    return dictionary;
}

bool IsKnownInterface(const IID& id)
{
    Dictionary& dictionary = GetDictionary();
    std::shared_lock lock(dictionary.mutex);
    // IID_IUnknown counts as known without ever being entered.
    return id == IID_IUnknown ||
           std::find(dictionary.interfaces.begin(), dictionary.interfaces.end(), id) != dictionary.interfaces.end();
}

QRTBaseUnknown* CreateRegistered(const char* name)
{
    Dictionary& dictionary = GetDictionary();
    std::shared_lock lock(dictionary.mutex);
    const auto found = dictionary.components.find(name);
    if (found == dictionary.components.end())
        return nullptr;
    const auto create = found->second;
    lock.unlock(); // what it makes may ask the dictionary itself
    return create();
}

QRTBaseUnknown* CreateThrough(const QRTMetaClass* maker)
{
    // There is no object yet, so the class is asked for its factory and the creator gets null. The
    // cast below holds because the creator was found under the identifier of QRTICreateInstance.
    const QRTTieCreator create = QRTFindTieCreator(maker, QRTICreateInstance::ClassId());
    const auto factory = QRTRef<QRTBaseUnknown>::Take(create ? create(nullptr) : nullptr);
    void* made = nullptr;
    if (!factory || FAILED(static_cast<QRTICreateInstance*>(factory.Get())->CreateInstance(&made)))
        return nullptr;
    return static_cast<QRTBaseUnknown*>(made);
}

QRTBaseUnknown* CreateByClass(const char* name)
{
    if (const QRTMetaClass* const meta = QueryMetaObject(name))
        if (QRTBaseUnknown* const made = CreateThrough(meta))
            return made;
    // Reached when the class is unknown, has no factory, or its factory made nothing. The first
    // extension that makes an object wins.
    for (const QRTMetaClass* const extension : QRTGetExtensionsOf(name))
        if (QRTBaseUnknown* const made = CreateThrough(extension))
            return made;
    return nullptr;
}

} // namespace

void QRTFillDictionary(const IID& id, QRTMetaClass* interfaceClass)
{
    if (!interfaceClass)
        return;
    interfaceClass->SetId(id);
    Dictionary& dictionary = GetDictionary();
    std::unique_lock lock(dictionary.mutex);
    if (std::find(dictionary.interfaces.begin(), dictionary.interfaces.end(), id) == dictionary.interfaces.end())
        dictionary.interfaces.push_back(id);
}

// A null creator is stored like any other. QRTFindTieCreator then stops at it and answers null,
// even if a base offers the interface.
void QRTFillDictionary(QRTMetaClass* implementer, QRTMetaClass* interfaceClass, QRTTieCreator create)
{
    if (!implementer || !interfaceClass)
        return;
    Dictionary& dictionary = GetDictionary();
    std::unique_lock lock(dictionary.mutex);
    dictionary.offers[implementer][interfaceClass] = create;
}

QRTTieCreator QRTInternal::QRTFindTieCreator(const QRTMetaClass* implementer, const IID& id)
{
    Dictionary& dictionary = GetDictionary();
    std::shared_lock lock(dictionary.mutex);
    // Goes from the class up to its bases, so the entry of a derived class wins over that of its
    // base.
    for (; implementer; implementer = implementer->GetBase()) {
        const auto offers = dictionary.offers.find(implementer);
        if (offers == dictionary.offers.end())
            continue;
        for (const auto& [offered, create] : offers->second)
            if (offered->GetId() == id) // asked now: an interface may get its identifier after it is offered
                return create;
    }
    return nullptr;
}

void QRTRegisterComponent(const char* name, QRTBaseUnknown* (*create)())
{
    if (!name)
        return;
    Dictionary& dictionary = GetDictionary();
    std::unique_lock lock(dictionary.mutex);
    if (create)
        dictionary.components[name] = create;
    else
        dictionary.components.erase(name);
}

HRESULT QRTInstantiateComponent(const char* name, const IID& id, void** out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // An interface that nobody has entered is refused before any component is made.
    if (!name || !IsKnownInterface(id))
        return E_NOINTERFACE;

    QRTBaseUnknown* made = CreateRegistered(name);
    if (!made)
        made = CreateByClass(name);
    // The caller's reference comes from QueryInterface, apart from the one with which the
    // component was made.
    const auto component = QRTRef<QRTBaseUnknown>::Take(made);
    return component ? component->QueryInterface(id, out) : E_NOINTERFACE;
}

namespace {

// The entries hold no references, so being listed here doesn't keep a tie alive. That is why each
// one also points to the tie's own counter.
struct LivingTies
{
    struct Entry
    {
        IID id;
        QRTBaseUnknown* tie;
        std::atomic<std::uint32_t>* references; // the tie's own
    };
    std::mutex mutex;
    // One object may have several ties, one for each interface, and for a while also an ending one
    // beside its successor.
    std::multimap<const QRTBaseUnknown*, Entry> ties; // by object
};

LivingTies& GetLivingTies()
{
    static LivingTies& ties = *new LivingTies;
    return ties;
}

} // namespace

QRTBaseUnknown* Tie_Link(QRTBaseUnknown* object, const IID& id)
{
    LivingTies& living = GetLivingTies();
    const std::lock_guard lock(living.mutex);
    const auto [first, last] = living.ties.equal_range(object);
    // The identifier is compared first, so that no other tie gets a reference. The search stops at
    // the first success, which leaves exactly one reference for the caller; a tie whose counter
    // refuses is passed over.
    const auto found = std::find_if(first, last, [&](const auto& entry) {
        return entry.second.id == id && QRTAddReferenceToLiving(*entry.second.references);
    });
    return found == last ? nullptr : found->second.tie;
}

void QRTLivingTies::Enter(QRTBaseUnknown* object, const IID& id, QRTBaseUnknown* tie,
                          std::atomic<std::uint32_t>& references)
{
    LivingTies& living = GetLivingTies();
    const std::lock_guard lock(living.mutex);
    living.ties.emplace(object, LivingTies::Entry{id, tie, &references});
}

void QRTLivingTies::Leave(QRTBaseUnknown* object, QRTBaseUnknown* tie)
{
    LivingTies& living = GetLivingTies();
    const std::lock_guard lock(living.mutex);
    const auto [first, last] = living.ties.equal_range(object);
    // Looks for the tie itself, since object and identifier may also fit a newer tie. One that was
    // never entered is ignored.
    const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second.tie == tie; });
    if (found != last)
        living.ties.erase(found);
}

QRTBaseUnknown* QRTLivingTies::Link(QRTBaseUnknown* object, const IID& id, QRTBaseUnknown* (*make)(QRTBaseUnknown*))
{
    if (!object)
        return nullptr;
    // Held over both the search and the making; otherwise two threads could each find no tie and
    // make two. It is separate from the mutex of the table, so make may call Enter. It isn't
    // recursive, so make must not call Link on the same thread.
    static std::mutex& making = *new std::mutex;
    const std::lock_guard lock(making);
    QRTBaseUnknown* const living = Tie_Link(object, id);
    return living ? living : make(object);
}
