#pragma once

#include "system/QRTResult.h"
#include "system/QRTUnicodeString.h"

struct MessageTable;

/// Texts for the user, by catalogue and key, in the language of the locale. Without a message the default text comes
/// back, and without a default text the key: an empty default asks "is there one?".
class QRTMsgCatalog
{
public:
    HRESULT Load(const char* name);         ///< E_FAIL: no such catalogue
    bool HasMessage(const char* key) const; ///< present and not empty
    int GetParameterCount(const char* key) const;
    QRTUnicodeString GetMessage(const char* key, const char* defaultText = nullptr) const;

    /// The same in one call, with the parameters in place of {1}, {2} ...
    static QRTUnicodeString BuildMessage(const char* catalog, const char* key,
                                         const QRTUnicodeString* parameters = nullptr, int count = 0,
                                         const char* defaultText = nullptr);

private:
    const MessageTable* _messages = nullptr; // read once, shared by all copies
};
