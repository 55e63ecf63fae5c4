/*
 * Opens a file just long enough to take its size and first bytes, at most 256; both stay zero
 * unless it is a regular file.
 */
#include "files/FileStart.h"

#include "system/File.h"
#include "system/QRTFiles.h"

#include <sys/stat.h>

namespace QRTInternal {

FileStart::FileStart(const char* path)
{
    const File file(QRTOpenFile(path, "rb"));
    struct stat state;
    _isOpen = file && fstat(fileno(file.get()), &state) == 0 && S_ISREG(state.st_mode);
    if (!_isOpen)
        return;
    _size = static_cast<std::size_t>(state.st_size);
    _count = std::fread(_bytes.data(), 1, _bytes.size(), file.get());
}

} // namespace QRTInternal
