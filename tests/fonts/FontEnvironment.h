#pragma once

#include "fonts/QRTFont.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include <unistd.h>

/// A font environment of a test's own: variables and a folder for fonts that last as long as the object. The registry is
/// built anew for it, and again for whoever comes next.
class FontEnvironment
{
public:
    FontEnvironment(std::initializer_list<std::pair<const char*, const char*>> variables = {})
        : _folder(std::filesystem::temp_directory_path() / ("fonts-" + std::to_string(getpid())))
    {
        std::filesystem::create_directories(_folder);
        Set("QRTFontPath", _folder);
        for (const auto& [name, value] : variables)
            Set(name, value);
        Forget();
    }
    ~FontEnvironment()
    {
        for (const auto& [name, value] : _former)
            value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
        std::filesystem::remove_all(_folder);
        Forget();
    }
    FontEnvironment(const FontEnvironment&) = delete;
    FontEnvironment& operator=(const FontEnvironment&) = delete;

    /// The next question builds the registry from what is there by then.
    static void Forget()
    {
        QRTFont::sResetEnvironment();
        QRTFont::sEnvFontCount = QRTFont::sEnvIncludingTTEFontCount = -1;
    }

    const std::filesystem::path& GetFolder() const { return _folder; }

    /// `name` says the sub-folder too: "TrueType/a.ttf".
    std::string AddFile(const std::string& name, const std::string& content)
    {
        const std::filesystem::path path = _folder / name;
        std::filesystem::create_directories(path.parent_path());
        std::ofstream(path, std::ios::binary) << content;
        return path;
    }

private:
    void Set(const std::string& name, const std::string& value)
    {
        const char* former = std::getenv(name.c_str());
        _former.emplace(name, former ? std::optional<std::string>(former) : std::nullopt);
        setenv(name.c_str(), value.c_str(), 1);
    }

    std::filesystem::path _folder;
    std::map<std::string, std::optional<std::string>> _former;
};
