#include "system/QRTSystemFonts.h"

#include <algorithm>
#include <filesystem>
#include <fontconfig/fontconfig.h>
#include <memory>
#include <set>
#include <string_view>

#include <strings.h>

namespace {

bool IsFontFile(const std::string& name)
{
    const std::size_t point = name.rfind('.');
    if (point == std::string::npos)
        return false;
    constexpr const char* Endings[] = {".ttf", ".ttc", ".otf", ".otc", ".pfb", ".t1", ".afm"};
    return std::any_of(std::begin(Endings), std::end(Endings),
                       [&](const char* ending) { return strcasecmp(name.c_str() + point, ending) == 0; });
}

/// The font files of a folder and of those in it. Links may lead in a ring.
void ListFolder(const std::filesystem::path& folder, std::set<std::filesystem::path>& seen,
                std::vector<std::string>& files)
{
    std::error_code error;
    if (const auto real = std::filesystem::canonical(folder, error); error || !seen.insert(real).second)
        return;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        std::error_code unknown;
        if (name.starts_with('.'))
            continue;
        if (IsFontFile(name))
            files.push_back(entry->path());
        else if (entry->is_directory(unknown))
            ListFolder(entry->path(), seen, files);
    }
}

} // namespace

std::vector<std::string> QRTListSystemFontFiles()
{
    std::vector<std::string> files;
    // Where fonts are is all that is asked for: to look into each of them would take most of a program's start.
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfig(), FcConfigDestroy);
    const std::unique_ptr<FcStrList, decltype(&FcStrListDone)> folders(
        config ? FcConfigGetFontDirs(config.get()) : nullptr, FcStrListDone);
    std::set<std::filesystem::path> seen;
    while (const FcChar8* const folder = folders ? FcStrListNext(folders.get()) : nullptr)
        ListFolder(reinterpret_cast<const char*>(folder), seen, files);
    std::sort(files.begin(), files.end());
    files.erase(std::unique(files.begin(), files.end()), files.end());
    return files;
}
