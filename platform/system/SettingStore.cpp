#include "system/SettingStore.h"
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
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr const char* typeNames[] = {"none", "int", "unsigned", "float", "double", "string"}; // by place in the variant

constexpr struct
{
    char character, letter;
} escapes[] = {{'\\', '\\'}, {'\t', 't'}, {'\n', 'n'}, {'\r', 'r'}};

void Append(std::string& line, std::string_view text)
{
    for (const char c : text) {
        const auto* const found = std::find_if(std::begin(escapes), std::end(escapes),
                                               [c](const auto& escape) { return escape.character == c; });
        if (found == std::end(escapes))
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
        const char letter = ++i < field.size() ? field[i] : '\0';
        const auto* const found = std::find_if(std::begin(escapes), std::end(escapes),
                                               [letter](const auto& escape) { return escape.letter == letter; });
        if (found == std::end(escapes))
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
    return failure == std::errc() && end == field.data() + field.size();
}

std::string WriteLine(std::string_view key, const Setting& setting)
{
    std::string line;
    Append(line, key);
    (line += '\t') += typeNames[setting.values.index()];
    line += setting.isLocked ? "\tL" : "\tV";
    std::visit(
        [&line](const auto& values) {
            if constexpr (!std::is_same_v<decltype(values), const std::monostate&>)
                for (const auto& value : values)
                    Append(line += '\t', value);
        },
        setting.values);
    return line;
}

template <std::size_t Type = 1>
std::optional<SettingValues> ReadValues(std::string_view type, QRTTokens& fields)
{
    if constexpr (Type == std::variant_size_v<SettingValues>) {
        return std::nullopt;
    } else {
        if (type != typeNames[Type])
            return ReadValues<Type + 1>(type, fields);
        std::variant_alternative_t<Type, SettingValues> values;
        for (std::string_view field; fields.Next(field);)
            if (!Parse(field, values.emplace_back()))
                return std::nullopt;
        return values;
    }
}

/// False, and nothing entered, for a line that makes no sense.
bool ReadLine(std::string_view line, std::string& key, Setting& setting)
{
    QRTTokens fields(line, "\t", true);
    std::string_view keyField, type, lock;
    if (!fields.Next(keyField) || !fields.Next(type) || !fields.Next(lock) || !Parse(keyField, key) ||
        (lock != "L" && lock != "V"))
        return false;
    setting.isLocked = lock == "L";
    if (type == typeNames[0]) {
        setting.values = std::monostate();
        return true;
    }
    std::optional<SettingValues> values = ReadValues(type, fields);
    if (values)
        setting.values = std::move(*values);
    return values.has_value();
}

/// What the file says that can be read; `decided` keeps what it holds already. False: there is none to read.
bool ReadFile(const std::string& path, SettingTable& table, bool (*mayReplace)(const Setting& decided))
{
    std::error_code failure;
    if (!fs::is_regular_file(path, failure)) // a pipe would never answer
        return false;
    std::ifstream file(path, std::ios::binary);
    if (!file)
        return false;
    for (std::string line, key; QRTReadLine(file, line);) {
        Setting setting;
        if (!ReadLine(line, key, setting))
            continue;
        const auto [place, isNew] = table.try_emplace(key);
        if (isNew || mayReplace(place->second))
            place->second = std::move(setting);
    }
    return true;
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

/// Whole or not at all: a crash leaves the old file or the new one.
HRESULT ReplaceFile(const std::string& path, const std::string& content)
{
    std::error_code failure;
    const fs::path target = fs::weakly_canonical(path, failure); // a link stays one
    if (failure)
        return E_FAIL;
    fs::create_directories(target.parent_path(), failure);
    struct stat old;
    const mode_t rights = stat(target.c_str(), &old) == 0 ? old.st_mode & 0777 : 0644;
    std::string beside = target.string() + ".XXXXXX";
    const int descriptor = mkstemp(beside.data());
    std::FILE* const file = descriptor < 0 ? nullptr : fdopen(descriptor, "wb");
    if (!file)
        return E_FAIL;
    bool isWritten = std::fwrite(content.data(), 1, content.size(), file) == content.size();
    isWritten = std::fflush(file) == 0 && fchmod(descriptor, rights) == 0 && fsync(descriptor) == 0 && isWritten;
    isWritten = std::fclose(file) == 0 && isWritten;
    if (isWritten && std::rename(beside.c_str(), target.c_str()) == 0)
        return S_OK;
    unlink(beside.c_str());
    return E_FAIL;
}

const Setting& Get(const SettingTable& table, std::string_view key)
{
    static const Setting& absent = *new Setting;
    const auto found = table.find(key);
    return found == table.end() ? absent : found->second;
}

std::string WriteLines(const SettingTable& settings)
{
    std::string content;
    for (const auto& [key, setting] : settings)
        content += WriteLine(key, setting) + '\n';
    return content;
}

} // namespace

SettingStore::SettingStore(const std::string& name, const char* ending)
    : _path(QRTMakePath(GetUserFolder().c_str(), (name + ending).c_str()))
{
    for (const std::string& folder : QRTGetFolderList("QRTAdminSettingPath"))
        ReadFile(QRTMakePath(folder.c_str(), (name + ending).c_str()), _administered,
                 [](const Setting&) { return false; });
    _settings = _administered;
    ReadFile(_path, _settings, [](const Setting& decided) { return !decided.isLocked; });
    _committed = _saved = _settings;
}

bool SettingStore::Remove(const char* key)
{
    const std::unique_lock lock(_mutex);
    const auto found = _settings.find(key ? key : "");
    if (found == _settings.end() || found->second.values.index() == 0)
        return false;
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
    for (auto& [key, setting] : _settings)
        setting.values = Get(_committed, key).values;
}

void SettingStore::Reset()
{
    const std::unique_lock lock(_mutex);
    for (auto& [key, setting] : _settings)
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
    if (file) {
        Commit();
        return ReplaceFile(QRTMakePath("", file), WriteLines(GetCommitted()));
    }
    const FolderLock alone(fs::path(_path).parent_path());
    Commit();
    SettingTable present = GetCommitted();
    SettingTable kept = MergeIntoFile(present);
    std::erase_if(kept, [this](const auto& entry) { // it would hide what the administrator changes later
        return entry.second == Get(_administered, entry.first);
    });
    const HRESULT result = ReplaceFile(_path, WriteLines(kept));
    if (SUCCEEDED(result))
        _saved = std::move(present);
    return result;
}

SettingTable SettingStore::GetCommitted() const
{
    const std::shared_lock lock(_mutex);
    return _committed;
}

SettingTable SettingStore::MergeIntoFile(const SettingTable& present) const
{
    SettingTable merged;
    if (!ReadFile(_path, merged, [](const Setting&) { return true; }))
        return present;
    for (const auto& [key, setting] : present)
        if (setting != Get(_saved, key))
            merged[key] = setting;
    return merged;
}

std::string SettingStore::Describe(const char* key) const
{
    const std::shared_lock lock(_mutex);
    return WriteLine(key ? key : "", Get(_settings, key ? key : ""));
}
