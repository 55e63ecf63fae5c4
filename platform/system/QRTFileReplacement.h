#pragma once

#include "system/File.h"
#include "system/QRTResult.h"

#include <string>

/// A file in the making. It is written beside the one that it shall replace and takes its place whole or not at all: a
/// full disk, an error or the end of the process leaves the old file. What a killed process left is used up by the next
/// one that writes there.
class QRTFileReplacement
{
public:
    explicit QRTFileReplacement(const char* path); ///< with either separator
    QRTFileReplacement(const QRTFileReplacement&) = delete;
    QRTFileReplacement& operator=(const QRTFileReplacement&) = delete;
    ~QRTFileReplacement(); ///< gives up what Finish didn't put in its place

    std::FILE* GetFile() const { return _file.get(); } ///< to write and to read; null: there can be no such file
    HRESULT Finish();                                  ///< closes the file; from now on it stands at its path

private:
    void OpenBeside();

    std::string _path;
    std::string _beside;  // empty: it is a device, which is written in its place
    int _descriptor = -1; // holds the lock on the name beside
    bool _replaces = false;
    QRTInternal::File _file;
};
