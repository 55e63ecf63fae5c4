/*
 * Answers registry questions from a map in memory, from root and key to named texts. Lookups go
 * through WithKey, which holds the one lock while its callback runs, and QRTRegistrySet makes keys
 * and values as they are needed. Keys and names are compared exactly, capitals included.
 */
#include "window/QRTRegistry.h"

#include <iterator>
#include <map>
#include <mutex>
#include <utility>

namespace {

using Values = std::map<std::u16string, std::u16string>;
using Keys = std::map<std::pair<QRTRegistryRoot, std::u16string>, Values>;

struct Registry
{
    std::mutex mutex;
    Keys keys;
};

// Never destroyed, so that static objects can still ask while the process ends.
Registry& GetRegistry()
{
    static Registry& registry = *new Registry;
    return registry;
}

/// Calls `use` with the key's values, if it exists.
template <class Use>
bool WithKey(QRTRegistryRoot root, const char16_t* key, Use use)
{
    Registry& registry = GetRegistry();
    // Held while `use` runs: a callback that called a registry function would lock the mutex
    // twice.
    const std::lock_guard lock(registry.mutex);
    const auto found = registry.keys.find({root, key});
    return found != registry.keys.end() && use(found->second);
}

} // namespace

bool QRTRegistryOpen(QRTRegistryRoot root, const char16_t* key)
{
    return WithKey(root, key, [](const Values&) { return true; });
}

bool QRTRegistryRead(QRTRegistryRoot root, const char16_t* key, const char16_t* value, std::u16string& out)
{
    return WithKey(root, key, [&](const Values& values) {
        const auto found = values.find(value);
        if (found == values.end())
            return false;
        out = found->second;
        return true;
    });
}

bool QRTRegistryEnumerate(QRTRegistryRoot root, const char16_t* key, unsigned index, std::u16string& value,
                          std::u16string& out)
{
    return WithKey(root, key, [&](const Values& values) {
        if (index >= values.size())
            return false;
        // The order is that of the names, so a value set between two calls can shift the indices
        // after it.
        const auto found = std::next(values.begin(), index);
        value = found->first;
        out = found->second;
        return true;
    });
}

void QRTRegistrySet(QRTRegistryRoot root, const char16_t* key, const char16_t* value, std::u16string_view content)
{
    Registry& registry = GetRegistry();
    const std::lock_guard lock(registry.mutex);
    registry.keys[{root, key}][value] = content;
}
