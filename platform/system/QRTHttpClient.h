#pragma once

#include "system/QRTResult.h"

#include <string>

/// Reads what stands at an address. The library itself has no access to a network: the program sets a function for that.
class QRTHttpClient
{
public:
    explicit QRTHttpClient(const char* = nullptr, int = 1, int = 1) {}

    /// The buffer belongs to the client, and is valid until the next Get.
    HRESULT Get(const char* url, char*& buffer, int& size);

    static void SetTransport(bool (*get)(const char* url, std::string& content)); ///< null removes the function

private:
    std::string _content;
};
