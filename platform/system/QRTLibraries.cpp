#include "system/QRTLibraries.h"
#include "system/KeptText.h"
#include "system/QRTFiles.h"
#include "system/QRTTrace.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <shared_mutex>

#include <dlfcn.h>
#include <strings.h>

using namespace QRTInternal;

namespace {

struct Libraries
{
    std::shared_mutex mutex;
    std::map<std::string, std::map<std::string, void*>, std::less<>> table; // by library, then by entry
    std::map<std::pair<std::string, std::string>, const char*> catalogue;   // by class and protocol
    std::atomic<unsigned> changes = 1;                                      // of both
};

Libraries& GetLibraries()
{
    static Libraries& libraries = *new Libraries;
    return libraries;
}

/// Without the ending, so that "X" and "X.dll" are one.
std::string GetPlainName(const char* library)
{
    std::string name = QRTMakePath("", library);
    constexpr std::string_view Ending = ".dll";
    if (name.size() > Ending.size() && strcasecmp(name.c_str() + name.size() - Ending.size(), Ending.data()) == 0)
        name.resize(name.size() - Ending.size());
    return name;
}

std::string GetOwnFolder()
{
    Dl_info self;
    const bool known = dladdr(reinterpret_cast<const void*>(&QRTGetEntryPoint), &self) && self.dli_fname;
    const std::string path = known ? self.dli_fname : "";
    return path.substr(0, path.rfind('/') + 1);
}

void* Load(const std::string& path)
{
    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) {
        static const QRTTrace& trace = *new QRTTrace("QRTLibraries", "Libraries loaded by name");
        trace.Print("%s\n", dlerror());
    }
    return library;
}

void* LoadLibrary(const std::string& name)
{
    const std::size_t slash = name.rfind('/');
    const std::string folder = slash == std::string::npos ? "" : name.substr(0, slash + 1);
    const std::string file = "lib" + name.substr(folder.size()) + ".so";
    if (!folder.empty())
        return Load(folder + file);

    static const std::string& beside = *new std::string(GetOwnFolder());
    if (!beside.empty() && QRTGetFileInfo((beside + file).c_str()) == 0)
        return Load(beside + file);
    return Load(file);
}

} // namespace

LibraryHandler QRTGetEntryPoint(const char* library, const char* entry, const char*, int, int, int)
{
    const std::string name = GetPlainName(library);
    if (name.empty())
        return {};
    void* played = nullptr;
    bool isTakenOut = false;
    {
        Libraries& libraries = GetLibraries();
        const std::shared_lock lock(libraries.mutex);
        if (const auto library = libraries.table.find(name); library != libraries.table.end()) {
            const auto& entries = library->second;
            if (std::any_of(entries.begin(), entries.end(), [](const auto& given) { return given.second != nullptr; }))
                played = &library->second;
            const auto found = entries.find(entry ? entry : "");
            void* const function = entry && found != entries.end() ? found->second : nullptr;
            if (function || entries.contains("")) // what was entered itself stands by itself
                return {function, played};
            isTakenOut = found != entries.end();
        }
    }
    // Without the lock: what a library does while it is loaded may ask for others.
    void* const loaded = LoadLibrary(name);
    return {loaded && entry && !isTakenOut ? dlsym(loaded, entry) : nullptr, loaded ? loaded : played};
}

void* QRTGetFunctionAddress(const char* library, const char* entry, const char*, int, int, int)
{
    return QRTGetEntryPoint(library, entry).function;
}

unsigned QRTCountEntryPointChanges()
{
    return GetLibraries().changes.load(std::memory_order_acquire);
}

void QRTSetEntryPoint(const char* library, const char* entry, void* function)
{
    const std::string name = GetPlainName(library);
    if (name.empty())
        return;
    Libraries& libraries = GetLibraries();
    const std::unique_lock lock(libraries.mutex);
    ++libraries.changes;
    auto& entries = libraries.table[name];
    const char* const key = entry ? entry : "";
    if (function || entries.erase(key) == 0)
        entries[key] = function;
    if (entries.empty())
        libraries.table.erase(name);
}

HRESULT QRTSysGetLibNameFromCtlg(const char* className, const char* protocol, const char** library)
{
    if (!library)
        return E_INVALIDARG;
    Libraries& libraries = GetLibraries();
    const std::shared_lock lock(libraries.mutex);
    const auto found = libraries.catalogue.find({className ? className : "", protocol ? protocol : ""});
    *library = found == libraries.catalogue.end() ? nullptr : found->second;
    return *library ? S_OK : E_FAIL;
}

void QRTSysAddToCtlg(const char* className, const char* protocol, const char* library)
{
    Libraries& libraries = GetLibraries();
    const std::unique_lock lock(libraries.mutex);
    ++libraries.changes;
    libraries.catalogue[{className ? className : "", protocol ? protocol : ""}] =
        library ? QRTKeepText(library) : nullptr;
}
