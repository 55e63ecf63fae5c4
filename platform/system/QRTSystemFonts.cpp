#include "system/QRTSystemFonts.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <memory>
#include <string_view>

#include <strings.h>

namespace {

bool IsFontFile(const std::string& name)
{
    const std::size_t point = name.rfind('.');
    if (point == std::string::npos)
        return false;
    constexpr const char* endings[] = {".ttf", ".ttc", ".otf", ".otc", ".pfb", ".t1", ".afm"};
    return std::any_of(std::begin(endings), std::end(endings),
                       [&](const char* ending) { return strcasecmp(name.c_str() + point, ending) == 0; });
}

} // namespace

std::vector<std::string> QRTListSystemFontFiles()
{
    std::vector<std::string> files;
    const std::unique_ptr<FcConfig, decltype(&FcConfigDestroy)> config(FcInitLoadConfigAndFonts(), FcConfigDestroy);
    if (!config)
        return files;

    // The folders hold more than the list of fonts: metric files, and Type 1 fonts where the system hides them.
    const std::unique_ptr<FcStrList, decltype(&FcStrListDone)> folders(FcConfigGetFontDirs(config.get()),
                                                                       FcStrListDone);
    while (const FcChar8* const folder = folders ? FcStrListNext(folders.get()) : nullptr) {
        const char* const path = reinterpret_cast<const char*>(folder);
        std::vector<std::string> names;
        QRTReadDirectory(path, names);
        for (const std::string& name : names)
            if (IsFontFile(name))
                files.push_back(QRTMakePath(path, name.c_str()));
    }
    std::sort(files.begin(), files.end());
    files.erase(std::unique(files.begin(), files.end()), files.end());
    return files;
}
