#pragma once

#include "system/QRTResult.h"
#include "system/QRTString.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <variant>
#include <vector>

namespace QRTInternal {

/// What another version wrote and this one can't read. It is kept as it stands in the file.
struct UnreadValues
{
    std::string type; // empty: the key is the whole line
    std::string text; // what follows the lock

    bool operator==(const UnreadValues&) const = default;
};

/// The values of a key, all of one type; none: the key has no value.
using SettingValues = std::variant<std::monostate, std::vector<int>, std::vector<unsigned>, std::vector<float>,
                                   std::vector<double>, std::vector<QRTString>, UnreadValues>;

struct Setting
{
    SettingValues values;
    bool isLocked = false;

    bool operator==(const Setting&) const = default;
};
using SettingTable = std::map<std::string, Setting, std::less<>>;

/// Typed values by key that outlive the process in a text file, over the administrator's values. One key a line, parted
/// by tabs: key, type, lock, values. Both kinds of repository keep theirs here.
class SettingStore
{
public:
    SettingStore(const std::string& name, const char* ending); ///< reads the files
    SettingStore(const SettingStore&) = delete;
    SettingStore& operator=(const SettingStore&) = delete;

    template <class T>
    int Count(const char* key) const ///< 0: absent or another type
    {
        const std::shared_lock lock(_mutex);
        const std::vector<T>* const stored = Find<T>(key);
        return stored ? static_cast<int>(stored->size()) : 0;
    }

    template <class T>
    int Read(const char* key, T* values, int count) const ///< how many; -1: absent or another type
    {
        const std::shared_lock lock(_mutex);
        const std::vector<T>* const stored = Find<T>(key);
        if (!stored || !values || count < 0)
            return -1;
        const int read = std::min(count, static_cast<int>(stored->size()));
        std::copy_n(stored->begin(), read, values);
        return read;
    }

    template <class T>
    int Write(const char* key, const T* values, int count) ///< `count`; -1: locked
    {
        if (count < 0 || (count > 0 && !values))
            return -1;
        const std::unique_lock lock(_mutex);
        Setting& setting = _settings[key ? key : ""];
        if (setting.isLocked)
            return -1;
        setting.values = std::vector<T>(values, values + count);
        return count;
    }

    bool Remove(const char* key); ///< false: absent

    bool IsLocked(const char* key) const;
    HRESULT SetLock(const char* key, bool lock);

    void Commit();
    void Rollback();
    void Reset(); ///< all to the administrator's values; what this version can't read is another one's, and stays
    void Reset(const char* const* keys, int count);
    /// Null: its own place. There, what other processes saved meanwhile stays, unless it was changed here too; and all
    /// of it when it can't be read, which is a failure.
    HRESULT Save(const char* file);

    std::string Describe(const char* key) const; ///< the key's line in the file

private:
    template <class T>
    const std::vector<T>* Find(const char* key) const
    {
        const auto found = _settings.find(key ? key : "");
        return found == _settings.end() ? nullptr : std::get_if<std::vector<T>>(&found->second.values);
    }

    SettingTable GetCommitted() const;

    const std::string _path;
    SettingTable _administered; // never changes
    mutable std::shared_mutex _mutex;
    SettingTable _settings, _committed;
    std::mutex _saveMutex;
    SettingTable _saved; // what this process last read from its file or wrote there
};

/// One object for each name, for the life of the process; null unless the name is a plain file name.
template <class Repository, class Make>
Repository* QRTGetNamed(const char* name, const Make& make)
{
    const std::string_view text = name ? name : "";
    const auto isPlain = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c == '-' ||
               c == '.';
    };
    if (text.empty() || !std::all_of(text.begin(), text.end(), isPlain))
        return nullptr;

    static std::mutex& mutex = *new std::mutex;
    static auto& repositories = *new std::map<std::string, Repository*, std::less<>>;
    const std::lock_guard lock(mutex);
    Repository*& repository = repositories[std::string(text)];
    if (!repository)
        repository = make();
    return repository;
}

} // namespace QRTInternal
