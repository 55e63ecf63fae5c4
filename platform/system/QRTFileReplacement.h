#pragma once

#include "system/File.h"
#include "system/QRTResult.h"

#include <string>

/// A new file that replaces an old one only when it is complete. Where the disk is full, writing fails or the process ends before,
/// the old file stays.
class QRTFileReplacement
{
public:
    explicit QRTFileReplacement(const char* path); ///< takes paths with "/" and with "\"
    QRTFileReplacement(const QRTFileReplacement&) = delete;
    QRTFileReplacement& operator=(const QRTFileReplacement&) = delete;
    ~QRTFileReplacement(); ///< removes the new file, unless Finish was called

    std::FILE* GetFile() const { return _file.get(); } ///< the new file, to be written and read; null: it can't be made
    HRESULT Finish();                                  ///< closes the new file, and puts it in the place of the old one

private:
    void OpenBeside();

    std::string _path;
    std::string _beside;  // empty: it is a device, which is written in its place
    int _descriptor = -1; // holds the lock on the name beside
    bool _replaces = false;
    QRTInternal::File _file;
};
