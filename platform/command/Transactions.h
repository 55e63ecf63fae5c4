#pragma once

#include <vector>

class QRTBaseUnknown;

namespace QRTInternal {

/// The brackets that are open and what waits for their end.
struct Transactions
{
    int depth = 0;
    std::vector<QRTBaseUnknown*> handedIn;

    void Open() { ++depth; }
    void Close();

    static Transactions& GetCurrent();
};

/// Brackets of their own for one thing that the loop does. When a handler turns the loop again, what it has sent itself
/// outlives that turn, and what is sent meanwhile does not wait for the handler.
class SeparateTransaction
{
public:
    SeparateTransaction();
    SeparateTransaction(const SeparateTransaction&) = delete;
    SeparateTransaction& operator=(const SeparateTransaction&) = delete;
    ~SeparateTransaction();

private:
    Transactions _outer;
};

} // namespace QRTInternal
