/*
 * Keeps typed settings in memory and in text files of one line per key. The constructor lays the
 * user's file over the administrator's, whose locked settings win. Changes go to _settings, Commit
 * copies them to _committed, and Save merges them into what the user's file holds by then. _mutex
 * guards these two tables; _saveMutex guards _saved and is taken first. Lines that can't be read
 * are carried along as text.
 */
#include "system/SettingStore.h"
#include "system/QRTFileReplacement.h"
#include "system/QRTFiles.h"
#include "system/QRTTokens.h"

#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace QRTInternal {

namespace fs = std::filesystem;

namespace {

// The order must follow SettingValues, since WriteLine picks the name by index() and ReadValues
// the type by the name's place. UnreadValues, at index 6, has no name here.
constexpr const char* TypeNames[] = {"none", "int", "unsigned", "float", "double", "string"}; // by place in the variant

constexpr struct
{
    char character, letter;
} Escapes[] = {{'\\', '\\'}, {'\t', 't'}, {'\n', 'n'}, {'\r', 'r'}};

// Tabs part the fields and line ends part the settings, so both are escaped: a tab inside a value
// is written as a backslash and t.
void Append(std::string& line, std::string_view text)
{
    for (const char c : text) {
        const auto* const found = std::find_if(std::begin(Escapes), std::end(Escapes),
                                               [c](const auto& escape) { return escape.character == c; });
        if (found == std::end(Escapes))
            line += c;
        else
            (line += '\\') += found->letter;
    }
}

void Append(std::string& line, const QRTString& text)
{
    Append(line, std::string_view(text.ConvertToChar()));
}

/// The shortest text that reads back to the same number.
template <class Number>
void Append(std::string& line, Number number)
{
    char digits[32];
    line.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

bool Parse(std::string_view field, std::string& text)
{
    text.clear();
    for (std::size_t i = 0; i < field.size(); ++i) {
        if (field[i] != '\\') {
            text += field[i];
            continue;
        }
        // A backslash at the very end yields a zero, which no escape has as its letter, so the
        // field is refused instead of read past its end.
        const char letter = ++i < field.size() ? field[i] : '\0';
        const auto* const found = std::find_if(std::begin(Escapes), std::end(Escapes),
                                               [letter](const auto& escape) { return escape.letter == letter; });
        if (found == std::end(Escapes))
            return false;
        text += found->character;
    }
    return true;
}

bool Parse(std::string_view field, QRTString& text)
{
    std::string parsed;
    const bool isGood = Parse(field, parsed);
    text = QRTString(std::string_view(parsed));
    return isGood;
}

template <class Number>
bool Parse(std::string_view field, Number& number)
{
    const auto [end, failure] = std::from_chars(field.data(), field.data() + field.size(), number);
    // The whole field has to be the number: 12x stops at the x and is refused, as is a value out
    // of range.
    return failure == std::errc() && end == field.data() + field.size();
}

std::string WriteLine(std::string_view key, const Setting& setting)
{
    const auto* const unread = std::get_if<UnreadValues>(&setting.values);
    if (unread && unread->type.empty())
        return std::string(key);
    std::string line;
    Append(line, key);
    (line += '\t') += unread ? unread->type : TypeNames[setting.values.index()];
    line += setting.isLocked ? "\tL" : "\tV";
    // The ints 2 and 3 under an unlocked key a give the fields a, int, V, 2 and 3, parted by tabs.
    // Unread text brings its own leading tab.
    std::visit(
        [&line]<class Values>(const Values& values) {
            if constexpr (std::is_same_v<Values, UnreadValues>)
                line += values.text;
            else if constexpr (!std::is_same_v<Values, std::monostate>)
                for (const auto& value : values)
                    Append(line += '\t', value);
        },
        setting.values);
    return line;
}

// Goes through the type names from 1 on, as EnterLine handles none itself; past the last name the
// type is unknown. `fields` has already given key, type and lock, so the rest are values, and one
// bad value refuses them all.
template <std::size_t Type = 1>
std::optional<SettingValues> ReadValues(std::string_view type, QRTTokens& fields)
{
    if constexpr (Type == std::size(TypeNames)) {
        return std::nullopt;
    } else {
        if (type != TypeNames[Type])
            return ReadValues<Type + 1>(type, fields);
        std::variant_alternative_t<Type, SettingValues> values;
        for (std::string_view field; fields.Next(field);)
            if (!Parse(field, values.emplace_back()))
                return std::nullopt;
        return values;
    }
}

/// One line of a file. What can't be read stands under its key, or under itself when that is none or taken.
void EnterLine(std::string_view line, SettingTable& settings)
{
    QRTTokens fields(line, "\t", true);
    std::string_view keyField, type, lock;
    std::string key;
    if (!fields.Next(keyField) || !fields.Next(type) || !fields.Next(lock) || !Parse(keyField, key) || type.empty() ||
        (lock != "L" && lock != "V")) {
        settings[std::string(line)].values = UnreadValues();
        return;
    }
    Setting setting = {std::monostate(), lock == "L"};
    if (type != TypeNames[0]) {
        std::optional<SettingValues> values = ReadValues(type, fields);
        // The key was met before in this file, and values that can't be read must not replace it.
        // A later line that can be read does.
        if (!values && settings.contains(key)) {
            settings[std::string(line)].values = UnreadValues();
            return;
        }
        // `lock` is a view into `line`, so the rest starts where it ends, with the tab that
        // WriteLine relies on.
        setting.values =
            values ? std::move(*values) : UnreadValues{std::string(type), std::string(lock.end(), line.end())};
    }
    settings[key] = std::move(setting);
}

enum class FileState { Absent, Unreadable, Read };

/// An empty file says nothing, as no file does: something went wrong there. One without settings has an empty line.
FileState ReadFile(const std::string& path, SettingTable& settings)
{
    settings.clear();
    std::error_code failure;
    const fs::file_status status = fs::status(path, failure);
    if (status.type() == fs::file_type::not_found)
        return FileState::Absent;
    if (status.type() != fs::file_type::regular) // a pipe would never answer
        return FileState::Unreadable;
    std::ifstream file(path, std::ios::binary);
    if (!file)
        return FileState::Unreadable;
    bool isEmpty = true;
    // The flag turns false after the first line, even a blank one: a file of one line end counts
    // as read, one of no bytes as absent.
    for (std::string line; QRTReadLine(file, line); isEmpty = false)
        if (!line.empty())
            EnterLine(line, settings);
    if (!file.bad())
        return isEmpty ? FileState::Absent : FileState::Read;
    settings.clear(); // what came before an error says nothing about the rest
    return FileState::Unreadable;
}

std::string GetUserFolder()
{
    const char* const asked = std::getenv("QRTUserSettingPath");
    QRTTokens folders(asked ? asked : "", ";:");
    std::string_view first;
    return folders.Next(first) ? QRTMakePath("", std::string(first).c_str()) : QRTGetUserConfigFolder();
}

/// Processes that save into one folder wait for each other. A file system without locks lets them pass.
class FolderLock
{
public:
    explicit FolderLock(const fs::path& folder)
    {
        std::error_code failure;
        fs::create_directories(folder, failure);
        // The lock sits on the folder itself. O_CLOEXEC keeps a program started meanwhile from
        // inheriting the descriptor and holding the lock on.
        _descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        while (flock(_descriptor, LOCK_EX) != 0 && errno == EINTR) {
        }
    }
    ~FolderLock() { close(_descriptor); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    int _descriptor;
};

const Setting& Get(const SettingTable& table, std::string_view key)
{
    static const Setting& absent = *new Setting;
    const auto found = table.find(key);
    return found == table.end() ? absent : found->second;
}

HRESULT WriteFile(const std::string& path, const SettingTable& settings)
{
    std::error_code failure;
    fs::create_directories(fs::path(path).parent_path(), failure);
    QRTFileReplacement file(path.c_str());
    if (!file.GetFile())
        return E_FAIL;
    for (const auto& [key, setting] : settings) {
        const std::string line = WriteLine(key, setting) + '\n';
        std::fwrite(line.data(), 1, line.size(), file.GetFile());
    }
    // Without this line ReadFile would take the file for absent, and the next Save would write all
    // settings instead of the changed ones.
    if (settings.empty())
        std::fputc('\n', file.GetFile());
    return file.Finish();
}

} // namespace

SettingStore::SettingStore(const std::string& name, const char* ending)
    : _path(QRTMakePath(GetUserFolder().c_str(), (name + ending).c_str()))
{
    SettingTable read;
    for (const std::string& folder : QRTGetFolderList("QRTAdminSettingPath")) {
        ReadFile(QRTMakePath(folder.c_str(), (name + ending).c_str()), read);
        _administered.merge(read); // the first folder decides
    }
    _settings = _administered;
    ReadFile(_path, read);
    for (auto& [key, setting] : read) {
        Setting& decided = _settings[key];
        // An unread line of the user counts only where the administrator left no value. A line of
        // type none does count and hides the administrator's value.
        const bool isOfUse = !std::holds_alternative<UnreadValues>(setting.values) || decided.values.index() == 0;
        if (!decided.isLocked && isOfUse)
            decided = std::move(setting);
    }
    _committed = _saved = _settings;
}

bool SettingStore::Remove(const char* key)
{
    const std::unique_lock lock(_mutex);
    const auto found = _settings.find(key ? key : "");
    if (found == _settings.end() || found->second.values.index() == 0)
        return false;
    // The entry stays: its lock is kept, and Save can write it as none, so that an administrator's
    // value doesn't come back at the next start.
    found->second.values = std::monostate();
    return true;
}

bool SettingStore::IsLocked(const char* key) const
{
    const std::shared_lock lock(_mutex);
    return Get(_settings, key ? key : "").isLocked;
}

HRESULT SettingStore::SetLock(const char* key, bool isLocked)
{
    const std::unique_lock lock(_mutex);
    if (!isLocked && Get(_administered, key ? key : "").isLocked)
        return E_ACCESSDENIED;
    _settings[key ? key : ""].isLocked = isLocked;
    return S_OK;
}

void SettingStore::Commit()
{
    const std::unique_lock lock(_mutex);
    _committed = _settings;
}

void SettingStore::Rollback()
{
    const std::unique_lock lock(_mutex);
    // Locks stay as they are. A key added since the last commit loses its value but keeps its
    // entry. Entries are never erased from _settings, so the loop meets each committed key.
    for (auto& [key, setting] : _settings)
        setting.values = Get(_committed, key).values;
}

void SettingStore::Reset()
{
    const std::unique_lock lock(_mutex);
    for (auto& [key, setting] : _settings)
        if (!std::holds_alternative<UnreadValues>(setting.values))
            setting.values = Get(_administered, key).values;
}

void SettingStore::Reset(const char* const* keys, int count)
{
    const std::unique_lock lock(_mutex);
    for (int i = 0; i < count; ++i) {
        const auto found = _settings.find(keys[i] ? keys[i] : "");
        if (found != _settings.end())
            found->second.values = Get(_administered, found->first).values;
    }
}

HRESULT SettingStore::Save(const char* file)
{
    const std::lock_guard saving(_saveMutex);
    // Commit and GetCommitted take _mutex on their own and only briefly, so other threads can use
    // the store while files are read and written.
    Commit();
    SettingTable present = GetCommitted();
    // Another file gets the whole table, the administrator's values included. _saved stays, since
    // it speaks of the store's own file.
    if (file)
        return WriteFile(QRTMakePath("", file), present);

    // Held from reading to writing, or two processes could both read the old file and the later
    // one would undo the other's save.
    const FolderLock alone(fs::path(_path).parent_path());
    SettingTable kept;
    const FileState state = ReadFile(_path, kept);
    if (state == FileState::Unreadable)
        return E_FAIL;
    // Only what changed here since the last read or save goes over the file. If a was 1 at the
    // start, another process saved 2 and this one changed only b, the file keeps 2 for a.
    for (const auto& [key, setting] : present)
        if (state == FileState::Absent || setting != Get(_saved, key))
            kept[key] = setting;
    std::erase_if(kept, [this](const auto& entry) { // it would hide what the administrator changes later
        return entry.second == Get(_administered, entry.first);
    });
    const HRESULT result = WriteFile(_path, kept);
    // After a failure _saved stays old, so the next Save still sees the changes.
    if (SUCCEEDED(result))
        _saved = std::move(present);
    return result;
}

SettingTable SettingStore::GetCommitted() const
{
    const std::shared_lock lock(_mutex);
    return _committed;
}

std::string SettingStore::Describe(const char* key) const
{
    const std::shared_lock lock(_mutex);
    return WriteLine(key ? key : "", Get(_settings, key ? key : ""));
}

} // namespace QRTInternal
