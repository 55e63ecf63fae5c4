/*
 * Hands requests to a function that the program sets for the whole process, and keeps the content
 * in the client.
 */
#include "system/QRTHttpClient.h"

#include <atomic>
#include <limits>

namespace {

std::atomic<bool (*)(const char*, std::string&)> transport = nullptr;

}

void QRTHttpClient::SetTransport(bool (*get)(const char* url, std::string& content))
{
    transport = get;
}

HRESULT QRTHttpClient::Get(const char* url, char*& buffer, int& size)
{
    buffer = nullptr;
    size = 0;
    _content.clear();
    // Loaded once, so that a change by another thread can't come between test and call.
    const auto get = transport.load();
    if (!get || !url || !get(url, _content) || _content.size() > std::size_t{std::numeric_limits<int>::max()})
        return E_FAIL;
    buffer = _content.data();
    size = static_cast<int>(_content.size());
    return S_OK;
}
