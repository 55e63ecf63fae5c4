#include "system/QRTMetaClass.h"
#include "system/ClassRegistry.h"
#include "system/QRTNotification.h"

#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <string_view>

using namespace QRTInternal;

namespace {

class Registry
{
public:
    QRTMetaClass* Find(std::string_view name) const
    {
        std::shared_lock lock(_mutex);
        const auto found = _classes.find(name);
        return found == _classes.end() ? nullptr : found->second.get();
    }

    QRTMetaClass* Register(const char* name, ENUMTypeOfClass kind, QRTMetaClass* base, const char* extendedClass)
    {
        std::unique_lock lock(_mutex);
        if (const auto found = _classes.find(name); found != _classes.end())
            return found->second.get();
        auto meta = std::make_unique<QRTMetaClass>(name, kind, base, extendedClass);
        QRTMetaClass* const result = meta.get();
        _classes.emplace(result->GetName(), std::move(meta));
        if (kind == QRTCodeExtensionClass)
            _extensions.emplace(result->GetExtendedClass(), result);
        return result;
    }

    std::vector<QRTMetaClass*> GetExtensionsOf(std::string_view name) const
    {
        std::shared_lock lock(_mutex);
        std::vector<QRTMetaClass*> result;
        const auto [first, last] = _extensions.equal_range(name);
        for (auto extension = first; extension != last; ++extension)
            result.push_back(extension->second);
        return result;
    }

private:
    mutable std::shared_mutex _mutex;
    std::map<std::string_view, std::unique_ptr<QRTMetaClass>> _classes; // keys are the records' own names
    std::multimap<std::string_view, QRTMetaClass*> _extensions;         // by the class they extend
};

Registry& GetRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

/// Two 64-bit FNV-1a hashes with different starts: the same name gives the same identifier in every process.
IID MakeIdFromName(std::string_view name)
{
    constexpr std::uint64_t Prime = 0x100000001b3;
    std::uint64_t low = 0xcbf29ce484222325, high = 0x6c62272e07bb0142;
    for (const char c : name) {
        low = (low ^ static_cast<std::uint8_t>(c)) * Prime;
        high = (high ^ static_cast<std::uint8_t>(c)) * Prime + 1;
    }
    IID id = {static_cast<std::uint32_t>(low >> 32),
              static_cast<std::uint16_t>(low >> 16),
              static_cast<std::uint16_t>(low),
              {}};
    std::memcpy(id.Data4, &high, sizeof id.Data4);
    return id;
}

} // namespace

QRTMetaClass::QRTMetaClass(const char* name, ENUMTypeOfClass kind, QRTMetaClass* base, const char* extendedClass)
    : _name(name ? name : ""),
      _extendedClass(extendedClass ? extendedClass : "QRTNull"),
      _base(base),
      _kind(kind),
      _idFromName(MakeIdFromName(_name)),
      _id(&_idFromName)
{}

int QRTMetaClass::IsAKindOf(const char* name) const
{
    if (!name)
        return 0;
    for (const QRTMetaClass* meta = this; meta; meta = meta->_base)
        if (meta->_name.c_str() == name) // the registry's copy, as IsA answers it
            return 1;
    const std::string_view text = name;
    for (const QRTMetaClass* meta = this; meta; meta = meta->_base)
        if (meta->_name == text)
            return 1;
    return 0;
}

int QRTMetaClass::IsAKindOf(const QRTMetaClass* other) const
{
    for (const QRTMetaClass* meta = this; meta && other; meta = meta->_base)
        if (meta == other)
            return 1;
    return 0;
}

int QRTMetaClass::IsAKindOf(const IID& id) const
{
    for (const QRTMetaClass* meta = this; meta; meta = meta->_base)
        if (meta->GetId() == id)
            return 1;
    return 0;
}

void QRTMetaClass::SetId(const IID& id)
{
    if (!(GetId() == id))
        _id.store(new IID(id), std::memory_order_release); // earlier answers stay valid
}

QRTMetaClass* fct_RetrieveMetaObject(const char* name, ENUMTypeOfClass kind, QRTMetaClass* base,
                                     const char* extendedClass, const char*, std::size_t)
{
    return GetRegistry().Register(name ? name : "", kind, base, extendedClass);
}

QRTMetaClass* QueryMetaObject(const char* name)
{
    return name ? GetRegistry().Find(name) : nullptr;
}

std::vector<QRTMetaClass*> QRTInternal::QRTGetExtensionsOf(const char* className)
{
    return GetRegistry().GetExtensionsOf(className);
}

const char* QRTRegisterEvent(const char* name)
{
    return fct_RetrieveMetaObject(name, QRTOrdinaryClass, QRTNotification::MetaObject(), "QRTNull", "Kestrova",
                                  sizeof(QRTNotification))
        ->GetName();
}
