#pragma once

#include "system/QRTResult.h"
#include "system/QRTUnicodeString.h"

struct MessageTable;

/// Texts for the user in his language. Each is found by the name of a catalogue and a key. Where there is none, the answer is the
/// default text, or without that the key. With an empty default text one learns whether there is a text.
class QRTMsgCatalog
{
public:
    HRESULT Load(const char* name);         ///< E_FAIL: there is no such catalogue
    bool HasMessage(const char* key) const; ///< true: there is a text, and it isn't empty
    int GetParameterCount(const char* key) const;
    QRTUnicodeString GetMessage(const char* key, const char* defaultText = nullptr) const;

    /// Finds a text, and puts the parameters in place of {1}, {2} ...
    static QRTUnicodeString BuildMessage(const char* catalog, const char* key,
                                         const QRTUnicodeString* parameters = nullptr, int count = 0,
                                         const char* defaultText = nullptr);

private:
    const MessageTable* _messages = nullptr; // read once, shared by all copies
};
