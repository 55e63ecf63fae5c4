#pragma once

#include <cstdint>
#include <map>
#include <string>

// A document for the device maker's tools, which tells what the 3D mouse does in this application.

struct QRTSpaceSettingsRecord
{
    std::uint32_t threadId; ///< the system's; names the file
    std::u16string applicationName;
    int hasButtonEditor;
};

struct QRTSpaceSettingsFilters
{
    bool rotates, moves, isDominant;
    float speed;
};

using QRTSpaceButtonMap = std::map<std::u16string, std::u16string>; ///< label by the name of the key

/// 0, 110 no file, E_FAIL.
int QRTSpaceWriteSettingsFile(const QRTSpaceSettingsRecord* record, const QRTSpaceSettingsFilters* filters,
                              const QRTSpaceButtonMap* buttons);
int QRTSpaceRemoveSettingsFile(const QRTSpaceSettingsRecord* record);
const char* QRTSpaceGetKeyName(int virtualKey); ///< "": none
