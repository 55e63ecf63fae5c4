#pragma once

#include "system/QRTResult.h"

#include <string>

/// Fetches what an address names. The library speaks no network protocol: the program brings one, or nothing is fetched.
class QRTHttpClient
{
public:
    explicit QRTHttpClient(const char* = nullptr, int = 1, int = 1) {}

    HRESULT Get(const char* url, char*& buffer, int& size); ///< the client's, until its next Get or its end

    static void SetTransport(bool (*get)(const char* url, std::string& content)); ///< null: none

private:
    std::string _content;
};
