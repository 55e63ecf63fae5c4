#pragma once

#include "system/QRTResult.h"

#include <cstdio>
#include <iosfwd>
#include <string>
#include <vector>

// Functions for files. All take paths with "/" and with "\", as scenes and settings may have them. Capitals in names count.

std::string QRTMakePath(const char* folder, const char* name); ///< joins both by a "/", and replaces each "\" by "/"
std::FILE* QRTOpenFile(const char* path, const char* mode);    ///< does what fopen does
/// Reads a line of any length, without its end (LF or CR LF).
bool QRTReadLine(std::istream& stream, std::string& line);

struct QRTFileInfo
{
    std::uint64_t size;
    bool isFolder;
};
/// 0: yes. Mode 0 asks whether the file exists, 2 whether it can be written, 4 whether it can be read.
int QRTFileAccess(const char* path, int mode);
int QRTGetFileInfo(const char* path, QRTFileInfo* info = nullptr); ///< 0: the file or folder exists
/// 0: it went well. The names are sorted, and without the folder.
int QRTReadDirectory(const char* folder, std::vector<std::string>& names);
HRESULT QRTRenameFile(const char* from, const char* to); ///< fails where `to` exists already
HRESULT QRTDeleteFile(const char* path);
HRESULT QRTFCopy(const char* from, const char* to, int = 0); ///< replaces `to` once all is copied

/// A folder for files of this user alone, which is made when it is missing. Its path contains "QRTTemp".
const char* QRTGetTempDirectory();
const char* QRTGetDataFolder();       ///< the folder with the effects, fonts and texts that come with the library
const char* QRTGetUserConfigFolder(); ///< the folder for settings, which is made when it is missing
const char* QRTGetUserDataFolder();

/// The folders that an environment variable lists between ";" or ":", without those that don't exist.
std::vector<std::string> QRTGetFolderList(const char* variable);

/// Looks for a file in the folders of an environment variable, then in the data folder. 0: `out` has its path. Paths that are
/// absolute or contain ".." aren't found, nor those that are too long for `out`.
int QRTGetFilePathFromOfficialVariable(const char* variable, const char* relative, char* out, std::size_t size);
