/*
 * Wraps the system's file functions so that paths with either slash work: Native converts them,
 * and QRTMakePath joins them without doubling the slash between. The folder functions combine
 * environment variables with fallbacks and pass their results through QRTKeepText, so that callers
 * get pointers they needn't free. The search for a file builds on these parts: it goes through the
 * folders of a variable, then the data folder, and takes the first hit.
 */
#include "system/QRTFiles.h"
#include "system/Account.h"
#include "system/File.h"
#include "system/KeptText.h"
#include "system/QRTEnvironment.h"
#include "system/QRTFileReplacement.h"
#include "system/QRTTokens.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <istream>
#include <sys/stat.h>
#include <unistd.h>

#include <dlfcn.h>

using namespace QRTInternal;

namespace fs = std::filesystem;

namespace {

std::string Native(const char* path)
{
    std::string native = path ? path : "";
    std::replace(native.begin(), native.end(), '\\', '/');
    return native;
}

std::string GetHome()
{
    // An empty HOME counts as a missing one; the account then tells the folder.
    if (const char* const home = std::getenv("HOME"); home && *home)
        return home;
    return QRTGetAccount().home;
}

/// The user's folder for files of one kind: where the variable says, else under the home folder.
const char* GetUserFolder(const char* variable, const char* underHome)
{
    const char* const base = std::getenv(variable);
    const std::string folder = base && *base == '/' ? QRTMakePath(base, "Kestrova") // a relative one doesn't count
                                                    : QRTMakePath(GetHome().c_str(), underHome) + "/Kestrova";
    std::error_code failure; // whoever writes there will notice
    fs::create_directories(folder, failure);
    return QRTKeepText(folder);
}

/// A folder that belongs to this user and that nobody else may write.
bool IsPrivateFolder(const std::string& folder)
{
    // lstat looks at the name itself, so a symbolic link fails the test even if it leads to a
    // private folder.
    struct stat info;
    return lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == geteuid() &&
           (info.st_mode & (S_IWGRP | S_IWOTH)) == 0;
}

std::string MakeTempDirectory()
{
    constexpr const char* Mark = "QRTTemp"; // by which callers recognise the folder
    if (const char* const asked = std::getenv("QRTTemp"); asked && *asked) {
        std::string folder = Native(asked);
        // "/x" becomes "/x/QRTTemp", while "/x/myQRTTemp" contains the mark already and stays as
        // it is.
        if (folder.find(Mark) == std::string::npos)
            folder = QRTMakePath(folder.c_str(), Mark);
        std::error_code failure;
        fs::create_directories(fs::path(folder).parent_path(), failure);
        // Parents get the usual rights, but the folder itself is made for its owner alone. If it
        // exists, mkdir fails and changes nothing.
        mkdir(folder.c_str(), S_IRWXU);
        return folder;
    }

    const char* const given = std::getenv("TMPDIR");
    std::error_code failure;
    const bool isThere = given && fs::is_directory(given, failure);
    // The user's number keeps users apart who share one folder: for user 1000 it is
    // "/tmp/QRTTemp-1000".
    std::string folder = QRTMakePath(isThere ? given : "/tmp", Mark) + "-" + std::to_string(geteuid());
    mkdir(folder.c_str(), S_IRWXU);
    if (!IsPrivateFolder(folder)) { // somebody else took the name first
        // Static, because mkdtemp makes a new folder each time: later calls in this process have
        // to get the same one.
        static const std::string own = [&] {
            std::string pattern = folder + "-XXXXXX";
            return mkdtemp(pattern.data()) ? pattern : std::string();
        }();
        folder = own;
    }
    return folder;
}

bool LeavesItsFolder(const std::string& relative)
{
    // Compares whole parts of the path: "a/../b" is refused, but "a..b" is an ordinary name.
    const fs::path path = relative;
    return path.is_absolute() || std::find(path.begin(), path.end(), "..") != path.end();
}

/// Beside the folder of this library, however deep the installation puts libraries; else the source tree's.
std::string FindDataFolder()
{
    Dl_info self;
    if (dladdr(reinterpret_cast<const void*>(&QRTGetDataFolder), &self) && self.dli_fname) {
        std::error_code failure;
        fs::path folder = fs::weakly_canonical(self.dli_fname, failure).parent_path();
        // Two steps up cover "lib" and one folder below it: for a library in "/opt/lib/sub" this
        // tries "/opt/lib/share/QRTViz", then "/opt/share/QRTViz".
        for (int up = 0; up < 2; ++up) {
            folder = folder.parent_path();
            if (fs::is_directory(folder / "share/QRTViz", failure))
                return folder / "share/QRTViz";
        }
    }
    return QRT_SOURCE_DATA;
}

} // namespace

std::string QRTMakePath(const char* folder, const char* name)
{
    std::string path = Native(folder), last = Native(name);
    // With one side empty, the other comes back with its slashes converted and nothing added, so
    // an empty folder doesn't turn a relative name into an absolute one.
    if (path.empty() || last.empty())
        return path + last;
    // For a folder of slashes alone, the search gives npos, and npos + 1 is 0: all is erased, and
    // "/" with "a" still makes "/a".
    path.erase(path.find_last_not_of('/') + 1);
    last.erase(0, std::min(last.find_first_not_of('/'), last.size()));
    return path + "/" + last;
}

std::FILE* QRTOpenFile(const char* path, const char* mode)
{
    File file(std::fopen(Native(path).c_str(), mode ? mode : "r"));
    struct stat info;
    if (file && fstat(fileno(file.get()), &info) == 0 && S_ISDIR(info.st_mode)) { // opens, but holds nothing to read
        // Closing comes first, since it may itself change errno, which is to tell the caller the
        // reason.
        file.reset();
        errno = EISDIR;
    }
    return file.release();
}

bool QRTReadLine(std::istream& stream, std::string& line)
{
    if (!std::getline(stream, line))
        return false;
    if (line.ends_with('\r'))
        line.pop_back();
    return true;
}

int QRTFileAccess(const char* path, int mode)
{
    // Mode 6 asks for both rights. Mode 0 leaves 0, which is F_OK, the question whether the file
    // exists.
    return access(Native(path).c_str(), ((mode & 2) ? W_OK : 0) | ((mode & 4) ? R_OK : 0));
}

int QRTGetFileInfo(const char* path, QRTFileInfo* info)
{
    struct stat found;
    if (stat(Native(path).c_str(), &found) != 0)
        return -1;
    if (info)
        *info = {static_cast<std::uint64_t>(found.st_size), S_ISDIR(found.st_mode)};
    return 0;
}

int QRTReadDirectory(const char* folder, std::vector<std::string>& names)
{
    names.clear();
    std::error_code failure;
    fs::directory_iterator entry(Native(folder), failure);
    // A failure ends the loop, and the names found until then stay in the list although the answer
    // is -1.
    for (; !failure && entry != fs::directory_iterator(); entry.increment(failure))
        names.push_back(entry->path().filename());
    std::sort(names.begin(), names.end());
    return failure ? -1 : 0;
}

HRESULT QRTRenameFile(const char* from, const char* to)
{
    const std::string source = Native(from), target = Native(to);
    // The kernel checks and renames in one step, so a file that appears at the target meanwhile
    // isn't overwritten.
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0)
        return S_OK;
    // These two codes mean that the flag or the call isn't supported. Others, such as EEXIST for a
    // taken name, are final.
    if (errno != EINVAL && errno != ENOSYS)
        return E_FAIL;
    struct stat taken; // a file system that cannot do both at once
    // lstat also finds a link that leads nowhere, so such a name counts as taken.
    return lstat(target.c_str(), &taken) != 0 && std::rename(source.c_str(), target.c_str()) == 0 ? S_OK : E_FAIL;
}

HRESULT QRTDeleteFile(const char* path)
{
    return unlink(Native(path).c_str()) == 0 ? S_OK : E_FAIL;
}

HRESULT QRTFCopy(const char* from, const char* to, int)
{
    const File source(QRTOpenFile(from, "rb"));
    if (!source)
        return E_FAIL;
    QRTFileReplacement copy(to);
    std::array<char, 0x10000> block;
    // Without a new file the count is 0 and the loop ends at once. That case and a failed write
    // are both reported by Finish; after a read error Finish isn't called, so the old target
    // stays.
    while (const std::size_t count = copy.GetFile() ? std::fread(block.data(), 1, block.size(), source.get()) : 0)
        if (std::fwrite(block.data(), 1, count, copy.GetFile()) != count)
            break;
    return std::ferror(source.get()) ? E_FAIL : copy.Finish();
}

const char* QRTGetTempDirectory()
{
    return QRTKeepText(MakeTempDirectory());
}

const char* QRTGetDataFolder()
{
    // The variable is asked at each call, so a change takes effect; the search beside the library
    // runs once.
    if (const char* const asked = QRTGetEnv("QRTDataPath"); asked && *asked)
        return asked;
    static const char* const found = QRTKeepText(FindDataFolder());
    return found;
}

const char* QRTGetUserConfigFolder()
{
    return GetUserFolder("XDG_CONFIG_HOME", ".config");
}

const char* QRTGetUserDataFolder()
{
    return GetUserFolder("XDG_DATA_HOME", ".local/share");
}

std::vector<std::string> QRTGetFolderList(const char* variable)
{
    std::vector<std::string> folders;
    const char* const value = QRTGetEnv(variable);
    QRTTokens tokens(value ? value : "", ";:");
    for (std::string_view token; tokens.Next(token);) {
        std::string folder = Native(std::string(token).c_str());
        QRTFileInfo info;
        if (QRTGetFileInfo(folder.c_str(), &info) == 0 && info.isFolder)
            folders.push_back(std::move(folder));
    }
    return folders;
}

int QRTGetFilePathFromOfficialVariable(const char* variable, const char* relative, char* out, std::size_t size)
{
    // From here on `out` holds an empty text whenever the answer is -1, unless there is no room
    // even for that.
    if (!out || size == 0)
        return -1;
    *out = '\0';
    const std::string name = Native(relative);
    if (name.empty() || LeavesItsFolder(name))
        return -1;

    std::vector<std::string> folders = QRTGetFolderList(variable);
    // Last, so that files in the variable's folders take precedence over those that come with the
    // library.
    folders.push_back(QRTGetDataFolder());
    for (const std::string& folder : folders) {
        const std::string path = QRTMakePath(folder.c_str(), name.c_str());
        // The closing zero needs a place too: a size of 10 takes 9 characters. A path that is too
        // long is passed over, and a later, shorter folder may still fit.
        if (path.size() >= size || QRTGetFileInfo(path.c_str()) != 0)
            continue;
        std::memcpy(out, path.c_str(), path.size() + 1);
        return 0;
    }
    return -1;
}
