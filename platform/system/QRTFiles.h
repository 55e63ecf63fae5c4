#pragma once

#include "system/QRTResult.h"

#include <cstdio>
#include <iosfwd>
#include <string>
#include <vector>

// Paths as they come from scenes, settings and variables: every function takes "/" and "\". Names are compared exactly.

std::string QRTMakePath(const char* folder, const char* name); ///< one "/" between them; "\" turned into "/"
std::FILE* QRTOpenFile(const char* path, const char* mode);    ///< fopen for such paths
bool QRTReadLine(std::istream& stream, std::string& line);     ///< any length; LF or CR LF taken off

struct QRTFileInfo
{
    std::uint64_t size;
    bool isFolder;
};
int QRTFileAccess(const char* path, int mode);                     ///< 0: possible; mode 0 exists, 2 write, 4 read
int QRTGetFileInfo(const char* path, QRTFileInfo* info = nullptr); ///< 0: the file or folder exists
int QRTReadDirectory(const char* folder, std::vector<std::string>& names); ///< 0 on success; names alone, sorted
HRESULT QRTRenameFile(const char* from, const char* to);                   ///< fails when `to` exists
HRESULT QRTDeleteFile(const char* path);
HRESULT QRTFCopy(const char* from, const char* to, int = 0); ///< replaces `to`, whole or not at all

const char* QRTGetTempDirectory();    ///< made when missing, for this user only; contains "QRTTemp"
const char* QRTGetDataFolder();       ///< effects, fonts, catalogues of the installation
const char* QRTGetUserConfigFolder(); ///< made when missing
const char* QRTGetUserDataFolder();

/// The existing folders of a path variable, in order; pieces stand between ";" or ":".
std::vector<std::string> QRTGetFolderList(const char* variable);

/// Looks through the variable's folders, then the data folder, so a program without any variable finds its effects.
/// 0: found. A path that does not fit, an absolute one and one with ".." are not.
int QRTGetFilePathFromOfficialVariable(const char* variable, const char* relative, char* out, std::size_t size);
