#pragma once

#include "system/QRTResult.h"

// Libraries and their functions by name: how plug-ins are found, and how tests play them.
// "X" and "X.dll" mean one library: libX.so beside our own library, then on the loader's path, never in the current
// directory. A name with a folder is taken from that folder alone. What was loaded stays.

/// Both null: no such library.
struct LibraryHandler
{
    void* function; ///< null also when none was asked for
    void* library;  ///< not null: loaded
};
LibraryHandler QRTGetEntryPoint(const char* library, const char* entry = nullptr, const char* = nullptr, int = 1,
                                int = 1, int = 0);
void* QRTGetFunctionAddress(const char* library, const char* entry, const char* = nullptr, int = 1, int = 1, int = 0);

/// Enters a function into the table that comes before the disk. A null function takes back what was entered; where nothing
/// was, it takes out the one on the disk. Other functions of the library are still found there, unless a null entry has
/// entered the library by itself.
void QRTSetEntryPoint(const char* library, const char* entry, void* function);

/// Grows with every change of the table and of the catalogue below: until then a missing function stays missing, and who
/// has asked for it need not ask again. Never 0.
unsigned QRTCountEntryPointChanges();

/// Which library serves a class on demand. E_FAIL: none.
HRESULT QRTSysGetLibNameFromCtlg(const char* className, const char* protocol, const char** library);
void QRTSysAddToCtlg(const char* className, const char* protocol, const char* library); ///< last one wins
