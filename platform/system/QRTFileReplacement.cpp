#include "system/QRTFileReplacement.h"
#include "system/QRTFiles.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <filesystem>
#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// Links lead to the file that is to be replaced, so that they stay.
std::string FollowLinks(const char* path)
{
    std::string native = QRTMakePath("", path);
    std::error_code failure;
    const std::filesystem::path target = std::filesystem::weakly_canonical(native, failure);
    return failure ? native : target.string();
}

/// The beginning of a long name is enough, up to a whole letter: file systems take no more bytes.
std::string GetNameBeside(const std::string& path, int number)
{
    const auto isWithinLetter = [](char byte) { return (byte & 0xC0) == 0x80; };
    const std::string ending = ".saving" + std::to_string(number);
    const std::size_t begin = path.rfind('/') + 1;
    std::size_t end = std::min(path.size(), begin + NAME_MAX - ending.size());
    while (end < path.size() && end > begin && isWithinLetter(path[end]))
        --end;
    return path.substr(0, end) + ending;
}

/// Whether an opened file belongs to nobody else: a process that writes holds its lock, and one that is done has taken
/// the name away. File systems without locks are trusted as long as the file is empty.
bool TakeOver(int descriptor, const std::string& name)
{
    const bool isLocked = flock(descriptor, LOCK_EX | LOCK_NB) == 0;
    if (!isLocked && errno == EWOULDBLOCK)
        return false;
    struct stat opened, named;
    return fstat(descriptor, &opened) == 0 && lstat(name.c_str(), &named) == 0 && named.st_ino == opened.st_ino &&
           S_ISREG(opened.st_mode) && opened.st_uid == geteuid() && opened.st_nlink == 1 &&
           (isLocked || opened.st_size == 0) && ftruncate(descriptor, 0) == 0;
}

/// So that the new name outlives the loss of power.
void SaveFolderOf(const std::string& path)
{
    const std::string folder = std::filesystem::path(path).parent_path().string();
    const int descriptor = open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return;
    fsync(descriptor);
    close(descriptor);
}

} // namespace

QRTFileReplacement::QRTFileReplacement(const char* path) : _path(FollowLinks(path))
{
    struct stat old;
    _replaces = stat(_path.c_str(), &old) == 0;
    if (_replaces && (S_ISDIR(old.st_mode) || access(_path.c_str(), W_OK) != 0))
        return;
    if (_replaces && !S_ISREG(old.st_mode)) {
        _file.reset(QRTOpenFile(_path.c_str(), "w+b")); // a device
        return;
    }
    OpenBeside();
    if (_descriptor < 0)
        return;
    if (_replaces) {
        [[maybe_unused]] const int given = fchown(_descriptor, old.st_uid, old.st_gid); // as far as we may
        fchmod(_descriptor, old.st_mode & 0777);
    }
    _file.reset(fdopen(fcntl(_descriptor, F_DUPFD_CLOEXEC, 0), "w+b"));
}

QRTFileReplacement::~QRTFileReplacement()
{
    _file.reset();
    if (!_beside.empty())
        unlink(_beside.c_str());
    if (_descriptor >= 0)
        close(_descriptor);
}

void QRTFileReplacement::OpenBeside()
{
    constexpr int MostAtOnce = 20;
    for (int number = 1; number <= MostAtOnce; ++number) {
        const std::string name = GetNameBeside(_path, number);
        const int descriptor = open(name.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0666);
        if (descriptor < 0)
            continue;
        if (TakeOver(descriptor, name)) {
            _descriptor = descriptor;
            _beside = name;
            return;
        }
        close(descriptor);
    }
}

HRESULT QRTFileReplacement::Finish()
{
    std::FILE* const file = _file.release();
    if (!file)
        return E_FAIL;
    bool isWhole = !std::ferror(file) && std::fflush(file) == 0;
    if (!_beside.empty()) // only what is on the disk is worth the name
        isWhole = isWhole && fsync(_descriptor) == 0;
    isWhole = std::fclose(file) == 0 && isWhole;
    if (isWhole && !_beside.empty() && std::rename(_beside.c_str(), _path.c_str()) == 0) {
        _beside.clear();
        SaveFolderOf(_path);
    }
    return isWhole && _beside.empty() ? S_OK : E_FAIL;
}
