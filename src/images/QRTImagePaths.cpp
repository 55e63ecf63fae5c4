/*
 * Searches the folders of an environment variable for an image file and extracts the extension
 * from a file's name. The search stops at the first match and answers in a buffer that belongs to
 * the thread, so a caller who needs the path for longer must copy it.
 */
#include "images/QRTImagePaths.h"

#include "system/QRTFiles.h"

#include <algorithm>
#include <string_view>

const char* QRTGetPathNameFromEnv(const char* variable, const char* file)
{
    thread_local char found[260]; // callers count on that size
    if (!variable || !file || !*file)
        return nullptr;
    // A folder's own subfolders come before the next folder: "small" in the first wins over the
    // second folder itself.
    for (const std::string& folder : QRTGetFolderList(variable))
        for (const char* part : {"", "normal", "small"}) {
            const std::string path =
                QRTMakePath(*part ? QRTMakePath(folder.c_str(), part).c_str() : folder.c_str(), file);
            QRTFileInfo info;
            // Leaves room for the closing 0, so 259 characters are the most; a longer path is
            // passed over and the search goes on.
            if (path.size() < sizeof found && QRTGetFileInfo(path.c_str(), &info) == 0 && !info.isFolder) {
                path.copy(found, path.size());
                found[path.size()] = 0;
                return found;
            }
        }
    return nullptr;
}

const char* QRTGetImagePathName(const char* file)
{
    return QRTGetPathNameFromEnv("QRTGraphicPath", file);
}

QRTUnicodeString GetFileExtension(const QRTUnicodeString& file)
{
    const std::u16string_view name(file.ConvertToUCChar(), file.GetLengthInChar());
    const std::size_t dot = name.rfind(u'.');
    if (name.size() < 2 || dot == name.npos || name.find(u'/', dot) != name.npos) // a dot of its folder
        return {};
    std::u16string_view extension = name.substr(dot + 1);
    const bool isNumber = !extension.empty() && extension.find_first_not_of(u"0123456789") == extension.npos;
    // In "plan.tif.3" the dots are at 4 and 8, so the three characters from 5 on, "tif", are
    // taken. For ".3" the test of dot keeps dot - 1 from wrapping round.
    const std::size_t dotBefore = isNumber && dot > 0 ? name.rfind(u'.', dot - 1) : name.npos;
    if (dotBefore != name.npos)
        extension = name.substr(dotBefore + 1, dot - dotBefore - 1);
    return QRTUnicodeString(extension.data(), static_cast<int>(extension.size()));
}
