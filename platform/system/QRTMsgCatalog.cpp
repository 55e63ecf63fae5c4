#include "system/QRTMsgCatalog.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

struct MessageTable
{
    std::map<std::string, std::string, std::less<>> texts;

    const std::string* Find(const char* key) const
    {
        const auto found = texts.find(key ? key : "");
        return found == texts.end() || found->second.empty() ? nullptr : &found->second;
    }
};

namespace {

std::string GetLanguage()
{
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* const value = std::getenv(variable);
        if (value && *value) {
            const std::string_view locale = value;
            return std::string(locale.substr(0, locale.find_first_of("_.@")));
        }
    }
    return "en";
}

std::string_view Trim(std::string_view text)
{
    const std::size_t first = std::min(text.find_first_not_of(" \t"), text.size());
    return text.substr(first, text.find_last_not_of(" \t") + 1 - first);
}

std::string WithLineEnds(std::string_view text)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char next = i + 1 < text.size() ? text[i + 1] : '\0';
        if (text[i] == '\\' && (next == 'n' || next == '\\')) {
            result += next == 'n' ? '\n' : '\\';
            ++i;
        } else
            result += text[i];
    }
    return result;
}

std::unique_ptr<MessageTable> ReadCatalog(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    QRTFileInfo info;
    if (!file || QRTGetFileInfo(path.c_str(), &info) != 0 || info.isFolder)
        return nullptr;
    auto messages = std::make_unique<MessageTable>();
    for (std::string line; QRTReadLine(file, line);) {
        const std::size_t equals = line.find('=');
        const std::string_view key = Trim(std::string_view(line).substr(0, equals));
        if (equals != std::string::npos && !key.starts_with('#'))
            messages->texts.insert_or_assign(std::string(key),
                                             WithLineEnds(Trim(std::string_view(line).substr(equals + 1))));
    }
    return messages;
}

/// Read once, and kept for ever by its path. Null: no such catalogue.
const MessageTable* GetCatalog(const char* name)
{
    const std::string_view text = name ? name : "";
    if (text.empty() || text.find_first_of("/\\") != std::string_view::npos)
        return nullptr;

    static std::mutex& mutex = *new std::mutex;
    static auto& catalogs = *new std::map<std::string, std::unique_ptr<MessageTable>>;
    const std::lock_guard lock(mutex);
    const std::string folder = QRTMakePath(QRTGetDataFolder(), "messages/"), file = std::string(text) + ".txt";
    for (const std::string& path : {folder + GetLanguage() + "/" + file, folder + file}) {
        const auto known = catalogs.find(path);
        if (known != catalogs.end())
            return known->second.get();
        if (auto messages = ReadCatalog(path))
            return catalogs.emplace(path, std::move(messages)).first->second.get();
    }
    return nullptr;
}

/// Calls `put` with the text between the marks {1} {2} ... and the number of each; 0 with the last piece.
template <class Put>
void Split(std::string_view text, const Put& put)
{
    std::size_t from = 0;
    for (std::size_t open = 0; (open = text.find('{', open)) != std::string_view::npos; ++open) {
        int number = 0;
        const char* const end = text.data() + text.size();
        const char* const close = std::from_chars(text.data() + open + 1, end, number).ptr;
        if (number < 1 || close == end || *close != '}')
            continue;
        put(text.substr(from, open - from), number);
        open = close - text.data();
        from = open + 1;
    }
    put(text.substr(from), 0);
}

QRTUnicodeString ToUnicode(std::string_view text)
{
    return QRTUnicodeString(QRTString(text));
}

} // namespace

HRESULT QRTMsgCatalog::Load(const char* name)
{
    _messages = GetCatalog(name);
    return _messages ? S_OK : E_FAIL;
}

bool QRTMsgCatalog::HasMessage(const char* key) const
{
    return _messages && _messages->Find(key);
}

int QRTMsgCatalog::GetParameterCount(const char* key) const
{
    int count = 0;
    if (const std::string* const text = _messages ? _messages->Find(key) : nullptr)
        Split(*text, [&count](std::string_view, int number) { count = std::max(count, number); });
    return count;
}

QRTUnicodeString QRTMsgCatalog::GetMessage(const char* key, const char* defaultText) const
{
    const std::string* const text = _messages ? _messages->Find(key) : nullptr;
    return text ? ToUnicode(*text) : QRTUnicodeString(defaultText ? defaultText : key);
}

QRTUnicodeString QRTMsgCatalog::BuildMessage(const char* catalog, const char* key, const QRTUnicodeString* parameters,
                                             int count, const char* defaultText)
{
    QRTMsgCatalog messages;
    messages.Load(catalog);
    const std::string* const found = messages._messages ? messages._messages->Find(key) : nullptr;
    const char* const otherwise = defaultText ? defaultText : key;
    QRTUnicodeString result;
    Split(found       ? std::string_view(*found)
          : otherwise ? otherwise
                      : "",
          [&](std::string_view piece, int number) {
              result.Append(ToUnicode(piece));
              if (parameters && number >= 1 && number <= count)
                  result.Append(parameters[number - 1]);
          });
    return result;
}
